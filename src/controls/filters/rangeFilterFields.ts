/*
 * Shows a chosen range as text and opens the picker in which it is changed. The base class hands
 * its current range and column type to the picker, and takes each range that the picker reports
 * back as its own valueConfig. The wording for closed, half-open and open ranges is settled once
 * in the base class, while the subclasses name their picker and format a single end.
 */
import { isEmptyByColumnType } from "#core/dates/calendar";
import { formatByColumnType } from "#core/dates/formats";
import { text } from "#core/texts/texts";
import { getFormattedValue } from "#core/values/numbers";
import { type ColumnType, ColumnTypes, DataValueType } from "#core/vocabulary/enums";
import { published } from "#toolkit/classes/publish";
import { fillUp, isEmpty } from "#toolkit/objects";
import type { FullScreenPicker } from "../sheets/fullScreenPicker";
import { BaseFilterField } from "./baseFilterField";
import type { Range } from "./filterColumn";

abstract class RangeFilterField extends BaseFilterField {
  protected get columnType(): ColumnType {
    // Without a column config the range counts as one of whole numbers.
    return this.columnConfig?.columnType ?? ColumnTypes.number;
  }

  /** The text for one end; none where the range is open. */
  protected abstract formatEnd(end: unknown): string | null;

  override formatValueConfig(value: Range | null): string {
    const [min, max] = [this.formatEnd(value?.min), this.formatEnd(value?.max)];
    // With min null and max 10 the text says at most 10; with min 5 and max null, at least 5; with
    // both, from 5 to 10. A null range leaves both ends null and gives an empty text.
    if (min === null) return max === null ? "" : text("Sys.LessOrEqualFormat", max);
    return max === null ? text("Sys.MoreOrEqualFormat", min) : text("Sys.RangeFormat", min, max);
  }

  override getPickerConfig(): object {
    const { valueConfig, columnType } = this;
    return fillUp(super.getPickerConfig(), { valueConfig, columnType });
  }

  override createPicker(): FullScreenPicker {
    return super.createPicker().on("change", (valueConfig: Range) => this.setConfig({ valueConfig }));
  }
}

@published("Quovane.controls.NumberFilterField", { also: ["Quovane.NumberFilterField"], type: "qvnumberfilterfield" })
export class NumberFilterField extends RangeFilterField {
  override getPickerClassName(): string {
    return "Quovane.controls.FilterNumberValuePicker";
  }

  protected override formatEnd(end: unknown): string | null {
    // Every column type other than decimal is formatted as an integer.
    const type = this.columnType === ColumnTypes.decimal ? DataValueType.Float : DataValueType.Integer;
    return isEmpty(end) ? null : getFormattedValue(end, { type });
  }
}

@published("Quovane.controls.DateTimeFilterField", {
  also: ["Quovane.DateTimeFilterField"],
  type: "qvdatetimefilterfield",
})
export class DateTimeFilterField extends RangeFilterField {
  override getPickerClassName(): string {
    return "Quovane.controls.FilterDateTimeValuePicker";
  }

  protected override formatEnd(end: unknown): string | null {
    // Which values count as empty depends on the column type, so the same type is passed to the
    // check and to the formatting.
    return isEmptyByColumnType(end, this.columnType) ? null : formatByColumnType(end, this.columnType);
  }
}
