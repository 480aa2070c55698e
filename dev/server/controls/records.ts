import { randomUUID } from "node:crypto";
import { is } from "../store/conditions";
import type { Value } from "../store/model";
import type { Asker, Condition, Records } from "../store/query";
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

/** Gives a setting its value for everybody; null leaves it without one. */
export function putSetting(
  records: Records,
  asker: Asker,
  code: string,
  value: string | number | boolean | null,
): void {
  records.transaction(() => {
    const setting = findOrMake(records, asker, "SysSettings", code);
    const forAll: Condition = { all: [is("SysSettings", setting), { isNull: { path: "SysAdminUnit" } }] };
    records.delete("SysSettingsValue", forAll, asker);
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

/** Gives a feature its state for these users or roles; null leaves it without one. */
export function putFeature(
  records: Records,
  asker: Asker,
  code: string,
  state: number | null,
  units: readonly string[],
): void {
  records.transaction(() => {
    const feature = findOrMake(records, asker, "Feature", code);
    for (const unit of units) {
      records.delete("AdminUnitFeatureState", { all: [is("Feature", feature), is("SysAdminUnit", unit)] }, asker);
      if (state === null) continue;
      const values = { Id: randomUUID(), Feature: feature, SysAdminUnit: unit, FeatureState: state };
      records.insert("AdminUnitFeatureState", values, asker);
    }
  });
}

/** The user or role of that name or identifier. */
export function findUnit(records: Records, asker: Asker, unit: string): string {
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
