import { ColumnSet } from "#controls/record/columnSet";
import { text } from "#core/texts/texts";
import { systemSettings } from "#core/values/systemSettings";
import { BasePageView } from "#pages/base/basePageView";
import { Button } from "#screen/button";
import { Container } from "#screen/container";
import { TextField } from "#screen/fields/textField";
import { LoadMask } from "#screen/masks/loadMask";
import { node, nodeFromMarkup } from "#screen/nodes";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** What the signed-in user can see and do about the application itself. */
@published("Quovane.view.SettingsPage", { type: "settingspageview" })
export class SettingsPageView extends options(BasePageView, {
  id: "SettingsPage",
  cls: "x-settings-page",
  scrollable: true,
}) {
  private spinner: HTMLElement | null = null;

  override initialize(): void {
    super.initialize();
    this.navigationPanel?.setConfig({ title: text("Sys.MobileSettingsPage.Title"), menuButton: true });
    const server = TextField.create({
      id: "SettingsPage_server",
      label: text("Sys.MobileSettingsPage.Server"),
      disabled: true,
    });
    const syncButton = Button.create({
      id: "SettingsPage_syncButton",
      cls: "x-button-primary-blue",
      text: text("Sys.MobileSettingsPage.Save.Label"),
    });
    this.add([
      ColumnSet.create({ id: "SettingsPage_primaryColumnSet", items: [server] }),
      Container.create({ id: "SettingsPageButtons", layout: { type: "vbox" }, items: [syncButton] }),
    ]);
  }

  /** Shows on the synchronization button that one goes on in the background. */
  setLoadingSpinner(isLoading: boolean): void {
    if (!systemSettings.getBooleanValue("RunMobileSyncInService") || isLoading === Boolean(this.spinner)) return;
    this.spinner?.remove();
    this.spinner = isLoading
      ? node("span", "x-loading-spinner-outer", nodeFromMarkup(LoadMask.SpinnerWhiteHtml))
      : null;
    if (this.spinner) this.down<Button>("SettingsPage_syncButton")?.element.append(this.spinner);
  }
}
