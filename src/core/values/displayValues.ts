/*
 * Turns values into what the user reads, picking a function by type from one of two tables.
 * `displays` serves data value types and `modelDisplays` serves column types; a type without a
 * function gets its value back unchanged. The formatting itself is left to the date and number
 * helpers.
 */
import { formatByColumnType, getDateFormat, getDateTimeFormat, getTimeFormat } from "#core/dates/formats";
import { text } from "#core/texts/texts";
import { byColumnType, type ColumnType, DataValueType } from "#core/vocabulary/enums";
import { replaceable } from "#toolkit/classes/replaceable";
import { isDate } from "#toolkit/objects";
import { formatDate } from "#toolkit/text/dates";
import { getFormattedValue } from "./numbers";

export interface DisplayOptions {
  decimalPrecision?: number;
}

type Display = (value: unknown, options: DisplayOptions) => unknown;

/**
 * The format is asked for at each display, not at loading, so it can follow the culture. Anything
 * but a date gives an empty text.
 */
const inFormat = (format: () => string) => (value: unknown) => (isDate(value) ? formatDate(value, format()) : "");
const displayValue: Display = (value) => (value ? (value as { displayValue?: unknown }).displayValue : "");
/**
 * The default precision covers the numbered float types too: 2.5 as `Float1` reads "2.50".
 */
const float: Display = (value, { decimalPrecision = 2 }) =>
  getFormattedValue(value, { type: DataValueType.Float, decimalPrecision });
const yesOrNo = (value: unknown) => text(value ? "Sys.Boolean.True" : "Sys.Boolean.False");

const displays = new Map<unknown, Display>([
  [DataValueType.Date, inFormat(getDateFormat)],
  [DataValueType.Time, inFormat(getTimeFormat)],
  [DataValueType.DateTime, inFormat(getDateTimeFormat)],
  [DataValueType.Lookup, displayValue],
  [DataValueType.Mapping, displayValue],
  [DataValueType.Money, (value) => getFormattedValue(value, { type: DataValueType.Money })],
  [DataValueType.Float, float],
  [DataValueType.Float1, float],
  [DataValueType.Float2, float],
  [DataValueType.Float3, float],
  [DataValueType.Float4, float],
  [DataValueType.Integer, (value) => getFormattedValue(value, { type: DataValueType.Integer })],
  [DataValueType.Boolean, yesOrNo],
]);

/**
 * A null entry means that the value is shown as it is.
 */
const modelDisplays = byColumnType<(value: unknown, type: ColumnType) => unknown>({
  ...{ string: null, number: null, lookup: null, guid: null, image: null, binary: null },
  bool: yesOrNo,
  // Drops closing zeros: "1200.50" reads "1,200.5".
  decimal: (value) => getFormattedValue(value, { hideZeroDecimalPlaces: true }),
  ...{ date: formatByColumnType, datetime: formatByColumnType, time: formatByColumnType },
});

export const { getTypedValue, getModelTypedValue } = replaceable("Quovane.util.String", {
  /** A value as the user reads it, by its type; types without a form of their own show it as it is. */
  getTypedValue(value: unknown, type?: number | null, options?: DisplayOptions | null): unknown {
    // Compares with undefined and null rather than testing for truth, so a type numbered 0 would
    // still be looked up.
    if (type === undefined || type === null) return null;
    const display = displays.get(type);
    return display ? display(value, options ?? {}) : value;
  },

  /** A column's value as the user reads it. */
  getModelTypedValue(type: ColumnType, value: unknown): unknown {
    const display = modelDisplays.get(type);
    return display ? display(value, type) : value;
  },
});
