import { replaceable } from "#toolkit/classes/replaceable";
import { environment } from "#toolkit/environment";
import { formatOffset } from "#toolkit/text/dates";

export const { getTimezoneOffsetInMinutes } = replaceable("Quovane.util.Date", {
  /** Minutes from local time to UTC: negative east of it. */
  getTimezoneOffsetInMinutes(date: Date): number {
    return date.getTimezoneOffset();
  },
});

export const {
  getCurrentTimezoneOffsetInMinutes,
  getTimezoneOffsetInHours,
  formatTimezoneOffset,
  getFormattedTimezoneOffset,
} = replaceable("Quovane.util", {
  getCurrentTimezoneOffsetInMinutes(): number {
    return getTimezoneOffsetInMinutes(new Date(environment.now()));
  },

  getTimezoneOffsetInHours(date: Date): number {
    return getTimezoneOffsetInMinutes(date) / 60;
  },

  /** Writes an offset in hours, positive east of UTC: 5.75 gives "+05:45". */
  formatTimezoneOffset(hours: number): string {
    return formatOffset(Math.round(hours * 60));
  },

  getFormattedTimezoneOffset(date: Date): string {
    return formatTimezoneOffset(-getTimezoneOffsetInHours(date));
  },
});
