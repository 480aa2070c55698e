import type { ColumnType, Value } from "../../store/model";
import type { Asker } from "../../store/query";
import { emptyId } from "../../store/values";
import { beginOf, dayOf } from "../days";
import { type Given, meaning, unreadable } from "./json";

/** The data service's numbers for the types of columns. */
export const typeNumbers: Readonly<Record<ColumnType, number>> = {
  guid: 0,
  string: 1,
  number: 4,
  decimal: 5,
  datetime: 7,
  date: 8,
  time: 9,
  lookup: 10,
  bool: 12,
  binary: 13,
  image: 14,
};

const types: Readonly<Record<number, ColumnType>> = {
  ...Object.fromEntries(Object.entries(typeNumbers).map(([type, number]) => [number, type as ColumnType])),
  /** Money, and a lookup of images. */
  6: "decimal",
  16: "lookup",
};

/** A value with the type in which it was given. */
export interface Constant {
  readonly value: Value;
  readonly type: ColumnType;
}

/** A parameter of a request. Dates and times come as texts within a second pair of quotes. */
export function readParameter({ dataValueType = 1, value }: Given): Constant {
  const type = meaning(types, dataValueType, "type of values");
  return { type, value: value === null || value === undefined ? null : readers[type](value) };
}

const readers: Readonly<Record<ColumnType, (value: unknown) => Value>> = {
  guid: readId,
  lookup: readId,
  string: (value) => (typeof value === "object" ? JSON.stringify(value) : String(value)),
  number: readNumber,
  decimal: readNumber,
  bool: (value) => {
    if (typeof value === "boolean") return value;
    throw unreadable(`${JSON.stringify(value)} is neither true nor false`);
  },
  datetime: (value) => readMoment(value),
  // Both have the clock on the asker's wall, written as if it were UTC.
  date: (value) => readMoment(value).slice(0, 10),
  time: (value) => readMoment(value).slice(11, 19),
  binary: refuseBytes,
  image: refuseBytes,
};

function readId(value: unknown): Value {
  const text = String(value).toLowerCase();
  return text === "" ? null : text;
}

function readNumber(value: unknown): number {
  const number = typeof value === "string" && value.trim() !== "" ? Number(value) : value;
  if (typeof number === "number" && Number.isFinite(number)) return number;
  throw unreadable(`${JSON.stringify(value)} is no number`);
}

function readMoment(value: unknown): string {
  const text = String(value).replaceAll('"', "");
  const hasZone = /(Z|[+-]\d\d:?\d\d)$/i.test(text) || !text.includes("T");
  const moment = new Date(hasZone ? text : `${text}Z`);
  if (Number.isNaN(moment.getTime())) throw unreadable(`${JSON.stringify(value)} is no date`);
  return moment.toISOString();
}

function refuseBytes(): never {
  throw unreadable("Files and images are not sent here");
}

/** The same value as one of another type. */
export function convert({ value, type }: Constant, to: ColumnType, asker: Asker): Constant {
  if (value === null || type === to) return { value, type: to };
  if (type === "datetime" && to === "date") return { value: dayOf(value as string, asker), type: to };
  if (type === "date" && to === "datetime") return { value: beginOf(value as string, asker), type: to };
  return { value: readers[to](value), type: to };
}

/** How an answer writes a stored value of that type; empty ones are empty texts where a text is expected. */
export function writeValue(value: Value, type: ColumnType, hasEmptyIds: boolean): unknown {
  if (type === "guid" || type === "lookup") return value ?? (hasEmptyIds ? emptyId : "");
  if (type === "binary" || type === "image") return null;
  if (value === null) return type === "number" || type === "decimal" || type === "bool" ? null : "";
  if (type === "decimal") return Number(value);
  if (type === "date") return `${value}T00:00:00.000Z`;
  if (type === "time") return `1970-01-01T${value}.000Z`;
  return value;
}
