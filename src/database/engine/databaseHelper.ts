import { platform } from "#core/platform/platform";
import { BasePlatformClass } from "#device/facades/basePlatformClass";
import { type Answers, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import type { Database, StatementResult } from "./batch";

/** Statements about the database itself; the browser variant answers nothing. */
export type PragmaConfig = { sql: string[] } & Answers<[StatementResult[] | undefined]>;

interface Manager {
  initialize(config: { callback: (name: string, path: string) => void }): void;
  openDatabase(config: { databaseConfig: object } & Answers<[Database]>): void;
  closeDatabase(config: { db: Database } & Answers): void;
  executePragmaStatement(config: PragmaConfig): void;
  deleteDatabase(): void;
}

/** Keeps the open database and what is known of its file. */
@published("Quovane.nativeApi.DatabaseHelper", { also: ["Quovane.DatabaseHelper"] })
export class DatabaseHelper extends BasePlatformClass {
  /**
   * `declare` emits no field, so nothing here hides a value that the base class may supply.
   */
  declare static Manager: Manager;
  static DB: Database | null = null;
  /** Known after the first opening. */
  static DatabaseName: string | null = null;
  static DatabasePath: string | null = null;

  static override getManagerClassName(platformName: string): string {
    return `Quovane.nativeApi.${platformName === "webkit" ? "WebKitDatabaseManager" : "HybridDBEngineManager"}`;
  }

  /** Makes sure that the file's name is known. */
  static initialize({ callback, scope }: { callback?: () => void; scope?: unknown }): void {
    if (this.DatabaseName) {
      run(callback, scope, []);
      return;
    }
    this.Manager.initialize({
      callback: (name: string, path: string) => {
        this.DatabaseName = name;
        this.DatabasePath = path;
        run(callback, scope, []);
      },
    });
  }

  static openDatabase({ success, failure, cancelled, scope }: Answers<[Database]>): void {
    if (this.DB) {
      run(success, scope, [this.DB]);
      return;
    }
    const fail = (exception: unknown) => run(failure, scope, [exception]);
    const open = (database: Database) => {
      this.DB = database;
      this.executeDefaultPragmaStatements({
        success: () => run(success, scope, [database]),
        failure: fail,
        cancelled: () => run(cancelled, scope, []),
      });
    };
    // Name and path are read inside the callback, once `initialize` has stored them.
    this.initialize({
      callback: () =>
        this.Manager.openDatabase({
          databaseConfig: { name: this.DatabaseName, location: this.DatabasePath },
          success: open,
          failure: fail,
        }),
    });
  }

  static closeDatabase(config?: Answers | null): void {
    const { success, scope } = config ?? {};
    if (!this.DB) {
      run(success, scope, []);
      return;
    }
    this.Manager.closeDatabase({
      db: this.DB,
      success: () => {
        // Cleared before the answer, so that a caller who opens again from `success` gets a new
        // connection and not the closed one.
        this.DB = null;
        run(success, scope, []);
      },
    });
  }

  static executePragmaStatement(config: PragmaConfig): void {
    this.Manager.executePragmaStatement(config);
  }

  static deleteDatabase(): void {
    this.Manager.deleteDatabase();
  }

  /** On iOS a connection waits for the other script context's lock only when it is told to. */
  static executeDefaultPragmaStatements({ success, failure, cancelled }: Answers): void {
    if (platform.isIOS) {
      this.executePragmaStatement({
        sql: ["PRAGMA busy_timeout = 5000;"],
        success: () => run(success, null, []),
        failure,
        cancelled,
      });
    } else run(success, null, []);
  }
}
