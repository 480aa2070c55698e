import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Evented } from "#toolkit/events";
import { isDate } from "#toolkit/objects";
import { fromWallClock, toWallClock } from "#toolkit/wallClock";
import { add, areDatesEqual } from "./calendar";
import { type DatePeriodCode, DatePeriods, type DateRange } from "./datePeriods";

type OpenRange = { [K in keyof DateRange]: Date | null };

/**
 * A range of days, set freely or as a named period. Raises "change" with itself and the range. What a week is a script may
 * say: the statics are always called here, by their names.
 */
@published("Quovane.util.DatePeriod", { also: ["Quovane.DatePeriod"] })
export class DatePeriod extends Evented {
  /** The range of a named period from now. */
  static getDateByPeriod(period: unknown): DateRange | undefined {
    if (!Object.values(DatePeriods).includes(period as DatePeriodCode)) return undefined;
    const code = period as DatePeriodCode;
    const name = (["getDayByOffset", "getWeekByOffset", "getMonthByOffset"] as const)[Math.floor(code / 3)];
    return name && DatePeriod[name](new Date(environment.now()), (code % 3) - 1);
  }

  static getDayByOffset(date: Date, offset: number): DateRange {
    return { start: add(date, "day", offset), due: add(date, "day", offset) };
  }

  /** A week from Monday to Sunday. */
  static getWeekByOffset(date: Date, offset: number): DateRange {
    const monday = 7 * offset - ((date.getDay() + 6) % 7);
    return { start: add(date, "day", monday), due: add(date, "day", monday + 6) };
  }

  static getMonthByOffset(date: Date, offset: number): DateRange {
    const [first, last] = [toWallClock(date), toWallClock(date)];
    first.setUTCMonth(first.getUTCMonth() + offset, 1);
    last.setUTCMonth(last.getUTCMonth() + offset + 1, 0);
    return { start: fromWallClock(first), due: fromWallClock(last) };
  }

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
    const range = DatePeriod.getDateByPeriod(this.period);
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
    const range = DatePeriod.getDateByPeriod(period);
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
