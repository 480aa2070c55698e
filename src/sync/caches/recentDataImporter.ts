/*
 * Limits the import of a model and its details to the records that the user has opened lately. The
 * list of their identifiers is read once into recordIds, which the filters, the checks before an
 * import and the clean-up after it share. Without such records both imports end before they begin.
 * After the main import, identifiers whose records the device lacks are erased from the recents
 * and from the list, so a later import of details leaves them out.
 */
import type { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { recentsDataManager } from "#database/local/recentsDataManager";
import { promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import type { AssociatedRows } from "./cacheUtils";
import {
  BaseModelCacheImporter,
  type CacheImportConfig,
  type ImportedConfig,
  type ImportResult,
  isOneOf,
  type WantedRows,
} from "./importer";

/** Brings the records of a model up to date that the user has opened lately, and what belongs to them. */
@published("Quovane.core.RecentDataCacheImporter", { also: ["Quovane.RecentDataCacheImporter"] })
export class RecentDataCacheImporter extends BaseModelCacheImporter {
  static ImportPageSize = 50;
  static ImportPagesPerLoad = 1;

  recordIds: unknown[] | null = null;
  syncDateKey = "Recents";

  async hasRecents(): Promise<boolean> {
    return (await this.getRecentRecordsIds()).length > 0;
  }

  /** Read once: a record that is opened meanwhile is up to date. */
  async getRecentRecordsIds(): Promise<unknown[]> {
    const { modelName } = this;
    // An empty list counts as read, too: the database is asked only while this is null.
    this.recordIds ??= await promised<unknown[]>(({ success: callback, cancelled }) =>
      recentsDataManager.getItems({ modelName, callback, cancelled }),
    );
    return this.recordIds;
  }

  override async getMainModelImportFilters(): Promise<Filter | null> {
    return isOneOf(this.getModel().PrimaryColumnName ?? "Id", await this.getRecentRecordsIds());
  }

  override async getAssociatedModelParentFilters({ parentColumnName }: AssociatedRows): Promise<WantedRows> {
    return isOneOf(parentColumnName ?? "", await this.getRecentRecordsIds());
  }

  override async onMainModelRecordsDeleted(recordIds: string[]): Promise<void> {
    const { modelName } = this;
    await promised<void>((answers) =>
      recentsDataManager.erase({ modelName, recordIds, ...answers, success: () => answers.success() }),
    );
    // The list has to follow the erasure, since it isn't read again. If it was never read it stays
    // null, and the next reader finds the records already gone.
    this.recordIds = this.recordIds?.filter((id) => !recordIds.includes(String(id))) ?? null;
  }

  /** Records also go while nobody listens, as when an export finds that the server has them no more. */
  override async onMainModelRecordsImported(config: ImportedConfig): Promise<ImportResult | undefined> {
    const result = await super.onMainModelRecordsImported(config);
    const filters = await this.getMainModelImportFilters();
    const present = await this.readLocalIds(this.modelName, filters, config.cancellationId);
    const known = new Set(present?.map((id) => id.toLowerCase()));
    // With A1 and b2 in the list and a1 on the device, b2 is lost. Case is ignored here, but lost
    // keeps the spelling of the list, which the exact match in onMainModelRecordsDeleted needs. If
    // readLocalIds gives no answer, nothing counts as lost.
    const lost = present ? (this.recordIds ?? []).map(String).filter((id) => !known.has(id.toLowerCase())) : [];
    if (lost.length === 0) return result;
    await this.onMainModelRecordsDeleted(lost);
    return this.getImportResult(result, null, [...(result?.deleted ?? []), ...lost]);
  }

  /** All that belongs to a single record has just come: only if the device has more is the server asked what has gone. */
  override async onAssociatedModelRecordsImported(config: ImportedConfig): Promise<ImportResult | undefined> {
    const { importConfig, importResult, cancellationId } = config;
    const { modelNames = [], specifiedFilters = {} } = importConfig;
    // The phone's own import tells only the identifiers.
    const imported = (importResult?.modified ?? {}) as Record<string, (BaseModel | string)[] | undefined>;
    const hasMore = async (modelName: string) => {
      const ids = new Set(imported[modelName]?.map((row) => (typeof row === "string" ? row : String(row.getId()))));
      const present = await this.readLocalIds(modelName, specifiedFilters[modelName], cancellationId);
      // Rows 1 and 2 imported and 1, 2 and 3 on the device mean more. A model without imported
      // rows has more as soon as the device holds one.
      return present?.some((id) => !ids.has(id)) ?? false;
    };
    // The shortcut is for a single record; without a recordId, or if one of the models has more,
    // the inherited step runs.
    const isWhole = this.recordId && !(await Promise.all(modelNames.map(hasMore))).includes(true);
    return isWhole ? importResult : super.onAssociatedModelRecordsImported(config);
  }

  /** The rows that came with an earlier copy of a record may be gone by now. */
  override shouldSyncDeletedRecordByImportConfig(importConfig: CacheImportConfig): boolean {
    const isForRecord = this.shouldSyncDeletedRecord && Boolean(this.recordId);
    return isForRecord || super.shouldSyncDeletedRecordByImportConfig(importConfig);
  }

  override getDefaultImportConfig(): CacheImportConfig {
    return {
      ...super.getDefaultImportConfig(),
      ...{ ignoreModelLastSyncDate: false, ignoreModelFilters: true, shouldCollectRecords: true },
      pagesPerLoad: RecentDataCacheImporter.ImportPagesPerLoad,
    };
  }

  override getMainModelImportConfig(filters: Filter | null): CacheImportConfig {
    return { ...super.getMainModelImportConfig(filters), lastSyncDateKey: this.syncDateKey };
  }

  /**
   * The key names the main model as well, as in ContactRecents, so the dates for details of
   * Contact and of another model stay apart.
   */
  override getAssociationsImportConfig(): CacheImportConfig {
    return {
      ...super.getAssociationsImportConfig(),
      pageSize: RecentDataCacheImporter.ImportPageSize,
      lastSyncDateKey: `${this.modelName}${this.syncDateKey}`,
      ignoreBinaryData: true,
    };
  }

  override async importMainModel(
    ...given: Parameters<BaseModelCacheImporter["importMainModel"]>
  ): Promise<ImportResult | undefined> {
    return (await this.hasRecents()) ? super.importMainModel(...given) : undefined;
  }

  /**
   * The manager's saveRecordToCache notes a new record as recent, still invalid, before it asks
   * for this; otherwise the very first record would meet an empty list and its details wouldn't be
   * imported.
   */
  override async importAssociatedModels(
    ...given: Parameters<BaseModelCacheImporter["importAssociatedModels"]>
  ): Promise<ImportResult | undefined> {
    return (await this.hasRecents()) ? super.importAssociatedModels(...given) : undefined;
  }
}
