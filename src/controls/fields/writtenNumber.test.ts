/*
 * Checks that a number comes out the same whether it is pasted whole into `plainNumber` or typed
 * one character at a time through `addSign`. The language is set on the shared environment, so it
 * is put back after each test.
 */
import { afterEach, expect, test } from "vitest";
import { environment } from "#toolkit/environment";
import { addSign, plainNumber, type SignedNumber } from "./writtenNumber";

const { locale } = environment;
/**
 * Where this call creates the property it isn't configurable, and only `writable: true` lets the
 * next call change its value.
 */
const writeAs = (language: string) => Object.defineProperty(environment, "locale", { value: language, writable: true });
afterEach(() => void writeAs(locale));

/** What stands in an input once all was typed, one character after the other. */
function type(written: string): string {
  let number: SignedNumber = { text: "", signs: "" };
  for (const character of written) {
    const isSign = character === "." || character === ",";
    const { text, signs } = number;
    // A slip leaves the number as it was: the second point of "12..5" is dropped, and the 5 still
    // follows the first.
    number = isSign ? (addSign(number, character) ?? number) : { text: text + character, signs };
  }
  const { text, signs } = number;
  // The text holds a point whichever sign was typed, so a single sign goes back in before
  // `plainNumber` judges it: "1,250" stands as "1.250" and becomes "1250" in en-GB.
  return signs.length === 1 ? plainNumber(text.replace(".", signs)) : text;
}

test.each([
  ["en-GB", "12,5", "12.5"],
  ["en-GB", "1.234,50", "1234.50"],
  ["en-GB", "2.500.000", "2500000"],
  ["en-GB", "-1,234,567.89", "-1234567.89"],
  ["en-GB", "1.250", "1.250"],
  ["en-GB", "1,250", "1250"],
  ["de-DE", "1.250", "1250"],
  ["de-AT", "1.250", "1250"],
  ["de-DE", "1,250", "1.250"],
  ["de-DE", "0.250", "0.250"],
  ["de-DE", "1234.567", "1234.567"],
  // Neither a point nor a comma groups there.
  ["fr-FR", "1.250", "1.250"],
  ["en-IN", "12,34,567.5", "1234567.5"],
])("on a phone in %s, %s is %s, typed or pasted", (language, written, number) => {
  writeAs(language);
  expect([plainNumber(written), type(written)]).toEqual([number, number]);
});

test("a whole number has no fraction that three digits could be, and blanks group as well", () => {
  expect(["1.250", "1,250", "1\u202f250", "12.7"].map((text) => plainNumber(text, true))).toEqual([
    "1250",
    "1250",
    "1250",
    "12.7",
  ]);
});

test("a point or comma too many is a slip, but the other one right after it counts", () => {
  expect(["12..5", "12.5.", "12.50.", "12.,5", "1.234,5.6"].map(type)).toEqual([
    "12.5",
    "12.5",
    "12.50",
    "12.5",
    "1234.56",
  ]);
});
