/*
 * Sends dates through the forms of the local database, the data service and OData and expects them
 * back unchanged, in five time zones. Further tests fix the exact texts, the reading of ISO 8601,
 * calendar arithmetic and what counts as empty. Tests that depend on a zone set process.env.TZ
 * before they make local dates, and the hook after each test puts the former zone back.
 */
import { afterEach, describe, expect, test } from "vitest";
import { ColumnTypes, DataValueType } from "#core/vocabulary/enums";
import { TestClock } from "../../../tests/clock";
import { add, areDatesEqual, areEqual, daysInMonth, diff, isEmptyDate } from "./calendar";
import { convertDateToCurrentTimeZone, convertISOStringToDate, isISODate, parseDateValue } from "./isoDates";
import { readODataDate, readServiceDate, readSqlDate, writeODataDate, writeServiceDate, writeSqlDate } from "./travel";
import { formatTimezoneOffset, getFormattedTimezoneOffset } from "./zones";

const { date, datetime, time } = ColumnTypes;
const ownZone = process.env.TZ;
afterEach(() => {
  // Assigning undefined would store the text "undefined" as the zone, so the variable has to be
  // deleted.
  if (ownZone === undefined) delete process.env.TZ;
  else process.env.TZ = ownZone;
});

/** Moments around both clock changes of Europe and of America, and before 1970. */
const moments = [
  "2026-03-29T00:30:00.000Z",
  "2026-03-29T01:30:00.000Z",
  "2026-03-29T02:30:00.000Z",
  "2026-10-25T00:30:00.000Z",
  "2026-10-25T01:30:00.123Z",
  "2026-03-08T07:30:00.000Z",
  "2026-11-01T05:30:00.000Z",
  "2026-11-01T06:30:00.000Z",
  "1969-07-20T20:17:40.000Z",
].map((text) => new Date(text));

describe.each(["UTC", "Europe/Berlin", "America/New_York", "Asia/Kolkata", "Pacific/Auckland"])("in %s", (zone) => {
  test("moments, days and times come back from wherever they travel", () => {
    // Set inside the test, since the bodies of all describe blocks run before the first test does.
    process.env.TZ = zone;
    for (const moment of moments) {
      expect(readSqlDate(writeSqlDate(moment, datetime), datetime)).toEqual(moment);
      const { DateTime, Date: Day, Time } = DataValueType;
      expect(readServiceDate(writeServiceDate(moment, DateTime), DateTime)).toEqual(moment);
      expect(new Date(writeODataDate(moment, datetime, true))).toEqual(moment);
      // When the application doesn't work in UTC, even a date column is written as a moment with
      // its offset, so nothing is lost.
      expect(new Date(writeODataDate(moment, date, false))).toEqual(moment);
      // The moment of 1969 gives a negative number here, whose sign must be read too.
      expect(readODataDate(`/Date(${moment.getTime()})/`, datetime, true)).toEqual(moment);
      // In Berlin, 02:30 on 29 March 2026 is skipped by the clocks, so the local date can't hold
      // the numbers of that UTC text. The way back works only on the same Date object, for which
      // the skipped time was remembered.
      expect(convertDateToCurrentTimeZone(convertISOStringToDate(writeSqlDate(moment, datetime)))).toEqual(moment);

      const shown = moment.toString();
      expect(readSqlDate(writeSqlDate(moment, time), time)?.toString()).toBe(unrepeated(moment));
      expect(readServiceDate(writeServiceDate(moment, Time), Time)?.toString()).toBe(unrepeated(moment));
      const day = new Date(moment.getFullYear(), moment.getMonth(), moment.getDate());
      // Characters 4 to 14 of toString are the day, as in "Mar 29 2026"; the check below takes six
      // more, for the space and "00:00".
      const written = shown.slice(4, 15);
      // OData days are written as midnight in UTC, then turned into the milliseconds of the
      // "/Date(...)/" form. They must give the same day whether or not the application works in
      // UTC.
      for (const back of [
        readSqlDate(writeSqlDate(day, date), date),
        readServiceDate(writeServiceDate(day, Day), Day),
        readODataDate(`/Date(${Date.parse(writeODataDate(day, date, true))})/`, date, true),
        readODataDate(`/Date(${Date.parse(writeODataDate(day, date, true))})/`, date, false),
      ]) {
        expect(back?.toString().slice(4, 21)).toBe(`${written} 00:00`);
      }
    }
  });
});

/** The hour that clocks show twice reads back as its first time. */
function unrepeated(moment: Date): string {
  // The constructor takes the earlier of two equal clock times: in Berlin 01:30 UTC on 25 October
  // 2026 shows 02:30 and becomes 00:30 UTC, which shows 02:30 as well.
  const parts = [moment.getFullYear(), moment.getMonth(), moment.getDate(), moment.getHours()] as const;
  return new Date(...parts, moment.getMinutes(), moment.getSeconds()).toString();
}

test("the written forms", () => {
  // Moscow was four hours ahead of UTC in May 2013, so 10:30 there is 06:30 UTC.
  process.env.TZ = "Europe/Moscow";
  const morning = new Date(2013, 4, 1, 10, 30);
  expect(writeSqlDate(morning, datetime)).toBe("2013-05-01 06:30:00.000Z");
  // A date column keeps the numbers of the local clock; the Z at its end doesn't make them UTC.
  expect(writeSqlDate(morning, date)).toBe("2013-05-01 10:30:00.000Z");
  expect(writeServiceDate(morning, DataValueType.DateTime)).toBe("2013-05-01T06:30:00.000Z");
  expect(writeODataDate(morning, datetime, true)).toBe("2013-05-01T10:30:00+04:00");
  expect(writeODataDate(morning, date, true)).toBe("2013-05-01T00:00:00+00:00");
  expect(writeODataDate(morning, time, true)).toBe("2013-05-01T10:30:00+00:00");
  expect(readODataDate("/Date(1367402400000)/", datetime, false, -240)).toEqual(new Date(2013, 4, 1, 10));
  // The zone in the text is ignored: 10:00 is taken as the server's clock, and -240 minutes make
  // it 06:00 UTC, which Moscow shows as 10:00.
  expect(readODataDate("2013-05-01T10:00:00+02:00", datetime, false, -240)).toEqual(new Date(2013, 4, 1, 10));
  expect([0, -5.5, 5.75].map(formatTimezoneOffset)).toEqual(["+00:00", "-05:30", "+05:45"]);
  expect(getFormattedTimezoneOffset(morning)).toBe("+04:00");
});

test("ISO texts with and without their parts", () => {
  process.env.TZ = "Europe/Berlin";
  const clock = new TestClock();
  clock.time = Date.UTC(2026, 0, 31, 12);
  const giveBack = clock.install();
  // With today at 31 January, "2026-02" takes day 31 and is cut to 28. Fractions are cut or filled
  // to three digits: 1234567 gives 123, and 5 gives 500. An offset of -0330 adds 3:30 to 10:20,
  // hence 13:50 UTC.
  const texts: Record<string, Date | null> = {
    "2026-05-01": new Date(2026, 4, 1),
    "2026-02": new Date(2026, 1, 28),
    "2026-05-01 10:20": new Date(2026, 4, 1, 10, 20),
    "2026-05-01T10:20:30,1234567": new Date(2026, 4, 1, 10, 20, 30, 123),
    "2026-05-01T10:20:30.5Z": new Date(Date.UTC(2026, 4, 1, 10, 20, 30, 500)),
    "2026-05-01T10:20:30-0330": new Date(Date.UTC(2026, 4, 1, 13, 50, 30)),
    "2026-13-01": null,
    "2026-02-30": null,
    "1 May": null,
    "": null,
  };
  for (const [text, expected] of Object.entries(texts)) expect(parseDateValue(text)).toEqual(expected);
  expect(isISODate("x 2026-05-01T10:20:30.123Z y")).toBe(true);
  expect(isISODate("2026-05-01T10:20:30Z")).toBe(false);
  expect([convertISOStringToDate("1 May"), readSqlDate("soon", date), readSqlDate("soon", datetime)]).toEqual([
    null,
    null,
    null,
  ]);
  giveBack();
});

test("counting keeps to the clock on the wall", () => {
  process.env.TZ = "Europe/Berlin";
  // Only 47 hours lie between these midnights, yet they are two days apart.
  expect(diff(new Date(2026, 2, 28), new Date(2026, 2, 30), "day")).toBe(2);
  expect(add(new Date(2026, 2, 28, 12), "day", 1)).toEqual(new Date(2026, 2, 29, 12));
  expect(add(new Date(2026, 2, 29, 1, 30), "hour", 1)).toEqual(new Date(2026, 2, 29, 3, 30));
  expect(add(new Date(2026, 0, 31), "month", 1)).toEqual(new Date(2026, 1, 28));
  // Years run over where months are cut short: 29 February becomes 1 March, while 31 January plus
  // a month stays in February.
  expect(add(new Date(2024, 1, 29), "year", 1)).toEqual(new Date(2025, 2, 1));
  // The last day of a shorter month completes the month, though its number is below 31.
  expect(diff(new Date(2026, 0, 31), new Date(2026, 1, 28), "month")).toBe(1);
  expect(diff(new Date(2026, 0, 31), new Date(2026, 1, 27), "month")).toBe(0);
  expect(diff(new Date(2026, 5, 2), new Date(2028, 5, 1), "year")).toBe(1);
  // One minute backwards is already -1 hour: the count is rounded down, not towards zero.
  expect(diff(new Date(2026, 5, 2, 0, 1), new Date(2026, 5, 2), "hour")).toBe(-1);
  // Months count from 0, so -1 is December of the year before.
  expect([daysInMonth(1, 2024), daysInMonth(1, 2023), daysInMonth(-1, 2024)]).toEqual([29, 28, 31]);
});

test("empty dates", () => {
  // The last day of 1901 is still empty and the first of 1902 is not; a number isn't an empty date
  // either.
  const values = [null, undefined, "", new Date(1901, 11, 31), new Date(1902, 0, 1), 5];
  expect(values.map(isEmptyDate)).toEqual([true, true, true, true, false, false]);
  expect([areEqual(null, null), areEqual(null, new Date(0)), areEqual(new Date(0), new Date(0))]).toEqual([
    true,
    false,
    true,
  ]);
  expect([areEqual, areDatesEqual].map((equal) => equal("2026-05-01" as never, new Date()))).toEqual([false, false]);
});
