/*
 * Checks how ranges of days are reckoned from a date or a named period, and when a DatePeriod
 * raises "change". Expected days hang on the test clock, which stands at Thursday, 15 January
 * 2026. Each test installs that clock and calls the function it got back as its last step.
 */
import { expect, test, vi } from "vitest";
import { root } from "#toolkit/classes/registry";
import { TestClock } from "../../../tests/clock";
import { add } from "./calendar";
import { DatePeriod } from "./datePeriod";
import { DatePeriods } from "./datePeriods";

/**
 * Taken before any test runs, so getWeekByOffset here stays the original even while a spy stands
 * in its place on the class.
 */
const { getDateByPeriod, getMonthByOffset, getWeekByOffset } = DatePeriod;

const days = (range: { start: Date | null; due: Date | null } | undefined) =>
  [range?.start, range?.due].map((date) => date && `${date.getDate()}.${date.getMonth() + 1}.${date.getFullYear()}`);

test("weeks begin on Monday, months have all their days", () => {
  // A Sunday has getDay() 0, and (0 + 6) % 7 goes back 6 days, to 29 December.
  const sunday = new Date(2026, 0, 4, 15);
  expect(days(getWeekByOffset(sunday, 0))).toEqual(["29.12.2025", "4.1.2026"]);
  expect(days(getWeekByOffset(new Date(2026, 0, 5), -1))).toEqual(["29.12.2025", "4.1.2026"]);
  // Day and month are set in one call, so the 31st can't spill over from February into March.
  expect(days(getMonthByOffset(new Date(2024, 0, 31), 1))).toEqual(["1.2.2024", "29.2.2024"]);
  expect(days(getMonthByOffset(new Date(2025, 11, 15), 1))).toEqual(["1.1.2026", "31.1.2026"]);
  const giveBack = new TestClock().install();
  const periods = Object.values(DatePeriods).map((period) => days(getDateByPeriod(period))[0]);
  expect(periods.slice(0, 4)).toEqual(["14.1.2026", "15.1.2026", "16.1.2026", "5.1.2026"]);
  expect(periods.slice(6)).toEqual(["1.12.2025", "1.1.2026", "1.2.2026"]);
  expect(getDateByPeriod(9)).toBeUndefined();
  expect([root.DatePeriods, root.CalendarPeriod]).toEqual([DatePeriods, DatePeriods]);
  giveBack();
});

test("where a script lets weeks begin on Sunday, named periods do", () => {
  const giveBack = new TestClock().install();
  // Moving the date on a day first puts a Sunday in the week it begins. Thursday the 15th becomes
  // the 16th, whose week is 12 to 18, and a day back gives 11 to 17.
  const replaced = vi.spyOn(DatePeriod, "getWeekByOffset").mockImplementation((date, offset) => {
    const { start, due } = getWeekByOffset(add(date, "day", 1), offset);
    return { start: add(start, "day", -1), due: add(due, "day", -1) };
  });
  expect(days(getDateByPeriod(DatePeriods.CurrentWeek))).toEqual(["11.1.2026", "17.1.2026"]);
  expect(days(DatePeriod.create({ period: DatePeriods.NextWeek }).getDate())).toEqual(["18.1.2026", "24.1.2026"]);
  replaced.mockRestore();
  giveBack();
});

test("only another day or another period is a change", () => {
  const giveBack = new TestClock().install();
  const period = DatePeriod.create();
  const changes: unknown[] = [];
  period.on("change", (source: unknown, range: unknown) => changes.push([source === period, range]));
  expect(period.setDate({ start: new Date(2026, 0, 15), due: new Date(2026, 0, 15) })).toBe(true);
  expect(period.setDate({ start: new Date(2026, 0, 15, 20) })).toBe(false);
  expect(changes).toEqual([[true, period.getDate()]]);
  expect(period.setPeriod(DatePeriods.Today)).toBe(true);
  expect(period.setPeriod(DatePeriods.Today)).toBe(false);
  expect(changes).toHaveLength(2);
  // The day is the same, but leaving the named period counts as the change.
  expect(period.setDate({ start: new Date(2026, 0, 15) })).toBe(true);
  expect([period.getPeriod(), changes.length]).toEqual([null, 3]);
  period.setDate({ due: new Date(2026, 0, 20) }, true);
  expect([...days(period.getDate()), changes.length]).toEqual(["15.1.2026", "20.1.2026", 3]);
  giveBack();
});

test("a named period moves on with the days", () => {
  const clock = new TestClock();
  const giveBack = clock.install();
  const period = DatePeriod.create({ period: DatePeriods.Today });
  let changes = 0;
  period.on("change", () => changes++);
  expect([...days(period.getDate()), changes]).toEqual(["15.1.2026", "15.1.2026", 0]);
  clock.time += 86_400_000;
  // The array is filled from left to right, so the count is read after getDate has raised the
  // event.
  expect([...days(period.getDate()), changes]).toEqual(["16.1.2026", "16.1.2026", 1]);
  giveBack();
});
