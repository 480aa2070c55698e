import type { Exception } from "#core/failures/exception";
import { ExceptionSerializer } from "#core/serializing/serializers";
import { busyMask } from "#core/services/busyMask";
import { text } from "#core/texts/texts";
import { type SyncRecord, syncService } from "#device/facades/syncService";
import { singleton } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { notification } from "../services/notification";

interface Quietness {
  /** The user isn't told of the end either. */
  ignoreNotifications?: boolean | null;
}

/**
 * Follows a synchronization that runs in a page of its own, from this one. Each `show` or `observe` ends with one event:
 * "finish", or "failure" (exception).
 */
class SyncServiceProgress extends Evented {
  /** The user waits, and reads how far it is. */
  show(): void {
    busyMask().show({ message: text("Sys.Synchronization.Label") });
    syncService.observeProgress({
      progress: ({ progressInfo }) => {
        if (progressInfo?.message) busyMask().setMessage(progressInfo.message);
      },
      finish: (record) => {
        busyMask().hide();
        const exception = this.getExceptionFromData(record);
        if (exception) this.handleFailure(exception);
        else this.handleFinish();
      },
      failure: (exception) => {
        busyMask().hide();
        this.handleFailure(exception);
      },
    });
  }

  /** The user goes on working, and is told when it is done. */
  observe({ ignoreNotifications }: Quietness = {}): void {
    syncService.observeProgress({
      finish: (data) => this.handleObserveFinish({ data, ignoreNotifications }),
      failure: (exception) => this.handleObserveFailure({ exception, ignoreNotifications }),
    });
  }

  getExceptionFromData({ exceptionData }: SyncRecord): Exception | null {
    return ExceptionSerializer.deserialize(exceptionData as Record<string, unknown> | null | undefined);
  }

  handleFinish(): void {
    this.fire("finish");
  }

  handleFailure(exception: unknown): void {
    this.fire("failure", exception);
  }

  /** Only a run that has done everything is told as complete: others were stopped, not allowed, or broke off. */
  handleObserveFinish({ data, ignoreNotifications }: Quietness & { data: SyncRecord }): void {
    const exception = this.getExceptionFromData(data);
    if (exception) {
      this.handleObserveFailure({ exception, ignoreNotifications });
      return;
    }
    if (!ignoreNotifications && data.progressInfo?.isComplete) {
      notification().show(text("Sys.Notification.SynchronizationFinished"));
    }
    this.handleFinish();
  }

  handleObserveFailure({ exception }: Quietness & { exception: unknown }): void {
    this.handleFailure(exception);
  }
}

export const syncServiceProgress = singleton(SyncServiceProgress, "Quovane.SyncServiceProgress");
