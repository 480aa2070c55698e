/*
 * Checks that the date formats read back what they write, and how places in a text are filled.
 * Expected dates are mostly built from local parts, as the formats use, so they don't depend on
 * the zone of the machine. The month names that the last test installs stay in the shared table,
 * so tests that count on English ones come before it.
 */
import { expect, test, vi } from "vitest";
import { TestClock } from "../../../tests/clock";
import { setDateNames } from "./dateNames";
import { formatDate, parseDate } from "./dates";
import { formatText } from "./format";

test("places are filled in one pass, other braces stay", () => {
  // The arguments look like a place and like a replacement pattern, yet both come out untouched.
  // `{2}` has no argument and leaves nothing.
  expect(formatText("{0} of {1}, {0}{2} {x}", "{1}", "$&")).toBe("{1} of $&, {1} {x}");
  const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
  expect(formatText(undefined, 5, 7)).toBe("Undefined: 5 7");
  expect(warn).toHaveBeenCalledWith("Format for string is undefined!");
});

const afternoon = new Date(2021, 2, 5, 14, 7, 9);

test("a format writes its codes, and everything else as it stands", () => {
  const texts: Record<string, string> = {
    "d.m.Y H:i:s": "05.03.2021 14:07:09",
    "j/n, g:i A": "5/3, 2:07 PM",
    "l, F d; D, M": "Friday, March 05; Fri, Mar",
    "Y\\Y\\\\": "2021Y\\",
  };
  for (const [format, text] of Object.entries(texts)) expect(formatDate(afternoon, format)).toBe(text);
  // Noon is 12 % 12 = 0, which has to be written as 12.
  expect(formatDate(new Date(99, 0, 1, 12), "Y g")).toBe("1999 12");
});

test("the same formats read texts", () => {
  const clock = new TestClock();
  const giveBack = clock.install();
  for (const format of ["d.m.Y H:i:s", "j/n/Y g:i:s A", "l, F d, Y H:i:s", "Y-m-d\\TH:i:sO", "M j Y H:i:s"]) {
    expect(parseDate(formatDate(afternoon, format), format)).toEqual(afternoon);
  }
  // The year isn't in the text, so it comes from the installed clock.
  expect(parseDate("05.03", "d.m")).toEqual(new Date(new Date(clock.time).getFullYear(), 2, 5));
  // +0330 is 210 minutes, and 10:00 less 210 minutes is 06:30 UTC.
  expect(parseDate("2021-03-05T10:00:00+0330", "Y-m-d\\TH:i:sO")).toEqual(new Date(Date.UTC(2021, 2, 5, 6, 30)));
  // The 31st of February and month 13 fit the pattern but run over into another month; the other
  // texts fail the pattern.
  for (const text of ["31.02.2021", "5.3.2021", "05.13.2021", "05.03.2021 ", "05-03-2021", ""]) {
    expect(parseDate(text, "d.m.Y")).toBeNull();
  }
  giveBack();
});

test("names can be replaced, also where one begins like another", () => {
  // Eight fillers put the last name at index 11, December.
  setDateNames({ months: ["Tháng một", "Tháng hai", ...Array(8).fill("-"), "Tháng mười", "Tháng mười hai"] });
  expect(formatDate(new Date(2021, 11, 1), "F")).toBe("Tháng mười hai");
  expect(parseDate("01 Tháng mười hai 2021", "d F Y")).toEqual(new Date(2021, 11, 1));
});
