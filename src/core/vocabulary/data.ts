/*
 * Defines the named values for filters, queries, data sources, model events and column types. Each
 * table passes through `enumeration`, which enters it under the listed names for scripts and
 * returns it frozen with literal types; most then get a union type drawn from their values.
 * `byColumnType` builds lookup maps on top of `ColumnTypes`, so that table has to be initialized
 * before the first call.
 */
import { enumeration, named, type OneOf } from "./enumeration";

/** The values are the comparison operators of OData. */
export const ComparisonTypes = enumeration(["Quovane.core.enums.ComparisonType", "Quovane.ComparisonTypes"], {
  Equal: "eq",
  LessOrEqual: "le",
  NotEqual: "ne",
  Greater: "gt",
  GreaterOrEqual: "ge",
  Less: "lt",
});
/**
 * The union of the values, not of the member names: "eq" fits, "Equal" doesn't.
 */
export type ComparisonType = OneOf<typeof ComparisonTypes>;

export const FilterLogicalOperations = enumeration(
  ["Quovane.core.enums.FilterLogicalOperation", "Quovane.FilterLogicalOperations"],
  { And: "and", Or: "or" },
);
export type FilterLogicalOperation = OneOf<typeof FilterLogicalOperations>;

export const FilterTypes = enumeration(["Quovane.core.enums.FilterType", "Quovane.FilterTypes"], {
  Simple: 0,
  Group: 1,
});
export type FilterType = OneOf<typeof FilterTypes>;

/**
 * Configurations write the member and code receives the value:
 * `valueAt("Quovane.FilterFunctions.StartsWith")` gives "startswith". Comparisons are by exact
 * text, and "notIn" is the one value with a capital.
 */
export const FilterFunctions = enumeration(["Quovane.core.enums.FilterFunction", "Quovane.FilterFunctions"], {
  SubStringOf: "substringof",
  ToUpper: "toupper",
  EndsWith: "endswith",
  StartsWith: "startswith",
  Year: "year",
  Month: "month",
  Day: "day",
  In: "in",
  NotIn: "notIn",
  Like: "like",
});
export type FilterFunction = OneOf<typeof FilterFunctions>;

/** `Any`: some record of a detail model points to the filtered record. */
export const FilterOperations = enumeration(["Quovane.core.enums.FilterOperation", "Quovane.FilterOperations"], {
  General: 0,
  Any: 1,
});
export type FilterOperation = OneOf<typeof FilterOperations>;

export const Proxies = enumeration(["Quovane.core.enums.Proxy", "Quovane.Proxies"], {
  OData: "odata",
  SQLite: "qvsql",
  DataService: "dataservice",
  Query: "query",
});
export type Proxy = OneOf<typeof Proxies>;

export const ProxyType = enumeration(["Quovane.core.enums.ProxyType", "Quovane.ProxyType"], { Online: 1, Offline: 2 });
export type ProxyType = OneOf<typeof ProxyType>;

/**
 * The numbers have a meaning only within their own table. `ProxyType` also uses 1 and 2, so both
 * types are the union 1 | 2 and the compiler doesn't notice when one is passed for the other.
 */
export const DataSourceType = enumeration(["Quovane.core.enums.DataSourceType", "Quovane.DataSourceType"], {
  DataService: 1,
  SQLite: 2,
});
export type DataSourceType = OneOf<typeof DataSourceType>;

export const LogActions = enumeration(["Quovane.core.enums.LogAction", "Quovane.LogActions"], {
  Create: "create",
  Update: "update",
  Delete: "delete",
});
export type LogAction = OneOf<typeof LogActions>;

/**
 * `named` makes each value equal to its member's name, so None is the text "None" and counts as
 * true in a condition.
 */
export const ModelColumnDefaultValueTypes = enumeration(
  ["Quovane.core.enums.ModelColumnDefaultValueType", "Quovane.ModelColumnDefaultValueTypes"],
  named("None", "SystemValue", "Const", "Settings"),
);
export type ModelColumnDefaultValueType = OneOf<typeof ModelColumnDefaultValueTypes>;

/**
 * `string` is 0, so a plain truth test would take it for a missing type; compare with undefined or
 * null instead. `number` and `decimal` are read differently: `parseByColumnType` makes 12 of
 * "12.7" for the first and 12.7 for the second.
 */
export const ColumnTypes = enumeration(["Quovane.data.enums.ColumnTypes", "Quovane.ColumnTypes"], {
  string: 0,
  number: 1,
  lookup: 2,
  date: 3,
  guid: 4,
  bool: 5,
  decimal: 6,
  datetime: 7,
  image: 8,
  binary: 9,
  time: 10,
});
export type ColumnType = OneOf<typeof ColumnTypes>;

/**
 * What belongs to each column type, by its value; `null` says that a type has nothing here. So the compiler names each table
 * that lacks a new type, as it does each switch whose default is `type satisfies never`. Servers may know further types: these
 * have nothing in any table, and come to the default.
 */
export function byColumnType<T>(
  entries: Readonly<Record<keyof typeof ColumnTypes, T | null>>,
): ReadonlyMap<ColumnType | null | undefined, T> {
  // Object.keys is typed as plain strings; the cast gives back the names that index both tables.
  const names = Object.keys(entries) as (keyof typeof ColumnTypes)[];
  // An empty list drops a null entry, and the outer brackets keep a pair whole when flatMap
  // flattens one level. `string: true, guid: null` gives a map with 0 alone. Other falsy entries
  // such as false stay, and the map keeps the order in which the entries were written.
  return new Map(names.flatMap((name) => (entries[name] === null ? [] : [[ColumnTypes[name], entries[name]]])));
}

export const OrderTypes = enumeration(["Quovane.data.enums.OrderTypes", "Quovane.OrderTypes"], {
  ASC: "asc",
  DESC: "desc",
});
export type OrderType = OneOf<typeof OrderTypes>;

/** What a local insert does when the row exists. */
export const QueryConflictResolutionStrategies = enumeration(
  ["Quovane.data.enums.QueryConflictResolutionStrategies", "Quovane.QueryConflictResolutionStrategies"],
  { None: "", Ignore: "IGNORE", Replace: "REPLACE" },
);
export type QueryConflictResolutionStrategy = OneOf<typeof QueryConflictResolutionStrategies>;

export const ModelEventKinds = enumeration(["Quovane.data.enums.ModelEventKinds", "Quovane.ModelEventKinds"], {
  Before: "before",
  After: "after",
});

/**
 * The nested tables are keyed by the values of `ModelEventKinds`: "before" and then "insert" leads
 * to "Inserting", the same text as BeforeInsert. They cover insert and update; the delete events
 * are found under the flat names.
 */
export const ModelEvents = enumeration(["Quovane.data.enums.ModelEvents", "Quovane.ModelEvents"], {
  BeforeInsert: "Inserting",
  BeforeUpdate: "Updating",
  BeforeDelete: "Deleting",
  AfterInsert: "Inserted",
  AfterUpdate: "Updated",
  AfterDelete: "Deleted",
  before: { insert: "Inserting", update: "Updating" },
  after: { insert: "Inserted", update: "Updated" },
});
/**
 * Extract leaves out the two nested tables, so that only the event texts remain.
 */
export type ModelEvent = Extract<OneOf<typeof ModelEvents>, string>;

export const SystemColumnName = enumeration(
  ["Quovane.data.enums.SystemColumnName", "Quovane.SystemColumnName"],
  named("CreatedBy", "CreatedOn", "ModifiedBy", "ModifiedOn", "RecordInactive"),
);

export const ColumnExpressionFunctionAlias = enumeration(
  ["Quovane.core.enums.ColumnExpressionFunctionAlias", "Quovane.ColumnExpressionFunctionAlias"],
  { Count: "count" },
);

export const JoinType = enumeration(
  ["Quovane.core.enums.JoinType", "Quovane.JoinType"],
  named("Inner", "LeftOuter", "RightOuter", "FullOuter", "Cross"),
);
export type JoinType = OneOf<typeof JoinType>;
