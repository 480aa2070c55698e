import type { Exception } from "#core/failures/exception";
import { ExceptionSerializer } from "#core/serializing/serializers";
import { busyMaskService } from "#core/services/busyMask";
import { text } from "#core/texts/texts";
import { type SyncRecord, syncService } from "#device/facades/syncService";
import { singleton } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { Turns } from "#toolkit/turns";
import { notificationService } from "../services/notification";

interface Quietness {
  /** The user isn't told of the end either. */
  ignoreNotifications?: boolean | null;
}

interface Follower {
  progress?: (record: SyncRecord) => void;
  ended?: () => void;
  finish: (record: SyncRecord) => void;
  failure: (exception: unknown) => void;
}

/**
 * Follows a synchronization that runs in a page of its own, from this one. Its end is one event for all who listen, however
 * many have begun to follow it: "finish", or "failure" (exception). Before that, where the user has gone on working,
 * "recordschanged".
 */
class SyncServiceProgress extends Evented {
  private readonly followers = new Turns(this);

  /** The user waits, and reads how far it is. */
  show(): void {
    busyMaskService().show({ message: text("Sys.Synchronization.Label") });
    this.follow({
      progress: ({ progressInfo }) => {
        if (progressInfo?.message) busyMaskService().setMessage(progressInfo.message);
      },
      ended: () => busyMaskService().hide(),
      finish: (record) => {
        const exception = this.getExceptionFromData(record);
        if (exception) this.handleFailure(exception);
        else this.handleFinish();
      },
      failure: (exception) => this.handleFailure(exception),
    });
  }

  /** The user goes on working, and is told when it is done. */
  observe({ ignoreNotifications }: Quietness = {}): void {
    this.follow({
      finish: (data) => this.handleObserveFinish({ data, ignoreNotifications }),
      failure: (exception) => this.handleObserveFailure({ exception, ignoreNotifications }),
    });
  }

  /** Who began to follow later tells of the end: a run may have taken the place of the one that was followed first. */
  private follow({ progress, ended, finish, failure }: Follower): void {
    const turn = this.followers.begin();
    const tell = <T>(end: (result: T) => void) => {
      const endFollowed = turn.only(end);
      return (result: T) => {
        ended?.();
        endFollowed(result);
      };
    };
    syncService.observeProgress({ progress, finish: tell(finish), failure: tell(failure) });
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
      notificationService().show(text("Sys.Notification.SynchronizationFinished"));
    }
    this.fire("recordschanged");
    this.handleFinish();
  }

  /** A part may have come all the same. */
  handleObserveFailure({ exception }: Quietness & { exception: unknown }): void {
    this.fire("recordschanged");
    this.handleFailure(exception);
  }
}

export const syncServiceProgress = singleton(SyncServiceProgress, "Quovane.SyncServiceProgress");
