/*
 * Brings the rows of one model from the server onto the device, then the rows of the models kept
 * with it, and afterwards erases local rows the server no longer has. An import first settles
 * columns and filters, then hands a config with callbacks to the sync manager and waits for it.
 * The reconciling step lists primary keys on both sides and deletes the difference, sparing
 * records with changes still to be sent. The config is shared along the way: its model names and
 * filters steer both the import and the search for deleted rows. Two helpers at the end combine
 * filters.
 */
import { featureUtils } from "#core/application/featureUtils";
import { arrayUtils } from "#core/collections/arrayUtils";
import type { Exception } from "#core/failures/exception";
import { genGuid } from "#core/values/guid";
import { FilterFunctions, FilterLogicalOperations, ProxyType, SyncPriority } from "#core/vocabulary/enums";
import { Filter, type FilterConfig } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { modelUtils, primaryColumnOf } from "#data/models/modelUtils";
import { ModelCollection } from "#data/queries/modelCollection";
import { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { dataUtils } from "#data/utilities/dataUtils";
import type { StatementResult } from "#database/executor";
import { recentsDataManager } from "#database/local/recentsDataManager";
import { rowsOf, runSqls } from "#database/runSqls";
import { DeleteBuilder } from "#database/sql/deleteBuilder";
import { keySql } from "#database/sql/models";
import { encodeName } from "#database/sql/names";
import { type AssociationConfig, applicationConfig } from "#structure/applicationConfig";
import { structureLoader } from "#structure/loading/structureLoader";
import { answer, isSilence, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { deepMerge, isEmpty, isPlainObject, ownValue } from "#toolkit/objects";
import type { Store } from "#toolkit/records/store";
import { neededRecordsSql } from "../changeLog/neededRecords";
import { readMoment, type SentMoment } from "../changeLog/sentChanges";
import type { QueuedConfig } from "../queue/queueItem";
import type { OperationConfig } from "../queue/syncManager";
import { syncManager } from "../queue/syncManager";
import { type AssociatedRows, associatedRows, completeRows, modelCacheUtils, nameOf } from "./cacheUtils";

/** Which rows are wanted: those of a filter, all of them, or none. */
export type WantedRows = Filter | null | false;

/**
 * The value false in filters drops the model from the import, while null asks for all of its rows,
 * so the two must not be swapped.
 */
interface ImportParameters {
  columns: string[];
  filters: WantedRows;
}

/**
 * modelColumns and specifiedFilters are keyed by the names listed in modelNames. The same filters
 * are used again after the import to find deleted rows, so they must describe exactly the rows
 * that were asked for.
 */
export interface CacheImportConfig extends QueuedConfig {
  modelNames?: string[];
  modelColumns?: Record<string, string[]>;
  specifiedFilters?: Record<string, Filter | null>;
  /**
   * When this is set, the search for deleted rows is skipped after the import.
   */
  ignoreModelLastSyncDate?: boolean;
  lastSyncDateKey?: string | null;
}

export interface ImportResult {
  /** The rows that came: of the main model a list, of the others a list for each. */
  modified?: unknown;
  /** The identifiers of those that have gone. */
  deleted?: string[];
}

export interface ImportedConfig {
  importConfig: CacheImportConfig;
  importResult: ImportResult | undefined;
  cancellationId?: string | null | undefined;
}

/**
 * An empty knownIds allows nothing to be erased, while a missing one puts no such limit on the
 * rows.
 */
interface KeptModel {
  modelName: string;
  filters: Filter | null | undefined;
  /** Which of its rows were on the device before the server was asked. */
  knownIds?: readonly string[];
}

/**
 * The callbacks are called with scope as their this. An error thrown inside one of the first two
 * is passed to failure as well, because they run within the same try block.
 */
export interface CacheImport {
  cancellationId?: string | null | undefined;
  mainModelImported?: ((hasChanges: boolean) => void) | null | undefined;
  associatedModelsImported?: ((hasChanges: boolean) => void) | null | undefined;
  failure?: ((exception: Exception) => void) | null | undefined;
  scope?: unknown;
}

/**
 * Brings the rows of one model from the server, then those of the models that are kept with it, and erases what the server
 * has no more. Made for a single synchronization; subclasses say which rows are wanted.
 */
@published("Quovane.core.BaseModelCacheImporter", { also: ["Quovane.ModelCacheImporter"] })
export class BaseModelCacheImporter extends options(Base, {
  modelName: "",
  /** Brings only this record, and what belongs to it. */
  recordId: null as unknown,
}) {
  shouldSyncDeletedRecord = true;
  /**
   * Filled in construct from the application's configuration. Its keys decide which models are
   * imported as details, ahead of the configured ones.
   */
  associationsConfigs: Record<string, AssociationConfig> = {};

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.associationsConfigs = applicationConfig.getModelAssociationsConfigs(this.modelName, true);
  }

  /**
   * Both ways of importing take the same config, so the handlers added in waitForImport have to
   * work for either.
   */
  doImport(config: CacheImportConfig, operationConfig: OperationConfig): void {
    if (featureUtils.useNativeImport()) syncManager.runNativeImport(config, operationConfig);
    else syncManager.runImport(config, operationConfig);
  }

  async doImportMainModel(
    config: CacheImportConfig,
    cancellationId?: string | null,
  ): Promise<ImportResult | undefined> {
    // Stays undefined when the import succeeds without reporting a model. An empty list of records
    // gives an empty result object instead, and both count as no changes.
    let result: ImportResult | undefined;
    const modelImported = (_modelName: string, records: unknown) => {
      result = this.getImportResult(null, records);
    };
    await this.waitForImport(config, modelImported, { cancellationId, priority: SyncPriority.Maximum });
    return result;
  }

  async doImportAssociatedModels(config: CacheImportConfig, cancellationId?: string | null): Promise<ImportResult> {
    // Collects the records under their model names, so a second report for the same model replaces
    // the first.
    const imported: Record<string, unknown> = {};
    const modelImported = (modelName: string, records: unknown) => {
      imported[modelName] = records;
    };
    await this.waitForImport(config, modelImported, { cancellationId, priority: SyncPriority.Normal });
    return this.getImportResult(null, imported);
  }

  private waitForImport(
    config: CacheImportConfig,
    modelImported: (modelName: string, records: unknown) => void,
    operation: { cancellationId?: string | null | undefined; priority: number },
  ): Promise<void> {
    return promised<void>(({ success, failure, cancelled }) => {
      // Whoever stops synchronizations wants nothing more of this one, either.
      const answers = { success: () => success(), failure, cancelled, stopSync: cancelled };
      // Writes the handlers into the config object itself, replacing handlers of the same name.
      // The caller uses that same object afterwards, when it looks for deleted rows.
      this.doImport(Object.assign(config, { modelImported, ...answers }), operation as OperationConfig);
    });
  }

  isImportResultHasChanges(result?: ImportResult | null): boolean {
    const { modified, deleted } = result ?? {};
    // Brings both shapes of modified to a list of lists. For { A: [], B: [row] } the lists are []
    // and [row], so there are changes; { A: [] } with no deleted identifiers has none.
    const lists = isPlainObject(modified) ? Object.values(modified) : [modified];
    return [deleted, ...lists].some((list) => Array.isArray(list) && list.length > 0);
  }

  getImportResult(source?: ImportResult | null, modified?: unknown, deleted?: string[] | null): ImportResult {
    // A given source is changed in place and returned. An empty or null argument leaves its field
    // as it was, so deleted identifiers can be added later without losing the rows that came.
    const result = source ?? {};
    // A plain object is kept even if the lists in it are empty, which is why
    // isImportResultHasChanges looks inside it.
    if (isPlainObject(modified) || (Array.isArray(modified) && modified.length > 0)) result.modified = modified;
    if (deleted?.length) result.deleted = deleted;
    return result;
  }

  /** Runs the scripts that say what pages show of the model. */
  loadModuleSchemas(modelName: string): Promise<void> {
    const pageConfig = { modelName, modelConfig: applicationConfig.getModelConfig(modelName) };
    return promised<void>((answers) =>
      structureLoader.loadModuleSchemas({ pageConfig, ...answers, success: () => answers.success() }),
    );
  }

  /**
   * A set recordId takes precedence over the filters that a subclass gives.
   */
  async calculateMainModelImportFilters(): Promise<Filter | null> {
    return this.recordId ? this.getModel().createPrimaryColumnFilter(this.recordId) : this.getMainModelImportFilters();
  }

  /**
   * With a recordId the parent is known, so the related rows are those whose parent column holds
   * that value. Otherwise the choice is left to getAssociatedModelParentFilters.
   */
  async calculateAssociatedModelParentFilters(association: AssociatedRows): Promise<WantedRows> {
    const { recordId: value } = this;
    if (!value) return this.getAssociatedModelParentFilters(association);
    return Filter.create({ property: association.parentColumnName ?? null, value });
  }

  /** Erases the rows that the server hasn't answered, and calls back with their identifiers. */
  removeDifferentData(config: {
    data: KeyedCollection<Store>;
    modelConfigs: readonly KeptModel[];
    /** When the server was asked. */
    moment?: SentMoment;
    cancellationId?: string | null | undefined;
    callback: (recordIds: string[]) => void;
    cancelled?: () => void;
  }): void {
    const { data, modelConfigs, moment, cancellationId, callback: success, cancelled } = config;
    answer<[string[]]>({ success, cancelled: cancelled ?? null }, async () => {
      const stale = await Promise.all(
        modelConfigs.map(async ({ modelName, filters, knownIds }) => {
          const shown = data.get(modelName);
          const present = shown && (await this.readLocalIds(modelName, filters, cancellationId));
          // Without a store from the server, or when the local rows couldn't be read, nothing is
          // known to be gone. Treating that as an empty answer would erase rows without grounds.
          if (!present) return { modelName, ids: [] };
          const answered = shown.getRange().map((record) => (record as BaseModel).getPrimaryColumnValue());
          // With a, b and c on the device and a and c answered, b is left as stale.
          const ids = arrayUtils.diff(present, answered).remove;
          // The local rows are read here after the server has answered, so they may include one
          // made in the meantime. If b isn't among knownIds, it arrived after the question and
          // stays.
          return { modelName, ids: knownIds ? ids.filter((id) => knownIds.includes(id)) : ids };
        }),
      );
      // The outer array holds the arguments for the callback, here a single one: the list of
      // identifiers.
      return [
        await this.eraseRows(
          stale.filter(({ ids }) => ids.length > 0),
          moment,
        ),
      ];
    });
  }

  /**
   * Answers null when the rows couldn't be read and an empty list when there are none. Callers
   * rely on that difference.
   */
  protected async readLocalIds(
    modelName: string,
    filters: Filter | null | undefined,
    cancellationId: string | null | undefined,
  ): Promise<string[] | null> {
    const columns = [primaryColumnOf(modelName)];
    const proxyType = ProxyType.Offline;
    // Adds a new guid to the caller's identifier, so reads that run side by side for several
    // models don't share one key.
    const key = `${cancellationId ?? ""}${genGuid()}`;
    try {
      const request = { modelName, columns, filters: filters ?? null, proxyType, cancellationId: key };
      return (await dataUtils.load(request)).map((record) => String((record as BaseModel).getPrimaryColumnValue()));
    } catch (error) {
      // A silence has to reach the caller, which ends without reporting a failure. Other errors
      // become null, and then nothing of this model is erased.
      if (isSilence(error)) throw error;
      return null;
    }
  }

  /** All or none. What the user did to a record, and the server doesn't know yet, keeps it on the device. */
  private async eraseRows(
    stale: readonly { modelName: string; ids: string[] }[],
    moment: SentMoment | undefined,
  ): Promise<string[]> {
    if (stale.length === 0) return [];
    const remove = async ({ modelName, ids }: (typeof stale)[number]) => {
      const sql = this.getDeleteSql(modelUtils.getClass(modelName) as BaseModelClass, ids);
      // The condition is appended as text, so the statement from getDeleteSql must end with its
      // WHERE condition. An override that ends with a bare OR would let AND bind to its last part
      // alone, and records that are still needed could be deleted.
      return `${sql} AND ${keySql(modelName)} NOT IN (${await neededRecordsSql(modelName, moment)})`;
    };
    const readIds = ({ modelName }: (typeof stale)[number]) =>
      `SELECT ${keySql(modelName)} AS [Id] FROM ${encodeName(modelName)}`;
    try {
      await runSqls(await Promise.all(stale.map(remove)));
      // The delete may have spared some rows, so the tables are read again to learn what really
      // went. The results are matched to stale by position, and both lists must keep the same
      // order.
      const left = await runSqls(stale.map(readIds));
      return stale.flatMap(({ ids }, place) => {
        const kept = new Set(rowsOf(left[place] as StatementResult).map(({ Id }) => String(Id)));
        // If a and b were stale and b has a change still to be sent, b is found in the table again
        // and only a is answered.
        return ids.filter((id) => !kept.has(id));
      });
    } catch (error) {
      if (isSilence(error)) throw error;
      // A failed statement is reported as no deletions, so nobody is told of rows that are still
      // there.
      return [];
    }
  }

  /**
   * The identifiers must not be empty; eraseRows is called with models that have at least one. Its
   * result is extended there with a further condition.
   */
  getDeleteSql(model: BaseModelClass, recordIds: readonly string[]): string {
    return DeleteBuilder.build({ model, filter: isOneOf(model.PrimaryColumnName ?? "Id", recordIds) });
  }

  mergeAssociatedModelFilters(parentFilters: WantedRows, additionalFilters?: Filter | FilterConfig | null): WantedRows {
    // No parent rows means no related rows, whatever the additional filters say.
    if (parentFilters === false) return false;
    const additional = additionalFilters ? Filter.from(additionalFilters) : null;
    // Both filters are grouped if both exist. If the parent filter is null, the additional one
    // alone applies, and if both are null, all rows are wanted.
    return parentFilters && additional ? Filter.group([parentFilters, additional]) : parentFilters || additional;
  }

  /** Of rows to which the main records refer by a lookup: those that any of them means. */
  async getAssociatedModelParentFiltersByMasterColumn(association: AssociatedRows): Promise<WantedRows> {
    const filters = await this.calculateMainModelImportFilters();
    // When all main records are wanted, the related rows aren't narrowed by their lookups either.
    if (!filters) return null;
    const { modelName } = this;
    const column = association.masterColumnName ?? "";
    const proxy = dataUtils.getOnlineProxy();
    const records = await dataUtils.load({ modelName, columns: [column], filters, proxy });
    const ids = records.map((record) => (record as BaseModel).getLookupPrimaryColumnValue(column));
    // Empty lookups and repeated values are dropped: 5, null, 5, 7 becomes 5, 7.
    const present = [...new Set(ids.filter((id) => !isEmpty(id)))];
    // Gives false when no main record has a value in the lookup, so the model is left out of the
    // import instead of being fetched whole.
    return present.length > 0 && isOneOf(association.parentColumnName ?? "", present);
  }

  async getAssociatedModelFilters(association: AssociatedRows): Promise<WantedRows> {
    // An association without a master column, or with the primary key as one, points from the
    // related rows to the main record. Any other master column is a lookup on the main record,
    // whose values must be loaded first.
    const key = primaryColumnOf(this.modelName);
    const parentFilters =
      (association.masterColumnName || key) === key
        ? await this.calculateAssociatedModelParentFilters(association)
        : await this.getAssociatedModelParentFiltersByMasterColumn(association);
    return this.mergeAssociatedModelFilters(parentFilters, association.filters as Filter | FilterConfig | null);
  }

  async computePageAssociatedModelImportParameters(association: AssociationConfig): Promise<ImportParameters> {
    // Copied so that later changes to the list don't reach the configuration.
    const columns = [...association.queryConfig.columns];
    return { columns, filters: await this.getAssociatedModelFilters(association) };
  }

  /** Several details may show rows of one model: those of any of them are wanted. */
  private async computeDetailsImportParameters(modelName: string): Promise<ImportParameters> {
    const details = applicationConfig
      .getAssociationsConfigs(this.modelName)
      .filter((one) => one.modelName === modelName);
    const computed = await Promise.all(details.map((one) => this.computePageAssociatedModelImportParameters(one)));
    return { columns: computed[0]?.columns ?? [], filters: anyOf(computed.map(({ filters }) => filters)) };
  }

  /**
   * How the rows of a configured model refer to the main model, the lists of related records know as well. Without the column
   * that refers to it they couldn't be found on the device.
   */
  async computeAdditionalAssociatedModelImportParameters(given: AssociatedRows): Promise<ImportParameters> {
    const { modelName = "" } = given;
    // Has to finish before the column names are read, since they come from what these scripts
    // define.
    await this.loadModuleSchemas(modelName);
    const columns = this.getModuleImportColumnNames(modelName);
    const association = completeRows(this.modelName, given);
    // Without a known relation to the main model there is nothing to filter by, so all rows of the
    // model are wanted.
    if (!association) return { columns, filters: null };
    const { parentColumnName } = association;
    if (parentColumnName && !columns.includes(parentColumnName)) columns.push(parentColumnName);
    return { columns, filters: await this.getAssociatedModelFilters(association) };
  }

  async computeMainModelImportConfig(): Promise<CacheImportConfig> {
    const filters = await this.calculateMainModelImportFilters();
    return deepMerge({}, this.getDefaultImportConfig(), this.getMainModelImportConfig(filters));
  }

  /** A model that is both a detail of the record page and configured is imported as a detail. */
  async computeAssociationsImportConfig(limitedModels?: readonly string[] | null): Promise<CacheImportConfig> {
    const config: CacheImportConfig = {};
    // The models are computed side by side and share one config. Each is added as soon as its
    // filters are ready, so the order of modelNames isn't fixed and nothing should depend on it.
    const add = async (modelName: string, computed: Promise<ImportParameters>) => {
      const { columns, filters } = await computed;
      this.addAssociatedModelParametersToImportConfig(config, modelName, filters, columns);
    };
    // Without a list all models are wanted; an empty list wants none.
    const isWanted = (modelName: string) => !limitedModels || limitedModels.includes(modelName);
    const shown = Object.keys(this.associationsConfigs);
    const configured = modelCacheUtils.getApplicationConfigAssociatedModels(this.modelName);
    await Promise.all([
      ...shown.filter(isWanted).map((name) => add(name, this.computeDetailsImportParameters(name))),
      ...configured
        .filter((item) => isWanted(nameOf(item)) && !shown.includes(nameOf(item)))
        .map((item) => add(nameOf(item), this.computeAdditionalAssociatedModelImportParameters(associatedRows(item)))),
    ]);
    return deepMerge({}, this.getDefaultImportConfig(), this.getAssociationsImportConfig(), config);
  }

  addAssociatedModelParametersToImportConfig(
    importConfig: CacheImportConfig,
    modelName: string,
    filters: WantedRows,
    columns: string[],
  ): void {
    importConfig.modelNames ??= [];
    importConfig.specifiedFilters ??= {};
    importConfig.modelColumns ??= {};
    // The fields are created before this check, so if all models are refused, modelNames is left
    // as an empty list, which isValidImportConfig turns down.
    if (filters === false) return;
    importConfig.modelNames.push(modelName);
    importConfig.specifiedFilters[modelName] = filters;
    importConfig.modelColumns[modelName] = columns;
  }

  isValidImportConfig(importConfig: unknown): boolean {
    return isPlainObject(importConfig) && !isEmpty(importConfig.modelNames);
  }

  shouldSyncDeletedRecordByImportConfig(importConfig: CacheImportConfig): boolean {
    return this.shouldSyncDeletedRecord && !importConfig.ignoreModelLastSyncDate;
  }

  getModel(): BaseModelClass {
    return modelUtils.getClass(this.modelName) as BaseModelClass;
  }

  /** Asks the server which rows it has, and erases the others; answers their identifiers. */
  async syncDeletedRecords(modelConfigs: readonly KeptModel[], cancellationId?: string | null): Promise<string[]> {
    // Read before the server is asked, because it later decides which changed records are still
    // needed. Taken afterwards, it would no longer mark the time of the question.
    const moment = await readMoment();
    // A record that is made and sent while the server answers isn't in its answer, and not gone either.
    const known = await Promise.all(
      modelConfigs.map(async (config) => {
        const knownIds = await this.readLocalIds(config.modelName, config.filters, cancellationId);
        // A failed read becomes an empty list, so removeDifferentData finds nothing to erase for
        // this model.
        return { ...config, knownIds: knownIds ?? [] };
      }),
    );
    // The widened filters go to the server alone. The comparison on the device keeps the original
    // ones, so that opened records don't widen the set of rows that may be erased.
    const wanted = await Promise.all(known.map((config) => this.withOpened(config)));
    // Models, query configs and filters belong together by position, and all three are derived
    // from known in the same order. The primary column is enough, as just the identifiers are
    // compared.
    const data = await promised<KeyedCollection<Store>>((answers) =>
      ModelCollection.load({
        proxy: dataUtils.getOnlineProxy(),
        models: known.map(({ modelName }) => modelUtils.getClass(modelName) as BaseModelClass),
        queryConfigs: known.map(({ modelName }) =>
          QueryConfig.create({ modelName, columns: [primaryColumnOf(modelName)] }),
        ),
        filters: wanted,
        cancellationId: cancellationId ?? null,
        ...answers,
      }),
    );
    return promised<string[]>(({ success: callback, cancelled }) =>
      this.removeDifferentData({ data, modelConfigs: known, moment, cancellationId, callback, cancelled }),
    );
  }

  /** What belongs to another record by now isn't gone: if the user has opened it, it is kept for its own page, too. */
  private async withOpened({ modelName, filters, knownIds }: KeptModel): Promise<Filter | null | undefined> {
    // Without filters the server is asked for all rows anyway, and opened records can't add to
    // that.
    if (!filters || modelName === this.modelName || !knownIds?.length) return filters;
    const opened = await promised<unknown[]>(({ success: callback, cancelled }) =>
      recentsDataManager.getItems({ modelName, callback, cancelled }),
    );
    const ids = opened.filter((id) => knownIds.includes(String(id)));
    if (ids.length === 0) return filters;
    // Say record 7 is stored as belonging to A, but the server has moved it to B. The filter for A
    // alone wouldn't answer 7, and it would look deleted. Asking for A or 7 brings it back, so it
    // stays; if the server has really deleted 7, it is still missing and goes.
    return Filter.group([filters, isOneOf(primaryColumnOf(modelName), ids)], FilterLogicalOperations.Or);
  }

  /** What pages show of the model, rules read and the configuration imports. */
  getModuleImportColumnNames(modelName: string): string[] {
    const { recordQueryConfig, gridQueryConfig, businessRulesModelColumns } =
      applicationConfig.getModelConfig(modelName);
    const shown = [...recordQueryConfig.columns, ...gridQueryConfig.columns];
    // The set removes columns named by several sources. The result is a new array, to which
    // computeAdditionalAssociatedModelImportParameters may add a column.
    return [...new Set([...shown, ...businessRulesModelColumns, ...applicationConfig.getSyncColumns(modelName)])];
  }

  /**
   * Null means all rows; a subclass overrides this to narrow them.
   */
  async getMainModelImportFilters(): Promise<Filter | null> {
    return null;
  }

  /**
   * Used when no recordId is set. The association's own filters are still merged in afterwards, so
   * null doesn't necessarily bring the whole model.
   */
  async getAssociatedModelParentFilters(_association: AssociatedRows): Promise<WantedRows> {
    return null;
  }

  getDefaultImportConfig(): CacheImportConfig {
    return { shouldCalculateTotal: false, expandLookups: true };
  }

  getMainModelImportConfig(filters: Filter | null): CacheImportConfig {
    const { modelName } = this;
    return {
      pageSize: AllRecords,
      modelNames: [modelName],
      modelColumns: { [modelName]: this.getModuleImportColumnNames(modelName) },
      specifiedFilters: { [modelName]: filters },
    };
  }

  getAssociationsImportConfig(): CacheImportConfig {
    return {};
  }

  /**
   * Called with at least one identifier and awaited, so the import isn't reported as finished
   * until an override is done.
   */
  async onMainModelRecordsDeleted(_deletedIds: string[]): Promise<void> {}

  /**
   * Receives the name of the main model, not of the models whose rows went, and the identifiers of
   * all those models in one list.
   */
  async onAssociatedModelRecordsDeleted(_mainModelName: string, _deletedIds: string[]): Promise<void> {}

  onMainModelRecordsImported(config: ImportedConfig): Promise<ImportResult | undefined> {
    return this.removeDeletedRecords(config, [this.modelName], (ids) => this.onMainModelRecordsDeleted(ids));
  }

  onAssociatedModelRecordsImported(config: ImportedConfig): Promise<ImportResult | undefined> {
    const tell = (ids: string[]) => this.onAssociatedModelRecordsDeleted(this.modelName, ids);
    return this.removeDeletedRecords(config, config.importConfig.modelNames ?? [], tell);
  }

  private async removeDeletedRecords(
    { importConfig, importResult, cancellationId }: ImportedConfig,
    modelNames: readonly string[],
    tell: (deletedIds: string[]) => Promise<void>,
  ): Promise<ImportResult | undefined> {
    // Runs after the import, so when the search is switched off, the result passes through
    // unchanged.
    if (!this.shouldSyncDeletedRecordByImportConfig(importConfig)) return importResult;
    const filterOf = (name: string) => ownValue(importConfig.specifiedFilters ?? {}, name) as Filter | null;
    const modelConfigs = modelNames.map((modelName) => ({ modelName, filters: filterOf(modelName) }));
    const deletedIds = await this.syncDeletedRecords(modelConfigs, cancellationId);
    if (deletedIds.length === 0) return importResult;
    // Null leaves the imported rows in the result untouched, and if there was no result, a new one
    // is made for the deletions.
    const result = this.getImportResult(importResult, null, deletedIds);
    await tell(deletedIds);
    return result;
  }

  async importMainModel({
    cancellationId,
  }: Pick<CacheImport, "cancellationId"> = {}): Promise<ImportResult | undefined> {
    await this.loadModuleSchemas(this.modelName);
    const importConfig = await this.computeMainModelImportConfig();
    const importResult = await this.doImportMainModel(importConfig, cancellationId);
    return this.onMainModelRecordsImported({ importConfig, importResult, cancellationId });
  }

  async importAssociatedModels(
    config: Pick<CacheImport, "cancellationId"> & {
      /** Only these of them. */
      modelNames?: readonly string[] | null;
      importConfig?: CacheImportConfig | null;
    } = {},
  ): Promise<ImportResult | undefined> {
    const { cancellationId, modelNames } = config;
    await this.loadModuleSchemas(this.modelName);
    const computed = await this.computeAssociationsImportConfig(modelNames);
    // Checked before the caller's importConfig is merged in, so model names given there can't
    // start an import when no associated model was wanted.
    if (!this.isValidImportConfig(computed)) return undefined;
    const importConfig = deepMerge(computed, config.importConfig);
    const importResult = await this.doImportAssociatedModels(importConfig, cancellationId);
    return this.onAssociatedModelRecordsImported({ importConfig, importResult, cancellationId });
  }

  /** The main model comes first, and the lists that show it needn't wait for the rest. */
  async import(config: CacheImport = {}): Promise<void> {
    const { cancellationId, scope } = config;
    try {
      const main = await this.importMainModel({ cancellationId });
      // Called after the main model's deleted rows are erased, so the lists are told of a finished
      // state. An error before this point means the associated models aren't imported.
      config.mainModelImported?.call(scope, this.isImportResultHasChanges(main));
      const associated = await this.importAssociatedModels({ cancellationId });
      config.associatedModelsImported?.call(scope, this.isImportResultHasChanges(associated));
    } catch (error) {
      // A silence is thrown on without calling failure; other errors go to failure and the promise
      // still resolves.
      if (isSilence(error)) throw error;
      run(config.failure, scope, [error]);
    }
  }
}

function anyOf(wanted: readonly WantedRows[]): WantedRows {
  // The default applies when nothing is left, not to null: [false, null] gives null, so all rows
  // are wanted, while [false, false] gives false.
  const [first = false, ...others] = wanted.filter((filters) => filters !== false);
  if (others.length === 0) return first;
  // One detail that wants all rows outweighs the others: [F, null] gives null. With [F, false, G]
  // the false is dropped, and F and G are joined by Or.
  return wanted.includes(null) ? null : Filter.group([first, ...others] as Filter[], FilterLogicalOperations.Or);
}

/**
 * Copies the values, so the filter doesn't change with the caller's list. The callers here check
 * for an empty list beforehand.
 */
export function isOneOf(property: string, values: readonly unknown[]): Filter {
  return Filter.create({ property, funcType: FilterFunctions.In, funcArgs: [...values] });
}
