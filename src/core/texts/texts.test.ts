/*
 * Checks that the culture files parse back to their source texts, that translations keep the form
 * of the English ones, and that both readers refuse anything outside their grammar. The last test
 * covers the shared table that `text` and the global names read. The table is emptied before each
 * test, but the module's note that a culture was applied isn't reset, so the checks of the English
 * fallback must come before the first `useTexts`.
 */
import { beforeEach, expect, test } from "vitest";
import { getFormattedValue } from "#core/values/numbers";
import { cultures, readFile, readTexts, resourceFile } from "../../../scripts/resources.js";
import { useTexts } from "../../../tests/texts";
import { readEncodedList } from "./encodedList";
import { readResourceFile } from "./resourceFile";
import { findText, text, texts } from "./texts";

beforeEach(() => {
  // Keys are deleted one by one because the global names hold this same object; a new table
  // wouldn't reach them.
  for (const key of Object.keys(texts)) delete texts[key];
});

test("each culture's file gives back every text, and the lists that some of them hold", () => {
  expect(cultures).toHaveLength(11);
  for (const culture of cultures) {
    const table = readResourceFile(resourceFile(culture));
    expect({ ...table }).toEqual(readTexts(culture));
    expect(Object.keys(table)).toHaveLength(430);
    expect(readEncodedList(String(table["Sys.Calendar.Periods"]))).toHaveLength(9);
    const names = readEncodedList(String(table["Sys.DateFormat.DateNames"])) as Record<string, string[]>;
    expect([names.dayNames?.length, names.monthNames?.length]).toEqual([14, 24]);
    // The last twelve of the 24 month names must repeat the separate list of month names.
    expect(names.monthNames?.slice(12)).toEqual(readEncodedList(String(table["Sys.DateFormat.MonthNames"])));
  }
});

/** Where a culture differs from the form of the English text. */
const ownForms: Record<string, string[]> = {
  "Sys.Number.ThousandSeparator": ["cs-CZ", "ru-RU"],
  "Sys.DemoLoginPage.Description.Label": ["es-ES", "he-IL"],
  "Sys.Exception.FormatAdditionalInfo": ["ru-RU"],
};

/** What callers rely on: placeholders, line breaks, and blanks at the ends. */
function formOf(text: string): unknown[] {
  const breaks = text.match(/<br>|\n/g) ?? [];
  // Placeholders are sorted, as a translation may order them differently; line breaks have to keep
  // their order.
  return [text.match(/\{\d+\}/g)?.sort() ?? [], breaks, text.startsWith(" "), text.endsWith(" ")];
}

test("each culture has all texts, in the form of the English ones; null stands for those that are to be English", () => {
  const english = readFile("en-GB");
  for (const culture of cultures) {
    const file = readFile(culture);
    // Comparing arrays makes the order of the keys count too.
    expect(Object.keys(file), culture).toEqual(Object.keys(english));
    for (const [key, value] of Object.entries(file)) {
      if (typeof value !== "string" || ownForms[key]?.includes(culture)) continue;
      expect(formOf(value), `${culture} ${key}`).toEqual(formOf(english[key]));
      // An empty text fails, and one of blanks alone passes only as a single space.
      expect(value, `${culture} ${key}`).toMatch(/\S|^ $/);
    }
  }
});

const head = "Quovane.Globalization.GlobalizationManager.LocalizableResources =";

test("a file is read by its form and never run", () => {
  // The doubled backslashes reach the reader as single ones, while `\r\n` is a real line break
  // between tokens.
  const file = `${head}{ "a" :"one " + "two"\r\n+" \\"three\\"\\\\\\n", "n":12 }`;
  expect({ ...readResourceFile(file) }).toEqual({ a: 'one two "three"\\\n', n: 12 });
  // In turn: no assignment target, a comma at the end, a call as value, code after the table, and
  // an escape other than the three known.
  const malformed = [
    `{"a":"b"}`,
    `${head}{"a":"b",}`,
    `${head}{"a":run()}`,
    `${head}{"a":"b"};run()`,
    `${head}{"a":"\\u0041"}`,
  ];
  for (const content of malformed) expect(() => readResourceFile(content)).toThrow(SyntaxError);
});

test("encoded lists take either quotes and nothing else", () => {
  expect(readEncodedList(`[ 'Hier', "Aujourd'hui" ]`)).toEqual(["Hier", "Aujourd'hui"]);
  // A list needs at least one entry, so "[]" fails as well as the empty text.
  for (const value of ["", "[]", "['a',]", "{'a':['b']}", "['a'] x", "[alert(1)]"]) {
    expect(() => readEncodedList(value)).toThrow(SyntaxError);
  }
});

test("a culture goes over the one before; one table has all names", () => {
  const { Quovane, LocalizableStrings } = globalThis as any;
  expect([Quovane.LS, Quovane.LocalizableStrings, LocalizableStrings].every((table) => table === texts)).toBe(true);
  // With the table empty and no culture applied yet, `text` falls back to the built-in English.
  expect([Object.keys(LocalizableStrings), text("Sys.Boolean.True"), getFormattedValue(1234.5)]).toEqual([
    [],
    "Yes",
    "1,234.50",
  ]);
  useTexts();
  useTexts("de-DE");
  expect(text("Sys.Boolean.True")).toBe("Ja");
  expect(text("Sys.MoreOrEqualFormat", 5)).toBe("≥ 5");
  // On an ordinary object this key would find the inherited constructor.
  expect(findText("constructor")).toBeUndefined();
});
