import { ODataItemNotFoundException } from "#core/failures/exceptions";
import { AnalyticsManagerEventNames, LogActions, SystemColumnName } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import { convertGuid } from "#data/models/converters";
import { classOf } from "#database/sql/models";
import { Analytics } from "#device/facades/analytics";
import { applicationConfig } from "#structure/applicationConfig";
import { isSilence } from "#toolkit/answer";
import type { LogRecord } from "../changeLog/logManager";
import { isWaiting, ownerColumnsOf } from "../changeLog/neededRecords";
import type { DoubtfulRecord } from "../refusals/judgement";
import { findAtServer, readAtServer } from "../serverRecords";
import { clearHere, eraseHere } from "./localRecords";
import { isObstacle } from "./obstacles";

/**
 * Looks for the records that the server lacks among those to which a refused one refers. The place of one that was merged takes
 * the one that is left. A record that has a section of its own, or that the server has, loses references to others and can be
 * sent again; any other belongs to them, and waits for what the user makes of it. Answers whether the record was mended.
 */
export async function mendReferences(
  logRecord: LogRecord,
  record: BaseModel,
  doubtful: readonly DoubtfulRecord[],
  areMergesRead: boolean,
): Promise<boolean> {
  const { modelName } = record;
  const recordId = logRecord.get("RecordId") as string;
  const isModule = applicationConfig.getModuleConfigByModel(modelName) !== null;
  const isComplete = isModule || logRecord.get("Action") === LogActions.Update;
  // Not everybody is told of a single merge: then a reference to what isn't found may still be good.
  const mayClear = areMergesRead || applicationUtils.isOnlineMode();
  const owners = await ownerColumnsOf(modelName);
  let isMended = false;
  for (const { modelName: referred, columnName, id } of [...doubtful].reverse()) {
    if (!(await isMissing(referred, id))) continue;
    // The merge may be older than the history that this run has read.
    const left = await readMergedInto(id);
    if (!left && (!mayClear || !isComplete || owners.includes(columnName))) continue;
    isMended = true;
    record.set(columnName, left ?? null);
    if (left) continue;
    const properties = isModule ? { isModule, modelName: referred, columnName } : { isModule, modelName: referred };
    Analytics.trackEvent({ eventName: AnalyticsManagerEventNames.Synchronization, properties });
    await clearHere(modelName, recordId, columnName, id);
    await eraseHere(referred, [id]);
  }
  return isMended;
}

/**
 * Others may have merged the user's own contact, and all that the user does bears its stamp until the next sign-in. Answers
 * whether a stamp of that model was mended.
 */
export async function mendStamps(record: BaseModel, modelName: string): Promise<boolean> {
  const { CreatedBy, ModifiedBy } = SystemColumnName;
  const stamps = [CreatedBy, ModifiedBy].filter((name) => record.self.ColumnConfigs.get(name)?.modelName === modelName);
  const merges = new Map<string, unknown>();
  for (const name of stamps) {
    const id = convertGuid(record.get(name)) as string | null;
    if (!id) continue;
    if (!merges.has(id)) merges.set(id, await readMergedInto(id));
    if (merges.get(id)) record.set(name, merges.get(id));
  }
  return [...merges.values()].some(Boolean);
}

/** Asks the server into which record it has merged another. */
export async function readMergedInto(id: string): Promise<unknown> {
  try {
    const [merge] = await readAtServer("DuplicatesHistory", "OldRecordId", id, ["OldRecordId", "NewRecordId"]);
    return merge?.get("NewRecordId");
  } catch (error) {
    if (isSilence(error) || isObstacle(error)) throw error;
    // Not every server tells everybody of merges.
    return undefined;
  }
}

async function isMissing(modelName: string, id: string): Promise<boolean> {
  if (await isWaiting(id, LogActions.Create)) return false;
  try {
    return (await findAtServer(classOf(modelName), [id])).length === 0;
  } catch (error) {
    if (isSilence(error) || isObstacle(error)) throw error;
    return error instanceof ODataItemNotFoundException;
  }
}
