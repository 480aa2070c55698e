/*
 * Builds queries, filters, columns and parameters and compares their serialized form with the
 * plain objects that the server is to get. Other tests go the opposite way and hand descriptions
 * to the factories, which make objects of them or log what they can't understand. The logger's
 * `error` is replaced for the whole run, so that its calls can be counted.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { serializer } from "#core/serializing/serializer";
import { DataValueType } from "#core/vocabulary/enums";
import { defineModel } from "#data/models/modelFactory";
import { createByName } from "#toolkit/classes/registry";
import { FunctionQueryColumn, SubQueryColumn } from "./columns";
import { expressionFactory } from "./expressions";
import { CompareFilter, type ExistsFilter, FilterGroup, queryFilterFactory } from "./filters";
import { Parameter } from "./parameter";
import { InsertQuery, SelectQuery, UpdateQuery } from "./queries";

const errors = vi.spyOn(logger, "error").mockImplementation(() => {});
// The tests compare exact numbers of logged errors, so none may carry over.
beforeEach(() => void errors.mockClear());

/**
 * The way through JSON drops undefined properties and leaves plain objects, so the comparisons see
 * what would be sent.
 */
const written = (value: unknown) => JSON.parse(JSON.stringify(serializer.getSerializableProperty(value, true)));
const column = (columnPath: string) => ({ expressionType: 0, columnPath });
const Place = defineModel({ name: "Place", columns: [{ name: "Id", columnType: 4 }] });

test("an update is written as the server reads it", () => {
  const isRecord = CompareFilter.create();
  isRecord.setLeftColumnExpression("Id");
  isRecord.setRightParameterExpression("a1", DataValueType.Guid);
  const update = UpdateQuery.create({ rootSchemaName: "Contact", filters: isRecord });
  // `Name` is set twice on purpose: the later value replaces the earlier, and only "new" is
  // written.
  update.setParameterValue("Name", "old");
  // Takes the value from another column, by its path, so a column expression is written where
  // `Name` has a parameter.
  update.setColumnValue("Owner", "Account.Owner");
  update.setParameterValue("Name", "new");
  // The lone comparison is written inside a group, under the key `allFilters`. `Name` was set
  // without a type and gets 1, that of text.
  expect(written(update)).toEqual({
    rootSchemaName: "Contact",
    type: 2,
    filters: {
      logicalOperation: 0,
      isEnabled: true,
      filterType: 6,
      rootSchemaName: "",
      items: {
        allFilters: {
          filterType: 1,
          leftExpression: column("Id"),
          comparisonType: 3,
          isEnabled: true,
          trimDateTimeParameterToDate: false,
          rightExpression: { expressionType: 2, parameter: { dataValueType: 0, value: "a1" } },
        },
      },
    },
    columnValues: {
      items: {
        Name: { expressionType: 2, parameter: { dataValueType: 1, value: "new" } },
        Owner: column("Account.Owner"),
      },
    },
  });
  expect(InsertQuery.create().columnValues.getCount()).toBe(0);
});

test("a count asks for the number of identifiers", () => {
  const group = FilterGroup.create({ logicalOperation: 1 });
  const query = SelectQuery.createCountQuery({ modelName: "Place", filters: group });
  // The model's `Id` becomes the argument of an aggregating function, and the answer is found
  // under the alias `Count`.
  expect([query.filters, written(query).columns]).toEqual([
    group,
    [
      {
        alias: "Count",
        caption: null,
        orderDirection: 0,
        orderPosition: -1,
        isVisible: true,
        expression: { expressionType: 1, functionType: 2, functionArgument: column("Id"), aggregationType: 1 },
      },
    ],
  ]);
});

/**
 * `Date` and `Boolean` are renamed so that they don't hide the global ones: the next line needs
 * the real `Date`.
 */
const { Text, Guid, DateTime, Date: Day, Time, Boolean: Flag, Lookup } = DataValueType;
const moment = new Date(2026, 4, 1, 22, 30);
/**
 * The clock's local reading with a "Z" after it, whatever the time zone. Two hours east of UTC,
 * the first case below expects 20:30 instead. The inner quotes belong to the value, which is
 * itself JSON text.
 */
const wall = '"2026-05-01T22:30:00.000Z"';
// Only the word "false" makes a text false, so "0" is true while the number 0 is false. An empty
// text and an invalid date are written as null.
test.each<[string, DataValueType, unknown, unknown]>([
  ["a moment in UTC", DateTime, moment, `"${moment.toISOString()}"`],
  ["a day by the clock here", Day, moment, wall],
  ["a time by the clock here", Time, moment, wall],
  ["a date as text", DateTime, "2026-05-01", '"2026-05-01"'],
  ["a date that is quoted already", DateTime, wall, wall],
  ["a date that is none", DateTime, new Date(Number.NaN), null],
  ["false in any letters", Flag, "False", false],
  ["any other text", Flag, "0", true],
  ["a number as flag", Flag, 0, false],
  ["a record", Lookup, Place.create({ Id: "a1" }), "a1"],
  ["an identifier", Guid, "a1", "a1"],
  ["an empty text", Text, "", null],
  ["no date", Day, undefined, null],
])("the value of a parameter: %s", (_name, dataValueType, value, expected) => {
  expect(written(Parameter.create({ dataValueType, value }))).toEqual({ dataValueType, value: expected });
});

test("descriptions become objects; what nobody knows is logged and left out", () => {
  // Three degrees of trouble: `name` stays although its right expression is unknown, `wrong` is
  // dropped as a whole, and `detail` has a nested filter without a key.
  const items = {
    name: { filterType: 1, leftExpression: column("Name"), rightExpression: { expressionType: 9 } },
    wrong: { filterType: 0 },
    detail: { filterType: 5, subFilters: { items: { "": { filterType: 2 } } } },
  };
  const group = queryFilterFactory.create({ filterType: 6, items }) as FilterGroup;
  expect(Object.keys(group.items)).toEqual(["name", "detail"]);
  expect(errors.mock.calls.map(([error]) => (error as any).getMessage())).toEqual([
    'Expression type "9" is not supported',
    'Filter type "0" is not supported',
  ]);
  const { subFilters } = group.items.detail as ExistsFilter;
  // The empty key is replaced by a generated identifier.
  expect(Object.keys(subFilters?.items ?? {})[0]).toMatch(/^[\da-f-]{36}$/);
  group.addFilter({ filterType: 2 }, "more");
  // `addFilter` takes a description as well, and the factory accepts a group that is already made.
  expect([Object.keys(group.items), queryFilterFactory.create(group)]).toEqual([["name", "detail", "more"], group]);
  // An empty array and null count as nothing given: the answer is null and the count of errors
  // stays at 2. A text is neither a description nor nothing, so it is logged as the third.
  expect([queryFilterFactory.create([]), expressionFactory.create(null), errors.mock.calls.length]).toEqual([
    null,
    null,
    2,
  ]);
  expect([queryFilterFactory.create("text"), errors.mock.calls.length]).toEqual([null, 3]);
  // A `functionType` that is present but undefined must not change which class is chosen.
  const sub = { expressionType: 3, functionType: undefined };
  expect(expressionFactory.create(sub)).toBeInstanceOf(createByName("Quovane.AggregationQueryExpression").self);
});

// A path gives a column as the argument, and a value gives a parameter, even when it is 0. With
// neither, no `functionArgument` is written.
test.each([
  [
    "a path",
    { columnPath: "Date", functionType: 3, datePartType: 4 },
    { datePartType: 4, functionArgument: column("Date") },
  ],
  [
    "a value",
    { macrosValue: 0, functionType: 1, macrosType: 24 },
    { macrosType: 24, functionArgument: { expressionType: 2, parameter: { dataValueType: 1, value: 0 } } },
  ],
  ["nothing", { functionType: 1, macrosType: 4 }, { macrosType: 4 }],
])("a column with a function of %s", (_name, config, expression) => {
  expect(written(FunctionQueryColumn.create(config as object)).expression).toEqual({
    expressionType: 1,
    functionType: config.functionType,
    ...expression,
  });
});

test("a column of a query within the query is called by its path unless it has a name", () => {
  const config = { columnPath: "[Task:Place].Id", aggregationType: 1 } as const;
  // The path, the caption and the alias win in turn, each over those before it.
  const names = [{}, { caption: "Tasks" }, { caption: "Tasks", alias: "t" }];
  expect(names.map((given) => SubQueryColumn.create({ ...config, ...given }).alias)).toEqual([
    config.columnPath,
    "Tasks",
    "t",
  ]);
  expect(written(SubQueryColumn.create(config)).expression).toEqual({ expressionType: 3, subFilters: null, ...config });
});
