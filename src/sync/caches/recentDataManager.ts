import { ModelEvents, ProxyType } from "#core/vocabulary/enums";
import { ColumnExpression } from "#data/dataService/expressions";
import { ExistsFilter } from "#data/dataService/filters";
import type { BaseModel } from "#data/models/baseModel";
import { EventManager } from "#data/models/eventManager";
import { countTold, isToldSince, isUnknownToServer, type ToldMoment } from "#data/proxies/toldRecords";
import type { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { recentsDataManager } from "#database/local/recentsDataManager";
import { type Answers, isSilence, promised, run } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { neededRecordsSql } from "../changeLog/neededRecords";
import { readMoment, type SentMoment } from "../changeLog/sentChanges";
import { modelCacheStore } from "./cacheStore";
import { modelCacheUtils, nameOf } from "./cacheUtils";
import { readWhole } from "./recordUpdate";
import { type CacheSynchronization, SynchronizableCacheManager } from "./synchronizableManager";

class Arrival {
  tell!: () => void;
  readonly isTold = new Promise<void>((resolve) => {
    this.tell = resolve;
  });
}

/** Keeps the records of a model that the user has opened lately. */
@published("Quovane.core.RecentDataCacheManager", { also: ["Quovane.RecentDataCacheManager"] })
export class RecentDataCacheManager extends options(SynchronizableCacheManager, {
  importerClassName: "Quovane.RecentDataCacheImporter",
}) {
  /** Null while nobody has asked. */
  isModelCached: boolean | null = null;
  /** Records on their way into the cache, by identifier. */
  private readonly puts = new Map<string, Promise<void>>();
  /** What tells that a record can be read and changed on the device, though others that belong to it are still to come. */
  private readonly arrivals = new Map<string, Arrival>();
  /** By identifier: when somebody asked whether a record is kept, who reads it then, from the server if it isn't. */
  private readonly moments = new Map<string, SentMoment>();
  /** The same for what pages tell the server at once, since the record was stored last. */
  private readonly firstAsked = new Map<string, ToldMoment>();

  /** The record is erased whatever becomes of this. */
  eraseRecentOnModelEvent({ success, cancelled, scope }: Answers, { record }: { record: BaseModel }): void {
    const done = () => {
      this.isModelCached = null;
      run(success, scope, []);
    };
    const recordIds = [String(record.getId())];
    const { modelName } = record;
    recentsDataManager.erase({
      modelName,
      recordIds,
      success: done,
      failure: done,
      cancelled: () => run(cancelled, scope, []),
    });
  }

  getRecentRecord(recordId: unknown): Promise<BaseModel | undefined> {
    const { modelName } = this;
    return promised<BaseModel | undefined>(({ success: callback, cancelled }) =>
      recentsDataManager.getRecentRecord({ modelName, recordId: String(recordId), callback, cancelled }),
    );
  }

  async saveRecent(record: BaseModel, isValid: boolean, isRecentRecordExists: boolean): Promise<void> {
    const { modelName } = record;
    // What was made or changed without a connection is looked for until it is sent.
    const neededSql = isRecentRecordExists ? undefined : await neededRecordsSql(modelName);
    const visit = { modelName, recordId: String(record.getId()), isRecentRecordExists, isValid, neededSql };
    await promised<void>((answers) =>
      recentsDataManager.save({ ...visit, ...answers, success: () => answers.success() }),
    );
    this.isModelCached = true;
  }

  /**
   * The record's copy is valid once all that belongs to it is on the device, too. One that the user has deleted since it was
   * read isn't kept.
   */
  async saveRecordToCache(sourceRecord: BaseModel, isRecentRecordExists: boolean): Promise<void> {
    const associated = modelCacheUtils.getApplicationConfigAssociatedModels(this.modelName);
    // What an earlier visit has stored is kept up to date, and the page may have read the record before that.
    if (!isRecentRecordExists && !(await this.store(sourceRecord))) return;
    if (!(await isOnDevice(sourceRecord))) return;
    // Of a record that was made on the device and not sent yet, the server has nothing to add.
    const hasMore = associated.length > 0 && !(await isUnknownToServer(sourceRecord.getId()));
    if (hasMore) {
      await this.saveRecent(sourceRecord, false, isRecentRecordExists);
      this.arrivals.get(String(sourceRecord.getId()))?.tell();
      const importer = this.getImporter({ recordId: sourceRecord.getId() });
      const importConfig = { ignoreModelLastSyncDate: true };
      await importer?.importAssociatedModels({ modelNames: associated.map(nameOf), importConfig });
    }
    await this.saveRecent(sourceRecord, true, isRecentRecordExists || hasMore);
  }

  private async store(record: BaseModel): Promise<boolean> {
    const isFromServer = record.getProxyType() !== ProxyType.Offline;
    const saved = await this.findSaved(record);
    if (!saved) return false;
    const moment = this.moments.get(String(record.getId()));
    const all = { useAllColumns: true, shouldInsertLookups: true, hasAllDetails: isFromServer };
    await modelCacheStore.saveWithAssociations({ modelName: record.modelName, records: [saved], ...all, moment });
    return true;
  }

  /** The record as it is saved: read anew if the server was told of it since somebody read it there. */
  private async findSaved(record: BaseModel): Promise<BaseModel | undefined> {
    const id = String(record.getId());
    const moment = this.firstAsked.get(id) ?? 0;
    this.firstAsked.delete(id);
    // What was typed, or set by rules, may never be saved.
    if (!isToldSince(record.getId(), moment)) return record.cloneSaved();
    this.moments.set(id, await readMoment());
    return readWhole(this.getModel(), id, ProxyType.Online);
  }

  /** What the server has no more isn't kept either. */
  override async synchronizeRecord(recordId: unknown): Promise<boolean> {
    const hasChanged = await super.synchronizeRecord(recordId);
    if (hasChanged) this.isModelCached = null;
    return hasChanged;
  }

  override addModelHandlers(): void {
    super.addModelHandlers();
    EventManager.addHandler(
      this.modelName,
      ModelEvents.AfterDelete,
      "eraseRecents",
      (...given: [Answers, { record: BaseModel }]) => this.eraseRecentOnModelEvent(...given),
    );
  }

  override async getIsCached(): Promise<boolean> {
    const { modelName } = this;
    this.isModelCached ??= await promised<boolean>(({ success, cancelled }) =>
      recentsDataManager.getItems({ modelName, callback: (ids) => success(ids.length > 0), cancelled }),
    );
    return this.isModelCached;
  }

  /** Of a record on its way to the device the answer waits: what is changed at the server meanwhile would be missing here. */
  override async getIsRecordCached(recordId: unknown): Promise<boolean> {
    await this.whenStored(recordId);
    const id = String(recordId);
    if (!this.firstAsked.has(id)) this.firstAsked.set(id, countTold());
    try {
      this.moments.set(id, await readMoment());
    } catch (error) {
      if (isSilence(error)) throw error;
      // A database that can't be read keeps nothing.
      return false;
    }
    return Boolean(await this.getRecentRecord(recordId));
  }

  async whenStored(recordId: unknown): Promise<void> {
    await this.arrivals.get(String(recordId))?.isTold;
  }

  override async getIsAssociatedModelCached(associatedModelName: string, parentRecordId?: unknown): Promise<boolean> {
    if (!(await super.getIsAssociatedModelCached(associatedModelName))) return false;
    return !parentRecordId || (await this.getRecentRecord(parentRecordId))?.get("IsValid") === true;
  }

  /** A record that is opened twice at once would be kept as two. */
  override putRecord(record: BaseModel): Promise<void> {
    const id = String(record.getId());
    const put = () => this.noteVisit(record);
    const previous = this.puts.get(id);
    if (!previous) this.arrivals.set(id, new Arrival());
    const done = previous?.then(put) ?? put();
    const end = done.catch(() => {}).then(() => this.arrivals.get(id)?.tell());
    this.puts.set(id, end);
    void end.then(() => {
      if (this.puts.get(id) !== end) return;
      this.puts.delete(id);
      this.arrivals.delete(id);
    });
    return done;
  }

  /** What is on the device already is only noted as opened again; the next synchronization brings it up to date. */
  private async noteVisit(record: BaseModel): Promise<void> {
    const recent = await this.getRecentRecord(record.getId());
    if (recent?.get("IsValid") === true) await this.saveRecent(record, true, true);
    else if (!record.phantom) await this.saveRecordToCache(record, Boolean(recent));
    else if (recent) await this.saveRecent(record, true, true);
  }

  override getReadQueryConfig(given?: QueryConfig | null): QueryConfig {
    const queryConfig = super.getReadQueryConfig(given);
    queryConfig.orderByColumns = [recentsDataManager.getOrderColumnsConfig()];
    return queryConfig;
  }

  override getReadQueryFilters(): unknown {
    const columnPath = recentsDataManager.getRecordRelationColumnPath();
    return ExistsFilter.create({ leftExpression: ColumnExpression.create({ columnPath }) });
  }

  /** What the server has no more isn't among them either. */
  override synchronizeToCache(config: CacheSynchronization): Promise<void> {
    const mainModelSynchronized = (hasChanges: boolean) => {
      if (hasChanges) this.isModelCached = null;
      config.mainModelSynchronized?.call(config.scope, hasChanges);
    };
    return super.synchronizeToCache({ ...config, mainModelSynchronized });
  }
}

async function isOnDevice(record: BaseModel): Promise<boolean> {
  const filters = record.self.createPrimaryColumnFilter(record.getId());
  const query = { modelName: record.modelName, columns: [record.self.PrimaryColumnName ?? "Id"], filters };
  return (await dataUtils.load({ ...query, proxyType: ProxyType.Offline })).length > 0;
}
