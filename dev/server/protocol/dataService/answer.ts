/*
 * Answers one query of the data service, chosen by its method name. The neighbouring modules read
 * the model, values and conditions out of the query, and the store then acts for the asker of the
 * reading. A batch sends its items back through the same entry, within one transaction of the
 * store. Refusals are thrown on the way, and whoever catches one can have it written as a response
 * here.
 */
import { randomUUID } from "node:crypto";
import type { Records } from "../../store/query";
import type { Refusal, RefusalKind } from "../../store/refusal";
import type { Reading } from "./expressions";
import { type Given, given, givenList, unreadable } from "./json";
import { readModelName, readSelect, writeRows } from "./select";
import { readValues, readWhere } from "./writes";

/** What the service is called by: the queries that it answers. */
type Method = "SelectQuery" | "InsertQuery" | "UpdateQuery" | "DeleteQuery" | "BatchQuery";

type AnswerQuery = (records: Records, reading: Reading, query: Given) => object;

const queries: Readonly<Record<Method, AnswerQuery>> = {
  SelectQuery: (records, reading, query) => {
    const select = readSelect(reading, query);
    return writeRows(select, records.select(select.query, reading.asker));
  },
  InsertQuery: (records, reading, query) => {
    const model = readModelName(reading.models, query);
    const values = readValues(reading, model, query);
    // An Id that is sent is kept; one that is absent or null is replaced by a new one. The record
    // and the answer get the same text, so a client can refer to what it has just made.
    const id = String(values.Id ?? randomUUID());
    records.insert(model, { ...values, Id: id }, reading.asker);
    return { success: true, rowsAffected: 1, id };
  },
  UpdateQuery: (records, reading, query) => {
    const model = readModelName(reading.models, query);
    const where = readWhere(reading, model, query);
    // Conditions and values are both read before the store is called, so a refusal while reading
    // leaves the records as they were.
    const rowsAffected = records.update(model, where, readValues(reading, model, query), reading.asker);
    return { success: true, rowsAffected };
  },
  DeleteQuery: (records, reading, query) => {
    const model = readModelName(reading.models, query);
    const rowsAffected = records.delete(model, readWhere(reading, model, query), reading.asker);
    return { success: true, rowsAffected };
  },
  /** All of it is written, or nothing. */
  BatchQuery: (records, reading, { items }) => ({
    queryResults: records.transaction(() =>
      givenList(items, "queries of a batch").map((item) => {
        const query = given(item, "query");
        // Only the part after the last dot counts: "A.B.InsertQuery" becomes "InsertQuery". An
        // item without a type becomes "undefined", which is refused, and that error leaves through
        // the transaction.
        return answerQuery(String(query.__type).split(".").at(-1) ?? "", records, reading, query);
      }),
    ),
  }),
};

export function answerQuery(method: string, records: Records, reading: Reading, query: unknown): object {
  // Own keys only: a name such as "toString", which objects inherit, would otherwise find a
  // function that answers no query.
  if (!Object.hasOwn(queries, method)) throw unreadable(`There is no method "${method}"`);
  return queries[method as Method](records, reading, given(query, "query"));
}

/**
 * The type asks for a code for each kind, so a new kind of refusal doesn't compile until it has
 * one here.
 */
const errorCodes: Readonly<Record<RefusalKind, string>> = {
  noRights: "SecurityException",
  database: "SqlException",
  notFound: "ItemNotFoundException",
  required: "RequiredColumnException",
  unreadable: "InvalidQueryException",
};

/** A refusal is no expired sign-in, whatever its reason: so its status is the same for all. */
export function writeRefusal({ kind, message }: Refusal) {
  return { status: 500, body: { ResponseStatus: { ErrorCode: errorCodes[kind], Message: message } } };
}
