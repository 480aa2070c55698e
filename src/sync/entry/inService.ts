/*
 * Starts a synchronization in a page in the background and follows it from this one until its end.
 * Once the run is queued and started, the way parts: a usable application observes it beside the
 * user's work, otherwise the progress is shown and the user waits. Both ways listen for a single
 * end and pass the request along, so that its own callbacks are called even when a later request
 * has become the latest. A failed sign-in is mended here and leads back to the start.
 */
import { getMainController } from "#core/application/pageOpening";
import type { Exception } from "#core/failures/exceptions";
import { application } from "#core/startup/application";
import { text } from "#core/texts/texts";
import { applicationUtils } from "#data/application/applicationUtils";
import { loginManager } from "#remote/signIn/loginManager";
import { replaceable } from "#toolkit/classes/replaceable";
import { syncServiceProgress } from "../background/syncServiceProgress";
import { takeNews } from "../errorLog/news";
import type { QueuedConfig } from "../queue/queueItem";
import { syncManager } from "../queue/syncManager";
import { notificationService } from "../services/notification";
import {
  isAuthException,
  isConflict,
  onSynchronizationSucceeded,
  processUnresolvedException,
  showNotification,
} from "./outcomes";
import { callFinish, keepLatest, latest, type SyncRequest } from "./request";

interface FailedRun {
  exception: Exception;
  shouldResolveException?: boolean;
  /** What is left to do when the user couldn't sign in again. */
  unresolved: (exception: Exception) => void;
  scope?: unknown;
}

interface Observation {
  shouldResolveException?: boolean;
  ignoreNotifications?: boolean;
}

export const {
  synchronizeInService,
  showSyncServiceProgress,
  observeSyncServiceProgress,
  onSynchronizationInServiceFailed,
} = replaceable("Quovane.util.Sync", {
  /** Synchronizes in a page of its own. The user waits only for the first time. */
  synchronizeInService(config?: SyncRequest | null, given?: unknown): void {
    const request = config ?? {};
    // Whatever isn't a boolean counts as not given, and then a failed sign-in may be mended.
    const shouldResolveException = typeof given === "boolean" ? given : true;
    const { syncSteps, syncOptions, isCancelable, ignoreNotifications } = request;
    keepLatest(request);
    const notificationCaption = text("Sys.Synchronization.Notification.Label");
    // What this page is sending comes first, and may take long: the user sees that the wish was heard.
    const isToWait = !ignoreNotifications && syncManager.hasActiveSyncOperations();
    if (isToWait) notificationService().show(notificationCaption);
    // Kept so that this very notice can be taken away when the wait is over, by whichever of the
    // three callbacks comes.
    const notice = isToWait ? notificationService().latest : null;
    // One run is enough, however often the user has asked.
    const operation = isCancelable ? null : { name: "Service" };
    const run: QueuedConfig = {
      ...{ syncSteps, syncOptions, isCancelable, notificationCaption },
      progressInfo: { message: text("Sys.Synchronization.Label") },
      hideNotifications: ignoreNotifications,
      // Success means here that the run has begun, not that it is done: following it starts now.
      success: () => {
        notice?.destroy();
        const isUsable = getMainController() && !applicationUtils.isAppEmpty() && applicationUtils.isAppSynchronized();
        if (isUsable) observeSyncServiceProgress({ shouldResolveException, ignoreNotifications }, request);
        else showSyncServiceProgress(shouldResolveException, request);
      },
      failure: (exception) => {
        notice?.destroy();
        processUnresolvedException(exception, false, request);
      },
      cancelled: () => {
        notice?.destroy();
        callFinish(request);
      },
    };
    syncManager.runInService(run, operation);
  },

  showSyncServiceProgress(shouldResolveException?: boolean, request: SyncRequest = latest()): void {
    const unresolved = (exception: Exception) => processUnresolvedException(exception, false, request);
    // Listening begins before the progress is shown, so that an end told right away isn't missed.
    onceEnded(
      () => onSynchronizationSucceeded(false, request),
      (exception) => {
        // In a conflict the rest of the run is done, so the application goes on as after a
        // success, with the conflicts to be told of later.
        if (isConflict(exception)) onSynchronizationSucceeded(true, request);
        else onSynchronizationInServiceFailed({ exception, shouldResolveException, unresolved }, request);
      },
    );
    syncServiceProgress.show();
  },

  observeSyncServiceProgress(config: Observation = {}, request: SyncRequest = latest()): void {
    const { shouldResolveException, ignoreNotifications } = config;
    // The user is at work and didn't wait for this run, so a sign-in that fails ends the request
    // without a message box.
    const unresolved = () => callFinish(request);
    onceEnded(
      () => callFinish(request),
      (exception) => onSynchronizationInServiceFailed({ exception, shouldResolveException, unresolved }, request),
    );
    syncServiceProgress.observe({ ignoreNotifications });
  },

  /** The page in the background can't ask anybody to sign in: this one does, and then begins once more. */
  onSynchronizationInServiceFailed(failed: FailedRun, request: SyncRequest = latest()): void {
    const { exception, shouldResolveException, unresolved, scope } = failed;
    // The second attempt passes false for this flag. If it fails for the same reason, the user
    // isn't asked again and the failure is told below.
    if (shouldResolveException && loginManager.hasWindow() && isAuthException(exception)) {
      application.handleAuthenticationFailure({
        showMessage: false,
        success: () => synchronizeInService(request, false),
        failure: (loginException) => unresolved.call(scope, loginException as Exception),
      });
      // The request isn't finished yet: that is left to the new run or to the failed sign-in.
      return;
    }
    // This comes before the look at the notifications: a void page shows the failure even when
    // they are to be ignored. Finishing is done by the called function, hence the return.
    if (request.isPageVoid) {
      processUnresolvedException(exception, true, request);
      return;
    }
    if (!request.ignoreNotifications) {
      showNotification(exception);
      if (isConflict(exception)) void takeNews();
    }
    callFinish(request);
  },
});

/** Hears of one end only: the listener for the other would else hear of the next run. */
function onceEnded(finish: () => void, failure: (exception: Exception) => void): void {
  // Both listeners go before the callback is called, since that may begin another run, whose end
  // these would otherwise hear as well.
  const stop = () => {
    syncServiceProgress.un("finish", finished);
    syncServiceProgress.un("failure", failed);
  };
  const finished = () => {
    stop();
    finish();
  };
  const failed = (exception: Exception) => {
    stop();
    failure(exception);
  };
  syncServiceProgress.on("finish", finished);
  syncServiceProgress.on("failure", failed);
}
