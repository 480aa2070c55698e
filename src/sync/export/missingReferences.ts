import { ODataItemNotFoundException } from "#core/failures/exceptions";
import { analytics } from "#core/services/analytics";
import { applicationUtils } from "#core/services/applicationUtils";
import { AnalyticsManagerEventNames, LogActions } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { applicationConfig } from "#structure/applicationConfig";
import { isSilence, promised } from "#toolkit/answer";
import { LogManager, type LogRecord } from "../changeLog/logManager";
import type { DoubtfulRecord } from "../refusals/judgement";
import { readAtServer } from "../serverRecords";
import { clearHere, eraseHere } from "./localRecords";
import { isObstacle } from "./obstacles";
import { isCreateWaiting } from "./waitingChanges";

/**
 * Looks for the records that the server lacks among those to which a refused one refers. They are erased here, and so is the
 * refused record, unless it has a section of its own: then it only loses the references, and can be sent again.
 */
export async function dropMissingReferences(
  logRecord: LogRecord,
  record: BaseModel,
  doubtful: readonly DoubtfulRecord[],
  areMergesRead: boolean,
): Promise<"none" | "cleared" | "dropped"> {
  const { modelName } = record;
  const recordId = logRecord.get("RecordId") as string;
  const isModule = applicationConfig.getModuleConfigByModel(modelName) !== null;
  // A record that isn't found may have been merged into another: then the reference is still good.
  if (!areMergesRead && !applicationUtils().isOnlineMode()) return "none";
  let isFound = false;
  for (const { modelName: referred, columnName, id } of [...doubtful].reverse()) {
    if (!(await isMissing(referred, id))) continue;
    isFound = true;
    const properties = isModule ? { isModule, modelName: referred, columnName } : { isModule, modelName: referred };
    analytics().trackEvent({ eventName: AnalyticsManagerEventNames.Synchronization, properties });
    if (isModule) {
      record.set(columnName, null);
      await clearHere(modelName, recordId, columnName, id);
    } else await dropRecord(logRecord, modelName, recordId);
    await eraseHere(referred, id);
  }
  if (!isFound) return "none";
  return isModule ? "cleared" : "dropped";
}

async function isMissing(modelName: string, id: string): Promise<boolean> {
  if (await isCreateWaiting(id)) return false;
  try {
    return (await readAtServer(modelName, "Id", id, ["Id"])).length === 0;
  } catch (error) {
    if (isSilence(error) || isObstacle(error)) throw error;
    return error instanceof ODataItemNotFoundException;
  }
}

/** A record that the server has stays here, as it is there: no import would bring it back. */
async function dropRecord(logRecord: LogRecord, modelName: string, recordId: string): Promise<void> {
  if (logRecord.get("Action") === LogActions.Update) {
    const restored = promised<void>((answers) => LogManager.create().restoreRecord({ logRecord, ...answers }));
    const isRestored = await restored.then(
      () => true,
      (error) => {
        if (isSilence(error) || isObstacle(error)) throw error;
        return false;
      },
    );
    if (isRestored) return;
  }
  await eraseHere(modelName, recordId);
}
