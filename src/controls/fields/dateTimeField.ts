/*
 * Lets the user choose a date, a time or both, with the column type deciding the icon, the text
 * format and the picker. Values given by callers and values picked on the wheels both go through
 * setValue; applyValue turns parts into a Date and emptiness into null, and showValue writes the
 * stored value as text. The picker is built at the first opening and kept, and its events feed the
 * value and the expanded state back into the field.
 */
import { areEqual, isEmptyByColumnType } from "#core/dates/calendar";
import { getDateFormat, getDateTimeFormat, getTimeFormat } from "#core/dates/formats";
import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";
import type { IconName } from "#screen/look/icons";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { isDate, isPlainObject } from "#toolkit/objects";
import { formatDate } from "#toolkit/text/dates";
import { type DateParts, DatePicker } from "../dates/datePicker";
import { DateTimePicker } from "../dates/dateTimePicker";
import { PickedField } from "./pickedField";

/** A date, a time or both, as the type of the column says; chosen on wheels. Its value is a date or null. */
@published("Quovane.controls.DateTimeField", { also: ["Quovane.DateTimeField"], type: "qvdatetimefield" })
export class DateTimeField extends options(PickedField, { columnType: ColumnTypes.date as ColumnType }) {
  private picker: DatePicker | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("x-field-datetime");
  }

  protected override get pickerIcon(): IconName {
    if (this.columnType === ColumnTypes.date) return "calendar";
    return this.columnType === ColumnTypes.time ? "clock" : "calendar-clock";
  }

  updateColumnType(_type: ColumnType, old?: ColumnType): void {
    // The first type replaces none, so nothing is redrawn for it; a later change affects both the
    // icon and the format of the text.
    if (old === undefined) return;
    this.showPickerIcon();
    this.showValue();
  }

  getDisplayFormat(): string {
    if (this.columnType === ColumnTypes.date) return getDateFormat();
    return this.columnType === ColumnTypes.time ? getTimeFormat() : getDateTimeFormat();
  }

  // Value

  /** Takes a date or its parts. The same moment again is no change. */
  applyValue(value: unknown, old?: unknown): unknown {
    // Parts that are left out get defaults: year 2024 with month 3 gives 1 March 2024, 00:00. A
    // value that is neither parts nor empty passes through as it is, which is why showValue also
    // copes with values that aren't dates.
    const date = isPlainObject(value) ? dateOf(value) : value;
    if (isEmptyByColumnType(date, this.columnType)) return null;
    return isDate(date) && isDate(old) && areEqual(date, old) ? old : date;
  }

  override getValue(): unknown {
    return this.readOption("value");
  }

  protected override showValue(): void {
    const value = this.readOption("value");
    this.showText(isDate(value) ? formatDate(value, this.getDisplayFormat()) : String(value ?? ""));
  }

  protected override isEmpty(): boolean {
    // Testing for null is enough, as applyValue gives null for whatever the column type counts as
    // empty.
    return this.readOption("value") === null;
  }

  // Picker

  /** Answers the picker, or false where nothing can be chosen. */
  override showPicker(): DatePicker | false {
    if (!this.isEditable()) return false;
    this.picker ??= this.createPicker();
    const value = this.getValue();
    // An empty field begins at now, which isn't its value: choosing that enters it.
    this.picker.setValue(value);
    if (value === null) this.picker.turnTo(new Date(environment.now()));
    this.picker.show();
    return this.picker;
  }

  private createPicker(): DatePicker {
    const { columnType, label } = this;
    const picker =
      columnType === ColumnTypes.date
        ? DatePicker.create({ accessibleName: label })
        : DateTimePicker.create({ accessibleName: label, onlyTime: columnType === ColumnTypes.time });
    picker.on("change", (_picker: DatePicker, value: Date | null) => this.setValue(value));
    picker.on("clear", () => this.setValue(null));
    picker.on("hiddenchange", (_picker: DatePicker, hidden: boolean) => this.showExpanded(!hidden));
    this.own(() => picker.destroy());
    return picker;
  }
}

function dateOf({ year = 0, month = 1, day = 1, hour = 0, minute = 0 }: DateParts): Date {
  // Date counts months from 0, so month 3 is passed as 2. It also reads the years 0 to 99 as 1900
  // to 1999: hour 14 and minute 30 alone give 1 January 1900, 14:30.
  return new Date(year, month - 1, day, hour, minute);
}
