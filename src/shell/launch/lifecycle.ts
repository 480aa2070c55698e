import { reloadPageWithDelay } from "#core/addresses/leaving";
import { canRestart, guardRestart, isNewRevisionAvailable } from "#core/application/newRevision";
import { logger } from "#core/log/logger";
import { system } from "#core/platform/system";
import { backgroundSyncService } from "#core/services/backgroundSync";
import { messageBoxService } from "#core/services/messageBox";
import { application } from "#core/startup/application";
import { text } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { systemSettings } from "#core/values/systemSettings";
import { AnalyticsManagerEventNames, AuthenticationType, ConnectionTypes } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { modelCacheService } from "#data/services/modelCache";
import { SysLogManager } from "#database/usage/sysLogManager";
import { Analytics } from "#device/facades/analytics";
import { AppStore } from "#device/facades/appStore";
import { Connection } from "#device/facades/connection";
import { syncService } from "#device/facades/syncService";
import { requestManager } from "#remote/requests/requestManager";
import { loginManager } from "#remote/signIn/loginManager";
import { AppUpdateManager } from "#structure/revision/updateManager";
import { syncManager } from "#sync/queue/syncManager";
import { environment } from "#toolkit/environment";
import { appSyncModuleService } from "../services/appSyncModule";
import type { Core } from "./core";

const day = 86_400_000;
/** Nobody who has just opened the application wants to leave it for the store. */
const storeCheckDelay = 10_000;

guardRestart(() => appSyncModuleService().getIsRunning() || syncManager.activeQueueItem !== null);
// Among them may be what was typed on a page that was left since.
guardRestart(() => requestManager.hasActiveRequests());

/** What is done when the user leaves the application for a while and comes back. */
export const lifecycle = {
  subscribeToApplicationEvents(this: Core): void {
    application.on("pause", "onPause", this);
    application.on("resume", "onResume", this);
  },

  onPause(this: Core): void {
    if (applicationUtils.isCollectingUsageStatisticsEnabled()) this.clearUsageStatisticsLog();
    this.checkNewRevision();
    syncService.runInUIThread();
  },

  onResume(this: Core): void {
    syncService.runInBackground();
    this.setUseNewSession();
    Connection.updateConnectionInfo(() =>
      Connection.isConnected((isConnected) => {
        if (isConnected) this.updateStructureIfNeeded(() => this.doExportData());
      }),
    );
    this.logApplicationActivation({ type: "resume" });
  },

  logApplicationActivation(properties?: Record<string, unknown>): void {
    Analytics.trackEvent({ eventName: AnalyticsManagerEventNames.AppOpen, ...(properties && { properties }) });
  },

  /** Empties the usage statistics every so many days. */
  clearUsageStatisticsLog(this: Core): void {
    const now = environment.now();
    const keepDate = () => this.updateCurrentUserInfo("lastSysLogDate", new Date(now));
    const last = currentUserInfo.lastSysLogDate;
    if (!last) return keepDate();
    const days = Math.ceil(Math.abs(now - last.getTime()) / day);
    const period = systemSettings.getIntegerValue("MobileAppUsageStatisticsStorePeriod") ?? Number.NaN;
    if (days >= period) SysLogManager.clear({ callback: keepDate });
  },

  /** A structure that was downloaded meanwhile is there when the user comes back. */
  checkNewRevision(): void {
    isNewRevisionAvailable({
      callback: (isAvailable) => {
        if (!isAvailable) return;
        syncService.getSyncData({
          success: ({ isStarted }) => !isStarted && canRestart() && reloadPageWithDelay(),
          failure: (exception) => logger.warn(exception),
        });
      },
    });
  },

  updateStructureIfNeeded(callback: () => void): void {
    const isPhone = system.name === "Android" || system.name === "iOS";
    if (appSyncModuleService().getIsRunning() || !isPhone) callback();
    else AppUpdateManager.syncStructure({ callback });
  },

  /** Sends what was changed while the server couldn't be reached. */
  doExportData(): void {
    if (modelCacheService().isEnabled()) syncManager.runExport({});
  },

  /** On iOS the server's session doesn't outlive a pause. */
  setUseNewSession(): void {
    const isInternal = loginManager.AuthType === AuthenticationType.Internal;
    requestManager.UseNewSession = system.name === "iOS" && applicationUtils.isOnlineMode() && isInternal;
  },

  updateApplicationMode(): void {
    backgroundSyncService().updateBackgroundMode();
  },

  /** Offers a newer version of the application. Nobody asks for it at start-up: configuration may. */
  checkAppStoreVersion(): void {
    const isWanted = systemSettings.getBooleanValue("NotifyMobileUserAboutAppUpdate");
    if (Connection.getType() !== ConnectionTypes.WiFi || !isWanted) return;
    const name = "Sys.Exception.HybridApplicationInfo.CheckAppStoreVersion" as const;
    const ask = () =>
      messageBoxService().showConfirmation({
        message: text(`${name}.Message`),
        yesText: text(`${name}.YesButtonCaption`),
        noText: text(`${name}.NoButtonCaption`),
        yesCallback: () => AppStore.openAppStore(),
      });
    environment.setTimeout(
      () => AppStore.checkForUpdate({ success: (isThere) => isThere && ask(), failure: () => {} }),
      storeCheckDelay,
    );
  },
};
