import { startup } from "#core/startup/startup";
import { type TextKey, text } from "#core/texts/texts";
import { LogActions, type SyncStep, SyncSteps } from "#core/vocabulary/enums";
import { ownValue } from "#toolkit/objects";

/** How far the native side is: what it works on, and how much of that is done. */
export interface NativeProgress {
  step: SyncStep;
  items: { itemName: string; itemCount: number; totalItemCount?: number | null }[];
}

export interface SyncProgressInfo {
  syncStep: SyncStep;
  items: { itemName: string; itemsSynchronized: number; totalItemCount: number | null | undefined }[];
}

/** What the native side tells while it works. A message with none of these keys is the end, and the result. */
export interface NativeMessage {
  progress?: NativeProgress;
  /** A model has been imported. */
  entityData?: { entityName: string; syncRecordIds?: string[] };
  /** A step of a full run begins or ends. */
  syncStepData?: { step: SyncStep; isStart?: boolean };
  isStopped?: boolean;
}

const exported: Readonly<Record<string, TextKey>> = {
  [LogActions.Create]: "Sys.SyncProgress.ExportCreatedRecords",
  [LogActions.Update]: "Sys.SyncProgress.ExportUpdatedRecords",
  [LogActions.Delete]: "Sys.SyncProgress.ExportDeletedRecords",
};

/** So few changes are sent before anybody has read their number. */
const fewChanges = 100;

/** Progress as synchronizations tell it. Only developers see all that goes on at once. */
export function syncProgressInfo({ step, items }: NativeProgress): SyncProgressInfo {
  const isExport = step === SyncSteps.ExportData;
  const shown = startup.isDevMode() ? items : items.slice(0, 1);
  return {
    syncStep: step,
    items: shown.map(({ itemName, itemCount, totalItemCount }) => {
      const key = isExport ? (ownValue(exported, itemName) as TextKey | undefined) : undefined;
      const isTold = !isExport || Number(totalItemCount) > fewChanges;
      return {
        itemName: key ? text(key) : itemName,
        itemsSynchronized: itemCount,
        totalItemCount: isTold ? totalItemCount : undefined,
      };
    }),
  };
}
