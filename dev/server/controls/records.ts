import { randomUUID } from "node:crypto";
import { is } from "../store/conditions";
import type { Value } from "../store/model";
import type { Asker, Records } from "../store/query";
import { Refusal } from "../store/refusal";

export type Values = Readonly<Record<string, Value>>;

/** Changes a record, makes it, or deletes it where there are no values. */
export function putRow(records: Records, asker: Asker, model: string, id: string, values: Values | null): void {
  if (!values) records.delete(model, is("Id", id), asker);
  else if (records.update(model, is("Id", id), values, asker) === 0)
    records.insert(model, { ...values, Id: id }, asker);
}

/** Makes one record of two: whatever referred to the old one refers to the new one, and clients can read what became of it. */
export function mergeRecords(records: Records, asker: Asker, model: string, oldId: string, newId: string): void {
  records.transaction(() => {
    for (const { model: from, column } of records.models.referring(model)) {
      if (!from.isVirtual) records.update(from.name, is(column.name, oldId), { [column.name]: newId }, asker);
    }
    records.delete(model, is("Id", oldId), asker);
    const history = { Id: randomUUID(), OldRecordId: oldId, NewRecordId: newId, SchemaTableName: model };
    records.insert("DuplicatesHistory", history, asker);
  });
}

/** Gives a setting its value for everybody, whoever had one of their own; null leaves it without one. */
export function putSetting(
  records: Records,
  asker: Asker,
  code: string,
  value: string | number | boolean | null,
): void {
  records.transaction(() => {
    const setting = findOrMake(records, asker, "SysSettings", code);
    records.delete("SysSettingsValue", is("SysSettings", setting), asker);
    if (value === null) return;
    const values = { Id: randomUUID(), SysSettings: setting, [valueColumn(value)]: value };
    records.insert("SysSettingsValue", values, asker);
  });
}

function valueColumn(value: string | number | boolean): string {
  if (typeof value === "boolean") return "BooleanValue";
  if (typeof value === "number") return "IntegerValue";
  return /^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/i.test(value) ? "GuidValue" : "TextValue";
}

/** A feature's state for the user or role of that name or identifier, or for everybody; null stands for none. */
export interface FeatureState {
  readonly code: string;
  readonly state: number | null;
  readonly unit?: string;
}

/** Gives a feature its state. One for everybody goes to each user, so that no role has another. */
export function putFeature(
  records: Records,
  asker: Asker,
  { code, state, unit }: FeatureState,
  users: readonly string[],
): void {
  records.transaction(() => {
    const Feature = findOrMake(records, asker, "Feature", code);
    const units = unit ? [findUnit(records, asker, unit)] : users;
    const replaced = [is("Feature", Feature), ...(unit ? units.map((each) => is("SysAdminUnit", each)) : [])];
    records.delete("AdminUnitFeatureState", { all: replaced }, asker);
    if (state === null) return;
    for (const SysAdminUnit of units) {
      const values = { Id: randomUUID(), Feature, SysAdminUnit, FeatureState: state };
      records.insert("AdminUnitFeatureState", values, asker);
    }
  });
}

function findUnit(records: Records, asker: Asker, unit: string): string {
  const columns = { Id: { path: "Id" } };
  const where = /^[\da-f-]{36}$/i.test(unit) ? is("Id", unit) : is("Name", unit, "string");
  const [found] = records.select({ model: "SysAdminUnit", columns, where }, asker);
  if (!found) throw new Refusal("notFound", `There is no user or role "${unit}"`);
  return String(found.Id);
}

function findOrMake(records: Records, asker: Asker, model: string, code: string): string {
  const [found] = records.select({ model, columns: { Id: { path: "Id" } }, where: is("Code", code, "string") }, asker);
  if (found) return String(found.Id);
  const id = randomUUID();
  records.insert(model, { Id: id, Code: code, Name: code }, asker);
  return id;
}
