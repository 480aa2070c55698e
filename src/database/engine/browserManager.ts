import { callPlugin } from "#device/plugins/bridge";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { type Database, type EngineError, type Failure, failureOf, runBatch, stackLines, statementsOf } from "./batch";

/** The engine's primary codes in the browser's numbers; any other is a general failure of the database. */
const browserCodes: Record<number, number> = { 1: 5, 5: 7, 6: 7, 13: 4, 18: 3, 19: 6 };

/**
 * The database of the browser variant. Browsers no longer bring an SQL database of their own: what looks like one here
 * reaches the device's engine.
 */
@published("Quovane.nativeApi.WebKitDatabaseManager", { also: ["Quovane.WebKitDatabaseManager"] })
export class WebKitDatabaseManager extends Base {
  static DefaultDatabaseParams = {
    name: "PelliumDB700",
    description: "database",
    version: "1.0",
    size: 1024 * 1024 * 1024,
  };

  static initialize(config: { callback: (name: string, path: string) => void; scope?: unknown }): void {
    const { name } = this.DefaultDatabaseParams;
    run(config.callback, config.scope, [name, name]);
  }

  static openDatabase(config: Answers<[Database]>): Database {
    // Calls arrive in order: a batch finds the database open, or fails.
    callPlugin("QVDBEnginePlugin", "openDatabase", null).catch(() => undefined);
    const database: Database = { transaction: (...steps) => this.transaction(...steps) };
    run(config.success, config.scope, [database]);
    return database;
  }

  /** The statement that failed is told first, then the transaction. */
  static transaction(...[fill, onError, onSuccess]: Parameters<Database["transaction"]>): void {
    const statements = statementsOf(fill);
    const fail = (answer: unknown) => {
      const failure = failureOf(answer);
      const place = failure.index ?? -1;
      const error = { ...engineError(failure), sql: statements.texts[place] };
      statements.onError[place]?.(null, error);
      onError(error);
    };
    runBatch(null, statements).then(onSuccess, fail);
  }

  static executePragmaStatement(config: Answers): void {
    run(config.success, config.scope, []);
  }

  static closeDatabase(config: Answers): void {
    run(config.success, config.scope, []);
  }

  static deleteDatabase(): void {}

  static setLocale(): Promise<void> {
    return Promise.resolve();
  }
}

function engineError(failure: Failure): EngineError {
  const code = browserCodes[(failure.code ?? 0) & 255] ?? 1;
  return { code, message: failure.message, stackTrace: stackLines(failure) };
}
