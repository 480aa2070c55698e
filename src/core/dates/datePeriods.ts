import { enumeration, type OneOf } from "#core/vocabulary/enumeration";
import { environment } from "#toolkit/environment";
import { fromWallClock, toWallClock } from "#toolkit/wallClock";
import { add } from "./calendar";

/** Days, weeks and months next to the present ones. */
export const DatePeriods = enumeration(["Quovane.DatePeriods", "Quovane.CalendarPeriod"], {
  Yesterday: 0,
  Today: 1,
  Tomorrow: 2,
  PreviousWeek: 3,
  CurrentWeek: 4,
  NextWeek: 5,
  PreviousMonth: 6,
  CurrentMonth: 7,
  NextMonth: 8,
});
export type DatePeriodCode = OneOf<typeof DatePeriods>;

/** The first and the last day, with the time of the date they were counted from. */
export interface DateRange {
  start: Date;
  due: Date;
}

export function getDayByOffset(date: Date, offset: number): DateRange {
  return { start: add(date, "day", offset), due: add(date, "day", offset) };
}

/** A week from Monday to Sunday. */
export function getWeekByOffset(date: Date, offset: number): DateRange {
  const monday = 7 * offset - ((date.getDay() + 6) % 7);
  return { start: add(date, "day", monday), due: add(date, "day", monday + 6) };
}

export function getMonthByOffset(date: Date, offset: number): DateRange {
  const [first, last] = [toWallClock(date), toWallClock(date)];
  first.setUTCMonth(first.getUTCMonth() + offset, 1);
  last.setUTCMonth(last.getUTCMonth() + offset + 1, 0);
  return { start: fromWallClock(first), due: fromWallClock(last) };
}

const ranges = [getDayByOffset, getWeekByOffset, getMonthByOffset];

/** The range of a named period from now. */
export function getDateByPeriod(period: unknown): DateRange | undefined {
  if (!Object.values(DatePeriods).includes(period as DatePeriodCode)) return undefined;
  const code = period as DatePeriodCode;
  return ranges[Math.floor(code / 3)]?.(new Date(environment.now()), (code % 3) - 1);
}
