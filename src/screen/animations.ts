import type { ConfigOf } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import type { Direction } from "./gestures";

/** The animation that each element is in. */
const running = new WeakMap<Element, ScreenAnimation>();
/** Where elements were stopped on their way, and at what time of the document, which stands still between two frames. */
const interrupted = new WeakMap<Element, { time: unknown; transform: string; opacity: string }>();
const signs: Record<Direction, [x: number, y: number]> = { left: [-1, 0], right: [1, 0], up: [0, -1], down: [0, 1] };

export type AnimationConfig = ConfigOf<ScreenAnimation>;
export type AnimationSetting = ScreenAnimation | AnimationConfig | AnimationConfig["type"] | boolean | null;

/** How an element comes or goes. Raises "animationstart" and "animationend" with itself. */
@published("Quovane.Animation")
export class ScreenAnimation extends options(Evented, {
  type: "slide" as "slide" | "fade",
  /** The way in which the element moves. */
  direction: "left" as Direction,
  duration: 250,
  easing: "cubic-bezier(0.2, 0, 0, 1)",
  /** Whether the element leaves, rather than comes. */
  out: false,
}) {
  private element: HTMLElement | null = null;
  /** The browser's part in it; none where nothing moves. */
  motion: Animation | null = null;
  private done: (() => void) | null = null;

  /** Makes an animation of what an option takes; none where none is wanted. */
  static from(setting: AnimationSetting | undefined, defaults: AnimationConfig = {}): ScreenAnimation | null {
    if (setting instanceof ScreenAnimation) return setting;
    if (!setting) return null;
    const config = setting === true ? {} : typeof setting === "string" ? { type: setting } : setting;
    return ScreenAnimation.create({ ...defaults, ...config });
  }

  /** The element that is moving now. */
  getElement(): HTMLElement | null {
    return this.element;
  }

  isRunning(): boolean {
    return this.element !== null;
  }

  /** Runs on the element; what ran on it before ends at once. */
  run(element: HTMLElement, done?: () => void): void {
    this.stop();
    running.get(element)?.stop();
    running.set(element, this);
    this.element = element;
    this.done = done ?? null;
    this.fire("animationstart", this);
    const duration = prefersStillness() ? 0 : this.duration;
    if (duration === 0) return this.stop();
    this.motion = element.animate(this.keyframesFor(element), { duration, easing: this.easing, fill: "both" });
    this.motion.onfinish = () => this.stop();
  }

  /** What moved when it was last seen goes on from there. */
  private keyframesFor(element: HTMLElement): Keyframe[] {
    const keyframes = this.keyframes();
    const { time, transform, opacity } = interrupted.get(element) ?? {};
    if (transform && time === document.timeline.currentTime) {
      keyframes[0] = this.type === "fade" ? { opacity } : { transform };
    }
    return keyframes;
  }

  protected keyframes(): Keyframe[] {
    const away = this.type === "fade" ? { opacity: 0 } : { transform: this.offset() };
    const here = this.type === "fade" ? { opacity: 1 } : { transform: "none" };
    return this.out ? [here, away] : [away, here];
  }

  private offset(): string {
    const [x, y] = signs[this.direction];
    const sign = this.out ? 100 : -100;
    return `translate(${x * sign}%, ${y * sign}%)`;
  }

  /** Jumps to the end. */
  stop(): void {
    const { element, motion, done } = this;
    if (!element) return;
    this.element = this.motion = this.done = null;
    if (running.get(element) === this) running.delete(element);
    if (motion) motion.onfinish = null;
    if (motion?.playState === "running") {
      const { transform, opacity } = getComputedStyle(element);
      interrupted.set(element, { time: document.timeline.currentTime, transform, opacity });
    }
    done?.();
    motion?.cancel();
    this.fire("animationend", this);
  }

  override destroy(): void {
    this.stop();
    super.destroy();
  }
}

/** Whether an element is on its way out, by itself or with what it is in. */
export function isLeaving(element: Element): boolean {
  for (let at: Element | null = element; at; at = at.parentElement) if (running.get(at)?.out) return true;
  return false;
}

/** Declares an option that holds an animation, with its default. */
export function animationOption(config: AnimationConfig | null = null) {
  return option<ScreenAnimation | null, AnimationSetting>(config);
}

let stillness: MediaQueryList | null = null;

/** Whether the user asked the system for less motion. */
export function prefersStillness(): boolean {
  stillness ??= matchMedia("(prefers-reduced-motion: reduce)");
  return stillness.matches;
}
