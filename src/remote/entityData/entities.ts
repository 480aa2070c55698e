import { isMomentType } from "#core/dates/formats";
import { readODataDate } from "#core/dates/travel";
import { ServerNotReachableException } from "#core/failures/exceptions";
import { GUID_EMPTY } from "#core/values/guid";
import type { ColumnType } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { classOf, columnOf } from "#database/sql/models";
import { sessionClock } from "../signIn/sessionClock";
import { columnsOfLookup, type Step, stepsOf } from "./paths";
import { urlBuilder } from "./urlBuilder";

/** A record as the server answers it; its expanded lookups are entities too. */
export type Entity = Readonly<Record<string, unknown>>;

/** So many minutes is the server's clock for the user from UTC; null where the application works in UTC. */
type Clock = number | null;

/** What a column holds, of an entity and, where that doesn't tell it, of the identifier of its record. */
type Read = (entity: Entity, id: unknown) => unknown;

const isEntity = (value: unknown): value is Entity => typeof value === "object" && value !== null;
const none: Entity = {};
const isMissing = (id: unknown) => !id || id === GUID_EMPTY;

/** Turns entities into records with the columns of a query. What is the same for all of them is found out once. */
export function entityReader({ modelName, columns }: QueryConfig): (entity: Entity) => BaseModel {
  const model = classOf(modelName);
  const clock = applicationUtils.useUTC() ? null : sessionClock.getOffset();
  const key = model.PrimaryColumnName ?? "Id";
  const own = columns.filter((path) => !modelUtils.isLookupSubColumn(path));
  const reads = own.map((name) => [name, columnReader(model, name, clock)] as const);
  // A copy has room for all columns at once.
  const unread: Readonly<Record<string, unknown>> = Object.fromEntries(own.map((name) => [name, undefined]));
  // They complete the records of the lookups, which come first.
  const paths = columns
    .filter((path) => modelUtils.isLookupSubColumn(path))
    .map((path) => [modelUtils.getLookupPathColumns(path)[0] as string, pathReader(model, path, clock)] as const);
  const isIdentified = columns.includes(key);
  return (entity) => {
    // None is made for what is no record: it would get an identifier of its own, and be kept.
    if (!isEntity(entity) || (isIdentified && !entity[key])) throw ServerNotReachableException.create();
    const values = { ...unread };
    for (const [name, read] of reads) values[name] = read(entity, entity[key]);
    const record = model.create(values) as BaseModel;
    // A lookup that was asked for and is empty stays so.
    for (const [lookup, read] of paths) if (values[lookup] !== null) read(entity, record);
    record.commit();
    return record;
  };
}

function columnReader(model: BaseModelClass, name: string, clock: Clock): Read {
  const column = columnOf(model, name);
  if (modelUtils.isLookupColumn(column)) return lookupReader(name, column, clock);
  if (modelUtils.isBinaryColumnConfig(column)) {
    return (_entity, id) => (isMissing(id) ? null : urlBuilder.buildUrlForBinaryColumn(model.getName(), id, name));
  }
  const { columnType } = column;
  return isMomentType(columnType) ? (entity) => readMoment(entity[name], columnType, clock) : (entity) => entity[name];
}

function readMoment(value: unknown, type: ColumnType, clock: Clock): unknown {
  return value ? readODataDate(String(value), type, clock === null, clock ?? 0) : null;
}

/**
 * A lookup's record has what came of it: all that was selected, or its identifier alone. Records that refer to the same one
 * share it.
 */
function lookupReader(name: string, column: ColumnConfig, clock: Clock): Read {
  const { key } = columnsOfLookup(column);
  const target = column.modelName ? modelUtils.getClass(column.modelName) : undefined;
  const moments = target && momentsOf(target);
  const known = new Map<unknown, BaseModel>();
  return (entity) => {
    const nested = isEntity(entity[name]) ? entity[name] : none;
    const id = nested[key] ?? entity[name + key];
    if (isMissing(id)) return null;
    if (!target) return id;
    const same = known.get(id);
    if (same) return same;
    const values: Record<string, unknown> = { [key]: id };
    for (const member in nested) {
      const value = nested[member];
      if (isEntity(value)) continue;
      const type = moments?.get(member);
      values[member] = type === undefined ? value : readMoment(value, type, clock);
    }
    const record = target.create(values) as BaseModel;
    known.set(id, record);
    return record;
  };
}

/** The columns that hold dates or times, with their types. */
function momentsOf(model: BaseModelClass): ReadonlyMap<string, ColumnType> {
  const moments = new Map<string, ColumnType>();
  model.ColumnConfigs.eachKey((name, { columnType }) => {
    if (isMomentType(columnType)) moments.set(String(name), columnType);
  });
  return moments;
}

/** Follows a path such as "Account.Owner.Name", making the records on its way, and sets the column in the last of them. */
function pathReader(model: BaseModelClass, path: string, clock: Clock): (entity: Entity, record: BaseModel) => void {
  const steps = stepsOf(model, path);
  const { name: last } = steps.pop() as Step;
  const lookups = steps.map(({ name, column }) => {
    const target = classOf(column.modelName);
    return { name, target, ...columnsOfLookup(column) };
  });
  const read = columnReader(lookups.at(-1)?.target ?? model, last, clock);
  return (entity, record) => {
    for (const { name, target, key, display } of lookups) {
      const nested = isEntity(entity[name]) ? entity[name] : none;
      let next = record.get(name);
      if (!isRecord(next)) {
        const id = nested[key] ?? entity[name + key] ?? next ?? GUID_EMPTY;
        next = target.create({ [key]: id, ...(display && { [display]: nested[display] }) });
        record.set(name, next);
      }
      record = next as BaseModel;
      entity = nested;
    }
    record.set(last, read(entity, record.getPrimaryColumnValue()));
  };
}
