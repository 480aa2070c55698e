/*
 * Queues the handlers registered for an event, runs them in turn and reports one outcome.
 * `executeEventHandlers` resets the state, `prepareEventHandlers` fills the queue from the records
 * and, for a batch, from their changed details, and `executeEventHandlersSynchronously` works
 * through it. Handlers may answer at once or later; the run then resumes at the next place. Queue,
 * failures and config are fields of the instance, so one instance can serve only one run at a
 * time.
 */
import { createDefaultException } from "#core/failures/create";
import { createExceptionByError, Exception } from "#core/failures/exception";
import { type ModelEvent, ModelEvents } from "#core/vocabulary/enums";
import type { QueryConfig } from "#data/queries/queryConfig";
import { callScript, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { Operation } from "#toolkit/records/operation";
import type { RecordModel } from "#toolkit/records/record";
import { type AssociatedRecords, associatedRecordsOf } from "./associatedRecords";
import { hold } from "./holds";
import { type ModelEventHandler, modelSettings } from "./modelSettings";

export interface EventConfig {
  records: readonly RecordModel[];
  event: ModelEvent;
  queryConfig: QueryConfig;
  success?: (() => void) | null;
  failure?: ((exception: Exception) => void) | null;
  /** Runs when a handler's work was cancelled: the others don't run any more. */
  cancelled?: (() => void) | null;
  scope?: unknown;
}

interface Call {
  handler: ModelEventHandler;
  record: RecordModel;
  event: ModelEvent;
}

type Model = { getName(): string } | string;

const { BeforeInsert, BeforeUpdate, BeforeDelete, AfterInsert, AfterUpdate, AfterDelete } = ModelEvents;

/**
 * Runs what was registered for the events of models, one handler after another. A handler runs on the record and gets
 * (`success`, `failure`, `cancelled` and `scope`; `event`, `queryConfig` and `record`). All run; the first failure is the outcome.
 */
@published("Quovane.model.EventManager", { also: ["Quovane.ModelEventManager", "Quovane.model.BaseModelEventManager"] })
export class EventManager extends Base {
  private calls: Call[] = [];
  private failures: Exception[] = [];
  private config: EventConfig | null = null;

  /**
   * Each run gets its own manager, because a run that waits for a late handler still needs its
   * queue and config.
   */
  static executeEventHandlers(config: EventConfig): void {
    this.create().executeEventHandlers(config);
  }

  /**
   * Stored in the settings of the model under event and name; `removeHandler` needs the same two
   * to find it again.
   */
  static addHandler(model: Model, event: ModelEvent, name: string, handler: ModelEventHandler): void {
    modelSettings(model).addModelEventHandler?.(event, name, handler);
  }

  static removeHandler(model: Model, event: ModelEvent, name: string): void {
    modelSettings(model).removeModelEventHandler?.(event, name);
  }

  /** For classes that have handlers of their own. */
  static addDefaultHandlers(): void {}

  addEventHandler(handler: ModelEventHandler, record: RecordModel, event: ModelEvent): void {
    this.calls.push({ handler, record, event });
  }

  /**
   * Goes record by record: with records r1 and r2 and handlers a and b the order is r1 a, r1 b, r2
   * a, r2 b. Without a model name nothing is queued.
   */
  addEventHandlersForRecords(records: readonly RecordModel[], event: ModelEvent, modelName: string | null): void {
    const handlers = modelName ? modelSettings(modelName).getModelEventHandlers?.(event) : undefined;
    for (const record of records) {
      for (const handler of Object.values(handlers ?? {})) this.addEventHandler(handler, record, event);
    }
  }

  isBeforeEvent(event: ModelEvent): boolean {
    return event === BeforeInsert || event === BeforeUpdate || event === BeforeDelete;
  }

  isUpdateEvent(event: ModelEvent): boolean {
    return event === BeforeUpdate || event === AfterUpdate;
  }

  isDeleteEvent(event: ModelEvent): boolean {
    return event === BeforeDelete || event === AfterDelete;
  }

  /**
   * Translates the event of the main record into that of its details. On `BeforeUpdate`, new
   * details get `BeforeInsert` and changed ones `BeforeUpdate`; on an insert only the new ones are
   * taken, on a delete only the removed ones.
   */
  addEventHandlersForAssociation(changes: AssociatedRecords, event: ModelEvent, modelName: string): void {
    if (this.isDeleteEvent(event)) {
      this.addEventHandlersForRecords(changes.removedRecords, event, modelName);
      return;
    }
    const insert = this.isBeforeEvent(event) ? BeforeInsert : AfterInsert;
    this.addEventHandlersForRecords(changes.newRecords, insert, modelName);
    if (this.isUpdateEvent(event)) this.addEventHandlersForRecords(changes.updatedRecords, event, modelName);
  }

  /**
   * The handlers of a record come before those of its details, and both before those of the next
   * record.
   */
  prepareEventHandlers({ records, event, queryConfig }: EventConfig): void {
    for (const record of records) {
      this.addEventHandlersForRecords([record], event, queryConfig.modelName);
      if (!queryConfig.getIsBatch()) continue;
      for (const [modelName, changes] of this.getAssocStores(record, queryConfig)) {
        this.addEventHandlersForAssociation(changes, event, modelName);
      }
    }
  }

  /** The changes among the record's details as they were when its save began; without one, as they are. */
  getAssocStores(record: RecordModel, queryConfig: QueryConfig): [modelName: string, changes: AssociatedRecords][] {
    const saved = record as { getAssociatedRecords?(): Record<string, AssociatedRecords> | null };
    const captured = saved.getAssociatedRecords?.();
    return captured ? Object.entries(captured) : associatedRecordsOf(record, queryConfig);
  }

  callSuccess(): void {
    run(this.config?.success, this.config?.scope, []);
  }

  executeEventHandlers(config: EventConfig): void {
    this.calls = [];
    this.failures = [];
    this.config = config;
    // The first record decides for all, so the records of one run are expected to share a model.
    // With no records, a system model other than "ProductBasket" or suspended events, the queue
    // stays empty and `success` follows directly.
    const [first] = config.records;
    const model = first?.self as { IsSystem?: boolean; getName(): string } | undefined;
    const isSilent = !model || (model.IsSystem && model.getName() !== "ProductBasket");
    if (!isSilent && !config.queryConfig.suspendModelEvents) this.prepareEventHandlers(config);
    this.executeEventHandlersSynchronously();
  }

  /** Runs the handlers from one place on. One that answers later is waited for. */
  executeEventHandlersSynchronously(place = 0): void {
    // Answers given during the call are handled by this loop, without recursion. If of three
    // handlers the second answers late, the loop is left at place 1 and the answer starts a new
    // one at place 2.
    for (let next = place; next < this.calls.length; next++) {
      // `hasEnded` is set by an answer or a cancellation, `hasAnswered` only by success or
      // failure, and `isLate` once the call of the handler has returned.
      let hasEnded = false;
      let hasAnswered = false;
      let isLate = false;
      let release = () => {};
      const goOn = () => {
        // Only the first end counts: a handler that calls `success` twice would otherwise run the
        // rest of the queue twice.
        if (hasEnded) return;
        hasEnded = hasAnswered = true;
        release();
        if (isLate) this.executeEventHandlersSynchronously(next + 1);
      };
      const cancelled = () => {
        if (hasEnded) return;
        // `hasAnswered` stays false, so the loop stops as well, and neither `success` nor
        // `failure` of the config is called.
        hasEnded = true;
        release();
        run(this.config?.cancelled, this.config?.scope, []);
      };
      this.callHandler(this.calls[next] as Call, goOn, cancelled);
      // Has to come after the call. An answer given during it must find false, or both `goOn` and
      // the loop would run the remaining handlers.
      isLate = true;
      // Registers the wait only for a handler that is still open. Ending the hold from outside
      // cancels the run in the same way as the handler itself can.
      if (!hasEnded) release = hold(this.config?.records ?? [], cancelled);
      // Either the handler is still open and `goOn` will resume, or it was cancelled and nothing
      // more is to run.
      if (!hasAnswered) return;
    }
    const [failure] = this.failures;
    if (failure) run(this.config?.failure, this.config?.scope, [failure]);
    else this.callSuccess();
  }

  private callHandler({ handler, record, event }: Call, goOn: () => void, cancelled: () => void): void {
    const failure = (error?: unknown, operation?: Operation) => {
      // Noted before going on, because `goOn` may run the rest of the queue and report the outcome
      // before it returns. A failure doesn't keep later handlers from running.
      this.failures.push(toException(error, operation));
      goOn();
    };
    callScript({ success: goOn, failure, cancelled }, (answers) =>
      handler.call(record, { ...answers, scope: this }, { event, queryConfig: this.config?.queryConfig, record }),
    );
  }
}

/**
 * Tries the most specific source first: an exception as it is, a text, anything with a text as its
 * `message`, then the error of the operation. A handler can so pass on the arguments of a failed
 * load, where the first one says nothing about the reason. If none of them helps, a default
 * exception is used, so a failure always has one.
 */
function toException(error: unknown, operation: Operation | undefined): Exception {
  if (error instanceof Exception) return error;
  if (typeof error === "string") return createExceptionByError(error);
  const { message, stack } = (error ?? {}) as { message?: unknown; stack?: string };
  // An error of another script context is no instance of this one's class.
  if (typeof message === "string") return createExceptionByError({ message, ...(stack !== undefined && { stack }) });
  const reason = operation?.getError();
  return reason instanceof Exception ? reason : createDefaultException();
}
