import { environment } from "#toolkit/environment";

/** Nobody has read so soon what came under their finger, in milliseconds. */
const reading = 150;
/** What comes without a slide is told from its opener only by the time of a double tap. */
const doubleTap = 300;

interface Arrival {
  /** When it is there, in the time of events. */
  readonly readEnd: () => number;
  readonly reading: number;
}

/** What has come lately, by the element in which it did. */
const arrivals = new WeakMap<Element, Arrival[]>();

/**
 * Something else is coming to lie under the fingers in a place, on a slide or at once: a page, a sheet, a card, or what lay
 * beneath one that goes.
 */
export function noteArrival(place: Element, slide: Animation | null = null): void {
  const now = Number(document.timeline.currentTime);
  const recent = (arrivals.get(place) ?? []).filter((arrival) => arrival.readEnd() + arrival.reading > now);
  const readEnd = slide ? endOfSlide(slide) : nextPicture();
  arrivals.set(place, [...recent, { readEnd, reading: slide ? reading : doubleTap }]);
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

/**
 * Whether a finger that came down on an element at a time meant what was there before. Where it tapped last, it is given some
 * more time.
 */
export function isTooEarly(target: Element, time: number, isAtSamePlace: boolean): boolean {
  for (let at: Element | null = target; at; at = at.parentElement) {
    const recent = arrivals.get(at) ?? [];
    if (recent.some(({ readEnd, reading }) => time < readEnd() + (isAtSamePlace ? reading : 0))) return true;
  }
  return false;
}
