import { featureUtils } from "#core/application/featureUtils";
import { type SyncStep, SyncSteps } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { Filter } from "#data/filters/filter";
import { applicationConfig } from "#structure/applicationConfig";
import { promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import { ErrorLogManager, type ExportFailure } from "../errorLog/errorLogManager";
import type { ExportConfig } from "../export/changeExport";
import { DataExportSyncModule } from "../export/dataExportSyncModule";
import { type DataImportConfig, DataImportSyncModule } from "../import/dataImport";
import { type DataMergeConfig, DataMergeSyncModule } from "../import/dataMerge";
import { type NativeImport, type NativeListeners, NativeSynchronization } from "../nativeRun/nativeSynchronization";
import type { FullRun, ImportResult, SyncOptions } from "./fullRun";
import { beginHistory, eraseMerged, readMerges } from "./mergedRecords";

/** The steps that bring the device's records and the server's together. */
export const dataSteps = {
  loadDuplicatesHistory: readMerges,

  async syncExportData(sync: FullRun): Promise<void> {
    const syncStep = SyncSteps.ExportData;
    sync.tell("prepareSynchronizationStep", { syncStep });
    const config: ExportConfig = {
      appMetadata: sync.appSyncConfig?.appMetadata as ExportConfig["appMetadata"],
      areMergesRead: sync.mergesReadOn !== null,
      synchronizationBegin: sync.teller("synchronizationBegin"),
      itemSynchronized: sync.teller("itemSynchronized"),
    };
    if (featureUtils.useNativeExport()) {
      const { itemSynchronized } = config;
      await promised((answers) => NativeSynchronization.export({ itemSynchronized, ...answers } as NativeListeners));
      sync.hasExportExceptions = await ErrorLogManager.hasLogs();
    } else {
      const refused = await sync.perform<ExportFailure[] | undefined>(DataExportSyncModule, config);
      if (refused?.length) sync.hasExportExceptions = true;
    }
    sync.tell("synchronizationStepCompleted", { syncStep });
  },

  async syncImportData(sync: FullRun): Promise<void> {
    if (!applicationUtils.isAppSynchronized()) await beginHistory();
    const importingFile = sync.teller("importingFile", SyncSteps.ImportFile);
    sync.importResult = await importData(sync, SyncSteps.ImportData, { importingFile });
  },

  /** Only of models that are administered by rights can the user lose sight of records. */
  async syncMergeData(sync: FullRun): Promise<void> {
    const items = applicationConfig.manifest?.SyncOptions?.ModelDataImportConfig ?? [];
    const modelNames = items.flatMap((item) =>
      typeof item === "object" && item?.IsAdministratedByRights && item.Name ? item.Name : [],
    );
    if (modelNames.length === 0) return;
    const syncStep = SyncSteps.MergeData;
    sync.tell("prepareSynchronizationStep", { syncStep });
    const { useSkipToken, modelDataImportLimit } = importOptions(sync.syncOptions);
    const config: DataMergeConfig = { modelNames, useSkipToken, modelDataImportLimit };
    await sync.perform(DataMergeSyncModule, config);
    sync.tell("synchronizationStepCompleted", { syncStep });
  },

  eraseDuplicates: eraseMerged,

  /** Brings what an application needs that reads everything else from the server when it is shown. */
  async loadHybridModeModels(sync: FullRun): Promise<void> {
    const lookups = (root.SysLookup ?? []) as string[];
    const modelNames = [...new Set([...lookups, ...applicationConfig.getRequiredDataModels()])];
    if (modelNames.length === 0) return;
    const filters = modelNames.map((name) => [name, applicationConfig.getRequiredDataFilter(name)] as const);
    const specifiedFilters = Object.fromEntries(filters.filter(([, filter]) => filter)) as Record<string, Filter>;
    const config = { modelNames, specifiedFilters, ignoreModelLastSyncDate: false };
    // The native side knows the filters by itself.
    const ofNative = { includeRequiredDataFilter: true, includeExpandLookups: true };
    await importData(sync, SyncSteps.ImportInitialData, config, ofNative);
  },
};

async function importData(
  sync: FullRun,
  syncStep: SyncStep,
  given: DataImportConfig,
  ofNative: NativeImport = {},
): Promise<ImportResult> {
  sync.tell("prepareSynchronizationStep", { syncStep });
  const config = {
    ...importOptions(sync.syncOptions),
    synchronizationBegin: sync.teller("synchronizationBegin", syncStep),
    itemSynchronized: sync.teller("itemSynchronized", syncStep),
    ...given,
  };
  const result = featureUtils.useNativeImport()
    ? await promised<unknown>((answers) =>
        NativeSynchronization.import({ ...config, ...ofNative, ...answers } as NativeImport),
      )
    : await sync.perform<ImportResult>(DataImportSyncModule, config as DataImportConfig);
  sync.tell("synchronizationStepCompleted", { syncStep });
  return result as ImportResult;
}

/** What the caller says counts, even if it is nothing; then the manifest. */
function importOptions(given: SyncOptions) {
  const configured = applicationConfig.manifest?.SyncOptions ?? {};
  const first = <T>(...values: T[]) => values.find((value) => value !== undefined);
  return {
    pageSize: first(given.importPageSize, configured.ImportPageSize, 100),
    pagesPerLoad: first(given.pagesInImportTransaction, configured.PagesInImportTransaction, 5),
    useSkipToken: first(given.useSkipToken, configured.UseSkipToken),
    modelDataImportLimit: first(given.modelDataImportLimit, configured.ModelDataImportLimit),
  };
}
