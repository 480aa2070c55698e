import { platform } from "#core/platform/platform";
import { NativeStatusBarStyle } from "#core/vocabulary/enums";
import { singleton } from "#toolkit/classes/publish";
import { objectFacade } from "./facade";

interface StatusBar {
  /** Dark content. */
  styleDefault(): void;
  styleLightContent(): void;
  show(): void;
  hide(): void;
}

class StatusBarFacade extends objectFacade<StatusBar>({
  calls: ["styleDefault", "styleLightContent", "show", "hide"],
}) {
  /** Only iOS lets the application choose; true stands for dark content. */
  setContentStyle(style: string | boolean): void {
    if (!platform.isIOS) return;
    if (style === true || style === NativeStatusBarStyle.Dark) this.styleDefault();
    else this.styleLightContent();
  }
}

/** The bar at the top of the screen, which belongs to the system. */
export const statusBarManager = singleton(StatusBarFacade, "Quovane.nativeApi.StatusBarManager", {
  also: ["Quovane.StatusBarManager"],
});
