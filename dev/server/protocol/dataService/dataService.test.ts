/*
 * Sends queries in the form of the wire to a real store in a temporary folder and compares the
 * answers. Small builders make the parts of a query, and one helper hands them to the service with
 * a shared reading: the same models, user and moment throughout. Before each test the store is
 * made anew from the same sample rows, so tests may write without regard to each other. Expected
 * rows are mostly named by the last three digits of their identifiers.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeEach, expect, test } from "vitest";
import { Files } from "../../store/files";
import { Models } from "../../store/models";
import { Store } from "../../store/store";
import { ann, id, smallCompany } from "../../tests/smallCompany";
import { answerQuery } from "./answer";

/**
 * Made once for the whole run, under a name of its own, so that runs beside each other don't share
 * a database.
 */
const folder = mkdtempSync(join(tmpdir(), "quovane-data-service-"));
const models = new Models(smallCompany.models);
/** In Central European summer time, half past midnight of 5 May. */
const now = Date.parse("2026-05-04T22:30:00.000Z");
/**
 * The offset counts minutes as JavaScript's getTimezoneOffset does, so -120 lies two hours ahead
 * of UTC: 22:30 on 4 May is 00:30 on 5 May for this user. Tests of days depend on that difference.
 */
const reading = { models, asker: { contactId: ann, userId: id(901), timeZoneOffset: -120 }, now };
let store: Store;

// The store before is closed first, as the next one takes the same path; at the first test there
// is none yet. A fresh start matters: one test leaves a third account behind, and the next counts
// on finding two.
beforeEach(() => {
  store?.close();
  const options = {
    file: join(folder, "server.db"),
    models,
    files: new Files(join(folder, "files"), smallCompany.makeFile),
    // The store's clock stands still at the moment that the rows and the reading also use, so
    // macros and times of creation can be compared with fixed values.
    now: () => now,
  };
  store = Store.create(options, smallCompany.rows({ seed: 1, size: "small", now: new Date(now) }));
});
// Closed before the folder goes, since some systems don't delete a file that is still open.
afterAll(() => {
  store.close();
  rmSync(folder, { recursive: true });
});

const ask = (method: string, query: object) => answerQuery(method, store, reading, query) as any;
const column = (columnPath: string) => ({ expressionType: 0, columnPath });
const value = (dataValueType: number, given: unknown) => ({
  expressionType: 2,
  parameter: { dataValueType, value: given },
});
/**
 * The count is left out only when it isn't given; a zero would still be sent. A count travels as a
 * value expression of its own, not as a bare number.
 */
const macro = (macrosType: number, count?: number) => ({
  expressionType: 1,
  functionType: 1,
  macrosType,
  ...(count !== undefined && { functionArgument: value(4, count) }),
});
/**
 * What is passed last wins, so a case can replace the left side as well. Cases that do so give an
 * empty path, which then never reaches the query.
 */
const compare = (path: string, comparisonType: number, rightExpression: object, more: object = {}) => ({
  filterType: 1,
  comparisonType,
  isEnabled: true,
  trimDateTimeParameterToDate: false,
  leftExpression: column(path),
  rightExpression,
  ...more,
});
/**
 * Items are keyed by name, "item0", "item1" and so on, as the service takes them, not as a list.
 * An empty list makes a group without conditions, which several cases need.
 */
const group = (items: object[], more: object = {}) => ({
  filterType: 6,
  isEnabled: true,
  logicalOperation: 0,
  rootSchemaName: "",
  items: Object.fromEntries(items.map((item, index) => [`item${index}`, item])),
  ...more,
});
/** The last digits of the identifiers found. */
const find = (rootSchemaName: string, filters: object | null) =>
  ask("SelectQuery", {
    rootSchemaName,
    type: 0,
    filters,
    columns: { items: { Id: { expression: column("Id") } } },
  }).rows.map(({ Id }: { Id: string }) => Number(Id.slice(-3)));

// Each case gives a name, a model, a filter and the last digits of the rows that it should find.
test("filters of every kind select rows", () => {
  const name = (comparisonType: number, text: string) => compare("Name", comparisonType, value(1, text));
  const byDay = { trimDateTimeParameterToDate: true };
  // Written in capitals, yet it has to find "Call" and "call back": comparison of text ignores
  // case.
  const calls = group([compare("Title", 9, value(1, "CALL"))], { rootSchemaName: "Activity" });
  const exists = (comparisonType: number, subFilters: object | null) => ({
    filterType: 5,
    comparisonType,
    leftExpression: column("[Activity:Contact].Id"),
    subFilters,
  });
  // "None of" finds contacts 2 and 3 but not 4: its account is empty, and as in SQL an empty value
  // is neither in a list nor outside it.
  const among = (comparisonType: number, ...ids: (string | null)[]) => ({
    filterType: 4,
    comparisonType,
    leftExpression: column("Account"),
    rightExpressions: ids.map((each) => value(10, each)),
  });
  // The sub-filter decides the result: Ann's call took 10 minutes and her visit more, so without
  // it the longest would not be 10 and the case would find nobody.
  const longest = {
    expressionType: 3,
    functionType: 2,
    aggregationType: 4 + 1,
    columnPath: "[Activity:Contact].Minutes",
    subFilters: calls,
  };
  // Gives only a left side, to be spread over a comparison. Activity 201 begins on 1 May by UTC
  // but on 2 May for the user, so the case that asks for day 2 holds only if the part is taken in
  // the user's time.
  const part = (datePartType: number) => ({
    leftExpression: { expressionType: 1, functionType: 3, datePartType, functionArgument: column("StartDate") },
  });
  // Dates and times are JSON within a string, hence the double quotes inside the single ones. In
  // the case of a group without items, the empty group has to be passed over: if it counted as
  // true, "any of" would find all four contacts instead of one.
  const cases: [string, string, object | null, number[]][] = [
    ["none", "Contact", null, [1, 2, 3, 4]],
    ["text with a quote", "Contact", name(3, "Ann O'Neil"), [1]],
    ["does not begin with", "Contact", name(10, "ann"), [2, 3, 4]],
    ["contains", "Contact", name(11, "СМИР"), [3]],
    ["does not end with", "Contact", name(14, "smith"), [1, 3, 4]],
    ["a lookup", "Contact", compare("Account", 3, value(10, id(101).toUpperCase())), [1]],
    ["a decimal", "Account", compare("Amount", 8, value(5, 12.5)), [101]],
    ["a boolean", "Contact", compare("IsActive", 3, value(12, false)), [2]],
    ["a date", "Contact", compare("BirthDate", 3, value(8, '"1968-05-01T00:00:00.000Z"')), [1]],
    ["a time", "Contact", compare("WakesAt", 6, value(9, '"2026-05-01T06:30:00.000Z"')), [2]],
    ["a moment", "Activity", compare("StartDate", 7, value(7, '"2026-05-01T22:30:00.000Z"')), [202, 203]],
    ["a moment's day", "Activity", compare("StartDate", 3, value(7, '"2026-05-01T22:00:00.000Z"'), byDay), [201]],
    ["its year", "Activity", compare("", 3, value(4, 2026), part(4)), [201, 202, 203]],
    ["its day of the month", "Activity", compare("", 3, value(4, 2), part(1)), [201]],
    ["empty", "Contact", { filterType: 2, comparisonType: 1, isNull: true, leftExpression: column("Account") }, [4]],
    [
      "not empty",
      "Contact",
      { filterType: 2, comparisonType: 2, isNull: false, leftExpression: column("Age") },
      [2, 3],
    ],
    [
      "between, with the bounds",
      "Contact",
      {
        filterType: 3,
        comparisonType: 0,
        leftExpression: column("Age"),
        rightLessExpression: value(4, 35),
        rightGreaterExpression: value(4, 41),
      },
      [2, 3],
    ],
    ["one of", "Contact", among(3, id(101), id(102)), [1, 2]],
    ["none of", "Contact", among(4, id(101)), [2, 3]],
    ["referring rows", "Contact", exists(15, null), [1, 2]],
    ["referring rows of a kind", "Contact", exists(15, calls), [1, 2]],
    ["no referring row", "Contact", exists(16, group([])), [3, 4]],
    ["a column of referring rows", "Contact", compare("[Activity:Contact].Title", 3, value(1, "visit")), [1]],
    ["a sub-query", "Contact", compare("", 3, value(4, 10), { leftExpression: longest }), [1]],
    ["the user's contact", "Contact", compare("Owner", 3, macro(2)), [2]],
    ["the user", "SysAdminUnit", compare("Id", 3, macro(1)), [901]],
    ["today", "Activity", compare("StartDate", 5, macro(4), byDay), [201, 202]],
    ["next days", "Activity", compare("StartDate", 7, macro(24, 20), byDay), [203]],
    ["previous days", "Activity", compare("StartDate", 3, macro(25, 3), byDay), [201]],
    ["previous hours", "Activity", compare("StartDate", 8, macro(27, 15)), [202, 203]],
    ["any of", "Contact", group([name(9, "ann"), name(9, "ben")], { logicalOperation: 1 }), [1, 2]],
    [
      "a group without items beside another",
      "Contact",
      group([name(9, "ann"), group([])], { logicalOperation: 1 }),
      [1],
    ],
    ["a disabled one", "Contact", group([name(9, "ann"), { ...name(9, "ben"), isEnabled: false }]), [1]],
  ];
  // All cases are compared at once, each beside its name, so a failure shows every case that
  // differs and not just the first.
  expect(cases.map(([what, model, filter]) => [what, find(model, filter)])).toEqual(
    cases.map(([what, , , found]) => [what, found]),
  );
});

test("rows are answered in the order, part and form that was asked for", () => {
  // A position of -1 leaves the column out of the sorting; only columns given another position
  // take part.
  const ordered = (path: string, orderPosition = -1, orderDirection = 0) => ({
    expression: column(path),
    orderPosition,
    orderDirection,
    isVisible: true,
  });
  const columns = {
    items: { Id: ordered("Id"), "Account.Name": ordered("Account.Name"), Account: ordered("Account", 1, 2) },
  };
  // A lookup is sorted by the name that it shows, not by its identifier. Backwards that gives
  // "beta & Söhne", "Alpha", then the two contacts without an account name; an offset of 1 skips
  // Ben and two rows remain. By identifier, contact 3 with 199 would stand before Ann with 101.
  // That account doesn't exist, so its name is empty while the identifier is still answered.
  expect(ask("SelectQuery", { rootSchemaName: "Contact", columns, rowCount: 2, rowsOffset: 1 })).toEqual({
    rows: [
      { Id: ann, "Account.Name": "Alpha", Account: id(101) },
      { Id: id(3), "Account.Name": "", Account: id(199) },
    ],
    rowConfig: { Id: { dataValueType: 0 }, "Account.Name": { dataValueType: 1 }, Account: { dataValueType: 10 } },
  });

  const values = { Name: 1, Age: 4, IsActive: 12, BirthDate: 8, WakesAt: 9, Photo: 10, CreatedOn: 7 };
  const [first, second, , last] = ask("SelectQuery", {
    rootSchemaName: "Contact",
    columns: { items: Object.fromEntries(Object.keys(values).map((name) => [name, ordered(name)])) },
  }).rows;
  expect(first).toMatchObject({ IsActive: true, BirthDate: "1968-05-01T00:00:00.000Z", Age: null });
  // A time of day is answered as a moment on 1 January 1970, and a moment in UTC, not in the
  // user's time.
  expect(second).toMatchObject({ Age: 41, WakesAt: "1970-01-01T06:30:00.000Z", CreatedOn: "2026-05-04T22:30:00.000Z" });
  // Empty values differ by type: dates, times and lookups become an empty text, while booleans
  // and, as in the first row, numbers stay null.
  expect(last).toMatchObject({ Name: "100% <b>", BirthDate: "", WakesAt: "", Photo: "", IsActive: null });
  const amount = { rootSchemaName: "Account", columns: { items: { Amount: ordered("Amount") } } };
  expect(ask("SelectQuery", amount).rows).toEqual([{ Amount: 12.5 }, { Amount: 7 }]);

  // With nothing but an aggregate among the columns, the four contacts fold into a single row.
  const count = { expressionType: 1, functionType: 2, aggregationType: 1, functionArgument: column("Id") };
  const counted = { rootSchemaName: "Contact", columns: { items: { Count: { alias: "Count", expression: count } } } };
  expect(ask("SelectQuery", counted)).toEqual({ rows: [{ Count: 4 }], rowConfig: { Count: { dataValueType: 4 } } });
});

test("rows that refer to a record are read beside it, and aggregated for each", () => {
  // Takes pairs, so that the order of the columns is plain to see: the rows are later read as bare
  // lists of values in that order.
  const items = (...columns: [string, object][]) => ({
    items: Object.fromEntries(columns.map(([name, expression]) => [name, { expression }])),
  });
  const read = (columns: object, more: object = {}) =>
    ask("SelectQuery", { rootSchemaName: "Contact", columns, ...more }).rows.map(Object.values);
  // The prefix "=" keeps only contacts that have an activity; without it the others stay, with an
  // empty title.
  const title = (join: string) => items(["Name", column("Name")], ["Title", column(`${join}[Activity:Contact].Title`)]);
  const joined = [
    ["Ann O'Neil", "Call"],
    ["Ann O'Neil", "Visit"],
    ["Ben Smith", "call back"],
  ];
  expect(read(title("="))).toEqual(joined);
  expect(read(title(""))).toEqual([...joined, ["Юлия Смирнова", ""], ["100% <b>", ""]]);
  // The filter and the column follow the same path and must mean the same activity: only Ann's
  // visit is left. Were they joined apart, her call would come back too, because she has some
  // activity above 10 minutes.
  expect(read(title(""), { filters: compare("[Activity:Contact].Minutes", 7, value(4, 10)) })).toEqual([joined[1]]);

  const minutes = (aggregationType: number) => ({
    expressionType: 3,
    aggregationType,
    columnPath: "[Activity:Contact].Minutes",
    subFilters: group([compare("Title", 9, value(1, "c"))]),
  });
  // Ben's "call back" passes the filter but has no minutes, so it isn't counted. A sum over
  // nothing is null, whereas a count is 0, and contacts without a match keep their row.
  expect(read(items(["Count", minutes(1)], ["Sum", minutes(2)]))).toEqual([
    [1, 10],
    [0, null],
    [0, null],
    [0, null],
  ]);
  // Unlike the sub-query above, this aggregate stands among plain columns, and these then form the
  // groups.
  const each = {
    expressionType: 1,
    functionType: 2,
    aggregationType: 1,
    functionArgument: column("[Activity:Contact].Id"),
  };
  const counts = items(["Account", column("Account.Name")], ["Count", each]);
  // Contacts 3 and 4 both lack an account name and fall into one group with no activities. The
  // query asks for no order, so the rows are sorted before they are compared.
  expect(read(counts).sort()).toEqual([
    ["", 0],
    ["Alpha", 2],
    ["beta & Söhne", 1],
  ]);
});

test("the older form of a select reads all rows, with identifiers of zeros for empty lookups", () => {
  const items = { Name: { expression: column("Name") }, "Account.Id": { expression: column("Account.Id") } };
  const select = { filters: null, rowCount: -1, allColumns: false, operationType: 0, rootSchemaName: "Contact" };
  const { rows } = ask("SelectQuery", { ...select, columns: { items } });
  // A row count of -1 sets no limit: the fourth contact, the one without an account, is reached
  // only when all rows are read.
  expect(rows[3]).toEqual({ Name: "100% <b>", "Account.Id": "00000000-0000-0000-0000-000000000000" });
  const [all] = ask("SelectQuery", {
    ...select,
    rootSchemaName: "SysImage",
    columns: { items: {} },
    allColumns: true,
  }).rows;
  expect(all).toMatchObject({ Id: id(301), Name: "ann.png" });
});

const byId = (given: string) => group([compare("Id", 3, value(0, given))]);
const write = (rootSchemaName: string, values: Record<string, object>, more: object = {}) => ({
  rootSchemaName,
  columnValues: { items: values },
  ...more,
});

// The steps build on each other: contact 9 is made, moved to a new account, found through it and
// deleted.
test("records are created, changed and deleted", () => {
  const photo = { Id: value(0, id(9)), Name: value(1, "Eva"), Account: value(10, id(101)), Age: value(4, 30) };
  expect(ask("InsertQuery", write("Contact", photo))).toEqual({ success: true, rowsAffected: 1, id: id(9) });
  // Sent without an Id, so the answer's is the only way to refer to this account. The amount is
  // one that JavaScript writes as "1e-7", a form that has to survive both writing and filtering.
  const { id: made } = ask("InsertQuery", write("Account", { Name: value(1, "Gamma"), Amount: value(6, 1e-7) }));
  const change = write("Contact", { Account: value(10, made), Age: value(4, null) }, { filters: byId(id(9)) });
  expect(ask("UpdateQuery", change)).toEqual({ success: true, rowsAffected: 1 });
  // One search proves two things: the contact now points to the new account, and the tiny amount
  // is still equal to itself.
  expect(find("Contact", compare("Account.Amount", 3, value(5, 1e-7)))).toEqual([9]);
  expect(ask("DeleteQuery", { rootSchemaName: "Contact", filters: byId(id(9)) })).toEqual({
    success: true,
    rowsAffected: 1,
  });
  expect(find("Contact", byId(id(9)))).toEqual([]);
});

test("a batch is answered in its order, and written as a whole or not at all", () => {
  const type = (kind: string) => ({ __type: `Quovane.Nui.ServiceModel.DataContract.${kind}` });
  const select = {
    ...type("SelectQuery"),
    rootSchemaName: "Account",
    columns: { items: { Name: { expression: column("Name") } } },
  };
  const insert = write("Account", { Id: value(0, id(109)), Name: value(1, "Gamma") }, type("InsertQuery"));
  // The second insert repeats the identifier of the first and fails, which has to undo the first
  // as well.
  expect(() => ask("BatchQuery", { items: [insert, insert] })).toThrow("Violation of PRIMARY KEY constraint");
  const { queryResults } = ask("BatchQuery", { items: [select, insert, select] });
  // The first select finds two accounts, so nothing of the failed batch was kept, and the same
  // insert now succeeds. The last select finds three, as a batch sees its own writes before they
  // are final.
  expect(queryResults.map(({ rows, success }: any) => rows?.length ?? success)).toEqual([2, true, 3]);
});

test("what can't be read is refused, never answered without it", () => {
  const select = (filters: unknown, more: object = {}) =>
    ["SelectQuery", { rootSchemaName: "Contact", filters, ...more }] as const;
  // Among these are an update and a delete that give no condition: they are refused instead of
  // reaching every row. Others name unknown models or columns, or give values that don't fit their
  // type.
  const cases: (readonly [method: string, query: object])[] = [
    ["Select", {}],
    ["SelectQuery", []],
    select(null, { rootSchemaName: "Nothing" }),
    select("Name = 'a'"),
    select({ filterType: 0 }),
    select(compare("Nothing", 3, value(1, "a"))),
    select(compare("Name.Id", 3, value(1, "a"))),
    select(compare("Name", 15, value(1, "a"))),
    select(compare("Age", 3, value(4, "a"))),
    select(compare("Account", 3, value(10, "1 or 1=1"))),
    select(compare("BirthDate", 3, value(8, '"soon"'))),
    select(compare("Name", 3, macro(99))),
    select(compare("CreatedOn", 3, { ...macro(24), functionArgument: value(1, "many") })),
    select(group([{ filterType: "toString" }])),
    select(null, { rowCount: "1; delete" }),
    ["UpdateQuery", write("Contact", { Name: value(1, "a") }, { filters: group([]) })],
    ["DeleteQuery", { rootSchemaName: "Contact" }],
    ["InsertQuery", write("Contact", { Name: value(1, "a"), Nothing: value(1, "a") })],
    ["InsertQuery", write("Contact", { Name: column("Email") })],
  ];
  for (const [method, query] of cases) {
    // Only the kind of refusal is compared, not its wording; the query is the message, to tell
    // which case failed.
    expect(() => ask(method, query), JSON.stringify(query)).toThrow(expect.objectContaining({ kind: "unreadable" }));
  }
  // None of the refused writes left a trace: the sample's four contacts are still there.
  expect(find("Contact", null)).toHaveLength(4);
});
