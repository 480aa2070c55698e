import { FilterFunctions } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { dataUtils } from "#data/utilities/dataUtils";
import { classOf } from "#database/sql/models";
import { isSilence } from "#toolkit/answer";
import type { LogRecord } from "./changeLog/logManager";
import { readRecords } from "./loading/readRecords";
import { slices } from "./slices";

/** What the server has, inactive records too. A read that fails is no empty answer. */
export function readAtServer(
  modelName: string,
  property: string,
  value: string,
  columns: readonly string[] = [],
): Promise<BaseModel[]> {
  return read(modelName, Filter.create({ property, value }), columns);
}

function read(modelName: string, filters: Filter, columns: readonly string[]): Promise<BaseModel[]> {
  return readRecords({
    queryConfig: QueryConfig.create({ modelName, columns, autoSetProxy: false, expandLookupColumns: false }),
    filters,
    proxy: dataUtils.getOnlineProxy(),
    pageSize: AllRecords,
    isCancelable: false,
  });
}

/** An address has a greatest length. */
export const idsAtOnce = 25;

/** Answers which of these records the server has. */
export async function findAtServer(model: BaseModelClass, ids: readonly string[]): Promise<string[]> {
  const found: string[] = [];
  const [modelName, property] = [model.getName(), model.PrimaryColumnName ?? "Id"];
  for (const funcArgs of slices(ids, idsAtOnce)) {
    const filters = Filter.create({ property, funcType: FilterFunctions.In, funcArgs });
    const records = await read(modelName, filters, [property]);
    found.push(...records.map((record) => record.getPrimaryColumnValue() as string));
  }
  return found;
}

/** Whether the server has the record of a change; `otherwise` is the answer while it can't be asked. */
export async function isAtServer(change: LogRecord, otherwise: boolean): Promise<boolean> {
  const [modelName, id] = [change.get("ModelName") as string, change.get("RecordId") as string];
  try {
    return (await findAtServer(classOf(modelName), [id])).length > 0;
  } catch (error) {
    if (isSilence(error)) throw error;
    return otherwise;
  }
}
