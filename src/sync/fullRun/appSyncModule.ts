/*
 * Decides which steps a full synchronization takes and runs them one after another on a shared
 * `FullRun`. `doSynchronize` stores that run in `latestSync` and hands over to the native side or
 * to the scripts. By script, `getSyncSteps` gives the outer list, and its step
 * `continueSyncBasedOnAppMode` runs an inner list from `getDataSteps`. Both lists read
 * `latestSync`, so it has to be set before they are asked for. Either way the run answers the same
 * three things: whether the export had exceptions, the import's result and the structure.
 */
import { featureUtils } from "#core/application/featureUtils";
import { SyncException, SyncExceptionTypes } from "#core/failures/exceptions";
import { asyncOperationsQueueManager } from "#core/operations/asyncOperation";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { AuthenticationType, SyncSteps } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { loginManager } from "#remote/signIn/loginManager";
import { features } from "#structure/features";
import { endSilently, isSilence, promised, run as runCallback } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { ErrorLogManager } from "../errorLog/errorLogManager";
import { DataExportSyncModule } from "../export/dataExportSyncModule";
import { DataImportSyncModule } from "../import/dataImport";
import { DataMergeSyncModule } from "../import/dataMerge";
import { NativeSynchronization } from "../nativeRun/nativeSynchronization";
import { Handler } from "../runs/handler";
import type { SyncRun } from "../runs/syncRun";
import { SystemDataImportSyncModule } from "../systemDataImport";
import { dataSteps } from "./dataSteps";
import { type AppSyncConfig, FullRun, type FullRunConfig, type ImportResult, type RunPart } from "./fullRun";
import { shouldUseOldSyncStep } from "./nativeStructure";
import { type PublishedStep, withSteps } from "./steps";
import { structureSteps } from "./structureSteps";

/**
 * These functions take the `FullRun`, while the statics that `withSteps` makes of them are called
 * with callbacks. The last two are declared at the end of the file, which works because function
 * declarations are hoisted.
 */
const steps = { ...structureSteps, ...dataSteps, executeAdditionalSyncModules, updateLastSyncDate };
type StepName = keyof typeof steps | "continueSyncBasedOnAppMode";

/**
 * An unmet condition gives an empty list, so spreading `when(false, "login")` adds nothing.
 */
const when = (condition: boolean, ...names: StepName[]) => (condition ? names : []);

/**
 * Brings the application up to date with the server: its structure, its system data, and the records of both sides. The
 * statics tell of the latest run.
 */
@published("Quovane.Sync.AppSyncModule", { also: ["Quovane.AppSyncModule"] })
export class AppSyncModule extends withSteps(steps) {
  /**
   * Stays when the run has ended, so its results can still be read and the next run can start from
   * its structure.
   */
  static override latestSync: FullRun | null = null;
  static handler: Handler | null = null;
  /**
   * Kept from run to run. Adding under a name that is taken replaces the module but keeps its
   * place in the order.
   */
  private static readonly syncModules = new Map<string, RunPart>();

  static get hasExportExceptions(): boolean {
    return this.latestSync?.hasExportExceptions ?? false;
  }

  static get dataImportSyncModuleSyncResult(): ImportResult | null {
    return this.latestSync?.importResult ?? null;
  }

  /** The structure that the latest run worked with. */
  static getAppSyncConfig(): AppSyncConfig | null {
    return this.latestSync?.appSyncConfig ?? null;
  }

  static getHandler(): Handler {
    this.handler ??= Handler.create();
    return this.handler;
  }

  /** The configuration sets its own in the middle of the first run. */
  static setHandler(handler: Handler): void {
    // `doSynchronize` gave the options to the handler of that moment, so one that comes in the
    // middle of a run needs them passed on. Before the first run they are null.
    this.handler = handler;
    handler.syncOptions = this.latestSync?.syncOptions ?? null;
  }

  static addSyncModule(moduleName: string, module: RunPart): void {
    this.syncModules.set(moduleName, module);
  }

  static removeSyncModule(moduleName: string): void {
    this.syncModules.delete(moduleName);
  }

  static getSyncModules(): RunPart[] {
    return [...this.syncModules.values()];
  }

  /** One run at a time: a second one is refused at once. */
  static override synchronize(config: FullRunConfig): void {
    // The refusal goes to the second caller's `failure`; `latestSync` stays with the run under
    // way.
    if (this.getIsRunning()) {
      runCallback(config.failure, config.scope, [SyncException.create({ type: SyncExceptionTypes.Running })]);
    } else super.synchronize(config);
  }

  static override doSynchronize(config: FullRunConfig, run: SyncRun<FullRunConfig>): void {
    // Takes the structure of the previous run, so this must come before `latestSync` is replaced.
    const sync = new FullRun(run, this.getAppSyncConfig(), this);
    this.latestSync = sync;
    this.getHandler().syncOptions = sync.syncOptions;
    runCallback(config.startSync, config.scope, []);
    void run.work(async () => {
      // The native side needs its feature turned on and no step that scripts must do. With the
      // feature off, the second question isn't asked.
      const isNative = (await featureUtils.loadUseNativeFullSynchronization()) && !(await isMadeByScripts(sync));
      return isNative ? synchronizeNatively(sync) : this.synchronizeByScript(sync);
    });
  }

  private static async synchronizeByScript(sync: FullRun): Promise<unknown[]> {
    // Who leaves a page doesn't cancel what the run has begun there.
    asyncOperationsQueueManager.disable();
    try {
      await this.callInOrder(sync, this.getSyncSteps());
    } finally {
      // A run that is no longer current leaves the queue alone, since a newer one may have
      // disabled it for itself.
      if (sync.run.isCurrent()) asyncOperationsQueueManager.enable();
    }
    return [sync.hasExportExceptions, sync.importResult, sync.appSyncConfig];
  }

  private static async callInOrder(sync: FullRun, names: readonly StepName[]): Promise<void> {
    // `proceed` comes before each step, so a stopped run begins no further one. The step is looked
    // up on the class when its turn comes. It gets one callback for going on and one for
    // cancelling, but none for failure: that is reported to the run itself.
    for (const name of names) {
      await sync.run.proceed();
      const step = this[name] as PublishedStep;
      await promised<void>(({ success, cancelled }) => step.call(this, success, cancelled));
    }
  }

  static override stop(): void {
    super.stop();
    // These are stopped whichever step the run has reached.
    for (const module of [
      DataImportSyncModule,
      DataMergeSyncModule,
      DataExportSyncModule,
      SystemDataImportSyncModule,
    ]) {
      module.stop();
    }
  }

  static getShouldRelogin(): boolean {
    const isOff = features.getIsEnabled("MobileDisableSyncRelogin");
    return !isOff && loginManager.AuthType === AuthenticationType.Internal;
  }

  static getSyncSteps(): StepName[] {
    const { Structure, ImportData, ImportInitialData } = SyncSteps;
    const sync = this.latestSync as FullRun;
    sync.isToSignIn = this.getShouldRelogin();
    // With structure available and no new sign-in, the list begins getSystemInfo, syncFeatures,
    // syncStructure, loadAppStructure; without structure, loadAppConfig replaces the middle two.
    // The date comes last, so a run that breaks off earlier doesn't record one.
    return [
      "getSystemInfo",
      ...when(sync.isToSignIn, "logout", "login"),
      ...when(sync.isAvailable(Structure), "syncFeatures", "syncStructure"),
      ...when(!sync.isAvailable(Structure), "loadAppConfig"),
      "loadAppStructure",
      "syncSystemData",
      "loadSyncExtensions",
      ...when(!sync.syncOptions.withoutCustomSchemas, "loadCustomSchemas"),
      "continueSyncBasedOnAppMode",
      "executeAdditionalSyncModules",
      ...when(sync.isAvailable(ImportData) || sync.isAvailable(ImportInitialData), "updateLastSyncDate"),
    ];
  }

  /** The mode is known for certain only now that this run has brought the settings. */
  static getDataSteps(): StepName[] {
    const sync = this.latestSync as FullRun;
    const canExport = sync.isAvailable(SyncSteps.ExportData);
    if (featureUtils.isHybridMode()) {
      return [
        ...when(canExport && !applicationUtils.isAppEmpty(), "syncExportData"),
        ...when(sync.isAvailable(SyncSteps.ImportInitialData), "loadHybridModeModels"),
      ];
    }
    if (applicationUtils.isOnlineMode()) return when(canExport, "syncExportData");
    const canImport = sync.isAvailable(SyncSteps.ImportData);
    // Read before these steps run, so what a first import brings doesn't count yet. Without data
    // there are at most export and import. With data and all steps available, the order is
    // duplicates' history, export, import, merge, erasing duplicates. `exportOnly` drops the
    // import alone.
    const hasData = applicationUtils.isAppSynchronized();
    return [
      ...when(hasData && canImport, "loadDuplicatesHistory"),
      ...when(canExport, "syncExportData"),
      ...when(canImport && sync.syncOptions.exportOnly !== true, "syncImportData"),
      ...when(hasData && sync.isAvailable(SyncSteps.MergeData), "syncMergeData"),
      ...when(hasData && canImport, "eraseDuplicates"),
    ];
  }

  static continueSyncBasedOnAppMode(next: () => void, cancelled?: () => void): void {
    const sync = this.latestSync as FullRun;
    // The inner list runs within this one step of the outer list, which goes on when `next` is
    // called. A silent error isn't made a failure of the run, but `cancelled` is called for it as
    // well.
    this.callInOrder(sync, this.getDataSteps()).then(next, (error) => {
      if (!isSilence(error)) sync.run.fail(error);
      cancelled?.();
    });
  }

  /** Ends the run with a failure. */
  static handleException(exception: unknown): void {
    void this.latestSync?.endByFailure(exception);
  }

  static callPrepareSynchronizationStep(syncStep: number): void {
    this.latestSync?.tell("prepareSynchronizationStep", { syncStep });
  }

  static callSynchronizationStepCompleted(syncStep: number): void {
    this.latestSync?.tell("synchronizationStepCompleted", { syncStep });
  }
}

/**
 * If the question itself fails, neither way is taken: the failure is reported here, and the run
 * then ends silently.
 */
async function isMadeByScripts(sync: FullRun): Promise<boolean> {
  try {
    return await shouldUseOldSyncStep();
  } catch (error) {
    if (!isSilence(error)) await sync.fail(error);
    return endSilently();
  }
}

/** The native side does it all; the user's options are none of its business. */
async function synchronizeNatively(sync: FullRun): Promise<unknown[]> {
  await promised((answers) => {
    // A stop from the native side has to stop this run too; `cancelled` then settles the promise,
    // which would otherwise go on waiting.
    const stop = () => {
      sync.run.stop();
      answers.cancelled();
    };
    NativeSynchronization.syncApp({
      ...{ ...answers, stop },
      itemSynchronized: sync.teller("itemSynchronized"),
      prepareSynchronizationStep: sync.teller("prepareSynchronizationStep"),
      synchronizationStepCompleted: sync.teller("synchronizationStepCompleted"),
    });
  });
  sync.hasExportExceptions = await ErrorLogManager.hasConflicts();
  return [sync.hasExportExceptions, sync.importResult, sync.appSyncConfig];
}

/** All at once; the run goes on when the last has succeeded. */
async function executeAdditionalSyncModules(sync: FullRun): Promise<void> {
  // A failing module reports its own failure before its promise rejects. The first rejection ends
  // the waiting, but the other modules aren't stopped here. With no modules added, the step is
  // done at once.
  await Promise.all(
    AppSyncModule.getSyncModules().map((module) =>
      sync.perform(module).catch(async (error) => {
        if (!isSilence(error)) await sync.fail(error);
        endSilently();
      }),
    ),
  );
}

async function updateLastSyncDate({ run }: FullRun): Promise<void> {
  // Set before `getData` is called, because what that answers is what gets saved.
  currentUserInfo.lastSyncDate = new Date(environment.now());
  const data = currentUserInfo.getData();
  try {
    await promised((answers) => mobileSettingsManager.save({ data, ...answers }));
  } catch (error) {
    if (!isSilence(error)) run.fail(error);
    endSilently();
  }
}
