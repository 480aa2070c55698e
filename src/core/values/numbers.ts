import { text } from "#core/texts/texts";
import { type ColumnType, ColumnTypes, DataValueType } from "#core/vocabulary/enums";
import { root } from "#toolkit/classes/registry";
import { replaceable } from "#toolkit/classes/replaceable";

/** A plain number text: sign, leading zeros, integer part, separator, decimals. */
const FloatRe = /^(-?)(0*)(\d*)([,.]?)(\d*)$/;
const ZerosRe = /^(0*)(\d*)$/;
Object.assign(root, { FloatRe, ZerosRe });

export interface NumberFormat {
  type?: number | null;
  decimalPrecision?: number;
  hideZeroDecimalPlaces?: boolean;
  useThousandSeparator?: boolean;
  thousandSeparator?: string;
  decimalSeparator?: string;
  numberGroupSizes?: number;
}

export interface NumberParts {
  isNegative: boolean;
  integer: string;
  separator: string;
  decimal: string;
}

const { Float, Float1, Float2, Float3, Float4, Integer, Money } = DataValueType;
const numericTypes: readonly unknown[] = [Float, Float1, Float2, Float3, Float4, Integer, Money];

export const {
  isNumericDataValueType,
  getFormattedValue,
  getIntegerFormattedValue,
  numberToString,
  splitNumber,
  discardZeros,
  complementZeros,
  roundValue,
  roundTo,
  parseByColumnType,
} = replaceable("Quovane.util.Number", {
  isNumericDataValueType(type: unknown): boolean {
    return numericTypes.includes(type);
  },

  /**
   * The text of a number in the culture's form. Decimals beyond the precision are cut, of money they are rounded; a value that
   * is no number gives no text.
   */
  getFormattedValue(value: unknown, options?: NumberFormat | null): string {
    const format = options ?? {};
    const { hideZeroDecimalPlaces } = format;
    const type = format.type ?? Float;
    let precision = typeof format.decimalPrecision === "number" ? format.decimalPrecision : 2;
    if (type === Money) value = roundValue(value === undefined ? Number.NaN : Number(value), precision);
    if (type === Integer) precision = 0;
    const parts = splitNumber(numberToString(value));
    if (!parts || !(parts.integer || parts.decimal)) return "";
    let { integer } = parts;
    let decimal = discardZeros(parts.decimal, precision);
    const sign = parts.isNegative && /[1-9]/.test(integer + decimal) ? "-" : "";
    const separator =
      format.useThousandSeparator === false ? "" : (format.thousandSeparator ?? text("Sys.Number.ThousandSeparator"));
    if (separator) integer = getIntegerFormattedValue(integer, { ...format, thousandSeparator: separator });
    if (!hideZeroDecimalPlaces && (type === Money || type === Float)) decimal = complementZeros(decimal, precision);
    return sign + integer + (decimal && (format.decimalSeparator || text("Sys.Number.DecimalSeparator")) + decimal);
  },

  /** Digits in groups, counted from the right. */
  getIntegerFormattedValue(value: unknown, format?: NumberFormat | null): string {
    const digits = String(value ?? "");
    const size = Number(format?.numberGroupSizes || text("Sys.Number.GroupSizes"));
    if (!(size > 0)) return digits;
    const groups: string[] = [];
    for (let end = digits.length; end > 0; end -= size) groups.unshift(digits.slice(Math.max(0, end - size), end));
    return groups.join(format?.thousandSeparator || text("Sys.Number.ThousandSeparator"));
  },

  /** The text of a number, written out where it would have an exponent. */
  numberToString(value: unknown, decimalSeparator?: string | null): string {
    const text = String(value);
    const match = /^([+-]?)(\d+)\.?(\d*)e([+-]?)(\d{0,3})$/i.exec(text);
    if (!match) return text;
    const [, sign = "", before = "", after = "", direction, exponent] = match;
    const zeros = (taken: string) => "0".repeat(Math.max(0, Number(exponent) - taken.length));
    if (direction === "-") return `${sign}0${decimalSeparator ?? "."}${zeros(before)}${before}${after}`;
    return `${sign}${before}${after}${zeros(after)}`;
  },

  splitNumber(value: string): NumberParts | null {
    const match = FloatRe.exec(value);
    if (!match) return null;
    const [, sign, zeros, integer, separator = "", decimal = ""] = match;
    return { isNegative: sign === "-", integer: integer || (zeros ? "0" : ""), separator, decimal };
  },

  /** Cuts decimals to a precision and takes trailing zeros away; fewer decimals stay as they are. */
  discardZeros(value: string, precision?: number | null): string {
    const length = precision ?? 2;
    return value && value.length >= length ? value.slice(0, length).replace(/0+$/, "") : value || "";
  },

  /** Cuts or fills decimals to exactly the precision. */
  complementZeros(value: string, precision = 0): string {
    return (value || "").slice(0, precision).padEnd(precision, "0");
  },

  /** Rounds the product with a power of ten, halves upwards: 1.005 is a little less than it looks and gives 1. */
  roundValue(value: number, decimalPlaces = 0): number {
    const factor = 10 ** decimalPlaces;
    return Math.round(value * factor) / factor;
  },

  /** Rounds what the number looks like, halves upwards: 1.005 gives 1.01. */
  roundTo(value: number, decimals = 0): number {
    return movePoint(Math.round(movePoint(value, decimals)), -decimals);
  },

  /** The number that a text begins with. */
  parseByColumnType(value: unknown, type: ColumnType): number | null {
    const text = String(value ?? "");
    const number = type === ColumnTypes.decimal ? Number.parseFloat(text) : Number.parseInt(text, 10);
    return Number.isFinite(number) ? number : null;
  },
});

function movePoint(value: number, places: number): number {
  const [digits, exponent = 0] = String(value).split("e");
  return Number(`${digits}e${Number(exponent) + places}`);
}
