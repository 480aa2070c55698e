import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { dataUtils } from "#data/utilities/dataUtils";
import { readRecords } from "./loading/readRecords";

/** What the server has, inactive records too. A read that fails is no empty answer. */
export function readAtServer(
  modelName: string,
  property: string,
  value: string,
  columns: readonly string[] = [],
): Promise<BaseModel[]> {
  return readRecords({
    queryConfig: QueryConfig.create({ modelName, columns, autoSetProxy: false, expandLookupColumns: false }),
    filters: Filter.create({ property, value }),
    proxy: dataUtils.getOnlineProxy(),
    pageSize: AllRecords,
    isCancelable: false,
  });
}
