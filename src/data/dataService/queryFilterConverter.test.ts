/*
 * Checks both ways into the converter: filters of our own through convert, and filters written by
 * the server's application through convertByConfig. Results are compared in their serialized form,
 * with plain numbers for the enums, so the tests also cover what the expression, filter and
 * parameter classes write. Small helpers build the expected expressions. The models, the log spy
 * and the user's data are shared by the tests, while the clock is installed for each conversion in
 * the first table.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { serializer } from "#core/serializing/serializer";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { GUID_EMPTY } from "#core/values/guid";
import { ColumnTypes } from "#core/vocabulary/enums";
import type { FilterConfig } from "#data/filters/filter";
import { defineModel } from "#data/models/modelFactory";
import { TestClock } from "../../../tests/clock";
import { queryFilterConverter } from "./queryFilterConverter";

const { string, number, guid, datetime, lookup } = ColumnTypes;
/**
 * Both models use these columns, and Owner leads to Place in each. That lets a path such as
 * Owner.Owner.Size be followed through the lookups to a number.
 */
const columns = [
  { name: "Id", columnType: guid },
  { name: "Name", columnType: string },
  { name: "Size", columnType: number },
  { name: "Seen", columnType: datetime },
  { name: "Owner", columnType: lookup, modelName: "Place" },
];
defineModel({ name: "Place", columns });
defineModel({ name: "Task", columns });

/**
 * The spy keeps the log quiet and records the calls. It is cleared before each test, so the last
 * test sees its own warnings alone.
 */
const warnings = vi.spyOn(logger, "log").mockImplementation(() => {});
beforeEach(() => void warnings.mockClear());

/**
 * Serializing first turns expression objects into plain ones, which can be matched against
 * literals.
 */
const written = (value: unknown): any => serializer.getSerializableProperty(value, true);
const convert = (filter: FilterConfig) => written(queryFilterConverter.convert(filter, "Place"));
const column = (columnPath: string) => ({ expressionType: 0, columnPath });
const value = (dataValueType: number, value: unknown) => ({ expressionType: 2, parameter: { dataValueType, value } });
/**
 * The argument is tested against undefined, so a count of 0 still adds an argument of 0, as the
 * case of hours ahead needs.
 */
const macro = (macrosType: number, count?: number) => ({
  ...{ expressionType: 1, functionType: 1, macrosType },
  ...(count !== undefined && { functionArgument: value(4, count) }),
});
/**
 * The second argument is spread last, so it can add to the filter or replace its members.
 */
const seen = (value: string, more: object = {}) => ({
  ...{ property: "Seen", valueIsMacros: true, value: `Quovane.ValueMacros.${value}` },
  ...more,
});
const shift = (datePart: string, value: number) => ({ macrosParams: { datePart, value } });

// Each row names a rule, then gives a filter and the part of the result that shows it. For the
// first, "ge" has the pair GreaterOrEqual and Less, and isNot picks the second, written as 5. A
// week ago has part D and value -7: the part is lowered to d, the sign picks the macro for
// previous days, 25, and the argument is 7. Months have no such macro, so two months after 4 May
// 2026 is worked out here as 4 July.
test.each<[string, FilterConfig, object]>([
  [
    "a negated comparison is the opposite one",
    { property: "Size", compareType: "ge", isNot: true, value: 5 },
    { comparisonType: 5, rightExpression: value(4, 5) },
  ],
  [
    "not empty",
    { property: "Owner", compareType: "ne", value: null },
    { filterType: 2, isNull: false, comparisonType: 2 },
  ],
  [
    "a list without its value",
    { property: "Name", funcType: "notIn", funcArgs: ["a"] },
    { filterType: 4, comparisonType: 4, rightExpressions: [value(1, "a")] },
  ],
  [
    "a text in capitals",
    { property: "Name", funcType: "toupper", value: "ab" },
    { leftExpression: column("Name"), rightExpression: value(1, "AB") },
  ],
  [
    "a year",
    { property: "Seen", funcType: "year", value: 2024 },
    {
      leftExpression: { expressionType: 1, functionType: 3, datePartType: 4, functionArgument: column("Seen") },
      rightExpression: value(4, 2024),
      trimDateTimeParameterToDate: true,
    },
  ],
  ["the column at the end of a path", { property: "Owner.Owner.Size", value: 1 }, { rightExpression: value(4, 1) }],
  ["today", seen("CurrentDate"), { rightExpression: macro(4), trimDateTimeParameterToDate: true }],
  ["now", seen("CurrentDateTime"), { rightExpression: macro(4), trimDateTimeParameterToDate: false }],
  ["a week ago", seen("CurrentDate", shift("D", -7)), { rightExpression: macro(25, 7) }],
  ["hours ahead", seen("CurrentDate", shift("h", 0)), { rightExpression: macro(26, 0) }],
  ["months ahead", seen("CurrentDateTime", shift("M", 2)), { rightExpression: value(7, '"2026-07-04T10:00:00.000Z"') }],
  ["the user", { property: "Owner", valueIsMacros: true, value: 11 }, { rightExpression: macro(1) }],
  [
    "the user's company, if any",
    { property: "Owner", valueIsMacros: true, value: 8 },
    { rightExpression: value(10, GUID_EMPTY) },
  ],
  [
    "the user's contact, as text",
    { property: "Owner", valueIsMacros: true, value: 0 },
    { rightExpression: value(10, "c1") },
  ],
])("in the data service's words: %s", (_name, filter, expected) => {
  // The fixed time is what makes the months case exact. The user has a contact but no account, so
  // one case finds c1 and the other falls back to GUID_EMPTY.
  const clock = new TestClock();
  clock.time = Date.parse("2026-05-04T10:00:00Z");
  const restore = clock.install();
  Object.assign(currentUserInfo, { contactId: "c1", accountId: null });
  // Members outside the expected part are ignored, so a row may state just what it is about.
  expect(convert(filter)).toMatchObject(expected);
  restore();
});

/**
 * Refers to Place by its Owner column and has no property, so it asks whether such tasks exist and
 * nothing more.
 */
const tasks = { operation: 1, modelName: "Task", assocProperty: "Owner" };

test("a group keeps the places of its conditions, and those about other records name their model", () => {
  // The middle condition is a list without values, which converts to null. The group drops it, and
  // item2 keeps its number because names are given before that.
  const subfilters = [{ property: "Size", value: 1 }, { property: "Size", funcType: "in", funcArgs: [] }, tasks];
  const group = convert({ type: 1, logicalOperation: "or", subfilters });
  expect([group.logicalOperation, group.rootSchemaName, Object.keys(group.items)]).toEqual([
    1,
    "Place",
    ["item0", "item2"],
  ]);
  // The path names the other model and its referring column. Without a property there is no
  // condition for the tasks, so items is empty.
  expect(group.items.item2).toMatchObject({
    comparisonType: 15,
    leftExpression: column("[Task:Owner].Id"),
    subFilters: { rootSchemaName: "Task", items: {} },
  });
  // With a property, isNot belongs to the condition on Name and turns it into "not equal", 4. The
  // isNot of the group around it is what makes the existence negative, 16. The master column adds
  // a third part to the path.
  const open = { ...tasks, masterColumnName: "Owner", property: "Name", value: "a", isNot: true };
  const none = convert({ type: 1, isNot: true, subfilters: [open] });
  expect([none.comparisonType, none.leftExpression]).toEqual([16, column("[Task:Owner:Owner].Id")]);
  expect(none.subFilters.items.detailedFilter).toMatchObject({ comparisonType: 4, leftExpression: column("Name") });
});

test("those to which no record refers are found as well by a condition as by a group around it", () => {
  const without = { ...tasks, isNot: true };
  const around = (subfilter: FilterConfig) => ({ type: 1 as const, isNot: true, subfilters: [subfilter] });
  // One negation gives 16, wherever it stands. In the third filter the group asks for "not exists"
  // and the isNot inside reverses that, so the two cancel out and give 15.
  const comparisons = [without, around(tasks), around(without)].map((filter) => convert(filter).comparisonType);
  expect(comparisons).toEqual([16, 16, 15]);
});

// The group fails because "not" around a group is accepted for a single existence condition, and
// here there are two. "gt" has no meaning against null, "like" is a function and not a
// compareType, and 99 is no known macro.
test.each<[FilterConfig, string]>([
  [{ type: 1, isNot: true, subfilters: [tasks, tasks] }, "isNot not supported for group filters"],
  [
    { property: "Size", compareType: "gt", value: null },
    "For null value only 'equal' or 'not equal' comparison accepted",
  ],
  [{ property: "Size", compareType: "like", value: 1 }, "Wrong compare type like"],
  [{ property: "Size", valueIsMacros: true, value: 99 }, "Wrong macros 99"],
])("%j can't be said", (filter, message) => {
  // The conversion is wrapped in a function so that expect can catch what it throws.
  expect(() => convert(filter)).toThrow(expect.objectContaining({ message }));
});

test("filters of the server's application lose their class names, and what is incomplete in them", () => {
  // Adds the class name that the server's application writes, by which these filters are told
  // apart: several of them carry no filterType.
  const named = (className: string, members: object) => ({ className: `Quovane.${className}`, ...members });
  const name = named("ColumnExpression", column("Name"));
  const parameter = (dataValueType: number, value?: unknown) =>
    named("ParameterExpression", { expressionType: 2, parameter: named("Parameter", { dataValueType, value }) });
  const compare = (right: object, more: object = {}) =>
    named("CompareFilter", { filterType: 1, leftExpression: name, rightExpression: right, ...more });
  const group = (items: object) => named("FilterGroup", { filterType: 6, rootSchemaName: "Place", items });
  const result = written(
    queryFilterConverter.convertByConfig(
      group({
        lookup: compare(parameter(10, { value: "a1", displayValue: "Rome" }), { key: "dropped" }),
        date: compare(parameter(7, '"2026-05-04T10:00:00.000Z"')),
        empty: compare(parameter(1)),
        list: named("InFilter", { leftExpression: name, rightExpressions: [parameter(1, ""), parameter(1, "a")] }),
        none: named("InFilter", { leftExpression: name, rightExpressions: [parameter(1, "")] }),
        unnamed: named("IsNullFilter", {}),
        range: named("BetweenFilter", { leftExpression: name, rightLessExpression: parameter(4, 1) }),
        other: named("RegExpFilter", {}),
        sum: compare(parameter(4, 1), { leftExpression: named("SumExpression", {}) }),
        detail: named("ExistsFilter", {
          leftExpression: name,
          subFilters: group({ empty: compare(parameter(1, "b")) }),
        }),
      }),
    ),
  );
  expect(Object.keys(result.items)).toEqual(["lookup", "date", "list", "detail"]);
  // Searching the whole text covers nested expressions and parameters as well as the top level.
  expect(JSON.stringify(result)).not.toMatch(/className|dropped/);
  const { lookup, date, list, detail } = result.items;
  // A lookup value given with its display text is reduced to the value, and a date that already
  // has its quotes gets no second pair.
  expect([lookup, date].map(({ rightExpression }) => rightExpression.parameter.value)).toEqual([
    "a1",
    '"2026-05-04T10:00:00.000Z"',
  ]);
  // The list loses its empty member without being dropped, unlike the entry none, which has no
  // member left.
  expect([list.rightExpressions, Object.keys(detail.subFilters.items)]).toEqual([[value(1, "a")], ["empty"]]);
  // The message is the second argument of each log call. The pattern cuts out the class name and
  // the reason, with an optional quote for the messages about unsupported classes. The order
  // follows the entries above, and the shortened list causes no warning.
  expect(warnings.mock.calls.map(([, message]) => String(message).match(/Quovane\.\w+"? [a-z ]+\w+/)?.[0])).toEqual([
    "Quovane.CompareFilter has empty parameter in rightExpression",
    "Quovane.InFilter has empty rightExpressions",
    "Quovane.IsNullFilter has empty leftExpression",
    "Quovane.BetweenFilter has empty parameter in rightGreaterExpression",
    'Quovane.RegExpFilter" is not supported',
    'Quovane.SumExpression" is not supported',
  ]);
});
