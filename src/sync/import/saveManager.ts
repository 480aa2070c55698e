import { QueryConflictResolutionStrategies, type QueryConflictResolutionStrategy } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { runSqls } from "#database/runSqls";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { classOf } from "#database/sql/models";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { changedRecordsSql, type Owner, ownersOf } from "../changeLog/neededRecords";

/** So many rows are written by one statement, which is much faster than a statement for each. */
const rowsAtOnce = 100;

export interface SaveConfig extends Answers {
  records: readonly BaseModel[];
  /** What becomes of rows that are there; unless told otherwise they are replaced. */
  insertConflictResolutionStrategy?: QueryConflictResolutionStrategy | null | undefined;
}

/**
 * Writes the server's rows of one model into its table, all in one transaction. The server knows them: no change is logged,
 * stamped or told. What the user has changed or deleted, and the server doesn't know yet, stays as it is.
 */
@published("Quovane.Sync.ModelDataSaveManager")
export class ModelDataSaveManager extends options(Base, {
  modelName: "",
  /** Column paths; of other records only what lists show of them is kept. */
  syncColumns: [] as string[],
  useAllColumns: false,
  /** Whether the records to which lookups refer are written as well, unless they are there. */
  shouldInsertLookups: false,
}) {
  save({ records, insertConflictResolutionStrategy, ...answers }: SaveConfig): void {
    answer(answers, async () => {
      const model = classOf(this.modelName);
      const queryConfig = QueryConfig.create({
        modelName: this.modelName,
        columns: this.getColumns(model),
        insertConflictResolutionStrategy: insertConflictResolutionStrategy ?? QueryConflictResolutionStrategies.Replace,
        isLogged: false,
        updateSysColumns: false,
      });
      const build = (record: BaseModel) => InsertBuilder.build({ model, queryConfig, record });
      const owners = await ownersOf(this.modelName);
      const sqls = this.shouldInsertLookups ? lookupSqls(records, queryConfig.columns) : [];
      for (let start = 0; start < records.length; start += rowsAtOnce) {
        sqls.push(joinRows(records.slice(start, start + rowsAtOnce).map(build), this.modelName, owners));
      }
      await runSqls(sqls);
      return [];
    });
  }

  /** The primary column comes first: by that place the database knows it. */
  private getColumns(model: BaseModelClass): string[] {
    const columns = this.useAllColumns ? model.getColumnNames() : this.syncColumns;
    return [...new Set([model.PrimaryColumnName ?? "Id", ...columns])];
  }
}

/** Many records refer to the same ones. */
function lookupSqls(records: readonly BaseModel[], columns: readonly string[]): string[] {
  return [...new Set(records.flatMap((record) => InsertBuilder.buildCachingSqlForLookups(record, columns)))];
}

/**
 * Makes one statement of those that add a row each. It leaves out what the user has changed by the time it runs, and what
 * belongs to a record that the user has deleted.
 */
function joinRows(sqls: readonly string[], modelName: string, owners: readonly Owner[]): string {
  const values = " VALUES ";
  const [first = ""] = sqls;
  const end = first.indexOf(values);
  const rows = sqls.map((sql) => sql.slice(end + values.length)).join(",");
  const names = first.slice(first.indexOf("(") + 1, end - 1).split(", ");
  const conditions = owners
    .filter(({ column }) => names.includes(column))
    .map(({ column, deletedSql }) => ` AND ifnull([column${names.indexOf(column) + 1}], '') NOT IN (${deletedSql})`);
  const isUnchanged = `[column1] NOT IN (${changedRecordsSql(modelName)})`;
  return `${first.slice(0, end)} SELECT * FROM (VALUES ${rows}) WHERE ${isUnchanged}${conditions.join("")}`;
}
