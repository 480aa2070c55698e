import { Delay } from "#toolkit/timers";
import { prefersStillness } from "./animations";
import { claimTouch, domEventName, type Gesture } from "./gestures";

/** The scroller whose content is pulled. */
interface Owner {
  readonly element: { readonly dom: HTMLElement };
  readonly disabled: boolean;
  /** The content has been moved. */
  followContent(): void;
  /** The finger has let it go. */
  endPull(): void;
  endScroll(): void;
}

const followed = ["drag", "touchend"].map(domEventName);
/**
 * Lets content that the browser scrolls be pulled down beyond its beginning by half of the finger's way. Let go, it returns
 * to where it rests.
 */
export class Pull {
  /** How far the content is beyond its beginning: 0 or less. */
  readonly beyond = { x: 0, y: 0 };
  private rest = 0;
  /** How long the content takes to go back, in milliseconds. */
  private returnTime = 300;
  /** Where the finger would have the content at its beginning; none unless it pulls. */
  private origin: number | null = null;
  private touched: EventTarget | null = null;
  private touchStart: Touch | undefined;
  private isGuarding = false;
  private readonly arrival = new Delay(() => this.arrive());

  constructor(private readonly owner: Owner) {
    this.dom.addEventListener("touchstart", this, { passive: true });
    this.dom.addEventListener("scroll", this, { passive: true });
    this.guard();
  }

  private get dom(): HTMLElement {
    return this.owner.element.dom;
  }

  handleEvent(event: Event): void {
    if (event.type === "touchstart") [this.touchStart] = (event as TouchEvent).touches;
    else if (event.type === "touchmove") this.keepFromScrolling(event as TouchEvent);
    else if (event.type === "scroll") this.guard();
    else if ((event as Gesture).gesture === "drag") this.drag(event as Gesture);
    else this.letGo();
  }

  /** Whoever may keep the browser from scrolling makes it wait: this is only done where there is something to pull. */
  private guard(isWanted = this.dom.scrollTop <= 0): void {
    if (isWanted === this.isGuarding) return;
    this.isGuarding = isWanted;
    if (isWanted) this.dom.addEventListener("touchmove", this, { passive: false });
    else this.dom.removeEventListener("touchmove", this);
  }

  private keepFromScrolling(event: TouchEvent): void {
    const [touch] = event.touches;
    if (!touch || !this.touchStart || !event.cancelable) return;
    const down = touch.clientY - this.touchStart.clientY;
    const isPull = down > 0 && down > Math.abs(touch.clientX - this.touchStart.clientX) && this.dom.scrollTop <= 0;
    if (this.origin !== null || (isPull && !this.owner.disabled)) event.preventDefault();
  }

  /** A drag downwards pulls the content, unless somebody inside has taken it already. */
  startDrag(gesture: Gesture): void {
    const { deltaX, deltaY, pageY, target } = gesture;
    if (this.owner.disabled || gesture.defaultPrevented || this.dom.scrollTop > 0) return;
    if (deltaY <= 0 || Math.abs(deltaX) > deltaY) return;
    gesture.preventDefault();
    claimTouch();
    this.arrival.cancel();
    this.dom.classList.remove("x-scroll-returning");
    this.origin = pageY + 2 * this.beyond.y;
    // Heard where the finger came down, the gesture goes on even if that element leaves the document.
    this.touched = target;
    for (const name of followed) target?.addEventListener(name, this);
  }

  private drag({ pageY }: Gesture): void {
    if (this.origin === null) return;
    this.put(Math.min(0, (this.origin - pageY) / 2));
    this.owner.followContent();
  }

  private letGo(): void {
    this.leaveTouched();
    if (this.origin === null) return;
    this.origin = null;
    this.owner.endPull();
    this.goBack();
  }

  private leaveTouched(): void {
    for (const name of followed) this.touched?.removeEventListener(name, this);
    this.touched = null;
  }

  /** Says how far beyond its beginning the content rests from now on, and how fast it goes there. */
  restAt(distance: number, time = this.returnTime): void {
    if (distance === this.rest) return;
    this.rest = distance;
    this.returnTime = time;
    this.dom.style.setProperty("--return", `${time}ms`);
    if (this.origin === null) this.goBack();
  }

  private goBack(): void {
    const isSeen = this.dom.clientHeight > 0 && !prefersStillness();
    this.dom.classList.toggle("x-scroll-returning", isSeen);
    this.put(-this.rest);
    this.owner.followContent();
    this.arrival.start(isSeen ? this.returnTime : 0);
  }

  private arrive(): void {
    this.dom.classList.remove("x-scroll-returning");
    if (this.beyond.y === 0) this.dom.classList.remove("x-scroll-pulled");
    this.owner.endScroll();
  }

  private put(y: number): void {
    this.beyond.y = y;
    this.dom.classList.add("x-scroll-pulled");
    this.dom.style.setProperty("--pulled", `${-y}px`);
  }

  destroy(): void {
    this.arrival.cancel();
    this.leaveTouched();
    this.guard(false);
    for (const name of ["touchstart", "scroll"]) this.dom.removeEventListener(name, this);
    this.dom.classList.remove("x-scroll-pulled", "x-scroll-returning");
    for (const name of ["--pulled", "--return"]) this.dom.style.removeProperty(name);
  }
}
