import { ProxyType } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { AllRecords } from "#data/stores/paging";
import { promised } from "#toolkit/answer";

/** What the server has, inactive records too. A read that fails is no empty answer. */
export function readAtServer(
  modelName: string,
  property: string,
  value: string,
  columns: readonly string[] | null = null,
): Promise<BaseModel[]> {
  const proxyType = ProxyType.Online;
  const store = BaseStore.create({
    model: modelName,
    proxyType,
    pageSize: AllRecords,
    useRecordDeactivationFilter: false,
  });
  const queryConfig = QueryConfig.create({ modelName, columns, autoSetProxy: false, expandLookupColumns: false });
  return promised(({ success, failure, cancelled }) =>
    store.load({
      filters: Filter.create({ property, value }),
      queryConfig,
      isCancelable: false,
      autoDestroy: true,
      cancelled,
      callback: (records, operation, isLoaded) => {
        if (isLoaded) success(records as BaseModel[]);
        else failure(operation.getError());
      },
    }),
  );
}
