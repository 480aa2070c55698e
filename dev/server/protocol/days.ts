import type { Asker } from "../store/query";

const minute = 60_000;
const day = 24 * 60 * minute;

/** The day on which a moment lies where the asker is: "2026-05-01". */
export function dayOf(moment: string, { timeZoneOffset }: Asker): string {
  return new Date(Date.parse(moment) - timeZoneOffset * minute).toISOString().slice(0, 10);
}

/** The moment at which a day begins where the asker is, or one of the days after it. */
export function beginOf(date: string, { timeZoneOffset }: Asker, daysLater = 0): string {
  return new Date(Date.parse(`${date}T00:00:00Z`) + timeZoneOffset * minute + daysLater * day).toISOString();
}
