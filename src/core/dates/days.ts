import { fromWallClock, wallClock } from "#toolkit/wallClock";

// Days as a calendar has them: where clocks go forward at midnight one begins at one o'clock, and counts as any other.

const length = 86_400_000;

const dateOf = (date: Date, daysLater = 0) =>
  wallClock(date.getFullYear(), date.getMonth(), date.getDate() + daysLater);

/** When the date's day begins, or one so many days later. */
export function midnightOf(date: Date, daysLater = 0): Date {
  return fromWallClock(dateOf(date, daysLater));
}

/** How many days after the first date's day the second date's day comes. */
export function countDays(first: Date, second: Date): number {
  return (dateOf(second).getTime() - dateOf(first).getTime()) / length;
}
