import { run } from "../answer";
import { Base } from "../classes/base";
import { options } from "../classes/options";
import { published } from "../classes/publish";
import type { ModelClass, RecordModel } from "./record";

export type OperationAction = "read" | "create" | "update" | "destroy";

/** What a proxy found: `total` counts all pages, as far as paging needs to know. */
export interface ResultSet {
  records: RecordModel[];
  total?: number;
  count?: number;
  success?: boolean;
}

/** The fields of an operation; operations on the system's data have more. */
export interface OperationConfig {
  action?: OperationAction;
  model?: ModelClass | null;
  records?: RecordModel[];
  filters?: unknown;
  page?: number;
  start?: number;
  limit?: number;
  params?: Record<string, unknown>;
  sorters?: unknown;
  grouper?: unknown;
  addRecords?: boolean;
  keepsPlace?: boolean;
  /** Runs on `scope` when the work ended without an answer, with the failure of which the user is told already. */
  cancelled?: ((toldFailure?: unknown, operation?: Operation) => void) | null;
  scope?: unknown;
}

/** One piece of work for a proxy, which reports the outcome on it. */
@published("Quovane.Operation")
export class Operation extends options(Base, {
  action: "read" as OperationAction,
  model: null as ModelClass | null,
  /** The records to write; after a read those that were read. */
  records: [] as RecordModel[],
  filters: null as unknown,
  page: undefined as number | undefined,
  start: undefined as number | undefined,
  limit: undefined as number | undefined,
  params: {} as Record<string, unknown>,
  sorters: null as unknown,
  grouper: null as unknown,
  /** Whether a store adds the records read to those it holds. */
  addRecords: false,
  /** Whether the records held are read anew: who shows them leaves those in view where they are. */
  keepsPlace: false,
  resultSet: null as ResultSet | null,
}) {
  /** All that was given for the work, further settings included; it may be changed until the proxy takes the work up. */
  config: OperationConfig = {};
  started = false;
  completed = false;
  successful = false;
  error: unknown;

  override construct(config: this["config"]): void {
    this.config = { ...config };
    super.construct(config as Record<string, unknown>);
  }

  getConfig(): OperationConfig {
    return this.config;
  }

  setStarted(): void {
    this.started = true;
  }

  setCompleted(): void {
    this.completed = true;
  }

  setSuccessful(): void {
    this.successful = true;
  }

  setError(error: unknown): void {
    this.error = error;
    this.successful = false;
  }

  /** For a proxy that won't answer, since the work was cancelled. */
  setCancelled(toldFailure?: unknown): void {
    if (toldFailure !== undefined) this.setError(toldFailure);
    run(this.config.cancelled, this.config.scope, [toldFailure, this]);
  }

  getError(): unknown {
    return this.error;
  }

  wasSuccessful(): boolean {
    return this.successful;
  }

  /** Hands the result over: its records become the operation's. */
  updateResultSet(resultSet: ResultSet | null): void {
    if (resultSet) this.records = resultSet.records;
  }
}
