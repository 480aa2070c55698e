import { callPlugin } from "#device/plugins/bridge";

/** A transaction as its callers see it: the filler adds every statement, then one of the two others is called. */
export interface Database {
  transaction(
    fill: (context: TransactionContext) => void,
    onError: (error: EngineError) => void,
    onSuccess: () => void,
  ): void;
}

export interface TransactionContext {
  executeSql(
    sql: string,
    parameters?: readonly unknown[] | null,
    onResult?: (transaction: unknown, result: StatementResult) => void,
    onError?: (transaction: unknown, error: EngineError) => void,
  ): void;
}

export interface EngineError {
  readonly code: number;
  readonly message: string;
  readonly stackTrace: readonly string[];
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

type Statement = Parameters<TransactionContext["executeSql"]>;

const noRows = { length: 0, item: () => ({}) };

/** Gathers the statements that a transaction consists of. */
export function statementsOf(fill: (context: TransactionContext) => void): Statement[] {
  const statements: Statement[] = [];
  fill({ executeSql: (...statement) => statements.push(statement) });
  return statements;
}

/**
 * Sends statements as one transaction and one call of the device. The first one decides whether rows or counts are
 * answered; each result goes to its statement's callback.
 */
export async function runBatch(connection: string | null, statements: readonly Statement[]): Promise<void> {
  const texts = statements.map(([sql]) => sql);
  const isRead = /^(select|pragma)/i.test(texts[0] ?? "");
  const action = isRead ? "executeBatchSelect" : "executeBatchChange";
  const answers = await callPlugin<unknown[]>("QVDBEnginePlugin", action, connection, texts);
  for (const [index, answer] of answers.entries()) {
    statements[index]?.[2]?.(null, isRead ? readResult(answer) : changeResult(answer));
  }
}

function readResult(answer: unknown): StatementResult {
  const rows = (answer as { rows?: readonly Row[] } | null)?.rows ?? [];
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
