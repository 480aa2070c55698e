/*
 * Exercises the text helpers on boundary cases: cutting by characters and lines, dropping blank
 * lines, literal replacement, date shapes, attribute lookup and JSON in its strict and safe modes.
 * Inputs are chosen so that a near-miss implementation gives another result.
 */
import { expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { decode, encode } from "./json";
import { getAttributeValue, stringUtils } from "./stringUtils";
import { truncate, truncateEmptyLines, truncateSymbols } from "./truncate";

test("cutting to a length", () => {
  // The ellipsis takes 3 of the 10 characters; the remaining 7, "Twelve ", lose their blank, so
  // the result has 9.
  expect(truncateSymbols("Twelve chars", 10, "...")).toBe("Twelve...");
  expect(truncateSymbols("Twelvechars!", 10, "...")).toBe("Twelvec...");
  // An ellipsis longer than the limit is still written whole, since the room for text stops at 0.
  expect([
    truncateSymbols("Twelve chars", 2, "..."),
    truncateSymbols("ab", 2, "..."),
    truncateSymbols(null, 2),
  ]).toEqual(["...", "ab", ""]);
});

test("cutting to characters and lines", () => {
  const [a, b, c] = ["a", "b", "c"].map((letter) => letter.repeat(10));
  const text = `${a}\n${b}\n${c}`;
  // Line feeds don't count: 25 - 10 - 10 leaves 5 characters for the third line.
  expect(truncate(text, 25)).toBe(`${a}\n${b}\nccccc`);
  // The second line uses up exactly what is left, so the cut falls there and no line feed trails.
  expect(truncate(text, 20)).toBe(`${a}\n${b}`);
  expect(truncate(text, 25, { linesLimit: 1 })).toBe(a);
  expect(truncate(text, 31, null)).toBe(text);
  expect(truncate(`${a}<br><br>${b}`, 30, { truncateEmptyLines: true, linesLimit: 5 })).toBe(`${a}<br>${b}`);
  expect(truncate(`${a}${b}`, 12)).toBe(`${a}bb`);
});

test("empty lines go, whatever blanks they hold", () => {
  // Only a run of two or more line feeds is replaced, blanks after it included; "c" follows a
  // single one and keeps its indentation.
  expect(truncateEmptyLines("a\n\t\u00a0\n\n  b\n  c")).toBe("a\nb\n  c");
  expect(truncateEmptyLines("a\n9\nb&#9\n&#9\nc", null)).toBe("a\n9\nb&#9\nc");
});

test("texts are found, replaced and turned literally", () => {
  // `String.replace` would read "$&" as the match; split and join keep it literal.
  expect(stringUtils.replaceAll("a.b.c", ".", "$&")).toBe("a$&b$&c");
  expect(stringUtils.replaceAll("abc", "", "-")).toBe("a-b-c");
  expect([stringUtils.contains("Ann", "AN"), stringUtils.contains("Ann", "AN", true)]).toEqual([false, true]);
  expect([stringUtils.getUniformString(-1, "x"), stringUtils.reverseStr("ab😀")]).toEqual(["", "😀ba"]);
  expect(stringUtils.urlAppendHash("a?b")).toMatch(/^a\?b&hash=[\da-f-]{36}$/);
  // The pattern checks the range of each part, not the calendar, so 31 February passes; an offset
  // or a missing "T" doesn't.
  const dates = ["2026-02-31T10:20:30", "12026-02-01T10:20:30.5Z", "2026-02-01T10:20:30+03:00", "2026-02-01 10:20:30"];
  expect(dates.map(stringUtils.isDate)).toEqual([true, true, false, false]);
});

test("the first attribute with a quoted value counts", () => {
  // The unquoted `id=x` is passed over, and the search then finds "id=" within `data-id=`.
  expect(getAttributeValue(`<a id=x data-id='7' id="8">`, "id")).toBe("7");
  expect([getAttributeValue("<a id=x>", "id"), getAttributeValue('<a id="">', "id")]).toEqual([null, ""]);
});

test("JSON is strict, or safe when asked", () => {
  const cycle: Record<string, unknown> = {};
  cycle.self = cycle;
  expect(decode("[1,]", true)).toBeNull();
  expect(() => decode("[1,]")).toThrow(SyntaxError);
  expect(() => encode(cycle)).toThrow(TypeError);
  const warn = vi.spyOn(logger, "warn").mockImplementation(() => {});
  expect(encode(cycle, null, undefined, true)).toBeNull();
  expect(warn.mock.calls[0]?.[0]).toMatch(/^You're trying to encode an invalid JSON object\. Error message: ./);
  expect(encode({ a: 1 }, null, "\t")).toBe('{\n\t"a": 1\n}');
});
