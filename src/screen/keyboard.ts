import { system } from "#core/platform/system";
import { plugin } from "#device/plugins/bridge";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

/** Room kept between the focused input and the soft keyboard. */
const margin = 10;

/** Keeps the focused input in sight while the soft keyboard is open. */
class Keyboard extends Base {
  /** The input that has the focus: inputs set it on focus and clear it on blur. */
  ActiveElement: Element | null = null;
  isOpen = false;
  /** Of the page, as far as the open keyboard covers it. */
  private height = 0;

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.subscribeForEvents();
  }

  /** Only Android from 4.4 on lets the keyboard cover the page. */
  subscribeForEvents(): void {
    environment.windowEvents.addEventListener("native.keyboardshow", () => {
      this.isOpen = true;
    });
    environment.windowEvents.addEventListener("native.keyboardhide", () => {
      this.isOpen = false;
    });
    const { name, major, minor } = system;
    if (name !== "Android" || major < 4 || (major === 4 && minor < 4)) return;
    environment.deviceEvents.addEventListener("deviceready", () => {
      const { windowEvents } = environment;
      windowEvents.addEventListener("native.keyboardshow", (event) =>
        this.onKeyboardShow((event as Event & { keyboardHeight: number }).keyboardHeight),
      );
      windowEvents.addEventListener("native.keyboardhide", () => {
        this.setHeight(0);
        this.setOffset(0);
      });
    });
  }

  onKeyboardShow(keyboardHeight: number): void {
    this.setHeight(keyboardHeight);
    if (!this.ActiveElement) return;
    const { bottom } = this.ActiveElement.getBoundingClientRect();
    // A keyboard tells again when it grows: by then the page has moved.
    const moved = Number.parseFloat(document.body.style.top) || 0;
    const hidden = bottom - moved + margin - (document.body.clientHeight - keyboardHeight);
    if (hidden > 0) this.setOffset(-hidden);
  }

  /** What fills the screen keeps clear of it by the style's property. */
  private setHeight(height: number): void {
    this.height = height;
    document.documentElement.style.setProperty("--keyboard", height > 0 ? `${height}px` : null);
  }

  /** Moves the page; negative values move it up. */
  setOffset(offset: number): void {
    document.body.style.top = `${offset}px`;
  }

  /** Another input has got the focus: a keyboard that is open already doesn't tell again. */
  follow(): void {
    if (this.height > 0) this.onKeyboardShow(this.height);
  }

  /** Early builds of Windows 10 open the keyboard only when they are asked to. */
  showIfNeeded(): void {
    const build = /Windows NT 10\.0\.(\d+)/.exec(environment.userAgent)?.[1];
    if (!build || Number(build) >= 10586) return;
    const host = globalThis as { Windows?: { UI: { ViewManagement: { InputPane: InputPanes } } } };
    environment.setTimeout(() => host.Windows?.UI.ViewManagement.InputPane.getForCurrentView().tryShow(), 0);
  }

  hideIfNeeded(): void {}

  /** Asks the phone's shell to close the soft keyboard. */
  close(): void {
    plugin("QVSoftKeyBoard").hide?.();
  }
}

interface InputPanes {
  getForCurrentView(): { tryShow(): void };
}

export const keyboard = singleton(Keyboard, "Quovane.nativeApi.Keyboard");
