/*
 * Prepares folders and system tables at the start of the application. The folders are awaited
 * first; then the registered system model classes are turned into descriptions, missing tables are
 * created, and each table's actual columns are compared with its class to add what is lacking. The
 * order matters: the comparison reads the tables, so they must exist by then. Statements come from
 * ddlEngine and run through runSqls.
 */
import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import type { BaseModelClass } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { find, root } from "#toolkit/classes/registry";
import { DBEngine } from "../engine/dbEngine";
import type { StatementResult } from "../executor";
import { rowsOf, runSqls } from "../runSqls";
import { encodeColumnName, encodeName } from "../sql/names";
import { ddlEngine } from "./ddlEngine";
import { MetadataManagerFactory } from "./metadataFactory";
import type { ModelMetadataMap } from "./metadataManager";
import { ModelColumnMetadata } from "./modelMetadata";

/** Makes the application's folders and system tables at every start, and the columns that a newer version added. */
class ApplicationStructureInitializer extends Base {
  /** The promise settles when the caller has been answered. */
  initialize(config: Answers = {}): Promise<void> {
    // The caller's own callback or cancelled runs first, in its scope, and only then does the
    // promise settle.
    return promised((ended) => {
      const callback = () => {
        run(config.callback, config.scope, []);
        ended.success();
      };
      const cancelled = () => {
        run(config.cancelled, config.scope, []);
        ended.cancelled();
      };
      // The wrappers stand after the spread, so they replace the caller's functions of the same
      // name; the other answers pass through as given.
      answer({ ...config, callback, cancelled }, async () => {
        await this.createAppDirectoryStructure();
        // Read from the registry root at the time of the call; without registered models there is
        // nothing to create.
        await this.initSystemTables((root.SystemModels as BaseModelClass[] | undefined) ?? []);
        return [];
      });
    });
  }

  createAppDirectoryStructure(): Promise<void> {
    return promised((answers) =>
      appDirectoryStructureService().createAppDirectoryStructure({
        ...answers,
        // Drops whatever the service passes along, as the promise carries no value.
        success: () => answers.success(undefined),
      }),
    );
  }

  async initSystemTables(models: readonly BaseModelClass[]): Promise<void> {
    const metadata = MetadataManagerFactory.createFromModels(models).getMetadataForAllModels();
    await this.createSystemTables(metadata);
    await this.createNewColumns(metadata);
  }

  /**
   * With the existence clause a table that is already there stays as it is, rows included; columns
   * it lacks are left to createNewColumns.
   */
  createSystemTables(metadata: ModelMetadataMap): Promise<void> {
    return this.executeSql([...metadata.values()].map((model) => ddlEngine.generateCreateTableSQL(model, true)));
  }

  async createNewColumns(metadata: ModelMetadataMap): Promise<void> {
    // The tables are examined side by side, and nothing is altered until all have been read; if
    // one reading fails, no column is added.
    const sqls = await Promise.all([...metadata.keys()].map((name) => this.generateColumnsDifference(name)));
    await this.executeSql(sqls.flat());
  }

  /** The statements that add the columns which a model has and its table lacks. The browser variant can't tell. */
  async generateColumnsDifference(tableName: string): Promise<string[]> {
    // Names that a configuration gives may have a dot, or be words of the language.
    const table = Object.hasOwn(systemModels, tableName) ? tableName : encodeName(tableName);
    const results = await promised<StatementResult[] | undefined>((answers) =>
      DBEngine.executePragmaStatement({ sql: [`pragma table_info (${table});`], ...answers }),
    );
    const model = find<BaseModelClass>(tableName);
    // Without a result or a class nothing can be compared. An empty list leaves the table alone,
    // where treating all columns as missing would add ones that exist.
    if (!results?.[0] || !model) return [];
    // The database knows no difference of case between names.
    const present = new Set(rowsOf(results[0]).map(({ name }) => name.toLowerCase()));
    const sqls: string[] = [];
    model.ColumnConfigs.eachKey((name, { columnType }) => {
      // Compared by stored name: where the table has Id and Name and the class also has a lookup
      // Owner, "ownerid" is not among "id" and "name", so [OwnerId] TEXT is added.
      if (present.has(encodeColumnName(String(name), columnType).toLowerCase())) return;
      const column = ModelColumnMetadata.create({ name: String(name), type: columnType });
      sqls.push(ddlEngine.generateAddColumnSQL(tableName, column));
    });
    return sqls;
  }

  /**
   * A missing list is run as an empty one.
   */
  async executeSql(sqls?: readonly string[] | null): Promise<void> {
    await runSqls(sqls ?? []);
  }
}

export const applicationStructureInitializer = singleton(
  ApplicationStructureInitializer,
  "Quovane.core.ApplicationStructureInitializer",
  { also: ["Quovane.ApplicationStructureInitializer"] },
);
