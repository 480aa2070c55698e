import { createDefaultException } from "#core/failures/create";
import type { Exception } from "#core/failures/exception";
import { type ModelEvent, ModelEvents, SyncPriority } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { EventManager } from "#data/models/eventManager";
import type { QueryConfig } from "#data/queries/queryConfig";
import { recentsDataManager } from "#database/local/recentsDataManager";
import { runSqls } from "#database/runSqls";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { applicationConfig } from "#structure/applicationConfig";
import { type Answers, answer, isSilence, promised } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { deepMerge } from "#toolkit/objects";
import { changedRecordsSql } from "../changeLog/neededRecords";
import { SyncScheduleManager } from "../dates/scheduleManager";
import { syncManager } from "../queue/syncManager";
import { BaseModelCacheManager } from "./baseManager";
import { modelCacheUtils } from "./cacheUtils";
import type { BaseModelCacheImporter } from "./importer";

/** What a handler of a model's event is told of it. */
interface EventDetails {
  event: ModelEvent;
  queryConfig: QueryConfig;
  record: BaseModel;
}

export interface CacheSynchronization {
  cancellationId?: string | null;
  mainModelSynchronized?: ((hasChanges: boolean) => void) | null;
  associatedModelsSynchronized?: ((hasChanges: boolean) => void) | null;
  failure?: ((exception: Exception) => void) | null;
  scope?: unknown;
}

/** What a record was when somebody chose it may be older than what the user has done to it since, or than its kept copy. */
const betterKnownSql = (modelName: string) =>
  `${changedRecordsSql(modelName)} UNION ALL ${recentsDataManager.getItemsSql(modelName)}`;

const { BeforeInsert, BeforeUpdate, AfterInsert, AfterUpdate, AfterDelete } = ModelEvents;
const priority = SyncPriority.Maximum;

/**
 * Keeps a model, and the models that belong to it, in step with the server: what the user changes on the device is sent
 * soon, with all that is needed to show it kept there, and what changes at the server is brought when a list asks for it.
 */
@published("Quovane.core.SynchronizableCacheManager", { also: ["Quovane.SynchronizableCacheManager"] })
export class SynchronizableCacheManager extends options(BaseModelCacheManager, {
  /** Nothing is brought from the server while there is none. */
  importerClassName: null as string | null,
}) {
  /** The configuration that has the manager's handlers, and the models that it covers there. */
  private handled: { manifest: unknown; models: string } | null = null;

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    this.followConfiguration();
  }

  /** A new configuration has no handlers yet, and the details of a model are known once its pages have been described. */
  followConfiguration(): void {
    const { manifest } = applicationConfig;
    const models = this.getAutoExportModels().join();
    if (this.handled?.manifest === manifest && this.handled.models === models) return;
    this.handled = { manifest, models };
    this.addModelHandlers();
  }

  addHandlersForAutoExport(modelName: string): void {
    for (const event of [AfterInsert, AfterUpdate, AfterDelete]) {
      EventManager.addHandler(modelName, event, "autoExport", (...given: [Answers, EventDetails]) =>
        this.runExportIfNeededOnModelEvent(...given),
      );
    }
  }

  addCacheLookupHandlers(modelName: string): void {
    for (const event of [BeforeInsert, BeforeUpdate]) {
      EventManager.addHandler(modelName, event, "cacheRelatedRecords", (...given: [Answers, EventDetails]) =>
        this.cacheRelatedRecordsOnModelEvent(...given),
      );
    }
  }

  /** Keeps a record, or only those to which its columns refer: of all columns, unless some are named. */
  async cacheRecord(record: BaseModel, columns?: readonly string[] | null, onlyLookups = false): Promise<void> {
    const sqls = onlyLookups ? this.getLookupSqls(record, columns) : [InsertBuilder.buildCachingSql(record, columns)];
    // What can't be kept is only missing when the record is shown.
    await runSqls(sqls.filter((sql) => sql !== null)).catch((error) => {
      if (isSilence(error)) throw error;
    });
  }

  private getLookupSqls(record: BaseModel, columns?: readonly string[] | null): string[] {
    const excluded = this.getNonCachingLookupColumns(record);
    const wanted = (columns?.length ? columns : record.self.getColumnNames()).filter(
      (name) => !excluded.includes(name),
    );
    return wanted.length > 0 ? InsertBuilder.buildCachingSqlForLookups(record, wanted, true, betterKnownSql) : [];
  }

  getImporterClass(): typeof BaseModelCacheImporter | null {
    return (this.importerClassName && find<typeof BaseModelCacheImporter>(this.importerClassName)) || null;
  }

  /** Nobody waits for the export. */
  runExportIfNeededOnModelEvent({ success, scope }: Answers, { queryConfig }: EventDetails): void {
    if (queryConfig.isLogged) syncManager.runExport({}, { priority });
    success?.call(scope);
  }

  cacheRelatedRecordsOnModelEvent(answers: Answers, { event, queryConfig, record }: EventDetails): void {
    answer(answers, () => {
      if (!queryConfig.isLogged) return [];
      const columns = event === BeforeInsert ? [] : Object.keys(record.modified);
      return this.cacheRelatedRecords(record, columns).then(() => []);
    });
  }

  async cacheRelatedRecords(record: BaseModel, modifiedColumns?: readonly string[] | null): Promise<void> {
    await this.cacheRecord(record, modifiedColumns, true);
    const additional = await this.getAdditionalCachingRecords(record);
    await Promise.all(additional.map((each) => this.cacheRecord(each, [])));
  }

  getAssociatedModels(): string[] {
    return modelCacheUtils.getAssociatedModels(this.modelName);
  }

  getAutoExportModels(): string[] {
    return [this.modelName, ...this.getAssociatedModels()];
  }

  getModelsForLookupCache(): string[] {
    return [this.modelName, ...this.getAssociatedModels()];
  }

  /** A detail doesn't bring the record along to which it belongs. */
  getNonCachingLookupColumns(record: BaseModel): string[] {
    const associations = applicationConfig.getAssociationsConfigs(this.modelName);
    return associations.flatMap(({ modelName, parentColumnName }) =>
      modelName === record.modelName && parentColumnName ? parentColumnName : [],
    );
  }

  getImporter(config: object = {}): BaseModelCacheImporter | null {
    const importerClass = this.getImporterClass();
    return importerClass?.create(deepMerge({ modelName: this.modelName }, config)) ?? null;
  }

  addModelHandlers(): void {
    for (const modelName of this.getAutoExportModels()) this.addHandlersForAutoExport(modelName);
    for (const modelName of this.getModelsForLookupCache()) this.addCacheLookupHandlers(modelName);
  }

  override async getIsAssociatedModelCached(associatedModelName: string, _parentRecordId?: unknown): Promise<boolean> {
    return this.getAssociatedModels().includes(associatedModelName);
  }

  /** Sends what was changed on the device. An export without anything to send says nothing, and is done all the same. */
  synchronizeFromCache(): Promise<void> {
    return new Promise((resolve, failure) => {
      const done = () => resolve();
      syncManager.runExport({ success: done, failure, cancelled: done, scope: this }, { priority });
    });
  }

  async synchronizeToCache(config: CacheSynchronization): Promise<void> {
    const importer = this.getImporter();
    if (!importer) throw createDefaultException({ message: "Import class is not set" });
    const { cancellationId, mainModelSynchronized, associatedModelsSynchronized, failure, scope } = config;
    await importer.import({
      ...{ cancellationId, failure, scope },
      mainModelImported: mainModelSynchronized,
      associatedModelsImported: associatedModelsSynchronized,
    });
  }

  async getMainModelLastSyncDate(): Promise<Date | undefined> {
    const importer = this.getImporter();
    if (!importer) return undefined;
    const { lastSyncDateKey: key } = importer.getMainModelImportConfig(null);
    const dates = SyncScheduleManager.create({ modelName: this.modelName, key });
    try {
      return (await promised<Date | null>((answers) => dates.getLastSyncDate(answers))) ?? undefined;
    } catch (error) {
      if (isSilence(error)) throw error;
      return undefined;
    }
  }

  /** Further records without which this one can't be shown. */
  async getAdditionalCachingRecords(_record: BaseModel): Promise<BaseModel[]> {
    return [];
  }
}
