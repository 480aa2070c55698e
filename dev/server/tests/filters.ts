/*
 * Builds random filters over known rows and gives each filter three readings that must agree:
 * fulfils decides it in memory, while writeText and writeJson put it into the two query languages.
 * makeFilter grows a tree down to leaves whose values come from the scene's rows, and the other
 * functions walk that tree by its kind. The only state is the number inside a Chance: each choice
 * moves it on, so one more choice, or another order of them, changes what follows for the same
 * seed.
 */
import type { ColumnType, Row, Value } from "../store/model";
import type { Models } from "../store/models";

const signs = ["eq", "ne", "lt", "ge", "gt", "le"] as const;
type Sign = (typeof signs)[number];
const functions = ["startswith", "substringof", "endswith"] as const;
const parts = ["year", "month", "day"] as const;

/** A filter that both query languages can write. Paths go over lookups: ["Account", "Name"]. */
export type Filter =
  | { readonly kind: "group"; readonly isAny: boolean; readonly items: readonly Filter[] }
  | { readonly kind: "not"; readonly of: Filter }
  | { readonly kind: "empty"; readonly path: readonly string[] }
  | {
      readonly kind: "text";
      readonly path: readonly string[];
      readonly does: (typeof functions)[number];
      readonly text: string;
    }
  | {
      readonly kind: "compare";
      readonly path: readonly string[];
      readonly part?: (typeof parts)[number];
      readonly sign: Sign;
      readonly value: Value;
      readonly type: ColumnType;
    }
  | { readonly kind: "some"; readonly model: string; readonly column: string; readonly where: Filter };

export type Rows = Readonly<Record<string, readonly Row[]>>;
export type Chance = <T>(from: readonly T[]) => T;

/** Chooses from lists, always the same for the same seed. */
export function chance(seed: number): Chance {
  let state = seed;
  return (from) => {
    // Math.imul keeps the low 32 bits exact, which a plain product above 2 ** 53 would lose, and
    // >>> 0 makes the sum unsigned, so that no index is negative. Seed 0 first gives
    // 1,013,904,223, about 0.236 of the range: index 1 of six items.
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0;
    return from[Math.floor((state / 2 ** 32) * from.length)] as (typeof from)[number];
  };
}

/** What is known of the rows that filters are about. */
export interface Scene {
  readonly models: Models;
  readonly rows: Rows;
  /** Hours by which who asks is ahead of UTC. */
  readonly zone: number;
  /** By model, paths that filters may use, and the lookups over which other rows refer to it. */
  readonly paths: Readonly<Record<string, readonly string[]>>;
  /**
   * Leave out a model to which nothing refers: from an empty list choose returns undefined, which
   * makeFilter cannot take apart.
   */
  readonly referring: Readonly<Record<string, readonly (readonly [model: string, column: string])[]>>;
}

/** Rows that refer to a record have no such condition on others in turn: the text of entity data has no place for it. */
export function makeFilter(scene: Scene, choose: Chance, model: string, depth = 3, isInner = false): Filter {
  // Kinds that stand twice are twice as likely, and depth 0 allows leaves alone, which ends the
  // recursion. "leaf" has no branch of its own: a "some" that cannot be made also runs on to the
  // leaf code below.
  const kind = choose(depth > 0 ? ["group", "group", "not", "some", "leaf", "leaf"] : ["leaf"]);
  const inner = () => makeFilter(scene, choose, model, depth - 1, isInner);
  if (kind === "group")
    return {
      kind,
      isAny: choose([true, false]),
      items: choose([
        [1, 2],
        [1, 2, 3],
      ]).map(inner),
    };
  if (kind === "not") return { kind, of: inner() };
  const referring = scene.referring[model];
  // Since isInner is handed down, no "some" stands within another, and the one variable x of
  // writeText is enough.
  if (kind === "some" && referring && !isInner) {
    const [from, column] = choose(referring);
    return { kind, model: from, column, where: makeFilter(scene, choose, from, depth - 1, true) };
  }
  const path = choose(scene.paths[model] ?? []).split(".");
  const { type } = scene.models.columnAt(model, path.join("."));
  if (choose([0, 1, 2, 3, 4, 5]) === 0) return { kind: "empty", path };
  // Mostly values that occur, so that filters find something.
  const value = choose(
    (scene.rows[model] ?? []).map((row) => valueAt(scene, model, row, path)).filter((each) => each !== null),
  );
  if (type === "string" && choose([true, false])) {
    // From "Ann O'Neil", start 1 and length 3 give "nn ". A start beyond the end of a short value
    // gives an empty text, which fulfils finds in every value.
    const [from, length] = [choose([0, 1, 2]), choose([1, 2, 3, 9])];
    return {
      kind: "text",
      path,
      does: choose(functions),
      text: changeCase(String(value).slice(from, from + length), choose),
    };
  }
  if ((type === "date" || type === "datetime") && choose([true, false])) {
    const part = choose(parts);
    return { kind: "compare", path, part, sign: choose(signs), type: "number", value: partOf(scene, part, value) };
  }
  const isOrdered = type !== "bool" && type !== "lookup" && type !== "guid";
  const given = type === "string" ? changeCase(String(value), choose) : value;
  return { kind: "compare", path, sign: choose(isOrdered ? signs : ["eq", "ne"]), type, value: given };
}

const changeCase = (text: string, choose: Chance) => choose([text, text.toLowerCase(), text.toUpperCase()]);

/** A value at the end of a path; a lookup's identifier is its own value. */
function valueAt({ models, rows }: Scene, model: string, row: Row, path: readonly string[]): Value {
  const [name = "", ...rest] = path;
  const value = row[name] ?? null;
  // The identifier is taken from the reference without looking for the record. If that record is
  // not among the rows, ["Account", "Id"] still has a value, while ["Account", "Name"] is null.
  if (rest.length === 0 || rest.join() === "Id") return value;
  const target = models.target(model, name);
  const next = rows[target]?.find(({ Id }) => Id === value);
  return next ? valueAt({ models, rows } as Scene, target, next, rest) : null;
}

function partOf({ zone }: Scene, part: (typeof parts)[number], value: Value): number {
  // Only a value with a time of day is moved into the zone; a plain date would otherwise slip to
  // another day. With zone 2, "2026-05-01T22:30:00.000Z" has day 2. The UTC getters then keep the
  // machine's own zone out of it.
  const hours = String(value).includes("T") ? zone : 0;
  const date = new Date(Date.parse(String(value)) + hours * 3_600_000);
  return part === "year" ? date.getUTCFullYear() : part === "month" ? date.getUTCMonth() + 1 : date.getUTCDate();
}

/** Whether a row fulfils a filter; null where an empty value leaves that open. */
export function fulfils(scene: Scene, model: string, row: Row, filter: Filter): boolean | null {
  switch (filter.kind) {
    case "group": {
      const results = filter.items.map((item) => fulfils(scene, model, row, item));
      // One true decides an "or" and one false an "and", whatever else is null: [true, null] is
      // true for "or" but null for "and". With no items, "or" is false and "and" is true.
      if (results.includes(filter.isAny)) return filter.isAny;
      return results.includes(null) ? null : !filter.isAny;
    }
    case "not": {
      const result = fulfils(scene, model, row, filter.of);
      return result === null ? null : !result;
    }
    case "some": {
      const rows = (scene.rows[filter.model] ?? []).filter((each) => each[filter.column] === row.Id);
      // A null from the inner condition counts as no match, so this kind answers true or false,
      // and a "not" around it turns that round.
      return rows.some((each) => fulfils(scene, filter.model, each, filter.where));
    }
  }
  const value = valueAt(scene, model, row, filter.path);
  if (filter.kind === "empty") return value === null;
  if (value === null) return null;
  if (filter.kind === "text") {
    const [text, part] = [String(value).toLowerCase(), filter.text.toLowerCase()];
    if (filter.does === "startswith") return text.startsWith(part);
    return filter.does === "endswith" ? text.endsWith(part) : text.includes(part);
  }
  const left = comparable(filter.part ? partOf(scene, filter.part, value) : value, filter.type);
  const right = comparable(filter.value, filter.type);
  const order = left === right ? 0 : left < right ? -1 : 1;
  return { eq: order === 0, ne: order !== 0, lt: order < 0, ge: order >= 0, gt: order > 0, le: order <= 0 }[
    filter.sign
  ];
}

function comparable(value: Value, type: ColumnType): string | number {
  // As text, "7" would come after "12.50", and "12.5" would differ from "12.50". Dates and times
  // stay text, as their ISO form sorts by time if all are written alike.
  if (type === "decimal" || type === "number" || type === "bool") return Number(value);
  return String(value).toLowerCase();
}

/** The filter as entity data takes it. */
export function writeText(scene: Scene, filter: Filter, prefix = ""): string {
  const path = (names: readonly string[]) => prefix + names.join("/");
  const text = (value: string) => `'${value.replaceAll("'", "''")}'`;
  switch (filter.kind) {
    case "group":
      return `(${filter.items.map((item) => writeText(scene, item, prefix)).join(filter.isAny ? " or " : " and ")})`;
    case "not":
      return `not(${writeText(scene, filter.of, prefix)})`;
    case "some":
      return `${filter.model}CollectionBy${filter.column}/any(x: ${writeText(scene, filter.where, "x/")})`;
    case "empty":
      return `${path(filter.path)} eq null`;
    case "text": {
      const operands = [path(filter.path), text(filter.text)];
      // substringof takes the text first, as in substringof('nn',Name); the other two take the
      // path first, as in startswith(Name,'An').
      return `${filter.does}(${(filter.does === "substringof" ? operands.reverse() : operands).join(",")})`;
    }
  }
  const { part, sign, value, type } = filter;
  const literal: Partial<Record<ColumnType, () => string>> = {
    string: () => text(String(value)),
    guid: () => `(guid'${value}')`,
    lookup: () => `(guid'${value}')`,
    date: () => `datetime'${value}T00:00:00'`,
    datetime: () => `datetime'${String(value).slice(0, -1)}'`,
    time: () => {
      // The time is local to the scene's zone and is written in UTC, so the day can change too:
      // with zone 2, "01:00:00" becomes datetime'2026-01-01T23:00:00'.
      const moment = new Date(Date.parse(`2026-01-02T${value}Z`) - scene.zone * 3_600_000);
      return `datetime'${moment.toISOString().slice(0, 19)}'`;
    },
  };
  return `${part ? `${part}(${path(filter.path)})` : path(filter.path)} ${sign} ${literal[type]?.() ?? value}`;
}

const comparisonTypes = { eq: 3, ne: 4, lt: 5, ge: 8, gt: 7, le: 6, startswith: 9, substringof: 11, endswith: 13 };
const opposites: Readonly<Record<Sign, Sign>> = { eq: "ne", ne: "eq", lt: "ge", ge: "lt", gt: "le", le: "gt" };
const valueTypes: Partial<Record<ColumnType, number>> = {
  string: 1,
  number: 4,
  decimal: 5,
  datetime: 7,
  date: 8,
  time: 9,
  lookup: 10,
  bool: 12,
};

/** The filter as the data service takes it, which has no word for "not" before a group: each part is turned round instead. */
export function writeJson(filter: Filter, isNot = false): object {
  switch (filter.kind) {
    case "group":
      // Under a "not", "and" and "or" change places while each item is negated: not (A and B)
      // becomes (not A) or (not B). Here 0 joins with "and" and 1 with "or".
      return {
        filterType: 6,
        logicalOperation: filter.isAny === isNot ? 0 : 1,
        items: Object.fromEntries(filter.items.map((item, index) => [`item${index}`, writeJson(item, isNot)])),
      };
    case "not":
      return writeJson(filter.of, !isNot);
    case "some": {
      const left = { expressionType: 0, columnPath: `[${filter.model}:${filter.column}].Id` };
      // The negation stays in comparisonType and is not handed to the inner filter: "no row
      // matches" is something else than "some row does not match".
      return {
        filterType: 5,
        comparisonType: isNot ? 16 : 15,
        leftExpression: left,
        subFilters: { filterType: 6, logicalOperation: 0, items: { detailedFilter: writeJson(filter.where) } },
      };
    }
  }
  const column = { expressionType: 0, columnPath: filter.path.join(".") };
  if (filter.kind === "empty") {
    return { filterType: 2, comparisonType: isNot ? 2 : 1, isNull: !isNot, leftExpression: column };
  }
  if (filter.kind === "text") {
    const rightExpression = { expressionType: 2, parameter: { dataValueType: 1, value: filter.text } };
    // The negated form of each text comparison has the next number: 9 for startswith, 10 for its
    // opposite.
    const comparisonType = comparisonTypes[filter.does] + (isNot ? 1 : 0);
    return { filterType: 1, comparisonType, leftExpression: column, rightExpression };
  }
  const { part, sign, type, value } = filter;
  // The double quotes belong to the value itself, so they arrive escaped within the JSON. Times go
  // out as they stand, without the shift by zone that writeText makes.
  const dates: Partial<Record<ColumnType, string>> = {
    datetime: `"${value}"`,
    date: `"${value}T00:00:00.000Z"`,
    time: `"1970-01-01T${value}.000Z"`,
  };
  const dataValueType = valueTypes[type] ?? 0;
  const given = dates[type] ?? (type === "decimal" ? Number(value) : value);
  return {
    filterType: 1,
    comparisonType: comparisonTypes[isNot ? opposites[sign] : sign],
    leftExpression: part
      ? {
          expressionType: 1,
          functionType: 3,
          datePartType: { day: 1, month: 3, year: 4 }[part],
          functionArgument: column,
        }
      : column,
    rightExpression: { expressionType: 2, parameter: { dataValueType, value: given } },
  };
}
