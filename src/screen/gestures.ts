import { environment } from "#toolkit/environment";
import { Delay } from "#toolkit/timers";
import { isOnNewRow, isTooEarly, noteTap } from "./arrivals";

/** What tells gestures apart: pixels and milliseconds. */
const gestureRules = {
  tapDistance: 20,
  longPress: 500,
  doubleTap: 300,
  samePlace: 40,
  dragDistance: 10,
  swipeDistance: 50,
  swipeTime: 1000,
};

export type Direction = "left" | "right" | "up" | "down";

export const gestureNames = [
  "touchstart",
  "touchmove",
  "touchend",
  "tap",
  "singletap",
  "doubletap",
  "longpress",
  "swipe",
  "dragstart",
  "drag",
  "dragend",
] as const;
export type GestureName = (typeof gestureNames)[number];

const domNames = new Map<string, string>(gestureNames.map((name) => [name, `qv-${name}`]));

/** The name under which a gesture travels through the document; other events keep their own. */
export function domEventName(name: string): string {
  return domNames.get(name) ?? name;
}

interface Place {
  readonly pageX: number;
  readonly pageY: number;
  /** When the finger was there, by the browser's event: a busy page hears of it late. */
  readonly time: number;
}

const placeOf = ({ pageX, pageY, timeStamp: time }: MouseEvent): Place => ({ pageX, pageY, time });

interface GestureDetail extends Place {
  readonly start?: Place;
  readonly direction?: Direction;
  readonly isCancelled?: boolean;
  readonly beginning?: Gesture | undefined;
}

/** A gesture on its way from the touched element up through the document. */
export class Gesture extends Event implements Place {
  readonly pageX: number;
  readonly pageY: number;
  readonly time: number;
  /** The way from where the finger came down. */
  readonly deltaX: number;
  readonly deltaY: number;
  /** Of a swipe. */
  readonly direction: Direction | undefined;
  /** Of a touch end: the browser took the touch over, to scroll. */
  readonly isCancelled: boolean;
  /** Of a tap: the touch start that it began with. Keys press without one. */
  readonly beginning: Gesture | undefined;
  isStopped = false;

  constructor(
    readonly gesture: GestureName,
    { pageX, pageY, time, start, direction, isCancelled = false, beginning }: GestureDetail,
  ) {
    super(domEventName(gesture), { bubbles: true, cancelable: true, composed: true });
    this.pageX = pageX;
    this.pageY = pageY;
    this.time = time;
    this.deltaX = pageX - (start?.pageX ?? pageX);
    this.deltaY = pageY - (start?.pageY ?? pageY);
    this.direction = direction;
    this.isCancelled = isCancelled;
    this.beginning = beginning;
  }

  /** No further elements, and nothing that the browser would do by itself. */
  stop(): void {
    this.isStopped = true;
    this.stopPropagation();
    this.preventDefault();
  }

  /** The element under the finger, which may have left the one it touched. */
  get touched(): Element | null {
    return document.elementFromPoint(this.pageX - window.scrollX, this.pageY - window.scrollY);
  }
}

interface Touch {
  readonly pointer: number;
  readonly target: Element;
  readonly start: Place;
  /** What is exchanged later doesn't count: the finger meant what it touched. */
  readonly isOnNewRow: boolean;
  last: Place;
  hasMoved: boolean;
  isDragged: boolean;
  isClaimed: boolean;
  longPress: unknown;
  beginning?: Gesture;
}

let touch: Touch | null = null;
let lastTap: (GestureDetail & { target: Element }) | null = null;
/** Where a finger tapped last, whether or not it was heard. */
let lastPlace: Place | null = null;
/** A tap was a single one when no second has followed it. What has left the user's reach by then hears of none. */
const singleTap = new Delay(() => {
  if (lastTap && isInReach(lastTap.target)) raise("singletap", lastTap.target, lastTap);
});
/** When the last touch ended, what it had touched, and whether what the browser makes of it is unwanted. */
let lastEnd = { time: Number.NEGATIVE_INFINITY, target: null as Element | null, isSwallowed: false };

let wasPressedUntouched = false;

/** Whether the user has pressed last with a key or a screen reader, who need to be told where they are. */
export const isPressedUntouched = (): boolean => wasPressedUntouched;

const ownBehaviour = "a, input, textarea, select, label, summary, [contenteditable]";

/** Whether the browser's own handling of touches belongs to an element: typing, choosing, following a link. */
function keepsOwnBehaviour(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest(ownBehaviour) !== null;
}

function raise(name: GestureName, target: Element, detail: GestureDetail): Gesture {
  const gesture = new Gesture(name, detail);
  target.dispatchEvent(gesture);
  return gesture;
}

function distance(a: Place, b: Place): number {
  return Math.hypot(a.pageX - b.pageX, a.pageY - b.pageY);
}

function onPointerDown(event: PointerEvent): void {
  if (!event.isPrimary || event.button !== 0 || !(event.target instanceof Element)) return;
  if (touch) end(event, true);
  wasPressedUntouched = false;
  const { target } = event;
  const start = placeOf(event);
  const begun: Touch = {
    pointer: event.pointerId,
    target,
    start,
    isOnNewRow: isOnNewRow(target, start.time),
    last: start,
    hasMoved: false,
    isDragged: false,
    isClaimed: false,
    longPress: environment.setTimeout(() => raise("longpress", target, begun.last), gestureRules.longPress),
  };
  touch = begun;
  begun.beginning = raise("touchstart", target, start);
  if (begun.beginning.defaultPrevented && !keepsOwnBehaviour(target)) event.preventDefault();
}

function onPointerMove(event: PointerEvent): void {
  if (touch?.pointer !== event.pointerId) return;
  const { target, start } = touch;
  const place = { ...placeOf(event), start };
  touch.last = place;
  const moved = distance(start, place);
  if (moved > gestureRules.tapDistance && !touch.hasMoved) {
    touch.hasMoved = true;
    environment.clearTimeout(touch.longPress);
  }
  raise("touchmove", target, place);
  if (moved >= gestureRules.dragDistance && touch && !touch.isDragged) {
    touch.isDragged = true;
    raise("dragstart", target, place);
  }
  if (touch?.isDragged) raise("drag", target, place);
}

/** The present touch moves something: it is neither a tap nor a long press nor a swipe any more. */
export function claimTouch(): void {
  if (!touch) return;
  touch.isClaimed = true;
  environment.clearTimeout(touch.longPress);
}

function onPointerUp(event: PointerEvent): void {
  if (touch?.pointer !== event.pointerId) return;
  touch.last = placeOf(event);
  end(event, false);
}

function onPointerCancel(event: PointerEvent): void {
  if (touch?.pointer === event.pointerId) end(event, true);
}

function end({ timeStamp: time }: Event, isCancelled: boolean): void {
  const ended = touch as Touch;
  const { target, start, isClaimed } = ended;
  const last = { ...ended.last, time };
  touch = null;
  environment.clearTimeout(ended.longPress);
  const place = { ...last, start, isCancelled };
  const hasMoved = ended.hasMoved || distance(start, last) > gestureRules.tapDistance;
  const isStray = !hasMoved && (ended.isOnNewRow || isStrayTap(target, start));
  const slipped = findSlipped(target, start);
  let isStopped = raise("touchend", target, place).defaultPrevented;
  if (ended.isDragged) raise("dragend", target, place);
  if (!isCancelled && !isClaimed) {
    if (hasMoved) swipe(target, start, last);
    else {
      // A hasty finger that comes again still means what lay there first.
      if (!isStray || !isSamePlace(lastPlace, start))
        noteTap(target, last.pageX - window.scrollX, last.pageY - window.scrollY, start.time);
      lastPlace = last;
      if (!isStray) isStopped = tap(target, { ...last, beginning: ended.beginning }) || isStopped;
    }
  }
  const isUnwanted = isClaimed || isStray || !isInReach(target);
  lastEnd = { time, target, isSwallowed: isUnwanted || (isStopped && !keepsOwnBehaviour(target)) };
  if (!slipped || isCancelled || ended.hasMoved || lastEnd.isSwallowed) return;
  slipped.focus();
  slipped.click();
  lastEnd.isSwallowed = true;
}

/**
 * A field that loses the focus as another control is touched may bring or take a message above that one. Answers the
 * control if it moved away from under the finger: the browser would press what lies there since.
 */
function findSlipped(target: Element, { pageX, pageY }: Place): HTMLElement | null {
  const control = target.closest<HTMLElement>(ownBehaviour);
  if (!control) return null;
  const under = document.elementFromPoint(pageX - window.scrollX, pageY - window.scrollY);
  return control.contains(under) ? null : control;
}

function isSamePlace(before: Place | null, place: Place): before is Place {
  return before !== null && distance(before, place) < gestureRules.samePlace;
}

/** What a hasty finger touched is gone, covered or something else since: its tap was meant for what was there before. */
function isStrayTap(target: Element, start: Place): boolean {
  const isCovered = target.isConnected && !isInReach(target);
  const lastTap = isSamePlace(lastPlace, start) ? lastPlace.time : null;
  return isCovered || isTooEarly(target, start.time, lastTap);
}

function isInReach(target: Element): boolean {
  return target.isConnected && target.checkVisibility() && target.closest("[inert]") === null;
}

/** Answers whether a listener stopped it. */
function tap(target: Element, place: GestureDetail): boolean {
  const before = lastTap;
  const isDouble = isSamePlace(before, place) && place.time - Number(before?.time) <= gestureRules.doubleTap;
  lastTap = { ...place, target };
  const isStopped = raise("tap", target, place).defaultPrevented;
  const wasWaiting = singleTap.isPending;
  singleTap.cancel();
  if (isDouble) {
    lastTap = null;
    raise("doubletap", target, place);
  } else {
    if (before && wasWaiting) raise("singletap", before.target, before);
    singleTap.start(gestureRules.doubleTap);
  }
  return isStopped;
}

function swipe(target: Element, start: Place, last: Place): void {
  const x = last.pageX - start.pageX;
  const y = last.pageY - start.pageY;
  const [way, other] = [Math.abs(x), Math.abs(y)].sort((a, b) => b - a) as [number, number];
  if (way < gestureRules.swipeDistance || other > way / 2 || last.time - start.time > gestureRules.swipeTime) return;
  const direction = Math.abs(x) > Math.abs(y) ? (x < 0 ? "left" : "right") : y < 0 ? "up" : "down";
  raise("swipe", target, { ...last, start, direction });
}

/** The document hears nothing of how a touch ends whose element its tap has removed. */
function onTouchStart({ target }: TouchEvent): void {
  target?.addEventListener("touchend", onTouchEnd, { once: true, passive: false });
}

/** Screen readers press without what a finger would have the browser tell, maybe long after the last one. */
const isOfLastTouch = ({ timeStamp }: Event) => timeStamp - lastEnd.time < gestureRules.doubleTap;

/** A touch whose tap was stopped, or whose element is gone, must not press what now lies under the finger. */
function onTouchEnd(event: Event): void {
  if (lastEnd.isSwallowed && isOfLastTouch(event) && event.cancelable) event.preventDefault();
}

/** Until the browser presses, what was touched may have gone, too: it must not begin to write in what has come instead. */
function onMouseDown(event: MouseEvent): void {
  if (touch || !lastEnd.target || isInReach(lastEnd.target) || !isOfLastTouch(event)) return;
  lastEnd.isSwallowed = true;
  event.preventDefault();
}

/** Keys and screen readers press a control without touching it: that is a tap too. */
function onClick(event: MouseEvent): void {
  const isOfTouch = isOfLastTouch(event);
  if (isOfTouch && lastEnd.isSwallowed) {
    event.preventDefault();
    event.stopPropagation();
  } else if (!isOfTouch && event.detail === 0 && event.target instanceof Element) {
    const { left, top, width, height } = event.target.getBoundingClientRect();
    const [pageX, pageY] = [left + width / 2 + window.scrollX, top + height / 2 + window.scrollY];
    const place = { pageX, pageY, time: event.timeStamp };
    // A script presses for whoever used the device's back button, maybe with a finger. Of a key it presses what has the focus.
    if (event.isTrusted || event.target === document.activeElement) wasPressedUntouched = true;
    if (raise("tap", event.target, place).defaultPrevented) event.preventDefault();
    else raise("singletap", event.target, place);
  }
}

document.addEventListener("pointerdown", onPointerDown, true);
document.addEventListener("pointermove", onPointerMove, true);
document.addEventListener("pointerup", onPointerUp, true);
document.addEventListener("pointercancel", onPointerCancel, true);
document.addEventListener("touchstart", onTouchStart, { capture: true, passive: true });
document.addEventListener("mousedown", onMouseDown, true);
document.addEventListener("click", onClick, true);
