import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { isDate } from "#toolkit/objects";
import { areDatesEqual } from "./calendar";
import {
  type DatePeriodCode,
  type DateRange,
  getDateByPeriod,
  getDayByOffset,
  getMonthByOffset,
  getWeekByOffset,
} from "./datePeriods";

type OpenRange = { [K in keyof DateRange]: Date | null };

/** A range of days, set freely or as a named period. Raises "change" with itself and the range. */
@published("Quovane.util.DatePeriod", { also: ["Quovane.DatePeriod"] })
export class DatePeriod extends Evented {
  static getDateByPeriod = getDateByPeriod;
  static getDayByOffset = getDayByOffset;
  static getWeekByOffset = getWeekByOffset;
  static getMonthByOffset = getMonthByOffset;

  /** One record for the life of the period. */
  readonly date: OpenRange = { start: null, due: null };
  /** The named period by which the days were chosen. */
  period: DatePeriodCode | null = null;

  override construct(config: { date?: Partial<OpenRange>; period?: DatePeriodCode }): void {
    super.construct(config);
    this.setDate(config.date, true);
    this.setPeriod(config.period, true);
  }

  /** The days of a named period are those of the moment at which they are read: "today" isn't the day it was chosen. */
  getDate(): OpenRange {
    const range = getDateByPeriod(this.period);
    if (range && this.take(range)) this.fire("change", this, this.date);
    return this.date;
  }

  getPeriod(): DatePeriodCode | null {
    return this.period;
  }

  /** Sets the days that are given and differ; answers whether that changed anything. */
  setDate(range: Partial<OpenRange> | null | undefined, preventEvent = false): boolean {
    if (typeof range !== "object" || range === null) return false;
    const isChange = this.take(range) || this.period !== null;
    this.period = null;
    if (isChange && !preventEvent) this.fire("change", this, this.date);
    return isChange;
  }

  /** Sets a named period; that is a change even when its days are those of before. */
  setPeriod(period: DatePeriodCode | null | undefined, preventEvent = false): boolean {
    const range = getDateByPeriod(period);
    if (!range || period === this.period) return false;
    this.period = period ?? null;
    this.take(range);
    if (!preventEvent) this.fire("change", this, this.date);
    return true;
  }

  private take(range: Partial<OpenRange>): boolean {
    let isChange = false;
    for (const end of ["start", "due"] as const) {
      const date = range[end];
      if (!isDate(date) || areDatesEqual(date, this.date[end])) continue;
      this.date[end] = date;
      isChange = true;
    }
    return isChange;
  }
}
