/*
 * Pins down how numbers are formatted, rounded and parsed, and how typed values read to the user.
 * Texts are loaded once for all tests, so a test that changes the culture has to set it back. Most
 * cases are tables of input and expected text.
 */
import { beforeAll, expect, test } from "vitest";
import { ColumnTypes, DataValueType } from "#core/vocabulary/enums";
import { useTexts } from "../../../tests/texts";
import { getModelTypedValue, getTypedValue } from "./displayValues";
import {
  discardZeros,
  getFormattedValue,
  getIntegerFormattedValue,
  type NumberFormat,
  numberToString,
  parseByColumnType,
  roundTo,
  roundValue,
} from "./numbers";

beforeAll(() => useTexts());
const { Money, Integer, Float1, Float } = DataValueType;

// Plain formatting cuts digits off, so 0.999 reads "0.99", while money is rounded with halves
// going up: 0.125 gives "0.13" and -0.125 gives "-0.12". A result of zero loses its minus sign.
// The separator "$&" shows that it is inserted literally and not taken as a replacement pattern.
test.each<[value: unknown, format: NumberFormat, text: string]>([
  [1234567.891, {}, "1,234,567.89"],
  [0.999, {}, "0.99"],
  [2.5, {}, "2.50"],
  [2, { type: null }, "2.00"],
  [2.5, { hideZeroDecimalPlaces: true }, "2.5"],
  [2, { hideZeroDecimalPlaces: true }, "2"],
  [-0.001, {}, "0.00"],
  ["-0.0", {}, "0.00"],
  [-0.5, {}, "-0.50"],
  [0.125, { type: Money }, "0.13"],
  [-0.125, { type: Money }, "-0.12"],
  [-0.001, { type: Money }, "0.00"],
  [1.005, { type: Money }, "1.00"],
  [null, { type: Money }, "0.00"],
  [undefined, { type: Money }, ""],
  [null, {}, ""],
  [1234.9, { type: Integer }, "1,234"],
  [-1234.9, { type: Integer }, "-1,234"],
  [-0.9, { type: Integer }, "0"],
  [1e21, {}, "1,000,000,000,000,000,000,000.00"],
  [1.5e-7, {}, "0.00"],
  ["1,5", {}, "1.50"],
  ["+1", {}, ""],
  [".5", {}, ".50"],
  ["007", {}, "7.00"],
  ["abc", {}, ""],
  [999, { type: Integer }, "999"],
  [2.5, { type: Float1 }, "2.5"],
  [2.345, { decimalPrecision: 1, decimalSeparator: "," }, "2,3"],
  [1234567, { useThousandSeparator: false }, "1234567.00"],
  [1234567, { thousandSeparator: "" }, "1234567.00"],
  [1234567, { thousandSeparator: "$&", numberGroupSizes: 4 }, "123$&4567.00"],
])("%s with %o reads %s", (value, format, text) => {
  expect(getFormattedValue(value, format)).toBe(text);
});

test("the culture gives the separators", () => {
  // Separators follow the culture set here; the call at the end restores the default for the tests
  // after it.
  useTexts("ru-RU");
  expect([getFormattedValue(1234567.5), getIntegerFormattedValue("1234", null)]).toEqual(["1 234 567,50", "1 234"]);
  useTexts();
});

test("null stands for what isn't given", () => {
  expect([numberToString(1.5e-7, null), discardZeros("1230", null)]).toEqual(["0.00000015", "12"]);
});

test("rounding and reading", () => {
  // 1.005 is held as slightly less than it reads, so `roundValue` gives 1, whereas `roundTo` below
  // gives 1.01. Both take halves upwards: -2.5 becomes -2.
  expect([roundValue(2.5), roundValue(-2.5), roundValue(1.005, 2)]).toEqual([3, -2, 1]);
  expect([roundTo(1.005, 2), roundTo(2.5), roundTo(-2.5), roundTo(1e-7, 2), roundTo(1250, -2)]).toEqual([
    1.01, 3, -2, 0, 1300,
  ]);
  // Space before the number and a unit after it are ignored; a whole-number column also drops the
  // fraction.
  expect(parseByColumnType(" 12.7 kg", ColumnTypes.decimal)).toBe(12.7);
  expect(parseByColumnType("12.7", ColumnTypes.number)).toBe(12);
  // Text without a leading number gives null, and so does an infinite one.
  expect(["kg", "", null, "Infinity"].map((text) => parseByColumnType(text, ColumnTypes.decimal))).toEqual(
    Array(4).fill(null),
  );
});

test("values as the user reads them", () => {
  // Months count from 0, so this is 5 March.
  const day = new Date(2021, 2, 5, 9, 7);
  // Given 2.5678 and a precision of 3, the float is cut to "2.567", not rounded. A date column
  // holding 1 January 1900 shows null.
  const texts: [unknown, unknown][] = [
    [getTypedValue(2.5, Float1), "2.50"],
    [getTypedValue(2.5678, Float, { decimalPrecision: 3 }), "2.567"],
    [getTypedValue(day, DataValueType.DateTime), "05.03.2021 09:07"],
    [getTypedValue("soon", DataValueType.Date), ""],
    [getTypedValue(null, DataValueType.Boolean), "No"],
    [getTypedValue({ value: "1", displayValue: "Ann" }, DataValueType.Lookup), "Ann"],
    [getTypedValue("x"), null],
    [getModelTypedValue(ColumnTypes.time, day), "09:07"],
    [getModelTypedValue(ColumnTypes.date, new Date(1900, 0, 1)), null],
    [getModelTypedValue(ColumnTypes.decimal, "1200.50"), "1,200.5"],
    [getModelTypedValue(ColumnTypes.number, 1200), 1200],
    [getModelTypedValue(99 as never, "of a type that only the server knows"), "of a type that only the server knows"],
    [getModelTypedValue(ColumnTypes.bool, 1), "Yes"],
  ];
  for (const [shown, expected] of texts) expect(shown).toBe(expected);
});
