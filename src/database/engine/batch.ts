import { callPlugin } from "#device/plugins/bridge";
import { showZeros } from "./zeros";

/** A transaction as its callers see it: the filler adds every statement, then one of the two others is called. */
export interface Database {
  transaction(
    fill: (context: TransactionContext) => void,
    onError: (error: EngineError) => void,
    onSuccess: () => void,
  ): void;
}

export type ResultCallback = (transaction: unknown, result: StatementResult) => void;
export type ErrorCallback = (transaction: unknown, error: EngineError) => void;

export interface TransactionContext {
  executeSql(
    sql: string,
    parameters?: readonly unknown[] | null,
    onResult?: ResultCallback,
    onError?: ErrorCallback,
  ): void;
}

export interface EngineError {
  readonly code: number;
  readonly message: string;
  readonly stackTrace: readonly string[];
  /** The text of the statement that failed, where the engine tells it. */
  readonly sql?: string | undefined;
}

// biome-ignore lint/suspicious/noExplicitAny: a column holds whatever was written to it
export type Row = Record<string, any>;

export interface StatementResult {
  readonly rows: { readonly length: number; item(index: number): Row };
  readonly rowsAffected?: number;
  readonly insertId?: number;
}

/** What the device answers for a batch that failed; `index` tells the statement where it knows it. */
export interface Failure {
  readonly message: string;
  readonly stack?: string;
  readonly code?: number;
  readonly index?: number;
}

const noRows = { length: 0, item: () => ({}) };

/** The statements of a transaction: for each its text and who wants its result, or its failure. */
export interface Statements {
  readonly texts: string[];
  readonly onResult: (ResultCallback | undefined)[];
  readonly onError: (ErrorCallback | undefined)[];
}

/** Gathers the statements that a transaction consists of. */
export function statementsOf(fill: (context: TransactionContext) => void): Statements {
  const statements: Statements = { texts: [], onResult: [], onError: [] };
  fill({
    executeSql(sql, _parameters, onResult, onError) {
      statements.texts.push(sql);
      statements.onResult.push(onResult);
      statements.onError.push(onError);
    },
  });
  return statements;
}

/**
 * Sends statements as one transaction and one call of the device. The first one decides whether rows or counts are
 * answered; each result goes to its statement's callback.
 */
export async function runBatch(connection: string | null, { texts, onResult }: Statements): Promise<void> {
  const isRead = /^(select|pragma)/i.test(texts[0] ?? "");
  const action = isRead ? "executeBatchSelect" : "executeBatchChange";
  const answers = await callPlugin<unknown[]>("QVDBEnginePlugin", action, connection, texts);
  const resultOf = isRead ? readResult : changeResult;
  answers.forEach((answer, index) => {
    onResult[index]?.(null, resultOf(answer));
  });
}

function readResult(answer: unknown): StatementResult {
  const rows = (answer as { rows?: readonly Row[] } | null)?.rows ?? [];
  for (const row of rows) {
    for (const name in row) if (typeof row[name] === "string") row[name] = showZeros(row[name]);
  }
  return { rows: { length: rows.length, item: (index) => rows[index] as Row } };
}

function changeResult(answer: unknown): StatementResult {
  return { rows: noRows, rowsAffected: answer as number, insertId: answer as number };
}

/** The device fails with a record or with a bare text. */
export function failureOf(answer: unknown): Failure {
  return typeof answer === "object" && answer !== null && "message" in answer
    ? (answer as Failure)
    : { message: String(answer) };
}

export function stackLines(failure: Failure): string[] {
  return failure.stack ? failure.stack.split(/\r\n|\r|\n/) : [];
}
