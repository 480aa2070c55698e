/*
 * Lets the user set the two ends of a range, as numbers or as dates, and reports the result in a
 * "change" event. The base class fills the fields from valueConfig, keeps the ends in order while
 * they are edited and hands the range over when it is chosen or cleared. Subclasses supply the
 * fields and the way to read them, and null stands for an open end throughout. The date picker
 * adds a list of periods whose items bypass the fields and choose a range directly.
 */
import { isEmptyByColumnType } from "#core/dates/calendar";
import { DatePeriod } from "#core/dates/datePeriod";
import type { DatePeriodCode } from "#core/dates/datePeriods";
import { type TextKey, text } from "#core/texts/texts";
import { parseByColumnType } from "#core/values/numbers";
import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";
import type { Button } from "#screen/button";
import { Container } from "#screen/container";
import type { TextField } from "#screen/fields/textField";
import { make, type Setting } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { RecordModel } from "#toolkit/records/record";
import { DateTimeField } from "../fields/dateTimeField";
import { FloatField, IntegerField } from "../fields/numberField";
import type { List } from "../list/list";
import { FullScreenPicker } from "../sheets/fullScreenPicker";
import type { Range } from "./filterColumn";

type End = keyof Range;

/** A range with a field for each end, one of which has to be filled in. Raises "change" (range). */
abstract class RangePicker extends options(FullScreenPicker, {
  chooseButton: option<Button | null, Setting<Button>>(true),
  columnType: ColumnTypes.number as ColumnType,
  valueConfig: null as Range | null,
}) {
  protected fields!: Readonly<Record<End, TextField>>;

  override initialize(): void {
    super.initialize();
    this.addCls("qv-filter-value-picker");
    // The fields must exist before createItems puts them into the container below, and columnType
    // has to be set by now because createFields reads it.
    this.fields = this.createFields();
    for (const end of ["min", "max"] as const) {
      // The value is set before the listener is attached, so that filling in the existing range
      // doesn't start a check.
      this.fields[end].setValue(this.valueConfig?.[end] ?? null);
      this.fields[end].on("change", () => void this.checkRange(end));
    }
    this.setConfig({ component: Container.create({ scrollable: true, items: this.createItems() }) });
  }

  protected abstract createFields(): Readonly<Record<End, TextField>>;

  /** What a field holds, or null. */
  protected abstract readEnd(field: TextField): number | Date | null;

  protected createItems(): Container["items"] {
    return [this.fields.min, this.fields.max];
  }

  private readRange(): Range<number | Date> {
    return { min: this.readEnd(this.fields.min), max: this.readEnd(this.fields.max) };
  }

  /** Marks the fields if both are empty. An end beyond the other takes that one along, unless it is the other that was set. */
  private checkRange(changed?: End): boolean {
    const { fields } = this;
    // While either field holds invalid input nothing is compared or moved, and the choose button
    // does nothing.
    if (this.isDestroyed || !fields.min.getIsValidInput() || !fields.max.getIsValidInput()) return false;
    const { min, max } = this.readRange();
    // Dates are compared by their time. Equal ends are in order and stay as they are.
    if (min !== null && max !== null && min > max) {
      // With a range of 5 to 10, entering 12 as min moves max to 12, and entering 3 as max moves
      // min to 3. When called from the choose button no end is named, so min gives way to max.
      if (changed === "min") setSilently(fields.max, min);
      else setSilently(fields.min, max);
    }
    // The test is for null, so 0 is a proper end. One filled end is enough, and both fields are
    // marked alike because either could settle it.
    const isValid = min !== null || max !== null;
    for (const field of [fields.min, fields.max]) field.setIsValid(isValid, text("Sys.RequirementRuleOneOf.message"));
    return isValid;
  }

  /**
   * The picker's own valueConfig is updated first, so listeners that look at it during "change"
   * already find the new range.
   */
  protected choose(range: Range<number | Date>): void {
    this.setConfig({ valueConfig: range });
    this.fire("change", range);
  }

  override onChooseButtonTap(): void {
    if (!this.checkRange()) return;
    // Read only after the check, which may just have moved one of the ends.
    this.choose(this.readRange());
    this.hide();
  }

  override onClearButtonTap(): void {
    // Emptied without events: a "change" here would run checkRange and mark both fields as lacking
    // a value, although an empty range is what clearing asks for.
    for (const field of [this.fields.min, this.fields.max]) setSilently(field, null);
    this.choose({ min: null, max: null });
    super.onClearButtonTap();
  }
}

/**
 * Sets a value without the field's "change" reaching checkRange, which would otherwise be started
 * again by its own correction.
 */
function setSilently(field: TextField, value: unknown): void {
  field.suspendEvents();
  field.setValue(value);
  field.resumeEvents(true);
}

@published("Quovane.controls.FilterNumberValuePicker", { also: ["Quovane.FilterNumberValuePicker"] })
export class FilterNumberValuePicker extends RangePicker {
  override initialize(): void {
    super.initialize();
    this.addCls("qv-filter-number-value-picker");
  }

  protected override createFields() {
    // Decimal columns get a field for fractions, all others one for whole numbers; readEnd parses
    // by the same column type.
    const Field = this.columnType === ColumnTypes.decimal ? FloatField : IntegerField;
    // An empty field is an open end, not 0.
    const create = (itemId: string, markerValue: string, label: TextKey) =>
      Field.create({ itemId, markerValue, label: text(label), defaultValue: "" });
    return {
      min: create("filterMinValue", "Min", "Sys.FilterField.NumberMinValue.Caption"),
      max: create("filterMaxValue", "Max", "Sys.FilterField.NumberMaxValue.Caption"),
    };
  }

  protected override readEnd(field: TextField): number | null {
    return parseByColumnType(field.getValue(), this.columnType);
  }
}

/** Also offers the days, weeks and months around today, each by one tap. */
@published("Quovane.controls.FilterDateTimeValuePicker", { also: ["Quovane.FilterDateTimeValuePicker"] })
export class FilterDateTimeValuePicker extends RangePicker {
  protected override createFields() {
    const { columnType } = this;
    const create = (itemId: string, markerValue: string, label: TextKey) =>
      DateTimeField.create({ itemId, markerValue, label: text(label), columnType });
    return {
      min: create("filterStartDate", "Start", "Sys.FilterField.DateStartValue.Caption"),
      max: create("filterEndDate", "End", "Sys.FilterField.DateEndValue.Caption"),
    };
  }

  protected override createItems(): Container["items"] {
    const list = make<List>({ xtype: "qvdateperiodlist", itemId: "DatePeriodList", scrollable: false }, "qvlist");
    list.on("itemtap", (_list: List, _index: number, _row: unknown, record: RecordModel) => {
      this.choosePeriod(record.get("value") as DatePeriodCode);
    });
    // The list of periods comes below the two fields.
    return [...super.createItems(), list];
  }

  protected override readEnd(field: TextField): Date | null {
    const value = field.getValue();
    return isEmptyByColumnType(value, this.columnType) ? null : (value as Date);
  }

  /** From the beginning of its first day to the end of its last. */
  private choosePeriod(period: DatePeriodCode): void {
    const days = DatePeriod.getDateByPeriod(period);
    // A period that yields no days chooses nothing and leaves the picker open.
    if (!days) return;
    // Both ends are set on copies, since setHours changes its date in place. A period from 3 to 9
    // June becomes 3 June 0:00:00.000 to 9 June 23:59:59.999, local time.
    const min = new Date(new Date(days.start).setHours(0, 0, 0, 0));
    const max = new Date(new Date(days.due).setHours(23, 59, 59, 999));
    this.choose({ min, max });
    this.hide();
  }
}
