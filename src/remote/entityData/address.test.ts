/*
 * Pins down, letter by letter, the addresses that reads and counts of entity data use, and the
 * filter texts inside them. Most cases go through `read`, which wraps a query of contacts for
 * `readAddress`, or hand a filter straight to `writeFilter`. The last test moves the process
 * through time zones and mocks `useUTC`, both of which are put back after each test.
 */
import { afterEach, expect, test, vi } from "vitest";
import { applicationUtils } from "#data/application/applicationUtils";
import { Filter, type FilterConfig } from "#data/filters/filter";
import { QueryConfig } from "#data/queries/queryConfig";
import { defineBusinessModels } from "../../../tests/businessModels";
import { TestClock } from "../../../tests/clock";
import { countAddress, readAddress } from "./address";
import { writeFilter } from "./filterText";

const { Contact } = defineBusinessModels();
const id = "0a5e1b7c-0000-4000-8000-000000000001";
/**
 * Differs from `id` in the first group only, which becomes 0a5e2c7c.
 */
const other = id.replace("1b", "2c");

const ownZone = process.env.TZ;
afterEach(() => {
  vi.restoreAllMocks();
  // Assigning undefined to a variable of `process.env` would store the text "undefined", so a zone
  // that wasn't set has to be deleted.
  if (ownZone === undefined) delete process.env.TZ;
  else process.env.TZ = ownZone;
});

const read = (config: object, reading: object = {}) =>
  readAddress({ queryConfig: QueryConfig.create({ modelName: "Contact", ...config }), ...reading });
const filter = Filter.create({ property: "Name", funcType: "substringof", value: "smi" });

test("a read names what it wants, from which records, and in which order", () => {
  const list = { columns: ["Id", "Name", "Account"], orderByColumns: ["Name"] };
  expect(read(list, { filter, paging: { skip: 25, top: 25 } })).toBe(
    "ContactCollection?$expand=Account&$select=Id,Name,Account/Id,Account/Name" +
      "&$filter=substringof('smi',Name)&$orderby=Name asc&$skip=25&$top=25",
  );
  // With a record's identifier the filter and paging given here and the order of the list vanish,
  // while the columns stay.
  expect(read(list, { recordId: id, filter, paging: { top: 1 } })).toBe(
    `ContactCollection(guid'${id}')?$expand=Account&$select=Id,Name,Account/Id,Account/Name`,
  );
  // A skip token wins over `skip`: the 5 appears nowhere. The token is written as a key without
  // its parentheses, and a `top` of -1 is passed on as it is.
  expect(read({ columns: ["Id"] }, { paging: { skip: 5, skipToken: id, top: -1 } })).toBe(
    `ContactCollection?$select=Id&$skiptoken=guid'${id}'&$top=-1`,
  );
  // The quote is doubled and the slash and question mark are escaped, so the whole identifier
  // stays inside the key and can't add a path or options.
  expect(read({ columns: ["Id"] }, { recordId: "a')/Photo?b" })).toBe(
    "ContactCollection(guid'a'')%2FPhoto%3Fb')?$select=Id",
  );
  // A lookup is ordered by its display column, so the last two entries end as the same text and
  // both remain. Ordering by a lookup's column doesn't expand the lookup.
  const order = [{ column: "Account", orderType: "DESC" }, "Account.PrimaryContact.Name", "Account.PrimaryContact"];
  expect(read({ columns: ["Id"], orderByColumns: order })).toBe(
    "ContactCollection?$select=Id&$orderby=Account/Name desc,Account/PrimaryContact/Name asc,Account/PrimaryContact/Name asc",
  );
});

// Unexpanded, a lookup is read by its key column, AccountId, yet a column below it still expands
// it. Where only a column below is named, as in the third case, the first lookup's own Id and Name
// are read as well. Binary columns drop out: Photo leaves nothing, and Owner.Photo leaves the
// lookup Owner.
test.each<[columns: string[], options: string, expandLookupColumns?: boolean]>([
  [["Account"], "$select=AccountId", false],
  [["Account", "Account.Code"], "$expand=Account&$select=AccountId,Account/Code", false],
  [
    ["Account.PrimaryContact.Name"],
    "$expand=Account,Account/PrimaryContact&$select=Account/Id,Account/Name,Account/PrimaryContact/Name",
  ],
  [["Name", "Photo", "Owner.Photo"], "$expand=Owner&$select=Name,Owner/Id,Owner/Name"],
])("columns %j are read by %s", (columns, options, expandLookupColumns = true) => {
  expect(read({ columns, expandLookupColumns })).toBe(`ContactCollection?${options}`);
});

const group = (logicalOperation: string, ...subfilters: FilterConfig[]) => ({ type: 1, logicalOperation, subfilters });
/**
 * Spread into a filter, this turns it into a condition on a contact's activities: columns inside
 * `any` then start with x/. With no condition of its own it asks whether there is an activity at
 * all.
 */
const details = { operation: 1, modelName: "Activity", assocProperty: "Contact" };
const ofAccount = (funcType: string, ...funcArgs: string[]) => ({ property: "Account", funcType, funcArgs });

// Quotes in values are doubled, and characters such as & are escaped, since a bare & would begin
// the next option. A filter without a value is just its column, while null is compared. Lists
// become comparisons joined by `or` for "in" and by `and` for "notIn". An empty list or group
// writes nothing and leaves no stray operator in the group around it, so a group of only such
// parts gives an empty text.
test.each<[text: string, filter: FilterConfig]>([
  ["Name eq 'O''Brien%20%26%20Co'", { property: "Name", value: "O'Brien & Co" }],
  ["Name ne null", { property: "Name", value: null, compareType: "ne" }],
  ["Name", { property: "Name" }],
  ["Age lt 5", { property: "Age", value: 5, compareType: "lt" }],
  ["not(Active eq false)", { property: "Active", value: false, isNot: true }],
  [`Account/Id eq (guid'${id}')`, { property: "Account", value: id }],
  ["Account/PrimaryContact/Id eq null", { property: "Account.PrimaryContact", value: null }],
  [
    "not((startswith(Name,'ab') or startswith(Name,'Ab')))",
    { property: "Name", funcType: "startswith", funcArgs: ["ab"], isNot: true },
  ],
  ["endswith(Account/Name,'%25')", { property: "Account.Name", funcType: "endswith", value: "%" }],
  ["substringof('a',Name)", { property: "Name", funcType: "like", value: "a" }],
  ["year(Met) ge 2020", { property: "Met", funcType: "year", value: 2020, compareType: "ge" }],
  [`(Account/Id eq (guid'${id}') or Account/Id eq (guid'${other}'))`, ofAccount("in", id, other)],
  [`(Account/Id ne (guid'${id}') and Account/Id ne (guid'${other}'))`, ofAccount("notIn", id, other)],
  ["", group("or", group("and"), ofAccount("in"))],
  ["not(Age eq 1 and Age eq 2)", { ...group("and", ofAccount("in"), age(1), age(2)), isNot: true }],
  [
    "not(ActivityCollectionByContact/any(x: substringof('a',x/Title)))",
    { ...details, property: "Title", funcType: "substringof", value: "a", isNot: true },
  ],
  [
    `ActivityCollectionByContact/any(x: (x/Contact/Id eq (guid'${id}') and x/Amount gt 1.5))`,
    {
      ...details,
      ...group("and", { property: "Contact", value: id }, { property: "Amount", value: 1.5, compareType: "gt" }),
    },
  ],
  ["ActivityCollectionByContact/any(x: x/Id ne null)", details],
])("%s", (text, config) => {
  expect(writeFilter(Filter.create(config), Contact)).toBe(text);
});

/**
 * Has to be a function declaration: the table above calls it while the module loads, when a
 * `const` down here would not be initialised yet.
 */
function age(value: number): FilterConfig {
  return { property: "Age", value };
}

// Operators, function names and column names stand in the text without quotes, so nothing could
// escape them and an unknown one must throw. The last case is the valid `details` filter with a
// `masterColumnName` added.
test("what is no word of the language doesn't get into an address", () => {
  for (const config of [
    { property: "Name", value: "a", compareType: "eq 'a' or 1 eq" },
    { property: "Name", value: "a", funcType: "x(1) or year" },
    { property: "Name or 1", value: "a" },
    group("or 1 eq 1 or", { property: "Name", value: "a" }),
    { ...details, masterColumnName: "Owner" },
  ] as FilterConfig[]) {
    // Creating the filter is inside the function too, so an error from either step passes. The
    // JSON tells which case failed.
    expect(() => writeFilter(Filter.create(config), Contact), JSON.stringify(config)).toThrow();
  }
});

test("a day is the same day wherever the device is, and a moment the same moment", () => {
  const texts: string[] = [];
  for (const zone of ["Asia/Dubai", "America/New_York"]) {
    // Dates follow the new zone from here on, and each zone gets a clock of its own, restored
    // before the next.
    process.env.TZ = zone;
    const clock = new TestClock();
    const restore = clock.install();
    for (const isUtc of [true, false]) {
      vi.spyOn(applicationUtils, "useUTC").mockReturnValue(isUtc);
      const compare = (property: string, value: Date) => writeFilter(Filter.create({ property, value }), Contact);
      texts.push(
        compare("Birth", new Date(2013, 6, 1)),
        compare("Met", new Date(2013, 6, 1, 10)),
        compare("Wakes", new Date(1899, 11, 31, 6, 30)),
      );
    }
    restore();
  }
  // Three texts for each zone and setting of `useUTC`, in the order of the loops. 10:00 in Dubai
  // is 06:00 in UTC, or 10:00 with +04:00. The birthday stays 1 July throughout. A time of day
  // takes the clock's date and that day's offset: New York has -05:00 for it in January, but
  // -04:00 for the moment in July.
  expect(texts.map((text) => decodeURIComponent(text.split("datetime")[1]!))).toEqual([
    ...["'2013-07-01T00:00:00'", "'2013-07-01T06:00:00'", "'2026-01-15T02:30:00'"],
    ...["'2013-07-01T00:00:00+00:00'", "'2013-07-01T10:00:00+04:00'", "'2026-01-15T06:30:00+04:00'"],
    ...["'2013-07-01T00:00:00'", "'2013-07-01T14:00:00'", "'2026-01-15T11:30:00'"],
    ...["'2013-07-01T00:00:00+00:00'", "'2013-07-01T10:00:00-04:00'", "'2026-01-15T06:30:00-05:00'"],
  ]);
  // Only a condition brings the slash and question mark after $count.
  expect(countAddress("Contact", filter)).toBe("ContactCollection/$count/?$filter=substringof('smi',Name)");
  expect(countAddress("Contact")).toBe("ContactCollection/$count");
});
