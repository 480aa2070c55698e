import type { Column, ColumnType, Value } from "./model";
import { Refusal } from "./refusal";

export const emptyId = "00000000-0000-0000-0000-000000000000";

/** What the engine keeps. */
export type Stored = string | number | null;

const guid = /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i;
const text: Partial<Record<ColumnType, RegExp>> = {
  guid,
  lookup: guid,
  decimal: /^-?\d+(\.\d+)?$/,
  date: /^\d{4}-\d\d-\d\d$/,
  time: /^\d\d:\d\d:\d\d$/,
  datetime: /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/,
};

/** The stored form of a value; one that doesn't suit the type is refused. */
export function toStored(value: Value, type: ColumnType, name = type as string): Stored {
  if (value === null) return null;
  if (type === "bool" && typeof value === "boolean") return value ? 1 : 0;
  if (type === "number" && Number.isFinite(value)) return value as number;
  if (type === "string" && typeof value === "string") return value;
  const given = type === "decimal" ? withoutExponent(String(value)) : value;
  if (typeof given === "string" && text[type]?.test(given)) {
    if (type !== "guid" && type !== "lookup") return given;
    return type === "lookup" && given === emptyId ? null : given.toLowerCase();
  }
  throw new Refusal("unreadable", `"${name}" takes no such value`);
}

/** Clients write very small numbers as "1e-7". */
const withoutExponent = (decimal: string) =>
  decimal.includes("e")
    ? Number(decimal)
        .toFixed(20)
        .replace(/\.?0+$/, "")
    : decimal;

/** The value of what is stored; large ones are never handed out with the others. */
export function fromStored(stored: Stored, type: ColumnType): Value {
  if (stored === null || isLarge({ type })) return null;
  return type === "bool" ? stored === 1 : stored;
}

/** Large values lie beside the database, which has only their names. */
export const isLarge = ({ type }: Pick<Column, "type">) => type === "binary" || type === "image";

/** Text compares without letter case, also beyond the letters that the engine knows. */
export const fold = (value: string) => value.toLowerCase();

/** Beside a text the store keeps its folded form, under this name. */
export const foldedName = ({ name }: Column) => `${name}~`;
