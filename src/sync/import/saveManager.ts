import { QueryConflictResolutionStrategies, type QueryConflictResolutionStrategy } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { readRows, runSqls } from "#database/runSqls";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { classOf } from "#database/sql/models";
import { encodeName } from "#database/sql/names";
import { type Answers, answer } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { changedSinceSql, deletedSinceSql, type Owner, ownersOf } from "../changeLog/neededRecords";
import type { SentMoment } from "../changeLog/sentChanges";
import { slices } from "../slices";

/** So many rows are written by one statement. */
const rowsAtOnce = 100;

export interface SaveConfig extends Answers {
  records: readonly BaseModel[];
  /** What becomes of rows that are there; unless told otherwise they are replaced. */
  insertConflictResolutionStrategy?: QueryConflictResolutionStrategy | null | undefined;
  /** When the server was asked for them. */
  moment?: SentMoment | undefined;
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
  private begun: { readonly moment: SentMoment; readonly isEmpty: boolean } | undefined;

  save({ records, insertConflictResolutionStrategy, moment, ...answers }: SaveConfig): void {
    answer(answers, async () => {
      const model = classOf(this.modelName);
      const queryConfig = QueryConfig.create({
        modelName: this.modelName,
        columns: this.getColumns(model),
        insertConflictResolutionStrategy: insertConflictResolutionStrategy ?? QueryConflictResolutionStrategies.Replace,
        isLogged: false,
        updateSysColumns: false,
      });
      const owners = await ownersOf(this.modelName, moment);
      const changed = changedSinceSql(this.modelName, moment);
      const condition = (names: readonly string[]) => writableSql(names, changed, owners);
      const keepsOthers = !(await this.wasEmptyAt(moment));
      const sqls = this.shouldInsertLookups ? lookupSqls(records, queryConfig.columns, moment) : [];
      for (const rows of slices(records, rowsAtOnce)) {
        sqls.push(InsertBuilder.buildRows({ model, queryConfig, records: rows, condition, keepsOthers }));
      }
      await runSqls(sqls);
      // The user may have deleted the first of them just before that.
      const late = owners.length === 0 ? await ownersOf(this.modelName, moment) : [];
      const isLeft = late.map(({ column, deletedSql }) => `${column} IN (${deletedSql})`);
      await runSqls(isLeft.map((condition) => `DELETE FROM ${encodeName(this.modelName)} WHERE ${condition}`));
      return [];
    });
  }

  /**
   * Whether the table had no rows when the server was asked. Then those that are there by now came from it, or count as changed:
   * nothing in them has to be kept.
   */
  private async wasEmptyAt(moment: SentMoment | undefined): Promise<boolean> {
    if (moment === undefined) return false;
    if (this.begun?.moment !== moment) {
      const rows = await readRows(`SELECT 1 FROM ${encodeName(this.modelName)} LIMIT 1`, { disableLog: true });
      this.begun = { moment, isEmpty: rows.length === 0 };
    }
    return this.begun.isEmpty;
  }

  /** The primary column comes first: by that place the database knows it. */
  private getColumns(model: BaseModelClass): string[] {
    const columns = this.useAllColumns ? model.getColumnNames() : this.syncColumns;
    return [...new Set([model.PrimaryColumnName ?? "Id", ...columns])];
  }
}

/** Many records refer to the same ones. What the user has deleted doesn't come back as a bare name. */
function lookupSqls(records: readonly BaseModel[], columns: readonly string[], moment?: SentMoment): string[] {
  const isDeleted = (modelName: string) => deletedSinceSql(modelName, moment);
  const sqlsOf = (record: BaseModel) => InsertBuilder.buildCachingSqlForLookups(record, columns, false, isDeleted);
  return [...new Set(records.flatMap(sqlsOf))];
}

/**
 * The condition that leaves out what the user has changed by the time the rows are written, and what belongs to a record that
 * the user has deleted.
 */
function writableSql(names: readonly string[], changed: string, owners: readonly Owner[]): string {
  const conditions = owners
    .filter(({ column }) => names.includes(column))
    .map(({ column, deletedSql }) => ` AND ifnull([column${names.indexOf(column) + 1}], '') NOT IN (${deletedSql})`);
  return `[column1] NOT IN (${changed})${conditions.join("")}`;
}
