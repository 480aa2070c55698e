import { TimeoutException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { serviceUtils } from "#core/responses/serviceUtils";
import { LogActions, SyncSteps, WebRequestTimeouts } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import type { QueryConfig } from "#data/queries/queryConfig";
import { EntityData } from "#remote/entityData/entityData";
import type { ChangeError } from "#remote/entityData/refusals";
import { requestBuilder } from "#remote/entityData/requestBuilder";
import type { EntityRequest } from "#remote/entityData/requests";
import { BaseOnlineProxy } from "#remote/proxies/baseOnlineProxy";
import { isSilence, promised } from "#toolkit/answer";
import type { LogRecord } from "../changeLog/logManager";
import { slices } from "../slices";
import { readRecordsOf } from "./changedRecords";
import type { ChangeExport } from "./changeExport";
import { recordWith } from "./localRecords";
import { isObstacle } from "./obstacles";
import { changedColumns, exportQuery, markChanged } from "./recordExportManager";
import { forgetChanges } from "./waitingChanges";

interface Item {
  readonly logRecord: LogRecord;
  readonly record: BaseModel;
}

const { Create, Update, Delete } = LogActions;
const gatewayTimeout = 504;
/** An iPhone's silence has requests sent again, as they are. A batch has to have ended before that, so that it's made smaller. */
const silence = WebRequestTimeouts.OData + 10_000;
/** So many records have their files sent side by side. */
const uploadsAtOnce = 4;

/** Sends many changes with one request: new records first, then what has changed, then what was erased. */
export async function exportInBatches(exporting: ChangeExport, changes: readonly LogRecord[], size: number) {
  exporting.tell("synchronizationBegin", { syncStep: SyncSteps.BatchExportData });
  const of = (action: string) => changes.filter((change) => change.get("Action") === action);
  const [created, updated, erased] = [of(Create), of(Update), of(Delete)];
  const others = changes.length - created.length - updated.length - erased.length;
  if (others > 0) logger.error("Parameter 'action' must be one of [Create, Update, Delete]");
  // What was erased and made anew has to be erased first.
  const anew = new Set(created.map((change) => change.get("RecordId")));
  const isAnew = (change: LogRecord) => anew.has(change.get("RecordId"));
  const steps = [erased.filter(isAnew), created, updated, erased.filter((change) => !isAnew(change))];
  for (const step of steps) {
    for (const batch of slices(step, size)) {
      await exporting.run.proceed();
      await exportBatch(exporting, batch);
    }
  }
}

async function exportBatch(exporting: ChangeExport, changes: readonly LogRecord[]): Promise<void> {
  const ready = changes.filter((change) => exporting.isReady(change) && exporting.isWanted(change));
  const items = await readItems(await exporting.announce(ready));
  const requests = new Map<EntityRequest, Item>();
  const told: Told = new Map();
  for (const item of items) {
    const request = requestFor(item, told);
    if (request) requests.set(request, item);
  }
  const sent = [...requests.values()];
  const errors = sent.length > 0 ? await send([...requests.keys()]) : [];
  if (!errors) {
    // Each by itself: most may be in order.
    for (const { logRecord, record } of items) {
      await exporting.run.proceed();
      await exporting.deliver(logRecord, record);
    }
    return;
  }
  const refusals = new Map(errors.map(({ position, exception }) => [sent[position] as Item, exception]));
  const accepted = items.filter((item) => !refusals.has(item));
  const withFiles = new Set(accepted.filter(hasFiles));
  await exporting.forget(accepted.filter((item) => !withFiles.has(item)).map(({ logRecord }) => logRecord));
  for (const [item, exception] of refusals) {
    await exporting.deliver(item.logRecord, item.record, false, exception);
  }
  for (const group of slices([...withFiles], uploadsAtOnce)) {
    const ends = await Promise.allSettled(group.map((item) => exporting.deliver(item.logRecord, item.record, true)));
    for (const end of ends) if (end.status === "rejected") throw end.reason;
  }
}

/** The changes with their records. Those without one have nothing to tell any more. */
async function readItems(changes: readonly LogRecord[]): Promise<Item[]> {
  const recordOf = await readRecordsOf(changes.filter((change) => change.get("Action") !== Delete));
  const items: Item[] = [];
  const gone: LogRecord[] = [];
  for (const logRecord of changes) {
    const [modelName, id] = [logRecord.get("ModelName") as string, logRecord.get("RecordId") as string];
    const record = logRecord.get("Action") === Delete ? recordWith(modelName, id) : recordOf(logRecord);
    if (record) items.push({ logRecord, record });
    else gone.push(logRecord);
  }
  await forgetChanges(gone);
  return items;
}

/** What the server is told, by kinds of changes: most in a batch are of the same few. */
type Told = Map<string, { readonly changed: readonly string[]; readonly queryConfig: QueryConfig }>;

function toldOf({ logRecord, record }: Item, told: Told) {
  const action = logRecord.get("Action");
  const kind = `${record.modelName} ${action} ${logRecord.get("ColumnNames")}`;
  const known = told.get(kind);
  if (known) return known;
  const queryConfig = exportQuery(logRecord, record);
  const found = { changed: [...queryConfig.columns], queryConfig };
  // Without its identifier a new record would be made anew each time.
  if (action === Create && record.self.PrimaryColumnName) queryConfig.addColumn(record.self.PrimaryColumnName);
  told.set(kind, found);
  return found;
}

/** None where only files have changed. */
function requestFor(item: Item, told: Told): EntityRequest | null {
  const { logRecord, record } = item;
  const action = logRecord.get("Action");
  if (action === Delete) {
    return requestBuilder.buildRequestForDelete({ modelName: record.modelName, recordId: logRecord.get("RecordId") });
  }
  const { changed, queryConfig } = toldOf(item, told);
  markChanged(record, changed);
  const request = requestBuilder.buildRequest({ action: action === Create ? "create" : "update", record, queryConfig });
  return Object.keys(request.data as object).length > 0 ? request : null;
}

/** Answers the changes that the server refused; it makes all others. Null: it took offence at the whole, or too much time. */
async function send(requests: readonly EntityRequest[]): Promise<readonly ChangeError[] | null> {
  const request = requestBuilder.buildRequest({ isBatchRequest: true, asChangeRequests: true, requests });
  const settings = { isBatchRequest: true, continueIfError: true, isCancelable: false, timeout: silence };
  try {
    const { errors } = await promised<{ errors: readonly ChangeError[] }>((answers) =>
      EntityData.sendRequest({ request, ...settings, ...answers }),
    );
    // Where a refusal is of nothing that was sent, nobody could say which changes were made.
    return errors.every(({ position }) => requests[position]) ? errors : null;
  } catch (error) {
    if (isSilence(error) || (isObstacle(error) && !isSlowness(error))) throw error;
    return null;
  }
}

/** Whether the server may answer in time when it is asked for less. */
const isSlowness = (error: unknown) =>
  error instanceof TimeoutException || serviceUtils.getStatusCodeFromException(error) === gatewayTimeout;

function hasFiles({ logRecord, record }: Item): boolean {
  if (logRecord.get("Action") === Delete) return false;
  const files = BaseOnlineProxy.getBinaryDataConfigFromRecord(record, changedColumns(logRecord, record));
  return files !== null && files.length > 0;
}
