import type { BaseModel } from "#data/models/baseModel";
import type { DataOperationConfig } from "#data/proxies/dataOperation";
import type { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { promised } from "#toolkit/answer";

export interface RecordsToRead extends DataOperationConfig {
  queryConfig: QueryConfig;
  /** The kind of proxy, whatever the application's mode is. */
  proxy: string;
  pageSize: number;
  page?: number;
  useRecordDeactivationFilter?: boolean;
}

/** Reads a page of records, inactive ones too unless told otherwise. Nothing holds them afterwards but the caller. */
export function readRecords(config: RecordsToRead): Promise<BaseModel[]> {
  const { proxy, pageSize, page = 1, useRecordDeactivationFilter = false, ...request } = config;
  const model = request.queryConfig.modelName as string;
  const store = BaseStore.create({ model, proxy, pageSize, autoSetProxy: false, useRecordDeactivationFilter });
  return promised<BaseModel[]>(({ success, failure, cancelled }) =>
    store.loadPage(page, {
      ...{ ...request, autoDestroy: true, cancelled },
      callback: (records, operation, isLoaded) =>
        isLoaded ? success(records as BaseModel[]) : failure(operation.getError()),
    }),
  );
}
