import { openPage } from "#core/application/pageOpening";
import {
  AuthenticationException,
  type Exception,
  SyncException,
  SyncExceptionTypes,
  UnauthorizedServerException,
} from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { messageBoxService } from "#core/services/messageBox";
import { application } from "#core/startup/application";
import { text } from "#core/texts/texts";
import { LogDestination } from "#core/vocabulary/enums";
import { mobileProfileManager } from "#database/local/profileManager";
import { loginManager } from "#remote/signIn/loginManager";
import { replaceable } from "#toolkit/classes/replaceable";
import { type Notice, notificationService } from "../services/notification";
import { callFinish, callRedirect, latest, type SyncRequest } from "./request";

export const syncLogPage = {
  controllerName: "Quovane.controller.MobileSyncLogPage",
  viewXClass: "Quovane.view.MobileSyncLogPage",
};

/** Whether a run has done everything but what the user reads in the log. */
export const isConflict = (exception: unknown) =>
  exception instanceof SyncException && exception.type === SyncExceptionTypes.ExportConflict;

/** Leads to all that was refused, as long as it can be seen. */
let conflictNotice: Notice | null = null;
export const areConflictsShown = () => conflictNotice?.isDestroyed === false;
/** Nothing is refused any more. */
export const withdrawConflicts = () => conflictNotice?.destroy();

export const {
  onSynchronizationSucceeded,
  onMainSynchronizationFailed,
  processUnresolvedException,
  showNotification,
  isAuthException,
} = replaceable("Quovane.util.Sync", {
  /** The main page tells of conflicts, once the application has started anew. */
  onSynchronizationSucceeded(hasExportExceptions?: boolean, request: SyncRequest = latest()): void {
    callFinish(request);
    const restart = () => callRedirect(text("Sys.Synchronization.RestartApplication.Label"), request);
    if (hasExportExceptions !== true) restart();
    else {
      const answers = { success: restart, failure: restart, cancelled: restart };
      mobileProfileManager.saveData({ key: "showSyncConflicts", value: true, ...answers });
    }
  },

  onMainSynchronizationFailed(exception: Exception, isRestartNeeded: boolean, request: SyncRequest = latest()): void {
    if (exception instanceof AuthenticationException && !request.isPageVoid) {
      application.handleAuthenticationFailure({ showMessage: true });
      callFinish(request);
    } else processUnresolvedException(exception, isRestartNeeded, request);
  },

  /** Shows what nobody can mend; a structure that has changed meanwhile takes effect when the user has read it. */
  processUnresolvedException(
    exception: Exception,
    callRedirectAfterMessage?: boolean,
    request: SyncRequest = latest(),
  ): void {
    const restart = () => callRedirect(text("Sys.Synchronization.RestartApplicationOnFailure.Label"), request);
    messageBoxService().showException(
      exception,
      null,
      null,
      callRedirectAfterMessage || request.isPageVoid ? restart : null,
    );
    logger.error(exception, LogDestination.File);
    callFinish(request);
  },

  /** Tells of a failure beside the user's work; a tap leads to what can be done. */
  showNotification(exception: Exception): void {
    const message = text("Sys.Notification.SynchronizationFailed");
    if (exception instanceof AuthenticationException) {
      const callback = () => application.handleAuthenticationFailure({ showMessage: true });
      notificationService().show({ message: loginManager.getAuthFailedMessage(), callback });
    } else if (isConflict(exception)) {
      if (areConflictsShown()) return;
      notificationService().show({ message, callback: () => openPage({ ...syncLogPage }) });
      conflictNotice = notificationService().latest;
    } else notificationService().show({ message, callback: () => messageBoxService().showException(exception) });
  },

  isAuthException(exception: unknown): boolean {
    return exception instanceof UnauthorizedServerException || exception instanceof AuthenticationException;
  },
});
