import { environment } from "#toolkit/environment";

/** Nobody has read so soon what came under their finger, in milliseconds. */
const reading = 150;
/** What comes without a slide is told from its opener only by the time of a double tap. */
const doubleTap = 300;
/** Who goes on tapping for so long means what is there by now. */
const persistence = 600;
/** A late second tap on what has led away from unsaved work mustn't end that, too. */
const secondThought = 1000;

interface Step {
  /** Who taps one of these and then its like in the same place wants both, unless it was a double tap. */
  readonly isRepeated?: boolean;
  /** Leaves a page or picker without taking anything along. */
  readonly isLeaving?: boolean;
  /** Ends the work on a record. */
  readonly isFinal?: boolean;
}

/** What controls are for, where that decides how soon a tap is heard that comes after another in the same place. */
const steps = {
  back: { isRepeated: true, isLeaving: true },
  choose: { isRepeated: true },
  dismiss: { isLeaving: true },
  discard: { isLeaving: true, isFinal: true },
  save: { isFinal: true },
} satisfies Record<string, Step>;

const stepsByControl = new WeakMap<Element, Step>();

/** Says what a control is for. */
export function noteStep(control: Element, name: keyof typeof steps): void {
  stepsByControl.set(control, steps[name]);
}

const stepOf = (control: Element | null): Step | undefined => (control ? stepsByControl.get(control) : undefined);

interface Arrival {
  /** The number of the tap after which it came. */
  readonly tap: number;
  /** When it is there, in the time of events. */
  readonly readEnd: () => number;
  readonly reading: number;
}

/** What has come lately, by the element in which it did. */
const arrivals = new WeakMap<Element, Arrival[]>();

/** What somebody touches as one thing, whatever becomes of its parts. */
const controls = "a, button, .x-field, [role]";
const controlOf = (target: Element | null) => target?.closest(controls) ?? target;

interface Tapped {
  readonly control: Element | null;
  readonly x: number;
  readonly y: number;
  /** When the finger came down. */
  readonly time: number;
}

/** What was tapped last, unless that is something else by now, and where in the window. */
let tapped: Tapped | null = null;
let tapCount = 0;
/** When it was seen to have gone from there, in the time of events. */
let leftAt: () => number;
let sight: IntersectionObserver | null = null;

/**
 * Something else is coming to lie under the fingers in a place, on a slide or at once: a page, a sheet, a card, or what lay
 * beneath one that goes.
 */
export function noteArrival(place: Element, slide: Animation | null = null): void {
  const now = Number(document.timeline.currentTime);
  const recent = (arrivals.get(place) ?? []).filter((arrival) => arrival.readEnd() + arrival.reading > now);
  const readEnd = slide ? endOfSlide(slide) : nextPicture();
  arrivals.set(place, [...recent, { tap: tapCount, readEnd, reading: slide ? reading : doubleTap }]);
}

/** A slide begins with its first picture, and may go on while the page is too busy to hear of its end. */
function endOfSlide(slide: Animation): () => number {
  const duration = Number(slide.effect?.getComputedTiming().endTime);
  let readEnd = () => (slide.startTime === null ? Number.POSITIVE_INFINITY : Number(slide.startTime) + duration);
  slide.finished.then(
    () => {
      const end = readEnd();
      readEnd = () => end;
    },
    // Cut short, it jumps to its end.
    () => {
      readEnd = nextPicture();
    },
  );
  return () => readEnd();
}

/** What stands in the document now is seen when the frame after the next one begins. */
function nextPicture(): () => number {
  let end = Number.POSITIVE_INFINITY;
  environment.requestFrame(() => {
    environment.requestFrame((time) => {
      end = time;
    });
  });
  return () => end;
}

/** A finger taps an element: what comes to lie in its place by that isn't meant by the next tap there. */
export function noteTap(target: Element, x: number, y: number, time: number): void {
  const control = controlOf(target) as Element;
  tapped = { control, x, y, time };
  tapCount++;
  leftAt = nextPicture();
  sight?.disconnect();
  // It may go much later, with a server's answer.
  const around = [y, innerWidth - x, innerHeight - y, x].map((room) => `${Math.round(1 - room)}px`);
  sight = new IntersectionObserver(
    (entries) => {
      const { isIntersecting, time } = entries.at(-1) as IntersectionObserverEntry;
      if (!isIntersecting) leftAt = () => time;
    },
    { root: document, rootMargin: around.join(" ") },
  );
  sight.observe(control);
}

/** An element stands for something else from now on, as a row does that shows another record. */
export function noteExchange(element: Element): void {
  if (!tapped?.control || !element.contains(tapped.control)) return;
  const { control, x, y } = tapped;
  if (controlOf(document.elementFromPoint(x, y)) === control) leftAt = nextPicture();
  tapped = { ...tapped, control: null };
  sight?.disconnect();
}

/** When rows were seen to show another record than before in their place, in the time of events. */
const renewals = new WeakMap<Element, () => number>();

/** Rows have come to lie where others were, by themselves: nobody can have meant them yet. */
export function noteRenewal(rows: readonly Element[]): void {
  if (rows.length === 0) return;
  const seenAt = nextPicture();
  for (const row of rows) renewals.set(row, seenAt);
}

/** Whether a finger that comes down now lands on a row so new that it meant the one before. */
export function isOnNewRow(target: Element, time: number): boolean {
  for (let at: Element | null = target; at; at = at.parentElement) {
    const seenAt = renewals.get(at);
    if (seenAt) return time < seenAt() + reading;
  }
  return false;
}

/** Whether an element lies where another one was tapped, and came so lately that a finger can't mean it. */
function isNewInPlace(target: Element, time: number, lastTap: number): boolean {
  if (!tapped || controlOf(target) === tapped.control) return false;
  const { control, x, y } = tapped;
  const isBeside = controlOf(document.elementFromPoint(x, y)) === control;
  const isHasty = time < Math.min(lastTap + doubleTap, leftAt() + persistence);
  return !isBeside && (isHasty || time < leftAt() + reading);
}

/**
 * Whether a finger that came down on an element at a time meant what was there before. Where it tapped last, at another time,
 * it is given some more.
 */
export function isTooEarly(target: Element, time: number, lastTap: number | null): boolean {
  if (lastTap !== null && tapped) {
    const [step, before] = [stepOf(controlOf(target)), stepOf(tapped.control)];
    const passed = time - tapped.time;
    if (step?.isRepeated && step === before && passed >= doubleTap && passed < persistence) return false;
    if (step?.isFinal && before?.isLeaving && time < leftAt() + secondThought) return true;
  }
  return isNotRead(target, time, lastTap);
}

function isNotRead(target: Element, time: number, lastTap: number | null): boolean {
  const isAtSamePlace = lastTap !== null;
  let isOfArrival = false;
  for (let at: Element | null = target; at; at = at.parentElement) {
    const recent = arrivals.get(at) ?? [];
    if (recent.some(({ readEnd, reading }) => time < readEnd() + (isAtSamePlace ? reading : 0))) return true;
    isOfArrival ||= recent.some(({ tap }) => tap === tapCount);
  }
  // What came with its page has had its time.
  return isAtSamePlace && !isOfArrival && isNewInPlace(target, time, lastTap);
}
