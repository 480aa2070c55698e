/*
 * Turns a plain request into a query config and a store created for that read, and hands back the
 * outcome by callback or promise. `loadStore` does the work; `loadRecords` splits its outcome into
 * success and failure, `load` wraps that in a promise, and `loadRecordById` adds a filter on the
 * primary column. When the request names neither a proxy nor a proxy type, `askDevice` and
 * `readFrom` take part in deciding where the store reads.
 */
import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import type { ProxyType } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { primaryColumnOf } from "#data/models/modelUtils";
import type { RecordNamed } from "#data/models/typedRecords";
import type { DataOperation, DataOperationConfig } from "#data/proxies/dataOperation";
import { askDevice, type DeviceRead, type Purpose } from "#data/proxies/deviceOrServer";
import { readFrom } from "#data/proxies/firstLook";
import { proxyChoice } from "#data/proxies/proxyChoice";
import { type OrderColumn, QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { AllRecords } from "#data/stores/paging";
import { promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { createByName, find } from "#toolkit/classes/registry";
import type { LoadCallback } from "#toolkit/records/store";

/**
 * Of the inherited fields, `loadStore` passes on just those for cancelling, `autoDestroy`,
 * `suppressRequestEvents` and `scope`. A new field has to be picked there too, or it won't reach
 * the store.
 */
export interface DataRequest extends DataOperationConfig {
  modelName: string;
  /** Column paths; none stands for all columns. */
  columns?: readonly string[] | null;
  orderByColumns?: readonly (string | OrderColumn)[] | null;
  filters?: Filter | null;
  /** A proxy, or a kind of proxy, in place of the one that the mode asks for. */
  proxy?: string | null;
  proxyType?: ProxyType | null;
  /** What the records are for, which tells where to read unless a proxy is given. */
  purpose?: Purpose;
  onlineProxy?: string | null;
  expandLookupColumns?: boolean | null;
  /** All records unless given. */
  pageSize?: number | null;
  storeClassName?: string | null;
}

export interface RecordsRequest extends DataRequest {
  success?: ((records: BaseModel[], operation: DataOperation) => void) | null;
  failure?: ((exception: Exception) => void) | null;
  scope?: unknown;
}

export interface RecordRequest
  extends Pick<DataRequest, "modelName" | "columns" | "proxy" | "expandLookupColumns" | "cancelled"> {
  recordId: unknown;
  /** Gets none when there is no such record, and when the load failed. */
  callback?: ((record: BaseModel | null) => void) | null;
  scope?: unknown;
}

/** Loads records through stores that nobody keeps. */
export class DataLoading extends Base {
  loadStore(config: DataRequest, callback: LoadCallback): void {
    const { modelName, columns, orderByColumns, filters, onlineProxy, expandLookupColumns, purpose = "read" } = config;
    // A given proxy or proxy type switches off the automatic choice, both in the query and in the
    // store.
    const autoSetProxy = !config.proxy && !config.proxyType;
    const queryConfig = QueryConfig.create({
      modelName,
      autoSetProxy,
      columns: columns ? [...columns] : null,
      orderByColumns: orderByColumns ? [...orderByColumns] : null,
    });
    // Set only when given, so that the query config keeps its own defaults. False counts as given
    // for `expandLookupColumns`, hence the check of its type.
    if (onlineProxy) queryConfig.onlineProxy = onlineProxy;
    if (typeof expandLookupColumns === "boolean") queryConfig.expandLookupColumns = expandLookupColumns;
    const { storeClassName, isCancelable, autoDestroy, cancellationId, suppressRequestEvents, scope } = config;
    const request = {
      isCancelable,
      autoDestroy,
      cancellationId,
      suppressRequestEvents,
      queryConfig,
      filters,
      callback,
      cancelled: () => run(config.cancelled, scope, []),
    } as DataOperationConfig;
    // The device's proxy goes before the requested one, and the automatic choice is then off,
    // since the store could otherwise swap that proxy for the one of the mode.
    const load = (device: DeviceRead | null) => {
      const proxy = device?.proxy ?? config.proxy;
      // A page size of 0 counts as none and reads all records. The proxy type is passed only when
      // there is no proxy by name.
      const settings = {
        model: modelName,
        pageSize: config.pageSize || AllRecords,
        autoSetProxy: autoSetProxy && !device,
        ...(proxy ? { proxy } : { proxyType: config.proxyType ?? null }),
      };
      const store = storeClassName ? createByName<BaseStore>(storeClassName, settings) : BaseStore.create(settings);
      store.load({ ...request, ...(device && { hasGaps: device.hasGaps }) } as Parameters<BaseStore["load"]>[0]);
    };
    // Without a model there is no question to the device: `readFrom` gets null, and the request's
    // own proxy settings decide.
    const model = autoSetProxy ? find<BaseModelClass>(modelName) : undefined;
    const byMode = model ? proxyChoice().getProxyName(queryConfig, model) : null;
    readFrom(model ? askDevice(purpose, byMode, [{ model, queryConfig, filters }]) : null, request, load);
  }

  loadRecords(config: RecordsRequest): void {
    this.loadStore(config, (records, operation, successful) => {
      if (successful) {
        run(config.success, config.scope, [records, operation]);
        return;
      }
      // Logged before it is handed on, so a failure leaves a trace even when the caller gave no
      // `failure`.
      logger.error(operation.getError());
      run(config.failure, config.scope, [operation.getError()]);
    });
  }

  load<Name extends string>(config: DataRequest & { modelName: Name }): Promise<RecordNamed<Name>[]> {
    // Spread last, the promise's answers replace callbacks of the same name in the request, and
    // the scope that belonged to those is dropped.
    const records = promised<BaseModel[]>((answers) => this.loadRecords({ ...config, ...answers, scope: undefined }));
    return records as Promise<RecordNamed<Name>[]>;
  }

  loadRecordById({ recordId, callback, scope, ...config }: RecordRequest): void {
    const filters = Filter.create({ property: primaryColumnOf(config.modelName), value: recordId });
    // The callback ignores whether the load succeeded: an empty list falls back to null through
    // the default. Unlike `loadRecords`, nothing is logged here.
    this.loadStore({ ...config, filters, scope, isCancelable: false }, ([record = null]) =>
      run(callback, scope, [record]),
    );
  }
}
