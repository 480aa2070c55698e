import { run, setCallback } from "../answer";
import { option, options } from "../classes/options";
import { published } from "../classes/publish";
import { createByName } from "../classes/registry";
import { fillUp } from "../objects";
import type { Operation, OperationConfig } from "./operation";
import { createProxy, type DataProxy } from "./proxy";
import type { RecordModel } from "./record";
import { RecordList, type RowsConfig } from "./recordList";

export type LoadCallback = (records: RecordModel[], operation: Operation, successful: boolean) => void;

export interface LoadConfig extends OperationConfig {
  callback?: LoadCallback | null;
  scope?: unknown;
}

/** The place of each read among those that its store started. */
const loadOrder = new WeakMap<Operation, number>();

/**
 * A list of records that reads them page by page through a proxy. Further events: "beforeload" (store, operation), where
 * false cancels; "beforerefresh" (store, records read, records held, operation), where false keeps those held; "load"
 * (store, records, successful, operation), unless the records have been asked for anew since.
 */
@published("Quovane.Store")
export class Store extends options(RecordList, {
  proxy: option<DataProxy | null, DataProxy | string | null>(null),
  /** -1 reads all records in one page. */
  pageSize: 25,
  autoLoad: false,
  /** Whether a page read takes the place of the records held. */
  clearOnPageLoad: true,
  remoteFilter: false,
  remoteSort: false,
  remoteGroup: false,
  filters: null as unknown,
  params: {} as Record<string, unknown>,
  operationClassName: "Quovane.Operation",
  /** Whether a list that shows the store ends it with itself. */
  autoDestroy: false,
}) {
  currentPage = 1;
  /** The last page that came. */
  private lastPage = 1;
  private totalCount = 0;
  private isRead = false;
  private loadsStarted = 0;
  /** The newest load that has ended, with an answer or cancelled. */
  private answeredLoad = 0;
  /** The newest load that is to replace the records: nobody wants any more what was asked before it. */
  private wantedLoad = 0;

  override construct(config: RowsConfig): void {
    super.construct(config);
    if (this.autoLoad) this.load();
  }

  /** Takes a proxy, or the type name of one to be made. */
  protected applyProxy(proxy: DataProxy | string | null): DataProxy | null {
    return typeof proxy === "string" ? createProxy(proxy, this.getModel()) : proxy;
  }

  getProxy(): DataProxy | null {
    return (this.readOption("proxy") as DataProxy | null) ?? this.getModel()?.getProxy() ?? null;
  }

  protected override isOrdered(): boolean {
    return (this.isSorted() && !this.remoteSort) || (this.isGrouped() && !this.remoteGroup);
  }

  load(config?: LoadConfig | LoadCallback | null, scope?: unknown): void {
    const given = typeof config === "function" ? { callback: config } : { ...config };
    given.scope = scope ?? given.scope ?? this;
    const operation = this.createOperation(this.getLoadOperationConfig(given));
    if (this.fire("beforeload", this, operation)) this.loadProxy(operation);
    else operation.setCancelled();
  }

  loadPage(page: number, config?: LoadConfig | null, scope?: unknown): void {
    this.currentPage = page;
    const paging = { page, start: (page - 1) * this.pageSize, limit: this.pageSize, addRecords: !this.clearOnPageLoad };
    this.load(fillUp({ ...config }, paging), scope);
  }

  nextPage(config?: LoadConfig | null, scope?: unknown): void {
    this.loadPage(this.currentPage + 1, config, scope);
  }

  /** Completes what was given for a read with the store's own settings. */
  protected getLoadOperationConfig(config: LoadConfig): LoadConfig {
    const given = {
      ...config,
      sorters: config.sorters ?? (this.remoteSort ? this.sorters : null),
      filters: config.filters ?? (this.remoteFilter ? this.filters : null),
      grouper: config.grouper ?? (this.remoteGroup ? this.grouper : null),
    };
    return fillUp(given, {
      page: this.currentPage,
      start: (this.currentPage - 1) * this.pageSize,
      limit: this.pageSize,
      addRecords: false,
      action: "read",
      params: this.params,
      model: this.getModel(),
    });
  }

  protected createOperation(config: OperationConfig): Operation {
    return createByName<Operation>(this.operationClassName, config);
  }

  protected loadProxy(operation: Operation): void {
    const order = ++this.loadsStarted;
    loadOrder.set(operation, order);
    if (!operation.addRecords) this.wantedLoad = order;
    const { cancelled, scope } = operation.config;
    setCallback(operation.config, "cancelled", (...how) => {
      this.endLoad(order, false);
      run(cancelled, scope, how);
    });
    const answer = (answered: Operation) => {
      if (this.isDestroyed) answered.setCancelled();
      else this.onProxyLoad(answered);
    };
    this.getProxy()?.read(operation, answer, this);
  }

  /** After a load that brought nothing the store stands at the last page that came. */
  private endLoad(order: number, successful: boolean): void {
    this.answeredLoad = Math.max(order, this.answeredLoad);
    if (!successful && order === this.loadsStarted) this.currentPage = this.lastPage;
  }

  protected onProxyLoad(operation: Operation): void {
    const order = loadOrder.get(operation) ?? this.loadsStarted;
    const { records, successful } = operation;
    const isWanted = order >= this.wantedLoad;
    this.endLoad(order, successful);
    if (successful && isWanted) {
      this.isRead = true;
      const further = this.pagesBeyondFirst(operation);
      this.lastPage = (operation.page ?? this.currentPage) + further;
      if (order === this.loadsStarted) this.currentPage += further;
      this.totalCount = operation.resultSet?.total ?? records.length;
      const kept = this.filterFn ? records.filter((record) => this.filterFn?.(record)) : records;
      if (operation.addRecords) this.add(kept);
      else this.doDataRefresh(kept, operation);
    }
    if (isWanted) this.fire("load", this, records, successful, operation);
    const { callback, scope } = operation.config as LoadConfig;
    run(callback, scope, [records, operation, successful]);
  }

  /** A read with a larger limit brings several pages at once. */
  private pagesBeyondFirst({ limit = 0 }: Operation): number {
    return Math.max(0, Math.ceil(limit / this.pageSize) - 1);
  }

  /** Puts the records read in the place of those held, unless a listener wants to keep these. */
  protected doDataRefresh(records: RecordModel[], operation: Operation): void {
    const isWanted = this.fire("beforerefresh", this, records, this.getRange(), operation);
    if (isWanted) this.replaceRecords(records, operation.keepsPlace);
  }

  isLoading(): boolean {
    return this.answeredLoad < this.loadsStarted;
  }

  isLoaded(): boolean {
    return this.isRead;
  }

  /** How many records the last read promised in all pages; a full page promises one more. */
  getTotalCount(): number {
    return this.totalCount;
  }

  /** Forgets all records, and those that are still on their way. The next load reads the first page. */
  override clearData(): void {
    this.totalCount = 0;
    this.currentPage = 1;
    this.lastPage = 1;
    this.answeredLoad = this.loadsStarted;
    this.wantedLoad = this.loadsStarted + 1;
    super.clearData();
  }
}
