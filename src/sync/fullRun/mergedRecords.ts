import { ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { builtInModels } from "#data/models/systemModels";
import { DuplicatesHistoryStore } from "#data/stores/duplicatesHistoryStore";
import { dbExecutor, type StatementResult } from "#database/executor";
import { sqlValues } from "#database/sql/literals";
import { encodeName } from "#database/sql/names";
import { isSilence, promised } from "#toolkit/answer";
import { readImportStart, SyncScheduleManager } from "../dates/scheduleManager";
import { neededRecordsSql } from "../import/waitingChanges";
import type { FullRun } from "./fullRun";

const modelName = builtInModels.DuplicatesHistory.getName();

const runSqls = (sqls: string[]) =>
  promised<StatementResult[]>((answers) => dbExecutor.executeSql({ sqls, isCancelable: false, ...answers }));

/** So many identifiers stand in one statement. */
const idsAtOnce = 500;

/** Begins the history with the first import: of what was merged before, nothing comes to the device. */
export async function beginHistory(): Promise<void> {
  const [found] = await runSqls(["SELECT 1 FROM [SysMobileSyncDate] LIMIT 1"]);
  if (found?.rows.length) return;
  const dates = SyncScheduleManager.create({ modelName, serverDate: await readImportStart() });
  await promised<void>((answers) => dates.updateLastSyncDateRecord(answers));
}

/** Learns which records the server has merged into others since a run last applied all of that. */
export async function readMerges(sync: FullRun): Promise<void> {
  try {
    const serverDate = await readImportStart();
    const dates = SyncScheduleManager.create({ modelName });
    const since = await promised<Date | null>((answers) => dates.getLastSyncDate(answers));
    const store = DuplicatesHistoryStore.create({ since });
    await promised<void>(({ success, failure, cancelled }) =>
      store.load({
        callback: (_records, operation, isLoaded) => (isLoaded ? success() : failure(operation.getError())),
        cancelled,
      }),
    );
    sync.mergesReadOn = serverDate;
  } catch (error) {
    // What was merged then stays until the next run.
    if (isSilence(error)) throw error;
  }
}

/** Erases what the server has merged into other records, unless something of it waits for the server. */
export async function eraseMerged({ mergesReadOn: serverDate }: FullRun): Promise<void> {
  if (!serverDate) return;
  const dates = SyncScheduleManager.create({ modelName, serverDate });
  try {
    if (await eraseAll()) await promised<void>((answers) => dates.updateLastSyncDateRecord(answers));
  } catch (error) {
    if (isSilence(error)) throw error;
  }
}

/** Answers whether none of them is left. */
async function eraseAll(): Promise<boolean> {
  const [removals, checks]: [string[], string[]] = [[], []];
  for (const [model, ids] of mergedIds()) {
    const [table, key] = [encodeName(model.getName()), encodeName(model.PrimaryColumnName ?? "Id")];
    const needed = await neededRecordsSql(model.getName());
    for (let start = 0; start < ids.length; start += idsAtOnce) {
      const listed = `${key} IN (${ids.slice(start, start + idsAtOnce).join(", ")})`;
      removals.push(`DELETE FROM ${table} WHERE ${listed} AND ${key} NOT IN (${needed})`);
      checks.push(`SELECT 1 FROM ${table} WHERE ${listed} LIMIT 1`);
    }
  }
  if (removals.length === 0) return true;
  // A transaction that begins with a change answers no rows.
  await runSqls(removals);
  return (await runSqls(checks)).every(({ rows }) => rows.length === 0);
}

/** The identifiers as literals, by the models of the application. */
function mergedIds(): Map<BaseModelClass, string[]> {
  const found = new Map<BaseModelClass, string[]>();
  for (const merge of builtInModels.DuplicatesHistory.Store?.getRange() ?? []) {
    const model = modelUtils.getClass(merge.get("SchemaTableName") as string);
    if (!model || model.IsVirtual) continue;
    const id = sqlValues.convert(merge.get("OldRecordId"), ColumnTypes.guid);
    found.set(model, [...(found.get(model) ?? []), String(id)]);
  }
  return found;
}
