/*
 * Sends the device's waiting changes to the server and brings the server's records to the device,
 * through the native side or the script modules, as the feature switches say. The steps share the
 * FullRun: they take options from its module and leave their outcome in it. The merges are to be
 * read first: the export is told whether that worked, and the erasing does nothing while
 * mergesReadOn is null. Where a step tells of its completion, a failure before that rejects and
 * leaves it untold.
 */
import { featureUtils } from "#core/application/featureUtils";
import { type SyncStep, SyncSteps } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { promised } from "#toolkit/answer";
import { isAnythingWaiting } from "../changeLog/neededRecords";
import { ErrorLogManager, type ExportFailure } from "../errorLog/errorLogManager";
import type { ExportConfig } from "../export/changeExport";
import { DataExportSyncModule } from "../export/dataExportSyncModule";
import { type DataImportConfig, DataImportSyncModule } from "../import/dataImport";
import { type DataMergeConfig, DataMergeSyncModule } from "../import/dataMerge";
import { type NativeImport, type NativeListeners, NativeSynchronization } from "../nativeRun/nativeSynchronization";
import type { FullRun, ImportResult } from "./fullRun";
import { beginHistory, eraseMerged, readMerges } from "./mergedRecords";

/** The steps that bring the device's records and the server's together. */
export const dataSteps = {
  loadDuplicatesHistory: readMerges,

  async syncExportData(sync: FullRun): Promise<void> {
    // Online nothing is left to do, unless the records were on the device before, or the log tells of an earlier run.
    const isOnline = applicationUtils.isOnlineMode() && !featureUtils.isHybridMode();
    if (isOnline && !(await isAnythingWaiting()) && !(await ErrorLogManager.hasLogs())) return;
    const syncStep = SyncSteps.ExportData;
    sync.module.callPrepareSynchronizationStep(syncStep);
    const config: ExportConfig = {
      appMetadata: sync.appSyncConfig?.appMetadata as ExportConfig["appMetadata"],
      areMergesRead: sync.mergesReadOn !== null,
      synchronizationBegin: sync.teller("synchronizationBegin"),
      itemSynchronized: sync.teller("itemSynchronized"),
    };
    if (featureUtils.useNativeExport()) {
      const { itemSynchronized } = config;
      await promised((answers) => NativeSynchronization.export({ itemSynchronized, ...answers } as NativeListeners));
      // What the native export answers is not used; whether conflicts remain is read from the
      // error log instead.
      sync.hasExportExceptions = await ErrorLogManager.hasConflicts();
    } else {
      const refused = await sync.perform<ExportFailure[] | undefined>(DataExportSyncModule, config);
      // An empty list, or none, leaves the flag as it was.
      if (refused?.length) sync.hasExportExceptions = true;
    }
    sync.module.callSynchronizationStepCompleted(syncStep);
  },

  async syncImportData(sync: FullRun): Promise<void> {
    // This has to come before the import: beginHistory does nothing once SysMobileSyncDate holds a
    // row.
    if (!applicationUtils.isAppSynchronized()) await beginHistory();
    // Files are told of under a step of their own, while the rest of this import goes under
    // ImportData.
    const importingFile = sync.teller("importingFile", SyncSteps.ImportFile);
    sync.importResult = await importData(sync, SyncSteps.ImportData, { importingFile });
  },

  async syncMergeData(sync: FullRun): Promise<void> {
    const modelNames = sync.module.getModelsToMerge();
    // Without models neither the beginning nor the end of the step is told.
    if (modelNames.length === 0) return;
    const syncStep = SyncSteps.MergeData;
    sync.module.callPrepareSynchronizationStep(syncStep);
    const { useSkipToken, modelDataImportLimit } = sync.module.prepareImportSyncOptions();
    const config: DataMergeConfig = { modelNames, useSkipToken, modelDataImportLimit };
    await sync.perform(DataMergeSyncModule, config);
    sync.module.callSynchronizationStepCompleted(syncStep);
  },

  eraseDuplicates: eraseMerged,

  async loadHybridModeModels(sync: FullRun): Promise<void> {
    const modelNames = sync.module.getHybridImportModels();
    if (modelNames.length === 0) return;
    const specifiedFilters = sync.module.getRequiredDataFilters(modelNames);
    const config = { modelNames, specifiedFilters, ignoreModelLastSyncDate: false };
    // The native side knows the filters by itself.
    const ofNative = { includeRequiredDataFilter: true, includeExpandLookups: true };
    // The result isn't kept, so importResult stays what syncImportData has made of it.
    await importData(sync, SyncSteps.ImportInitialData, config, ofNative);
  },
};

/**
 * The order of the spreads decides: what is given wins over the module's options, and ofNative
 * wins over both. The answers come last on the native way, so that nothing replaces the callbacks
 * that settle the promise.
 */
async function importData(
  sync: FullRun,
  syncStep: SyncStep,
  given: DataImportConfig,
  ofNative: NativeImport = {},
): Promise<ImportResult> {
  sync.module.callPrepareSynchronizationStep(syncStep);
  const config = {
    ...sync.module.prepareImportSyncOptions(),
    synchronizationBegin: sync.teller("synchronizationBegin", syncStep),
    itemSynchronized: sync.teller("itemSynchronized", syncStep),
    ...given,
  };
  const result = featureUtils.useNativeImport()
    ? await promised<unknown>((answers) =>
        NativeSynchronization.import({ ...config, ...ofNative, ...answers } as NativeImport),
      )
    : await sync.perform<ImportResult>(DataImportSyncModule, config as DataImportConfig);
  sync.module.callSynchronizationStepCompleted(syncStep);
  return result as ImportResult;
}
