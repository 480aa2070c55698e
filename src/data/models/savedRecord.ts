/*
 * Wraps the saving and erasing of one record in the event handlers of its model. A write first
 * settles its proxy and collects the changed details, then runs the handlers before the write;
 * their success lets the inherited `save` or `erase` send the request. When that succeeds, the
 * handlers after the write run, and the caller's `success` comes last. The collected details stay
 * on the record between these steps, so each write has to begin with `save` or `erase`, not with
 * `doSave` or `doErase`. Erasing rows by filters goes straight to a proxy instead.
 */
import { featureUtils } from "#core/application/featureUtils";
import type { Exception } from "#core/failures/exception";
import { type ModelEvent, ModelEvents, Proxies } from "#core/vocabulary/enums";
import type { DataOperation, DataOperationConfig } from "#data/proxies/dataOperation";
import { proxyChoice } from "#data/proxies/proxyChoice";
import { noteTold } from "#data/proxies/toldRecords";
import { QueryConfig } from "#data/queries/queryConfig";
import { modelCacheService } from "#data/services/modelCache";
import { run } from "#toolkit/answer";
import { createProxy } from "#toolkit/records/proxy";
import type { RecordAnswers } from "#toolkit/records/record";
import { type AssociatedRecords, associatedRecordsOf } from "./associatedRecords";
import type { BaseModel } from "./baseModel";
import { EventManager } from "./eventManager";
import { ModelRecord } from "./modelRecord";

/** How a record is written: `success` gets the record and the operation, `failure` the exception. */
export interface WriteConfig extends DataOperationConfig {
  success?: ((record: ModelRecord, operation: DataOperation) => void) | null;
  /**
   * Also gets what a handler after the write reports, so a failure doesn't prove that nothing was
   * written.
   */
  failure?: ((exception: Exception) => void) | null;
  /** Runs when the request has been sent, before its answer. */
  afterRequest?: ((operation: DataOperation) => void) | null;
  /**
   * The `this` of the callbacks, unless `save` or `erase` gets a scope of its own.
   */
  scope?: unknown;
}

export interface EraseRowsConfig extends DataOperationConfig {
  queryConfig: QueryConfig;
  proxy?: string | null;
  success?: ((operation: DataOperation) => void) | null;
  failure?: ((exception: Exception) => void) | null;
  scope?: unknown;
}

/** A record that is written and erased with the events of its model. */
export class SavedRecord extends ModelRecord {
  /**
   * Only declared, so that no field of the instance hides the null on the prototype.
   */
  declare private associatedRecords: Record<string, AssociatedRecords> | null;

  /** The changes among the details when the last save or erase began. */
  getAssociatedRecords(): Record<string, AssociatedRecords> | null {
    return this.associatedRecords;
  }

  /**
   * Without changes this is null, not an empty object.
   */
  setAssociatedRecordsByQueryConfig(queryConfig: QueryConfig | null | undefined): void {
    const changes = associatedRecordsOf(this, queryConfig);
    this.associatedRecords = changes.length > 0 ? Object.fromEntries(changes) : null;
  }

  /** Chooses the proxy of a write. The data service is left for OData unless it may write. */
  setProxyForNotReadOperations({ queryConfig }: WriteConfig): void {
    let name = this.chooseProxy(queryConfig);
    if (name === Proxies.DataService && !featureUtils.useDataServiceChangeOperations()) {
      name = Proxies.OData;
      // The caller's configuration is changed too, and names OData after the write.
      if (queryConfig) queryConfig.onlineProxy = name;
    }
    // Without a name the record keeps the proxy it has.
    if (name) this.setProxy(name);
  }

  /**
   * A proxy type set on the record itself outranks the online mode and the query.
   */
  private chooseProxy(queryConfig: QueryConfig | null | undefined): string | null {
    return this.proxyType ? proxyChoice().getProxyByType(this.proxyType) : this.self.getProxyByOnlineMode(queryConfig);
  }

  override save(config: WriteConfig, scope?: unknown): void {
    this.prepareWrite(config);
    const event = this.phantom ? ModelEvents.BeforeInsert : ModelEvents.BeforeUpdate;
    this.executeBeforeEventHandlers(config, scope, event, () => this.doSave(config, scope));
  }

  /**
   * A given configuration is completed in place. The default query names the model, because a
   * query without it runs no events.
   */
  override erase(given?: WriteConfig | null, scope?: unknown): void {
    const config = given ?? {};
    config.queryConfig ??= QueryConfig.create({ modelName: this.modelName });
    this.prepareWrite(config);
    this.executeBeforeEventHandlers(config, scope, ModelEvents.BeforeDelete, () => this.doErase(config, scope));
  }

  /**
   * Runs before the first handler. The details are not collected again for the steps after the
   * write.
   */
  private prepareWrite(config: WriteConfig): void {
    this.setProxyForNotReadOperations(config);
    this.setAssociatedRecordsByQueryConfig(config.queryConfig);
  }

  executeBeforeEventHandlers(config: WriteConfig, scope: unknown, event: ModelEvent, callback: () => void): void {
    this.executeEventHandlers(event, config, scope, callback);
  }

  /**
   * An explicit scope wins over the one in the configuration. `success` gets none, as it is a
   * closure of this class.
   */
  private executeEventHandlers(event: ModelEvent, config: WriteConfig, scope: unknown, success: () => void): void {
    const queryConfig = config.queryConfig ?? QueryConfig.create();
    const failure = (exception: Exception) => run(config.failure, scope ?? config.scope, [exception]);
    const cancelled = () => run(config.cancelled, scope ?? config.scope, []);
    EventManager.executeEventHandlers({ records: [this], event, queryConfig, success, failure, cancelled });
  }

  /** What the write answers: the device's copies and the handlers of the event after it come first. */
  getOperationConfig(config: WriteConfig, scope: unknown, afterEvent: ModelEvent): RecordAnswers {
    // Has to happen before the request: it reads `phantom`, which the commit of a written record
    // ends.
    const follow = this.noteForCopies(config, afterEvent);
    return {
      ...config,
      // Stands after the spread, so it replaces the caller's `success`, which the inner closure
      // runs later. Settings such as `afterRequest` pass through unchanged.
      success: (record: ModelRecord, operation: DataOperation) => {
        const goOn = () =>
          this.executeEventHandlers(afterEvent, config, scope, () => {
            run(config.success, scope ?? config.scope, [record, operation]);
          });
        // A rejected promise goes on as well: trouble with the device's copies doesn't hold back
        // the events or the caller's answer.
        if (follow) void follow().then(goOn, goOn);
        else goOn();
      },
      failure: (_record: unknown, operation: DataOperation) => {
        run(config.failure, scope ?? config.scope, [operation.getError()]);
      },
    };
  }

  /** What the device has to do after a write of which the server is told. Exports tell it what stands there already. */
  private noteForCopies({ queryConfig }: WriteConfig, afterEvent: ModelEvent): (() => Promise<void>) | null {
    if (!queryConfig || queryConfig.suspendModelEvents || !modelCacheService().isEnabled()) return null;
    const proxy = this.chooseProxy(queryConfig);
    // A write through the offline proxy reaches the device anyway, so there is nothing to note.
    if (!proxy || proxy === proxyChoice().getOfflineProxy()) return null;
    const action = afterEvent === ModelEvents.AfterDelete ? "destroy" : this.phantom ? "create" : "update";
    // Details count only in a batch; otherwise the record is noted alone.
    const details = queryConfig.getIsBatch() ? Object.values(this.associatedRecords ?? {}) : [];
    return noteTold(action, this as unknown as BaseModel, queryConfig, details);
  }

  /**
   * The event is chosen before sending. A new record gives AfterInsert here, but would give
   * AfterUpdate once it is committed.
   */
  doSave(config: WriteConfig, scope?: unknown): void {
    const event = this.phantom ? ModelEvents.AfterInsert : ModelEvents.AfterUpdate;
    super.save(this.getOperationConfig(config, scope, event), scope);
  }

  doErase(config: WriteConfig, scope?: unknown): void {
    super.erase(this.getOperationConfig(config, scope, ModelEvents.AfterDelete), scope);
  }

  afterSaveHandler(operation: DataOperation): void {
    this.fire("aftersaverequest", operation);
  }

  /** Erases the rows that the filters select, or all, without events and without entries in the change log. */
  static erase(config: EraseRowsConfig): void {
    const { queryConfig, filters, isCancelable, cancelled, scope } = config;
    // Set on the caller's own query configuration, where it remains afterwards.
    queryConfig.isLogged = false;
    // `success` and `failure` are left out, because the callback below runs them itself.
    const settings = { queryConfig, filters, isCancelable, cancelled, scope };
    const operation = this.createOperation({ action: "destroy", model: this, ...settings });
    const proxy = config.proxy ? createProxy(config.proxy, this) : this.getProxy();
    proxy.destroy(operation, () => {
      if (operation.successful) run(config.success, scope, [operation]);
      else run(config.failure, scope, [operation.getError()]);
    });
  }
}

// One null for all records; the first write gives a record its own value.
Object.assign(SavedRecord.prototype, { associatedRecords: null });
