import { InvalidParameterException } from "#core/failures/exceptions";
import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";

/** What tells a lookup column, whose stored name ends in "Id": its configuration, its type, or the plain fact. */
export type LookupMark = { columnType?: ColumnType | null } | ColumnType | boolean | null | undefined;

/** Letters of any script, digits, and what joins words. */
const plainName = /^[\p{L}\p{M}\p{N}_.-]+$/u;

/** Thousands of rows in turn go into one table. */
let lastChecked = "";

/** Names come from the models' descriptions, which the server sends: what is no name gets into no statement. */
export function checkName(name: string): string {
  if (name && name === lastChecked) return name;
  if (!plainName.test(name)) throw InvalidParameterException.create({ parameter: name });
  lastChecked = name;
  return name;
}

/** A name as statements write it. */
export function encodeName(name: string): string {
  return `[${checkName(name)}]`;
}

/** The name under which a column is stored. */
export function encodeColumnName(name: string, mark?: LookupMark, wrap = false): string {
  const stored = isLookup(mark) ? `${name}Id` : name;
  return wrap ? encodeName(stored) : stored;
}

function isLookup(mark: LookupMark): boolean {
  const type = typeof mark === "object" && mark !== null ? mark.columnType : mark;
  return type === true || type === ColumnTypes.lookup;
}
