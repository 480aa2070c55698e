/*
 * Loads, counts and inserts the records of one model, choosing the proxy anew for reads unless it
 * is fixed. Loading and counting go through setReadProxy, which may switch to the offline proxy
 * while the server can't be asked and otherwise follows the mode; then the condition on inactive
 * records is added to the operation. Saving runs the events before the insert, writes through a
 * batch and runs the events after it, each step started by the callback of the one before. The
 * options proxyType, autoSetProxy and purpose decide on the proxy together with the flag
 * isStandIn.
 */
import type { Exception } from "#core/failures/exception";
import { InvalidParameterException } from "#core/failures/exceptions";
import { Cloneable } from "#core/serializing/cloneable";
import { ModelEvents, ProxyType } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { EventManager } from "#data/models/eventManager";
import type { BaseProxy } from "#data/proxies/baseProxy";
import type { DataOperation, DataOperationConfig } from "#data/proxies/dataOperation";
import { isStandInFor, type Purpose } from "#data/proxies/deviceOrServer";
import { proxyChoice } from "#data/proxies/proxyChoice";
import { QueryConfig } from "#data/queries/queryConfig";
import { run } from "#toolkit/answer";
import { mix } from "#toolkit/classes/mixin";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Batch } from "#toolkit/records/batch";
import type { Operation } from "#toolkit/records/operation";
import type { RecordModel } from "#toolkit/records/record";
import { type LoadCallback, Store } from "#toolkit/records/store";
import { StorePageSize } from "./paging";

export interface DataLoadConfig extends DataOperationConfig {
  callback?: LoadCallback | null;
  scope?: unknown;
  filters?: Filter | null;
  /** False keeps the store's proxy for this read. */
  setProxyByOnlineMode?: boolean;
}

export interface CountConfig extends DataLoadConfig {
  success?: ((total: number) => void) | null;
  failure?: ((exception: Exception) => void) | null;
}

export interface StoreSaveConfig extends DataOperationConfig {
  success?: (() => void) | null;
  failure?: ((exception: Exception) => void) | null;
  scope?: unknown;
}

/** The records of one model, read page by page through the proxy that suits the application's mode. */
@published("Quovane.store.BaseStore", { also: ["Quovane.BaseStore"] })
export class BaseStore extends options(mix(Store, Cloneable), {
  pageSize: StorePageSize,
  remoteFilter: true,
  operationClassName: "Quovane.DataOperation",
  filters: null as Filter | null,
  /** Fixes the kind of proxy, of the records read too. */
  proxyType: null as ProxyType | null,
  /** "offer": while the server can't be asked, what the device has will do. */
  purpose: "show" as Exclude<Purpose, "read">,
  /** Whether the proxy is chosen anew before each load. */
  autoSetProxy: true,
  /** Leaves inactive records out where the model has them. */
  useRecordDeactivationFilter: true,
  /** Filters of the server's data service that travel beside the filter tree. */
  queryFilters: null as unknown,
}) {
  /** Whether the store reads the device only because it can't ask the server. */
  private isStandIn = false;

  override getModel(): BaseModelClass | null {
    return super.getModel() as BaseModelClass | null;
  }

  getFilters(): Filter | null {
    return this.readOption("filters") as Filter | null;
  }

  setFilters(filters?: Filter | null): this {
    this.keepOption("filters", filters ?? null);
    return this;
  }

  /**
   * A fixed proxy type overrules the option, so this is also false while the store stands in with
   * the offline type.
   */
  getAutoSetProxy(): boolean {
    return !this.proxyType && this.readOption("autoSetProxy") === true;
  }

  /**
   * Clearing a type goes back to the proxy of the mode; when there was none before either, the
   * proxy stays untouched.
   */
  protected updateProxyType(type: ProxyType | null, old?: ProxyType | null): void {
    if (type) this.setProxyByType(type);
    else if (old) this.setProxyByOnlineMode();
  }

  setProxyByType(type: ProxyType | null): void {
    this.useProxy(proxyChoice().getProxyByType(type));
  }

  /** Takes the proxy that the mode asks for; when the query leaves the choice to the caller, the proxy stays. */
  setProxyByOnlineMode(queryConfig?: QueryConfig | null): void {
    const name = this.findProxyByMode(queryConfig);
    if (name) this.useProxy(name);
  }

  private findProxyByMode(queryConfig?: QueryConfig | null): string | null {
    const model = this.getModel();
    return model?.isSimple()
      ? proxyChoice().getSimpleLookupProxy(queryConfig)
      : proxyChoice().getProxyName(queryConfig, model);
  }

  setDefaultProxy(): void {
    this.useProxy(proxyChoice().getOfflineProxy());
  }

  private useProxy(name: string): void {
    this.setConfig({ proxy: name });
  }

  /**
   * A store that has no proxy yet gets the offline one here, so callers needn't choose one first.
   */
  override getProxy(): BaseProxy {
    if (!this.readOption("proxy")) this.setDefaultProxy();
    return this.readOption("proxy") as BaseProxy;
  }

  override getCloneConfig(): Record<string, unknown> {
    // Read as the raw option: getAutoSetProxy answers false while a proxy type is set, and the
    // clone would take that for its own setting.
    const autoSetProxy = this.readOption("autoSetProxy");
    return { ...super.getCloneConfig(), autoSetProxy, proxy: this.getProxy().clone() };
  }

  protected updatePurpose(): void {
    this.followServer();
  }

  private wantsStandIn(): boolean {
    return this.purpose === "offer" && isStandInFor(this.findProxyByMode());
  }

  /** Whether the server couldn't be asked just now, and another read will have what the device keeps. */
  hasStandIn(): boolean {
    // False once the store reads the device already, as another read would have the same source.
    // It is true when the server has become unreachable since the proxy was last chosen.
    return !this.isStandIn && this.getAutoSetProxy() && this.wantsStandIn();
  }

  /**
   * With the purpose "offer" and a server that can't be asked, isStandIn becomes true and
   * proxyType Offline. Once wantsStandIn is false again, proxyType goes back to null and the mode
   * decides.
   */
  private followServer(): void {
    const isStandIn = this.wantsStandIn();
    if (isStandIn === this.isStandIn || (isStandIn && !this.getAutoSetProxy())) return;
    this.isStandIn = isStandIn;
    this.setConfig({ proxyType: isStandIn ? ProxyType.Offline : null });
  }

  setReadProxy(config: DataLoadConfig): void {
    // Has to come first: it may set or clear proxyType, on which getAutoSetProxy depends. The
    // other way round, a store that stops standing in would miss the choice by the given
    // queryConfig.
    this.followServer();
    if (this.getAutoSetProxy() && config.setProxyByOnlineMode !== false) this.setProxyByOnlineMode(config.queryConfig);
  }

  override load(config?: DataLoadConfig | LoadCallback | null, scope?: unknown): void {
    this.setReadProxy(typeof config === "function" || !config ? {} : config);
    super.load(config, scope);
  }

  protected override getLoadOperationConfig(config: DataLoadConfig): DataLoadConfig {
    const queryFilters = config.queryFilters ?? this.queryFilters;
    return { ...(super.getLoadOperationConfig(config) as DataLoadConfig), queryFilters };
  }

  protected override createOperation(config: DataOperationConfig): DataOperation {
    return super.createOperation(config) as DataOperation;
  }

  /** Adds the condition that leaves inactive records out, where the model has them. */
  applyInactiveRecordFilter(filters: Filter | null): Filter | null {
    if (!this.useRecordDeactivationFilter || !this.getModel()?.UseRecordDeactivation) return filters;
    const isActive = Filter.create({ property: "RecordInactive", value: false });
    return filters ? Filter.group([isActive, filters]) : isActive;
  }

  protected override loadProxy(operation: Operation): void {
    // Changes the operation only; the store's own filters stay as set, so repeated loads don't
    // pile the condition up.
    operation.filters = this.applyInactiveRecordFilter(operation.filters as Filter | null);
    super.loadProxy(operation);
  }

  protected override onProxyLoad(operation: DataOperation): void {
    // Done before the base class goes on with the records, so that whoever gets them from there
    // finds the proxy type set.
    if (this.proxyType) for (const record of operation.records) (record as BaseModel).setProxyType(this.proxyType);
    super.onProxyLoad(operation);
    // Comes last, since the base class still works with the store while it handles the answer.
    if (operation.config.autoDestroy) this.destroy();
  }

  /** The exact number of records that match, in all pages. */
  getActualTotalCount(config: CountConfig): void {
    this.setReadProxy(config);
    const { isCancelable, queryConfig, cancellationId, success, failure, cancelled, scope } = config;
    const operation = this.createOperation({
      isCancelable,
      queryConfig,
      cancellationId,
      cancelled,
      scope,
      model: this.getModel(),
      filters: config.filters ?? this.getFilters(),
      queryFilters: config.queryFilters ?? this.queryFilters,
    });
    // A listener that returns false cancels the count before the proxy is asked; neither success
    // nor failure is run here.
    if (!this.fire("beforeload", this, operation)) {
      operation.setCancelled();
      return;
    }
    // Follows the event, so that filters which a listener has put into the operation are joined
    // with the condition, too.
    operation.filters = this.applyInactiveRecordFilter(operation.filters);
    this.getProxy().getTotalCount(operation, () => {
      if (operation.successful) run(success, scope, [operation.resultSet?.total]);
      else run(failure, scope, [operation.getError()]);
    });
  }

  /** Inserts the store's new records with the events of their model. */
  save(config: StoreSaveConfig): void {
    this.executeEventHandlers(config, ModelEvents.BeforeInsert, () => this.doSave(config));
  }

  private executeEventHandlers(config: StoreSaveConfig, event: "Inserting" | "Inserted", success: () => void): void {
    const queryConfig = config.queryConfig ?? QueryConfig.create({ modelName: this.getModel()?.getName() ?? null });
    const failure = (exception: Exception) => run(config.failure, config.scope, [exception]);
    const cancelled = () => run(config.cancelled, config.scope, []);
    const records = this.getNewRecords();
    EventManager.executeEventHandlers({ records, event, queryConfig, success, failure, cancelled });
  }

  protected doSave(config: StoreSaveConfig): void {
    const records = config.records ?? this.getNewRecords();
    const queryConfig = queryForAll(records, config.queryConfig);
    // Null means that several records were to be written as a batch and at least one has details;
    // this is reported through failure, not thrown.
    if (!queryConfig) {
      run(config.failure, config.scope, [InvalidParameterException.create({ parameter: "queryConfig" })]);
      return;
    }
    const operation = this.createOperation({
      ...config,
      model: config.model ?? this.getModel(),
      action: "create",
      records,
      queryConfig,
    });
    const batch = Batch.create({ proxy: this.getProxy(), operation });
    // The listeners are in place before the start, so that an answer which comes at once isn't
    // missed.
    batch.on("complete", () => this.batchComplete(batch, config));
    batch.on("exception", () => this.batchException(batch, config));
    batch.start();
  }

  protected batchComplete(batch: Batch, config: StoreSaveConfig): void {
    batch.destroy();
    this.executeEventHandlers(config, ModelEvents.AfterInsert, () => run(config.success, config.scope, []));
  }

  protected batchException(batch: Batch, config: StoreSaveConfig): void {
    batch.destroy();
    run(config.failure, config.scope, [batch.operation?.getError()]);
  }
}

/** A batch writes one record with its details: several records without any are written as they are, others can't be. */
function queryForAll(records: readonly RecordModel[], given: QueryConfig | null | undefined): QueryConfig | null {
  const queryConfig = given ?? QueryConfig.create({ modelName: records[0]?.modelName ?? null });
  if (records.length < 2 || !queryConfig.getIsBatch()) return queryConfig;
  const names: string[] = [];
  queryConfig.associationsConfig.eachKey((name) => names.push(String(name)));
  // The association is looked up first, so that a store is asked for only where the record has
  // one; an empty store counts as no details.
  const hasDetails = (record: RecordModel) =>
    names.some((name) => record.associations.get(name) && record.getAssociationStore(name).getCount() > 0);
  if (records.some(hasDetails)) return null;
  // The clone leaves the caller's configuration as it was. Both options are switched off, as
  // getIsBatch is true with either. Two records without details under attachAssociations are thus
  // written with a clone that is no batch, while a single detail row in one of them has given null
  // above.
  const single = queryConfig.clone();
  single.setConfig({ isBatch: false, attachAssociations: false });
  return single;
}
