import { isSilence } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { abstractCall } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";
import { type RunType, RunTypes, type SyncConfig, SyncRun } from "./syncRun";

/**
 * What all modules of synchronization share: the full run, the import, the export and the others. A module has no state of its
 * own but its latest run, which the statics tell of.
 */
@published("Quovane.Sync.BaseSyncModule", { ownStatics: { latestRun: () => null } })
export class BaseSyncModule extends Base {
  declare static latestRun: SyncRun | null;

  static get isRunning(): boolean {
    return this.latestRun?.isRunning ?? false;
  }

  /** A module that a script has defined says by this that it is done, before it tells its caller. */
  static set isRunning(isRunning: boolean) {
    if (this.latestRun) this.latestRun.isRunning = isRunning;
  }

  static get isStopped(): boolean {
    return this.latestRun?.isStopped ?? false;
  }

  static get hasErrors(): boolean {
    return this.latestRun?.hasErrors ?? false;
  }

  static get runType(): RunType {
    return this.latestRun?.runType ?? RunTypes.Default;
  }

  static get initialConfig(): SyncConfig | null {
    return this.latestRun?.config ?? null;
  }

  static getIsRunning(): boolean {
    return this.isRunning;
  }

  static synchronize(config: SyncConfig): void {
    const run = new SyncRun(config, this);
    this.latestRun = run;
    this.doSynchronize(config, run);
  }

  /** The module's own work. What it keeps while it waits belongs to the run. */
  static doSynchronize(_config: SyncConfig, _run: SyncRun): void {
    abstractCall(this, "doSynchronize");
  }

  /** Asks the latest run to stop before its next step. */
  static stop(): void {
    if (this.latestRun) this.latestRun.isStopped = true;
  }

  /** Does a step of the latest run, unless that is to stop. */
  static performSyncStep(step: (...args: unknown[]) => void, args: readonly unknown[] = []): void {
    const run = this.latestRun;
    if (!run?.isRunning) return;
    run
      .isToStop()
      .then((isToStop) => (isToStop ? run.stop() : step.apply(this, [...args])))
      .catch((error) => {
        if (!isSilence(error)) run.fail(error);
      });
  }

  /** Ends the latest run with a failure. */
  static callFailure(exception: unknown): void {
    this.latestRun?.endByFailure(exception);
  }

  static callStopSync(): void {
    this.latestRun?.endByStop();
  }
}
