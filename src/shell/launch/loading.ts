import { initLocalizableStrings } from "#core/dates/formats";
import { busyMaskService } from "#core/services/busyMask";
import { askUser } from "#core/services/messageBox";
import { noteAdditions, noteUsable, takePlainStart } from "#core/startup/plainStart";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { systemSettings } from "#core/values/systemSettings";
import { constants } from "#core/vocabulary/constants";
import { NativeTask } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { modelCacheService } from "#data/services/modelCache";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { locationService, taskScheduler } from "#device/facades/scheduledServices";
import { AppDirectoryStructure } from "#structure/appDirectoryStructure";
import { applicationConfig } from "#structure/applicationConfig";
import { areCustomSchemasLeftOut, leaveOutCustomSchemas, loadCustomSchemas } from "#structure/loading/customSchemas";
import { structureLoader } from "#structure/loading/structureLoader";
import { DirectoryManager } from "#structure/revision/directoryManager";
import { revisionManager } from "#structure/revision/revisionManager";
import { synchronizeByPlatform } from "#sync/entry/synchronize";
import { answer } from "#toolkit/answer";
import { environment } from "#toolkit/environment";
import { BaseLauncher } from "./baseLauncher";
import type { Core } from "./core";
import { tellFailedStart } from "./failedStart";
import { type Next, runSteps } from "./steps";

const minute = 60_000;

/** How often the phone is to synchronize by itself, and to note where it is, in milliseconds; 0 for never. */
function getPeriods(): { syncing: number; tracking: number } {
  const read = (code: string) =>
    applicationUtils.isOnlineMode() ? 0 : Math.max(0, systemSettings.getIntegerValue(code) || 0) * minute;
  const isInService = systemSettings.getBooleanValue("RunMobileSyncInService");
  return { syncing: isInService ? read("MobileDataSyncFrequency") : 0, tracking: read("MobileTrackLocationFrequency") };
}

/**
 * Loads the application: what the server has configured, and what the main page needs. A broken revision is given up on the
 * way, which the page hears from the revision manager.
 */
export const loading = {
  loadApplication(this: Core, callback: Next): void {
    busyMaskService().show();
    runSteps(this, ["loadApplicationDependencies", "removeOldRevisions", "checkAppRequiredData", "loadData"], () => {
      busyMaskService().hide();
      noteUsable();
      callback();
      if (areCustomSchemasLeftOut()) this.redirectToSettingsPage();
    });
  },

  loadApplicationDependencies(this: Core, next: Next): void {
    runSteps(
      this,
      [
        "initDirectoryStructure",
        "loadApplicationStructure",
        "loadModels",
        "loadSysSettings",
        "endOldTasks",
        "loadCustomSchemas",
        "initSystemSettings",
      ],
      next,
    );
  },

  initDirectoryStructure(next: Next): void {
    AppDirectoryStructure.getSchemasPaths({
      revision: currentUserInfo.getCurrentRevision() as number,
      success: (paths) => {
        structureLoader.initialize(paths);
        next();
      },
      failure: () => {
        busyMaskService().hide();
        revisionManager.revertToPrevious();
      },
    });
  },

  loadApplicationStructure(next: Next): void {
    structureLoader.loadApplicationStructure({ success: next });
  },

  loadModels(next: Next): void {
    structureLoader.loadModels({ modelNames: applicationUtils.getRequiredModels(), success: next });
  },

  /** Without its settings an online application would take itself for one that works offline. */
  loadSysSettings(next: Next): void {
    applicationUtils.loadSysSettings({ success: next, failure: tellFailedStart });
  },

  /** The phone would go on for ever with what isn't wanted any more. The scripts that come next may begin the same. */
  endOldTasks(next: Next): void {
    const { syncing, tracking } = getPeriods();
    if (syncing === 0) taskScheduler.remove({ name: NativeTask.SyncService });
    if (tracking === 0) locationService.stop();
    next();
  },

  loadCustomSchemas(next: Next): void {
    if (takePlainStart()) leaveOutCustomSchemas();
    else if (applicationConfig.getCustomSchemas().length > 0) noteAdditions();
    answer({ success: next, failure: tellFailedStart }, async () => {
      await loadCustomSchemas();
      return [];
    });
  },

  /** Has the phone do what is wanted while nobody uses the application. Nobody waits for that. */
  initSystemSettings(next: Next): void {
    const { syncing, tracking } = getPeriods();
    if (syncing > 0) {
      const params = constants.SyncTaskParameters;
      params.notificationCaption = text("Sys.SyncService.DefaultCaption");
      taskScheduler.add({ name: NativeTask.SyncService, interval: syncing, params });
    }
    const notificationCaption = text("Sys.LocationService.DefaultCaption");
    if (tracking > 0) locationService.run({ interval: tracking, notificationCaption });
    next();
  },

  /** A new revision that could be loaded is the one in use from now on, and those before it go. */
  removeOldRevisions(next: Next): void {
    const newRevision = currentUserInfo.newApplicationRevision;
    if (newRevision === null) return next();
    currentUserInfo.applicationRevision = newRevision;
    currentUserInfo.newApplicationRevision = null;
    const remove = () =>
      DirectoryManager.create({ newRevision }).removeOldRevisions({ success: next, failure: () => next() });
    mobileSettingsManager.save({ data: currentUserInfo.getData(), success: remove, failure: remove });
  },

  /** The first synchronization may have been interrupted: without it there is nothing to work with. */
  checkAppRequiredData(this: Core, next: Next): void {
    const isOnline = applicationUtils.isOnlineMode() && !modelCacheService().isEnabled();
    if (this.isDevMode() || applicationUtils.isAppSynchronized() || isOnline) return next();
    BaseLauncher.hideSplashscreen();
    busyMaskService().hide({ force: true });
    noteUsable();
    const goOn = () => {
      busyMaskService().show();
      next();
    };
    askUser({ message: text("Sys.AutoSynchronizationDialog.Message") }, (isAgreed) => {
      if (!isAgreed) return goOn();
      let isLeaving = false;
      synchronizeByPlatform({
        useCachedSettings: false,
        syncOptions: { restrictBackgroundMobileData: false },
        checkIfSyncStarted: false,
        // After a success the application starts anew: a notification that is taken now would meet a page that goes.
        finish: () => environment.setTimeout(() => isLeaving || goOn(), 0),
        redirect: () => {
          isLeaving = true;
          this.redirectToMainPage();
        },
      });
    });
  },

  loadData(this: Core, next: Next): void {
    applicationUtils.loadSysLookups({
      success: () => {
        initLocalizableStrings();
        this.subscribeToApplicationEvents();
        this.setUseNewSession();
        this.updateApplicationMode();
        this.loadMainPage();
        this.logApplicationActivation();
        // What the user did before the phone has closed the application may still wait.
        this.doExportData();
        next();
      },
    });
  },
};
