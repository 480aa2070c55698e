import { Cloneable } from "#core/serializing/cloneable";
import { abstractCall } from "#toolkit/classes/define";
import { mix } from "#toolkit/classes/mixin";
import { published } from "#toolkit/classes/publish";
import { RecordsWrite } from "#toolkit/records/changes";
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
  /** What is being written, and the removed records of those stores that it erases. */
  private recordsWrite = new RecordsWrite();
  private erased: RecordModel[] = [];
  operation: DataOperation | null = null;
  callback: OperationCallback | null = null;
  scope: unknown = null;

  init(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.operation = operation;
    this.callback = callback ?? null;
    this.scope = scope ?? this;
  }

  /**
   * A copy that serves one operation: what it keeps belongs to that operation, also when the next one starts before its
   * answer.
   */
  protected copyForOperation(): this {
    const serving = Object.assign(Object.create(Object.getPrototypeOf(this)), this) as this;
    serving.startOver();
    return serving;
  }

  getTotalCount(_operation: DataOperation, _callback?: OperationCallback | null, _scope?: unknown): void {
    abstractCall(this, "getTotalCount");
  }

  /** Notes what a write contains, for a proxy that begins one. What changes later is left for the next. */
  protected startWrite(records: readonly RecordModel[]): void {
    for (const record of records) record.beginWrite(this.recordsWrite);
  }

  /** The same for the details in an association's store: those inserted or updated, and those that were removed. */
  protected startDetailsWrite(
    store: Store,
    records: readonly RecordModel[],
    removed: readonly RecordModel[] = store.getRemovedRecords(),
  ): void {
    this.startWrite(records);
    this.recordsToCommit.push(...records);
    this.assocStores.push(store);
    this.erased.push(...removed);
  }

  protected startOver(): void {
    this.recordsToCommit = [];
    this.assocStores = [];
    this.recordsWrite = new RecordsWrite();
    this.erased = [];
  }

  commitRecords(): void {
    const { recordsToCommit, assocStores, recordsWrite, erased } = this;
    recordsWrite.state = "arrived";
    this.startOver();
    for (const record of recordsToCommit) record.commit();
    for (const store of assocStores) store.clearRemovedRecords(erased);
  }

  /** Nobody knows whether the write has arrived: until that is found out, it counts neither as saved nor as failed. */
  protected missAnswer(): void {
    this.recordsWrite.state = "unanswered";
  }

  /** Ends a write that failed or was cancelled: nothing of it counts as saved. */
  protected forgetRecords(): void {
    this.recordsWrite.state = "failed";
    this.startOver();
  }
}
