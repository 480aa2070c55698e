/*
 * Checks the exact text or number that a value becomes inside a statement, column type by column
 * type. A table covers nulls, quotes, numbers and values without a type, while dates are tested
 * apart because the time zone matters for them. The comparison is strict, so a number 0 and the
 * text "0" count as different results.
 */
import { describe, expect, test } from "vitest";
import { ColumnTypes } from "#core/vocabulary/enums";
import { sqlValues } from "./literals";

const { string, number, lookup, date, guid, bool, decimal, datetime, binary, time } = ColumnTypes;
/**
 * Its capital identifier shows that the record is asked for its id, which is then written in small
 * letters.
 */
const record = { isModel: true, getPrimaryColumnValue: () => "AB" };

test.each([
  ["nothing", undefined, string, "NULL"],
  ["a missing truth", null, bool, "NULL"],
  ["false", false, bool, "0"],
  ["a quote", "O'Brien", string, "'O''Brien'"],
  ["zero", 0, number, 0],
  ["an empty number", "", number, "NULL"],
  ["a number as text", "12.50", decimal, 12.5],
  ["an amount of 16 digits", 12345678901234.56, decimal, "'12345678901234.56'"],
  ["an amount beyond the engine's integers", 12345678901234567000, decimal, "'12345678901234567000'"],
  ["a text for a number", "1; DROP TABLE x", number, "NULL"],
  ["a number beyond all", "Infinity", number, "NULL"],
  ["a record", record, lookup, "'ab'"],
  ["an identifier", "AB'", guid, "'ab'''"],
  ["encoded content", "a ü'", binary, "'a%20%C3%BC'''"],
  ["a text for a date", "x' OR 1", date, "'x'' OR 1'"],
  ["a number without a type", 1.5, undefined, 1.5],
  ["a text without a type", "x' OR 1", undefined, "'x'' OR 1'"],
  ["a list without a type", ["x'"], undefined, "'x'''"],
  ["a value whose type only the server knows", "x' OR 1", 99 as never, "'x'' OR 1'"],
  ["no date", new Date(Number.NaN), datetime, "NULL"],
])("%s is written so that it stays a value", (_name, value, type, literal) => {
  expect(sqlValues.convert(value, type)).toBe(literal);
});

describe("dates", () => {
  test("a date and a time keep what the clock shows, a date-time its moment", () => {
    // Built from local parts, so the expected text holds in every time zone; the date-time below
    // needs Date.UTC for the same reason.
    const moment = new Date(2020, 4, 1, 9, 30);
    expect(sqlValues.convert(moment, date)).toBe("'2020-05-01 09:30:00.000Z'");
    expect(sqlValues.convert(moment, time)).toBe("'2020-05-01 09:30:00.000Z'");
    expect(sqlValues.convert(new Date(Date.UTC(2020, 4, 1, 9, 30)), datetime)).toBe("'2020-05-01 09:30:00.000Z'");
  });

  test.each([date, time, datetime])("of the type %s that couldn't be read back are refused", (type) => {
    expect(sqlValues.convert(new Date(9999, 11, 30), type)).toContain("9999-12-");
    // JavaScript's ISO form gives such years a sign and six digits, as in +010000, which exceeds
    // the 24 characters that checkDate allows.
    for (const year of [10000, -1]) expect(() => sqlValues.convert(new Date(year, 5, 1), type)).toThrow();
  });
});

test("a text inside of a pattern has its quotes doubled and none around it", () => {
  // A lone plain object with a value is read as the configuration; the caller then writes the
  // quotes around the whole pattern.
  expect(sqlValues.convert({ value: "o'b", type: string, encloseWithQuotes: false })).toBe("o''b");
});
