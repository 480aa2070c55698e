/*
 * Reads several models in one operation. The static load folds its config into a single
 * DataOperation, settles on a proxy name, and lets askDevice and readFrom decide whether the
 * device answers in place of that proxy. Whichever proxy reads, the outcome goes to success or
 * failure in the caller's scope, while cancelled travels inside the operation.
 */
import type { Exception } from "#core/failures/exception";
import type { Filter } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import { DataOperation, type DataOperationConfig } from "#data/proxies/dataOperation";
import { askDevice, type DeviceRead, type Purpose } from "#data/proxies/deviceOrServer";
import { readFrom } from "#data/proxies/firstLook";
import { proxyChoice } from "#data/proxies/proxyChoice";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { createProxy } from "#toolkit/records/proxy";
import type { Store } from "#toolkit/records/store";
import type { QueryConfig } from "./queryConfig";

export interface ModelCollectionConfig {
  models: BaseModelClass[];
  /** One for each model, by place; so are the filters. */
  queryConfigs: QueryConfig[];
  filters?: (Filter | null | undefined)[] | null;
  proxy?: string | null;
  /** What the records are for, which tells where to read unless a proxy is given. */
  purpose?: Purpose;
  skip?: number;
  top?: number;
  skipToken?: string | null;
  cancellationId?: string | null;
  isCancelable?: boolean;
  /** Gets a store for each model name. */
  success?: ((result: KeyedCollection<Store>) => void) | null;
  failure?: ((exception: Exception) => void) | null;
  cancelled?: (() => void) | null;
  scope?: unknown;
}

/** Reads the records of several models at once. */
@published("Quovane.core.ModelCollection", { also: ["Quovane.ModelCollection"] })
export class ModelCollection extends Base {
  static load(config: ModelCollectionConfig): void {
    const { models, queryConfigs, filters, skip, top, success, failure, cancelled, scope } = config;
    const operation = DataOperation.create({
      action: "read",
      multipleModels: true,
      models,
      queryConfigs,
      filters,
      start: skip,
      limit: top,
      skipToken: config.skipToken,
      cancellationId: config.cancellationId,
      isCancelable: config.isCancelable,
      cancelled,
      scope,
    } as DataOperationConfig);
    // A proxy named by the caller wins, then the one for the mode; where getProxyName gives none,
    // the offline proxy reads. An empty name counts as none.
    const byMode = config.proxy || proxyChoice().getProxyName() || proxyChoice().getOfflineProxy();
    const read = (device: DeviceRead | null) => {
      // Set before the read, since the proxy is handed this same configuration with the operation.
      if (device) operation.config.hasGaps = device.hasGaps;
      createProxy(device?.proxy ?? byMode, null).read(operation, () => {
        if (operation.successful) run(success, scope, [operation.config.multipleModelsResult]);
        else run(failure, scope, [operation.getError()]);
      });
    };
    const wanted = models.map((model, place) => {
      // Places tie the lists together: models[1] goes with queryConfigs[1] and filters[1]. A
      // missing or shorter list of filters leaves the model without one.
      return { model, queryConfig: queryConfigs[place], filters: filters?.[place] };
    });
    // When the caller has named a proxy, the device isn't asked at all.
    readFrom(config.proxy ? null : askDevice(config.purpose ?? "read", byMode, wanted), operation.config, read);
  }
}
