import { claimTouch, type Gesture } from "#screen/gestures";
import type { MainMenu } from "./mainMenu";
import type { MenuSlide } from "./menuSlide";

/** The finger moves the menu only after so many pixels; let go so far from its place, the menu closes. */
const threshold = 20;
const closeDistance = 40;
const settleTime = 200;
/** Rows that have scrolled by more are what the finger is after. */
const scrollTolerance = 2;

interface Owner {
  /** Whether the menu is open, and there is something to be seen without it. */
  canClose(): boolean;
  /** The menu was let go, and is about to slide out or back. */
  onRelease(isClosing: boolean): void;
}

/** Lets a finger push the menu out. */
export class MenuDrag {
  private isReal = false;
  private isScrolling = false;
  /** Where the menu was when it began to follow. */
  private start = 0;

  constructor(
    private readonly menu: MainMenu,
    private readonly slide: MenuSlide,
    private readonly owner: Owner,
  ) {
    menu.element.on("dragstart", this.onStart, this);
    menu.element.on("drag", this.onMove, this);
    menu.element.on("dragend", this.onEnd, this);
    let top = 0;
    menu.scrollable?.on("scrollstart", (_scroller, _x, y) => {
      top = y;
    });
    menu.scrollable?.on("scroll", (_scroller, _x, y) => {
      if (Math.abs(y - top) > scrollTolerance) this.isScrolling = true;
    });
    menu.scrollable?.on("scrollend", () => {
      this.isScrolling = false;
    });
  }

  private onStart(): void {
    this.isReal = false;
  }

  private onMove({ deltaX }: Gesture): void {
    // Already on its way out, it goes by itself.
    if (!this.owner.canClose()) return;
    if (!this.isReal) {
      if (Math.abs(deltaX) < threshold || this.isScrolling) return;
      this.isReal = true;
      this.start = this.slide.offset;
      claimTouch();
      this.menu.scrollable?.setConfig({ disabled: true });
    }
    this.slide.moveTo(this.start + Math.sign(deltaX) * Math.max(Math.abs(deltaX) - threshold, 0));
  }

  private onEnd(): void {
    if (!this.isReal) return;
    this.isReal = false;
    this.menu.scrollable?.setConfig({ disabled: false }).scrollToTop(true);
    if (!this.owner.canClose()) return;
    const isClosing = this.slide.offset < -closeDistance;
    this.owner.onRelease(isClosing);
    this.slide.slideTo(isClosing ? this.slide.closed : 0, settleTime);
  }
}
