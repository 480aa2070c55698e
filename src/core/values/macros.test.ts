/*
 * Checks that macros give the right values at a known time. A test clock is installed before each
 * test and given back after it, so dates can be compared to the millisecond.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { root } from "#toolkit/classes/registry";
import { TestClock } from "../../../tests/clock";
import { isValidGuid } from "./guid";
import { evaluateMacrosValue, ValueMacros } from "./macros";

const clock = new TestClock();
let giveBack: () => void;
beforeEach(() => {
  giveBack = clock.install();
});
afterEach(() => giveBack());

test("dates from now, moved by one of their parts", () => {
  // Late on the last day of a month, so one added hour reaches February and one added month runs
  // over into March.
  clock.time = new Date(2026, 0, 31, 23, 30, 10, 250).getTime();
  const { CurrentDate, CurrentDateTime, CurrentDateEnd, CurrentTime } = ValueMacros;
  const cases: [macro: number, shift: unknown, expected: Date][] = [
    [CurrentDateTime, undefined, new Date(clock.time)],
    [CurrentDateTime, { datePart: "x", value: 5 }, new Date(clock.time)],
    [CurrentDateTime, { datePart: "h", value: 1 }, new Date(2026, 1, 1, 0, 30, 10, 250)],
    [CurrentDate, { datePart: "M", value: 1 }, new Date(2026, 2, 3)],
    [CurrentDate, { datePart: "m", value: 30 }, new Date(2026, 0, 31, 0, 30)],
    [CurrentDateEnd, { datePart: "d", value: "-1" }, new Date(2026, 0, 30, 23, 59, 59)],
    [CurrentTime, { datePart: "h", value: 1 }, new Date(1900, 0, 1, 0, 30, 10)],
  ];
  for (const [macro, shift, expected] of cases) expect(evaluateMacrosValue(macro, shift)).toEqual(expected);
});

test("now stays now in the hour that clocks show twice", () => {
  const zone = process.env.TZ;
  process.env.TZ = "Europe/Berlin";
  // In Berlin this is 02:30 for the second time; rebuilding it from its local parts alone could
  // give the first, an hour earlier.
  clock.time = Date.UTC(2026, 9, 25, 1, 30);
  expect(evaluateMacrosValue(ValueMacros.CurrentDateTime)).toEqual(new Date(clock.time));
  // Assigning undefined would store the text "undefined" as the zone, so the variable is deleted
  // instead.
  if (zone === undefined) delete process.env.TZ;
  else process.env.TZ = zone;
});

test("settings and identifiers; what is no macro has no value", () => {
  root.SysSettings = { PageSize: "25" };
  expect(evaluateMacrosValue(ValueMacros.SysSetting, "PageSize")).toBe("25");
  expect(evaluateMacrosValue(ValueMacros.SysSetting, "constructor")).toBeUndefined();
  expect(isValidGuid(evaluateMacrosValue(ValueMacros.GenerateUId))).toBe(true);
  // Numbers outside the list, a digit given as text and an inherited property name are all no
  // macros.
  for (const macro of [12, -1, "0", "toString"]) expect(evaluateMacrosValue(macro)).toBeUndefined();
});
