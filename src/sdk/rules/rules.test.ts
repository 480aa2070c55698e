/*
 * Runs rules made from plain configurations on a record and looks at the answer of the run, the
 * values left in the record and what reached the fields of a plain page. The rule modules are
 * imported only for their effect, so that `createByName` can make a rule from its type. Reads of
 * lookup records go to proxies: a test answers them by hand through `take`, or at once by setting
 * `answers.now`. That is how the tests decide what happens while a rule waits.
 */
import { beforeEach, expect, test } from "vitest";
import { ODataItemNotFoundException } from "#core/failures/exceptions";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { GUID_EMPTY } from "#core/values/guid";
import { type ColumnType, ColumnTypes, ComparisonTypes } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { defineModel } from "#data/models/modelFactory";
import { createByName, root } from "#toolkit/classes/registry";
import { Store } from "#toolkit/records/store";
import { installProxies } from "../../../tests/dataProxies";
import type { BaseRule } from "./baseRule";
import { BusinessRulesManager } from "./rulesManager";
import { PlainPage } from "./tests/plainPage";
import { type BusinessRuleEvent, BusinessRuleEvents, RequirementTypes, RuleTypes } from "./vocabulary";
import "./activationRule";
import "./comparisonRule";
import "./filtrationRule";
import "./mutualFiltrationRule";
import "./regExpRule";
import "./requirementRule";

const { Load, Save, ValueChanged } = BusinessRuleEvents;
const { string, number, guid, lookup, date, time, datetime, bool } = ColumnTypes;
const { calls, take, answers } = installProxies();

/**
 * A text in place of a column type is taken for a model's name and makes the column a lookup to
 * that model. Id and Name are added to each model.
 */
const model = (name: string, columns: Record<string, ColumnType | string>) =>
  defineModel({
    name,
    primaryDisplayColumnName: "Name",
    columns: Object.entries({ Id: guid, Name: string, ...columns }).map(([column, type]) => ({
      name: column,
      ...(typeof type === "string" ? { columnType: lookup, modelName: type } : { columnType: type }),
    })),
  });
const Country = model("Country", {});
const Region = model("Region", { Country: "Country", Main: "City" });
const City = model("City", { Region: "Region", Big: bool });
const Person = model("Person", {
  ...{ Country: "Country", Region: "Region", City: "City", Phone: string, Rank: number, Limit: number, Done: bool },
  ...{ Born: date, Hired: date, Opens: time, Closes: time, Begin: datetime, End: datetime },
});

type Values = Record<string, unknown>;

/** Runs rules on a record that a plain page shows. */
function start(record: BaseModel, ...rules: (Values & { ruleType: string })[]) {
  // Each call has its own page and manager, so two calls in one test act as two pages. The page
  // has to listen before the first run, since changes of fields reach it only as events of the
  // record.
  const page = new PlainPage();
  const manager = BusinessRulesManager.create();
  record.on("columnpropertychanged", page.recordColumnPropertyChange, page);
  manager.add(
    Person,
    rules.map((rule) => createByName<BaseRule>(rule.ruleType, rule)),
  );
  // The promise of `run` never rejects, so a test that expects an exception has to look for it
  // here.
  const failures: unknown[] = [];
  manager.on("failure", (_record, _rule, exception) => void failures.push(exception));
  const run = (event: BusinessRuleEvent, columnName: string | null = null) =>
    new Promise<boolean | undefined>((success) => {
      // A cancelled run resolves to undefined, which keeps it apart from a false answer and
      // doesn't leave the test waiting.
      manager.executeRules({ records: [record], event, columnName, success, cancelled: () => success(undefined) });
    });
  return { page, manager, run, failures };
}

const person = (values: Values = {}) => Person.create(values) as BaseModel;
/**
 * The id is the name in lower case: the record "Bonn" has the id "bonn". So a test can give a
 * lookup either the record or just its id.
 */
const named = (Model: typeof Person, Name: string, values: Values = {}) =>
  Model.create({ Id: Name.toLowerCase(), Name, ...values }) as BaseModel;
/**
 * Without an offset the text is read as local time, which is also what `getHours` and `setHours`
 * work with. So the expected hours hold in any time zone.
 */
const day = (text: string) => new Date(`${text}:00`);

beforeEach(() => {
  // Calls left by one test would otherwise be counted or answered in the next one.
  take();
  // From here on reads wait until a test answers them or sets this again.
  answers.now = undefined;
  // The pattern for Born expects "31.12." at the start, so the format mustn't depend on another
  // user setting.
  Object.assign(currentUserInfo, { dateFormat: "d.m.Y", timeFormat: "H:i" });
});

/**
 * `RegExp` gets another name here so that it doesn't hide the global one.
 */
const { Requirement, RegExp: Pattern, Comparison, Activation, Visibility, Filtration, MutualFiltration } = RuleTypes;
const oneOf = { ruleType: Requirement, requireType: RequirementTypes.OneOf, triggeredByColumns: ["Name", "Phone"] };
const required = "Required field";
const noMatch = "Field does not match template";

// A row gives the rule, the values, the answer of the run and the mark of each field, which is
// true or the message. The pattern that isn't given is /^$/: "x" in Name fails it, and the empty
// Phone passes. A requirement without columns is met and touches no field.
test.each<[Values & { ruleType: string }, Values, boolean, Values]>([
  [oneOf, { Phone: "1" }, true, { Name: true, Phone: true }],
  [
    oneOf,
    { Phone: "" },
    false,
    { Name: "One of the fields has to be filled in", Phone: "One of the fields has to be filled in" },
  ],
  [{ ruleType: Requirement, triggeredByColumns: ["Rank"] }, { Rank: 0 }, true, { Rank: true }],
  [{ ruleType: Requirement, triggeredByColumns: ["Begin"] }, {}, false, { Begin: required }],
  [{ ruleType: Requirement }, {}, true, {}],
  [{ ruleType: Pattern, triggeredByColumns: ["Name", "Phone"] }, { Name: "x" }, false, { Name: noMatch, Phone: true }],
  [
    { ruleType: Pattern, triggeredByColumns: ["City"], regExp: /^B/, message: "No" },
    { City: named(City, "Bonn") },
    true,
    { City: true },
  ],
  [
    { ruleType: Pattern, triggeredByColumns: ["Rank", "Done"], regExp: /^(12|true)$/ },
    { Rank: 12, Done: true },
    true,
    { Rank: true, Done: true },
  ],
  [
    { ruleType: Pattern, triggeredByColumns: ["Born"], regExp: /^31\.12\./ },
    { Born: day("2000-12-31T00:00") },
    true,
    { Born: true },
  ],
])("%j finds %j valid: %s", async (rule, values, isValid, fields) => {
  const { page, run } = start(person(values), rule);
  expect(await run(Save)).toBe(isValid);
  // A valid field gives true; for an invalid one `value` is false, and the message takes its
  // place.
  const shown = Object.entries(page.fields).map(([column, { isValid }]) => [
    column,
    isValid?.value || isValid?.message,
  ]);
  expect(Object.fromEntries(shown)).toEqual(fields);
});

// With the flag g, `test` would keep its place in the pattern: after "aa" in Name it would stand
// at 2 and find nothing in the equal text of Phone. The second run checks that nothing is carried
// over between runs, either.
test("a date of 1900 is none, and a pattern with the flag g judges each text anew", async () => {
  const record = person({ Name: "aa", Phone: "aa" });
  record.data.Born = new Date(1900, 0, 1);
  const { run } = start(record, { ruleType: Pattern, triggeredByColumns: ["Name", "Phone"], regExp: /a$/g });
  expect([await run(Save), await run(Save)]).toEqual([true, true]);
  expect(await start(record, { ruleType: Requirement, triggeredByColumns: ["Born"] }).run(Save)).toBe(false);
});

const { LessOrEqual, GreaterOrEqual, Equal } = ComparisonTypes;
// A row gives the left column, the operation, its value, the right column, its value and what the
// left one holds in the end. Rank 3 at least Limit 5 becomes 5. Hired at 08:00 stays beside Born
// at 10:00 of the same day, since dates compare by day; from the day before, it becomes midnight
// of Born's day. Rank and Name differ in type, so nothing happens.
test.each<[string, string, unknown, string, unknown, unknown]>([
  ["Rank", GreaterOrEqual, 3, "Limit", 5, 5],
  ["Rank", LessOrEqual, 3, "Limit", 5, 3],
  ["Rank", LessOrEqual, 7, "Limit", 5, 5],
  ["Rank", LessOrEqual, 7, "Limit", 0, 7],
  ["Rank", Equal, null, "Limit", 5, 5],
  ["Rank", GreaterOrEqual, 1, "Name", "x", 1],
  ["Hired", GreaterOrEqual, day("2020-05-05T08:00"), "Born", day("2020-05-05T10:00"), day("2020-05-05T08:00")],
  ["Hired", GreaterOrEqual, day("2020-05-04T12:00"), "Born", day("2020-05-05T10:00"), day("2020-05-05T00:00")],
  ["Closes", GreaterOrEqual, day("2020-05-05T08:00"), "Opens", day("2021-01-01T07:00"), day("2020-05-05T08:00")],
  ["End", GreaterOrEqual, day("2020-05-05T08:00"), "Begin", day("2020-05-05T08:01"), day("2020-05-05T08:01")],
  ["City", LessOrEqual, "b", "City", "a", "b"],
])("%s %s: of %s and %s %s comes %s", async (leftColumn, comparisonOperation, left, rightColumn, right, expected) => {
  // The left value is written last. In the row that names City on both sides, "b" therefore
  // replaces "a", and the column is compared with itself.
  const record = person();
  // As they come from where dates keep their time.
  Object.assign(record.data, { [rightColumn]: right, [leftColumn]: left });
  const triggeredByColumns = [leftColumn, rightColumn];
  const rule = { ruleType: Comparison, triggeredByColumns, leftColumn, comparisonOperation, rightColumn };
  // True also for the rows in which the value was replaced.
  expect(await start(record, rule).run(ValueChanged, rightColumn)).toBe(true);
  expect(record.get(leftColumn)).toEqual(expected);
});

/**
 * Both conditions have to hold. A name with a value asks for that value, and a mere name asks that
 * the column has one: the rows show that an empty text in Name is enough, while a Name that was
 * never set isn't.
 */
const whenInBonn = { conditionalColumns: [{ name: "City", value: "bonn" }, "Name"], dependentColumnNames: ["Phone"] };
test.each<[Values, boolean]>([
  [{ City: "bonn", Name: "" }, true],
  [{ City: named(City, "Bonn"), Name: "x" }, true],
  [{ City: named(City, "Bonn") }, false],
  [{ City: named(City, "Ulm"), Name: "x" }, false],
  [{ Name: "x" }, false],
])("of %j fields depend: %s", async (values, isOn) => {
  const rules = [Activation, Visibility].map((ruleType) => ({ ruleType, ...whenInBonn }));
  const { page, run } = start(person(values), ...rules);
  await run(Load);
  // Activation accounts for `disabled` and `readOnly`, Visibility for `hidden`. The two rules
  // change the same field without undoing each other.
  expect(page.fields).toEqual({ Phone: { disabled: !isOn, readOnly: !isOn, hidden: !isOn } });
});

test("a condition on a lookup reads what isn't loaded of its record, and fails with the read", async () => {
  const conditionalColumns = [
    { name: "City.Big", value: true },
    { name: "City.Region", value: "ruhr" },
  ];
  const rule = { ruleType: Activation, conditionalColumns, dependentColumnNames: ["Phone"] };
  const { page, run, failures } = start(person({ City: named(City, "Essen") }), rule);
  const done = run(Load);
  // Nothing has been awaited since `run`, so both reads must already be on their way, one for each
  // condition. Neither waits for the other.
  expect(calls.map(({ operation }) => operation.config.queryConfig?.columns)).toEqual([["Big"], ["Region"]]);
  const essen = named(City, "Essen", { Big: true, Region: named(Region, "Ruhr") });
  for (const call of take()) call.succeed([essen]);
  await done;
  expect(page.fields).toEqual({ Phone: { disabled: false, readOnly: false } });

  // The second run has to read again: if it kept what the first one read, there would be no call
  // to fail. Both reads fail, yet the rule reports the failure once.
  const failed = run(Load);
  const error = ODataItemNotFoundException.create();
  for (const call of take()) call.fail(error);
  await failed;
  expect(failures).toEqual([error]);
});

test("a condition on a simple lookup looks into the records in memory, if they are there", async () => {
  // This list is shared, so City has to be taken out again at the end, or later tests would treat
  // it as a simple lookup, too.
  (root.SysLookup as string[]).push("City");
  City.Store = Store.create({ model: City, data: [{ Id: "essen", Big: true }] });
  const rule = { ruleType: Visibility, conditionalColumns: ["City.Big"], dependentColumnNames: ["Phone"] };
  const hidden = async (id: string) => {
    const { page, run } = start(person({ City: id }), rule);
    await run(Load);
    return page.fields.Phone?.hidden;
  };
  // The elements are evaluated in order, so the calls are counted after both runs. "ulm" isn't in
  // the store: the condition fails and the field is hidden, without a read.
  expect([await hidden("essen"), await hidden("ulm"), calls.length]).toEqual([false, true, 0]);
  // Without a store the same condition has to read the record, and now "ulm" is found with `Big`
  // set.
  City.Store = null;
  serve(named(City, "Ulm", { Big: true }));
  expect(await hidden("ulm")).toBe(false);
  (root.SysLookup as string[]).pop();
});

test("each record has its own filter by the value of another column, until that is cleared or the rules stop", async () => {
  // One filter object serves both records. If the rule put the value into it instead of into a
  // copy, "hesse" would turn up at the first page, too.
  const filters = Filter.create({ property: "Region" });
  const rule = { ruleType: Filtration, triggeredByColumns: ["Region"], filteredColumn: "City", filters };
  const fixed = {
    ruleType: Filtration,
    triggeredByColumns: ["Country"],
    filters: Filter.create({ name: "Old", property: "Old" }),
  };
  // Has no filter to add, so only the other two rules show up in what the first page filters.
  const open = { ...rule, filters: undefined };
  const first = start(person({ Region: named(Region, "Ruhr") }), open, rule, fixed);
  const record = person({ Region: "hesse" });
  const second = start(record, rule);
  await Promise.all([first.run(Load), second.run(Load)]);
  // An entry is the column, the property of its filter and the value. The fixed filter was given
  // no value.
  expect(first.page.filtered).toEqual([
    ["City", "Region", "ruhr"],
    ["Country", "Old", undefined],
  ]);
  expect(second.page.filtered).toEqual([["City", "Region", "hesse"]]);
  record.set("Region", null);
  await second.run(ValueChanged, "Region");
  expect(second.page.filtered).toEqual([]);
  first.manager.stopExecutingRules({});
  // Stopping takes away the filter that depended on Region. The fixed one is still there, as it
  // goes by its own name "Old".
  expect(first.page.filtered).toEqual([["Country", "Old", undefined]]);
});

test("a page that stops its rules leaves those of another page alone", async () => {
  // `places` and `germany` are declared further down, which works because the test runs only after
  // the whole module has been evaluated. Both managers get this same rule object.
  const rule = createByName<BaseRule>(MutualFiltration, places);
  const pages = [person({ Country: germany }), person({ Country: germany })].map((record) => start(record));
  for (const { manager, run } of pages) {
    manager.add(Person, [rule]);
    await run(Load);
  }
  // Only the record of the first page loses its filter, though the rule is shared.
  pages[0]?.manager.stopExecutingRules({});
  expect(pages[1]?.page.filtered).toEqual([["Region", "Country", "germany"]]);
});

/**
 * A chain of three: Country stands above Region, and Region above City. The given `connectedBy`
 * equals the parent's name, so it means the same as leaving it out.
 */
const places = {
  ruleType: MutualFiltration,
  triggeredByColumns: ["Country", "Region", "City"],
  connections: [
    { parent: "Country", child: "Region" },
    { parent: "Region", child: "City", connectedBy: "Region" },
  ],
};
const germany = named(Country, "Germany");
const ruhr = named(Region, "Ruhr", { Country: germany });
const essen = named(City, "Essen", { Region: ruhr });
/**
 * Gives ids. In the results, undefined is a lookup that was never set and null one that a rule has
 * cleared.
 */
const placesOf = (record: BaseModel) =>
  ["Country", "Region", "City"].map((column) => record.getLookupPrimaryColumnValue(column));

/** Answers reads of lookup records with those that there are. */
function serve(...records: BaseModel[]) {
  // Answers at once with the records whose id was asked for. An id that isn't among them gets an
  // empty list, as if the record weren't there.
  answers.now = ({ operation, succeed }) =>
    succeed(records.filter((record) => record.getId() === operation.config.params?.Id));
}

// A row gives the event, the changed column, the values, the ids afterwards and the filters. With
// a changed city, the way up is City, then Region: essen brings ruhr, and ruhr brings germany in
// place of france. With a changed country, the way goes down: Region is filtered by france and
// cleared, then City is cleared and loses its filter. On loading, the first filled column is the
// start, and values stay.
test.each<[string, BusinessRuleEvent, string | null, Values, unknown[], unknown[]]>([
  [
    "a city brings its region and country",
    ValueChanged,
    "City",
    { City: essen, Country: "france" },
    ["germany", "ruhr", "essen"],
    [
      ["City", "Region", "ruhr"],
      ["Region", "Country", "germany"],
    ],
  ],
  [
    "a country clears what lies in another",
    ValueChanged,
    "Country",
    { Country: "france", Region: ruhr, City: essen },
    ["france", null, null],
    [["Region", "Country", "france"]],
  ],
  [
    "a region does both",
    ValueChanged,
    "Region",
    { Region: ruhr, City: essen },
    ["germany", "ruhr", null],
    [
      ["City", "Region", "ruhr"],
      ["Region", "Country", "germany"],
    ],
  ],
  ["without a country all regions are offered", ValueChanged, "Country", { Region: ruhr }, [undefined, null, null], []],
  [
    "loading changes no value",
    Load,
    null,
    { Country: germany, Region: ruhr, City: essen },
    ["germany", "ruhr", "essen"],
    [
      ["City", "Region", "ruhr"],
      ["Region", "Country", "germany"],
    ],
  ],
  [
    "loading filters by what the city belongs to",
    Load,
    null,
    { City: essen },
    [undefined, undefined, "essen"],
    [["City", "Region", "ruhr"]],
  ],
])("%s", async (_, event, column, values, expected, filtered) => {
  // Only records below a parent are read, to learn what they refer to. Germany stands at the top
  // and needs no answer.
  serve(ruhr, essen);
  const record = person(values);
  const { page, manager, run } = start(record, places);
  expect(await run(event, column)).toBe(true);
  expect(placesOf(record)).toEqual(expected);
  expect(page.filtered).toEqual(filtered);
  // Each filter must go by the name under which it was added, or some would remain here.
  manager.stopExecutingRules({});
  expect(page.filtered).toEqual([]);
});

test("a lookup that refers to the record that stands for none is empty for all rules", async () => {
  // A record is there, but its id is the empty one, so each rule has to treat it like no value.
  const none = Region.create({ Id: GUID_EMPTY, Name: "" }) as BaseModel;
  serve(named(City, "Essen", { Region: none }));
  const record = person({ Region: none, City: "essen" });
  const filtration = {
    triggeredByColumns: ["Region"],
    filteredColumn: "City",
    filters: Filter.create({ property: "X" }),
  };
  const { page, run } = start(
    record,
    places,
    { ruleType: Filtration, ...filtration },
    { ruleType: Visibility, conditionalColumns: ["Region"], dependentColumnNames: ["Phone"] },
  );
  await run(Load);
  expect([page.filtered, page.fields]).toEqual([[], { Phone: { hidden: true } }]);
  // Loading left this record in Region. The changed city may write: essen refers to the same empty
  // record, so Region becomes null and gets no filter.
  await run(ValueChanged, "City");
  expect([page.filtered, record.get("Region")]).toEqual([[], null]);
  expect(await start(record, { ruleType: Requirement, triggeredByColumns: ["Region"] }).run(Save)).toBe(false);
});

// The way down from Region clears City and stops, since the next child would be Region again. The
// way up visits Region and City once each. Without these limits both would go round for ever.
test("two lookups may be each other's parents", async () => {
  const connections = [
    { parent: "Region", child: "City" },
    { parent: "City", child: "Region", connectedBy: "Main" },
  ];
  // The `ruhr` in the record has no `Main`, so essen can come only from the record that is read.
  // It takes the place of "ulm".
  serve(named(Region, "Ruhr", { Main: essen }));
  const record = person({ Region: ruhr, City: "ulm" });
  const { run } = start(record, { ruleType: MutualFiltration, triggeredByColumns: ["Region", "City"], connections });
  expect(await run(ValueChanged, "Region")).toBe(true);
  expect(placesOf(record)).toEqual([undefined, "ruhr", "essen"]);
});

// An empty list and the exception for a missing record have to come to the same: nobody knows the
// city's region, so the chosen one stays and filters the cities.
test.each<[string, (call: (typeof calls)[number]) => void]>([
  ["isn't on the device", (call) => call.succeed([])],
  ["isn't at the server", (call) => call.fail(ODataItemNotFoundException.create())],
])("a chosen city whose record %s leaves the region as it is", async (_, respond) => {
  answers.now = respond;
  // City is a mere id here. A whole record could still say which region it belongs to, even if the
  // read found nothing.
  const record = person({ Region: "ruhr", City: "essen" });
  const { page, run } = start(record, places);
  expect(await run(ValueChanged, "City")).toBe(true);
  expect(placesOf(record)).toEqual([undefined, "ruhr", "essen"]);
  expect(page.filtered).toContainEqual(["City", "Region", "ruhr"]);
});

test("what the user chooses while a city's record is read isn't overwritten", async () => {
  const record = person({ City: essen });
  const { run } = start(record, places);
  // Not awaited: its read of the city stays open while Region is changed below.
  const first = run(ValueChanged, "City");
  record.set("Region", "hesse");
  const second = run(ValueChanged, "Region");
  // Set only now, so it answers reads sent from here on. The one for the city is already waiting
  // and is answered by hand.
  serve(named(Region, "Hesse", { Country: germany }));
  take()[0]?.succeed([essen]);
  await Promise.all([first, second]);
  // The first run sees that Region is no longer what it was before the read and stops; otherwise
  // it would write ruhr over hesse. The second run clears City and brings germany, the country of
  // hesse.
  expect(placesOf(record)).toEqual(["germany", "hesse", null]);
});
