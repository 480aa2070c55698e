import type { Column, Value } from "../../store/model";
import type { Models } from "../../store/models";
import type { Operand } from "../../store/query";
import { emptyId, isLarge } from "../../store/values";
import { type Reader, readValue, unreadable, writeValue } from "./values";

type Row = Readonly<Record<string, Value>>;
type Entity = Record<string, unknown>;

/** Writes a part of a row into the entity that is made of it. */
type Write = (row: Row, entity: Entity) => void;

/** Which columns are read for an entity, and how it is made of them. */
export interface Shape {
  readonly columns: Record<string, Operand>;
  readonly write: (row: Row) => Entity;
}

/** The address by which entities refer to a record. */
export const uriOf = (model: string, id: Value) => `${model}Collection(guid'${id ?? emptyId}')`;

const list = (text: string | undefined) => (text ? text.split(",").map((name) => name.trim()) : []);

/** The shape of entities with the members of `$select`, or with all plain ones; expanded lookups are entities within. */
export function shapeOf(models: Models, model: string, reader: Reader, options: ReadonlyMap<string, string>): Shape {
  const columns: Record<string, Operand> = { Id: { path: "Id" } };
  const selected = list(options.get("$select")).map((path) => path.split("/"));
  const expanded = new Set(list(options.get("$expand")));
  for (const path of expanded) path.split("/").reduce((from, name) => models.target(from, name), model);

  function plain(path: readonly string[], name: string, { type }: Column): Write {
    const key = [...path, name].join(".");
    const member = type === "lookup" ? `${name}Id` : name;
    columns[key] = { path: key };
    return (row, entity) => {
      entity[member] = writeValue(row[key] ?? null, type, reader);
    };
  }

  /** The members below a path: those that are selected, each in its place, or all where nothing below it is. */
  function members(model: string, path: readonly string[], wanted: readonly (readonly string[])[]): Write[] {
    const writes = new Map<string, Write>();
    const chosen = new Map<string, (readonly string[])[]>();
    for (const [name = "", ...rest] of wanted)
      chosen.set(name, [...(chosen.get(name) ?? []), ...(rest.length ? [rest] : [])]);
    if (chosen.size === 0) {
      for (const column of models.get(model).columns) {
        if (!isLarge(column)) writes.set(column.name, plain(path, column.name, column));
        if (expanded.has([...path, column.name].join("/"))) chosen.set(column.name, []);
      }
    }
    for (const [name, below] of chosen) {
      const key = !hasColumn(models, model, name) && name.endsWith("Id") ? name.slice(0, -2) : name;
      const column = models.column(model, key);
      if (key !== name) writes.set(name, plain(path, key, column));
      else if (column.type === "lookup") writes.set(`${name}/`, nested(model, path, column, below));
      else if (!isLarge(column)) writes.set(name, plain(path, name, column));
    }
    return [...writes.values()];
  }

  function nested(
    from: string,
    path: readonly string[],
    { name }: Column,
    wanted: readonly (readonly string[])[],
  ): Write {
    const way = [...path, name];
    if (!expanded.has(way.join("/"))) throw unreadable(`"${way.join("/")}" is selected and not expanded`);
    const target = models.target(from, name);
    const key = way.join(".");
    columns[key] = { path: key };
    const writes = members(target, way, wanted);
    return (row, entity) => {
      const id = row[key] ?? emptyId;
      const inner: Entity = { __metadata: { uri: uriOf(target, id) } };
      for (const write of writes) write(row, inner);
      inner.Id = id;
      entity[name] = inner;
    };
  }

  const writes = members(model, [], selected);
  return {
    columns,
    write(row) {
      const entity: Entity = { __metadata: { uri: uriOf(model, row.Id ?? null), type: model } };
      for (const write of writes) write(row, entity);
      return entity;
    },
  };
}

const hasColumn = (models: Models, model: string, name: string) =>
  models.get(model).columns.some((column) => column.name === name);

/** The values that a request's body sets. `created` has the records that earlier parts of a change set have made, by "$1". */
export function readEntity(
  body: string,
  model: string,
  models: Models,
  created: ReadonlyMap<string, string> = new Map(),
): Record<string, Value> {
  const entity: unknown = body.trim() ? parse(body) : {};
  if (typeof entity !== "object" || entity === null || Array.isArray(entity)) throw unreadable("The body is no record");
  const values: Record<string, Value> = {};
  for (const [name, value] of Object.entries(entity)) {
    if (name === "__metadata") continue;
    const isKey = !hasColumn(models, model, name) && name.endsWith("Id");
    const column = models.column(model, isKey ? name.slice(0, -2) : name);
    const isReference = column.type === "lookup" && !isKey && value !== null;
    values[column.name] = isReference ? referenceIn(value, column, created) : readValue(value, column.type);
  }
  return values;
}

function parse(body: string): unknown {
  try {
    return JSON.parse(body);
  } catch {
    throw unreadable("The body is no JSON");
  }
}

/** The record that a lookup's reference names. */
function referenceIn(
  value: unknown,
  { name, referenceSchemaName }: Column,
  created: ReadonlyMap<string, string>,
): string {
  const uri = String((value as { __metadata?: { uri?: unknown } }).__metadata?.uri);
  const [, model, id] = /(\w+)Collection\(guid'([^']*)'\)$/.exec(created.get(uri) ?? uri) ?? [];
  if (!id || model !== referenceSchemaName)
    throw unreadable(`"${name}" refers to "${uri}", which is no ${referenceSchemaName}`);
  return id;
}
