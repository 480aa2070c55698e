import { getMainController } from "#core/application/pageOpening";
import type { Exception } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { busyMaskService } from "#core/services/busyMask";
import { text } from "#core/texts/texts";
import { compareGuids } from "#core/values/guid";
import { systemSettings } from "#core/values/systemSettings";
import { constants } from "#core/vocabulary/constants";
import { ApplicationMode, SyncSteps } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { syncService } from "#device/facades/syncService";
import { router } from "#device/router/router";
import { areCustomSchemasLeftOut } from "#structure/loading/customSchemas";
import { webAppSettings } from "#structure/webAppSettings";
import { type Answers, answer, isSilence, promised, run } from "#toolkit/answer";
import { replaceable } from "#toolkit/classes/replaceable";
import { environment } from "#toolkit/environment";
import { AppSyncModule } from "../fullRun/appSyncModule";
import type { RunPart } from "../fullRun/fullRun";
import { getActualException } from "../runs/actualException";
import { RunTypes } from "../runs/syncRun";
import { AppSyncHelper } from "./appSyncHelper";
import { showSyncServiceProgress, synchronizeInService } from "./inService";
import { onMainSynchronizationFailed, onSynchronizationSucceeded, processUnresolvedException } from "./outcomes";
import { callFinish, keepLatest, type SyncRequest } from "./request";

interface Proceeding {
  notStartedCallback?: (() => void) | null;
  /** A synchronization goes on that nobody may stop. */
  startedCallback?: (() => void) | null;
  failure?: ((exception: unknown) => void) | null;
  scope?: unknown;
}

const inServiceSetting = "RunMobileSyncInService";

/** The ways in which pages get the application synchronized. */
export const {
  synchronizeByPlatform,
  synchronizeData,
  synchronize,
  proceedIfSyncNotStarted,
  getIsSyncStarted,
  isSyncInServiceAvailable,
} = replaceable("Quovane.util.Sync", {
  /** Synchronizes in the background where the device and the server want it so, else in this page. */
  synchronizeByPlatform(config?: SyncRequest | null): void {
    const request = config ?? {};
    if (areCustomSchemasLeftOut()) request.syncOptions = { ...request.syncOptions, withoutCustomSchemas: true };
    if (request.checkIfSyncStarted === false) void synchronizeWhereWanted(request);
    else {
      proceedIfSyncNotStarted({
        notStartedCallback: () => void synchronizeWhereWanted(request),
        startedCallback: () => {
          logger.warn("New synchronization has not been started because it is already ran.");
          // Whoever has just signed in has nothing else to do than to wait for that one.
          if (!getMainController() && !AppSyncModule.getIsRunning()) showSyncServiceProgress(true, request);
        },
      });
    }
  },

  /** Only records, not the structure. */
  synchronizeData(config?: SyncRequest | null): void {
    const { ExportData, ImportData, MergeData } = SyncSteps;
    synchronizeByPlatform({ ...config, syncSteps: [ExportData, ImportData, MergeData] });
  },

  /** Synchronizes in this page, which the user can't use or leave meanwhile. */
  synchronize(config?: SyncRequest | null): void {
    const request = config ?? {};
    const { checkForPredefinedDatabase, exportOnly, syncSteps, syncOptions } = request;
    const helper = AppSyncHelper.create();
    keepLatest(request);
    router.lockBack(true);
    busyMaskService().showImmediately({ message: text("Sys.Synchronization.Label") });
    const stopped = () => {
      router.lockBack(false);
      busyMaskService().hide();
      callFinish(request);
    };
    helper.synchronize({
      syncOptions: { checkForPredefinedDatabase, exportOnly, syncSteps, ...limitOfAddress(), ...syncOptions },
      progress: (progressInfo) => {
        if (progressInfo?.message) busyMaskService().setMessage(progressInfo.message);
      },
      success: (hasExportExceptions) => {
        router.lockBack(false);
        if (hasExportExceptions === true) busyMaskService().hide();
        onSynchronizationSucceeded(hasExportExceptions, request);
      },
      failure: (exception) => {
        busyMaskService().hide({ force: true });
        router.lockBack(false);
        const isRestartNeeded = helper.isStructureSynchronized() && applicationUtils.isAppSynchronized();
        onMainSynchronizationFailed(exception, isRestartNeeded, request);
      },
      stopSync: stopped,
      cancelled: stopped,
    });
  },

  /** Goes on when no synchronization is in the way; one that may be stopped is. */
  proceedIfSyncNotStarted(
    given?: Proceeding | (() => void) | null,
    startedCallback?: (() => void) | null,
    scope?: unknown,
  ): void {
    const config = typeof given === "object" && given ? given : { notStartedCallback: given, startedCallback, scope };
    const proceed = () => run(config.notStartedCallback, config.scope, []);
    const stopOrLeave = () =>
      syncService.getSyncData({
        success: ({ isCancelable, isStarted }) => {
          // What is left of an earlier run in the background says nothing of one in this page.
          if (isCancelable && isStarted !== false) syncService.stopSync({ success: proceed, failure: proceed });
          else run(config.startedCallback, config.scope, []);
        },
        failure: proceed,
      });
    getIsSyncStarted({
      success: (isStarted) => (isStarted ? stopOrLeave() : proceed()),
      failure: (exception) => {
        logger.error(exception);
        run(config.failure, config.scope, [exception]);
      },
    });
  },

  /** Whether a full synchronization goes on, in the background or in this page. */
  getIsSyncStarted(config: Answers<[boolean]>): void {
    answer(config, async () => {
      const isStarted = await promised<boolean>((answers) => syncService.isSyncStarted(answers));
      return [isStarted || AppSyncModule.getIsRunning()];
    });
  },

  /** Only Android can synchronize in the background, and does it when the server says so. */
  isSyncInServiceAvailable(config: Pick<SyncRequest, "useCachedSettings"> & Answers<[boolean]>): void {
    answer(config, async () => {
      if (!platform.isAndroid) return [false];
      if (config.useCachedSettings !== false) {
        return [!applicationUtils.isOnlineMode() && systemSettings.getBooleanValue(inServiceSetting)];
      }
      const read = (code: string, valueColumnName: string) =>
        promised<unknown>((answers) => applicationUtils.getSysSettingsValue({ code, valueColumnName, ...answers }));
      const mode = await read(constants.ApplicationModeSettingCode, "GuidValue");
      if (compareGuids(mode, ApplicationMode.Online)) return [false];
      return [(await read(inServiceSetting, "BooleanValue")) === true];
    });
  },
});

replaceable("Quovane.util.Sync", {
  addSyncModule(moduleName: string, module: RunPart): void {
    AppSyncModule.addSyncModule(moduleName, module);
  },

  removeSyncModule(moduleName: string): void {
    AppSyncModule.removeSyncModule(moduleName);
  },
});

async function synchronizeWhereWanted(request: SyncRequest): Promise<void> {
  const { useCachedSettings, runType, start, scope, ignoreNotifications } = request;
  let isInService: boolean;
  busyMaskService().showImmediately();
  try {
    // The settings known so far will do.
    await promised<void>((answers) => webAppSettings.load(answers)).catch(() => {});
    isInService = await promised((answers) => isSyncInServiceAvailable({ useCachedSettings, ...answers }));
  } catch (error) {
    busyMaskService().hide();
    if (ignoreNotifications || isSilence(error)) callFinish(request);
    else processUnresolvedException(getActualException(error as Exception), false, request);
    return;
  }
  busyMaskService().hide();
  if (isInService === true) synchronizeInService(request);
  else if (runType !== RunTypes.Service) synchronize(request);
  run(start, scope, []);
}

/** Testers give the page's address a limit of the rows that are imported of a model; one that is no number lifts it. */
function limitOfAddress(): { modelDataImportLimit?: number | null } {
  const query = new URLSearchParams(new URL(environment.address).search.toLowerCase());
  const limit = query.get("modeldataimportlimit");
  return limit === null ? {} : { modelDataImportLimit: Number(limit) || null };
}
