/*
 * Imports models one after another and decides for each which rows to ask for. At the start the
 * models are prepared with their scope, last date and filters, and counted together, which takes
 * those without rows off the list. A model that is left has its rows read and written load by
 * load, then the records that the user sent meanwhile are read again, then files follow, and the
 * scope and date are noted at the end. The steps share their state through the item of the model
 * and the sync of the run, so their order matters.
 */
import { featureUtils } from "#core/application/featureUtils";
import { ComparisonTypes, FilterFunctions, FilterLogicalOperations, SystemColumnName } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { applicationConfig } from "#structure/applicationConfig";
import { promised, run as runCallback } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { isPlainObject, ownValue } from "#toolkit/objects";
import { isAnythingOnItsWay, readSentSince } from "../changeLog/neededRecords";
import { readMoment } from "../changeLog/sentChanges";
import { readImportStart, SyncScheduleManager } from "../dates/scheduleManager";
import { BinaryDataImportSyncModule, type FileImportConfig, type FileProgress } from "../fileImport";
import type { ModelFilters } from "../loading/modelDataLoader";
import { handlerOfRuns } from "../runs/handler";
import { idsAtOnce } from "../serverRecords";
import { slices } from "../slices";
import { BaseDataSyncModule, type DataSync, type DataSyncConfig } from "./dataSyncModule";
import { type ExpandedLookups, withLookups } from "./importedColumns";
import { completeScopes, isScopeImported, noteImportedScope, scopeOf } from "./importedScope";
import type { DataImportSyncItem } from "./syncItem";

export interface DataImportConfig extends DataSyncConfig {
  /** One more filter for a model, by its name. */
  specifiedFilters?: Readonly<Record<string, Filter | null>> | null;
  /** For all models, or by their names. */
  expandLookups?: ExpandedLookups | Readonly<Record<string, ExpandedLookups>>;
  /** Whether all rows are read, not only those that have changed since. */
  ignoreModelLastSyncDate?: boolean;
  /**
   * An import with a key of its own neither compares nor notes the scope of its models.
   */
  lastSyncDateKey?: string | null;
  /**
   * Has an effect only together with modelImported, which receives the records.
   */
  shouldCollectRecords?: boolean;
  synchronizationBegin?: ((progress: { itemName: string; itemCount: number | null }) => void) | null;
  /**
   * The number is the running total of the model, not the size of the last load: two loads of two
   * rows are told as 2 and 4.
   */
  itemSynchronized?: ((progress: { itemsSynchronized: number }) => void) | null;
  importingFile?: ((progress: FileProgress) => void) | null;
  /**
   * The records are left out for a model that counting found to have no rows. They are an empty
   * array when rows came but weren't collected.
   */
  modelImported?: ((modelName: string, records?: BaseModel[]) => void) | null;
}

type Import = DataSync<DataImportConfig>;

/**
 * Copies the server's rows into the local tables: of each model those that have changed since its last import. What a model's
 * next import begins with is written when all of its rows are here, so that one that was cut off is repeated.
 */
@published("Quovane.Sync.DataImportSyncModule", { also: ["Quovane.DataImportSyncModule"] })
export class DataImportSyncModule extends BaseDataSyncModule {
  static override getModelNames(
    { config, modelDataImportConfig }: Import = this.latestSync as Import,
  ): readonly string[] {
    // Names given by the caller win over the configuration, including its Ignore marks. An empty
    // list counts as given, too.
    if (config.modelNames) return config.modelNames;
    return modelDataImportConfig.flatMap((item) => {
      if (typeof item === "string") return item;
      // The empty array makes flatMap drop the entry. That covers entries that are null, have no
      // name or are ignored.
      return item?.Name && item.Ignore !== true ? item.Name : [];
    });
  }

  static override readServerDate(): Promise<Date | null> {
    return readImportStart();
  }

  static override initializeModel(item: DataImportSyncItem, sync: Import = this.latestSync as Import): void {
    super.initializeModel(item, sync);
    const { modelName } = item;
    // Each model gets its own copy of the date, so that a change to one can't shift the others.
    const serverDate = sync.serverDate && new Date(sync.serverDate);
    item.syncScheduleManager = SyncScheduleManager.create({ modelName, key: sync.config.lastSyncDateKey, serverDate });
  }

  /**
   * The sync falls back on the latest one because replacements of this method may call the base
   * with the item alone. Lookup columns are added to the finished list: after Name, Account, Id,
   * CreatedOn and ModifiedOn follows Account.Name.
   */
  static override initializeSyncColumns(item: DataImportSyncItem, sync: Import = this.latestSync as Import): void {
    super.initializeSyncColumns(item, sync);
    item.syncColumns = withLookups(item.model, item.syncColumns, this.getExpandedLookups(item.modelName, sync));
  }

  static override initializeModelDataSaveManager(
    item: DataImportSyncItem,
    sync: Import = this.latestSync as Import,
  ): void {
    super.initializeModelDataSaveManager(item, sync);
    item.dataSaveManager.shouldInsertLookups = Boolean(this.getExpandedLookups(item.modelName, sync));
  }

  /**
   * An object is read by model name, and a model it doesn't name gets no lookups, without a look
   * at the configuration. Any other value given, such as a list, holds for all models. If nothing
   * is given, the application's configuration decides, but only in hybrid mode.
   */
  static getExpandedLookups(modelName: string, { config: { expandLookups } }: Import): ExpandedLookups {
    if (isPlainObject(expandLookups)) return ownValue(expandLookups, modelName) as ExpandedLookups;
    if (expandLookups || !featureUtils.isHybridMode()) return expandLookups as ExpandedLookups;
    const item = applicationConfig.getModelDataImportConfig(modelName);
    return typeof item === "object" ? item?.ExpandLookups : null;
  }

  static override createAdditionalFilters(
    item: DataImportSyncItem,
    sync: Import = this.latestSync as Import,
  ): Filter[] {
    const specified = specifiedFilter(item, sync);
    // Kept on the item because importFiles later limits the files by the same filter. It is null
    // when there is no last date, and the next line then leaves it out.
    item.lastSyncDateFilter = changedSince(item);
    const own = [specified, item.lastSyncDateFilter].filter((filter) => filter instanceof Filter);
    return [...own, ...super.createAdditionalFilters(item, sync)];
  }

  static override async startSync(sync: Import): Promise<void> {
    const items = Object.values(sync.syncItems).filter(({ model }) => !model.IsVirtual);
    // Has to come before the models are prepared, since they are compared with the scopes noted so
    // far.
    await completeScopes();
    await Promise.all(items.map((item) => this.prepareModel(item, sync)));
    await this.calculateTotalForAllModels(items, sync);
    // Models without changed rows are off the list by now, so the base won't get to them. Their
    // files are asked for here, as an earlier import may have written the rows and ended before
    // the files came.
    for (const item of items) {
      const isDone = !sync.modelNames.includes(item.modelName);
      if (isDone && this.shouldSyncModel(item.modelName)) await this.importFiles(item, sync);
    }
    await super.startSync(sync);
  }

  /**
   * Works out which rows of a model to ask for. If the configuration wants more than was imported,
   * say Account besides Name, the last date stays unset and all rows are read. The date must be
   * known before the filters are created, because they are built from it.
   */
  static async prepareModel(item: DataImportSyncItem, sync: Import): Promise<void> {
    item.scope = isAsConfigured(sync) ? scopeOf(item) : null;
    const isGrown = item.scope !== null && !(await isScopeImported(item.modelName, item.scope));
    if (!sync.config.ignoreModelLastSyncDate && !isGrown) {
      item.lastSyncDate = await promised((answers) => item.syncScheduleManager.getLastSyncDate(answers));
    }
    item.filters = await this.createFilters(item, sync);
    item.dataLoadManager.filters = item.filters;
  }

  /** Counts the rows of all models in one request. Those without any are done. */
  static async calculateTotalForAllModels(items: readonly DataImportSyncItem[], sync: Import): Promise<void> {
    const { config, syncItems } = sync;
    const loader = this.getModelDataLoaderClass();
    // When counting is unwanted or impossible for several models at once, the list stays as it is
    // and no model is dropped here.
    if (config.shouldCalculateTotal === false || items.length === 0) return;
    if (!loader.canCalculateTotalForMultipleModels()) return;
    const modelNames = items.map(({ modelName }) => modelName);
    const counts = await promised<Record<string, number>>((answers) =>
      loader.calculateTotalForMultipleModels?.({ modelNames, syncItems, isCancelable: false, ...answers }),
    );
    for (const { modelName, dataLoadManager } of items) {
      const count = ownValue(counts, modelName);
      if (count) {
        dataLoadManager.setTotalCount(Number(count));
        continue;
      }
      // A new array is made because getModelNames may have handed out the caller's own, which must
      // not shrink.
      sync.modelNames = sync.modelNames.filter((name) => name !== modelName);
      runCallback(config.modelImported, config.scope, [modelName]);
    }
  }

  /**
   * Both the base and the handler of runs must agree. The check also guards the files of models
   * that have no changed rows.
   */
  static override shouldSyncModel(modelName: string): boolean {
    return super.shouldSyncModel(modelName) && handlerOfRuns().shouldImportModel(modelName);
  }

  static override async doSyncNextModel(
    item: DataImportSyncItem,
    sync: Import = this.latestSync as Import,
  ): Promise<void> {
    const { config, run } = sync;
    const tell = (callback: unknown, progress: object) => runCallback(callback as () => void, config.scope, [progress]);
    item.syncScheduleManager.start();
    // Gives a run that was stopped the chance to end before the server is asked for this model.
    await run.proceed();
    const itemCount = await this.countRows(item, sync);
    // Only an exact 0 skips the reading. The steps after it still take place, so the date of a
    // model without rows moves on as well.
    if (itemCount !== 0) {
      tell(config.synchronizationBegin, { itemName: item.model.Caption || item.modelName, itemCount });
      // The loads are written one after another in the order in which they come; progress is told
      // before each is written.
      for await (const records of this.readLoads(item, sync)) {
        this.collectRows(item, records, config);
        tell(config.itemSynchronized, { itemsSynchronized: item.recordsImported });
        await this.writeRows(item, records);
      }
    }
    // Must come before the files and the finish: it sets the moment that the files are imported
    // with, and isOutrun, which decides whether the date may be noted.
    await this.readSentMeanwhile(item, sync);
    await this.importFiles(item, sync);
    await this.finishModel(item, sync);
  }

  /**
   * Also counts the records that are read a second time. Four rows and one of them again make a
   * total of 5, though only 4 were announced.
   */
  static collectRows(item: DataImportSyncItem, records: readonly BaseModel[], config: DataImportConfig): void {
    item.recordsImported += records.length;
    // Kept for nobody, the rows of a large model would fill the memory.
    const isCollecting =
      config.modelImported && (config.shouldCollectRecords || item.importBinaryDataColumnConfig !== null);
    if (isCollecting) item.records.push(...records);
  }

  /**
   * What the user has saved since the rows were asked for was left alone, and the server has it by now. What others wrote into
   * these records may be older than that, so that no later import would ask for it.
   */
  static async readSentMeanwhile(item: DataImportSyncItem, sync: Import): Promise<void> {
    // Reading and writing take time in which the user may send more, so the loop ends only when a
    // look finds nothing new.
    for (;;) {
      // First: what arrives from now on is among what was sent.
      item.isOutrun = await isAnythingOnItsWay(item.modelName);
      // Taken before the records are looked up. What is sent during the lookup is then later than
      // this moment and falls to the next round, which starts from here.
      const moment = await readMoment();
      const ids = await readSentSince(item.modelName, item.moment ?? moment);
      item.moment = moment;
      if (ids.length === 0) return;
      // The ids are asked for in portions, which keeps the list in a single filter bounded.
      for (const funcArgs of slices(ids, idsAtOnce)) {
        const property = item.model.PrimaryColumnName ?? "Id";
        const additionalFilters = [Filter.create({ property, funcType: FilterFunctions.In, funcArgs })];
        const loader = this.createLoader(item, item.syncColumns, {});
        // These records are wanted by their ids alone, so the model's own filters are left aside.
        // The loader is a new one, and the item's keeps its filters.
        loader.filters = await promised<ModelFilters | null>((answers) =>
          loader.createFilters({ additionalFilters, ignoreModelFilters: true, ...answers }),
        );
        const records = await promised<BaseModel[]>((answers) => loader.load(answers));
        // A stop that came while the records were on their way takes effect here, before they are
        // written.
        await sync.run.proceed();
        this.collectRows(item, records, sync.config);
        await this.writeRows(item, records);
      }
    }
  }

  static async importFiles(item: DataImportSyncItem, { config, run }: Import): Promise<void> {
    if (!item.importBinaryDataColumnConfig) return;
    await promised<void>((answers) => {
      const files: FileImportConfig = {
        modelName: item.modelName,
        binaryColumnName: item.importBinaryDataColumnConfig?.Name ?? "",
        binaryColumnConfig: item.importBinaryDataColumnConfig,
        filters: item.lastSyncDateFilter,
        isRepeated: item.recordsImported === 0,
        runType: run.runType,
        moment: item.moment,
        importingFile: (progress) => runCallback(config.importingFile, config.scope, [progress]),
        ...answers,
        // A stop during the files ends the whole run, not just the files. The promise is settled
        // as cancelled so that the model doesn't go on to be finished.
        stopSync: () => {
          run.stop();
          answers.cancelled();
        },
      };
      BinaryDataImportSyncModule.synchronize(files);
    });
  }

  static async finishModel(item: DataImportSyncItem, sync: Import): Promise<void> {
    const { config, run, syncStatistics } = sync;
    const { modelName, syncColumns: columns, syncScheduleManager, recordsImported: totalCount } = item;
    syncStatistics.modelData[modelName] = { columns, duration: syncScheduleManager.stop(), totalCount };
    // Who wants to stop gets a finished model; a later run doesn't want to hear of this one any more.
    if (!run.isCurrent()) await run.proceed();
    // With a specified filter only some rows came, and a date would hide the others from the next
    // import. Only an explicit false has the date noted in spite of the filter; true or no value
    // doesn't.
    const isDated = config.ignoreModelLastSyncDate === false || !specifiedFilter(item, sync);
    // While something of the user's was still on its way, rows may have been left alone. Keeping
    // the old date lets the next import ask for them again.
    if (isDated && !item.isOutrun) {
      // If the run ends between these two steps, the next import finds the new scope with the old
      // date. It reads some rows twice but misses none, since all of them are already written.
      if (item.scope) await noteImportedScope(modelName, item.scope);
      await promised<void>((answers) => syncScheduleManager.updateLastSyncDateRecord(answers));
    }
    runCallback(config.modelImported, config.scope, [modelName, item.records]);
    // Frees the records once they are handed over. A new array is set instead of emptying the old
    // one, which the receiver may have kept.
    item.records = [];
  }
}

/** Some importers say by themselves what they want of a model. */
const isAsConfigured = ({ config }: Import) => !config.modelColumns && !config.lastSyncDateKey;

function specifiedFilter({ modelName }: DataImportSyncItem, { config }: Import): unknown {
  return ownValue(config.specifiedFilters ?? {}, modelName);
}

function changedSince({ lastSyncDate: value, dataImportConfig }: DataImportSyncItem): Filter | null {
  if (!value) return null;
  // Includes the date itself: a row modified at exactly that moment is read twice rather than
  // missed.
  const compareType = ComparisonTypes.GreaterOrEqual;
  // Historical columns replace ModifiedOn, they don't add to it. With several, a change in any one
  // of them is enough for the row to come.
  const columns = dataImportConfig.HistoricalColumns ?? [SystemColumnName.ModifiedOn];
  const filters = columns.map((property) => Filter.create({ property, compareType, value }));
  return filters.length === 1 ? (filters[0] as Filter) : Filter.group(filters, FilterLogicalOperations.Or);
}
