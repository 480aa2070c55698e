import { decodeLocalizableString, getMonthNames } from "#core/texts/encodedList";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";
import { isDate } from "#toolkit/objects";
import { setDateNames } from "#toolkit/text/dateNames";
import { formatDate } from "#toolkit/text/dates";
import { isEmptyByColumnType } from "./calendar";

/** The user's own format, or else the culture's. */
export function getDateFormat(): string {
  return currentUserInfo.dateFormat || text("Sys.DateFormat");
}

export function getTimeFormat(): string {
  return currentUserInfo.timeFormat || text("Sys.TimeFormat");
}

export function getDateTimeFormat(): string {
  return currentUserInfo.dateTimeFormat || text("Sys.DateTimeFormat");
}

const formats = new Map<ColumnType, () => string>([
  [ColumnTypes.date, getDateFormat],
  [ColumnTypes.datetime, getDateTimeFormat],
  [ColumnTypes.time, getTimeFormat],
]);

/** Whether a column of this type holds a date, a time or both. */
export function isMomentType(type: unknown): boolean {
  return formats.has(type as ColumnType);
}

/** A column's date as the user reads it; nothing for an empty one and for columns of other types. */
export function formatByColumnType(date: unknown, type: ColumnType): string | null {
  const format = formats.get(type);
  return format && isDate(date) && !isEmptyByColumnType(date, type) ? formatDate(date, format()) : null;
}

/** Gives the date formats the names of days and months of the culture in place. */
export function initLocalizableStrings(): void {
  const names = decodeLocalizableString("Sys.DateFormat.DateNames") as Record<"dayNames" | "monthNames", string[]>;
  setDateNames({ days: names.dayNames, months: getMonthNames(), shortMonths: names.monthNames.slice(0, 12) });
}
