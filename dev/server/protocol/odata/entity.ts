import type { Column, ColumnType, Value } from "../../store/model";
import type { Models } from "../../store/models";
import type { Operand } from "../../store/query";
import { emptyId, isLarge } from "../../store/values";
import { type Reader, readValue, unreadable, writeValue } from "./values";

type Row = Readonly<Record<string, Value>>;

/** Which columns are read for an entity, and how it is made of them. */
export interface Shape {
  readonly columns: Record<string, Operand>;
  readonly write: (row: Row) => object;
}

/** An entity's members: plain ones with the column of the row that each shows, and entities of expanded lookups. */
interface Node {
  readonly model: string;
  /** The lookups that lead from the record to this entity, "Account.Owner.". */
  readonly way: string;
  readonly members: Map<string, { key: string; type: ColumnType }>;
  readonly lookups: Map<string, Node>;
}

/** The address by which entities refer to a record. */
export const uriOf = (model: string, id: Value) => `${model}Collection(guid'${id ?? emptyId}')`;

/** The value of a lookup itself is named after it, with the name of the other model's identifiers behind: "AccountId". */
const keyMember = (models: Models, { name, referenceSchemaName }: Column) => name + models.keyOf(referenceSchemaName);

/** The column that a member shows. */
export function memberOf(models: Models, model: string, name: string): { column: Column; isKey: boolean } {
  const { columns } = models.get(model);
  const lookup = columns.find((column) => column.type === "lookup" && keyMember(models, column) === name);
  return lookup ? { column: lookup, isKey: true } : { column: models.column(model, name), isKey: false };
}

const plainMembers = (models: Models, model: string) =>
  models.get(model).columns.flatMap((column) => {
    if (isLarge(column)) return [];
    return column.type === "lookup" ? keyMember(models, column) : models.nameOf(model, column);
  });

const list = (text: string | undefined) => (text ? text.split(",").map((path) => path.trim()) : []);

/** The paths of all members that are asked for: where only a lookup is named, or nothing at all, those of all plain ones. */
function pathsOf(models: Models, model: string, options: ReadonlyMap<string, string>): string[][] {
  const expanded = list(options.get("$expand"));
  const selected = options.get("$select") ? list(options.get("$select")) : ["", ...expanded];
  return selected.flatMap((path) => {
    const names = path ? path.split("/") : [];
    const last = names.pop();
    const from = names.reduce((model, name) => models.target(model, name), model);
    if (last === undefined) return plainMembers(models, from).map((name) => [name]);
    const { column, isKey } = memberOf(models, from, last);
    if (column.type !== "lookup" || isKey) return isLarge(column) ? [] : [[...names, last]];
    return plainMembers(models, models.target(from, last)).map((name) => [...names, last, name]);
  });
}

/** The shape of entities with the members that `$select` and `$expand` ask for. */
export function shapeOf(models: Models, model: string, reader: Reader, options: ReadonlyMap<string, string>): Shape {
  const columns: Record<string, Operand> = { Id: { path: "Id" } };
  // "Account/Owner" expands the account, too.
  const expanded = new Set(
    list(options.get("$expand")).flatMap((path) => {
      const names = path.split("/");
      return names.map((_, index) => `${names.slice(0, index + 1).join(".")}.`);
    }),
  );
  const nodeOf = (model: string, way: string): Node => ({ model, way, members: new Map(), lookups: new Map() });
  const root = nodeOf(model, "");

  function lookupOf(node: Node, name: string): Node {
    const way = `${node.way}${name}.`;
    if (!expanded.has(way)) throw unreadable(`"${name}" is selected and not expanded`);
    const lookup = node.lookups.get(name) ?? nodeOf(models.target(node.model, name), way);
    node.lookups.set(name, lookup);
    columns[`${way}Id`] = { path: `${way}Id` };
    return lookup;
  }

  for (const names of pathsOf(models, model, options)) {
    const name = names.pop() ?? "";
    const node = names.reduce(lookupOf, root);
    const { column } = memberOf(models, node.model, name);
    const key = node.way + column.name;
    node.members.set(name, { key, type: column.type });
    columns[key] = { path: key };
  }

  function write({ model, way, members, lookups }: Node, row: Row): object {
    const id = row[`${way}Id`] ?? emptyId;
    const entity: Record<string, unknown> = { __metadata: { uri: uriOf(model, id), ...(way ? {} : { type: model }) } };
    for (const [name, { key, type }] of members) entity[name] = writeValue(row[key] ?? null, type, reader);
    for (const [name, lookup] of lookups) entity[name] = write(lookup, row);
    if (way) entity[models.keyOf(model)] = id;
    return entity;
  }
  return { columns, write: (row) => write(root, row) };
}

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
    const { column, isKey } = memberOf(models, model, name);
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
