import { environment } from "../environment";
import { fromWallClock, strictWallClock } from "../wallClock";
import { dateNames } from "./dateNames";
import { escapePattern } from "./patterns";

/** Parts of a date that a text gave; `offset` is in minutes, east of UTC positive. */
interface Parts {
  year?: number;
  month?: number;
  day?: number;
  hour?: number;
  minute?: number;
  second?: number;
  afternoon?: boolean;
  offset?: number;
}

interface Code {
  write(date: Date): string;
  /** What a text may hold in this place. */
  pattern(): string;
  /** Takes that in. Names of days say nothing that the day and month don't. */
  read?(parts: Parts, text: string): void;
}

const pad = (value: number, length = 2) => String(value).padStart(length, "0");

const number = (
  key: Exclude<keyof Parts, "afternoon">,
  pattern: string,
  write: (date: Date) => string,
  shift = 0,
): Code => ({
  write,
  pattern: () => pattern,
  read: (parts, text) => {
    parts[key] = Number(text) + shift;
  },
});

const name = (names: () => readonly string[], write: (date: Date) => string, isMonth = false): Code => ({
  write,
  pattern: () =>
    [...names()]
      .sort((a, b) => b.length - a.length)
      .map(escapePattern)
      .join("|"),
  read: (parts, text) => {
    const wanted = text.toLowerCase();
    if (isMonth) parts.month = names().findIndex((name) => name.toLowerCase() === wanted);
  },
});

const shortDays = () => dateNames.days.slice(0, 7).map((day) => day.slice(0, 3));

const codes = new Map<string, Code>([
  ["Y", number("year", "\\d{4}", (date) => pad(date.getFullYear(), 4))],
  ["m", number("month", "\\d{2}", (date) => pad(date.getMonth() + 1), -1)],
  ["n", number("month", "\\d{1,2}", (date) => String(date.getMonth() + 1), -1)],
  ["d", number("day", "\\d{2}", (date) => pad(date.getDate()))],
  ["j", number("day", "\\d{1,2}", (date) => String(date.getDate()))],
  ["H", number("hour", "\\d{2}", (date) => pad(date.getHours()))],
  ["g", number("hour", "\\d{1,2}", (date) => String(date.getHours() % 12 || 12))],
  ["i", number("minute", "\\d{2}", (date) => pad(date.getMinutes()))],
  ["s", number("second", "\\d{2}", (date) => pad(date.getSeconds()))],
  [
    "F",
    name(
      () => dateNames.months,
      (date) => dateNames.months[date.getMonth()] ?? "",
      true,
    ),
  ],
  [
    "M",
    name(
      () => dateNames.shortMonths,
      (date) => dateNames.shortMonths[date.getMonth()] ?? "",
      true,
    ),
  ],
  [
    "l",
    name(
      () => dateNames.days.slice(7),
      (date) => dateNames.days[date.getDay() + 7] ?? "",
    ),
  ],
  ["D", name(shortDays, (date) => shortDays()[date.getDay()] ?? "")],
  [
    "A",
    {
      write: (date) => (date.getHours() < 12 ? "AM" : "PM"),
      pattern: () => "AM|PM",
      read: (parts, text) => {
        parts.afternoon = text.toUpperCase() === "PM";
      },
    },
  ],
  [
    "O",
    {
      write: (date) => formatOffset(-date.getTimezoneOffset(), ""),
      pattern: () => "[+-]\\d{2}:?\\d{2}",
      read: (parts, text) => {
        const minutes = Number(text.slice(1, 3)) * 60 + Number(text.slice(-2));
        parts.offset = text.startsWith("-") ? -minutes : minutes;
      },
    },
  ],
]);

/** An offset from UTC in minutes, as a sign, two digits of hours and two of minutes. */
export function formatOffset(minutes: number, separator = ":"): string {
  const amount = Math.abs(minutes);
  return `${minutes < 0 ? "-" : "+"}${pad(Math.floor(amount / 60))}${separator}${pad(Math.floor(amount % 60))}`;
}

/** A format read letter by letter: codes, and characters that stand for themselves, as all do after a backslash. */
function* piecesOf(format: string): Iterable<Code | string> {
  for (let index = 0; index < format.length; index++) {
    const character = format.charAt(index);
    if (character === "\\") yield format.charAt(++index);
    else yield codes.get(character) ?? character;
  }
}

export function formatDate(date: Date, format: string): string {
  let text = "";
  for (const piece of piecesOf(format)) text += typeof piece === "string" ? piece : piece.write(date);
  return text;
}

/** Reads a whole text by a format. Without a match, or for a day that doesn't exist, there is no date. */
export function parseDate(text: string, format: string): Date | null {
  const readers: Code[] = [];
  let pattern = "";
  for (const piece of piecesOf(format)) {
    if (typeof piece === "string") pattern += escapePattern(piece);
    else {
      pattern += `(${piece.pattern()})`;
      readers.push(piece);
    }
  }
  const match = new RegExp(`^${pattern}$`, "i").exec(text);
  if (!match) return null;
  const parts: Parts = {};
  for (const [index, reader] of readers.entries()) reader.read?.(parts, match[index + 1] ?? "");
  return dateOf(parts);
}

/** Parts that the text doesn't have are today's, or midnight's. */
function dateOf({ afternoon, offset, ...parts }: Parts): Date | null {
  const today = new Date(environment.now());
  const { year = today.getFullYear(), month = today.getMonth(), day = today.getDate() } = parts;
  const { minute = 0, second = 0 } = parts;
  let { hour = 0 } = parts;
  if (afternoon !== undefined) hour = (hour % 12) + (afternoon ? 12 : 0);
  const wall = strictWallClock(year, month, day, hour, minute, second);
  if (!wall) return null;
  return offset === undefined ? fromWallClock(wall) : new Date(wall.getTime() - offset * 60_000);
}
