import { SQLiteDBConnectionException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { constants } from "#core/vocabulary/constants";
import { LogDestination, LogSeverityLevel } from "#core/vocabulary/enums";
import { callPlugin } from "#device/plugins/bridge";
import { type Answers, answer, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { dbExecutor } from "../executor";
import { type Database, type EngineError, failureOf, runBatch, stackLines, statementsOf } from "./batch";

/** The phone's database engine. */
@published("Quovane.nativeApi.HybridDBEngineManager")
export class HybridDBEngineManager extends Base {
  /** Asks for the database file: its name, and the path by which the system knows it. Opening does without. */
  static initialize(config: { callback: (name: string, path: string) => void; scope?: unknown }): void {
    const tell = ([name, folder]: [string, string]) =>
      run(config.callback, config.scope, [name, platform.isAndroid ? folder + name : name]);
    callPlugin<[string, string]>("QVDBEnginePlugin", "getDBPath").then(tell, () => tell(["", ""]));
  }

  static openDatabase(config: Answers<[Database]>): void {
    answer(config, async () => {
      try {
        await callPlugin("QVDBEnginePlugin", "openDatabase", this.getConnectionName());
      } catch (error) {
        const failure = failureOf(error);
        const exception = SQLiteDBConnectionException.create({
          message: failure.message,
          stackTrace: stackLines(failure),
        });
        logger.logException(LogSeverityLevel.Error, exception, LogDestination.Console | LogDestination.File);
        throw exception;
      }
      return [this.getDB()];
    });
  }

  /** A database that can't be closed counts as closed. */
  static closeDatabase(config: Answers): void {
    answer(config, () =>
      callPlugin("QVDBEnginePlugin", "closeDatabase", this.getConnectionName()).then(
        () => [],
        () => [],
      ),
    );
  }

  /** Opening the database waits for the answer: no page that closes meanwhile may cancel it. */
  static executePragmaStatement({ sql, ...answers }: { sql: string[] } & Answers<unknown[]>): void {
    dbExecutor.executeSql({ ...answers, sqls: sql, isCancelable: false });
  }

  static deleteDatabase(): void {}

  /** The page that synchronizes in the background has a connection of its own to the same file. */
  static getConnectionName(): string | null {
    return constants.RunInSyncService ? "synServiceConnection" : null;
  }

  static getDB(): Database {
    return { transaction: (...steps) => this.transaction(...steps) };
  }

  static transaction(...[fill, onError, onSuccess]: Parameters<Database["transaction"]>): void {
    const fail = (error: unknown) => {
      const failure = failureOf(error);
      // The phone's engine tells no codes: 1 is its general error.
      onError({ code: 1, message: failure.message, stackTrace: stackLines(failure) } satisfies EngineError);
    };
    runBatch(this.getConnectionName(), statementsOf(fill)).then(onSuccess, fail);
  }
}
