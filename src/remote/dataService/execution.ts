import type { QueryType } from "#core/vocabulary/enums";
import { promised } from "#toolkit/answer";
import { type QueryCall, QueryExecutor } from "./queryExecutor";

/** Runs a query, and waits for what it found or did. */
export function executeQuery(type: QueryType, call: QueryCall): Promise<unknown> {
  return promised((answers) => QueryExecutor.execute(type, Object.assign(call, answers)));
}
