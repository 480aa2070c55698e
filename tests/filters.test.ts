/*
 * Compares three ways of answering the same filter: looking at each row in memory, asking the
 * device and asking the server. Rows and filters are drawn by chance, and each filter is first
 * simplified to what the client can express. It is then judged row by row with fulfils, written as
 * a client configuration and loaded on each side in turn. The identifiers found must agree, in the
 * same order.
 */
import { expect, test } from "vitest";
import { Proxies } from "#core/vocabulary/enums";
import { Filter, type FilterConfig } from "#data/filters/filter";
import { dataUtils } from "#data/utilities/dataUtils";
import { Models } from "../dev/server/store/models";
import { chance, fulfils, makeFilter, type Filter as Wanted } from "../dev/server/tests/filters";
import { id, smallCompany } from "../dev/server/tests/smallCompany";
import { sides, startBothSides, workIn } from "./bothSides";

const choose = chance(11);
const count = (length: number) => Array.from({ length }, (_, index) => index);
/**
 * The values are listed twice beside a single null, so empty columns occur but stay rare: two
 * values make five entries, one of them null.
 */
const some = <T>(values: readonly T[]): T | null => choose([null, ...values, ...values]);

/** Texts differ between device and server in letter case and signs that stand for others: here are none of these. */
const names = ["ann o'neil", "ann", "ben", "a & b", "<b>", "x+y", "z/1?"];
/**
 * The three kinds of records use separate ranges of numbers: accounts from 100, contacts from 200
 * and activities from 500.
 */
const accounts = count(8).map((index) => id(100 + index));
const contacts = count(60).map((index) => id(200 + index));
const rows = {
  Account: accounts.map((Id) => ({
    Id,
    Name: choose(names),
    Amount: some(["12.50", "7", "-3", "100.00", "0.10"]),
    PrimaryContact: some(contacts.slice(0, 9)),
  })),
  Contact: contacts.map((Id) => ({
    Id,
    Name: `${choose(names)} ${choose(names)}`,
    Account: some(accounts),
    Owner: some(contacts.slice(0, 5)),
    BirthDate: some(["1968-05-01", "2001-12-31", "2001-01-01"]),
    WakesAt: some(["06:30:00", "23:30:00"]),
    Age: some([0, 7, 35, 41]),
    IsActive: choose([true, false]),
    RecordInactive: false,
  })),
  Activity: count(120).map((index) => ({
    Id: id(500 + index),
    Title: choose(names),
    Contact: some(contacts),
    StartDate: some(
      [1, 5, 9].flatMap((month) => ["03", "04", "12"].map((hour) => `2026-0${month}-01T${hour}:30:00.000Z`)),
    ),
    Minutes: some([10, 50]),
  })),
};
/**
 * The zone must fit the one the client is started with below, America/Bogota, five hours behind
 * UTC. There 2026-01-01T03:30Z is still 22:30 on December 31, 2025, so a side that takes parts of
 * dates in UTC finds other rows.
 */
const scene = {
  models: new Models(smallCompany.models),
  rows,
  zone: -5,
  paths: {
    Contact: [
      ...["Id", "Name", "BirthDate", "WakesAt", "Age", "IsActive", "Account.Id", "Owner.Id"],
      ...["Account.Name", "Account.Amount", "Owner.Name", "Account.PrimaryContact.Name"],
    ],
    Activity: ["Title", "StartDate", "Minutes", "Contact.Id", "Contact.Account.Name"],
  },
  referring: { Contact: [["Activity", "Contact"] as const, ["Contact", "Owner"] as const] },
};

/** What the client has no words for becomes something simpler: of others' records it asks one thing, and parts of dates it compares for being equal. */
function simplify(filter: Wanted): Wanted {
  // A filter for empty columns matches no case here and comes back as it is. Groups and negations
  // keep their shape, and only their contents are simplified.
  switch (filter.kind) {
    case "group":
      return { ...filter, items: filter.items.map(simplify) };
    case "not":
      return { ...filter, of: simplify(filter.of) };
    case "some":
      return { ...filter, where: leafOf(simplify(filter.where)) };
    case "text":
      return { ...filter, text: filter.text.toLowerCase() };
    case "compare": {
      const { part, sign, type, value } = filter;
      // Only strings are put in lower case, like the names in the rows. Numbers, booleans and
      // dates keep their value and type.
      return { ...filter, sign: part ? "eq" : sign, value: type === "string" ? String(value).toLowerCase() : value };
    }
  }
  return filter;
}

function leafOf(filter: Wanted): Wanted {
  // Goes down the first item of each group and drops negations on the way: a group of "not A" and
  // B becomes A. A group must therefore have at least one item.
  if (filter.kind === "group") return leafOf(filter.items[0] as Wanted);
  return filter.kind === "not" ? leafOf(filter.of) : filter;
}

function write(filter: Wanted): FilterConfig {
  switch (filter.kind) {
    case "group":
      return { type: 1, logicalOperation: filter.isAny ? "or" : "and", subfilters: filter.items.map(write) };
    case "not": {
      const inner = write(filter.of);
      // A configuration has room for one isNot. A second negation is put on a group around the
      // first, so "not not A" keeps both and isn't flattened by the spread.
      return inner.isNot ? { type: 1, subfilters: [inner], isNot: true } : { ...inner, isNot: true };
    }
    case "some":
      // These keys are laid over the written inner filter. Its property remains a path within the
      // other model, while assocProperty names the column that leads back.
      return { ...write(filter.where), operation: 1, modelName: filter.model, assocProperty: filter.column };
  }
  const property = filter.path.join(".");
  if (filter.kind === "empty") return { property, value: null };
  if (filter.kind === "text") return { property, funcType: filter.does, value: filter.text };
  const { part, sign, type, value } = filter;
  if (part) return { property, funcType: part, value };
  // Functions, so that only the date that is needed gets built. The added time without a zone
  // makes JavaScript read a date as local midnight; the bare date would be midnight in UTC.
  const dates: Record<string, () => Date> = {
    date: () => new Date(`${value}T00:00:00`),
    time: () => new Date(`2020-01-01T${value}`),
    datetime: () => new Date(String(value)),
  };
  // Types without an entry in dates keep their value, but a decimal becomes a number: "12.50" is
  // sent as 12.5.
  return { property, compareType: sign, value: dates[type]?.() ?? (type === "decimal" ? Number(value) : value) };
}

/** The data service knows no "not" before a group: each part is turned round instead. */
function writeTurned(filter: Wanted, isNot = false): FilterConfig {
  // Nothing is written for the negation itself. It flips the flag handed down, so two in a row
  // cancel out.
  if (filter.kind === "not") return writeTurned(filter.of, !isNot);
  if (filter.kind === "group") {
    const subfilters = filter.items.map((item) => writeTurned(item, isNot));
    // Turning a group round also swaps its operation. For "not (A or B)" both isAny and isNot are
    // true, which gives "and" over the turned parts: not A and not B.
    return { type: 1, logicalOperation: filter.isAny === isNot ? "and" : "or", subfilters };
  }
  // Here the condition inside must not be turned: "no activity has this title" is something else
  // than "some activity has another title". The negation goes on a group around it.
  if (filter.kind === "some" && isNot) return { type: 1, subfilters: [write(filter)], isNot };
  return { ...write(filter), isNot };
}

test("a filter finds the same records on the device and at the server as by looking at each row", async () => {
  // Only the SysAdminUnit rows of the small company are kept. Those of the other models are
  // replaced by the rows drawn above.
  const system = Array.from(smallCompany.rows({ seed: 1, size: "small", now: new Date() })).filter(
    ([model]) => model === "SysAdminUnit",
  );
  const company = { ...smallCompany, rows: () => [...system, ...Object.entries(rows)] };
  const client = await startBothSides(company, "America/Bogota");
  let telling = 0;
  for (const _ of count(200)) {
    const model = choose(["Contact", "Contact", "Activity"] as const);
    const filter = simplify(makeFilter(scene, choose, model));
    // Keeps the order of the rows, whose identifiers are made from rising numbers. The comparison
    // below counts on this, as the loaded records are sorted by Id.
    const found = rows[model].filter((row) => fulfils(scene, model, row, filter)).map(({ Id }) => Id);
    // A filter that finds no row or every row would hardly show a mistake, so only those in
    // between are counted.
    if (found.length > 0 && found.length < rows[model].length) telling++;
    for (const [side, mode] of sides) {
      // Must come before the load, which names no side itself.
      workIn(mode);
      const written = mode === Proxies.DataService ? writeTurned(filter) : write(filter);
      const filters = Filter.create(written);
      const records = await dataUtils.load({ modelName: model, columns: ["Id"], filters, orderByColumns: ["Id"] });
      expect(
        records.map((record) => record.get("Id")),
        `${side}: ${JSON.stringify(written)}`,
      ).toEqual(found);
    }
  }
  // More than half of the 200 filters have to tell rows apart. Otherwise the test could pass while
  // comparing mostly empty or full lists.
  expect(telling).toBeGreaterThan(100);
  await client.close();
});
