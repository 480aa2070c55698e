import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Evented } from "#toolkit/events";
import { within } from "#toolkit/numbers";
import { prefersStillness } from "./animations";
import type { ScreenElement } from "./element";
import { claimTouch, type Gesture } from "./gestures";
import { Glide } from "./glide";
import type { MomentumSetting } from "./momentum";
import { Pull } from "./pull";
import { hearRest } from "./rest";

export type ScrollDirection = "vertical" | "horizontal" | "both";
export interface ScrollPosition {
  readonly x: number;
  readonly y: number;
}

/** Content is flying when several moves have followed one another, by some pixels and within some milliseconds each. */
const flyingMoves = 3;
const standstill = 2;
const flyingTime = 100;
/** The browser needs some frames to see that nothing can fly on. */
const haltTime = 60;
const usualDuration = 250;

/**
 * The scrolled content of a component, moved by the browser's own scrolling unless it has a momentum of its own. Raises
 * "scroll" (scroller, x, y) for every change of position, "scrollstart" before the first one and "scrollend" at rest,
 * "directionchange" (scroller, new, old), and "pullend" (scroller) when the finger lets go content that it has pulled.
 */
@published("Quovane.Scroller")
export class Scroller extends options(Evented, {
  /** Each drag decides by its larger movement which way the content scrolls. */
  autoSwitchDirection: false,
  direction: "vertical" as ScrollDirection,
  disabled: false,
  /** Lets the content coast and spring back in its own way. */
  momentumEasing: null as MomentumSetting | null,
  /** Lets the finger pull the content down beyond its beginning. */
  pullable: false,
}) {
  element!: ScreenElement;
  position: ScrollPosition = { x: 0, y: 0 };
  /** Where the content stood when the finger came down. */
  dragStartPosition: ScrollPosition = { x: 0, y: 0 };
  private isAnimated = false;
  private isScrolling = false;
  /** How many moves have followed one another, and when the last was. */
  private flight = { time: 0, count: 0 };
  /** The content isn't where it belongs, and is put there with one of the next frames. */
  private isAway = false;
  private glide: Glide | null = null;
  private pull: Pull | null = null;

  override construct(config: { element: ScreenElement }): void {
    this.element = config.element;
    super.construct(config);
    const { dom } = this.element;
    dom.classList.add("x-scroll-container");
    dom.addEventListener("scroll", this, { passive: true });
    const endRest = hearRest(dom, () => {
      if (!this.glide?.isBusy) this.endScroll();
    });
    this.own(() => {
      this.glide?.destroy();
      this.pull?.destroy();
      dom.removeEventListener("scroll", this);
      endRest();
      dom.classList.remove("x-scroll-container", ...directions.map(directionClass));
    });
    this.element.on("touchstart", "onTouchStart", this);
    this.element.on("dragstart", "onDragStart", this);
    this.element.on("painted", this.takePlace, this);
    this.element.on("placed", () => {
      // At its beginning it stands by itself; asked for, it would have to be laid out before it is seen.
      if (this.position.x === 0 && this.position.y === 0) return;
      this.isAway = true;
      environment.requestFrame(() => this.takePlace());
    });
  }

  updateAutoSwitchDirection(_isOn: boolean, old?: boolean): void {
    if (old !== undefined) this.openWays();
  }

  updateDirection(direction: ScrollDirection, old?: ScrollDirection): void {
    this.openWays();
    if (old) this.fire("directionchange", this, direction, old);
  }

  /** What follows the finger either way has to stay open to both. */
  private openWays(): void {
    const { classList } = this.element.dom;
    classList.remove(...directions.map(directionClass));
    classList.add(directionClass(this.autoSwitchDirection ? "both" : this.direction));
  }

  updateDisabled(disabled: boolean): void {
    this.element.toggleCls("x-scroll-disabled", disabled);
  }

  updateMomentumEasing(setting: MomentumSetting | null): void {
    this.glide?.destroy();
    this.glide = setting && new Glide(this, setting);
  }

  updatePullable(pullable: boolean): void {
    this.pull?.destroy();
    this.pull = pullable ? new Pull(this) : null;
  }

  /** Lets pulled content rest that far beyond its beginning, until it is told otherwise. */
  restAt(distance: number, time?: number): void {
    this.pull?.restAt(distance, time);
  }

  endPull(): void {
    this.fire("pullend", this);
  }

  onDragStart(gesture: Gesture): void {
    this.dragStartPosition = this.position;
    if (this.autoSwitchDirection && !this.isAnimated) {
      const isHorizontal = Math.abs(gesture.deltaX) > Math.abs(gesture.deltaY);
      this.direction = isHorizontal ? "horizontal" : "vertical";
    }
    this.pull?.startDrag(gesture);
    this.glide?.startDrag(gesture);
  }

  /** Hears the browser's scrolling; positions that `scrollTo` announced itself are known already. */
  handleEvent({ target }: Event): void {
    const { dom } = this.element;
    // The last scrolling may be told when the content is hidden or in another place.
    if (target !== dom || this.isAway || dom.clientHeight === 0) return;
    const { x, y } = this.position;
    const time = environment.now();
    this.followContent();
    const isFast = Math.hypot(this.position.x - x, this.position.y - y) > standstill;
    const count = time - this.flight.time < flyingTime ? this.flight.count : 0;
    this.flight = { time, count: isFast ? count + 1 : 0 };
  }

  /** A touch that stops flying content is no tap. */
  onTouchStart(): void {
    if (this.isFlying()) claimTouch();
  }

  private isFlying(): boolean {
    return this.flight.count >= flyingMoves && environment.now() - this.flight.time < flyingTime;
  }

  /** The browser would go on from the new place with what is left of a fling; only what can't be scrolled stands still. */
  private stopFlight(): void {
    if (!this.isFlying()) return;
    this.isAway = true;
    this.element.addCls("x-scroll-disabled");
    const goOn = () => {
      this.element.toggleCls("x-scroll-disabled", this.disabled);
      this.takePlace();
    };
    environment.setTimeout(goOn, haltTime);
  }

  /** Takes over where the content stands now; hidden, it stands where it was. */
  followContent(): void {
    const { clientHeight, scrollLeft, scrollTop } = this.element.dom;
    if (clientHeight === 0) return;
    const { x, y } = this.getBeyond();
    this.moveTo({ x: scrollLeft + x, y: scrollTop + y });
  }

  /** How far the content is beyond its ends. */
  private getBeyond(): ScrollPosition {
    return this.pull?.beyond.y ? this.pull.beyond : (this.glide?.beyond ?? { x: 0, y: 0 });
  }

  /** The browser forgets where content stood that was out of the document. */
  private takePlace(): void {
    if (this.isDestroyed) return;
    this.isAway = false;
    const { x: left, y: top } = this.position;
    const { dom } = this.element;
    if (dom.clientHeight === 0 || (dom.scrollLeft === left && dom.scrollTop === top)) return;
    dom.scrollTo({ left, top, behavior: "instant" });
    // There may be less content than before.
    this.followContent();
  }

  private moveTo(position: ScrollPosition): void {
    if (position.x === this.position.x && position.y === this.position.y) return;
    if (!this.isScrolling) {
      this.isScrolling = true;
      this.fire("scrollstart", this, this.position.x, this.position.y);
    }
    this.position = position;
    this.fire("scroll", this, position.x, position.y);
  }

  endScroll(): void {
    this.isAnimated = false;
    if (!this.isScrolling) return;
    this.isScrolling = false;
    this.fire("scrollend", this, this.position.x, this.position.y);
  }

  /** Ends an animated move where it is; answers whether there was one. */
  stopAnimation(): boolean {
    const { isAnimated } = this;
    const { scrollLeft: left, scrollTop: top } = this.element.dom;
    if (isAnimated) this.element.dom.scrollTo({ left, top, behavior: "instant" });
    this.isAnimated = false;
    return isAnimated;
  }

  /**
   * Scrolls there; a coordinate that is no number keeps the present one. Takes one record {x, y} as well. An animation may
   * say how long it takes, {duration}, where the content has a momentum of its own.
   */
  scrollTo(x: unknown, y?: unknown, animation?: unknown): this {
    if (this.isDestroyed) return this;
    if (typeof x === "object" && x !== null) {
      animation ??= y;
      ({ x, y } = x as { x?: unknown; y?: unknown });
    }
    const wish = { x: numberOr(x, this.position.x), y: numberOr(y, this.position.y) };
    // All content has a beginning: only for other places must the browser lay it out now.
    const greatest = wish.x > 0 || wish.y > 0 ? this.getMaxPosition() : { x: 0, y: 0 };
    const goal = { x: within(wish.x, 0, greatest.x), y: within(wish.y, 0, greatest.y) };
    const { dom } = this.element;
    if (goal.x === this.position.x && goal.y === this.position.y) return this;
    this.glide?.halt();
    // Only what was pulled beyond an end goes back then, which the browser doesn't tell.
    const isThere = dom.scrollLeft === goal.x && dom.scrollTop === goal.y;
    if (animation && !isThere && !prefersStillness()) {
      this.isAnimated = true;
      if (this.glide) this.glide.travel(goal, (animation as { duration?: number }).duration ?? usualDuration);
      else dom.scrollTo({ left: goal.x, top: goal.y, behavior: "smooth" });
    } else {
      this.stopFlight();
      this.moveTo(goal);
      dom.scrollTo({ left: goal.x, top: goal.y, behavior: "instant" });
      if (isThere) this.endScroll();
    }
    return this;
  }

  /** Says where the content will stand when it is next seen. */
  startAt(position: Partial<ScrollPosition>): void {
    this.position = { ...this.position, ...position };
  }

  scrollToTop(animation?: unknown): this {
    return this.scrollTo(undefined, 0, animation);
  }

  /** The content can't be scrolled further than this. */
  getMaxPosition(): ScrollPosition {
    const { dom } = this.element;
    // Content pulled beyond its beginning reaches further by as much.
    const { x, y } = this.getBeyond();
    return {
      x: Math.max(0, dom.scrollWidth - dom.clientWidth + Math.min(0, x)),
      y: Math.max(0, dom.scrollHeight - dom.clientHeight + Math.min(0, y)),
    };
  }

  getPosition(): ScrollPosition {
    return this.position;
  }

  getContainerSize(): ScrollPosition {
    return { x: this.element.dom.clientWidth, y: this.element.dom.clientHeight };
  }

  getSize(): ScrollPosition {
    return { x: this.element.dom.scrollWidth, y: this.element.dom.scrollHeight };
  }
}

const directions: readonly ScrollDirection[] = ["vertical", "horizontal", "both"];
const directionClass = (direction: ScrollDirection) => `x-scroll-${direction}`;

function numberOr(given: unknown, present: number): number {
  return typeof given === "number" && !Number.isNaN(given) ? given : present;
}

export type Scrollable = Scroller | ScrollDirection | boolean | Scroller["$options"] | null;

/** What the option `scrollable` keeps: a scroller on the element, the one there is with new options, or none. */
export function scrollerOf(given: Scrollable, element: ScreenElement, present?: Scroller | null): Scroller | null {
  if (given instanceof Scroller) return given;
  const config = typeof given === "string" ? { direction: given } : given === true ? {} : given;
  if (config && present) return present.setConfig(config);
  present?.destroy();
  return config ? Scroller.create({ ...config, element }) : null;
}
