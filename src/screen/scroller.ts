import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { prefersStillness } from "./animations";
import type { ScreenElement } from "./element";
import type { Gesture } from "./gestures";

export type ScrollDirection = "vertical" | "horizontal" | "both";
export interface ScrollPosition {
  readonly x: number;
  readonly y: number;
}

/**
 * The scrolled content of a component, moved by the browser's own scrolling. Raises "scroll" (scroller, x, y) for every
 * change of position, "scrollend", and "directionchange" (scroller, new, old).
 */
@published("Quovane.Scroller")
export class Scroller extends options(Evented, {
  /** Each drag decides by its larger movement which way the content scrolls. */
  autoSwitchDirection: false,
  direction: "vertical" as ScrollDirection,
  disabled: false,
}) {
  element!: ScreenElement;
  position: ScrollPosition = { x: 0, y: 0 };
  /** Where the content stood when the finger came down. */
  dragStartPosition: ScrollPosition = { x: 0, y: 0 };
  private isMoving = false;

  override construct(config: Record<string, unknown>): void {
    this.element = config.element as ScreenElement;
    super.construct(config);
    const { dom } = this.element;
    dom.classList.add("x-scroll-container");
    for (const name of ["scroll", "scrollend"]) dom.addEventListener(name, this, { passive: true });
    this.own(() => {
      for (const name of ["scroll", "scrollend"]) dom.removeEventListener(name, this);
      dom.classList.remove("x-scroll-container", ...directions.map(directionClass));
    });
    this.element.on("dragstart", this.onDragStart, this);
  }

  updateDirection(direction: ScrollDirection, old?: ScrollDirection): void {
    // What follows the finger either way has to stay open to both.
    const open = this.autoSwitchDirection ? "both" : direction;
    const { classList } = this.element.dom;
    classList.remove(...directions.map(directionClass));
    classList.add(directionClass(open));
    if (old) this.fire("directionchange", this, direction, old);
  }

  updateDisabled(disabled: boolean): void {
    this.element.toggleCls("x-scroll-disabled", disabled);
  }

  onDragStart(gesture: Gesture): void {
    this.dragStartPosition = this.position;
    if (!this.autoSwitchDirection || this.isMoving) return;
    const isHorizontal = Math.abs(gesture.deltaX) > Math.abs(gesture.deltaY);
    this.direction = isHorizontal ? "horizontal" : "vertical";
  }

  /** Hears the browser's scrolling; positions that `scrollTo` announced itself are known already. */
  handleEvent({ type, target }: Event): void {
    const { dom } = this.element;
    if (target !== dom) return;
    if (type === "scroll") {
      this.moveTo({ x: dom.scrollLeft, y: dom.scrollTop });
      return;
    }
    this.isMoving = false;
    this.fire("scrollend", this, this.position.x, this.position.y);
  }

  private moveTo(position: ScrollPosition): boolean {
    if (position.x === this.position.x && position.y === this.position.y) return false;
    this.position = position;
    this.fire("scroll", this, position.x, position.y);
    return true;
  }

  /** Scrolls there; a coordinate that is no number keeps the present one. Takes one record {x, y} as well. */
  scrollTo(x: unknown, y?: unknown, animation?: unknown): this {
    if (this.isDestroyed) return this;
    if (typeof x === "object" && x !== null) {
      animation ??= y;
      ({ x, y } = x as { x?: unknown; y?: unknown });
    }
    const greatest = this.getMaxPosition();
    const goal = {
      x: within(x, this.position.x, greatest.x),
      y: within(y, this.position.y, greatest.y),
    };
    const { dom } = this.element;
    if (goal.x === this.position.x && goal.y === this.position.y) return this;
    if (animation && !prefersStillness()) {
      this.isMoving = true;
      dom.scrollTo({ left: goal.x, top: goal.y, behavior: "smooth" });
    } else {
      this.moveTo(goal);
      dom.scrollTo({ left: goal.x, top: goal.y, behavior: "instant" });
    }
    return this;
  }

  scrollToTop(animation?: unknown): this {
    return this.scrollTo(undefined, 0, animation);
  }

  /** The content can't be scrolled further than this. */
  getMaxPosition(): ScrollPosition {
    const { dom } = this.element;
    return {
      x: Math.max(0, dom.scrollWidth - dom.clientWidth),
      y: Math.max(0, dom.scrollHeight - dom.clientHeight),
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

function within(given: unknown, present: number, greatest: number): number {
  return typeof given === "number" && !Number.isNaN(given) ? Math.max(0, Math.min(given, greatest)) : present;
}

export type Scrollable = Scroller | ScrollDirection | boolean | Record<string, unknown> | null;

/** What the option `scrollable` keeps: a scroller on the element, the one there is with new options, or none. */
export function scrollerOf(given: Scrollable, element: ScreenElement, present?: Scroller | null): Scroller | null {
  if (given instanceof Scroller) return given;
  const config = typeof given === "string" ? { direction: given } : given === true ? {} : given;
  if (config && present) return present.setConfig(config);
  present?.destroy();
  return config ? Scroller.create({ ...config, element }) : null;
}
