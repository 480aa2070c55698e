import type { ColumnType, Row, Value } from "./model";
import type { Models } from "./models";

/**
 * A column of the queried model or, over its lookups, of others: "Name", "Account.Owner.Name". "Account.Id" is the value of the
 * lookup itself, also where it leads nowhere. "[Activity:Account].Title" joins the rows that refer to this one: each row is found
 * with each of them, and without any too, unless "=" stands before the step.
 */
export type Path = string;

/** A moment's parts are those of the asker's zone. Weeks are those of ISO 8601, weekdays 1 (Sunday) to 7; "hourMinute" is "10:30". */
export type DatePart = "year" | "month" | "day" | "week" | "weekday" | "hour" | "hourMinute";
export type Aggregate = "count" | "sum" | "avg" | "min" | "max";

/** Rows of another model that refer to this one. */
export interface Referring {
  readonly model: string;
  /** Their lookup, and the column of this model to which it leads: `Id` where none is named. */
  readonly column: string;
  readonly parentColumn?: string;
  readonly where?: Condition;
}

export type Operand =
  | { readonly path: Path }
  | { readonly value: Value; readonly type: ColumnType }
  | { readonly part: DatePart; readonly of: Operand }
  | { readonly length: Operand }
  | { readonly aggregate: Aggregate; readonly of: Path; readonly distinct?: boolean; readonly over?: Referring };

export type Comparison = "=" | "<>" | "<" | "<=" | ">" | ">=" | "startsWith" | "contains" | "endsWith";

/**
 * What both query languages are read into, and the only thing that becomes SQL. As in SQL, what compares with an empty value is
 * neither true nor false, and neither is its `not`. Text compares without letter case; a moment beside a day counts as its day in
 * the asker's zone. `all` of no conditions is true, `any` of none false.
 */
export type Condition =
  | { readonly all: readonly Condition[] }
  | { readonly any: readonly Condition[] }
  | { readonly not: Condition }
  | { readonly left: Operand; readonly compare: Comparison; readonly right: Operand }
  | { readonly isNull: Operand }
  | { readonly left: Operand; readonly in: readonly Operand[] }
  | { readonly exists: Referring };

export interface Query {
  readonly model: string;
  /** What is read, by the name under which it is answered. Beside aggregates, the other columns make the groups. */
  readonly columns: Readonly<Record<string, Operand>>;
  readonly where?: Condition;
  /** Without an order rows come by `Id` as lower-case text. A lookup is sorted by what it shows. */
  readonly order?: readonly { readonly by: Operand; readonly descending?: boolean }[];
  readonly distinct?: boolean;
  readonly skip?: number;
  /** All where it is left out. */
  readonly take?: number;
}

/** Who asks: the zone decides what "today" and the parts of dates are, and rights what is found over lookups. */
export interface Asker {
  readonly contactId: string | null;
  readonly userId: string;
  /** Minutes from local time to UTC, as the sign-in told them. */
  readonly timeZoneOffset: number;
  /** Whether there are any records of that model for who asks: all are there where nothing is said. */
  readonly sees?: (model: string) => boolean;
}

/**
 * The one store behind all services. Whatever a request writes runs in one `transaction`. What can't be done is thrown as a
 * `Refusal` (refusal.ts).
 */
export interface Records {
  /** All models with all their columns. */
  readonly models: Models;
  /** Large values are never among the answers: their place is empty. */
  select(query: Query, asker: Asker): Record<string, Value>[];
  count(query: Pick<Query, "model" | "where">, asker: Asker): number;
  /** The value of a binary column; none where it is empty. */
  readFile(model: string, id: string, column: string): Uint8Array | undefined;
  /** Answers the row as it is kept, with its stamps. */
  insert(model: string, values: Row, asker: Asker): Row;
  /** Changes only the given columns and the stamps; answers the number of rows. */
  update(model: string, where: Condition, values: Readonly<Record<string, Value>>, asker: Asker): number;
  delete(model: string, where: Condition, asker: Asker): number;
  /** All of the work is kept, or nothing; within another transaction, too. */
  transaction<T>(work: () => T): T;
}
