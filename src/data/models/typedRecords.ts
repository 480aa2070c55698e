import type { ColumnTypes } from "#core/vocabulary/enums";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { BaseModel, BaseModelClass } from "./baseModel";
import type { LoadOneConfig } from "./modelRecord";
import type { otherModels, systemTables } from "./ownModels";

// The records of our own models know the types of their columns, from the very tables that make their classes.

/** Contacts and accounts are the server's: ours only stand in for them. */
type Tables = typeof systemTables & Omit<typeof otherModels, "Contact" | "Account">;

type Types = typeof ColumnTypes;
interface Values {
  string: string;
  number: number;
  date: Date;
  guid: string;
  bool: boolean;
  decimal: number;
  datetime: Date;
  image: string;
  binary: string;
  time: Date;
}
/** A lookup, described by the name of its model, holds the record to which it refers, or the identifier alone. */
type ValueOf<Type> = Type extends string
  ? BaseModel | string
  : { [Name in Exclude<keyof Types, "lookup">]: Types[Name] extends Type ? Values[Name] : never }[keyof Values];

interface TypedRecord<Columns> extends BaseModel {
  get<Name extends keyof Columns & string>(column: Name): ValueOf<Columns[Name]> | null | undefined;
  /** What a path reaches through the lookup records. */
  get(path: `${string}.${string}`): unknown;
  set<Name extends keyof Columns & string>(
    column: Name,
    value: ValueOf<Columns[Name]> | null,
    fireEventConfig?: unknown,
  ): void;
}

type Operations<Table> = Table extends { operations: infer O } ? O : unknown;

/** A record of the model with that name; of a model that isn't our own it is like any other. */
export type RecordNamed<Name extends string> = Name extends keyof Tables
  ? Tables[Name] extends { fields: readonly string[]; columns: Record<string, never> }
    ? BaseModel
    : TypedRecord<Tables[Name]["columns"]> & Operations<Tables[Name]>
  : BaseModel;

interface LoadTypedConfig<Row> extends LoadOneConfig {
  success?: ((record: Row | undefined, operation: DataOperation) => void) | null;
}

interface TypedModel<Row extends BaseModel> extends BaseModelClass {
  readonly prototype: Row;
  load(id: unknown, config?: LoadTypedConfig<Row> | null, scope?: unknown): void;
}

export type ModelNamed<Name extends string> = TypedModel<RecordNamed<Name>>;
