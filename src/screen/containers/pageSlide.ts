import { prefersStillness } from "../animations";
import type { ScreenElement } from "../element";
import { claimTouch, type Gesture } from "../gestures";

/** A finger that has gone so far turns the page, or one that was so fast, in pixels for each millisecond. */
const turningShare = 0.3;
const turningSpeed = 0.3;
const leastWay = 20;
const duration = 280;
const easing = "cubic-bezier(0.2, 0, 0, 1)";

/** Whose pages they are. */
interface Owner {
  /** Whether there is a page so many pages further on. */
  hasPage(count: number): boolean;
  /** Shows that page. */
  turn(count: number): unknown;
  /** The pages begin to move, or stand still. */
  onMove(isMoving: boolean): void;
}

/** Moves pages that stand side by side: after the finger, and on to the one that is to be seen. */
export class PageSlide {
  private motion: Animation | null = null;
  /** Where the pages were when the finger took them, and when; none while it doesn't. */
  private grip: { place: number; time: number } | null = null;

  constructor(
    private readonly pages: ScreenElement,
    private readonly owner: Owner,
  ) {
    pages.on("dragstart", this.onStart, this);
    pages.on("drag", this.onMove, this);
    pages.on("dragend", this.onEnd, this);
  }

  /** Puts the page at this index into the view. */
  show(index: number, isSliding: boolean): void {
    const { dom } = this.pages;
    const before = this.readPlace();
    this.stop();
    dom.style.setProperty("--page", String(index));
    const way = before - this.readPlace();
    if (!isSliding || way === 0 || prefersStillness()) return this.owner.onMove(false);
    this.owner.onMove(true);
    this.motion = dom.animate([{ translate: `${way}px` }, { translate: "0px" }], { duration, easing });
    this.motion.onfinish = () => {
      this.motion = null;
      this.owner.onMove(false);
    };
  }

  private readPlace(): number {
    return this.pages.dom.getBoundingClientRect().left;
  }

  private stop(): void {
    this.motion?.cancel();
    this.motion = null;
    this.grip = null;
    this.pages.dom.style.translate = "";
  }

  /** Across the pages a finger moves them, unless somebody inside has taken it already. */
  private onStart(gesture: Gesture): void {
    if (gesture.defaultPrevented || Math.abs(gesture.deltaX) <= Math.abs(gesture.deltaY)) return;
    gesture.preventDefault();
    claimTouch();
    const before = this.readPlace();
    this.stop();
    this.grip = { place: before - this.readPlace(), time: gesture.time };
    this.owner.onMove(true);
  }

  private onMove({ deltaX }: Gesture): void {
    if (!this.grip) return;
    const way = this.grip.place + deltaX;
    // Beyond the first and the last page there is nothing to see.
    const hasMore = this.owner.hasPage(this.countPages(way));
    this.pages.dom.style.translate = `${hasMore ? way : way / 3}px`;
  }

  private onEnd({ deltaX, time, isCancelled }: Gesture): void {
    if (!this.grip) return;
    const way = this.grip.place + deltaX;
    const isFast = Math.abs(deltaX) > leastWay && Math.abs(deltaX) / (time - this.grip.time) > turningSpeed;
    const isFar = Math.abs(way) > this.pages.getWidth() * turningShare;
    const count = this.countPages(isFast ? deltaX : way);
    this.owner.turn(!isCancelled && (isFast || isFar) && this.owner.hasPage(count) ? count : 0);
  }

  /** Pulled to the left, the pages show the next one; where lines run to the left it is the one before. */
  private countPages(way: number): number {
    return way < 0 === (document.dir !== "rtl") ? 1 : -1;
  }

  destroy(): void {
    this.stop();
  }
}
