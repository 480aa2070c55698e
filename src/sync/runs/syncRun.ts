import { createExceptionByError, Exception } from "#core/failures/exceptions";
import { json } from "#core/failures/json";
import { asyncOperationsQueueManager } from "#core/operations/asyncOperation";
import { enumeration, type OneOf } from "#core/vocabulary/enumeration";
import { ApplicationInfo } from "#device/facades/applicationInfo";
import { syncService } from "#device/facades/syncService";
import { endSilently, isSilence, promised, run } from "#toolkit/answer";

/** How a synchronization was started, which decides what stops it. */
export const RunTypes = enumeration(["Quovane.Sync.RunTypes"], { Default: 0, Background: 1, Service: 2 });
export type RunType = OneOf<typeof RunTypes>;

export interface SyncConfig {
  runType?: unknown;
  // biome-ignore lint/suspicious/noExplicitAny: each module says what it answers
  success?: ((...results: any[]) => void) | null;
  failure?: ((exception: Exception) => void) | null;
  stopSync?: (() => void) | null;
  /** Runs in place of the others when the work ended without an answer. */
  cancelled?: (() => void) | null;
  scope?: unknown;
}

/** What a run asks of its module: scripts may have replaced each of these, and they act on the latest run. */
export interface RunModule {
  readonly latestRun: SyncRun | null;
  performSyncStep(step: () => void): void;
  callFailure(exception: unknown): void;
  callStopSync(): void;
}

/**
 * One synchronization by one module, from its start to its only end. What a module has to keep meanwhile belongs to an object
 * of the run, not to the module: a stopped run may still be ending when the next one starts.
 */
export class SyncRun<Config extends SyncConfig = SyncConfig> {
  readonly runType: RunType;
  hasErrors = false;
  /** Somebody wants the run to stop. */
  isStopped = false;
  private hasEnded = false;
  /** Told of the run's end. */
  private readonly waiting = new Set<() => void>();

  constructor(
    readonly config: Config,
    private readonly module: RunModule,
  ) {
    this.runType = typeof config.runType === "number" ? (config.runType as RunType) : RunTypes.Default;
  }

  get isRunning(): boolean {
    return !this.hasEnded;
  }

  set isRunning(isRunning: boolean) {
    this.hasEnded = !isRunning;
    if (isRunning) return;
    for (const tell of this.waiting) tell();
    this.waiting.clear();
  }

  /** Whether no later run of the module has begun. */
  private isLatest(): boolean {
    return (this.module.latestRun as unknown) === this;
  }

  /** Whether what comes in for the run still matters. */
  isCurrent(): boolean {
    return this.isRunning && this.isLatest();
  }

  /** Does the run's work; what it answers is the run's success. */
  async work(work: () => Promise<unknown[]>): Promise<void> {
    try {
      this.succeed(...(await work()));
    } catch (error) {
      if (isSilence(error)) this.cancel();
      else this.fail(error);
    }
  }

  /** Resolves when the run has ended, however it does. */
  async ending(): Promise<void> {
    if (this.isRunning) await new Promise<void>((tell) => this.waiting.add(tell));
  }

  /** Stands before every step: ends the run, and the work that waits for the step, when the run is to stop. */
  async proceed(): Promise<void> {
    if (!this.isLatest()) this.stop();
    if (!this.isRunning) endSilently();
    const goesOn = await new Promise<boolean>((tell) => {
      const end = () => tell(false);
      this.waiting.add(end);
      this.module.performSyncStep(() => {
        this.waiting.delete(end);
        tell(true);
      });
    });
    if (!goesOn) endSilently();
  }

  async isToStop(): Promise<boolean> {
    if (!this.isLatest()) return true;
    switch (this.runType) {
      case RunTypes.Background:
        return promised<boolean>((answers) => ApplicationInfo.getIsActive(answers));
      case RunTypes.Service:
        return !(await promised<boolean>((answers) => syncService.isSyncStarted(answers)));
      default:
        return this.isStopped;
    }
  }

  succeed(...results: unknown[]): void {
    this.end(this.config.success, results);
  }

  /** Has the module end the run. */
  fail(error: unknown): void {
    if (this.isLatest()) this.module.callFailure(error);
    else this.endByFailure(error);
  }

  stop(): void {
    if (this.isLatest()) this.module.callStopSync();
    else this.endByStop();
  }

  cancel(): void {
    this.end(this.config.cancelled);
  }

  endByFailure(error: unknown): void {
    this.releasePages();
    if (!this.isRunning) return;
    this.hasErrors = true;
    this.end(this.config.failure, [toException(error)]);
  }

  endByStop(): void {
    this.releasePages();
    this.end(this.config.stopSync);
  }

  /** While a synchronization runs, no work is cancelled by leaving its page. A later run needs that still. */
  private releasePages(): void {
    if (this.isLatest()) asyncOperationsQueueManager.enable();
  }

  private end(callback: ((...args: never[]) => void) | null | undefined, args: unknown[] = []): void {
    if (!this.isRunning) return;
    this.isRunning = false;
    run(callback as () => void, this.config.scope, args);
  }
}

/** What callers hear of a failure, whatever was thrown. */
export function toException(error: unknown): Exception {
  if (error instanceof Exception) return error;
  if (error instanceof Error) return createExceptionByError(error);
  const carried = (error as { getError?(): unknown } | null | undefined)?.getError?.();
  if (carried instanceof Exception) return carried;
  return Exception.create({ message: `UnknownException: ${json(error)}` });
}
