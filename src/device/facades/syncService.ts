import { type Answers, answer, promised, run } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { Delay } from "#toolkit/timers";
import { objectFacade } from "./facade";

export interface SyncProgress {
  /** Its lines are parted by "<br>"; everything else is text. */
  message: string;
  /** A value of `Quovane.Sync.SyncSteps`. */
  step?: number | null;
  /** Set by a run that has done all it was to do; one that was stopped, forbidden or killed ends without. */
  isComplete?: boolean;
}

/** What the main page and the page that synchronizes in the background share. */
export interface SyncRecord {
  isStarted: boolean;
  isCancelable?: boolean;
  progressInfo?: SyncProgress;
  syncSteps?: number[];
  config?: Record<string, unknown>;
  /** The serialized failure of a run that has ended. */
  exceptionData?: unknown;
}

export interface SyncRun extends Answers {
  progressInfo?: SyncProgress;
  hideNotifications?: boolean;
  notificationCaption?: string;
  syncSteps?: number[];
  syncOptions?: Record<string, unknown>;
  isCancelable?: boolean;
}

export interface SyncServiceManager {
  run(config: SyncRun): void;
  stop(config: Answers): void;
  stopSync(config: Answers): void;
  setProgressInfo(config: { progressInfo: SyncProgress } & Answers): void;
  setExceptionData(config: { data: unknown } & Answers): void;
  getSyncData(config: Answers<[SyncRecord]>): void;
  runInUIThread(): void;
  runInBackground(): void;
}

interface Observer {
  progress?: (record: SyncRecord) => void;
  finish?: (record: SyncRecord) => void;
  failure?: (exception: unknown) => void;
  scope?: unknown;
}

/** Starts and follows the synchronization that runs in a script context of its own. */
class SyncService extends objectFacade<SyncServiceManager>({
  calls: [
    "run",
    "stop",
    "stopSync",
    "setProgressInfo",
    "setExceptionData",
    "getSyncData",
    "runInUIThread",
    "runInBackground",
  ],
}) {
  progressInterval = 500;

  override run(config: SyncRun): void {
    super.run({ ...config, notificationCaption: config.notificationCaption ?? "" });
  }

  override stop(config?: Answers | null): void {
    super.stop(config ?? {});
  }

  /** Asks a run to stop and answers when it has. A state that can't be read may hide a run. */
  override stopSync(given?: Answers | null): void {
    const config = given ?? {};
    const stop = () => super.stopSync(config);
    this.isSyncStarted({
      success: (isStarted) => (isStarted ? stop() : run(config.success, config.scope, [])),
      failure: stop,
    });
  }

  isSyncStarted(config: Answers<[boolean]>): void {
    answer(config, async () => [(await this.readRecord()).isStarted]);
  }

  private readRecord(): Promise<SyncRecord> {
    return promised((answers) => this.getSyncData(answers));
  }

  /** Tells of a run's progress until it has ended, or until its state can't be read. */
  observeProgress({ progress, finish, failure, scope }: Observer): void {
    const look = async () => {
      try {
        const record = await this.readRecord();
        if (record.isStarted) next.start(this.progressInterval);
        run(record.isStarted ? progress : finish, scope, [record]);
      } catch (exception) {
        run(failure, scope, [exception]);
      }
    };
    const next = new Delay(look);
    next.start(this.progressInterval);
  }
}

export const syncService = singleton(SyncService, "Quovane.SyncService");
