/*
 * Runs the store against a small company in a temporary folder and checks what its reads, writes,
 * transactions and copies answer. Before each test a store is made anew from the same rows, so a
 * test may delete and change records freely. The store reads its time from a variable here, which
 * lets a test move the clock. Expected rows are written as the last three digits of their
 * identifiers, in the order in which the store answers them.
 */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { afterAll, beforeEach, expect, test } from "vitest";
import { ann, id, smallCompany } from "../tests/smallCompany";
import { is } from "./conditions";
import { Files } from "./files";
import type { Row } from "./model";
import { Models } from "./models";
import type { Asker, Condition, Operand, Query } from "./query";
import { Store } from "./store";

const folder = mkdtempSync(join(tmpdir(), "quovane-store-"));
/**
 * This asker is two hours ahead of UTC: the offset of -120 becomes a shift of '120 minutes' in the
 * SQL, so days and parts of moments below are local ones. The contact, id(2), is also what the
 * stamps fall back to.
 */
const asker: Asker = { contactId: id(2), userId: id(902), timeZoneOffset: -120 };
let now = 0;
let store: Store;

beforeEach(() => {
  // All tests use the same database file, so the last store has to let go of it before the next is
  // created there. Before the first test there is none yet.
  store?.close();
  now = Date.parse("2026-05-10T12:00:00.000Z");
  // The clock is handed over as a function, so a later change of `now` reaches the store that is
  // already open.
  const options = { file: join(folder, "server.db"), models: new Models(smallCompany.models), now: () => now };
  const company = smallCompany.rows({ seed: 1, size: "small", now: new Date(now) });
  store = Store.create({ ...options, files: new Files(join(folder, "files"), smallCompany.makeFile) }, company);
});
afterAll(() => {
  store.close();
  rmSync(folder, { recursive: true });
});

const path = (name: string): Operand => ({ path: name });
/**
 * Gives undefined where no such record is found, but null where the record is there and its column
 * is empty.
 */
const read = (model: string, record: string, column: string) =>
  store.select({ model, columns: { value: path(column) }, where: is("Id", record) }, asker)[0]?.value;
/** The last digits of the rows' identifiers. */
const find = (query: Omit<Query, "columns">) =>
  store.select({ ...query, columns: { Id: path("Id") } }, asker).map(({ Id }) => Number(String(Id).slice(-3)));

test("conditions select rows as they are meant, whatever a text contains", () => {
  const text = (value: string): Operand => ({ value, type: "string" });
  const name = path("Name");
  const start = path("StartDate");
  const calls: Condition = { left: path("Title"), compare: "startsWith", right: text("CALL") };
  const activities = { model: "Activity", column: "Contact" };
  // Each case has a label, the model, the condition and the rows expected, which come by `Id` as
  // no order is asked for. Week 18 for 2026-05-02, a Saturday: three days back is Wednesday, the
  // next Thursday is April 30, day 120 of the year, and (120 - 1) / 7 + 1 is 18 in whole numbers.
  // The 3000 alternatives are written as 50 groups of 60, since a flat row of them would nest too
  // deeply for the engine.
  const cases: [string, string, Condition, number[]][] = [
    ["letter case of any alphabet", "Contact", { left: name, compare: "contains", right: text("СМИР") }, [3]],
    ["no pattern in a text", "Contact", { left: name, compare: "startsWith", right: text("100%") }, [4]],
    ["a text's end", "Contact", { left: name, compare: "endsWith", right: text("smith") }, [2]],
    ["a longer text is no end", "Activity", { left: path("Title"), compare: "endsWith", right: text("a call") }, []],
    ["quotes are text", "Contact", is("Name", "ann o'neil", "string"), [1]],
    ["a column of a lookup", "Contact", is("Account.PrimaryContact.Name", "Ann O'Neil", "string"), [1]],
    ["a lookup that leads nowhere", "Contact", is("Account.Id", id(199)), [3]],
    ["its record is missing", "Contact", { isNull: path("Account.CreatedOn") }, [3, 4]],
    ["an empty lookup", "Contact", { isNull: path("Account.Id") }, [4]],
    ["empty values are never unequal", "Contact", { not: is("Age", 41, "number") }, [3]],
    [
      "decimals by their number",
      "Account",
      { left: path("Amount"), compare: ">", right: { value: "7.5", type: "decimal" } },
      [101],
    ],
    ["a moment's day", "Activity", { left: start, compare: "=", right: { value: "2026-05-02", type: "date" } }, [201]],
    [
      "a moment's part",
      "Activity",
      { left: { part: "day", of: start }, compare: "=", right: { value: 2, type: "number" } },
      [201],
    ],
    [
      "a week",
      "Activity",
      { left: { part: "week", of: start }, compare: "=", right: { value: 18, type: "number" } },
      [201],
    ],
    [
      "a date's year",
      "Contact",
      { left: { part: "year", of: path("BirthDate") }, compare: "<", right: { value: 1970, type: "number" } },
      [1],
    ],
    ["referring rows", "Contact", { exists: { ...activities, where: calls } }, [1, 2]],
    ["none that refer", "Contact", { not: { exists: activities } }, [3, 4]],
    [
      "their sum",
      "Contact",
      {
        left: { aggregate: "sum", of: "Minutes", over: activities },
        compare: "=",
        right: { value: 60, type: "number" },
      },
      [1],
    ],
    [
      "one of several",
      "Contact",
      {
        left: path("Owner"),
        in: [
          { value: ann, type: "guid" },
          { value: id(2).toUpperCase(), type: "guid" },
        ],
      },
      [2, 3],
    ],
    [
      "one of very many",
      "Contact",
      { any: Array.from({ length: 3000 }, (_, index) => is("Age", index, "number")) },
      [2, 3],
    ],
    ["any of none", "Contact", { any: [] }, []],
    ["all of none", "Contact", { all: [] }, [1, 2, 3, 4]],
  ];
  // Soft expectations let the remaining cases run after one fails, and the label tells which it
  // was.
  for (const [says, model, where, expected] of cases) expect.soft(find({ model, where }), says).toEqual(expected);
});

test("rows come in order, in pages and in groups", () => {
  const columns = {
    contact: path("Contact"),
    calls: { aggregate: "count", of: "Id" },
    longest: { aggregate: "max", of: "Minutes" },
  } as const;
  expect(find({ model: "Contact", order: [{ by: path("Name"), descending: true }] })).toEqual([3, 2, 1, 4]);
  // A lookup sorts by the name it shows. Contact 4 has no account and that of contact 3 leads
  // nowhere, so both have an empty name and come first, with `Id` deciding between them: 3, 4, 1.
  // Skipping one leaves 4 and 1. Sorted by the lookup's own value, 3 would not stand beside 4.
  expect(find({ model: "Contact", order: [{ by: path("Account") }], skip: 1, take: 2 })).toEqual([4, 1]);
  // `contact` is no aggregate and therefore makes the groups. The maximum of a group without any
  // minutes is null, not 0.
  expect(store.select({ model: "Activity", columns }, asker)).toEqual([
    { contact: ann, calls: 2, longest: 50 },
    { contact: id(2), calls: 1, longest: null },
  ]);
  expect(store.count({ model: "Contact", where: { isNull: path("Age") } }, asker)).toBe(2);
});

test("the rows of a page are those of its place, also after a change", () => {
  // Matches all four contacts, so that the pages below are cut from the rows 1 to 4.
  const where: Condition = { any: [is("Owner", id(2)), is("Owner", ann), { isNull: path("Owner") }] };
  // The other way to ask for a page: by the last row before it instead of a number to skip. The
  // identifier is given in upper case, which must make no difference to where the page begins.
  const behind: Condition = { left: path("Id"), compare: ">", right: { value: id(2).toUpperCase(), type: "guid" } };
  const turn = (name: string): Operand => ({ path: name });
  const read = () => [
    find({ model: "Contact", where, skip: 2, take: 2 }),
    find({ model: "Contact", where: { all: [where, behind] }, take: 1 }),
    find({ model: "Contact", where, order: [{ by: turn("Id"), descending: true }], skip: 1, take: 2 }),
    find({ model: "Contact", where, skip: 9, take: 2 }),
  ];
  expect(read()).toEqual([[3, 4], [3], [3, 2], []]);
  // The same pages are read on both sides of this delete, so rows found earlier must not outlive
  // it. Of 1, 2 and 4, skipping two now leaves only 4, and the descending page turns from 3, 2
  // into 2, 1.
  store.delete("Contact", is("Id", id(3)), asker);
  expect(read()).toEqual([[4], [4], [2, 1], []]);
  // A step back to referring rows repeats a contact for each activity. Contact 1 has two, so the
  // second row is still its own; a page counted in contacts would go on to contact 2 instead.
  const calls = { model: "Contact", columns: { title: path("[Activity:Contact].Title") } };
  expect(store.select({ ...calls, skip: 1, take: 1 }, asker)).toEqual([store.select(calls, asker)[1]]);
});

test("what breaks a rule is refused in words that clients know, and leaves nothing behind", () => {
  const contact = (values: object): Row => ({ Id: id(9), Name: "New", ...values });
  // Gives the unique index something to collide with: the insert below uses the same address in
  // other letter case.
  store.update("Contact", is("Id", ann), { Email: "ann@example.com" }, asker);
  const cases: [() => unknown, string | RegExp][] = [
    [() => store.insert("Contact", contact({ Id: ann.toUpperCase() }), asker), /^Violation of PRIMARY KEY constraint/],
    [
      () => store.insert("Contact", contact({ Email: "Ann@Example.com" }), asker),
      /duplicate key row .* with unique index/,
    ],
    [
      () => store.insert("Contact", contact({ Owner: id(77) }), asker),
      /INSERT .* FOREIGN KEY constraint .*"dbo\.Contact"/,
    ],
    [
      () => store.update("Contact", is("Id", ann), { Account: id(77) }, asker),
      /UPDATE .* FOREIGN KEY .*"dbo\.Account"/,
    ],
    [
      () => store.delete("Account", is("Id", id(102)), asker),
      /DELETE .* conflicted with the REFERENCE .*"dbo\.Contact"/,
    ],
    [() => store.insert("Contact", contact({ Name: "" }), asker), "Name is required"],
    [() => store.update("Contact", is("Id", ann), { Name: null }, asker), "Name is required"],
    [() => store.update("Contact", is("Id", ann), { Age: "old" }, asker), '"Age" takes no such value'],
    [() => store.select({ model: "Contact", columns: { a: path('Id" --') } }, asker), /has no column/],
  ];
  for (const [work, message] of cases) expect.soft(work).toThrow(message);
  const failing = () =>
    store.transaction(() => {
      store.insert("Contact", contact({}), asker);
      // The inner failure is caught here, so the outer transaction goes on. Its second insert
      // repeats id(9), which must also undo the renaming before it, while the outer insert stays:
      // the name reads "New" again.
      expect(() =>
        store.transaction(() => {
          store.update("Contact", is("Id", id(9)), { Name: "Newer" }, asker);
          store.insert("Contact", contact({}), asker);
        }),
      ).toThrow();
      expect(read("Contact", id(9), "Name")).toBe("New");
      throw new Error("given up");
    });
  expect(failing).toThrow("given up");
  // Four are left as at the start: neither the refused inserts nor the one in the abandoned outer
  // transaction kept a row.
  expect(store.count({ model: "Contact" }, asker)).toBe(4);
});

test("a delete takes the rows along that belong to the record, and no others", () => {
  // An update by the usual asker would stamp id(2) as the one who modified the row, a new
  // reference to the very contact that is to be deleted.
  const nobody = { ...asker, contactId: null };
  for (const [model, lookup] of [
    ["Activity", "Contact"],
    ["Contact", "Owner"],
    ["Account", "Owner"],
  ] as const) {
    store.update(model, is(lookup, id(2)), { [lookup]: null }, nobody);
  }
  // With the other lookups emptied, the user's record still refers to the contact and blocks the
  // delete until it is gone itself.
  expect(() => store.delete("Contact", is("Id", id(2)), nobody)).toThrow('"dbo.SysAdminUnit"');
  store.delete("SysAdminUnit", is("Contact", id(2)), nobody);
  // Answers 1 for the contact alone; the communications that went along are not counted.
  expect(store.delete("Contact", is("Id", id(2)), nobody)).toBe(1);
  expect(store.count({ model: "ContactCommunication" }, asker)).toBe(0);
});

test("stamps tell who wrote: whom the client names, else who asks", () => {
  // Reads the creator from a new record and the modifier from an existing one, so an insert and an
  // update are checked with the same values.
  const write = (number: number, values: Record<string, string>) => {
    store.insert("Contact", { Id: id(number), Name: "New", ...values }, asker);
    store.update("Contact", is("Id", ann), values, asker);
    return [read("Contact", id(number), "CreatedBy"), read("Contact", ann, "ModifiedBy")];
  };
  expect(write(8, {})).toEqual([id(2), id(2)]);
  expect(write(9, { CreatedBy: id(3), ModifiedBy: id(4) })).toEqual([id(3), id(4)]);
});

test("stamps never go back, neither with the clock nor with a copy of older records", () => {
  const change = () => store.update("Contact", is("Id", ann), { ModifiedOn: "2000-01-01T00:00:00.000Z" }, asker);
  // The copy is made while the contact's stamp is 12:00. The clock then goes to 13:00 and back to
  // 11:00.
  store.copyTo(join(folder, "copy"));
  now += 3600_000;
  change();
  const late = read("Contact", ann, "ModifiedOn");
  expect(late).toBe("2026-05-10T13:00:00.000Z");
  now -= 7200_000;
  change();
  // At 11:00 the stamp stays at the later 13:00, and the year 2000 given by the client is passed
  // over.
  expect(read("Contact", ann, "ModifiedOn")).toBe(late);
  store.restore(join(folder, "copy"));
  expect(read("Contact", ann, "ModifiedOn")).toBe("2026-05-10T12:00:00.000Z");
  // After the restore the stamp to stay at is the copy's 12:00, no longer 13:00, though the clock
  // still says 11:00.
  change();
  expect(read("Contact", ann, "ModifiedOn")).toBe("2026-05-10T12:00:00.000Z");
});

test("large values lie in files that a copy still has", () => {
  const content = () => store.readFile("SysImage", id(301), "Data")?.length;
  store.copyTo(join(folder, "copy"));
  store.update("SysImage", is("Id", id(301)), { Data: new Uint8Array(100_000) }, asker);
  // The content comes only through `readFile`; a select leaves the place of a large value empty.
  expect([content(), read("SysImage", id(301), "Data")]).toEqual([100_000, null]);
  store.restore(join(folder, "copy"));
  // The 8 bytes from before the update are back, so replacing a value must not take away the
  // content that a copy still needs.
  expect(content()).toBe(8);
});
