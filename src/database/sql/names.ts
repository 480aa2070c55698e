import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";

/** What tells a lookup column, whose stored name ends in "Id": its configuration, its type, or the plain fact. */
export type LookupMark = { columnType?: ColumnType | null } | ColumnType | boolean | null | undefined;

/** A name as statements write it. Names come from the models' descriptions, never from values. */
export function encodeName(name: string): string {
  return `[${name}]`;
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
