import type { BaseModel } from "#data/models/baseModel";
import { readRows } from "#database/runSqls";
import { idSql } from "#database/sql/literals";
import { encodeName } from "#database/sql/names";
import { published } from "#toolkit/classes/publish";
import { eraseUnneeded } from "../changeLog/erasing";
import { neededRecordsSql } from "../changeLog/neededRecords";
import { missFilesOf } from "../missingFiles";
import { handlerOfRuns } from "../runs/handler";
import { readAtServer } from "../serverRecords";
import { slices } from "../slices";
import { BaseDataSyncModule, type DataSync, type DataSyncConfig } from "./dataSyncModule";
import type { DataImportSyncItem } from "./syncItem";

export interface DataMergeConfig extends DataSyncConfig {
  /** How many local identifiers are read at once. */
  sqlLoadingIdPageSize?: number | null;
}

type Merge = DataSync<DataMergeConfig>;

/** So many rows are fetched before they are written. */
const fetchedAtOnce = 100;

/**
 * Compares which records the server shows to the user with those on the device: the import hears only of changes, not of
 * records that were deleted, or that the user may see no more, or again.
 */
@published("Quovane.Sync.DataMergeSyncModule")
export class DataMergeSyncModule extends BaseDataSyncModule {
  static importingIdPageSize = 10_000;
  static importingIdPagesPerLoad = 5;
  static sqlLoadingIdPageSize = 10_000;

  static override initializeModelDataLoadManager(
    item: DataImportSyncItem,
    { config }: Merge = this.latestSync as Merge,
  ): void {
    const pageSize = config.pageSize || this.importingIdPageSize;
    const pagesPerLoad = config.pagesPerLoad || this.importingIdPagesPerLoad;
    item.dataLoadManager = this.createLoader(item, [keyOf(item)], { ...config, pageSize, pagesPerLoad });
  }

  static override shouldSyncModel(modelName: string): boolean {
    return super.shouldSyncModel(modelName) && handlerOfRuns().shouldMergeModel(modelName);
  }

  static override async doSyncNextModel(
    item: DataImportSyncItem,
    sync: Merge = this.latestSync as Merge,
  ): Promise<void> {
    item.dataLoadManager.filters = await this.createFilters(item, sync);
    await sync.run.proceed();
    const shown = new Set<string>();
    if ((await this.countRows(item, sync)) !== 0) {
      for await (const records of this.readLoads(item, sync)) for (const record of records) shown.add(idOf(record));
    }
    const present = await this.loadLocalIds(item, sync);
    const missing = [...shown].filter((id) => !present.has(id));
    const gone = [...present].filter((id) => !shown.has(id));
    await this.addRecords(item, missing.reverse(), sync);
    // What isn't in a list that was cut may well be at the server.
    if (!item.dataLoadManager.isLimited) await this.removeRecords(item, gone.reverse(), sync);
  }

  static async loadLocalIds(item: DataImportSyncItem, { config }: Merge): Promise<Set<string>> {
    const size = config.sqlLoadingIdPageSize || this.sqlLoadingIdPageSize;
    const key = encodeName(keyOf(item));
    const select = `SELECT ${key} AS [Id] FROM ${encodeName(item.modelName)}`;
    const ids = new Set<string>();
    // Each page begins behind the last identifier of the one before: the user may add or delete records meanwhile.
    for (let last: string | null = null, count = size; count === size; ) {
      const condition = last === null ? "" : ` WHERE ${key} > ${idSql(last)}`;
      const page = await readRows(`${select}${condition} ORDER BY ${key} LIMIT ${Number(size)}`, unlogged);
      count = page.length;
      for (const { Id } of page) {
        last = String(Id);
        ids.add(last);
      }
    }
    return ids;
  }

  static async addRecords(item: DataImportSyncItem, ids: readonly string[], sync: Merge): Promise<void> {
    for (const group of slices(ids, fetchedAtOnce)) {
      const records: BaseModel[] = [];
      for (const id of group) {
        // None when it has gone meanwhile.
        records.push(...(await readAtServer(item.modelName, keyOf(item), id, [...item.syncColumns])));
      }
      await sync.run.proceed();
      await missFilesOf(records);
      await this.writeRows(item, records);
    }
  }

  /** Erases records with the events of their model. Those that the user has changed stay until the server knows of that. */
  static async removeRecords(item: DataImportSyncItem, ids: readonly string[], { run }: Merge): Promise<void> {
    if (ids.length === 0) return;
    const needed = await neededRecordsSql(item.modelName, item.moment);
    const kept = new Set(
      (await readRows(`SELECT [RecordId] FROM (${needed})`, unlogged)).map(({ RecordId }) => RecordId),
    );
    for (const id of ids) {
      if (kept.has(id)) continue;
      await run.proceed();
      await eraseUnneeded(item.modelName, id, needed);
    }
  }
}

const keyOf = ({ model }: DataImportSyncItem) => model.PrimaryColumnName ?? "Id";
const idOf = (record: BaseModel) => String(record.getPrimaryColumnValue());
const unlogged = { disableLog: true };
