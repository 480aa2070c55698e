/*
 * Holds the numbers that describe a data-service query: its kind, filters, expressions, functions,
 * sort order and value types. Each table goes through enumeration with the dotted names under
 * which it is published, and OneOf derives a type of the same name from it, so one import serves
 * as both value and type. The tables do not refer to one another, and equal numbers in two of them
 * have nothing to do with each other.
 */
import { enumeration, type OneOf } from "./enumeration";

// The vocabulary of data-service queries. These numbers travel unchanged to the server and to the native query executor.

export const QueryFilterType = enumeration(["Quovane.data.enums.QueryFilterType", "Quovane.QueryFilterType"], {
  None: 0,
  Compare: 1,
  IsNull: 2,
  Between: 3,
  In: 4,
  Exists: 5,
  FilterGroup: 6,
});
/**
 * The type takes its values from the table, so a member added above enters it without a second
 * edit. TypeScript keeps types and values in separate name spaces, which is why both can bear one
 * name.
 */
export type QueryFilterType = OneOf<typeof QueryFilterType>;

/**
 * Between, IsNull and Exists also stand in QueryFilterType with other numbers: Between is 0 here
 * and 3 there, Exists is 15 here and 5 there. A number from one table must not be passed where the
 * other is expected.
 */
export const QueryComparisonType = enumeration(
  ["Quovane.data.enums.QueryComparisonType", "Quovane.QueryComparisonType"],
  {
    Between: 0,
    IsNull: 1,
    IsNotNull: 2,
    Equal: 3,
    NotEqual: 4,
    Less: 5,
    LessOrEqual: 6,
    Greater: 7,
    GreaterOrEqual: 8,
    StartWith: 9,
    NotStartWith: 10,
    Contain: 11,
    NotContain: 12,
    EndWith: 13,
    NotEndWith: 14,
    Exists: 15,
    NotExists: 16,
  },
);
export type QueryComparisonType = OneOf<typeof QueryComparisonType>;

/**
 * SchemaColumn is 0 and a full member, so a missing type has to be found by comparing with
 * undefined; a truth test would take a column for nothing.
 */
export const QueryExpressionType = enumeration(
  ["Quovane.data.enums.QueryExpressionType", "Quovane.QueryExpressionType"],
  { SchemaColumn: 0, Function: 1, Parameter: 2, SubQuery: 3, ArithmeticOperation: 4 },
);
export type QueryExpressionType = OneOf<typeof QueryExpressionType>;

export const QueryLogicalOperatorType = enumeration(
  ["Quovane.data.enums.QueryLogicalOperatorType", "Quovane.QueryLogicalOperatorType"],
  { And: 0, Or: 1 },
);
export type QueryLogicalOperatorType = OneOf<typeof QueryLogicalOperatorType>;

export const QueryFunctionType = enumeration(
  ["Quovane.data.enums.QueryFunctionType", "Quovane.QueryFunctionType", "Quovane.FunctionType"],
  { None: 0, Macros: 1, Aggregation: 2, DatePart: 3, Length: 4 },
);
export type QueryFunctionType = OneOf<typeof QueryFunctionType>;

export const QueryAggregationType = enumeration(
  ["Quovane.core.enums.QueryAggregationType", "Quovane.QueryAggregationType", "Quovane.AggregationType"],
  { None: 0, Count: 1, Sum: 2, Avg: 3, Min: 4, Max: 5 },
);
export type QueryAggregationType = OneOf<typeof QueryAggregationType>;

export const QueryAggregationEvalType = enumeration(
  ["Quovane.core.enums.QueryAggregationEvalType", "Quovane.QueryAggregationEvalType"],
  { None: 0, All: 1, Distinct: 2 },
);
export type QueryAggregationEvalType = OneOf<typeof QueryAggregationEvalType>;

export const DatePartType = enumeration(["Quovane.data.enums.DatePartType", "Quovane.DatePartType"], {
  None: 0,
  Day: 1,
  Week: 2,
  Month: 3,
  Year: 4,
  WeekDay: 5,
  Hour: 6,
  HourMinute: 7,
});
export type DatePartType = OneOf<typeof DatePartType>;

export const OrderDirection = enumeration(["Quovane.data.enums.OrderDirection", "Quovane.OrderDirection"], {
  None: 0,
  Asc: 1,
  Desc: 2,
});
export type OrderDirection = OneOf<typeof OrderDirection>;

export const QueryType = enumeration(["Quovane.data.enums.QueryType", "Quovane.QueryType"], {
  Select: 0,
  Insert: 1,
  Update: 2,
  Delete: 3,
  Batch: 4,
});
export type QueryType = OneOf<typeof QueryType>;

/** The server's types of values. */
export const DataValueType = enumeration(["Quovane.data.enums.DataValueType", "Quovane.DataValueType"], {
  Blob: 13,
  Boolean: 12,
  Collection: 17,
  Color: 18,
  CustomObject: 15,
  Date: 8,
  DateTime: 7,
  Entity: 20,
  EntityCollection: 21,
  EntityColumnMappingCollection: 22,
  Enum: 11,
  File: 25,
  Float: 5,
  Float1: 31,
  Float2: 32,
  Float3: 33,
  Float4: 34,
  Guid: 0,
  HashText: 23,
  Image: 14,
  ImageLookup: 16,
  Integer: 4,
  LocalizableParameterValuesList: 35,
  LocalizableString: 19,
  LongText: 30,
  Lookup: 10,
  Mapping: 26,
  MaxsizeText: 29,
  MediumText: 28,
  MetadataText: 36,
  Money: 6,
  SecureText: 24,
  ShortText: 27,
  Text: 1,
  Time: 9,
});
/**
 * The members stand in the order of their names, so the numbers jump; 2 and 3 are not assigned and
 * 36 is the highest. Guid is 0, so a value type must not be tested for truth either.
 */
export type DataValueType = OneOf<typeof DataValueType>;

/**
 * Neighbours in meaning need not be neighbours in number. CurrentMonth + 1 is 11, NextMonth, but
 * CurrentYear + 1 is 20, PreviousHour, while NextYear is 23. Pick members by name, not by
 * arithmetic.
 */
export const QueryMacrosType = enumeration(["Quovane.data.enums.QueryMacrosType", "Quovane.QueryMacrosType"], {
  None: 0,
  CurrentUser: 1,
  CurrentUserContact: 2,
  Yesterday: 3,
  Today: 4,
  Tomorrow: 5,
  PreviousWeek: 6,
  CurrentWeek: 7,
  NextWeek: 8,
  PreviousMonth: 9,
  CurrentMonth: 10,
  NextMonth: 11,
  PreviousQuarter: 12,
  CurrentQuarter: 13,
  NextQuarter: 14,
  PreviousHalfYear: 15,
  CurrentHalfYear: 16,
  NextHalfYear: 17,
  PreviousYear: 18,
  CurrentYear: 19,
  PreviousHour: 20,
  CurrentHour: 21,
  NextHour: 22,
  NextYear: 23,
  NextNDays: 24,
  PreviousNDays: 25,
  NextNHours: 26,
  PreviousNHours: 27,
  PrimaryColumn: 34,
  PrimaryDisplayColumn: 35,
  PrimaryImageColumn: 36,
  DayOfYearToday: 37,
  DayOfYearTodayPlusDaysOffset: 38,
  NextNDaysOfYear: 39,
  PreviousNDaysOfYear: 40,
});
export type QueryMacrosType = OneOf<typeof QueryMacrosType>;
