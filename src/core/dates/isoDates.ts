import { replaceable } from "#toolkit/classes/replaceable";
import { environment } from "#toolkit/environment";
import { fromWallClock, strictWallClock, toWallClock, wallClock } from "#toolkit/wallClock";
import { daysInMonth } from "./calendar";

const iso =
  /^(\d{4})(?:-(\d\d))?(?:-(\d\d))?(?:[T ](\d\d):(\d\d)(?::(\d\d)(?:[.,](\d+))?)?)?(?:(Z)|([+-])(\d\d):?(\d\d))?$/;

export const { parseDateValue, isISODate } = replaceable("Quovane.util.Date", {
  /**
   * Reads an ISO 8601 text. Missing parts of the date are today's, those of the time 0; without a zone the time is local.
   */
  parseDateValue(text: unknown): Date | null {
    const match = typeof text === "string" ? iso.exec(text) : null;
    if (!match) return null;
    const today = new Date(environment.now());
    const [, year, month, date, hours = 0, minutes = 0, seconds = 0, fraction = "", utc, sign, ...offset] = match;
    const monthIndex = month ? Number(month) - 1 : today.getMonth();
    const day = date ? Number(date) : Math.min(today.getDate(), daysInMonth(monthIndex, Number(year)));
    const milliseconds = Number(fraction.slice(0, 3).padEnd(3, "0"));
    const time = [Number(hours), Number(minutes), Number(seconds), milliseconds] as const;
    const wall = strictWallClock(Number(year), monthIndex, day, ...time);
    if (!wall) return null;
    if (!utc && !sign) return fromWallClock(wall);
    const east = (Number(offset[0] ?? 0) * 60 + Number(offset[1] ?? 0)) * (sign === "-" ? -1 : 1);
    return new Date(wall.getTime() - east * 60_000);
  },

  /** Whether a date and time with milliseconds stands anywhere in a text. */
  isISODate(text: unknown): boolean {
    return /\d{4}-\d\d-\d\d[T ]\d\d:\d\d:\d\d\.\d{3}/.test(String(text));
  },
});

/** As the local database has them: thousands are read at once, and dividing each would take several times as long. */
const stored = /^\d{4}-\d\d-\d\d[ T]\d\d:\d\d:\d\d\.\d{3}Z$/;
const digitAt = (text: string, place: number) => text.charCodeAt(place) - 48;
const pairAt = (text: string, place: number) => digitAt(text, place) * 10 + digitAt(text, place + 1);

function readStored(text: string): Date {
  const year = pairAt(text, 0) * 100 + pairAt(text, 2);
  const time = [pairAt(text, 11), pairAt(text, 14), pairAt(text, 17)] as const;
  return wallClock(year, pairAt(text, 5) - 1, pairAt(text, 8), ...time, pairAt(text, 20) * 10 + digitAt(text, 22));
}

/**
 * The wall clock of a text of up to seven numbers, from the year to the milliseconds; its zone counts for nothing. Another
 * text gives none.
 */
export function readWallClock(text: string): Date | null {
  if (stored.test(text)) return readStored(text);
  const [year, month, day, hours, minutes, seconds, fraction] = text.split(/[- :T.Z+]/);
  // Without a point the seventh number is the zone's.
  const milliseconds = text.includes(".") ? Number(fraction?.slice(0, 3) ?? 0) : 0;
  const wall = wallClock(
    Number(year),
    Number(month || 1) - 1,
    Number(day || 1),
    Number(hours ?? 0),
    Number(minutes ?? 0),
    Number(seconds ?? 0),
    milliseconds,
  );
  return Number.isNaN(wall.getTime()) ? null : wall;
}

/** What texts said whose time a clock change skips here: the local date can't show it. */
const skipped = new WeakMap<Date, Date>();

export const { convertISOStringToDate, convertDateToCurrentTimeZone } = replaceable("Quovane.util", {
  /** The local date with the numbers of a text, whatever zone it names. */
  convertISOStringToDate(text: string | null | undefined): Date | null {
    const wall = text ? readWallClock(text) : null;
    if (!wall) return null;
    const date = fromWallClock(wall);
    if (toWallClock(date).getTime() !== wall.getTime()) skipped.set(date, wall);
    return date;
  },

  /** The moment whose UTC time is what the date shows here. */
  convertDateToCurrentTimeZone(date: Date | null | undefined): Date | null {
    return date ? new Date(skipped.get(date) ?? toWallClock(date)) : null;
  },
});
