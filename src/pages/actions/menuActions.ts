import { openPage } from "#core/application/pageOpening";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { AbstractAction } from "./action";

/** An entry of the main menu, or of the settings page, that is no section. */
@published("Quovane.core.action.BaseMenuAction", { also: ["Quovane.BaseMenuAction"] })
export class BaseMenuAction extends options(AbstractAction, {
  /** Whether its entry doesn't stay selected. */
  disableSelection: false,
}) {}

/** Opens a page, in place of all that are open. */
@published("Quovane.core.action.PageMenuAction", { also: ["Quovane.PageMenuAction"] })
export class PageMenuAction extends options(BaseMenuAction, {
  controllerName: null as string | null,
  viewXClass: null as string | null,
}) {
  override execute(): void {
    this.executionStart();
    const { controllerName, viewXClass } = this;
    openPage({ controllerName: controllerName ?? undefined, viewXClass: viewXClass ?? undefined, isStartPage: true });
    this.executionEnd(true);
  }
}
