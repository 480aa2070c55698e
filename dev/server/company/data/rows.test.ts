/*
 * Checks the generated company as a whole: that rows fit their models, that the same input gives
 * the same data, and that the data looks plausible and fills the calendar. The rows for one fixed
 * moment are built once at the top and shared by the tests, so no test may change them. `faultsOf`
 * returns faults as text instead of failing at once, and one comparison then shows them all.
 */
import { expect, test } from "vitest";
import type { Column, Model, Row } from "../../store/model";
import { company } from "..";
import { dealStage } from "../ids";

/**
 * Months count from 0, so this is 13 May 2026 at ten o'clock local time.
 */
const now = new Date(2026, 4, 13, 10);
const rows = new Map(company.rows({ seed: 1, size: "small", now }));
const models = new Map(company.models.map((model) => [model.name, model]));
/**
 * The ids by model, against which lookups are checked. All rows have to be there first, since a
 * lookup may lead to any model.
 */
const ids = new Map([...rows].map(([model, all]) => [model, new Set(all.map(({ Id }) => Id))]));

/**
 * Takes lower-case digits only.
 */
const guid = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
/**
 * A type without an entry here, such as plain text, may have any content.
 */
const forms: Partial<Record<Column["type"], RegExp>> = {
  guid,
  lookup: guid,
  decimal: /^-?\d+\.\d+$/,
  date: /^\d{4}-\d\d-\d\d$/,
  time: /^\d\d:\d\d:\d\d$/,
  datetime: /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/,
};
/**
 * Values of all other types must be strings, decimals included: "306.00" passes, the number 306
 * does not.
 */
const kinds: Partial<Record<Column["type"], string>> = { number: "number", bool: "boolean" };

/**
 * Columns that rows may carry although their model does not list them; without these, `faultsOf`
 * would report them as no column.
 */
function systemColumns({ useRecordDeactivation }: Model): Column[] {
  const stamps = ["Created", "Modified"].flatMap((stamp): Column[] => [
    { name: `${stamp}On`, type: "datetime" },
    { name: `${stamp}By`, type: "lookup", referenceSchemaName: "Contact" },
  ]);
  return [...stamps, ...(useRecordDeactivation ? [{ name: "RecordInactive", type: "bool" } as const] : [])];
}

/** What is wrong with a row, in words. */
function faultsOf(model: Model, columns: Map<string, Column>, row: Row): string[] {
  // These three have checks of their own below; `CreatedBy` and `ModifiedBy` stay among the values
  // and are checked as lookups.
  const { Id, CreatedOn, ModifiedOn, ...values } = row;
  // Null, undefined and an empty string count as missing, but 0 and false do not.
  const faults = [...columns.values()]
    .filter(({ name, isRequired }) => isRequired && (row[name] ?? "") === "")
    .map(({ name }) => name);
  if (!guid.test(Id)) faults.push("Id");
  // ISO times in UTC sort as text in the order of time. A row that has `CreatedOn` but no
  // `ModifiedOn` is a fault, as the empty string sorts before any date; a row without `CreatedOn`
  // is passed over.
  if (CreatedOn && !(CreatedOn <= (ModifiedOn ?? "") && (ModifiedOn ?? "") <= now.toISOString())) faults.push("stamps");
  // The first branch that applies ends the check, so a value adds one fault at most. Type comes
  // before form, and form before the target of a lookup.
  for (const [name, value] of Object.entries(values)) {
    const column = columns.get(name);
    if (!column) faults.push(`${name} is no column`);
    else if (value === null || value === undefined || value instanceof Uint8Array) continue;
    else if (typeof value !== (kinds[column.type] ?? "string")) faults.push(name);
    else if (!(forms[column.type]?.test(String(value)) ?? true)) faults.push(`${name} ${value}`);
    else if (column.referenceSchemaName && !ids.get(column.referenceSchemaName)?.has(String(value))) {
      faults.push(`${name} leads nowhere`);
    }
  }
  return faults.map((fault) => `${model.name} "${row["Name"] ?? Id}": ${fault}`);
}

// One broken lookup is expected, so the test fails both when another fault appears and when this
// one disappears.
test("rows are as their models say, but for the one whose account is gone", () => {
  const faults = [...rows].flatMap(([name, all]) => {
    const model = models.get(name) as Model;
    const columns = new Map([...model.columns, ...systemColumns(model)].map((column) => [column.name, column]));
    const unique = ["Id", ...model.columns.filter(({ isUnique }) => isUnique).map((column) => column.name)];
    const repeated = unique.filter((column) => {
      // Empty values are left out, so several rows may lack a value in a unique column.
      const values = all.map((row) => row[column]).filter(Boolean);
      return new Set(values).size < values.length;
    });
    return [
      ...repeated.map((column) => `${name} has the same ${column} twice`),
      ...all.flatMap((row) => faultsOf(model, columns, row)),
    ];
  });
  expect(faults).toEqual(['Contact "Harvey Lowell": Account leads nowhere']);
});

test("the company is as large as it says, and the same every time", () => {
  const sizes = Object.fromEntries([...rows].map(([model, all]) => [model, all.length]));
  expect(sizes["Account"]).toBeGreaterThan(240);
  expect(sizes["Contact"]).toBeGreaterThan(1400);
  expect(sizes["Activity"]).toBeGreaterThan(3800);
  const large = new Map(company.rows({ seed: 1, size: "large", now }));
  expect([sizes["Product"], large.get("Product")?.length]).toEqual([1250, 25_000]);
  // Eight hours later on the same day the rows must be equal, so they may depend on the date but
  // not on the hour.
  const later = new Date(2026, 4, 13, 18);
  expect(new Map(company.rows({ seed: 1, size: "small", now: later }))).toEqual(rows);
  expect(new Map(company.rows({ seed: 2, size: "small", now })).get("Contact")).not.toEqual(rows.get("Contact"));
});

/** Values of a column that stand in several rows. */
function repeated(model: string, read: (row: Row) => unknown): unknown[] {
  const values = (rows.get(model) ?? []).map(read).filter(Boolean);
  // Keeps each occurrence after the first: a, b, a, a gives a, a. The length thus counts surplus
  // rows, not different values.
  return values.filter((value, index) => values.indexOf(value) < index);
}

test("nothing about the company looks made up", () => {
  const of = (model: string) => rows.get(model) as readonly Row[];
  const find = (model: string, id: unknown) => of(model).find(({ Id }) => Id === id);
  // Reads the number behind the last slash of logo data; other images give undefined, which
  // `repeated` leaves out.
  const design = ({ Data }: Row) => /^logo.*\/(\d+)$/.exec(String(Data))?.[1];
  const account = (id: unknown) => find("Account", id);
  const sisters = of("Account").filter(({ Parent }) => Parent);
  // Finds further numbers that only repeat what already stands on the contact itself.
  const numbers = of("ContactCommunication").filter((option) => {
    const contact = find("Contact", option["Contact"]);
    return ["MobilePhone", "Phone", "Email"].some((column) => contact?.[column] === option["Number"]);
  });
  expect([repeated("Account", ({ Name }) => Name), repeated("SysImage", design), numbers]).toEqual([[], [], []]);
  // A few deals of one owner may share a name, but fewer than twenty.
  expect(repeated("Deal", ({ Name, Owner }) => `${Name} ${Owner}`).length).toBeLessThan(20);
  expect(sisters.length).toBeGreaterThan(20);
  expect(sisters.filter(({ Industry, Parent }) => account(Parent)?.["Industry"] !== Industry)).toEqual([]);
  // Rows have an amount, a price or neither; what is missing comes out as undefined and is skipped
  // below.
  const sums = [...of("Deal"), ...of("DealProduct"), ...of("Product")].flatMap(({ Amount, Price }) => [Amount, Price]);
  expect(sums.filter((sum) => sum && !/\.00$/.test(String(sum)))).toEqual([]);
});

test("whoever looks around finds something on every day, in every month and at the head of the list", () => {
  const of = (model: string) => rows.get(model) as readonly Row[];
  // `Owner` holds the id of a contact, not of a user, so the first user is looked up to get to the
  // contact.
  const ann = of("SysAdminUnit").find(({ Id }) => Id === company.users[0]?.id)?.["Contact"];
  const own = (model: string) => of(model).filter(({ Owner }) => Owner === ann);
  // Cut to local days, in the same form as `dates`, so that the two can be compared as text.
  const days = new Set(own("Activity").map(({ StartDate }) => new Date(String(StartDate)).toDateString()));
  // Runs from 230 days before the 13th to 49 days after it, 25 September 2025 to 1 July 2026;
  // `Date` carries day numbers below 1 over into earlier months.
  const dates = Array.from({ length: 280 }, (_, index) => new Date(2026, 4, 13 - 230 + index).toDateString());
  expect(dates.filter((date) => !days.has(date))).toEqual([]);
  const won = own("Deal").filter(({ Stage }) => Stage === dealStage.won);
  // The first seven characters are year and month, so won deals must close in at least 24
  // different months.
  expect(new Set(won.map(({ CloseDate }) => String(CloseDate).slice(0, 7))).size).toBeGreaterThanOrEqual(24);
  const first = own("Contact")
    .sort((one, other) => (String(one["Name"]) < String(other["Name"]) ? -1 : 1))
    .slice(0, 10);
  const lacking = first.flatMap(({ Id, Name }) =>
    ["Activity", "Deal", "ContactFile"].flatMap((model) =>
      of(model).some(({ Contact }) => Contact === Id) ? [] : `${Name} has no ${model}`,
    ),
  );
  // The length is compared too, because with no contacts at all nothing would be lacking either.
  expect([first.length, lacking]).toEqual([10, []]);
});

// The two days are the ends of one week, where a calendar built around today is most likely to
// have gaps.
test.each([
  ["Monday", 11],
  ["Sunday", 17],
])("Ann has something to do on a %s, and a full week", (_, day) => {
  const on = new Date(2026, 4, day, 12);
  const activities = new Map(company.rows({ seed: 1, size: "small", now: on })).get("Activity") as Row[];
  const ann = company.users[0]?.id;
  // Taken from the rows of the 13th although the activities are made for another day, so the ids
  // of users and contacts must not depend on the date.
  const contact = rows.get("SysAdminUnit")?.find(({ Id }) => Id === ann)?.["Contact"];
  const mine = activities.filter((row) => row["Owner"] === contact);
  // The end is left out: 11 to 18 covers Monday to Sunday, up to midnight before the next Monday.
  const between = (from: number, to: number) =>
    mine.filter(({ StartDate }) => {
      const start = new Date(String(StartDate));
      return start >= new Date(2026, 4, from) && start < new Date(2026, 4, to);
    });
  expect(between(day, day + 1).length).toBeGreaterThan(0);
  expect(between(11, 18).length).toBeGreaterThan(25);
});
