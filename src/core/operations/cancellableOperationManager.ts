import { featuresService } from "#core/services/features";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { CancellableOperation } from "./cancellableOperation";

type Id = string | null | undefined;
type Callback = (() => void) | null | undefined;

/** Work that has started while the work before it was still aborting, and its end when that came already. */
interface Successor {
  readonly operation: CancellableOperation;
  finished?: () => void;
  dropped?: () => void;
}

/** The work that runs under cancellation keys: one operation a key, and a later one cancels the earlier. */
class CancellableOperationManager extends Base {
  readonly operations = new Map<string, CancellableOperation>();
  /** Keys announced before their work starts: null, or false once they were cancelled. */
  readonly registeredOperations = new Map<string, null | false>();
  private readonly successors = new Map<string, Successor>();

  isEnabled(): boolean {
    return featuresService().isInitialized() && featuresService().getIsEnabled("UseMobileQueryCancellation");
  }

  /** Takes up an operation. Answers false when its key was cancelled while it was only registered. */
  start(id: string, operation: CancellableOperation): boolean {
    if (this.registeredOperations.get(id) === false) {
      this.registeredOperations.set(id, null);
      return false;
    }
    if (this.operations.has(id)) {
      const overtaken = this.successors.get(id);
      this.successors.set(id, { operation });
      if (overtaken) cancelSuccessor(overtaken);
      else this.cancelRunning(id);
    } else {
      this.operations.set(id, operation);
    }
    return true;
  }

  /**
   * Ends work and calls back, unless it was cancelled: then it calls `cancelled`. Given the operation, the late end of
   * earlier work doesn't end what runs under the key by now.
   */
  finish(
    id: Id,
    callback?: Callback,
    scope?: unknown,
    operation?: CancellableOperation | null,
    cancelled?: Callback,
  ): void {
    const finished = () => callback?.call(scope);
    const dropped = () => cancelled?.call(scope);
    if (!id) {
      finished();
      return;
    }
    const successor = this.successors.get(id);
    const current = successor?.operation ?? this.operations.get(id);
    if (!current || current.isCancelled || (operation && operation !== current)) {
      dropped();
    } else if (successor) {
      Object.assign(successor, { finished, dropped });
    } else {
      this.operations.delete(id);
      finished();
    }
  }

  isCancelled(id: string): boolean {
    return this.operations.get(id)?.isCancelled ?? true;
  }

  cancel(id: string, callback?: Callback, scope?: unknown): void {
    const successor = this.successors.get(id);
    if (successor) {
      this.successors.delete(id);
      cancelSuccessor(successor, callback, scope);
    } else if (this.isCancelled(id)) {
      if (this.registeredOperations.has(id)) this.registeredOperations.set(id, false);
      callback?.call(scope);
    } else {
      this.cancelRunning(id, () => callback?.call(scope));
    }
  }

  /** Cancels the work and the registration under every key for which the test answers true. */
  cancelBy(test: (id: string) => unknown, scope?: unknown): void {
    const ids = [...this.registeredOperations.keys(), ...this.operations.keys()];
    for (const id of ids) if (test.call(scope, id) === true) this.cancel(id);
  }

  register(id: Id): void {
    if (id) this.registeredOperations.set(id, null);
  }

  unregister(id: Id): void {
    if (id) this.registeredOperations.delete(id);
  }

  clear(): void {
    this.operations.clear();
    this.successors.clear();
    this.registeredOperations.clear();
  }

  private cancelRunning(id: string, callback?: () => void): void {
    const operation = this.operations.get(id);
    if (!operation || operation.isCancelled) return;
    operation.cancel(() => {
      if (this.operations.get(id) === operation) {
        this.operations.delete(id);
        this.startSuccessor(id);
      }
      callback?.();
    });
  }

  private startSuccessor(id: string): void {
    const successor = this.successors.get(id);
    if (!successor) return;
    this.successors.delete(id);
    this.operations.set(id, successor.operation);
    if (successor.finished) this.finish(id, successor.finished);
  }
}

function cancelSuccessor({ operation, dropped }: Successor, callback?: Callback, scope?: unknown): void {
  operation.cancel(callback, scope);
  dropped?.();
}

export const cancellableOperationManager = singleton(
  CancellableOperationManager,
  "Quovane.core.CancellableOperationManager",
  { also: ["Quovane.CancellableOperationManager"] },
);
