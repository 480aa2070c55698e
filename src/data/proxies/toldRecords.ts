import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import {
  FilterFunctions,
  LogActions,
  ProxyType,
  QueryConflictResolutionStrategies,
  SystemColumnName,
} from "#core/vocabulary/enums";
import { Filter, type FilterConfig } from "#data/filters/filter";
import type { AssociatedRecords } from "#data/models/associatedRecords";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { modelCacheService } from "#data/services/modelCache";
import { isSilence, promised } from "#toolkit/answer";
import { environment } from "#toolkit/environment";
import type { OperationAction } from "#toolkit/records/operation";

type WriteAction = Exclude<OperationAction, "read">;

/** One record of which the server is told. What changes in it later isn't part of that. */
interface Told {
  action: WriteAction;
  copy: BaseModel;
  columns: string[];
  /** What the device had of these columns by then. */
  before: Promise<BaseModel | undefined> | null;
}

const { CreatedOn, ModifiedOn } = SystemColumnName;
const logged = { create: LogActions.Create, update: LogActions.Update, destroy: LogActions.Delete };

/** How often the server has been told of any record. */
export type ToldMoment = number & { readonly counts?: "told" };

let count: ToldMoment = 0;
const latest = new Map<unknown, ToldMoment>();

export const countTold = (): ToldMoment => count;

/** Whether the server was told of a record since that was so many times: what was read then is old. */
export const isToldSince = (recordId: unknown, moment: ToldMoment): boolean => (latest.get(recordId) ?? 0) > moment;

/**
 * In hybrid mode the device has copies of the records that it keeps, and of others that belong to them. Pages read these, so what
 * the server is told has to be done there, too. Notes what a write holds, and answers what follows it.
 */
export function noteTold(
  action: WriteAction,
  record: BaseModel,
  { columns }: QueryConfig,
  details: readonly AssociatedRecords[],
): () => Promise<void> {
  const isSent = (name: string) => columns.length === 0 || columns.includes(name);
  const all = [
    toldOf(action, record, isSent),
    ...details.flatMap(({ newRecords, updatedRecords, removedRecords }) => [
      ...newRecords.map((detail) => toldOf("create", detail as BaseModel)),
      ...updatedRecords.map((detail) => toldOf("update", detail as BaseModel)),
      ...removedRecords.map((detail) => toldOf("destroy", detail as BaseModel)),
    ]),
  ];
  return async () => {
    latest.set(record.getId(), ++count);
    const saved = all.map(({ action, copy }) => ({
      modelName: copy.modelName,
      id: copy.getId(),
      action: logged[action],
    }));
    // One that is being stored holds what was read before. Noted sooner, it would stay out, and leave a bare name.
    await modelCacheService().getManager(record.modelName)?.whenStored?.(record.getId());
    await modelCacheService().noteSaved(saved);
    for (const told of all) await repeatOnDevice(told);
  };
}

function toldOf(action: WriteAction, record: BaseModel, isSent = (_name: string) => true): Told {
  const copy = record.clone();
  if (action === "create" && copy.self.hasColumn(CreatedOn)) copy.set(CreatedOn, new Date(environment.now()));
  const columns = action === "create" ? namedColumns(copy) : Object.keys(record.modified).filter(isSent);
  return { action, copy, columns, before: action === "update" ? readOnDevice(copy, columns) : null };
}

async function readOnDevice(record: BaseModel, columns: readonly string[]): Promise<BaseModel | undefined> {
  if (record.self.IsVirtual || columns.length === 0) return undefined;
  const queryConfig = QueryConfig.create({ modelName: record.modelName, columns: [...columns] });
  const request = { queryConfig, proxyType: ProxyType.Offline, isCancelable: false };
  return promised<BaseModel | undefined>((answers) =>
    record.self.load(record.getId(), { ...request, ...answers }),
  ).catch(() => undefined);
}

/**
 * What the user has changed on the device since then is newer, and reaches the server by itself. What only has come there was
 * read before.
 */
async function withoutNewer({ copy, columns, before }: Told): Promise<string[]> {
  const old = await before;
  const present = before && (await readOnDevice(copy, columns));
  const changed = present ? columns.filter((column) => !present.isEqual(old?.get(column), present.get(column))) : [];
  const isNewer = async (column: string) =>
    (old?.get(column) ?? null) !== null ||
    (await waitsForServer(copy.getId(), {
      ...{ property: "ColumnNames", funcType: FilterFunctions.SubStringOf, funcArgs: [column] },
    }));
  const newer = await Promise.all(changed.map(async (column) => (await isNewer(column)) && column));
  return columns.filter((column) => !newer.includes(column));
}

/** Whether the user has changed a record on the device, or only such changes of it, and the server doesn't know yet. */
export async function waitsForServer(recordId: unknown, ...conditions: FilterConfig[]): Promise<boolean> {
  const filters = Filter.group([{ property: "RecordId", value: recordId }, ...conditions]);
  const request = { filters, proxyType: ProxyType.Offline, isCancelable: false };
  const log = modelUtils.getClass("SysMobileLog");
  const change = await promised<unknown>((answers) => log?.load(null, { ...request, ...answers })).catch(() => null);
  return Boolean(change);
}

/** Whether the server doesn't know a record yet that was made on the device. */
export const isUnknownToServer = (recordId: unknown): Promise<boolean> =>
  waitsForServer(recordId, { property: "Action", value: LogActions.Create });

/**
 * What is known of a new record. The server completes it: without the date of its last change the copy isn't whole, and whoever
 * wants all of the record asks the server, as long as that can be asked.
 */
function namedColumns({ self, data }: BaseModel): string[] {
  const isNamed = (name: string) => name !== ModifiedOn && !modelUtils.isBinaryColumn(self, name);
  return self.getColumnNames().filter((name) => data[name] !== undefined && isNamed(name));
}

/** Of a record that the device doesn't have nothing is written, unless it is new. */
async function repeatOnDevice(told: Told): Promise<void> {
  const { action, copy } = told;
  if (copy.self.IsVirtual) return;
  const columns = await withoutNewer(told);
  copy.phantom = action === "create";
  for (const column of columns) copy.markModified(column);
  copy.setProxyType(ProxyType.Offline);
  const queryConfig = QueryConfig.create({
    ...{ modelName: copy.modelName, columns, isLogged: false, updateSysColumns: false, suspendModelEvents: true },
    insertConflictResolutionStrategy: QueryConflictResolutionStrategies.Replace,
  });
  try {
    await promised((answers) => {
      const config = { queryConfig, isCancelable: false, ...answers };
      if (action === "destroy") copy.erase(config);
      else copy.save({ ...config, shouldInsertLookups: true });
    });
  } catch (error) {
    // The next synchronization brings it.
    if (!isSilence(error)) logger.error(error as Exception);
  }
}
