/*
 * Queues synchronizations and gives them their turns, one active item at a time. The methods that
 * queue work describe how their kind starts and stops; enqueue makes an item of that, whose
 * syncConfig is the caller's with the answers replaced. An item is active from start until such an
 * answer, a cancellation or a thrown error leads to end, which tells the caller, fires the event
 * and lets the next begin. A missing connection can pause an item instead, and then it stays in
 * the queue. The methods share queue, activeQueueItem and the items' flags hasEnded, isStopped and
 * isPaused.
 */
import { featureUtils } from "#core/application/featureUtils";
import { SortedCollection } from "#core/collections/sortedCollection";
import { DataExportException, type Exception, NoInternetConnectionException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { Cancellable } from "#core/operations/cancellable";
import { cancellableOperationManager } from "#core/operations/cancellableOperationManager";
import { application } from "#core/startup/application";
import { decode } from "#core/texts/json";
import { performanceCounter } from "#core/usage/performanceCounter";
import { nameOf } from "#core/vocabulary/enumeration";
import { AnalyticsManagerEventNames, Proxies, QueuePosition, SyncRunType } from "#core/vocabulary/enums";
import { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { dataUtils } from "#data/utilities/dataUtils";
import { Analytics } from "#device/facades/analytics";
import { syncService } from "#device/facades/syncService";
import { requestManager } from "#remote/requests/requestManager";
import { structureLoader } from "#structure/loading/structureLoader";
import { appStructureLoader } from "#structure/revision/structureReader";
import { type Answers, answer, endSilently, isSilence, promised, run } from "#toolkit/answer";
import { mix } from "#toolkit/classes/mixin";
import { singleton } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { isPlainObject, ownValue } from "#toolkit/objects";
import { DataExportSyncModule } from "../export/dataExportSyncModule";
import { AppSyncModule } from "../fullRun/appSyncModule";
import { DataImportSyncModule } from "../import/dataImport";
import { readRecords } from "../loading/readRecords";
import { type NativeListeners, NativeSynchronization } from "../nativeRun/nativeSynchronization";
import { type QueuedConfig, SyncQueueItem } from "./queueItem";

export interface OperationConfig {
  /** A waiting operation of the same name is replaced; while one runs, a second is refused. */
  name?: string | null;
  priority?: number | null;
  /**
   * An item with a delay isn't ready by itself, yet a ready item of lower priority makes it start
   * early: see runNextQueueItem.
   */
  delay?: number | null;
  /**
   * Last asks for the end of the queue; any other value, or none, asks for the front.
   */
  position?: QueuePosition;
  cancellationId?: string | null;
  shouldWaitOnline?: boolean;
}

/**
 * What sets one sort of run apart. Its start has to bring about an answer of item.syncConfig
 * sooner or later, or throw: a handler that merely returns leaves the item active, and what waits
 * behind it doesn't start.
 */
interface Kind {
  runType: SyncRunType;
  isNative?: boolean;
  start: (item: SyncQueueItem) => unknown;
  stop: (item: SyncQueueItem) => void;
}

type End = "syncfinish" | "syncfailed";

/**
 * Runs the synchronizations of a script context, one at a time. Events: "syncstart" (queue, item), "syncfinish" (queue, item)
 * and "syncfailed" (queue, item, exception).
 */
class SyncManager extends mix(Evented, Cancellable) {
  /** Higher priorities first. */
  queue = newQueue();
  /**
   * Set before a start is announced, cleared by takeOut and pause. After cancel it is null
   * although the stopped item may still be at work, so that item is told apart by isStopped.
   */
  activeQueueItem: SyncQueueItem | null = null;

  /** A full run within this page. */
  runAppSyncModule(syncConfig: QueuedConfig, operation?: OperationConfig | null): void {
    const start = (item: SyncQueueItem) => AppSyncModule.synchronize(item.syncConfig);
    this.enqueue(syncConfig, operation, {
      runType: SyncRunType.Entire,
      start,
      stop: () => AppSyncModule.stop(),
    });
  }

  /** A full run in a page of its own: here it ends once that has taken it. */
  runInService(syncConfig: QueuedConfig, operation?: OperationConfig | null): void {
    const start = ({ syncConfig }: SyncQueueItem) =>
      syncService.run(syncConfig as unknown as Parameters<typeof syncService.run>[0]);
    const stop = (item: SyncQueueItem) => {
      // Whatever comes of the request to stop, the item ends as cancelled; a failed stop would
      // otherwise leave it without an end.
      const ended = () => this.end(item, item.dismiss);
      syncService.stopSync({ success: ended, failure: ended, cancelled: ended });
    };
    this.enqueue(syncConfig, operation, { runType: SyncRunType.Entire, start, stop });
  }

  /** Sends the changes of the device. Without a connection it waits for the next one. */
  runExport(syncConfig: QueuedConfig, operation?: OperationConfig | null): void {
    const start = (item: SyncQueueItem) => this.startExport(item);
    const kind = { runType: SyncRunType.Export, start, stop: () => AppSyncModule.stop() };
    // The flag comes after the spread, so a caller's operation can't switch the waiting off.
    this.enqueue(syncConfig, { ...operation, shouldWaitOnline: true }, kind);
  }

  runImport(syncConfig: QueuedConfig, operation?: OperationConfig | null): void {
    const start = async (item: SyncQueueItem) => {
      // The item has no operation yet while the models load, so a failure here reaches the caller
      // without the check in whenWanted.
      await loadModels(item.syncConfig.modelNames);
      this.startImport(item, () => DataImportSyncModule.synchronize(item.syncConfig));
    };
    this.enqueue(syncConfig, operation, {
      ...{ runType: SyncRunType.Import, start, stop: () => DataImportSyncModule.stop() },
    });
  }

  runNativeImport(syncConfig: QueuedConfig, operation?: OperationConfig | null): void {
    const start = (item: SyncQueueItem) => this.startImport(item, () => void this.importEntities(item.syncConfig));
    // The stop handler does nothing: after cancel the item lives on until importEntities answers
    // or its operation is cancelled.
    this.enqueue(syncConfig, operation, { runType: SyncRunType.Import, isNative: true, start, stop: () => {} });
  }

  private enqueue(syncConfig: QueuedConfig, given: OperationConfig | null | undefined, kind: Kind): void {
    const { name, priority, delay, position, cancellationId, shouldWaitOnline = false } = given ?? {};
    const present = name ? this.getQueueItem(name) : undefined;
    // What runs can't be replaced. While "a" runs, a second "a" hears cancelled at once and gets
    // no item; had the first still been waiting, it would be dropped and told cancelled, and the
    // second queued.
    if (present && present === this.activeQueueItem) {
      run(syncConfig.cancelled, syncConfig.scope, []);
      return;
    }
    if (present) this.dropItem(present);
    const { runType, isNative = false, start, stop } = kind;
    const item = SyncQueueItem.create({
      ...{ name, runType, priority, delay, shouldWaitOnline, cancellationId, isNative },
      ...{ startHandler: start, stopHandler: stop },
      listeners: { ready: () => this.tryRunNextQueueItem() },
    });
    const place = position === QueuePosition.Last ? this.queue.getCount() : 0;
    if (name) this.queue.insert(place, name, item);
    else this.queue.insert(place, item);
    // Follows dropItem, which unregisters the id of the replaced item: the other way round, a
    // replacement under the same id could lose its registration.
    cancellableOperationManager.register(cancellationId);
    // This and syncConfig have to be in place before the queue is asked to go on, since start may
    // call the handler within this very call.
    item.dismiss = () => run(syncConfig.cancelled, syncConfig.scope, []);
    item.syncConfig = this.listenTo(item, syncConfig);
    this.tryRunNextQueueItem();
  }

  /** The caller's configuration, with answers that go through the queue. */
  private listenTo(item: SyncQueueItem, config: QueuedConfig): QueuedConfig {
    // Only prepares the call. It is made by end, after the item is marked as ended, so a caller
    // hears of the end at most once.
    const tell = (callback: QueuedConfig["success"], results: unknown[]) => () => run(callback, config.scope, results);
    const finish =
      (callback: QueuedConfig["success"]) =>
      (...results: unknown[]) =>
        this.whenWanted(item, () => {
          // Measured before end, so the duration leaves out the time that the caller's callback
          // takes.
          this.trackFinish(item);
          this.end(item, tell(callback, results));
        });
    // An export that the server took in part still calls the caller's success, with the refused
    // changes, but fires syncfailed. One refused change gives a list of length 1 and a
    // DataExportException for the listeners; an empty list or undefined gives syncfinish.
    const endExport = (...results: unknown[]) => {
      const [refused] = results as [unknown[] | undefined];
      const told = tell(config.success, results);
      if (refused?.length) this.end(item, told, "syncfailed", DataExportException.create());
      else this.end(item, told);
    };
    const fail = (exception: Exception) =>
      this.whenWanted(item, () => {
        const isLost = exception instanceof NoInternetConnectionException;
        // A paused item's caller isn't told of the failure, as the item will try again. A stopped
        // one mustn't be paused: it has left the queue, so nothing would start it again and it
        // would never end.
        if (isLost && item.shouldWaitOnline && !item.isStopped) this.pause(item, exception);
        else this.end(item, tell(config.failure as QueuedConfig["success"], [exception]), "syncfailed", exception);
      });
    return {
      ...config,
      success: item.runType === SyncRunType.Export ? endExport : finish(config.success),
      failure: fail,
      stopSync: finish(config.stopSync),
      cancelled: () => this.end(item, item.dismiss),
    };
  }

  /** An import whose page or key is gone ends without a word to its caller. */
  private whenWanted(item: SyncQueueItem, finished: () => void): void {
    if (item.hasEnded) return;
    // An item gets its operation in startImport. With one, finishCancellableOperation chooses
    // between the two outcomes; without one there is nothing to ask, and the answer counts as it
    // comes.
    const { operation, cancellationId } = item;
    const cancelled = () => this.end(item, item.dismiss);
    if (operation) this.finishCancellableOperation({ operation, cancellationId, finished, cancelled });
    else finished();
  }

  /** Ends an item, once. Its caller hears of it first: what that queues waits for the next turn. */
  private end(item: SyncQueueItem, tell?: (() => void) | null, event: End = "syncfinish", exception?: Exception): void {
    if (item.hasEnded) return;
    // Set before the caller is told, so that a further answer from within the callback finds the
    // item ended and is ignored.
    item.hasEnded = true;
    tell?.();
    // A stopped item was already taken out by cancel. Doing it again could unregister a
    // cancellation id that an item queued since then uses.
    if (!item.isStopped) this.takeOut(item);
    run(() => item.finish(), null, []);
    this.announce(event, item, ...(exception ? [exception] : []));
    item.destroy();
    // When a stopped item ends, another may already be active; this call then leaves it alone.
    this.tryRunNextQueueItem();
  }

  private pause(item: SyncQueueItem, exception: Exception): void {
    // Fired while the item still holds the turn, so that what a listener queues can't start before
    // the pause is complete.
    this.announce("syncfailed", item, exception);
    item.isPaused = true;
    if (this.activeQueueItem === item) this.activeQueueItem = null;
    // The item is still in the queue, so clearing the flag is enough for it to be found again; it
    // then starts from the beginning with the same syncConfig. It may have been dropped in the
    // meantime, hence the look at isDestroyed.
    const resume = () => {
      if (item.isDestroyed) return;
      item.isPaused = false;
      this.tryRunNextQueueItem();
    };
    application.on("online", resume, item, { single: true });
    // Others needn't wait for the connection: they have failures to tell.
    this.tryRunNextQueueItem();
  }

  /** What a listener throws is an uncaught error, and the queue goes on. */
  private announce(event: "syncstart" | End, item: SyncQueueItem, ...more: unknown[]): void {
    run(() => void this.fire(event, this, item, ...more), null, []);
  }

  /**
   * Removes an item without ending it: no flag is set, no callback called, no event fired. It
   * frees the turn, but starting the next item is left to whoever calls.
   */
  private takeOut(item: SyncQueueItem): void {
    cancellableOperationManager.unregister(item.cancellationId);
    this.queue.remove(item);
    if (this.activeQueueItem === item) this.activeQueueItem = null;
  }

  removeQueueItem(item: SyncQueueItem): void {
    this.takeOut(item);
    item.destroy();
  }

  /** Forgets an item that never had its turn. */
  private dropItem(item: SyncQueueItem): void {
    // Marked first, so that late answers are ignored. The caller hears cancelled last, when the
    // item is out of the queue, and no event is fired.
    item.hasEnded = true;
    this.removeQueueItem(item);
    item.dismiss?.();
  }

  /**
   * The active item merely leaves the queue: its work goes on, and its answer still has to reach
   * end. The others, paused ones included, are dropped and their callers told.
   */
  clearQueue(): void {
    const active = this.activeQueueItem;
    for (const item of this.queue.getRange()) {
      if (item === active) this.takeOut(item);
      else this.dropItem(item);
    }
  }

  /** Drops what waits, and asks what runs to stop; calls back when it has. What is queued from now on doesn't wait for it. */
  cancel({ callback, scope }: Pick<Answers, "callback" | "scope"> = {}): void {
    // Kept here because clearQueue sets the field to null.
    const active = this.activeQueueItem;
    this.clearQueue();
    if (!active) {
      run(callback, scope, []);
      return;
    }
    // Flag and listener come before the stop handler, which may end the item within the call: set
    // later, they would miss that end, and callback would not be called.
    active.isStopped = true;
    active.on("finish", () => run(callback, scope, []));
    active.stopHandler?.call(this, active);
  }

  /** For who takes all data off the device: what is under way would bring some back. */
  abandon(callback: () => void): void {
    // Cancelling comes first: if requests were aborted while items still waited, the failing run
    // could end and the next one start.
    this.cancel({ callback });
    requestManager.abortRequests();
  }

  /**
   * Lets paused items try again before the connection is reported back. One that still fails for
   * want of it is paused anew.
   */
  reRunSync(): void {
    for (const item of this.queue.getRange()) item.isPaused = false;
    this.tryRunNextQueueItem();
  }

  getQueueItem(name: string): SyncQueueItem | undefined {
    return this.queue.get(name);
  }

  /**
   * False after cancel even while the stopped item is still finishing, since that has left the
   * queue.
   */
  hasSyncOperations(): boolean {
    return this.queue.getCount() > 0;
  }

  /** Whether something runs or could: what waits for its time or for a connection doesn't count. */
  hasActiveSyncOperations(runType?: SyncRunType | null): boolean {
    // Tested by type rather than truth, so a run type of 0 would filter too; null and undefined
    // let every item through.
    const isMeant = (item: SyncQueueItem) => typeof runType !== "number" || item.runType === runType;
    const isReady = (item: SyncQueueItem) => item.delay === null && !item.isPaused;
    return this.queue.getRange().some((item) => isMeant(item) && (item === this.activeQueueItem || isReady(item)));
  }

  tryRunNextQueueItem(): void {
    if (!this.activeQueueItem) this.runNextQueueItem();
  }

  /** Starts the first item that is ready, or one of higher priority before its time. */
  runNextQueueItem(): void {
    // Whether something already runs isn't checked here but in tryRunNextQueueItem, the way to
    // call this.
    const waiting = this.queue.getRange().filter((item) => item !== this.activeQueueItem && !item.isPaused);
    const ready = waiting.find(({ delay }) => delay === null);
    if (!ready) return;
    // With a ready item of priority 1 and delayed ones of 10 and 5, both lose their delay: 10
    // starts now, 5 and 1 wait for their turns. A delayed item of priority 1 keeps its delay, as
    // only a higher one is hurried.
    const urgent = waiting.filter(({ delay, priority }) => delay !== null && priority > ready.priority);
    for (const item of urgent) item.delay = null;
    void this.start(urgent[0] ?? ready);
  }

  private async start(item: SyncQueueItem): Promise<void> {
    // Claimed before anything is announced: a listener of syncstart may queue more, and that has
    // to find the turn taken.
    this.activeQueueItem = item;
    this.announce("syncstart", item);
    this.trackStart(item);
    try {
      // Awaited inside the try, so that both an immediate throw and a later rejection are caught.
      // Errors other than silence go through the item's own failure, where a missing connection
      // may lead to a pause.
      await item.startHandler?.call(this, item);
    } catch (error) {
      if (isSilence(error)) this.end(item, item.dismiss);
      else item.syncConfig.failure?.(error as Exception);
    }
  }

  private async startExport(item: SyncQueueItem): Promise<void> {
    const { syncConfig } = item;
    const modelNames = await readExportModels();
    // Nothing to send is neither success nor failure: start turns this into the caller's
    // cancelled, with the event syncfinish.
    if (modelNames.length === 0) endSilently();
    if (featureUtils.useNativeExport()) {
      const { itemSynchronized, scope } = syncConfig as NativeListeners;
      await promised((answers) => NativeSynchronization.export({ itemSynchronized, scope, ...answers }));
      // The native answer itself isn't used. The refused changes are read from the error log, and
      // endExport decides by them which event is fired.
      syncConfig.success?.(await this.getExportExceptionConfigs());
      return;
    }
    await loadModels(modelNames);
    const structure = await promised<{ appMetadata: unknown }>((answers) => appStructureLoader.load(answers));
    syncConfig.appMetadata = structure.appMetadata;
    // A stop may have been asked for while models and structure were loading; without this check
    // the export would begin after all.
    if (item.isStopped) syncConfig.stopSync?.();
    else DataExportSyncModule.synchronize(syncConfig);
  }

  /** Imports belong to the page that asked for them, or to a key under which they are cancelled. */
  private startImport(item: SyncQueueItem, work: () => void): void {
    const { cancellationId, syncConfig } = item;
    // Turns true only if started is called before startCancellableOperation returns. Otherwise the
    // work doesn't begin, and the item ends as cancelled.
    let isStarted = false;
    item.operation = this.startCancellableOperation({
      cancellationId,
      started: () => {
        isStarted = true;
      },
      // A cancellation from outside ends the item here. If the work still answers later, hasEnded
      // makes that answer void.
      cancellationFn: (done) => {
        item.stopHandler?.call(this, item);
        done();
        this.end(item, item.dismiss);
      },
    });
    if (!isStarted) endSilently();
    syncConfig.cancellationId = cancellationId;
    if (item.isStopped) syncConfig.stopSync?.();
    else work();
  }

  getExportModels(callback: (modelNames: string[]) => void): void {
    answer<[string[]]>({ success: callback }, async () => [await readExportModels()]);
  }

  /** The changes that the server refused, as the error log has them; nothing when it can't be read. */
  async getExportExceptionConfigs(): Promise<object[] | undefined> {
    const paths = ["SysMobileLog.Action", "AdditionalData", "SysMobileLog.Id", "SysMobileLog.RecordId"] as const;
    const request = { modelName: "SysMobileSyncErrorLog", columns: paths, proxy: Proxies.SQLite, isCancelable: false };
    try {
      return (await dataUtils.load(request)).map((row) => {
        // The values follow the order of paths, so a change to that list has to be made in these
        // names too.
        const [action, data, logRecordId, recordId] = paths.map((path) => row.get(path));
        return { action, additionalData: decode((data as string) ?? "", true), logRecordId, recordId };
      });
    } catch {
      // For endExport this is the same as an empty list, so a native export whose log can't be
      // read ends with syncfinish.
      return undefined;
    }
  }

  /** The native import of several models, side by side. */
  async importEntities(syncConfig: QueuedConfig): Promise<void> {
    // From the queue these are the item's wrapped answers, and running one ends the item. A direct
    // call answers its caller without touching the queue.
    const { modelNames = [], modelImported, success, failure, cancelled, scope } = syncConfig;
    const importOne = async (modelName: string) => {
      const data = await NativeSynchronization.importEntity(entityConfig(modelName, syncConfig));
      try {
        // An error thrown by this callback is logged and doesn't make the import fail.
        (modelImported as ((...args: unknown[]) => void) | undefined)?.call(scope, modelName, data);
      } catch (error) {
        logger.error(error);
      }
    };
    try {
      // The first failure decides: it is answered at once, while the other imports go on and may
      // still report to modelImported. Without models this succeeds right away.
      await Promise.all(modelNames.map(importOne));
    } catch (error) {
      if (isSilence(error)) run(cancelled, scope, []);
      else run(failure, scope, [error]);
      return;
    }
    run(success, scope, []);
  }

  /**
   * The count includes the item itself, so a lone run reports 1. The timer goes by instanceId,
   * under which trackFinish reads it.
   */
  private trackStart(item: SyncQueueItem): void {
    if (item.syncConfig.trackAnalytics !== true) return;
    performanceCounter.start(item.instanceId);
    const AdditionalInfo = `Queue count: ${this.queue.getCount()}`;
    this.track(item, AnalyticsManagerEventNames.SyncStart, { AdditionalInfo });
  }

  private trackFinish(item: SyncQueueItem): void {
    if (item.syncConfig.trackAnalytics !== true) return;
    const SyncDuration = performanceCounter.getDuration(item.instanceId);
    this.track(item, AnalyticsManagerEventNames.SyncFinish, { SyncDuration });
  }

  private track({ runType, isNative, syncConfig }: SyncQueueItem, eventName: string, more: object): void {
    const properties = { Type: nameOf(SyncRunType, runType), IsNative: isNative, ModelName: syncConfig.modelNames };
    Analytics.trackEvent({ eventName, properties: { ...properties, ...more } });
  }
}

function newQueue(): SortedCollection<SyncQueueItem> {
  // runNextQueueItem relies on this order: the first ready item it finds is the one of highest
  // priority.
  const sorters = { property: "priority", direction: "DESC" as const };
  return SortedCollection.create({ sorters }) as SortedCollection<SyncQueueItem>;
}

function loadModels(modelNames: readonly string[] = []): Promise<void> {
  return promised((answers) => structureLoader.loadModelsWithDependencies({ modelNames, ...answers }));
}

/** The models of which changes wait for the server. */
async function readExportModels(): Promise<string[]> {
  // Distinct, since a model may have many changes waiting: three log rows for two models give two
  // names.
  const query = { modelName: "SysMobileLog", columns: ["ModelName"], isDistinct: true, autoSetProxy: false };
  const queryConfig = QueryConfig.create(query);
  const rows = await readRecords({ queryConfig, proxy: Proxies.SQLite, pageSize: AllRecords, isCancelable: false });
  return rows.map((row) => row.get("ModelName") as string);
}

/** What of an import's configuration concerns one model, in the native side's words. */
function entityConfig(modelName: string, config: QueuedConfig): { modelName: string } & Record<string, unknown> {
  const { expandLookups, modelColumns, specifiedFilters } = config;
  // Takes this model's entry from a table keyed by model name; what isn't a plain object has none.
  // With expandLookups as { Contact: true }, Contact gets true and Account false, whereas a bare
  // true holds for each model.
  const own = (table: unknown) => (isPlainObject(table) ? ownValue(table, modelName) : undefined);
  return {
    modelName,
    ignoreModelLastSyncDate: config.ignoreModelLastSyncDate,
    collectImportData: config.shouldCollectRecords,
    ignoreModelFilters: config.ignoreModelFilters,
    ignoreBinaryData: config.ignoreBinaryData,
    lastSyncDateKey: config.lastSyncDateKey,
    pageSize: config.pageSize,
    pagesCount: config.pagesPerLoad,
    expandAllLookups: Boolean(isPlainObject(expandLookups) ? own(expandLookups) : expandLookups),
    columns: own(modelColumns),
    filters: own(specifiedFilters),
  };
}

/**
 * Queue and active item are fields of the instance, so taking turns works only among those who
 * share this one.
 */
export const syncManager = singleton(SyncManager, "Quovane.Sync.SyncManager", { also: ["Quovane.SyncManager"] });
