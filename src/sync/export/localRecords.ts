import { FilterFunctions, FilterOperations, Proxies } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { classOf } from "#database/sql/models";
import { isSilence, promised } from "#toolkit/answer";
import type { LogRecord } from "../changeLog/logManager";
import { cascadesOf } from "../changeLog/restoring";
import { readRecords } from "../loading/readRecords";

/** Reads records as they are on the device by now, by their identifiers in small letters. */
export async function readLocalRecords(modelName: string, ids: readonly string[]): Promise<Map<string, BaseModel>> {
  const queryConfig = QueryConfig.create({ modelName, autoSetProxy: false, expandLookupColumns: false });
  const property = classOf(modelName).PrimaryColumnName;
  const filters = Filter.create({ property, funcType: FilterFunctions.In, funcArgs: [...new Set(ids)] });
  const request = { proxy: Proxies.SQLite, pageSize: AllRecords, isCancelable: false };
  const records = await readRecords({ queryConfig, filters, ...request });
  return new Map(records.map((record) => [String(record.getPrimaryColumnValue()).toLowerCase(), record]));
}

/** Reads the records of changes with one query for each model. What is gone from the device isn't found. */
export async function readRecordsOf(
  changes: readonly LogRecord[],
): Promise<(change: LogRecord) => BaseModel | undefined> {
  const ids = new Map<string, string[]>();
  for (const change of changes) {
    const modelName = change.get("ModelName") as string;
    const list = ids.get(modelName) ?? [];
    ids.set(modelName, list);
    list.push(change.get("RecordId") as string);
  }
  const records = new Map<string, Map<string, BaseModel>>();
  for (const [modelName, list] of ids) records.set(modelName, await readLocalRecords(modelName, list));
  return (change) =>
    records.get(change.get("ModelName") as string)?.get((change.get("RecordId") as string).toLowerCase());
}

/** A record of which no more is known than its identifier. */
export function recordWith(modelName: string, id: string): BaseModel {
  const model = classOf(modelName);
  return model.create({ [model.PrimaryColumnName ?? "Id"]: id }) as BaseModel;
}

/** Erases a record here and nowhere else, if the filters allow it. What fails is left as it is. */
export function eraseHere(modelName: string, id: string, filters?: Filter): Promise<void> {
  const record = recordWith(modelName, id);
  record.setProxy(Proxies.SQLite);
  const queryConfig = QueryConfig.create({ modelName, isLogged: false, autoSetProxy: false });
  return passOver(promised((answers) => record.erase({ queryConfig, filters, isCancelable: false, ...answers })));
}

/** Takes a reference out of a record here and nowhere else, unless it refers to something else by now. */
export function clearHere(modelName: string, id: string, column: string, value: string): Promise<void> {
  const record = recordWith(modelName, id);
  record.setProxy(Proxies.SQLite);
  record.phantom = false;
  record.set(column, null);
  record.markModified(column);
  const settings = { isLogged: false, autoSetProxy: false, suspendModelEvents: true };
  const queryConfig = QueryConfig.create({ modelName, columns: [column], ...settings });
  const filters = Filter.create({ property: column, value });
  return passOver(promised((answers) => record.save({ queryConfig, filters, isCancelable: false, ...answers })));
}

/** Erases records that the server has, but for those of which something waits for it: they or what would go along with them. */
export async function clearDelivered(modelName: string, ids: Iterable<string>): Promise<void> {
  const waiting = { modelName: "SysMobileLog", queryConfig: QueryConfig.create({ columns: ["RecordId"] }) };
  const without = (modelName: string, assocProperty: string, more: object = {}) =>
    Filter.create({ operation: FilterOperations.Any, modelName, assocProperty, isNot: true, ...more });
  const details = (await cascadesOf(modelName, ({ isVirtual }) => !isVirtual)).map(({ modelName, path }) =>
    without(modelName, path, { property: "Id", funcType: FilterFunctions.In, funcArgs: [waiting] }),
  );
  const filters = Filter.group([without("SysMobileLog", "RecordId"), ...details]);
  for (const id of ids) await eraseHere(modelName, id, filters);
}

const passOver = (work: Promise<unknown>): Promise<void> =>
  work.then(
    () => {},
    (error) => {
      if (isSilence(error)) throw error;
    },
  );
