import type { Answers } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { Database } from "./batch";
import { DatabaseHelper, type PragmaConfig } from "./databaseHelper";

/** The local database as the rest of this room opens and closes it. */
@published("Quovane.Sql.DBEngine", { also: ["Quovane.DBEngine"] })
export class DBEngine extends Base {
  static openDatabase(config: Answers<[Database]>): void {
    DatabaseHelper.openDatabase(config);
  }

  static closeDatabase(config?: Answers | null): void {
    DatabaseHelper.closeDatabase(config);
  }

  /** Answers the statements' results, or nothing in the browser variant. */
  static executePragmaStatement(config: PragmaConfig): void {
    DatabaseHelper.executePragmaStatement(config);
  }

  static getDatabasePath(): string | null {
    return DatabaseHelper.DatabasePath;
  }

  static deleteDatabase(): void {
    DatabaseHelper.deleteDatabase();
  }
}
