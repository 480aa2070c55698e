import { genGuid } from "#core/values/guid";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published, singleton } from "#toolkit/classes/publish";

/**
 * The queues of pages: work joins the queue that is current when it starts, and a page that closes cancels its queue.
 * A queue that isn't in the list of live ones counts as cancelled.
 */
class AsyncOperationsQueueManager extends Base {
  currentQueueId: string | null = null;
  queues: string[] = [];
  isDisabledFlag = false;

  /** Makes a queue live and, unless it is temporary, the current one. */
  startQueue(queueId?: string | null, isTemporary = false): string {
    const id = queueId || genGuid();
    if (!isTemporary) this.currentQueueId = id;
    this.queues.push(id);
    return id;
  }

  /** Cancels a queue, or the current one. */
  cancelQueue(key?: string | null): void {
    const id = key || this.currentQueueId;
    this.queues = this.queues.filter((queue) => queue !== id);
    if (id === this.currentQueueId) this.currentQueueId = null;
  }

  isCanceled(queueId?: string | null): boolean {
    return !this.contains(queueId || this.currentQueueId);
  }

  contains(queueId: string | null | undefined): boolean {
    return this.queues.some((queue) => queue === queueId);
  }

  getCurrentQueueId(): string | null {
    return this.currentQueueId;
  }

  setCurrentQueueId(queueId: string | null): void {
    this.currentQueueId = queueId;
  }

  /** Work that starts from now on joins no queue. */
  disable(): void {
    this.isDisabledFlag = true;
  }

  enable(): void {
    this.isDisabledFlag = false;
  }

  isDisabled(): boolean {
    return this.isDisabledFlag;
  }

  clear(): void {
    this.queues = [];
    this.currentQueueId = null;
  }
}

export const asyncOperationsQueueManager = singleton(
  AsyncOperationsQueueManager,
  "Quovane.AsyncOperationsQueueManager",
);

/** Work that belongs to a page's queue: its result is dropped once the queue was cancelled. */
@published("Quovane.AsyncOperation")
export class AsyncOperation extends options(Base, {
  /** Everything but false counts as true. */
  isCancelable: true as boolean | null | undefined,
  asyncQueueId: null as string | null | undefined,
}) {
  /** The operation has a queue of its own, which ends with it. */
  isTemporaryQueue = false;
  asyncManagerIsDisabled = false;

  start(): void {
    const queues = asyncOperationsQueueManager;
    this.asyncManagerIsDisabled = queues.isDisabled();
    if (!this.isTracked()) return;
    this.asyncQueueId ||= queues.getCurrentQueueId();
    if (!this.asyncQueueId) {
      this.isTemporaryQueue = true;
      this.asyncQueueId = queues.startQueue(null, true);
    }
  }

  /** Ends the work; answers whether it was cancelled. */
  stop(): boolean {
    const wasCanceled = this.isCanceled();
    if (this.isTemporaryQueue) asyncOperationsQueueManager.cancelQueue(this.asyncQueueId);
    return wasCanceled;
  }

  isCanceled(): boolean {
    return this.isTracked() && asyncOperationsQueueManager.isCanceled(this.asyncQueueId);
  }

  private isTracked(): boolean {
    return this.isCancelable !== false && !this.asyncManagerIsDisabled;
  }
}
