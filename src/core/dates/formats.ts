import { decodeLocalizableString, getMonthNames } from "#core/texts/encodedList";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { byColumnType, type ColumnType } from "#core/vocabulary/enums";
import { replaceable } from "#toolkit/classes/replaceable";
import { isDate } from "#toolkit/objects";
import { setDateNames } from "#toolkit/text/dateNames";
import { formatDate } from "#toolkit/text/dates";
import { isEmptyByColumnType } from "./calendar";

export const { getDateFormat, getTimeFormat, getDateTimeFormat, formatByColumnType, initLocalizableStrings } =
  replaceable("Quovane.util.Date", {
    /** The user's own format, or else the culture's. */
    getDateFormat(): string {
      return currentUserInfo.dateFormat || text("Sys.DateFormat");
    },

    getTimeFormat(): string {
      return currentUserInfo.timeFormat || text("Sys.TimeFormat");
    },

    getDateTimeFormat(): string {
      return currentUserInfo.dateTimeFormat || text("Sys.DateTimeFormat");
    },

    /** A column's date as the user reads it; nothing for an empty one and for columns of other types. */
    formatByColumnType(date: unknown, type: ColumnType): string | null {
      const format = formats.get(type);
      return format && isDate(date) && !isEmptyByColumnType(date, type) ? formatDate(date, format()) : null;
    },

    /** Gives the date formats the names of days and months of the culture in place. */
    initLocalizableStrings(): void {
      const names = decodeLocalizableString("Sys.DateFormat.DateNames") as Record<"dayNames" | "monthNames", string[]>;
      setDateNames({ days: names.dayNames, months: getMonthNames(), shortMonths: names.monthNames.slice(0, 12) });
    },
  });

const formats = byColumnType({
  ...{ string: null, number: null, decimal: null, bool: null, lookup: null, guid: null, image: null, binary: null },
  date: getDateFormat,
  datetime: getDateTimeFormat,
  time: getTimeFormat,
});

/** Whether a column of this type holds a date, a time or both. */
export function isMomentType(type: unknown): boolean {
  return formats.has(type as ColumnType);
}
