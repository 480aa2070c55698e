import { addController, removeController } from "#core/application/pageOpening";
import { viewportService } from "#core/services/viewport";
import { application } from "#core/startup/application";
import { NativeStatusBarStyle } from "#core/vocabulary/enums";
import { statusBarManager } from "#device/facades/statusBarManager";

/** What hears of the events of a page's controller. */
type Listeners = Readonly<Record<string, (page: object, ...details: unknown[]) => void>>;

/** Ends pages that are still sliding away, by name. */
const leaving = new Map<string, () => void>();

/** A page of ours on the way into the application. It slides over the one that is shown, and leaves it as it was. */
export class SignInPage {
  private view: object | null = null;
  private viewBelow: object | null = null;

  /** The name that its controller and its view share. */
  constructor(private readonly name: string) {}

  open(listeners: Listeners = {}): void {
    leaving.get(this.name)?.();
    statusBarManager.setContentStyle(NativeStatusBarStyle.Light);
    addController(`Quovane.controller.${this.name}`, { options: { listeners } });
    const screen = viewportService();
    this.viewBelow = screen.activeItem;
    screen.animateActiveItem({ xclass: `Quovane.view.${this.name}` }, { type: "slide", direction: "left" });
    this.view = screen.activeItem;
  }

  close(): void {
    statusBarManager.setContentStyle(NativeStatusBarStyle.Dark);
    const { view, viewBelow } = this;
    this.view = this.viewBelow = null;
    if (!view || !viewBelow) return;
    application.fire("signinleft");
    const end = () => {
      if (!leaving.delete(this.name)) return;
      (view as { destroy(): void }).destroy();
      removeController(`Quovane.controller.${this.name}`);
    };
    leaving.set(this.name, end);
    viewportService().animateActiveItem(viewBelow, { type: "slide", direction: "right" }, end);
  }
}
