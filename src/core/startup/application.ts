import { documentEventManager } from "#core/events/documentEvents";
import { busyMaskService } from "#core/services/busyMask";
import { databaseEngineService, sqlExecutorService } from "#core/services/database";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
// Known before the application tells of a change.
import "#core/platform/network";

export interface AuthenticationFailure {
  /** Tells the user before they sign in again. */
  showMessage?: boolean;
  success?: () => void;
  failure?: (exception: unknown) => void;
  scope?: unknown;
}

/**
 * Raises "pause", "resume", "online" and "offline" as the device tells them, "authenticationfailed" and "signinleft",
 * "restart" when this page is about to go for another one, and "summoned" when a notification or a link calls the user: who
 * answers false lets that wait.
 */
class Application extends Evented {
  /** For a native screen that covers the application a moment: the next pause and the resume after it stay silent. */
  suspendNextPauseEvent(): void {
    applicationEventObserver.shouldSuspendNextPauseEvent = true;
  }

  /** Stops all work on the local database and closes it. Only leaving the page can follow. */
  close(callback: () => void): void {
    busyMaskService().show();
    const leave = () => {
      // Whatever scripts have made of the mask, the page goes.
      try {
        busyMaskService().hide();
      } finally {
        callback();
      }
    };
    // A database that can't be closed goes with the page.
    sqlExecutorService().destroy(() => databaseEngineService().closeDatabase({ success: leave, failure: leave }));
  }

  /** For who finds that the sign-in has expired. */
  handleAuthenticationFailure(config: AuthenticationFailure): void {
    this.fire("authenticationfailed", this, config);
  }
}

/** Brings the device's events to the application. */
class ApplicationEventObserver extends Base {
  shouldSuspendNextPauseEvent = false;

  init(): void {
    documentEventManager.subscribe("resume", (event) => this.onResume(event), false);
    documentEventManager.subscribe("pause", (event) => this.onPause(event), false);
    for (const name of ["online", "offline"]) {
      documentEventManager.subscribe(name, (event) => application.fire(name, event), false);
    }
  }

  onPause(event: Event): void {
    if (!this.shouldSuspendNextPauseEvent) application.fire("pause", event);
  }

  onResume(event: Event): void {
    if (this.shouldSuspendNextPauseEvent) this.shouldSuspendNextPauseEvent = false;
    else application.fire("resume", event);
  }
}

export const applicationEventObserver = singleton(ApplicationEventObserver, "Quovane.ApplicationEventObserver");
export const application = singleton(Application, "Quovane.Application");
applicationEventObserver.init();
