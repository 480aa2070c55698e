import { environment } from "#toolkit/environment";
import { within } from "#toolkit/numbers";
import { prefersStillness } from "./animations";
import { claimTouch, domEventName, type Gesture } from "./gestures";
import { easingOf, type MomentumEasing, type MomentumSetting, moveOn } from "./momentum";

interface Point {
  x: number;
  y: number;
}

/** The scroller whose content is moved. */
interface Owner {
  readonly element: { readonly dom: HTMLElement };
  readonly direction: "vertical" | "horizontal" | "both";
  readonly disabled: boolean;
  getMaxPosition(): Readonly<Point>;
  /** The content has been moved. */
  followContent(): void;
  /** Ends an animated move where it is; answers whether there was one. */
  stopAnimation(): boolean;
  endScroll(): void;
}

const axes = ["x", "y"] as const;
const followed = ["drag", "touchend"].map(domEventName);
/** The finger's last milliseconds decide how fast it leaves the content. */
const flingTime = 100;
const frameTime = 1000 / 60;

/**
 * Moves a scroller's content by script: after the finger, on with its momentum, and back from beyond its ends. Between
 * the ends this sets the element's own scroll position, so that keys and wheels work as ever; beyond them it shifts the
 * content.
 */
export class Glide {
  /** How far the content is beyond its ends: below 0 before its beginning. */
  beyond: Point = { x: 0, y: 0 };
  /** Where the content stands, with the fractions that the browser leaves out. */
  private place: Point = { x: 0, y: 0 };
  private velocity: Point = { x: 0, y: 0 };
  /** Where the finger has been lately; empty unless the content follows it. */
  private trail: (Point & { time: number })[] = [];
  private touched: EventTarget | null = null;
  /** The touch moves the content, or has stopped it. */
  private isHeld = false;
  /** Set while it moves by itself. */
  private frame: unknown = null;
  /** Set while it moves to a place that somebody has named. */
  private journey: {
    readonly from: Point;
    readonly to: Readonly<Point>;
    readonly time: number;
    passed: number;
  } | null = null;
  private lastFrame = 0;
  private readonly easings: Readonly<Record<keyof Point, MomentumEasing>>;

  constructor(
    private readonly owner: Owner,
    setting: MomentumSetting,
  ) {
    this.easings = { x: easingOf(setting, "x"), y: easingOf(setting, "y") };
    this.dom.classList.add("x-scroll-glide");
    this.dom.addEventListener(domEventName("touchstart"), this);
  }

  private get dom(): HTMLElement {
    return this.owner.element.dom;
  }

  /** Hidden meanwhile, it has no scroll position that could be read or set. */
  private get isSeen(): boolean {
    return this.dom.clientHeight > 0;
  }

  /** Whether the content is under the finger or on its way. */
  get isBusy(): boolean {
    return this.isHeld || this.frame !== null;
  }

  handleEvent(event: Event): void {
    const gesture = event as Gesture;
    if (gesture.gesture === "touchstart") this.touch(gesture);
    else if (gesture.gesture === "drag") this.drag(gesture);
    else this.letGo(gesture);
  }

  /** A touch stops the content, and is no tap then. */
  private touch({ target }: Gesture): void {
    this.leaveTouched();
    if (this.owner.disabled) return;
    this.isHeld = this.owner.stopAnimation() || this.frame !== null;
    if (this.isHeld) claimTouch();
    this.stopFrames();
    // Heard where the finger came down, the gesture goes on even if that element leaves the document.
    this.touched = target;
    for (const name of followed) target?.addEventListener(name, this);
  }

  private leaveTouched(): void {
    for (const name of followed) this.touched?.removeEventListener(name, this);
    this.touched = null;
    this.trail = [];
  }

  /** A drag along the scroller's way moves the content, unless somebody inside has taken it already. */
  startDrag(gesture: Gesture): void {
    const { direction, disabled } = this.owner;
    const way = Math.abs(gesture.deltaX) > Math.abs(gesture.deltaY) ? "horizontal" : "vertical";
    if (disabled || gesture.defaultPrevented || (direction !== "both" && direction !== way)) return;
    gesture.preventDefault();
    claimTouch();
    this.isHeld = true;
    this.trail = [{ x: gesture.pageX, y: gesture.pageY, time: gesture.time }];
  }

  private drag({ pageX, pageY, time }: Gesture): void {
    const last = this.trail.at(-1);
    if (!last) return;
    this.trail = [...this.trail.filter((point) => time - point.time < flingTime), { x: pageX, y: pageY, time }];
    if (this.owner.disabled || !this.isSeen) return;
    const place = this.findPlace();
    const way = { x: last.x - pageX, y: last.y - pageY };
    for (const axis of this.openAxes()) place[axis] += this.beyond[axis] ? way[axis] / 2 : way[axis];
    this.put(place);
  }

  private openAxes(): readonly (keyof Point)[] {
    const { direction } = this.owner;
    return direction === "both" ? axes : direction === "vertical" ? ["y"] : ["x"];
  }

  private letGo({ time: now }: Gesture): void {
    const [first, ...further] = this.trail.filter((point) => now - point.time < flingTime);
    const last = further.at(-1);
    this.leaveTouched();
    if (!this.isHeld) return;
    this.isHeld = false;
    this.velocity = { x: 0, y: 0 };
    if (first && last && !this.owner.disabled) {
      const time = Math.max(frameTime, now - first.time);
      for (const axis of this.openAxes()) this.velocity[axis] = (first[axis] - last[axis]) / time;
    }
    if (prefersStillness()) {
      this.halt();
      this.owner.followContent();
      this.owner.endScroll();
    } else {
      this.lastFrame = 0;
      this.awaitFrame();
    }
  }

  private awaitFrame(): void {
    this.frame = environment.requestFrame((time) => this.step(time));
  }

  private step(time: number): void {
    const elapsed = this.lastFrame ? time - this.lastFrame : frameTime;
    this.lastFrame = time;
    const { isSeen } = this;
    if (isSeen) this.advance(elapsed);
    // Who heard of it may have stopped it.
    if (this.frame === null) return;
    const isMoving = this.journey !== null || axes.some((axis) => this.velocity[axis] || this.beyond[axis]);
    if (isSeen && isMoving) return this.awaitFrame();
    this.halt();
    this.owner.endScroll();
  }

  /** Goes to a place between the ends, in so many milliseconds. */
  travel(to: Readonly<Point>, time: number): void {
    this.halt();
    this.velocity = { x: 0, y: 0 };
    this.journey = { from: this.findPlace(), to, time, passed: 0 };
    this.lastFrame = 0;
    this.awaitFrame();
  }

  private advance(elapsed: number): void {
    if (this.journey) this.travelOn(this.journey, elapsed);
    else this.coastOn(elapsed);
  }

  private travelOn(journey: NonNullable<Glide["journey"]>, elapsed: number): void {
    const { from, to, time } = journey;
    journey.passed = Math.min(time, journey.passed + elapsed);
    const left = (1 - journey.passed / time) ** 3;
    if (journey.passed === time) this.journey = null;
    this.put({ x: to.x + (from.x - to.x) * left, y: to.y + (from.y - to.y) * left });
  }

  private coastOn(elapsed: number): void {
    const greatest = this.owner.getMaxPosition();
    const place = this.findPlace();
    for (const axis of axes) {
      const motion = { position: place[axis], velocity: this.velocity[axis] };
      const next = moveOn(motion, greatest[axis], elapsed, this.easings[axis]);
      place[axis] = next.position;
      this.velocity[axis] = next.velocity;
    }
    this.put(place);
  }

  /** Where the content stands now: keys, wheels and changed content may have moved it too. */
  private findPlace(): Point {
    const scrolled = { x: this.dom.scrollLeft, y: this.dom.scrollTop };
    for (const axis of axes) {
      const place = scrolled[axis] + this.beyond[axis];
      scrolled[axis] = Math.abs(place - this.place[axis]) < 1 ? this.place[axis] : place;
    }
    return scrolled;
  }

  private put(place: Point): void {
    const greatest = this.owner.getMaxPosition();
    const [left, top] = axes.map((axis) => within(place[axis], 0, greatest[axis])) as [number, number];
    this.place = place;
    this.shift({ x: place.x - left, y: place.y - top });
    this.dom.scrollTo({ left, top, behavior: "instant" });
    this.owner.followContent();
  }

  private shift(beyond: Point): void {
    if (beyond.x === this.beyond.x && beyond.y === this.beyond.y) return;
    this.beyond = beyond;
    this.dom.classList.toggle("x-scroll-beyond", beyond.x !== 0 || beyond.y !== 0);
    for (const axis of axes) this.dom.style.setProperty(`--beyond-${axis}`, `${-beyond[axis]}px`);
  }

  private stopFrames(): void {
    environment.cancelFrame(this.frame);
    this.frame = null;
    this.journey = null;
  }

  /** Stands still at once, between the ends. */
  halt(): void {
    this.stopFrames();
    this.shift({ x: 0, y: 0 });
  }

  destroy(): void {
    this.halt();
    this.leaveTouched();
    this.dom.removeEventListener(domEventName("touchstart"), this);
    this.dom.classList.remove("x-scroll-glide");
  }
}
