import type { AsyncOperation } from "#core/operations/asyncOperation";
import { Cancellable } from "#core/operations/cancellable";
import type { CancellableOperation } from "#core/operations/cancellableOperation";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { published } from "#toolkit/classes/publish";
import { Delay } from "#toolkit/timers";

interface TaskOptions {
  cancellationId?: string | null;
  asyncQueueId?: string | null;
  isCancelable?: boolean;
}

type Work = (this: unknown) => void;
type TaskConfig = { fn: Work; scope?: unknown } & TaskOptions;

/** Work that runs once, some time after it was last asked for, unless its key is cancelled before. */
@published("Quovane.util.DelayedTask")
export class DelayedTask extends mix(Base, Cancellable) {
  private work: Work = () => {};
  private scope: unknown = null;
  private options: TaskOptions = {};
  private operation: AsyncOperation | CancellableOperation | undefined;
  private readonly timer = new Delay(() => this.finish(() => this.work.call(this.scope)));

  /** Scripts give function, scope, a list of arguments that nothing reads, and options; a record names them. */
  override construct(
    given: Work | Partial<TaskConfig>,
    scope?: unknown,
    _args?: unknown,
    options?: TaskOptions | null,
  ): void {
    super.construct({});
    const record = typeof given === "function" ? { fn: given, scope, ...options } : given;
    const { fn, scope: on, ...settings } = record as TaskConfig;
    this.work = fn;
    this.scope = on;
    this.options = settings;
  }

  /** Runs the work after so many milliseconds; a run that still waits is replaced. */
  delay(milliseconds: number): void {
    if (this.timer.isPending) this.finish();
    this.operation = this.startCancellableOperation(() => this.timer.start(milliseconds), this);
  }

  private finish(finished?: () => void): void {
    const { operation } = this;
    this.operation = undefined;
    this.finishCancellableOperation({ finished, operation });
  }

  override getCancellationId(): string | null | undefined {
    return this.options.cancellationId;
  }

  override getAsyncQueueId(): string | null | undefined {
    return this.options.asyncQueueId;
  }

  override isCancellable(): boolean | undefined {
    return this.options.isCancelable;
  }

  override destroy(): void {
    this.timer.cancel();
    if (this.operation) this.finish();
    super.destroy();
  }
}
