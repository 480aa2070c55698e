import type { CancellableFinish } from "#core/operations/cancellable";
import { SyncPriority, type SyncRunType } from "#core/vocabulary/enums";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import { Delay } from "#toolkit/timers";
import type { SyncConfig } from "../runs/syncRun";

export interface QueuedConfig extends SyncConfig {
  modelNames?: readonly string[];
  trackAnalytics?: boolean;
  cancellationId?: string | null;
  [further: string]: unknown;
}

/** A synchronization that waits for its turn or has it. Events: "ready" (item) after its delay, "finish" (item). */
@published("Quovane.sync.SyncQueueItem", { also: ["Quovane.SyncQueueItem"] })
export class SyncQueueItem extends options(Evented, {
  name: option<string | null, string | null | undefined>(null),
  runType: option<SyncRunType | null>(null),
  priority: option<number, number | null | undefined>(SyncPriority.Maximum),
  startHandler: option<((item: SyncQueueItem) => unknown) | null>(null),
  stopHandler: option<((item: SyncQueueItem) => void) | null>(null),
  syncConfig: option<QueuedConfig>({}),
  /** Whether a lost connection makes it wait for the next one. */
  shouldWaitOnline: false,
  isStopped: false,
  isPaused: false,
  /** Milliseconds before it may start. */
  delay: option<number | null, unknown>(null),
  cancellationId: option<string | null, string | null | undefined>(null),
  isNative: false,
}) {
  /** Its synchronization has answered, or will not be heard any more. */
  hasEnded = false;
  /** Tells its caller that there will be no answer. */
  dismiss: (() => void) | null = null;
  /** What stands for it among the work that can be cancelled. */
  operation: CancellableFinish["operation"];
  private timer: Delay | null = null;

  protected applyPriority(priority: number | null | undefined): number {
    return priority || SyncPriority.Maximum;
  }

  protected applyDelay(delay: unknown): number | null {
    return (typeof delay === "number" && delay) || null;
  }

  protected updateDelay(delay: number | null): void {
    this.timer?.cancel();
    if (delay === null) return;
    this.timer ??= new Delay(() => {
      this.delay = null;
      this.fire("ready", this);
    });
    this.timer.start(delay);
  }

  finish(): void {
    this.fire("finish", this);
  }

  override destroy(): void {
    this.delay = null;
    super.destroy();
  }
}
