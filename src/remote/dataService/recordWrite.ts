import { checkDbSystemError } from "#core/failures/create";
import { ItemNotFoundException, ServerException } from "#core/failures/exceptions";
import type { ServiceResponse } from "#core/responses/serviceUtils";
import { text } from "#core/texts/texts";
import { DBSystemError, QueryType } from "#core/vocabulary/enums";
import { type BaseQuery, BatchQuery, SelectQuery, UpdateQuery } from "#data/dataService/queries";
import type { BaseModel } from "#data/models/baseModel";
import { isAnswerLost } from "#remote/requests/lostAnswers";
import { executeQuery } from "./execution";
import { countIn, type SelectResult } from "./queryAnswers";
import type { QueryBuilder } from "./queryBuilder";
import type { Query, QueryCall } from "./queryExecutor";

/** A change of one record. */
export interface RecordQuery {
  readonly record: BaseModel;
  readonly query: BaseQuery;
  /** Of a new record: makes the other queries that it may need. */
  readonly builder?: QueryBuilder;
}

type Settings = Omit<QueryCall, "query">;
type NewRecord = Required<RecordQuery>;

/** New records that may have arrived though nobody heard of it, by the record with which they were written. */
const unanswered = new WeakMap<BaseModel, readonly NewRecord[]>();

const responseOf = (error: unknown) =>
  error instanceof ServerException ? (error.response as ServiceResponse | null) : null;

/** Whether the server says that it didn't do what it was asked. */
export function isRefusal(error: unknown): boolean {
  const response = responseOf(error);
  return response !== null && !isAnswerLost(response.statusCode ?? response.status);
}

function isThere(error: unknown): boolean {
  const { body, responseText } = responseOf(error) ?? {};
  return checkDbSystemError(DBSystemError.PrimaryKey, String(body || responseText));
}

const isNew = (change: RecordQuery): change is NewRecord => change.builder !== undefined;

/**
 * Has the server change a record and what belongs to it, all of it or nothing. What an earlier write may have made, whose answer
 * was lost, is brought up to date, or erased where the user has removed it since.
 */
export async function writeRecords(root: BaseModel, given: readonly RecordQuery[], settings: Settings): Promise<void> {
  const earlier = unanswered.get(root) ?? [];
  const written = new Set(given.map(({ record }) => record));
  const removed = earlier.filter(({ record }) => record.phantom && !written.has(record));
  const changes = [...given, ...removed.map(({ record, builder }) => ({ record, query: builder.buildDelete() }))];
  if (changes.length === 0) return;
  unanswered.set(root, [...earlier, ...given.filter(isNew)]);
  try {
    await send(changes, new Set(earlier.map(({ record }) => record)), settings);
  } catch (error) {
    if (isRefusal(error)) unanswered.set(root, earlier);
    throw error;
  }
  unanswered.delete(root);
}

/** A new record that the server refuses, since it is there already, has arrived with an earlier sending. */
async function send(
  changes: readonly RecordQuery[],
  earlier: ReadonlySet<BaseModel>,
  settings: Settings,
): Promise<void> {
  const call: QueryCall = { ...settings, query: joinQueries(changes) };
  const execute = () => executeQuery(call.query.type as QueryType, call);
  try {
    let answer = await execute();
    if (!answer) {
      // Who stands between client and server may say so of a change that was never made. The answer to a batch tells of each.
      call.query = BatchQuery.create({ queries: changes.map(({ query }) => query) });
      answer = await execute();
    }
    checkResults(changes, answer);
  } catch (error) {
    const isRepeated = Number(call.sendings) > 1;
    const suspects = changes.filter(isNew).filter(({ record }) => isRepeated || earlier.has(record));
    if (!isThere(error) || suspects.length === 0) throw error;
    const arrived = await findArrived(suspects, settings);
    if (arrived.size === 0) throw error;
    const update = (change: RecordQuery): RecordQuery =>
      isNew(change) && arrived.has(change)
        ? { record: change.record, query: change.builder.buildReplacement() }
        : change;
    await send(changes.map(update), new Set(), settings);
  }
}

async function findArrived(suspects: readonly NewRecord[], settings: Settings): Promise<ReadonlySet<RecordQuery>> {
  const queries = suspects.map(({ record, builder }) =>
    SelectQuery.createCountQuery({ modelName: record.modelName, filters: builder.getRecordFilter() }),
  );
  const results = await executeQuery(QueryType.Batch, { ...settings, query: BatchQuery.create({ queries }) });
  return new Set(suspects.filter((_, place) => countIn((results as SelectResult[])[place]?.rows ?? []) > 0));
}

function joinQueries(changes: readonly RecordQuery[]): Query {
  const queries = changes.map(({ query }) => query);
  return queries.length === 1 ? (queries[0] as Query) : BatchQuery.create({ queries });
}

/** Whoever changes a record that somebody else has erased hears of it, where the server tells. */
function checkResults(changes: readonly RecordQuery[], answer: unknown): void {
  const answers = Array.isArray(answer) ? answer.flat() : [answer];
  const isMissing = ({ query }: RecordQuery, place: number) =>
    query instanceof UpdateQuery && (answers[place] as { rowsAffected?: unknown } | undefined)?.rowsAffected === 0;
  if (changes.some(isMissing)) {
    throw ItemNotFoundException.create({ message: text("Sys.Exception.RecordNotFoundException") });
  }
}
