import { featureUtils } from "#core/application/featureUtils";
import { ComparisonTypes, type QueryConflictResolutionStrategy, SystemColumnName } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { findDescribed } from "#data/models/systemModels";
import { applicationConfig } from "#structure/applicationConfig";
import type { ImportItem, Manifest } from "#structure/manifest";
import { type Answers, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { deepCopy, ownValue } from "#toolkit/objects";
import { readMoment } from "../changeLog/sentChanges";
import { DataServiceModelLoader } from "../loading/dataServiceModelLoader";
import type { BaseModelDataLoader, ModelFilters } from "../loading/modelDataLoader";
import { ODataModelLoader } from "../loading/odataModelLoader";
import { BaseSyncModule } from "../runs/baseSyncModule";
import type { SyncConfig, SyncRun } from "../runs/syncRun";
import { findFileColumn, importedColumns } from "./importedColumns";
import { ModelDataSaveManager } from "./saveManager";
import { DataImportSyncItem } from "./syncItem";

export type ImportItems = (string | ImportItem)[];

export interface DataSyncConfig extends SyncConfig {
  /** The models, in this order. */
  modelNames?: readonly string[] | null;
  /** How they are imported, in place of what the manifest says. */
  modelDataImportConfig?: ImportItems | null;
  /** The columns to import, by model. */
  modelColumns?: Readonly<Record<string, readonly string[]>> | null;
  ignoreModelFilters?: boolean;
  ignoreBinaryData?: boolean;
  shouldCalculateTotal?: boolean;
  insertConflictResolutionStrategy?: QueryConflictResolutionStrategy | null;
  pageSize?: number | null;
  pagesPerLoad?: number | null;
  useSkipToken?: boolean | null;
  /** No more rows of a model than these. */
  modelDataImportLimit?: number | null;
}

/** What is known of a finished model. */
export interface ModelStatistics {
  columns: string[];
  /** In milliseconds. */
  duration: number;
  totalCount: number;
}

/** One run through the models; the module itself only knows its latest. */
export interface DataSync<Config extends DataSyncConfig = DataSyncConfig> {
  readonly config: Config;
  readonly run: SyncRun;
  readonly modelDataImportConfig: ImportItems;
  /** The models that are still to come. */
  modelNames: string[];
  readonly syncItems: Record<string, DataImportSyncItem>;
  readonly syncStatistics: { modelData: Record<string, ModelStatistics> };
  /** The server's time at the start, the same for all models. */
  serverDate: Date | null;
}

/**
 * Goes through models one after the other and makes their tables agree with the server. Scripts that replace an operation know
 * nothing of runs: what they call without one is about the latest.
 */
@published("Quovane.Sync.BaseDataSyncModule", { ownStatics: { latestSync: () => null } })
export class BaseDataSyncModule extends BaseSyncModule {
  declare static latestSync: DataSync | null;

  static get modelDataImportConfig(): ImportItems | null {
    return this.latestSync?.modelDataImportConfig ?? null;
  }

  static get modelNames(): string[] {
    return this.latestSync?.modelNames ?? [];
  }

  static get syncItems(): DataSync["syncItems"] {
    return this.latestSync?.syncItems ?? {};
  }

  static get syncStatistics(): DataSync["syncStatistics"] | null {
    return this.latestSync?.syncStatistics ?? null;
  }

  static get serverDate(): Date | null {
    return this.latestSync?.serverDate ?? null;
  }

  static override doSynchronize(config: DataSyncConfig, run: SyncRun): void {
    void run.work(async () => {
      const modelDataImportConfig = sortItems(config.modelDataImportConfig);
      const sync: DataSync = {
        ...{ config, run, modelDataImportConfig, modelNames: [], syncItems: {}, serverDate: null },
        syncStatistics: { modelData: {} },
      };
      this.latestSync = sync;
      sync.modelNames = [...new Set(this.getModelNames(sync))].filter(findDescribed);
      sync.serverDate = await this.readServerDate();
      for (const modelName of sync.modelNames) {
        const item = DataImportSyncItem.create({ modelName });
        sync.syncItems[modelName] = item;
        this.initializeModel(item, sync);
      }
      await this.startSync(sync);
      return [{ statistics: sync.syncStatistics }];
    });
  }

  /** Asked by who remembers it. */
  static async readServerDate(): Promise<Date | null> {
    return null;
  }

  static getModelNames({ config }: DataSync = this.latestSync as DataSync): readonly string[] {
    return config.modelNames ?? [];
  }

  static initializeModel(item: DataImportSyncItem, sync: DataSync = this.latestSync as DataSync): void {
    this.initializeSyncColumns(item, sync);
    this.initializeModelDataLoadManager(item, sync);
    this.initializeModelDataSaveManager(item, sync);
  }

  static initializeSyncColumns(
    item: DataImportSyncItem,
    { config, modelDataImportConfig }: DataSync = this.latestSync as DataSync,
  ): void {
    const isOwn = (given: string | ImportItem) => typeof given === "object" && given?.Name === item.modelName;
    item.dataImportConfig = deepCopy((modelDataImportConfig.find(isOwn) ?? {}) as ImportItem);
    const fileColumn = findFileColumn(item.dataImportConfig);
    if (fileColumn && config.ignoreBinaryData) {
      item.dataImportConfig.SyncColumns =
        item.dataImportConfig.SyncColumns?.filter((column) => column !== fileColumn) ?? [];
    } else if (fileColumn?.ImportBinaryData === true && item.model.hasColumn(fileColumn.Name ?? "")) {
      item.importBinaryDataColumnConfig = fileColumn;
    }
    const given = ownValue(config.modelColumns ?? {}, item.modelName) as readonly string[] | undefined;
    item.syncColumns = importedColumns(item.model, given ?? item.dataImportConfig.SyncColumns);
  }

  static initializeModelDataLoadManager(
    item: DataImportSyncItem,
    { config }: DataSync = this.latestSync as DataSync,
  ): void {
    item.dataLoadManager = this.createLoader(item, item.syncColumns, config);
  }

  static createLoader(
    { modelName }: DataImportSyncItem,
    syncColumns: string[],
    { pageSize, pagesPerLoad, useSkipToken, modelDataImportLimit }: DataSyncConfig,
  ): BaseModelDataLoader {
    return this.getModelDataLoaderClass().create({
      ...{ modelName, syncColumns, useSkipToken: useSkipToken === true },
      modelDataImportLimit: Number(modelDataImportLimit) || null,
      ...(pageSize && { pageSize }),
      ...(pagesPerLoad && { pagesPerLoad }),
    });
  }

  static initializeModelDataSaveManager(item: DataImportSyncItem, _sync?: DataSync): void {
    const { modelName, syncColumns } = item;
    item.dataSaveManager = ModelDataSaveManager.create({ modelName, syncColumns });
  }

  static getModelDataLoaderClass(): typeof BaseModelDataLoader {
    return featureUtils.useDataServiceImport() ? DataServiceModelLoader : ODataModelLoader;
  }

  /** Some rows can be seen by a user who can't see the record to which they belong. */
  static createAdditionalFilters({ dataImportConfig }: DataImportSyncItem, _sync?: DataSync): Filter[] {
    const parent = dataImportConfig.SyncByParentObjectWithRights;
    if (!parent) return [];
    const property = modelUtils.getSubColumnPath(parent, SystemColumnName.CreatedOn);
    return [Filter.create({ property, compareType: ComparisonTypes.NotEqual, value: null })];
  }

  static createFilters(item: DataImportSyncItem, sync: DataSync): Promise<ModelFilters | null> {
    const { dataImportConfig, dataLoadManager } = item;
    const { ignoreModelFilters } = sync.config;
    const additionalFilters = this.createAdditionalFilters(item, sync);
    return promised((answers) =>
      dataLoadManager.createFilters({ dataImportConfig, additionalFilters, ignoreModelFilters, ...answers }),
    );
  }

  static async startSync(sync: DataSync): Promise<void> {
    for (let name = sync.modelNames.shift(); name !== undefined; name = sync.modelNames.shift()) {
      const item = sync.syncItems[name];
      if (!item || !this.shouldSyncModel(name)) continue;
      item.moment = await readMoment();
      await this.doSyncNextModel(item, sync);
    }
  }

  static shouldSyncModel(modelName: string): boolean {
    return !modelUtils.getClass(modelName)?.IsVirtual;
  }

  static async doSyncNextModel(_item: DataImportSyncItem, _sync?: DataSync): Promise<void> {}

  /** How many rows there are to read; null while nobody is to count them. */
  static async countRows({ dataLoadManager }: DataImportSyncItem, { config }: DataSync): Promise<number | null> {
    const known = dataLoadManager.getTotalCount();
    if (known !== null || config.shouldCalculateTotal === false) return known;
    return promised<number | null>((answers) => dataLoadManager.calculateTotal(answers));
  }

  /** Reads the rows load by load. A run that is to stop does nothing more with them. */
  static async *readLoads({ dataLoadManager }: DataImportSyncItem, { run }: DataSync): AsyncGenerator<BaseModel[]> {
    for (let isLast = false; !isLast; ) {
      const load = await promised<{ records: BaseModel[]; isLast: boolean }>(({ success, ...answers }) =>
        dataLoadManager.load({ ...answers, success: (records, isLast) => success({ records, isLast }) }),
      );
      await run.proceed();
      isLast = load.isLast;
      yield load.records;
    }
  }

  static writeRows(item: DataImportSyncItem, records: readonly BaseModel[]): Promise<void> {
    return promised<void>(({ success, ...endings }) => this.saveModelData(item, records, success, endings));
  }

  /** Calls back when the rows are written. A failure of which nobody else wants to hear ends the run. */
  static saveModelData(
    item: DataImportSyncItem,
    records: readonly BaseModel[],
    callback: () => void,
    endings: Pick<Answers, "failure" | "cancelled"> = { failure: (exception) => this.callFailure(exception) },
  ): void {
    const { insertConflictResolutionStrategy } = this.latestSync?.config ?? {};
    const settings = { insertConflictResolutionStrategy, moment: item.moment };
    if (records.length === 0) callback();
    else item.dataSaveManager.save({ records, ...settings, success: callback, ...endings });
  }
}

/**
 * The caller's list, even if it is none, or the manifest's, in the order of the positions. It is the list itself that is
 * sorted: others read it in this order, too.
 */
function sortItems(given: ImportItems | null | undefined): ImportItems {
  const manifest = applicationConfig.manifest as (Manifest & { ModelDataImportConfig?: ImportItems }) | null;
  const configured = manifest?.SyncOptions?.ModelDataImportConfig ?? manifest?.ModelDataImportConfig;
  const items = given === undefined ? configured : given;
  if (!Array.isArray(items)) return [];
  const placeOf = (item: string | ImportItem) => {
    const position = typeof item === "object" ? item?.Position : undefined;
    return typeof position === "number" && !Number.isNaN(position) ? position : Number.POSITIVE_INFINITY;
  };
  return items.sort((first, second) => {
    const [a, b] = [placeOf(first), placeOf(second)];
    return a === b ? 0 : a - b;
  });
}
