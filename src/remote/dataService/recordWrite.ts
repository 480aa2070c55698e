import { checkDbSystemError } from "#core/failures/create";
import { ItemNotFoundException, ServerException } from "#core/failures/exceptions";
import type { ServiceResponse } from "#core/responses/serviceUtils";
import { DBSystemError, type QueryType, ResponseStatusCodes } from "#core/vocabulary/enums";
import { type BaseQuery, BatchQuery, UpdateQuery } from "#data/dataService/queries";
import type { BaseModel } from "#data/models/baseModel";
import { executeQuery } from "./execution";
import type { Query, QueryCall } from "./queryExecutor";

/** A change of one record. */
export interface RecordQuery {
  readonly record: BaseModel;
  readonly query: BaseQuery;
  /** Of a new record: makes the server's the same if it is there already. */
  readonly replacement?: () => BaseQuery;
}

/** New records that may have arrived though nobody heard of it. */
const unanswered = new WeakSet<BaseModel>();

const { ConnectionFailure, Timeout } = ResponseStatusCodes;
/** After these the server may have done what it was asked, though it didn't say so. */
const lostAnswers: readonly unknown[] = [ConnectionFailure, -1, Timeout, 502, 504];

const responseOf = (error: unknown) =>
  error instanceof ServerException ? (error.response as ServiceResponse | null) : null;

/** Whether the server says that it didn't do what it was asked. */
function isRefusal(error: unknown): boolean {
  const response = responseOf(error);
  return response !== null && !lostAnswers.includes(response.statusCode ?? response.status);
}

function isThere(error: unknown): boolean {
  const { body, responseText } = responseOf(error) ?? {};
  return checkDbSystemError(DBSystemError.PrimaryKey, String(body || responseText));
}

/**
 * Has the server make changes, all of them or none. A new record that it refuses since it is there already has arrived with an
 * earlier sending, whose answer was lost, and then takes what has changed since.
 */
export async function writeRecords(changes: readonly RecordQuery[], settings: Omit<QueryCall, "query">): Promise<void> {
  const made = changes.filter(({ replacement }) => replacement).map(({ record }) => record);
  const earlier = made.filter((record) => unanswered.has(record));
  for (const record of made) unanswered.add(record);
  const call: QueryCall = { ...settings, query: joinQueries(changes) };
  try {
    checkResults(changes, await executeQuery(call.query.type as QueryType, call));
  } catch (error) {
    if (!isRefusal(error)) throw error;
    const arrived = new Set(isThere(error) ? (Number(call.sendings) > 1 ? made : earlier) : []);
    if (arrived.size === 0) {
      for (const record of made) if (!earlier.includes(record)) unanswered.delete(record);
      throw error;
    }
    const replace = ({ record, query, replacement }: RecordQuery) => ({ record, query: replacement?.() ?? query });
    await writeRecords(
      changes.map((change) => (arrived.has(change.record) ? replace(change) : change)),
      settings,
    );
  }
  for (const record of made) unanswered.delete(record);
}

function joinQueries(changes: readonly RecordQuery[]): Query {
  const queries = changes.map(({ query }) => query);
  return queries.length === 1 ? (queries[0] as Query) : BatchQuery.create({ queries });
}

/** Whoever changes a record that somebody else has erased hears of it, where the server tells. */
function checkResults(changes: readonly RecordQuery[], answer: unknown): void {
  const answers = changes.length > 1 && Array.isArray(answer) ? answer.flat() : [answer];
  const isMissing = ({ query }: RecordQuery, place: number) =>
    query instanceof UpdateQuery && (answers[place] as { rowsAffected?: unknown } | undefined)?.rowsAffected === 0;
  if (changes.some(isMissing)) throw ItemNotFoundException.create();
}
