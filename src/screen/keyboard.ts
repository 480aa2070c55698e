import { system } from "#core/platform/system";
import { plugin } from "#device/plugins/bridge";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { within } from "#toolkit/numbers";
import { showCaretLine } from "./caretLine";

/** Room kept between the line that is being written and the soft keyboard; scrolled content keeps as much from its edge. */
const margin = 10;

/** Keeps the line that is being written in sight while the soft keyboard is open. */
class Keyboard extends Base {
  /** The input that has the focus: inputs set it on focus and clear it on blur. */
  ActiveElement: Element | null = null;
  isOpen = false;
  /** Of the page, as far as the open keyboard covers it. */
  private height = 0;
  /** Tells when the text that is being written gets another line. */
  private growth: ResizeObserver | null = null;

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
        this.growth?.disconnect();
        this.setOffset(0);
      });
    });
  }

  onKeyboardShow(keyboardHeight: number): void {
    this.setHeight(keyboardHeight);
    this.follow();
  }

  private setHeight(height: number): void {
    this.height = height;
    this.tellStyles();
  }

  /** Moves the page; negative values move it up. */
  setOffset(offset: number): void {
    document.body.style.top = `${offset}px`;
    this.tellStyles();
  }

  private get offset(): number {
    return Number.parseFloat(document.body.style.top) || 0;
  }

  /** What fills the screen keeps clear of the keyboard, and browsers scroll what is written clear of what it still covers. */
  private tellStyles(): void {
    const { style } = document.documentElement;
    const tell = (name: string, pixels: number) => style.setProperty(name, pixels > 0 ? `${pixels}px` : null);
    tell("--keyboard", this.height);
    tell("--covered", this.height + this.offset);
  }

  /** Another input has got the focus: a keyboard that is open already doesn't tell again. */
  follow(): void {
    this.growth?.disconnect();
    const { ActiveElement: input } = this;
    if (!input || this.height <= 0) return;
    this.showLine(input);
    let { clientHeight } = input;
    this.growth = new ResizeObserver(() => {
      if (input.clientHeight === clientHeight || input !== this.ActiveElement) return;
      ({ clientHeight } = input);
      this.showLine(input);
    });
    this.growth.observe(input);
  }

  /** Moves the page by as little as will do, and never further than the keyboard is high. */
  private showLine(input: Element): void {
    const { top, bottom } = showCaretLine(input);
    const hidden = Math.max(bottom + margin - (document.body.clientHeight - this.height), Math.min(top, 0));
    const offset = within(this.offset - hidden, -this.height, 0);
    if (offset !== this.offset) this.setOffset(offset);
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
