/*
 * Checks that makeFile starts each kind of file with the right bytes and depends on nothing but
 * its text.
 */
import { expect, test } from "vitest";
import { makeFile } from "./files";

test.each([
  ["portrait/woman/38/Ann", "\x89PNG"],
  ["logo/hollinwren.example/22", "\x89PNG"],
  ["document/Offer (final)", "%PDF"],
  ["zeros/4", "\0\0\0\0"],
])("%s is made the same each time, and unlike others", (text, start) => {
  const file = makeFile(text);
  expect(file.toString("latin1", 0, 4)).toBe(start);
  expect(makeFile(text).equals(file)).toBe(true);
  // The added digit changes length as well as content for zeros: "zeros/42" is 42 bytes long.
  expect(makeFile(`${text}2`).equals(file)).toBe(false);
});
