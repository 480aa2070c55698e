/*
 * Checks csvOf with empty cells, quotes, delimiters, line breaks and formula signs, and that such
 * signs in mid-text stay as they are.
 */
import { expect, test } from "vitest";
import { csvOf } from "./csv";

test("cells keep what they say, and none is a formula, however a spreadsheet divides the line", () => {
  const rows = [
    ["Open", 12, null],
    ['a "b"', "a|b", "a\nb"],
    ["=1+1", "+1", "-1", "@a"],
    ["a;=1", "a,-1", "a = b - c"],
  ];
  expect(csvOf(rows, "|").split("\r\n")).toEqual([
    "Open|12|",
    '"a ""b"""|"a|b"|"a\nb"',
    "'=1+1|'+1|'-1|'@a",
    "a;'=1|a,'-1|a = b - c",
  ]);
});
