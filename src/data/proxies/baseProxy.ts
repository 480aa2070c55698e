import { Cloneable } from "#core/serializing/cloneable";
import { abstractCall } from "#toolkit/classes/define";
import { mix } from "#toolkit/classes/mixin";
import { published } from "#toolkit/classes/publish";
import { DataProxy, type OperationCallback } from "#toolkit/records/proxy";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import type { DataOperation } from "./dataOperation";

/** What all proxies of the system share. One serves one operation at a time. */
@published("Quovane.Proxy.BaseProxy")
export class BaseProxy extends mix(DataProxy, Cloneable) {
  /** The records of associations that the write contains; committed when it succeeds. */
  recordsToCommit: RecordModel[] = [];
  /** The stores of those associations; they forget their removed records then. */
  assocStores: Store[] = [];
  operation: DataOperation | null = null;
  callback: OperationCallback | null = null;
  scope: unknown = null;

  init(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.operation = operation;
    this.callback = callback ?? null;
    this.scope = scope ?? this;
  }

  getTotalCount(_operation: DataOperation, _callback?: OperationCallback | null, _scope?: unknown): void {
    abstractCall(this, "getTotalCount");
  }

  commitRecords(): void {
    const { recordsToCommit, assocStores } = this;
    this.recordsToCommit = [];
    this.assocStores = [];
    for (const record of recordsToCommit) record.commit();
    for (const store of assocStores) store.clearRemovedRecords();
  }
}
