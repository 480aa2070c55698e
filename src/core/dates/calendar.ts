import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";
import { replaceable } from "#toolkit/classes/replaceable";
import { isDate, isEmpty } from "#toolkit/objects";
import { fromWallClock, toWallClock, wallClock } from "#toolkit/wallClock";

export type DateUnit = keyof typeof lengths | "month" | "year";

const second = 1000;
const day = 86_400 * second;
const lengths = { millisecond: 1, second, minute: 60 * second, hour: 3600 * second, day, week: 7 * day };

export const { isEmptyDate, isEmptyTime, isEmptyByColumnType, areDatesEqual, areEqual, add, diff } = replaceable(
  "Quovane.util.Date",
  {
    /** Records without a date hold none, or one of the years up to 1901. */
    isEmptyDate(value: unknown): boolean {
      return isEmpty(value) || (isDate(value) && value.getFullYear() <= 1901);
    },

    isEmptyTime(value: unknown): boolean {
      return isEmpty(value);
    },

    isEmptyByColumnType(value: unknown, type: ColumnType): boolean {
      return type === ColumnTypes.date || type === ColumnTypes.datetime ? isEmptyDate(value) : isEmpty(value);
    },

    /** Whether two dates are the same day here. */
    areDatesEqual(a: Date | null | undefined, b: Date | null | undefined): boolean {
      return isDate(a) && isDate(b) && !isEmptyDate(a) && !isEmptyDate(b) && a.toDateString() === b.toDateString();
    },

    /** Whether two dates are the same moment. */
    areEqual(a: Date | null | undefined, b: Date | null | undefined): boolean {
      return isDate(a) && isDate(b) ? a.getTime() === b.getTime() : (a ?? null) === (b ?? null);
    },

    /**
     * Moves a date. Days and longer units keep the time that the clock shows, shorter ones count the time that passes; a month
     * that lacks the day ends on its last one.
     */
    add(date: Date, unit: DateUnit, amount: number): Date {
      if (!amount) return new Date(date);
      if (unit === "month" || unit === "year") return fromWallClock(shift(toWallClock(date), unit, amount));
      const length = lengths[unit];
      if (!length) return new Date(date);
      if (length < day) return new Date(date.getTime() + amount * length);
      return fromWallClock(new Date(toWallClock(date).getTime() + amount * length));
    },

    /** The whole units from one date to another, as the clock shows them: a clock change between them doesn't count. */
    diff(first: Date, second: Date, unit: DateUnit): number {
      const [from, to] = [toWallClock(first), toWallClock(second)];
      if (unit !== "month" && unit !== "year") return Math.floor((to.getTime() - from.getTime()) / lengths[unit]);
      const years = to.getUTCFullYear() - from.getUTCFullYear();
      const count = unit === "year" ? years : years * 12 + to.getUTCMonth() - from.getUTCMonth();
      return shift(from, unit, count) > to ? count - 1 : count;
    },
  },
);

/** Moves a wall clock by months or years. */
function shift(wall: Date, unit: "month" | "year", amount: number): Date {
  const moved = new Date(wall);
  if (unit === "year") {
    moved.setUTCFullYear(wall.getUTCFullYear() + amount);
    return moved;
  }
  const month = wall.getUTCMonth() + amount;
  moved.setUTCFullYear(
    wall.getUTCFullYear(),
    month,
    Math.min(wall.getUTCDate(), daysInMonth(month, wall.getUTCFullYear())),
  );
  return moved;
}

export const { daysInMonth } = replaceable("Quovane.util", {
  /** The number of days of a month, counted from 0; beyond 11 it is one of the next year. */
  daysInMonth(month: number, year: number): number {
    return wallClock(year, month + 1, 0).getUTCDate();
  },
});
