/*
 * Answers one OData request, alone or as part of a batch, from the records of the store. The
 * address is read into a target, and the method together with the presence of an id chooses
 * between reading, creating, changing and deleting. Query options become a condition, a page and
 * an order, while bodies become values by the model's columns. What goes wrong is thrown as a
 * refusal and left to the caller to write. The parts of a change set share the context, through
 * which later parts find records that earlier ones made.
 */
import type { Answer } from "../../frame";
import { is } from "../../store/conditions";
import type { Condition, Query, Records } from "../../store/query";
import { Refusal } from "../../store/refusal";
import { readAddress, type Target } from "./address";
import type { Part } from "./batch";
import { readEntity, type Shape, shapeOf, uriOf } from "./entity";
import { readFilter, readPath } from "./filter";
import { type Reader, unreadable } from "./values";

/** What a request is answered from. */
export interface Context {
  readonly records: Records;
  readonly reader: Reader;
  /** The records that earlier parts of the same change set have made, by the references to them. */
  readonly created: Map<string, string>;
  /** How whole entities are written, by model. */
  readonly shapes: Map<string, Shape>;
}

/** Reads, counts, creates, changes or deletes records, as one request asks. */
export function answerPart(context: Context, part: Part): Answer {
  const target = readAddress(part.address);
  if (part.method === "GET") return read(context, target);
  // Creating needs an address without an id, changing and deleting need one with it; other
  // pairings fall through to the refusal.
  if (part.method === "POST" && !target.id) return create(context, target, part);
  if (part.method === "MERGE" && target.id) return change(context, target, part);
  if (part.method === "DELETE" && target.id) return remove(context, target);
  throw unreadable(`${part.method} has no meaning at "${part.address}"`);
}

const entityAnswer = (d: unknown, status = 200): Answer => ({
  status,
  headers: { "content-type": "application/json;odata=verbose;charset=utf-8" },
  body: JSON.stringify({ d }),
});

export const notFound = () => new Refusal("notFound", "Record not found");

function read({ records, reader }: Context, { model, id, isCount, options }: Target): Answer {
  const { models } = records;
  const filter = options.get("$filter");
  // With an id the filter isn't even read, so an unreadable one goes unnoticed there.
  const where = id ? is("Id", id) : filter === undefined ? undefined : readFilter(filter, model, models, reader);
  if (isCount) {
    // Only the filter counts here; `$top` and `$skip` are not looked at.
    const count = records.count({ model, where }, reader);
    return { status: 200, headers: { "content-type": "text/plain" }, body: String(count) };
  }
  // The columns to select and the function that writes their rows come as a pair, and must be used
  // together.
  const { columns, write } = shapeOf(models, model, reader, options);
  if (!id) {
    const rows = records.select(
      { model, columns, ...pageOf(options, where), order: readOrder(records, model, options) },
      reader,
    );
    return entityAnswer({ results: rows.map(write) });
  }
  const [row] = records.select({ model, columns, where }, reader);
  if (!row) throw notFound();
  return entityAnswer(write(row));
}

/** Which of the rows are asked for. A token is the last identifier that the client has: it gets those behind it. */
function pageOf(
  options: ReadonlyMap<string, string>,
  where: Condition | undefined,
): Pick<Query, "where" | "skip" | "take"> {
  // A negative number means no limit, as does leaving the option out: `$top=-1` gives all rows.
  const top = numberIn(options, "$top") ?? -1;
  const take = top < 0 ? undefined : top;
  const token = options.get("$skiptoken");
  // `$skip` applies only without a token; with one, the page begins behind its identifier.
  if (token === undefined) return { where, skip: numberIn(options, "$skip"), take };
  const [, id] = /^guid'([^']*)'$/.exec(token) ?? [];
  if (!id) throw unreadable(`"${token}" is no token`);
  const behind: Condition = { left: { path: "Id" }, compare: ">", right: { value: id, type: "guid" } };
  return { where: where ? { all: [where, behind] } : behind, take };
}

function numberIn(options: ReadonlyMap<string, string>, name: string): number | undefined {
  const text = options.get(name);
  if (text !== undefined && !/^-?\d+$/.test(text)) throw unreadable(`"${text}" is no number for ${name}`);
  return text === undefined ? undefined : Number(text);
}

function readOrder({ models }: Records, model: string, options: ReadonlyMap<string, string>): Query["order"] {
  // A token excludes another order, since "behind this Id" marks a page only while rows come by
  // Id.
  const text = options.get("$skiptoken") === undefined ? options.get("$orderby") : undefined;
  return text?.split(",").map((entry) => {
    // "Name desc" gives the path and the direction, "Name" alone ascends, and "Name up" or a third
    // word is refused.
    const [path = "", direction = "asc", ...rest] = entry.trim().split(/\s+/);
    if (rest.length > 0 || !/^(asc|desc)$/.test(direction)) throw unreadable(`"${entry}" is no order`);
    return { by: { path: readPath(path, model, models).path }, descending: direction === "desc" };
  });
}

function create(context: Context, { model }: Target, { body, contentId }: Part): Answer {
  const { records, reader, created, shapes } = context;
  const values = readEntity(body, model, records.models, created);
  // The identifier comes from the client; none is made up here.
  if (typeof values.Id !== "string") throw new Refusal("required", "Id is required");
  const row = records.insert(model, { ...values, Id: values.Id }, reader);
  // Set only after the insert succeeded. With the content id "1", a later part can refer to this
  // record as "$1".
  if (contentId) created.set(`$${contentId}`, uriOf(model, row.Id));
  // Written with no options, so the shape depends on the model alone and serves all further
  // creates in this context.
  const shape = shapes.get(model) ?? shapeOf(records.models, model, reader, new Map());
  shapes.set(model, shape);
  return entityAnswer(shape.write(row), 201);
}

function change({ records, reader, created }: Context, { model, id = "" }: Target, { body }: Part): Answer {
  const values = readEntity(body, model, records.models, created);
  // The update tells how many records it met, and none means that there is no such record for the
  // asker.
  if (records.update(model, is("Id", id), values, reader) === 0) throw notFound();
  return { status: 204 };
}

function remove({ records, reader }: Context, { model, id = "" }: Target): Answer {
  if (records.delete(model, is("Id", id), reader) === 0) throw notFound();
  return { status: 204 };
}
