import { ProxyType, SyncPriority, SyncRunType } from "#core/vocabulary/enums";
import { detailsOf } from "#data/models/associatedRecords";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { waitsForServer } from "#data/proxies/toldRecords";
import { recentsDataManager } from "#database/local/recentsDataManager";
import { runSqls } from "#database/runSqls";
import { DeleteBuilder } from "#database/sql/deleteBuilder";
import { keySql } from "#database/sql/models";
import { Connection } from "#device/facades/connection";
import { applicationConfig } from "#structure/applicationConfig";
import { promised } from "#toolkit/answer";
import { neededRecordsSql, readChangedSince } from "../changeLog/neededRecords";
import { readMoment, type SentMoment } from "../changeLog/sentChanges";
import type { SyncQueueItem } from "../queue/queueItem";
import { syncManager } from "../queue/syncManager";
import { modelCacheStore } from "./cacheStore";

/** Reads a record with its details, as its page shows them and more. */
export function readWhole(model: BaseModelClass, id: unknown, proxyType: ProxyType): Promise<BaseModel | undefined> {
  const queryConfig = applicationConfig.getRecordQueryConfig(model.getName(), true);
  const request = { queryConfig, proxyType, isCancelable: false, suppressRequestEvents: true };
  return promised<BaseModel | undefined>((answers) => model.load(id, { ...request, ...answers }));
}

/** How many imports have begun so far. */
let imports = 0;
syncManager.on("syncstart", (_queue: unknown, { runType }: SyncQueueItem) => {
  if (runType === SyncRunType.Import) imports++;
});

/** The questions to the server are counted; by record, the latest one whose answer the device has. */
let questions = 0;
const answered = new Map<unknown, number>();

/**
 * Brings the device's copy of a record up to date, and answers whether that has changed it. The server is told first what the
 * user has done to the record: while something of that waits, no answer takes its place.
 */
export async function updateCopy(model: BaseModelClass, recordId: unknown): Promise<boolean> {
  const modelName = model.getName();
  const before = await readWhole(model, recordId, ProxyType.Offline);
  const id = before?.getId();
  let isOutdated = before !== undefined;
  while (isOutdated && Connection.isOnline()) {
    if (await waitsForServer(id)) await sendChanges();
    if (await waitsForServer(id)) break;
    const [question, importsBefore] = [++questions, imports];
    const moment = await readMoment();
    const record = await readWhole(model, id, ProxyType.Online);
    if ((answered.get(id) ?? 0) > question) break;
    answered.set(id, question);
    // Mostly nobody has changed anything, and there is nothing to write.
    const isKnown = isSame(await readWhole(model, id, ProxyType.Offline), record);
    if (!isKnown) await writeCopy(model, id, record, moment);
    // What the user has saved meanwhile was left out. What an import has brought that began later doesn't come with the next one.
    isOutdated = imports > importsBefore || (await readChangedSince(modelName, moment)).has(String(id));
  }
  return !isSame(before, await readWhole(model, recordId, ProxyType.Offline));
}

/** An export that finds nothing to send any more ends without an answer, and all is well. */
function sendChanges(): Promise<void> {
  return new Promise((resolve, failure) => {
    const done = () => resolve();
    syncManager.runExport({ success: done, failure, cancelled: done }, { priority: SyncPriority.Maximum });
  });
}

/** Does to the copy what the server has answered, but for what the user has changed since the moment. */
async function writeCopy(
  model: BaseModelClass,
  id: unknown,
  record: BaseModel | undefined,
  moment: SentMoment,
): Promise<void> {
  const modelName = model.getName();
  if (record) {
    const all = { useAllColumns: true, shouldInsertLookups: true, hasAllDetails: true };
    await modelCacheStore.saveWithAssociations({ modelName, records: [record], ...all, moment });
    return;
  }
  const erasing = DeleteBuilder.build({ model, filter: model.createPrimaryColumnFilter(id) });
  await runSqls([`${erasing} AND ${keySql(modelName)} NOT IN (${await neededRecordsSql(modelName, moment)})`]);
  if (await readWhole(model, id, ProxyType.Offline)) return;
  await promised<void>((answers) =>
    recentsDataManager.erase({ modelName, recordIds: [String(id)], ...answers, success: () => answers.success() }),
  );
}

function isSame(one: BaseModel | undefined, other: BaseModel | undefined): boolean {
  if (!one || !other) return one === other;
  const [rows, others] = [detailsOf(one), detailsOf(other)];
  const isEqual = (row: BaseModel, present: BaseModel | undefined) =>
    Object.keys(row.data).every((column) => row.isEqual(row.get(column), present?.get(column)));
  return (
    isEqual(one, other) &&
    rows.length === others.length &&
    rows.every((row) => isEqual(row as BaseModel, others.find((each) => each.getId() === row.getId()) as BaseModel))
  );
}
