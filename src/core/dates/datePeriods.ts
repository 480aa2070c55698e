import { enumeration, type OneOf } from "#core/vocabulary/enumeration";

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
