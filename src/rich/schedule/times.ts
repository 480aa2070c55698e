import { countDays, midnightOf } from "#core/dates/days";
import { isDate } from "#toolkit/objects";

// How dates stand on a grid of days and steps of some minutes, as clocks show them: a change of the clocks doesn't count.

const minutesOfDay = 24 * 60;

export interface Span {
  readonly start: Date;
  readonly due: Date;
}

/** The last minute of the date's day. */
export function endOf(date: Date): Date {
  return new Date(date.getFullYear(), date.getMonth(), date.getDate(), 23, 59);
}

/** The minutes that the clock shows since midnight. */
export function minutesOf(date: Date): number {
  return date.getHours() * 60 + date.getMinutes();
}

/** Whether a span belongs above the grid: it reaches another day, or takes a whole one. */
export function isMultiDay(start: unknown, due: unknown): boolean {
  if (!isDate(start) || !isDate(due)) return false;
  return countDays(start, due) >= (takesWholeDays({ start, due }) ? 0 : 1);
}

export function takesWholeDays({ start, due }: Span): boolean {
  return start.getTime() === midnightOf(start).getTime() && minutesOf(due) === minutesOfDay - 1;
}

/** When a span is over: what ends before it begins is over at once. */
export function endOfSpan({ start, due }: Span): Date {
  return new Date(Math.max(start.getTime(), due.getTime()));
}

/** The last day that a span takes. What ends at midnight ends with the day before, unless it begins there, too. */
export function lastDayOf(span: Span): Date {
  const end = endOfSpan(span);
  const day = midnightOf(end);
  return end > span.start && Number(end) === Number(day) ? midnightOf(end, -1) : day;
}

/** What has been moved into an hour that clocks leave out is over before it begins, and lasts as long as it did. */
export function keepLength({ start, due }: Span, from: Span): Span {
  const length = Number(from.due) - Number(from.start);
  return { start, due: due > start ? due : new Date(start.getTime() + length) };
}

/** Whether a span meets the days from one to another, both given by their midnights. */
export function meetsDays(span: Span, first: Date, last: Date): boolean {
  return lastDayOf(span) >= first && span.start < midnightOf(last, 1);
}

/** The steps of its first day that a span touches, counted from 1: at least the one in which it begins. */
export function slotsOf({ start, due }: Span, scale: number): [first: number, last: number] {
  const first = Math.floor(minutesOf(start) / scale) + 1;
  const minutes = countDays(start, due) * minutesOfDay + minutesOf(due);
  return [first, Math.max(first, Math.ceil(minutes / scale))];
}

/** Moves a date by steps; where that leads to midnight it ends a minute before, on its own day. */
export function moveBySteps(date: Date, steps: number, scale: number, rounding?: "floor" | "ceil"): Date {
  const given = minutesOf(date);
  return atMinute(date, (rounding ? Math[rounding](given / scale) * scale : given) + steps * scale);
}

/** When clocks show so many minutes since midnight on the date's day; its end is its last minute. */
export function atMinute(date: Date, minutes: number): Date {
  const moved = new Date(date);
  moved.setHours(0, minutes === minutesOfDay ? minutes - 1 : minutes);
  return moved;
}
