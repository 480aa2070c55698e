import { ProxyType } from "#core/vocabulary/enums";
import { serverReach } from "#data/application/serverReach";
import type { BaseModel } from "#data/models/baseModel";
import { type ModelCacheManager, modelCacheService } from "#data/services/modelCache";
import { Connection } from "#device/facades/connection";
import { isSilence } from "#toolkit/answer";
import { lookForAll, type Wanted } from "./keptRecords";
import { proxyChoice } from "./proxyChoice";
import { isUnknownToServer, waitsForServer } from "./toldRecords";

// In hybrid mode the records are at the server, and the device keeps a part of them. Which of the two is asked is decided
// here, and nowhere else:
//
// | purpose         | the device is asked                               | while the server can't be: also         |
// | --------------- | ------------------------------------------------- | --------------------------------------- |
// | a list          | if it keeps such records, and nothing is filtered | if something is; for details            |
// | a record's page | if it keeps the record                            | if only the record's own model keeps it |
// | a new record    | if its page keeps records                         | for details                             |
// | "read"          | for a record that it keeps, or details kept whole |                                         |
// | "offer"         | as for "read"                                     | always                                  |
//
// A change that is still on its way can't be seen at the server either: its record's page is read on the device, as without one.
// All else is asked of the server, and fails while it can't be: an empty answer of the device would mean that there is none.

/**
 * What records are read for. "show": a page that knows where to read. "read": the answer has to be whole. "offer": choices,
 * default values and what rules look up, for which what there is will do.
 */
export type Purpose = "show" | "read" | "offer";

/** A read of the device, though the mode asks for the server. */
export interface DeviceRead {
  readonly proxy: string;
  /** Of some records the device may have only the names: what is empty there is unknown. */
  readonly hasGaps: boolean;
}

/** Whether the device has to do without the server of which it keeps records: it may be connected all the same. */
export const isDeviceAlone = (): boolean =>
  modelCacheService().isEnabled() && (!Connection.isOnline() || serverReach.isLost());

/** Whoever wants another proxy than the server's usual one gets it. */
const isServerMeant = (byMode: string | null): boolean => byMode === proxyChoice().getOnlineProxy();

/** Whether choices come from the device, since the server that the mode asks for can't be asked. */
export const isStandInFor = (byMode: string | null): boolean => isServerMeant(byMode) && isDeviceAlone();

// Reading

/**
 * Whether the device is read where nobody has named a proxy, and the mode asks for `byMode`. Answers within the call, unless it
 * has to look what the device keeps.
 */
export function askDevice(
  purpose: Purpose,
  byMode: string | null,
  wanted: readonly Wanted[],
): DeviceRead | null | Promise<DeviceRead | null> {
  const proxy = proxyChoice().getOfflineProxy();
  if (purpose === "show" || !byMode || byMode === proxy || !modelCacheService().isEnabled()) return null;
  if (!isServerMeant(byMode)) return null;
  const otherwise = purpose === "offer" && isDeviceAlone() ? { proxy, hasGaps: true } : null;
  const looks = wanted.map(lookForAll);
  if (looks.includes(null)) return otherwise;
  return Promise.all(looks).then(
    (found) => (found.every(Boolean) ? { proxy, hasGaps: false } : otherwise),
    (error) => {
      if (isSilence(error)) throw error;
      return otherwise;
    },
  );
}

// Pages

export interface ListQuestion {
  /** Who keeps the records of the list. */
  manager: ModelCacheManager | null;
  isDetail: boolean;
  /** Whose details they are. */
  ownerId?: unknown;
  getFilters: () => unknown;
  /** The server was asked just now, and didn't answer. Else a list asks it, if there is a connection: so it is found again. */
  hasFailed?: boolean | undefined;
}

/** Of a record's details, the device may have only some: then `mayLack` says so. */
export async function findListSource({ manager, isDetail, ownerId, getFilters, hasFailed }: ListQuestion) {
  // All that belongs to a record of which the server doesn't know yet is here.
  if (manager && ownerId && (await isUnknownToServer(ownerId))) return { isOnDevice: true, mayLack: false };
  const isLost = hasFailed || !Connection.isOnline();
  const isCached = (await manager?.getIsCached()) === true;
  const mayLack = manager !== null && !isCached && isDetail && isLost;
  if (!manager || (!isCached && !isDetail)) return { isOnDevice: false, mayLack };
  return { isOnDevice: isLost || (await manager.getIsCachedWithFilters(getFilters())), mayLack };
}

/**
 * Keeps new details of a record while the server can't be asked, or doesn't know that record yet: then their own model sees to
 * them.
 */
export const findSubstitute = (modelName: string, isOwnerUnknown: boolean): ModelCacheManager | null =>
  isOwnerUnknown || isDeviceAlone() ? modelCacheService().getManager(modelName) : null;

/** Whether a page reads its record on the device, and writes it there. `manager` keeps the page's records. */
export async function isRecordOnDevice(
  record: { modelName: string; recordId: unknown; isDetail: boolean },
  manager: ModelCacheManager | null,
): Promise<boolean> {
  const { modelName, recordId, isDetail } = record;
  if (!manager || !recordId) return false;
  if (await manager.getIsRecordCached(recordId)) return true;
  if (!isDetail || !(isDeviceAlone() || (await waitsForServer(recordId)))) return false;
  return (await modelCacheService().getManager(modelName)?.getIsRecordCached(recordId)) === true;
}

/** Has a record that is changed among others, on a list or a schedule, be written where its own page reads it. */
export async function writeWhereRead(record: BaseModel): Promise<void> {
  const { modelName } = record;
  const question = { modelName, recordId: record.getId(), isDetail: false };
  const isKept = await isRecordOnDevice(question, modelCacheService().getManager(modelName));
  if (isKept) record.setProxyType(ProxyType.Offline);
}
