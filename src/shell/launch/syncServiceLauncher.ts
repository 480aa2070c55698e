import {
  createExceptionByError,
  Exception,
  ItemNotFoundException,
  NoInternetConnectionException,
  SyncException,
  SyncExceptionTypes,
} from "#core/failures/exceptions";
import { ExceptionSerializer } from "#core/serializing/serializers";
import { application } from "#core/startup/application";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ConnectionTypes } from "#core/vocabulary/enums";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { Connection } from "#device/facades/connection";
import { type SyncProgress, type SyncRecord, syncService } from "#device/facades/syncService";
import { AppDirectoryStructure } from "#structure/appDirectoryStructure";
import { revisionManager } from "#structure/revision/revisionManager";
import { AppSyncHelper } from "#sync/entry/appSyncHelper";
import { RunTypes } from "#sync/runs/syncRun";
import { promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { deepMerge } from "#toolkit/objects";
import { Delay } from "#toolkit/timers";
import { BaseLauncher, type Next } from "./baseLauncher";
import { core } from "./core";

/** Milliseconds between two looks at a lost connection. */
const lookInterval = 1000;

/**
 * Starts the page that synchronizes in the background. Nobody sees it: what came of its one run stands in the record that it
 * shares with the main page.
 */
@published("Quovane.app.SyncServiceLauncher", { also: ["Quovane.SyncServiceLauncher"] })
export class SyncServiceLauncher extends BaseLauncher {
  /** Waits for a connection since the run has last got on. */
  static waitConnectionAttempts = 0;
  /** Milliseconds. */
  static waitConnectionTimeout = 5 * 60 * 1000;
  static waitConnectionMaxAttempts = 12;
  /** Ends a run that hasn't got on since a script has failed. */
  private static standstill: Delay | null = null;
  /** What fails while the page ends has its reason in that. */
  private static isEnding = false;
  private static isStopping = false;

  static override launchApplication(): void {
    this.runSteps([
      ...(["subscribeApplicationEvents", "initializePlugins", "loadDefaultResources", "openDatabase"] as const),
      ...(["initializeAppDirectoryStructure", "loadSettings", "loadSysSettings", "loadUserCultureResources"] as const),
      ...(["initializeFeatures", "initializeWebAppSettings", "hideSplashscreen", "synchronize"] as const),
    ]);
  }

  static initializeAppDirectoryStructure(next: Next): void {
    AppDirectoryStructure.createAppDirectoryStructure(this.orTell(() => this.makeDatabaseFileNonSyncable(next)));
  }

  static loadSettings(next: Next): void {
    mobileSettingsManager.load({
      ...this.orTell(next),
      success: (row) => {
        if (!row) return this.handleException(ItemNotFoundException.create());
        core.readSettings(row);
        next();
      },
    });
  }

  /** Begins the run, or begins it once more after a lost connection. */
  static synchronize(): void {
    const start = ({ syncSteps, config }: SyncRecord) => {
      if (!this.isSyncAllowed(config)) this.stopService();
      else this.doSynchronize(deepMerge(syncSteps ? { syncSteps } : {}, config ?? {}));
    };
    syncService.getSyncData({ success: start, failure: (exception) => this.handleException(exception) });
  }

  /** Whether it may use the connection that there is. */
  static isSyncAllowed(config?: Record<string, unknown> | null): boolean {
    const isRestricted = currentUserInfo.restrictBackgroundMobileData && config?.restrictBackgroundMobileData !== false;
    return !isRestricted || Connection.getType() === ConnectionTypes.WiFi;
  }

  static doSynchronize(syncOptions: Record<string, unknown>): void {
    AppSyncHelper.create().synchronize({
      syncOptions,
      runType: RunTypes.Service,
      progress: (progressInfo) => {
        this.standstill?.cancel();
        this.waitConnectionAttempts = 0;
        if (progressInfo) void this.tell(progressInfo);
      },
      success: async (hasExportExceptions) => {
        if (hasExportExceptions) {
          this.handleException(SyncException.create({ type: SyncExceptionTypes.ExportConflict }));
          return;
        }
        await this.tell({ message: "", isComplete: true });
        this.stopService();
      },
      failure: (exception) => this.handleException(exception),
      stopSync: () => this.stopService(),
      cancelled: () => revisionManager.isReverting || this.stopService(),
    });
  }

  /** A progress that can't be told holds nothing up. */
  private static async tell(progressInfo: SyncProgress): Promise<void> {
    await promised<void>((answers) => syncService.setProgressInfo({ progressInfo, ...answers })).catch(() => {});
  }

  static override handleException(exception: unknown): void {
    if (exception instanceof NoInternetConnectionException) this.handleNoInternetConnectionException(exception);
    else this.doHandleException(exception);
  }

  /** The run goes on after what a script of the configuration throws by itself, unless it waits for that very script. */
  static handleScriptException(exception: Exception): void {
    core.logWindowError(exception);
    if (this.isEnding || this.standstill?.isPending) return;
    this.standstill = new Delay(() => this.doHandleException(exception));
    this.standstill.start(this.waitConnectionTimeout);
  }

  /** Waits for a connection and begins again; the run goes on where the last one was. */
  static handleNoInternetConnectionException(exception: Exception): void {
    if (this.isEnding) return;
    if (++this.waitConnectionAttempts > this.waitConnectionMaxAttempts) {
      this.doHandleException(exception);
      return;
    }
    void this.tell({ message: text("Sys.Synchronization.Reconnect.Label") });
    let left = this.waitConnectionTimeout;
    const look = async () => {
      if (this.isEnding) return;
      let isStarted: boolean;
      try {
        isStarted = await promised<boolean>((answers) => syncService.isSyncStarted(answers));
      } catch {
        this.doHandleException(exception);
        return;
      }
      if (!isStarted) {
        this.stopService();
        return;
      }
      left -= lookInterval;
      const isConnected = await new Promise<boolean>((told) => Connection.isConnected(told));
      if (isConnected || left <= 0) this.synchronize();
      else next.start(lookInterval);
    };
    const next = new Delay(() => void look());
    next.start(lookInterval);
  }

  /** Leaves the failure for the main page to tell. */
  static doHandleException(exception: unknown): void {
    if (this.isEnding) return;
    this.isEnding = true;
    const told = exception instanceof Exception ? exception : createExceptionByError(exception as Error);
    const data = ExceptionSerializer.serialize(told);
    const stop = () => this.stopService();
    syncService.setExceptionData({ data, success: stop, failure: stop });
  }

  static override onRevisionReverted(): void {
    this.doHandleException(this.explainReversion());
  }

  /** Ends the page, once the database has done what it was given. */
  static stopService(): void {
    if (this.isStopping) return;
    this.isEnding = true;
    this.isStopping = true;
    this.standstill?.cancel();
    application.close(() => syncService.stop());
  }
}
