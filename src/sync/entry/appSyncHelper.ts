/*
 * Queues one full synchronization with the sync manager and turns its events into texts for the
 * caller's progress callback. The beginning of a step leaves its step, item count and caption on
 * the instance, and later events without a list of items are worded from those, so the order of
 * events matters. Usage logging is switched off before the run is queued and on again by whichever
 * end callback comes. The message methods call one another through the instance, so replacing one
 * changes the texts built on it.
 */
import type { Exception } from "#core/failures/exception";
import { type SyncStep, SyncSteps, WebRequestTimeouts } from "#core/vocabulary/enums";
import { SysLogManager } from "#database/usage/sysLogManager";
import type { SyncProgress } from "#device/facades/syncService";
import { Ajax } from "#remote/requests/ajax";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { syncManager } from "../queue/syncManager";
import type { RunType } from "../runs/syncRun";
import { itemText, lineBreak, prepareText, type StepProgress, stepText } from "./progressTexts";

export interface FullSyncConfig {
  syncOptions?: Record<string, unknown>;
  runType?: RunType;
  /** Gets nothing when a step is done. */
  progress?: ((progressInfo?: SyncProgress) => void) | null;
  success?: ((hasExportExceptions?: boolean) => void) | null;
  failure?: ((exception: Exception) => void) | null;
  stopSync?: (() => void) | null;
  /** Runs in place of the others when the run was dropped before its turn. */
  cancelled?: (() => void) | null;
  scope?: unknown;
}

/** One full synchronization in this page, with its progress as texts for the user. */
@published("Quovane.AppSyncHelper")
export class AppSyncHelper extends Base {
  currentSyncStep: SyncStep | null | undefined = undefined;
  currentSyncItemCount: number | null | undefined = undefined;
  /** The caption of the model that is under way. */
  currentSyncItemName = "";
  completedSyncSteps: SyncStep[] = [];

  synchronize(config: FullSyncConfig): void {
    const { syncOptions, runType, scope } = config;
    const progress = (...info: SyncProgress[]) => run(config.progress, scope, info);
    // The text is made at the moment of the event, so the instance must already hold the new step,
    // name and count when this is called.
    const tell = (given: StepProgress) =>
      progress({ step: this.currentSyncStep, message: this.getProgressMessage(given) });
    /** However it ends, the usage statistics go on. */
    const end =
      (callback: ((...results: never[]) => void) | null | undefined) =>
      (...results: unknown[]) => {
        // Logging is on again before the caller hears of the end, so whatever the callback does no
        // longer falls under the switch-off.
        SysLogManager.disableLog = false;
        run(callback as () => void, scope, results);
      };
    Ajax.setTimeout(WebRequestTimeouts.Ajax);
    SysLogManager.disableLog = true;
    // A structure step completed in an earlier run would otherwise still count for this one.
    this.completedSyncSteps = [];
    syncManager.runAppSyncModule({
      ...{ syncOptions, runType },
      prepareSynchronizationStep: ({ syncStep }: StepProgress) =>
        progress({ step: syncStep, message: this.getPrepareSyncStepMessage({ syncStep }) }),
      synchronizationBegin: (begun: StepProgress) => {
        this.currentSyncStep = begun.syncStep;
        this.currentSyncItemCount = begun.itemCount;
        this.currentSyncItemName = begun.itemName ?? "";
        tell(begun);
      },
      importingFile: (file: StepProgress) => {
        // Name and count stay as the step's beginning left them; the file changes the step alone.
        this.currentSyncStep = file.syncStep;
        tell(file);
      },
      itemSynchronized: tell,
      synchronizationStepCompleted: ({ syncStep }: { syncStep: SyncStep }) => {
        this.completedSyncSteps.push(syncStep);
        progress();
      },
      success: end(config.success),
      failure: end(config.failure),
      stopSync: end(config.stopSync),
      cancelled: end(config.cancelled),
    });
  }

  isStructureSynchronized(): boolean {
    return this.completedSyncSteps.includes(SyncSteps.Structure);
  }

  getPrepareSyncStepMessage({ syncStep }: StepProgress): string {
    return prepareText(syncStep);
  }

  getSyncStepMessage(itemName: string, syncStep: SyncStep | null | undefined): string {
    return stepText(itemName, syncStep);
  }

  getItemProgressMessage(
    item: StepProgress,
    itemName: string,
    total: number | null | undefined,
    syncStep: SyncStep | null | undefined,
  ): string {
    return itemText(this.getSyncStepMessage(itemName, syncStep), item, total, syncStep);
  }

  /**
   * An event with a list is worded by its items' own names and totals, with a break after each; an
   * empty list gives an empty text. Without a list the remembered values apply: after a beginning
   * with 10 items, an event with 3 done reads "3 from 10".
   */
  getProgressMessage(given: StepProgress): string {
    const { items, syncStep } = given;
    if (!items) {
      const { currentSyncItemName: name, currentSyncItemCount: count, currentSyncStep: step } = this;
      return this.getItemProgressMessage(given, name, count, step);
    }
    return items
      .map((item) => this.getItemProgressMessage(item, item.itemName, item.totalItemCount, syncStep) + lineBreak)
      .join("");
  }
}
