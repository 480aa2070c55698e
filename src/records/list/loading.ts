import type { List } from "#controls/list/list";
import { messageBox } from "#controls/messages/messageBox";
import type { Exception } from "#core/failures/exception";
import { NoInternetConnectionException, ServiceUnavailableException } from "#core/failures/exceptions";
import { serializer } from "#core/serializing/serializer";
import { text } from "#core/texts/texts";
import { performanceCounter } from "#core/usage/performanceCounter";
import { SyncRunType } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { serverReach } from "#data/application/serverReach";
import type { DataOperation } from "#data/proxies/dataOperation";
import { findListSource } from "#data/proxies/deviceOrServer";
import { leaveOutGone } from "#data/queries/goneColumns";
import type { QueryConfig } from "#data/queries/queryConfig";
import type { BaseStore, DataLoadConfig } from "#data/stores/baseStore";
import { dataUtils } from "#data/utilities/dataUtils";
import { SqlProxy } from "#database/proxy/sqlProxy";
import { keepOrder } from "#database/schema/keptOrder";
import { Connection } from "#device/facades/connection";
import { pageNavigator } from "#pages/navigation/pageNavigator";
import { modelCache } from "#sync/caches/modelCache";
import { syncManager } from "#sync/queue/syncManager";
import { Base } from "#toolkit/classes/base";
import type { RecordModel } from "#toolkit/records/record";
import type { ListPage } from "./listPage";

/** By which filters each read chooses its records. */
const conditions = new WeakMap<DataOperation, string>();

/** What a list page reads, from where, and what happens around each read. */
export class ListLoading extends Base {
  getStore(this: ListPage): BaseStore | null | undefined {
    return this.getView()?.grid?.store;
  }

  getQueryConfig(this: ListPage): QueryConfig {
    const queryConfig = this.readOption("queryConfig") as QueryConfig;
    const manager = this.getUseCache() ? this.getDataCacheManager() : null;
    return manager ? manager.getReadQueryConfig(queryConfig) : queryConfig;
  }

  /** Some sections show records only once the user says which. */
  shouldShowData(this: ListPage): boolean {
    if (this.getUseCache() || this.isDetail()) return true;
    return !applicationUtils.isSectionWithSearchOnlyOption(this.getModelName()) || this.hasFilters();
  }

  /** Reads the list anew. Who asks again before the answer gets only the newer one. */
  loadStore(this: ListPage): void {
    const turn = this.loads.begin(this);
    const end = () => turn.end();
    this.getView()?.hideAbsence();
    if (!this.shouldShowData()) {
      this.awaitSearch();
      return;
    }
    this.getView()?.setSearchOnlyText(false);
    /** What the user was told of has to be explained in the list, too. */
    const endAnd = (explain: (toldFailure: unknown, operation?: unknown) => void) =>
      turn.only((toldFailure?: unknown, operation?: unknown) => {
        end();
        if (toldFailure !== undefined) explain(toldFailure, operation);
      });
    const failure = turn.only((exception: Exception) => {
      end();
      this.defaultExceptionHandler(exception);
    });
    const loadRecords = turn.only(() => {
      const asyncQueueId = this.getAsyncQueueId() ?? null;
      const cancelled = endAnd((_toldFailure, operation) => this.onReadFailed(operation as DataOperation, true));
      const config: DataLoadConfig = { isCancelable: true, asyncQueueId, callback: end, cancelled, keepsPlace: true };
      try {
        this.getStore()?.loadPage(1, config);
      } catch (error) {
        // What the configuration says can't be read, or one of its scripts fails.
        failure(error as Exception);
      }
    });
    const cancelled = endAnd((toldFailure) => this.explainAbsence(toldFailure as Exception));
    this.loadLookups(loadRecords, failure, null, cancelled);
  }

  /** The section was chosen once more: it begins at the top. */
  startOver(this: ListPage): void {
    this.isWholeShown = false;
    this.getList()?.scrollable?.scrollToTop();
    this.loadData();
  }

  /** Shows that the list waits for a search. */
  awaitSearch(this: ListPage): void {
    this.getStore()?.clearData();
    this.loads.cancel();
    this.getList()?.setConfig({ listPaging: false });
    this.getView()?.setSearchOnlyText(true);
    if (this.areSummariesEnabled) this.updateSummaries();
  }

  /** Before each page that is read, also when the list asks for it itself. */
  onBeforeLoadStore(this: ListPage, store: BaseStore, operation: DataOperation): boolean | undefined {
    if (this.areRowsOutdated && (operation.page ?? 1) > 1) {
      this.loadData();
      return false;
    }
    const filters = this.getFilters();
    store.setFilters(filters);
    operation.filters = filters;
    const queryConfig = leaveOutGone(this.getQueryConfig());
    Object.assign(operation.config, { queryConfig, cancellationId: this.getCancellationId() });
    store.setConfig({ proxyType: this.getProxyType() ?? null });
    if (this.isDataServiceSupported()) {
      const queryFilters = this.getReadQueryFilters();
      store.setConfig({ queryFilters });
      operation.config.queryFilters = queryFilters;
    }
    conditions.set(operation, serializer.serialize([filters, operation.config.queryFilters]));
    if (operation.keepsPlace) this.readToView(store, operation);
    if (this.hasExtendedFilters() && !this.hasFolderFilters()) this.updateTotalCount();
    if (this.areSummariesEnabled) this.updateSummaries();
    return undefined;
  }

  /** Where the same records are read anew, what is in view comes with the first page. Others are seen from the first on. */
  private readToView(this: ListPage, store: BaseStore, operation: DataOperation): void {
    operation.keepsPlace = store.getCount() > 0 && conditions.get(operation) === this.shownConditions;
    const pages = Math.ceil((this.getList()?.getReach() ?? 0) / store.pageSize);
    if (operation.keepsPlace && pages > 1) operation.limit = pages * store.pageSize;
  }

  /** Who has scrolled on since the records were asked for would lose the place: they are read once more, down to there. */
  reachesView(
    this: ListPage,
    store: BaseStore,
    _read: unknown,
    _held: unknown,
    { keepsPlace, limit = 0 }: DataOperation,
  ): boolean {
    const needed = Math.min(this.getList()?.getReach() ?? 0, store.getTotalCount());
    const isShort = keepsPlace && limit > 0 && needed > limit;
    if (isShort) this.loadStore();
    return !isShort;
  }

  /** The folder's filters, with those for the records that are kept on the device when only these are read. */
  getReadQueryFilters(this: ListPage): unknown {
    const manager = this.getUseCache() ? this.getDataCacheManager() : null;
    const filters = this.getQueryFilters();
    return (manager ? dataUtils.mergeQueryFilters(manager.getReadQueryFilters(), filters) : filters) ?? null;
  }

  onStoreLoad(
    this: ListPage,
    store: BaseStore,
    records: readonly RecordModel[],
    success: boolean,
    operation: DataOperation,
  ): void {
    performanceCounter.stop(this.getLoadDataCounterKey());
    if (!success) {
      this.onReadFailed(operation);
      return;
    }
    this.areRowsOutdated = false;
    this.shownConditions = conditions.get(operation) ?? "";
    const manager = this.getUseCache() ? null : this.getDataCacheManager();
    this.isWholeShown = manager !== null && !this.isDetail() && !this.hasFilters();
    if (manager && (operation.page ?? 1) === 1) this.readOnceSent();
    this.fire("dataloaded", this);
    if (records.length === operation.limit && store.getProxy() instanceof SqlProxy) keepOrder(this.getQueryConfig());
    this.showReadEnd();
    // Only a list has a title that says so.
    const isUnnamedPart = !this.getList() && this.getGridTitle() !== null;
    if (!this.mayLackRecords && !isUnnamedPart) return;
    const lost = Connection.isOnline() ? ServiceUnavailableException : NoInternetConnectionException;
    this.explainAbsence(lost.create());
  }

  /** A page hasn't come. Somebody else may have told the user why. */
  onReadFailed(this: ListPage, operation: DataOperation, isTold?: boolean): void {
    const exception = operation.getError() as Exception;
    const isFirst = (operation.page ?? 1) === 1;
    if (isFirst) {
      this.areRowsOutdated = true;
      // Rows that were chosen in another way would stand there as if they were all.
      if (conditions.get(operation) !== this.shownConditions) this.getStore()?.clearData();
    }
    this.fire("dataloaded", this);
    if (this.isLeft()) this.readWhenSeen();
    else if (!isTold) messageBox.showException(exception);
    this.showReadEnd();
    this.explainAbsence(exception);
    if (isFirst && !this.getUseCache() && serverReach.isMissedBy(exception)) this.showKept();
  }

  /** Whether another page has taken the list's place, or is about to. */
  isLeft(this: ListPage): boolean {
    return !pageNavigator.isPresent(this.getPageHistoryItem()) && !this.getView()?.isInSight();
  }

  /** What is wrong nobody wants to know on another page. Who comes back gets another try. */
  readWhenSeen(this: ListPage): void {
    const item = this.getPageHistoryItem();
    if (item) pageNavigator.markAsDirty(item);
  }

  /** The server's rows lack what the device is still sending. */
  private readOnceSent(this: ListPage): void {
    if (!syncManager.hasActiveSyncOperations(SyncRunType.Export)) return;
    const turn = this.corrections.begin();
    const read = turn.only(() => {
      turn.end();
      this.loadData();
    });
    for (const event of ["syncfinish", "syncfailed"]) syncManager.on(event, read, null, { single: true });
  }

  private showReadEnd(this: ListPage): void {
    this.getList()?.setConfig({ listPaging: true, title: this.getGridTitle() });
    this.markRecordBeside();
  }

  /** Says why there are no records, and offers another try. What isn't a list may lack some without showing it. */
  explainAbsence(this: ListPage, exception: Exception): void {
    const mayLack = this.getStore()?.getCount() === 0 || !this.getList();
    if (mayLack) this.getView()?.explainAbsence(exception, () => this.loadData());
  }

  /** The device may be connected, and the server out of reach all the same. */
  private async showKept(this: ListPage): Promise<void> {
    const turn = this.loads.begin(this);
    try {
      if (!(await turn.wait(this.decideOverCache(true)))) return;
      this.setUseCache(true);
      this.loadStore();
    } finally {
      turn.end();
    }
  }

  getGridTitle(this: ListPage): string | null {
    const manager = this.getUseCache() ? this.getDataCacheManager() : null;
    return manager && modelCache.isRecentManager(manager) ? text("Sys.List.RecentsGridTitle") : null;
  }

  /** Whether the records that are kept on the device are enough for what the list shows. */
  async decideOverCache(this: ListPage, hasFailed?: boolean): Promise<boolean> {
    const { isOnDevice, mayLack } = await findListSource({
      manager: this.getDataCacheManager(),
      isDetail: this.isDetail(),
      ownerId: this.getOwnerId(),
      hasFailed,
      getFilters: () => this.getFilters() ?? this.getQueryFilters(),
    });
    this.mayLackRecords = mayLack;
    return isOnDevice;
  }

  /** Sends what was changed on the device; the list doesn't wait for it. */
  synchronizeFromCacheIfAvailable(this: ListPage): void {
    this.getDataCacheManager()
      ?.synchronizeFromCache?.()
      .catch(() => {});
  }

  synchronizeToCacheIfAvailable(this: ListPage): void {
    const cancellationId = this.getCancellationId("synchronizeToCache");
    this.getDataCacheManager()
      ?.synchronizeToCache?.({ cancellationId, mainModelSynchronized: this.onMainModelSynchronized, scope: this })
      .catch(() => {});
  }

  onMainModelSynchronized(this: ListPage, hasChanges: boolean): void {
    if (hasChanges && !this.isDestroyed) this.loadData();
  }

  /** The list, unless the page shows its records in a component of another kind. */
  getList(this: ListPage): List | null {
    return this.getView()?.getList() ?? null;
  }
}
