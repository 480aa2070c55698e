/*
 * Offers synchronization by the native side to the rest of the application and sorts its messages
 * to the right listeners. Runs with listeners go through `follow`, which starts the work, tells
 * progress, models and steps as they come, and lets a single end through. Requests with one answer
 * go through `ask` and return a promise. On both ways failures pass `processFailure`, which may
 * ask for a new sign-in before it throws the exception on. The work itself is done by `Manager`,
 * which depends on the platform.
 */
import type { Exception } from "#core/failures/exception";
import { AuthenticationException, PluginException } from "#core/failures/exceptions";
import { serializer } from "#core/serializing/serializer";
import { application } from "#core/startup/application";
import { queryFilterFactory } from "#data/dataService/filters";
import { queryFilterConverter } from "#data/dataService/queryFilterConverter";
import { Filter } from "#data/filters/filter";
import { BasePlatformClass } from "#device/facades/basePlatformClass";
import { type Answers, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import type { HybridSynchronization, NativeWork } from "./hybridSynchronization";
import { type NativeMessage, type NativeProgress, type SyncProgressInfo, syncProgressInfo } from "./messages";

type Told<Args extends unknown[]> = ((...args: Args) => void) | null;

/** Who hears of work on the native side; only one of `success`, `failure` and `stop` ends it. */
export interface NativeListeners extends Pick<Answers<[unknown?]>, "success" | "failure" | "scope"> {
  itemSynchronized?: Told<[SyncProgressInfo]>;
  modelImported?: Told<[modelName: string, recordIds?: string[]]>;
  prepareSynchronizationStep?: Told<[{ syncStep: number }]>;
  synchronizationStepCompleted?: Told<[{ syncStep: number }]>;
  stop?: Told<[]>;
}

/**
 * Options of an import by the native side. They keep their names on the way there, except
 * `pagesPerLoad`, which is sent as `pagesCount`.
 */
export interface NativeImport extends NativeListeners {
  modelNames?: readonly string[];
  useSkipToken?: boolean;
  pageSize?: number;
  pagesPerLoad?: number;
  includeRequiredDataFilter?: boolean;
  includeExpandLookups?: boolean;
}

/**
 * Only these options of a config reach the native side in `importEntity`; anything else, such as a
 * callback, is left behind. A new option has to be added here to have an effect.
 */
const entityOptions = [
  ...["modelName", "columns", "pageSize", "pagesCount", "collectImportData", "expandAllLookups"],
  ...["ignoreSimpleLookups", "ignoreModelFilters", "ignoreBinaryData", "ignoreModelLastSyncDate", "lastSyncDateKey"],
] as const;

/** Synchronization by the phone's native side, where the server's version has it. */
@published("Quovane.nativeApi.Synchronization", { also: ["Quovane.NativeSynchronization"] })
export class NativeSynchronization extends BasePlatformClass {
  /**
   * `declare` creates no property, so a value that is inherited or set from outside isn't hidden
   * by an undefined one.
   */
  declare static Manager: typeof HybridSynchronization | undefined;

  /**
   * Throws where there is no manager. It is therefore read inside the functions given to `follow`
   * and `ask`, whose `try` turns the exception into an ordinary failure for the caller.
   */
  private static get manager(): typeof HybridSynchronization {
    if (this.Manager) return this.Manager;
    throw PluginException.create({ className: "Synchronization", message: "not available on this platform" });
  }

  static import(config: NativeImport): void {
    const { modelNames, useSkipToken, pageSize, includeRequiredDataFilter, includeExpandLookups } = config;
    // `work` is spread last, so that its `callback` and `failure` can't be replaced by an option.
    this.follow(config, (work) =>
      this.manager.import({
        ...{ modelNames, useSkipToken, pageSize, pagesCount: config.pagesPerLoad },
        ...{ includeRequiredDataFilter, includeExpandLookups },
        ...work,
      }),
    );
  }

  static export(config: NativeListeners): void {
    this.follow(config, (work) => this.manager.export(work));
  }

  /** The full run, with all its steps. */
  static syncApp(config: NativeListeners): void {
    this.follow(config, (work) => this.manager.syncApp({ key: "app", ...work }));
  }

  private static follow(listeners: NativeListeners, start: (work: NativeWork) => void): void {
    const { scope } = listeners;
    let hasEnded = false;
    // Lets the first end through and ignores later ones, be they success, failure or stop.
    // Progress, models and steps don't pass here, so they are still told if they arrive after the
    // end.
    const end = (callback: Answers<[unknown?]>["success"], ...args: unknown[]) => {
      if (!hasEnded) run(callback, scope, args);
      hasEnded = true;
    };
    const failure = (error: unknown) => {
      try {
        this.processFailure(error as Exception);
      } catch (exception) {
        end(listeners.failure, exception);
      }
    };
    // `Object` makes an empty object of null or undefined, so an empty message falls through to
    // success instead of failing on the destructuring. The checks run in order and only the first
    // match counts: a message with both `progress` and `entityData` is told as progress. A step
    // without `isStart` counts as completed.
    const callback = (given: unknown) => {
      const { progress, entityData, syncStepData, isStopped } = Object(given) as NativeMessage;
      if (progress) run(listeners.itemSynchronized, scope, [this.getSyncInfo(progress)]);
      else if (entityData) run(listeners.modelImported, scope, [entityData.entityName, entityData.syncRecordIds]);
      else if (syncStepData) {
        const { isStart, step } = syncStepData;
        const { prepareSynchronizationStep, synchronizationStepCompleted } = listeners;
        run(isStart ? prepareSynchronizationStep : synchronizationStepCompleted, scope, [{ syncStep: step }]);
      } else if (isStopped) end(listeners.stop);
      else end(listeners.success, given);
    };
    try {
      start({ callback, failure });
    } catch (error) {
      // A start that throws, for instance because there is no manager, is told to the listener
      // like a failure from the native side, and so it uses up the one end too.
      failure(error);
    }
  }

  /** Imports the records of one model, and answers them where they are to be collected. */
  static importEntity(config: { modelName: string } & Record<string, unknown>): Promise<unknown> {
    // Options that the config lacks are present here with the value undefined.
    const given = Object.fromEntries(entityOptions.map((name) => [name, config[name]]));
    const filters = serializer.getSerializableProperty(nativeFilter(config.filters, config.modelName), true);
    return this.ask((manager) => manager.importEntity({ ...given, includeExpandLookups: true, filters }));
  }

  static importProfile({ key }: { key: string }): Promise<unknown> {
    return this.ask((manager) => manager.importProfile(key));
  }

  /** Answers whether any feature switch has changed. */
  static importFeatures(): Promise<unknown> {
    return this.ask((manager) => manager.importFeatures());
  }

  /** Answers whether the structure has changed. */
  static syncMetadata(shouldUpdateApplicationStructure: boolean): Promise<unknown> {
    return this.ask((manager) => manager.syncMetadata(shouldUpdateApplicationStructure));
  }

  private static async ask(work: (manager: typeof HybridSynchronization) => Promise<unknown>): Promise<unknown> {
    try {
      // Awaited within the `try`, so that a missing manager, an immediate throw and a later
      // rejection all end in the same catch.
      return await work(this.manager);
    } catch (error) {
      return this.processFailure(error as Exception);
    }
  }

  static stop(key: string): void {
    // Reads `Manager` directly and not the getter: stopping where there is no native side does
    // nothing, while the getter would throw.
    this.Manager?.stop(key);
  }

  static getSyncInfo(progress: NativeProgress): SyncProgressInfo {
    return syncProgressInfo(progress);
  }

  /** Who isn't signed in any more is asked to sign in, and the caller hears of the failure all the same. */
  static processFailure(exception: Exception): never {
    if (exception instanceof AuthenticationException) application.handleAuthenticationFailure({ showMessage: true });
    throw exception;
  }
}

/** Filters in the data service's words, which the native side understands. */
function nativeFilter(filters: unknown, modelName: string): unknown {
  // A filter object is converted with the help of its model's name, a plain object is built into a
  // query filter, and anything else, undefined included, goes on as it is.
  if (filters instanceof Filter) return queryFilterConverter.convert(filters, modelName);
  return isPlainObject(filters) ? queryFilterFactory.create(filters) : filters;
}
