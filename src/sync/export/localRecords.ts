import { FilterFunctions, FilterOperations, Proxies } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { classOf } from "#database/sql/models";
import { isSilence, promised } from "#toolkit/answer";
import type { LogRecord } from "../changeLog/logManager";
import { cascadesOf } from "../changeLog/restoring";
import { readRecords } from "../loading/readRecords";

/**
 * Reads the records of changes as they are on the device by now, with one query for each model. What is gone from the device
 * isn't found.
 */
export async function readRecordsOf(
  changes: readonly LogRecord[],
): Promise<(change: LogRecord) => BaseModel | undefined> {
  const byModel = new Map<string, LogRecord[]>();
  for (const change of changes) {
    const modelName = change.get("ModelName") as string;
    const known = byModel.get(modelName);
    if (known) known.push(change);
    else byModel.set(modelName, [change]);
  }
  const records = new Map<string, Map<string, BaseModel>>();
  for (const [modelName, group] of byModel) records.set(modelName, await readGroup(modelName, group));
  return (change) =>
    records.get(change.get("ModelName") as string)?.get((change.get("RecordId") as string).toLowerCase());
}

/** By their identifiers in small letters. */
async function readGroup(modelName: string, changes: readonly LogRecord[]): Promise<Map<string, BaseModel>> {
  const model = classOf(modelName);
  const columns = neededColumns(model, changes);
  const queryConfig = QueryConfig.create({ modelName, columns, autoSetProxy: false, expandLookupColumns: false });
  const funcArgs = [...new Set(changes.map((change) => change.get("RecordId")))];
  const filters = Filter.create({ property: model.PrimaryColumnName, funcType: FilterFunctions.In, funcArgs });
  const request = { proxy: Proxies.SQLite, pageSize: AllRecords, isCancelable: false };
  const records = await readRecords({ queryConfig, filters, ...request });
  return new Map(records.map((record) => [String(record.getPrimaryColumnValue()).toLowerCase(), record]));
}

/** What has changed; and the names and references by which a refusal is understood. */
function neededColumns(model: BaseModelClass, changes: readonly LogRecord[]): string[] {
  const columns = model.getColumnNames();
  const changed = changes.map((change) => change.getLogColumnNames());
  // A change that names no column is one of all.
  if (changed.some((names) => names.length === 0)) return columns;
  const needed = new Set([model.PrimaryColumnName, model.PrimaryDisplayColumnName, ...changed.flat()]);
  return columns.filter((name) => needed.has(name) || modelUtils.isLookupColumn(model.ColumnConfigs.get(name)));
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
