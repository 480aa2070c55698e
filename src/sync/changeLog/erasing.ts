import { ColumnTypes, LogActions, ModelEvents } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { EventManager } from "#data/models/eventManager";
import { QueryConfig } from "#data/queries/queryConfig";
import { runSql, runSqls } from "#database/runSqls";
import { idSql, sqlValues } from "#database/sql/literals";
import { classOf } from "#database/sql/models";
import { encodeName } from "#database/sql/names";
import { promised } from "#toolkit/answer";
import { presentSql } from "./neededRecords";
import { cascadesOf } from "./restoring";

/**
 * Erases a record here and nowhere else, with the events of its model. One of which something waits for the server stays:
 * `needed` is the query of those (`neededRecordsSql`).
 */
export async function eraseUnneeded(modelName: string, id: string, needed: string): Promise<void> {
  const model = classOf(modelName);
  const primaryColumn = model.PrimaryColumnName ?? "Id";
  const key = encodeName(primaryColumn);
  const record = model.create({ [primaryColumn]: id }) as BaseModel;
  await tell(record, ModelEvents.BeforeDelete);
  const condition = `${key} = ${idSql(id)} AND ${key} NOT IN (${needed})`;
  const sql = `DELETE FROM ${encodeName(modelName)} WHERE ${condition}`;
  const { rowsAffected } = await runSql(sql, { disableLog: true });
  if (rowsAffected !== 0) await tell(record, ModelEvents.AfterDelete);
}

/** What the user did to details that have gone along with records of the model is over. */
export async function forgetGoneDetails(modelName: string): Promise<void> {
  const details = await cascadesOf(modelName, ({ isVirtual }) => !isVirtual);
  const sqls = details.map(({ modelName: detail }) => {
    const gone = `[RecordId] NOT IN (${presentSql(detail)})`;
    const isOf = `[ModelName] = ${sqlValues.convert(detail, ColumnTypes.string)}`;
    return `DELETE FROM [SysMobileLog] WHERE ${isOf} AND [Action] <> '${LogActions.Delete}' AND ${gone}`;
  });
  await runSqls(sqls);
}

function tell(record: BaseModel, event: (typeof ModelEvents)["BeforeDelete" | "AfterDelete"]): Promise<void> {
  const queryConfig = QueryConfig.create({ modelName: record.modelName, isLogged: false });
  return promised<void>((answers) => {
    const success = () => answers.success(undefined);
    EventManager.executeEventHandlers({ records: [record], event, queryConfig, ...answers, success });
  });
}
