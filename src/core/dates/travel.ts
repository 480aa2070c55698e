import { type ColumnType, ColumnTypes, DataValueType } from "#core/vocabulary/enums";
import { environment } from "#toolkit/environment";
import { formatDate } from "#toolkit/text/dates";
import { fromWallClock, toWallClock } from "#toolkit/wallClock";
import { parseDateValue, readWallClock } from "./isoDates";
import { getFormattedTimezoneOffset } from "./zones";

/**
 * Every form in which a date leaves the client and comes back. A date-time is a moment; a date or a time is what the clock
 * shows, wherever the device is.
 */

/** Those of the text that is being written. */
const characters = Array.from("0000-00-00 00:00:00.000Z", (character) => character.charCodeAt(0));
const zero = characters[0] as number;

function putPair(place: number, number: number): void {
  characters[place] = zero + Math.floor(number / 10);
  characters[place + 1] = zero + (number % 10);
}

function putDate(year: number, month: number, day: number): void {
  putPair(0, Math.floor(year / 100));
  putPair(2, year % 100);
  putPair(5, month + 1);
  putPair(8, day);
}

function putTime(hours: number, minutes: number, seconds: number, milliseconds: number): void {
  putPair(11, hours);
  putPair(14, minutes);
  putPair(17, seconds);
  putPair(20, Math.floor(milliseconds / 10));
  characters[22] = zero + (milliseconds % 10);
}

/**
 * As the local database stores it: "2020-05-01 09:30:00.000Z". Each row written holds several dates, and
 * `toISOString`, or a text made of pieces, takes twice as long.
 */
export function writeSqlDate(date: Date, type: ColumnType): string {
  const isMoment = type === ColumnTypes.datetime;
  const year = isMoment ? date.getUTCFullYear() : date.getFullYear();
  if (!(year >= 1000 && year <= 9999)) return (isMoment ? date : toWallClock(date)).toISOString().replace("T", " ");
  if (isMoment) {
    putDate(year, date.getUTCMonth(), date.getUTCDate());
    putTime(date.getUTCHours(), date.getUTCMinutes(), date.getUTCSeconds(), date.getUTCMilliseconds());
  } else {
    putDate(year, date.getMonth(), date.getDate());
    putTime(date.getHours(), date.getMinutes(), date.getSeconds(), date.getMilliseconds());
  }
  return String.fromCharCode(...characters);
}

export function readSqlDate(text: string, type: ColumnType): Date | null {
  return type === ColumnTypes.datetime ? readWallClock(text) : readLocalDate(text);
}

function readLocalDate(text: string): Date | null {
  const wall = readWallClock(text);
  return wall && fromWallClock(wall);
}

/** As the data service has it: "2020-05-01T09:30:00.000Z". */
export function writeServiceDate(date: Date, type: number): string {
  return (type === DataValueType.DateTime ? date : toWallClock(date)).toISOString();
}

export function readServiceDate(text: string, type: number): Date | null {
  const local = text.replace(/Z$/, "");
  return parseDateValue(type === DataValueType.DateTime ? `${local}Z` : local);
}

/** A moment as OData takes it: what the clock shows here, and its offset. */
function writeODataMoment(date: Date): string {
  return `${withoutZone(toWallClock(date))}${getFormattedTimezoneOffset(date)}`;
}

/**
 * A date in a filter of OData, for a column of that type: in UTC it has no zone. A day is named by its midnight in UTC; a time
 * is one of today, since no other day need have today's offset.
 */
export function writeODataFilterDate(date: Date, type: ColumnType, isUtc: boolean): string {
  if (type === ColumnTypes.date) return formatDate(date, isUtc ? "Y-m-d\\T00:00:00" : "Y-m-d\\T00:00:00+00:00");
  const moment = type === ColumnTypes.time ? sameTimeToday(date) : date;
  return isUtc ? withoutZone(moment) : writeODataMoment(moment);
}

function sameTimeToday(time: Date): Date {
  const today = new Date(environment.now());
  today.setHours(time.getHours(), time.getMinutes(), time.getSeconds(), 0);
  return today;
}

function withoutZone(date: Date): string {
  return date.toISOString().replace(/(\.000)?Z$/, "");
}

/** A column's value as OData takes it. When the application works in UTC, dates and times stand for themselves. */
export function writeODataDate(date: Date, type: ColumnType, isUtc: boolean): string {
  if (!isUtc || type === ColumnTypes.datetime) return writeODataMoment(date);
  return formatDate(date, type === ColumnTypes.date ? "Y-m-d\\T00:00:00+00:00" : "Y-m-d\\TH:i:00+00:00");
}

/**
 * A column's value as OData gives it: "/Date(1367402400000)/" or an ISO 8601 text. A date is the day that its UTC parts
 * name, wherever the device is. When the application doesn't work in UTC, those of a date-time are what the server's clock
 * for the user shows, which is so many minutes from UTC all through the year.
 */
export function readODataDate(text: string, type: ColumnType, isUtc: boolean, offset = 0): Date | null {
  const isMoment = type === ColumnTypes.datetime;
  const isWritten = !text.includes("/");
  if (isWritten && (isMoment ? isUtc : type === ColumnTypes.time)) return parseDateValue(text);
  const wall = isWritten ? readWallClock(text)?.getTime() : Number.parseInt(text.slice(6), 10);
  if (wall === undefined) return null;
  return isMoment ? new Date(isUtc ? wall : wall + offset * 60_000) : fromWallClock(new Date(wall));
}
