/*
 * Pins down how spans fall on days and grid steps, and where scrolling by days comes to rest. The
 * tables build local dates within one month and call the helpers directly; the last one runs
 * several helpers together on days when the clocks change.
 */
import { expect, test, vi } from "vitest";
import "../../belowScreen";
import { countDays, midnightOf } from "#core/dates/days";
import { formatDate } from "#toolkit/text/dates";
import { findRestingDay } from "./dayScrolling";
import { isMultiDay, meetsDays, moveBySteps, slotsOf } from "./times";

/** In May 2026. */
const at = (text: string) => new Date(`2026-05-${text.replace(" ", "T")}`);
const write = (date: Date) => formatDate(date, "d H:i");

// Ending at 23:59 counts as a whole day only from midnight on: 00:00 to 23:58 spans 0 days where 1
// is then needed.
test.each([
  ["13 22:00", "14 00:00", true],
  ["13 00:00", "13 23:59", true],
  ["13 00:00", "13 23:58", false],
  ["13 00:01", "13 23:59", false],
  ["13 22:30", "14 01:15", true],
  ["13 10:00", "12 09:00", false],
  ["13 00:00", null, false],
])("from %s to %s takes whole days: %s", (start, due, expected) => {
  expect(isMultiDay(at(start), due && at(due))).toBe(expected);
});

// An end at midnight belongs to the day before, so the first span stops on the 11th; the second
// also begins there and keeps the 12th.
test.each([
  ["11 00:00", "12 00:00", false],
  ["12 00:00", "12 00:00", true],
  ["11 23:00", "12 00:01", true],
  ["11 23:00", "11 23:59", false],
  ["14 23:59", "20 00:00", true],
  ["15 00:00", "15 01:00", false],
  // It is shown where it begins.
  ["12 10:00", "11 09:00", true],
])("from %s to %s is seen on the 12th to 14th: %s", (start, due, expected) => {
  expect(meetsDays({ start: at(start), due: at(due) }, at("12 00:00"), at("14 00:00"))).toBe(expected);
});

// With steps of 15 minutes, 09:20 is minute 560, and 560 / 15 rounds up to 38. An empty or
// reversed span still gets its first step.
test.each([
  ["13 09:00", "13 09:20", [37, 38]],
  ["13 09:30", "13 09:30", [39, 39]],
  ["13 09:35", "13 09:35", [39, 39]],
  ["13 23:45", "13 23:59", [96, 96]],
  ["13 10:00", "12 09:00", [41, 41]],
])("from %s to %s takes the steps %j", (start, due, expected) => {
  expect(slotsOf({ start: at(start), due: at(due) }, 15)).toEqual(expected);
});

// Only a result of exactly 1440 minutes is held at 23:59; 23:50 plus 15 makes 1445 and runs on to
// 00:05.
test.each<[string, number, "floor" | "ceil" | undefined, string]>([
  ["13 09:10", 1, undefined, "13 09:25"],
  ["13 23:45", 1, "ceil", "13 23:59"],
  ["13 22:45", 5, undefined, "13 23:59"],
  ["13 23:50", 1, undefined, "14 00:05"],
  ["13 23:59", -1, "ceil", "13 23:45"],
  ["13 09:10", -1, "floor", "13 08:45"],
  ["13 00:10", -1, "floor", "12 23:45"],
])("%s, moved by %s steps, rounded by %s, is %s", (date, steps, rounding, expected) => {
  expect(write(moveBySteps(at(date), steps, 15, rounding))).toBe(expected);
});

test.each([
  ["a little on, they go back", 300, 308, 3],
  ["more than a tenth on, they turn", 300, 312, 4],
  ["more than a tenth back, they turn", 300, 288, 2],
  ["a little back, they go on", 300, 292, 3],
  ["pulled beyond the first one, they stay at it", 0, -40, 0],
])("days come to rest at whole ones: %s", (_, from, to, expected) => {
  expect(findRestingDay(from, to, 100)).toBe(expected);
});

test.each([
  ["Europe/Berlin", "2026-03-29", "is an hour short", "2026-03-30"],
  ["Europe/Berlin", "2026-10-25", "has an hour twice", "2026-10-26"],
  ["Africa/Cairo", "2027-04-30", "begins at one o'clock", "2027-05-01"],
])("the clock decides over places, also in %s on %s, which %s", (zone, day, _, next) => {
  // The zone must be set before any date is built, as these strings carry no offset and are read
  // as local time.
  vi.stubEnv("TZ", zone);
  const [start, due, end] = ["09:00", "10:00", "23:59"].map((time) => new Date(`${day}T${time}`)) as [Date, Date, Date];
  expect(slotsOf({ start, due }, 15)).toEqual([37, 40]);
  // 540 minutes less 450 is 90, so the clock shows 01:30; subtracting elapsed time would give
  // 00:30 on the short Berlin day.
  expect(moveBySteps(start, -30, 15).getHours()).toBe(1);
  const midnight = new Date(`${day}T00:00`);
  expect([isMultiDay(midnight, end), isMultiDay(start, end)]).toEqual([true, false]);
  expect(meetsDays({ start, due }, midnight, midnight)).toBe(true);
  const early = new Date(`${next}T00:30`);
  expect([isMultiDay(start, early), meetsDays({ start: early, due: early }, midnight, midnight)]).toEqual([
    true,
    false,
  ]);
  // On the short Berlin day only 23.5 hours lie between these two, yet they count as one day
  // apart.
  expect([countDays(midnight, early), midnightOf(midnight, 1)]).toEqual([1, new Date(`${next}T00:00`)]);
  vi.unstubAllEnvs();
});
