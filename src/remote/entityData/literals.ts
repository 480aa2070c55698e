import { encodeAddressPart } from "#core/addresses/addresses";
import { writeODataFilterDate } from "#core/dates/travel";
import { isGuid } from "#core/values/guid";
import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { isRecord } from "#data/models/converters";
import { isDate } from "#toolkit/objects";

// Values as addresses have them. Whatever a text holds, it can't leave its place.

function quote(text: string): string {
  return `'${encodeAddressPart(text.replaceAll("'", "''"))}'`;
}

/** Behind an entity set it names one record; in a filter it stands for an identifier. */
export function writeKey(id: unknown): string {
  return `(guid${quote(String(id))})`;
}

export function writeDate(date: Date, type: ColumnType = ColumnTypes.datetime): string {
  return encodeURIComponent(`datetime'${writeODataFilterDate(date, type, applicationUtils.useUTC())}'`);
}

export function writePlain(value: unknown): string {
  return typeof value === "string" ? quote(value) : String(value ?? null);
}

const isIdentifier = (type?: ColumnType) => type === ColumnTypes.lookup || type === ColumnTypes.guid;

/** What stands in a text function: an identifier is one only when it is whole. */
export function writeText(value: unknown, type?: ColumnType): string {
  return isIdentifier(type) && isGuid(value) ? writeKey(value) : writePlain(value);
}

/** What a column of that type is compared with. A record stands for its identifier. */
export function writeValue(value: unknown, type?: ColumnType): string {
  const plain = isRecord(value) ? value.getPrimaryColumnValue() : value;
  if (plain === null || plain === undefined) return "null";
  if (isDate(plain)) return writeDate(plain, type);
  return isIdentifier(type) ? writeKey(plain) : writePlain(plain);
}
