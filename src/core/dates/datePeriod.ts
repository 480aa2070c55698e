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

  private readonly range: OpenRange = { start: null, due: null };
  private code: DatePeriodCode | null = null;

  override construct(config: { date?: Partial<OpenRange>; period?: DatePeriodCode }): void {
    super.construct(config);
    this.setDate(config.date, true);
    this.setPeriod(config.period, true);
  }

  /** The range: one record for the life of the period. */
  getDate(): OpenRange {
    return this.range;
  }

  getPeriod(): DatePeriodCode | null {
    return this.code;
  }

  /** Sets the days that are given and differ; answers whether that changed anything. */
  setDate(range: Partial<OpenRange> | null | undefined, preventEvent = false): boolean {
    if (typeof range !== "object" || range === null) return false;
    const isChange = this.take(range) || this.code !== null;
    this.code = null;
    if (isChange && !preventEvent) this.fire("change", this, this.range);
    return isChange;
  }

  /** Sets a named period; that is a change even when its days are those of before. */
  setPeriod(period: DatePeriodCode | null | undefined, preventEvent = false): boolean {
    const range = getDateByPeriod(period);
    if (!range || period === this.code) return false;
    this.code = period ?? null;
    this.take(range);
    if (!preventEvent) this.fire("change", this, this.range);
    return true;
  }

  private take(range: Partial<OpenRange>): boolean {
    let isChange = false;
    for (const end of ["start", "due"] as const) {
      const date = range[end];
      if (!isDate(date) || areDatesEqual(date, this.range[end])) continue;
      this.range[end] = date;
      isChange = true;
    }
    return isChange;
  }
}
