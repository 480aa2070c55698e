import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { AsyncOperation } from "./asyncOperation";
import { CancellableOperation } from "./cancellableOperation";
import { cancellableOperationManager as manager } from "./cancellableOperationManager";

type Id = string | null | undefined;
type Step = (() => void) | null | undefined;
type Operation = CancellableOperation | AsyncOperation;

export interface CancellableStart {
  cancellationId?: Id;
  started?: Step;
  /** Runs instead of `started` when the work was cancelled before its turn. */
  notStarted?: Step;
  cancelled?: Step;
  cancellationFn?: ((done: () => void) => void) | null;
  scope?: unknown;
}

export interface CancellableFinish {
  cancellationId?: Id;
  finished?: Step;
  /** Runs instead of `finished` when the work was cancelled. */
  cancelled?: Step;
  scope?: unknown;
  /**
   * What the start of this work answered. An object needs it when it may start again under the same key before the earlier
   * work has ended.
   */
  operation?: Operation;
}

/**
 * Makes the work of a class cancellable: by its key, or, while the feature "UseMobileQueryCancellation" is off, with the
 * queue of its page.
 */
@published("Quovane.core.mixins.Cancellable", { also: ["Quovane.Cancellable"] })
export class Cancellable extends Base {
  /** The work that belongs to a page's queue. */
  declare asyncOperation: AsyncOperation | null;
  declare private $operations?: Map<string, CancellableOperation>;

  getCancellationId(): Id {
    return null;
  }

  isCancellable(): boolean | null | undefined {
    return null;
  }

  getAsyncQueueId(): Id {
    return null;
  }

  tryGetCancellationId(cancellationId?: Id): Id {
    return cancellationId || this.getCancellationId() || this.getAsyncQueueId();
  }

  /** Starts work within the call; answers the operation that stands for it. */
  startCancellableOperation(config?: CancellableStart | (() => void), scope?: unknown): Operation | undefined {
    const start = typeof config === "function" ? { started: config, scope } : (config ?? {});
    const id = this.tryGetCancellationId(start.cancellationId);
    let operation: Operation | undefined;
    let isAccepted = true;
    if (!manager.isEnabled()) {
      operation = this.startAsyncOperation();
    } else if (id) {
      const { cancelled, cancellationFn, scope } = start;
      operation = CancellableOperation.create({ cancelled, cancellationFn, scope });
      isAccepted = manager.start(id, operation);
      if (isAccepted) {
        this.$operations ??= new Map();
        this.$operations.set(id, operation);
      }
    }
    (isAccepted ? start.started : start.notStarted)?.call(start.scope);
    return operation;
  }

  /** Ends work; `finished` runs unless it was cancelled, else `cancelled`. */
  finishCancellableOperation(config?: CancellableFinish | (() => void), scope?: unknown): void {
    const finish = typeof config === "function" ? { finished: config, scope } : (config ?? {});
    const id = this.tryGetCancellationId(finish.cancellationId);
    const operation = finish.operation ?? (id ? this.$operations?.get(id) : undefined);
    if (operation instanceof CancellableOperation) {
      if (id && this.$operations?.get(id) === operation) this.$operations.delete(id);
      manager.finish(id, finish.finished, finish.scope, operation, finish.cancelled);
    } else if (operation || this.asyncOperation || !manager.isEnabled()) {
      this.stopAsyncOperation(finish);
    } else {
      manager.finish(id, finish.finished, finish.scope, null, finish.cancelled);
    }
  }

  isCancelled(cancellationId?: Id): boolean {
    if (!manager.isEnabled()) return this.asyncOperation?.isCanceled() ?? false;
    const id = this.tryGetCancellationId(cancellationId);
    return id ? this.$operations?.get(id)?.isCancelled || manager.isCancelled(id) : false;
  }

  startAsyncOperation(): AsyncOperation {
    const operation = AsyncOperation.create({
      asyncQueueId: this.getAsyncQueueId(),
      isCancelable: this.isCancellable(),
    });
    this.asyncOperation = operation;
    operation.start();
    return operation;
  }

  stopAsyncOperation({ finished, cancelled, scope, operation }: CancellableFinish = {}): void {
    const stopped = operation instanceof AsyncOperation ? operation : this.asyncOperation;
    if (stopped === this.asyncOperation) this.asyncOperation = null;
    (stopped?.stop() ? cancelled : finished)?.call(scope);
  }
}
Cancellable.prototype.asyncOperation = null;
