/*
 * Adds wheels for hour and minute to those of the date, or shows them alone. The slots made here
 * become wheels in the inherited initialize; turnTo sets them and getValue reads them back through
 * getParts.
 */
import { text } from "#core/texts/texts";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isDate } from "#toolkit/objects";
import { type DatePart, DatePicker, numbers, partsOf, type WheelConfig } from "./datePicker";

/** Wheels for a day and a time, or for a time alone. Every choice is a change. */
@published("Quovane.controls.DateTimePicker", { also: ["Quovane.DateTimePicker"], type: "qvdatetimepicker" })
export class DateTimePicker extends options(DatePicker, {
  minuteInterval: 5,
  hourText: null as string | null,
  minuteText: null as string | null,
  timeSlotOrder: ["hour", "minute"] as readonly DatePart[],
  onlyTime: false,
}) {
  override createSlots(): WheelConfig[] {
    const titles = {
      hour: this.hourText ?? text("Sys.DatePicker.Hour"),
      minute: this.minuteText ?? text("Sys.DatePicker.Minute"),
    };
    const items = { hour: numbers(0, 23, 1, 2), minute: numbers(0, 59, this.minuteInterval, 2) };
    const isTime = (name: DatePart) => name === "hour" || name === "minute";
    // Other names are dropped, as only these two have a title and items here.
    const names = this.timeSlotOrder.filter(isTime) as (keyof typeof titles)[];
    const times = names.map((name) => ({ name, title: titles[name], items: items[name], flex: 1.5 }));
    return [...(this.onlyTime ? [] : super.createSlots()), ...times];
  }

  /** Minutes are cut down to those on the wheel. */
  override turnTo(value: unknown, animated = false): void {
    if (!isDate(value)) return super.turnTo(value, animated);
    const parts = partsOf(value);
    // The wheel by itself would go to the nearest value: at an interval of 5, minute 43 would show
    // 45, while cut down it shows 40.
    super.turnTo({ ...parts, minute: parts.minute - (parts.minute % this.minuteInterval) }, animated);
  }

  override getValue(_useDom?: boolean): Date | null {
    const { year, month, day, hour, minute } = this.getParts();
    // With onlyTime there are no date wheels, so getParts supplies today's date.
    return new Date(year, month - 1, day, hour, minute);
  }

  protected override isGiven(): boolean {
    // The inherited onChooseButtonTap fires "change" only when this is false, so choosing the same
    // time again is reported too.
    return false;
  }
}
