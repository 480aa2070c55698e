import { isEmptyDate } from "#core/dates/calendar";
import { getDateFormat, getDateTimeFormat } from "#core/dates/formats";
import { byColumnType } from "#core/vocabulary/enums";
import { isDate, isEmpty } from "#toolkit/objects";
import type { RecordModel } from "#toolkit/records/record";
import { parseDate } from "#toolkit/text/dates";

// What a column keeps of the values written to it; undefined leaves it unset.

/** A record among other values, as a lookup column holds it. */
interface ValueOfLookup extends RecordModel {
  readonly self: typeof RecordModel & { PrimaryColumnName?: string };
  getPrimaryColumnValue(): unknown;
  getPrimaryDisplayColumnValue(): unknown;
}

export function isRecord(value: unknown): value is ValueOfLookup {
  return typeof value === "object" && value !== null && (value as { isModel?: unknown }).isModel === true;
}

function toLower(value: unknown): unknown {
  return typeof value === "string" ? value.toLowerCase() : value;
}

/** An identifier in lower case, of a record its own. */
export function convertGuid(value: unknown): unknown {
  return toLower(isRecord(value) ? value.data[value.self.PrimaryColumnName ?? ""] : value);
}

/** A record stays the same object; its identifier is lower-cased in place. */
export function convertLookup(value: unknown): unknown {
  if (!isRecord(value)) return convertGuid(value);
  const id = value.self.PrimaryColumnName ?? "";
  if (value.data[id] !== undefined) value.data[id] = toLower(value.data[id]);
  return value;
}

export function convertNumber(value: unknown): unknown {
  if (isEmpty(value)) return null;
  return typeof value === "number" ? Math.trunc(value) : Number.parseInt(String(value), 10);
}

export function convertDecimal(value: unknown): unknown {
  if (isEmpty(value)) return null;
  return typeof value === "string" ? Number.parseFloat(value.replace(",", ".")) : value;
}

export function convertBool(value: unknown): boolean {
  return Boolean(value);
}

function readDate(value: unknown, format: string): Date | undefined {
  const date = typeof value === "string" ? parseDate(value, format) : value;
  return isDate(date) && !Number.isNaN(date.getTime()) ? date : undefined;
}

/** The start of the day, or none for the empty date. */
export function convertDate(value: unknown): Date | null | undefined {
  const date = readDate(value, typeof value === "string" ? getDateFormat() : "");
  if (!date || isEmptyDate(date)) return date && null;
  return new Date(date.getFullYear(), date.getMonth(), date.getDate());
}

export function convertDateTime(value: unknown): Date | null | undefined {
  const date = readDate(value, typeof value === "string" ? getDateTimeFormat() : "");
  return date && isEmptyDate(date) ? null : date;
}

export function convertTime(value: unknown): Date | undefined {
  return readDate(value, typeof value === "string" ? getDateTimeFormat() : "");
}

/** The operation of a model class that converts the values of a column type. */
export const converterNames = byColumnType<keyof typeof converters>({
  ...{ string: null, image: null, binary: null },
  number: "convertNumber",
  lookup: "convertLookup",
  date: "convertDate",
  guid: "convertGuid",
  bool: "convertBool",
  decimal: "convertDecimal",
  datetime: "convertDateTime",
  time: "convertTime",
});

export const converters = {
  convertGuid,
  convertLookup,
  convertNumber,
  convertDecimal,
  convertBool,
  convertDate,
  convertDateTime,
  convertTime,
};
