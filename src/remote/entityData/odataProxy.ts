/*
 * Turns read, count and write operations into requests for the server's entity data and hands the
 * answers back to the operation. Each kind of work is prepared at once and returned as a function
 * that sends it later, so a request reflects the moment at which the operation began. Writes of a
 * record take turns. One that ends without an answer is remembered by its record, and the next
 * write first asks whether it arrived, then sends what is still missing.
 */
import { Proxies } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { primaryColumnOf } from "#data/models/modelUtils";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { QueryConfig } from "#data/queries/queryConfig";
import { BaseOnlineProxy, type Work } from "#remote/proxies/baseOnlineProxy";
import { promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import type { OperationCallback } from "#toolkit/records/proxy";
import type { RecordModel } from "#toolkit/records/record";
import { sessionClock } from "../signIn/sessionClock";
import { completeQueries } from "./completeQuery";
import { Delivery } from "./delivery";
import { EntityData, type EntityRequestConfig } from "./entityData";
import { type Changes, RecordChanges } from "./recordChanges";
import { requestBuilder } from "./requestBuilder";
import { associationsOf, type Change, type EntityRequest } from "./requests";
import { type EntityAnswer, responseParser } from "./responseParser";
import { inTurn } from "./turns";

type Callback = OperationCallback | null | undefined;

/** Writes that had no answer, by their records: before the next one the server is asked whether they arrived. */
const unanswered = new WeakMap<RecordModel, ODataProxy>();

/** Reads and writes records at the server, as its entity data. Each operation is served by a copy of the proxy. */
@published("Quovane.ODataProxy", { type: Proxies.OData })
export class ODataProxy extends BaseOnlineProxy {
  /** Under this name an answer has its list of entities. */
  static RootProperty = "results";
  /** What the server was asked to change. */
  private changes: Changes = [];

  override read(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    this.serve(operation, callback, scope, (serving) => serving.beginRead());
  }

  override getTotalCount(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    this.serve(operation, callback, scope, (serving) => serving.beginCount());
  }

  override create(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    this.write(operation, callback, scope);
  }

  override update(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    this.write(operation, callback, scope);
  }

  /**
   * Two methods in one: with an operation it erases records, without one it takes the proxy itself
   * down.
   */
  override destroy(operation?: DataOperation, callback?: Callback, scope?: unknown): void {
    if (operation) this.write(operation, callback, scope);
    else super.destroy();
  }

  private write(operation: DataOperation, callback: Callback, scope: unknown): void {
    this.fire("beforerequest", operation);
    this.serve(operation, callback, scope, (serving) => serving.beginWrite());
    // Fires as soon as the work is handed over, not when the server has answered.
    this.fire("afterrequest", operation);
  }

  override init(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    super.init(operation, callback, scope);
    completeQueries(operation, this.model as BaseModelClass | null);
  }

  private get queryConfig(): QueryConfig {
    return this.served.config.queryConfig as QueryConfig;
  }

  private beginRead(): Work {
    const { served } = this;
    const { params, start: skip, limit: top, config } = served;
    const { multipleModels = false, queryConfig, queryConfigs, skipToken } = config;
    // The order of the two matters: with several models the queries are in queryConfigs, so the
    // single query is asked only when there is one model.
    const isBatchRequest = multipleModels || this.queryConfig.getIsBatch();
    // Set when one record is loaded by its identifier; undefined for a list.
    const record = params?.[primaryColumnOf(queryConfig?.modelName ?? "")];
    const request = requestBuilder.buildRequest({
      ...{ action: "read", isBatchRequest, params, record, queryConfig, skip, top, skipToken },
      ...(multipleModels ? { multipleModels, queryConfigs, filters: config.filters as Filter[] } : this.filters),
    });
    return async () => {
      const answer = await this.sendRequest(request, { isBatchRequest });
      // Must come before parsing: without UTC, moments are read with the session's offset, which
      // another page may have changed by a new sign-in.
      if (!applicationUtils.useUTC()) await sessionClock.refresh();
      responseParser.parseResponseToOperationResult(served, answer, isBatchRequest);
    };
  }

  private beginCount(): Work {
    const { served, queryConfig } = this;
    const isBatchRequest = queryConfig.getIsBatch();
    const modelName = queryConfig.modelName as string;
    const request = requestBuilder.buildRequestForCount({ modelName, isBatchRequest, ...this.filters });
    return async () => {
      // A count comes as bare digits, not as JSON, hence the other Accept header.
      const answer = await this.sendRequest(request, { isBatchRequest, headers: { Accept: "text/plain" } });
      responseParser.parseResponseToOperationResultForCount(served, answer, isBatchRequest);
    };
  }

  private get filters(): { filters: Filter | null } {
    const { filters } = this.served;
    return { filters: filters ? Filter.from(filters) : null };
  }

  private sendRequest(request: EntityRequest, more: Partial<EntityRequestConfig>): Promise<EntityAnswer> {
    const { asyncQueueId, cancellationId, isCancelable, suppressRequestEvents } = this.served.config;
    const given = { ...more, asyncQueueId, cancellationId, isCancelable, suppressRequestEvents };
    return promised((answers) => EntityData.sendRequest({ request, ...given, ...answers }));
  }

  /** The records first, then their files. */
  private beginWrite(): Work {
    const { records, queryConfig } = this;
    const action = this.served.action as Change;
    const changes = new RecordChanges(records, queryConfig, (...request) => this.sendRequest(...request));
    const [record] = records;
    if (action === "destroy") {
      // Listed now, not when its turn comes. An erase has no files to send and marks no values as
      // being written.
      const list = changes.list(action);
      return () => inTurn(record, () => this.make(changes, list));
    }
    const files = this.getBinaryDataConfigFromOperation();
    // When nothing but a file has changed, the record isn't written again. This is the case after
    // a save whose record arrived and whose upload failed: the next save sends the file alone.
    const isAboutFiles = files && action === "update" && !changes.isSet && !changes.hasChangedValues;
    const list = isAboutFiles ? null : changes.list(action);
    // Comes after the list is made, so that the list and the marks describe the same state; a
    // change made later stays a change.
    this.noteWrites();
    return () =>
      inTurn(record, async (isLater) => {
        // If another write of the record came first, the list from above may repeat or miss
        // something, so it is made anew from the record as it is now.
        if (isLater && list) await this.makeNow(changes);
        else if (list) await this.make(changes, list);
        // Not reached when the record's write throws, so no file is sent for a record that may not
        // exist.
        await this.sendFiles(files ?? []);
      });
  }

  /** What changes from now on isn't part of this write. */
  private noteWrites(): void {
    const { records, queryConfig } = this;
    this.startWrite(records);
    // Details travel with their record only in a batch; otherwise they aren't part of this write
    // and must stay changed.
    for (const record of queryConfig.getIsBatch() ? records : []) {
      for (const { association } of associationsOf(record.associations, queryConfig)) {
        const store = record.getAssociationStore(association.getName());
        this.startDetailsWrite(store, [...store.getNewRecords(), ...store.getUpdatedRecords()]);
      }
    }
  }

  private async make(changes: RecordChanges, list: Changes): Promise<void> {
    const [record] = this.records as [BaseModel];
    const isErased = this.served.action === "destroy";
    const earlier = unanswered.get(record);
    const delivery = new Delivery(earlier !== undefined);
    // Kept for a later write: if this one has no answer, that one asks the server whether exactly
    // these changes were made.
    this.changes = list;
    let hasArrived = false;
    try {
      // An erase doesn't ask, since it makes no difference to it whether the earlier changes
      // arrived.
      if (earlier && !isErased) hasArrived = await changes.areMade(earlier.changes);
      // It may still arrive after that.
      if (!hasArrived) hasArrived = await changes.make(list, delivery);
    } catch (error) {
      // If the write may be at the server, this proxy takes the place of the earlier one and keeps
      // its records marked. If it surely isn't, the marks are dropped and the changes count as
      // unsaved again.
      if (delivery.mayHaveArrived) {
        unanswered.set(record, this);
        this.missAnswer();
        earlier?.forgetRecords();
      } else this.forgetRecords();
      throw error;
    }
    // Must be done before makeRest, which comes back here through makeNow. With the old entry
    // still there, it would ask about the same write again and again.
    unanswered.delete(record);
    if (earlier && hasArrived && !isErased) await this.makeRest(changes, earlier);
    else earlier?.forgetRecords();
  }

  /** An earlier write has arrived after all: what changed since is left to be written. */
  private async makeRest(changes: RecordChanges, earlier: ODataProxy): Promise<void> {
    // This write's own list was never needed, so its marks go first. Then the earlier write is
    // settled as done, and what remains different is listed anew.
    this.forgetRecords();
    earlier.commitRecords();
    for (const record of this.records) record.commit();
    await this.makeNow(changes);
  }

  /** Writes the records as they are by now. */
  private async makeNow(changes: RecordChanges): Promise<void> {
    this.forgetRecords();
    const [record] = this.records as [BaseModel];
    if (record.isWritten()) record.commitWithAssociations();
    // Chosen afresh, because a record that was new may have been created by the write before. The
    // filter drops entries with empty data, such as { data: {} }, and keeps those without data.
    const list = changes
      .list(record.phantom ? "create" : "update")
      .filter(({ data }) => !data || Object.keys(data).length > 0);
    this.noteWrites();
    // Even with nothing left to change, an unanswered write has to be cleared up: the server may
    // hold a value that was taken back since.
    if (list.length > 0 || unanswered.has(record)) await this.make(changes, list);
  }
}
