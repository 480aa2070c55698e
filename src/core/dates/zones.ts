import { environment } from "#toolkit/environment";
import { formatOffset } from "#toolkit/text/dates";

/** Minutes from local time to UTC: negative east of it. */
export function getTimezoneOffsetInMinutes(date: Date): number {
  return date.getTimezoneOffset();
}

export function getCurrentTimezoneOffsetInMinutes(): number {
  return getTimezoneOffsetInMinutes(new Date(environment.now()));
}

export function getTimezoneOffsetInHours(date: Date): number {
  return getTimezoneOffsetInMinutes(date) / 60;
}

/** Writes an offset in hours, positive east of UTC: 5.75 gives "+05:45". */
export function formatTimezoneOffset(hours: number): string {
  return formatOffset(Math.round(hours * 60));
}

export function getFormattedTimezoneOffset(date: Date): string {
  return formatTimezoneOffset(-getTimezoneOffsetInHours(date));
}
