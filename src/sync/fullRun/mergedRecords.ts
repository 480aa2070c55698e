import { LogActions } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { builtInModels } from "#data/models/systemModels";
import { DuplicatesHistoryStore } from "#data/stores/duplicatesHistoryStore";
import { readRows, runSqls } from "#database/runSqls";
import { idSql } from "#database/sql/literals";
import { keySql } from "#database/sql/models";
import { encodeColumnName, encodeName } from "#database/sql/names";
import { isSilence, promised } from "#toolkit/answer";
import { find } from "#toolkit/classes/registry";
import { changedRecordsSql, neededRecordsSql } from "../changeLog/neededRecords";
import { readImportStart, SyncScheduleManager } from "../dates/scheduleManager";
import { findAtServer } from "../serverRecords";
import { slices } from "../slices";
import type { FullRun } from "./fullRun";

const modelName = builtInModels.DuplicatesHistory.getName();

/** So many identifiers stand in one statement. */
const idsAtOnce = 500;

/** Begins the history with the first import: of what was merged before, nothing comes to the device. */
export async function beginHistory(): Promise<void> {
  const rows = await readRows("SELECT 1 FROM [SysMobileSyncDate] LIMIT 1");
  if (rows.length > 0) return;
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
  const merges = readMerged();
  for (const [model, merged] of merges) {
    for (const id of await findAnew(model, [...merged.keys()])) merged.delete(id);
    const [table, key] = [encodeName(model.getName()), encodeName(model.PrimaryColumnName ?? "Id")];
    const needed = await neededRecordsSql(model.getName());
    for (const ids of slices([...merged.keys()], idsAtOnce)) {
      const listed = `${key} IN (${ids.join(", ")})`;
      removals.push(`DELETE FROM ${table} WHERE ${listed} AND ${key} NOT IN (${needed})`);
      checks.push(`SELECT 1 FROM ${table} WHERE ${listed} LIMIT 1`);
    }
  }
  if (removals.length === 0) return true;
  // A transaction that begins with a change answers no rows.
  await runSqls([...(await redirectingSqls(merges)), ...removals]);
  return (await runSqls(checks)).every(({ rows }) => rows.length === 0);
}

/** Finds merged records that somebody has made anew since: the server has them, or is to hear of them. */
async function findAnew(model: BaseModelClass, ids: readonly string[]): Promise<string[]> {
  const [table, key] = [encodeName(model.getName()), encodeName(model.PrimaryColumnName ?? "Id")];
  const isCreated = `${key} IN (${changedRecordsSql(model.getName())} AND [Action] = '${LogActions.Create}')`;
  const anew: string[] = [];
  const here: string[] = [];
  for (const listed of slices(ids, idsAtOnce)) {
    const sql = `SELECT ${key} AS [Id], ${isCreated} AS [isCreated] FROM ${table} WHERE ${key} IN (${listed.join(", ")})`;
    for (const { Id, isCreated } of await readRows(sql)) (isCreated ? anew : here).push(String(Id));
  }
  return [...anew, ...(await findAtServer(model, here))].map(idSql);
}

/** The identifiers of merged records with those of the records that are left, as literals, by the models of the application. */
type Merges = ReadonlyMap<BaseModelClass, Map<string, string>>;

function readMerged(): Merges {
  const found = new Map<BaseModelClass, Map<string, string>>();
  for (const merge of builtInModels.DuplicatesHistory.Store?.getRange() ?? []) {
    const model = modelUtils.getClass(merge.get("SchemaTableName") as string);
    if (!model || model.IsVirtual) continue;
    const [old, left] = [idSql(merge.get("OldRecordId")), idSql(merge.get("NewRecordId"))];
    found.set(model, (found.get(model) ?? new Map()).set(old, left));
  }
  return found;
}

/**
 * What still waits for the server refers to the records that are left from now on. Later nobody knows of the merge any more:
 * the references would count as missing, and new records go for that.
 */
async function redirectingSqls(merges: Merges): Promise<string[]> {
  const rows = await readRows("SELECT DISTINCT [ModelName] FROM [SysMobileLog]");
  const sqls: string[] = [];
  for (const { ModelName } of rows) {
    const name = String(ModelName);
    find<BaseModelClass>(name)?.ColumnConfigs.eachKey((key, column) => {
      const merged = modelUtils.isLookupColumn(column) && merges.get(find(column.modelName ?? "") as BaseModelClass);
      if (!merged) return;
      const stored = encodeColumnName(String(key), true, true);
      const changed = `${keySql(name)} IN (${changedRecordsSql(name)})`;
      for (const old of merged.keys()) {
        sqls.push(
          `UPDATE ${encodeName(name)} SET ${stored} = ${leftOf(old, merged)} WHERE ${stored} = ${old} AND ${changed}`,
        );
      }
    });
  }
  return sqls;
}

/** A record that is left may have been merged itself since. */
function leftOf(id: string, merged: ReadonlyMap<string, string>): string {
  let left = id;
  for (let steps = merged.size; steps > 0; steps--) left = merged.get(left) ?? left;
  return left;
}
