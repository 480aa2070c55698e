import type { ColumnType, Value } from "../../store/model";
import type { Asker } from "../../store/query";
import { Refusal } from "../../store/refusal";
import { emptyId } from "../../store/values";

const minute = 60_000;

/** How dates look to who asks. */
export interface Reader extends Asker {
  /** Moments are told as they are; otherwise as the clock on the asker's wall shows them. */
  readonly isUtc: boolean;
}

const iso = /^\d{4}-\d\d-\d\dT\d\d:\d\d(:\d\d(\.\d+)?)?(Z|[+-]\d\d:\d\d)?$/;

export const unreadable = (message: string) => new Refusal("unreadable", message);

/** The moment of a date in ISO form, which is in UTC where it names no zone. */
function momentOf(text: string): Date {
  const moment = new Date(/(Z|[+-]\d\d:\d\d)$/.test(text) ? text : `${text}Z`);
  if (!iso.test(text) || Number.isNaN(moment.getTime())) throw unreadable(`"${text}" is no date`);
  return moment;
}

/** A date of a filter. One at midnight UTC means its day; any other is a moment, whose day or time the asker's clock shows. */
export function readDateLiteral(text: string, type: ColumnType, { timeZoneOffset }: Asker): Value {
  const moment = momentOf(text);
  const written = moment.toISOString();
  if (type === "datetime") return written;
  if (type === "date" && written.endsWith("T00:00:00.000Z")) return written.slice(0, 10);
  if (type !== "date" && type !== "time") throw unreadable("A date is compared with a column that has none");
  const shown = new Date(moment.getTime() - timeZoneOffset * minute).toISOString();
  return type === "date" ? shown.slice(0, 10) : shown.slice(11, 19);
}

/** A value of a request's body. Dates and times count as they are written, whatever their zone. */
export function readValue(value: unknown, type: ColumnType): Value {
  if (value === null || typeof value === "number" || typeof value === "boolean") return value;
  if (typeof value !== "string") throw unreadable("A value is neither text nor number");
  if (type !== "date" && type !== "time" && type !== "datetime") return value;
  const moment = momentOf(value).toISOString();
  if (type === "datetime") return moment;
  return type === "date" ? value.slice(0, 10) : `${value.slice(11)}:00`.slice(0, 8);
}

/** A stored value as answers have it. */
export function writeValue(value: Value, type: ColumnType, { isUtc, timeZoneOffset }: Reader): unknown {
  if (type === "lookup") return value ?? emptyId;
  if (value === null) return null;
  if (type === "date") return dateOf(`${value}T00:00:00Z`);
  if (type === "time") return dateOf(`1970-01-01T${value}Z`);
  return type === "datetime" ? dateOf(String(value), isUtc ? 0 : timeZoneOffset) : value;
}

const dateOf = (text: string, offset = 0) => `/Date(${Date.parse(text) - offset * minute})/`;
