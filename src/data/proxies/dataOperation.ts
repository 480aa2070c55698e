import { performanceCounter } from "#core/usage/performanceCounter";
import type { Filter } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import type { QueryConfig } from "#data/queries/queryConfig";
import { published } from "#toolkit/classes/publish";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { Operation, type OperationConfig } from "#toolkit/records/operation";
import type { Store } from "#toolkit/records/store";

/** The further settings of an operation on the system's data. */
export interface DataOperationConfig extends OperationConfig {
  queryConfig?: QueryConfig | null;
  /** Filters of the server's data service, joined with `filters`. */
  queryFilters?: unknown;
  /** Reads several models at once: `models` and `queryConfigs`, and `filters` as a list, by place. */
  multipleModels?: boolean;
  models?: BaseModelClass[];
  queryConfigs?: QueryConfig[];
  /** What such a read found: a store for each model name. */
  multipleModelsResult?: KeyedCollection<Store> | null;
  /** Of some records that are read the device may have only the names: what is empty there is unknown. */
  hasGaps?: boolean;
  /** Paging by the last identifier read; present but empty for the first page. */
  skipToken?: string | null;
  isCancelable?: boolean;
  cancellationId?: string | null;
  asyncQueueId?: string | null;
  suppressRequestEvents?: boolean;
  /** Keeps the statements out of the usage statistics. */
  disableLog?: boolean;
  /** Whether the lookup records are kept locally before the write. */
  shouldInsertLookups?: boolean;
  /** The server may have the new record that is written on the device, but not as it is by now. */
  isMaybeSent?: boolean;
  /** Whether the store ends after this load. */
  autoDestroy?: boolean;
}

/** An operation on the system's data, which measures its time. */
@published("Quovane.DataOperation", { also: ["DataOperation"] })
export class DataOperation extends Operation {
  declare config: DataOperationConfig;
  declare filters: Filter | null;
  performanceCounterKey: string | null = null;
  /** The milliseconds it took; 0 when it was never marked as started. */
  duration = 0;

  override setStarted(): void {
    super.setStarted();
    this.performanceCounterKey = performanceCounter.start();
  }

  override setCancelled(toldFailure?: unknown): void {
    if (this.performanceCounterKey) performanceCounter.remove(this.performanceCounterKey);
    super.setCancelled(toldFailure);
  }

  override setCompleted(): void {
    super.setCompleted();
    this.duration = this.performanceCounterKey ? performanceCounter.getDuration(this.performanceCounterKey) : 0;
  }
}
