import { expect, test } from "vitest";
import type { Column, Model, Row } from "../../store/model";
import { company } from "..";

const now = new Date(2026, 4, 13, 10);
const rows = new Map(company.rows({ seed: 1, size: "small", now }));
const models = new Map(company.models.map((model) => [model.name, model]));
const ids = new Map([...rows].map(([model, all]) => [model, new Set(all.map(({ Id }) => Id))]));

const guid = /^[0-9a-f]{8}(-[0-9a-f]{4}){3}-[0-9a-f]{12}$/;
const forms: Partial<Record<Column["type"], RegExp>> = {
  guid,
  lookup: guid,
  decimal: /^-?\d+\.\d+$/,
  date: /^\d{4}-\d\d-\d\d$/,
  time: /^\d\d:\d\d:\d\d$/,
  datetime: /^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/,
};
const kinds: Partial<Record<Column["type"], string>> = { number: "number", bool: "boolean" };

function systemColumns({ useRecordDeactivation }: Model): Column[] {
  const stamps = ["Created", "Modified"].flatMap((stamp): Column[] => [
    { name: `${stamp}On`, type: "datetime" },
    { name: `${stamp}By`, type: "lookup", referenceSchemaName: "Contact" },
  ]);
  return [...stamps, ...(useRecordDeactivation ? [{ name: "RecordInactive", type: "bool" } as const] : [])];
}

/** What is wrong with a row, in words. */
function faultsOf(model: Model, columns: Map<string, Column>, row: Row): string[] {
  const { Id, CreatedOn, ModifiedOn, ...values } = row;
  const faults = [...columns.values()]
    .filter(({ name, isRequired }) => isRequired && (row[name] ?? "") === "")
    .map(({ name }) => name);
  if (!guid.test(Id)) faults.push("Id");
  if (CreatedOn && !(CreatedOn <= (ModifiedOn ?? "") && (ModifiedOn ?? "") <= now.toISOString())) faults.push("stamps");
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

test("rows are as their models say, but for the one whose account is gone", () => {
  const faults = [...rows].flatMap(([name, all]) => {
    const model = models.get(name) as Model;
    const columns = new Map([...model.columns, ...systemColumns(model)].map((column) => [column.name, column]));
    const unique = ["Id", ...model.columns.filter(({ isUnique }) => isUnique).map((column) => column.name)];
    const repeated = unique.filter((column) => {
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
  const later = new Date(2026, 4, 13, 18);
  expect(new Map(company.rows({ seed: 1, size: "small", now: later }))).toEqual(rows);
  expect(new Map(company.rows({ seed: 2, size: "small", now })).get("Contact")).not.toEqual(rows.get("Contact"));
});

test.each([
  ["Monday", 11],
  ["Sunday", 17],
])("Ann has something to do on a %s, and a full week", (_, day) => {
  const on = new Date(2026, 4, day, 12);
  const activities = new Map(company.rows({ seed: 1, size: "small", now: on })).get("Activity") as Row[];
  const ann = company.users[0]?.id;
  const contact = rows.get("SysAdminUnit")?.find(({ Id }) => Id === ann)?.["Contact"];
  const mine = activities.filter((row) => row["Owner"] === contact);
  const between = (from: number, to: number) =>
    mine.filter(({ StartDate }) => {
      const start = new Date(String(StartDate));
      return start >= new Date(2026, 4, from) && start < new Date(2026, 4, to);
    });
  expect(between(day, day + 1).length).toBeGreaterThan(0);
  expect(between(11, 18).length).toBeGreaterThan(25);
});
