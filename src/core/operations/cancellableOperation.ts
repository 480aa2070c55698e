import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { Delay } from "#toolkit/timers";

type Step = (() => void) | null | undefined;

/** How long an abort routine may take until the work counts as ended. */
const abortLimit = 10_000;

/** A piece of work that runs under a cancellation key. */
@published("Quovane.core.CancellableOperation", { also: ["Quovane.CancellableOperation"] })
export class CancellableOperation extends options(Base, {
  /** Runs when the work was cancelled. */
  cancelled: null as Step,
  /** Aborts the work and calls the function given to it when that is done. */
  cancellationFn: null as ((done: () => void) => void) | null | undefined,
  scope: null as unknown,
}) {
  isCancelled = false;

  get onCancelled(): Step {
    return this.cancelled;
  }

  cancel(callback?: Step, scope?: unknown): void {
    this.isCancelled = true;
    if (typeof this.cancellationFn !== "function") {
      this.completeCancellation(callback, scope);
      return;
    }
    let isDone = false;
    const done = () => {
      if (isDone) return;
      isDone = true;
      limit.cancel();
      this.completeCancellation(callback, scope);
    };
    const limit = new Delay(done);
    limit.start(abortLimit);
    try {
      this.cancellationFn.call(this.scope, done);
    } catch (error) {
      environment.reportUncaught(error);
      done();
    }
  }

  completeCancellation(callback?: Step, scope?: unknown): void {
    const { cancelled, scope: own } = this;
    // Whoever started the work may remember it until it ends, which aborted work never does.
    this.setConfig({ cancelled: null, cancellationFn: null, scope: null });
    run(cancelled, own, []);
    run(callback, scope, []);
  }
}
