/*
 * Checks the SQL text of conditions against exact strings. Each filter goes through Filter.create
 * and WhereBuilder over the Contact model of the test's business models; no database runs the
 * result. The bare import of selectBuilder is needed for its side effect: it publishes the class
 * that WhereBuilder looks up by name when a condition holds a query of its own. The current user
 * and the texts are shared state, which the tests that need them set before they build.
 */
import { beforeAll, expect, test, vi } from "vitest";
import { applyTexts } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { FilterFunctions, FilterOperations, FilterTypes } from "#core/vocabulary/enums";
import { Filter, type FilterConfig } from "#data/filters/filter";
import { QueryConfig } from "#data/queries/queryConfig";
import { defineBusinessModels } from "../../../tests/businessModels";
import "./selectBuilder";
import { WhereBuilder } from "./whereBuilder";

let models: ReturnType<typeof defineBusinessModels>;
// The table of cases is built while tests are being collected, before this hook runs, so it may
// hold plain filter configurations but nothing taken from models.
beforeAll(() => {
  models = defineBusinessModels();
});

const where = (filter: FilterConfig) => WhereBuilder.build({ model: models.Contact, filter: Filter.create(filter) });
const group = (subfilters: FilterConfig[], more: FilterConfig = {}) => ({
  type: FilterTypes.Group,
  subfilters,
  ...more,
});
const { StartsWith, SubStringOf, EndsWith, Like, Year, Month, In, NotIn, ToUpper } = FilterFunctions;
/**
 * A base for EXISTS cases: Activity records whose Contact points to the row. With a property the
 * details must meet a condition as well; without one their mere existence counts.
 */
const any = { operation: FilterOperations.Any, modelName: "Activity", assocProperty: "Contact" };

/**
 * Title, filter, and the condition without its WHERE. Some expected texts come from small sums:
 * Date counts months from 0, so 4 is May; the quote is character 39 and "(" is 40, so the range of
 * "o'" ends before "o("; "&" is 38, so its range ends before the quote, which is written doubled.
 * Identifiers are expected in lower case, as "A" in the Account list becomes 'a', while the text
 * O'B keeps its case.
 */
const cases: [string, FilterConfig, string][] = [
  ["equality", { property: "Name", value: "O'B" }, "[Contact].[Name] = 'O''B'"],
  ["an empty column", { property: "Account", value: null }, "[Contact].[AccountId] IS NULL"],
  ["more than nothing", { property: "Age", value: null, compareType: "gt" }, "[Contact].[Age] > NULL"],
  ["a truth", { property: "Active" }, "[Contact].[Active]"],
  [
    "a decimal",
    { property: "Rate", value: 10, compareType: "ge" },
    "CAST([Contact].[Rate] as REAL) >= CAST(10 as REAL)",
  ],
  [
    "a date",
    { property: "Birth", value: new Date(2020, 4, 1), compareType: "ne" },
    "date([Contact].[Birth]) != date('2020-05-01 00:00:00.000Z')",
  ],
  ["a negated condition", { property: "Age", value: 1, isNot: true }, "NOT([Contact].[Age] = 1)"],
  ["any part", { property: "Name", funcType: SubStringOf, value: "a'%" }, "[Contact].[Name] LIKE '%a''%%'"],
  ["an end", { property: "Name", funcType: EndsWith, funcArgs: ["z"], value: "no" }, "[Contact].[Name] LIKE '%z'"],
  ["a pattern", { property: "Name", funcType: Like, value: "a_" }, "[Contact].[Name] LIKE 'a_'"],
  [
    "a beginning whose last letter is a quote",
    { property: "Name", funcType: StartsWith, value: "o'" },
    "(([Contact].[Name] >= 'o''' AND [Contact].[Name] < 'o(') OR ([Contact].[Name] >= 'O''' AND [Contact].[Name] < 'O('))",
  ],
  [
    "a beginning that is raised to a quote",
    { property: "Name", funcType: StartsWith, value: "&" },
    "(([Contact].[Name] >= '&' AND [Contact].[Name] < '''') OR ([Contact].[Name] >= '&' AND [Contact].[Name] < ''''))",
  ],
  ["a year", { property: "Birth", funcType: Year, value: 2020 }, "strftime('%Y', [Contact].[Birth]) = '2020'"],
  ["a month", { property: "Birth", funcType: Month, value: 5 }, "strftime('%m', [Contact].[Birth]) = '05'"],
  ["a list", { property: "Account", funcType: In, funcArgs: ["A", "b'"] }, "[Contact].[AccountId] IN ('a','b''')"],
  ["a list with a gap", { property: "Age", funcType: NotIn, funcArgs: [1, null, 2] }, "[Contact].[Age] NOT IN (1,2)"],
  ["an empty list", { property: "Age", funcType: NotIn, funcArgs: [] }, "[Contact].[Age] NOT IN ()"],
  ["a group of one", group([{ property: "Age", value: 1 }]), "([Contact].[Age] = 1)"],
  [
    "a negated group, without what holds for the server alone",
    group(
      [
        { property: "Age", value: 1 },
        { property: "Age", value: 2, disableForLocalData: true },
        group([]),
        { property: "Age", value: 3 },
      ],
      {
        isNot: true,
        logicalOperation: "or",
      },
    ),
    "NOT([Contact].[Age] = 1 OR [Contact].[Age] = 3)",
  ],
  [
    "details of some status",
    { ...any, property: "Title", value: "s" },
    "EXISTS (SELECT [Activity].[Id] AS [ActivityId] FROM [Activity] AS [Activity] WHERE ([Activity].[ContactId] = [Contact].[Id] AND [Activity].[Title] = 's'))",
  ],
  [
    "no details over an amount",
    { ...any, property: "Amount", value: 100, compareType: "gt", isNot: true },
    "NOT(EXISTS (SELECT [Activity].[Id] AS [ActivityId] FROM [Activity] AS [Activity] WHERE ([Activity].[ContactId] = [Contact].[Id] AND CAST([Activity].[Amount] as REAL) > CAST(100 as REAL))))",
  ],
  [
    "details of the same model",
    { ...any, modelName: "Contact", assocProperty: "Owner" },
    "EXISTS (SELECT [Contact1].[Id] AS [Contact1Id] FROM [Contact] AS [Contact1] WHERE ([Contact1].[OwnerId] = [Contact].[Id]))",
  ],
];

test.each(cases)("%s", (_name, filter, condition) => {
  expect(where(filter)).toBe(`WHERE ${condition}`);
});

// Both members come out empty, so the outer group does too. An empty pair of brackets after WHERE
// would not be valid SQL.
test("a filter of which nothing is left gives no clause", () => {
  expect(where(group([group([]), { property: "Age", value: 1, disableForLocalData: true }]))).toBe("");
});

test("a list may come from a query of its own", () => {
  const queryConfig = QueryConfig.create({
    columns: ["Id"],
    orderByColumns: [{ column: "ModifiedOn", orderType: "desc" }],
  });
  const filters = Filter.create({ property: "ModelName", value: "M" });
  // A plain object with modelName and queryConfig is taken as a query, not as a value. The order
  // matters with top: it decides which ten rows are in the list.
  const latest = { modelName: "SysMobileRecents", queryConfig, top: 10, filters };
  expect(where({ property: "Id", funcType: NotIn, funcArgs: [latest] })).toBe(
    "WHERE [Contact].[Id] NOT IN (SELECT [SysMobileRecents].[Id] AS [SysMobileRecentsId] FROM [SysMobileRecents] AS [SysMobileRecents] WHERE [SysMobileRecents].[ModelName] = 'M' ORDER BY [SysMobileRecents].[ModifiedOn] DESC LIMIT 10 OFFSET -1)",
  );
});

test("macros are evaluated when the condition is written, a record stands for its identifier", () => {
  currentUserInfo.contactId = "C1";
  const owner = { property: "Owner", value: "Quovane.ValueMacros.CurrentUserContact", valueIsMacros: true };
  expect(where(owner)).toBe("WHERE [Contact].[OwnerId] = 'c1'");
  currentUserInfo.clear();
  // A macro without a result has to count as null: as undefined it would leave the bare column, a
  // test for truth.
  const setting = { property: "Name", value: 6, valueIsMacros: true, macrosParams: "Missing" };
  expect(where(setting)).toBe("WHERE [Contact].[Name] IS NULL");
});

// The last name, constructor, is one that object literals inherit, so a plain index into the
// operator table would find a function instead of nothing.
test.each([
  group([{ property: "Age", value: 1 }], { logicalOperation: "or 1 = 1 or" }),
  { property: "Age", value: 1, compareType: "= 1 or 1 =" },
  { property: "Age", value: 1, compareType: "constructor" },
])("an operator that no table has is refused: %j", (filter) => {
  expect(() => where(filter)).toThrow();
});

test("a function that the local database lacks is refused by name", () => {
  applyTexts({
    "Sys.Exception.SqlProxyException.FunctionNotSupported": "Function {0} in the query filter is not supported",
  });
  const expected = expect.objectContaining({ message: "Function toupper in the query filter is not supported" });
  // The spy keeps what was thrown, so the message can be compared after the first expectation has
  // made the call.
  const refused = vi.fn(() => where({ property: "Name", funcType: ToUpper, value: "A" }));
  expect(refused).toThrow();
  expect(refused.mock.results[0]?.value).toEqual(expected);
});
