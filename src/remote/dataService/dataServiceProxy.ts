/*
 * Turns operations on records into data service queries, and the answers back into records, stores
 * or a count. Operations pass through request or serve to a copy of the proxy, where init resets
 * the batch state and completes the query columns that the work then relies on. A read sends a
 * single select or a batch, and the answers of a batch are matched to their queries by position
 * alone. Writes to one root record go in turn; their queries are built when the turn comes, and a
 * map shared by the proxies remembers those that got no answer.
 */
import { InvalidParameterException } from "#core/failures/exceptions";
import { Proxies, QueryComparisonType, QueryLogicalOperatorType, QueryType } from "#core/vocabulary/enums";
import { FilterGroup } from "#data/dataService/filters";
import {
  type BaseQuery,
  BatchQuery,
  type DeleteQuery,
  InsertQuery,
  type SelectQuery,
  UpdateQuery,
} from "#data/dataService/queries";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import type { DataOperation } from "#data/proxies/dataOperation";
import { proxyUtils } from "#data/proxies/proxyUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import type { Association } from "#data/stores/association";
import { dataUtils } from "#data/utilities/dataUtils";
import { recordPageService } from "#database/services/recordPage";
import { classOf } from "#database/sql/models";
import { completeQueries } from "#remote/entityData/completeQuery";
import { associationsOf } from "#remote/entityData/requests";
import { inTurn } from "#remote/entityData/turns";
import { BaseOnlineProxy, type Work } from "#remote/proxies/baseOnlineProxy";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import type { HasManyAssociation } from "#toolkit/records/association";
import type { OperationCallback } from "#toolkit/records/proxy";
import type { RecordModel } from "#toolkit/records/record";
import { Store } from "#toolkit/records/store";
import { executeQuery } from "./execution";
import { countIn, type SelectResult } from "./queryAnswers";
import { keyFilter, QueryBuilder } from "./queryBuilder";
import { DataServiceQueryResponse } from "./queryResponse";
import { isRefusal, type RecordQuery, writeRecords } from "./recordWrite";
import "#data/dataService/queryFilterConverter";

type Callback = OperationCallback | null | undefined;

/** Writes that had no answer, by their records: the next one that has makes up for them. */
const unanswered = new WeakMap<BaseModel, readonly DataServiceProxy[]>();

/** Reads and writes records at the server through its data service. Each operation is served by a copy of the proxy. */
@published("Quovane.Proxy.DataService", { also: ["Quovane.DataServiceProxy"], type: Proxies.DataService })
export class DataServiceProxy extends BaseOnlineProxy {
  /** The queries of a batch that reads, in the order of its answers. */
  batchQueryConfigs: QueryConfig[] = [];
  /** Where in that batch the details of an association are. */
  associationsDataPosition: Record<string, number> = {};

  /**
   * The work is built from the serving copy that is passed in, not from this proxy, so positions
   * and results of one operation don't mix with those of another.
   */
  override read(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    this.request(operation, callback, scope, (serving) => () => serving.doRead());
  }

  override create(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    this.request(operation, callback, scope, (serving) => () => serving.executeInsertOrUpdateQuery());
  }

  override update(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    this.request(operation, callback, scope, (serving) => () => serving.executeInsertOrUpdateQuery());
  }

  /**
   * Two meanings share the name: with an operation the records are erased at the server, without
   * one the proxy itself is destroyed.
   */
  override destroy(operation?: DataOperation, callback?: Callback, scope?: unknown): void {
    if (operation) this.request(operation, callback, scope, (serving) => () => serving.doErase());
    else super.destroy();
  }

  /**
   * Goes to serve directly, so counting fires neither beforerequest nor afterrequest.
   */
  override getTotalCount(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    this.serve(operation, callback, scope, (serving) => async () => {
      serving.processCountResponse(
        (await serving.executeQuery(QueryType.Select, serving.createCountQuery())) as SelectResult,
      );
    });
  }

  /**
   * The work is not awaited here, so afterrequest tells that the operation was handed over, not
   * that an answer has come.
   */
  private request(operation: DataOperation, callback: Callback, scope: unknown, begin: (serving: this) => Work): void {
    this.fire("beforerequest", operation);
    this.serve(operation, callback, scope, begin);
    this.fire("afterrequest", operation);
  }

  /**
   * Positions left from an earlier operation would point into the wrong batch, hence the reset.
   * The skip token is looked at last and only for a single model, since it changes the one query
   * config that such an operation has.
   */
  override init(operation: DataOperation, callback?: Callback, scope?: unknown): void {
    super.init(operation, callback, scope);
    this.batchQueryConfigs = [];
    this.associationsDataPosition = {};
    this.initializeQueryConfigColumns();
    if (!this.isMultipleModels() && this.useSkipToken()) this.updateOperationUsingSkipToken();
  }

  /**
   * Queries are completed before the key column is added to each. An operation for several models
   * without query configs passes through with nothing to add.
   */
  initializeQueryConfigColumns(): void {
    completeQueries(this.served, this.model as BaseModelClass | null);
    const { queryConfigs = [] } = this.served.config;
    for (const queryConfig of this.isMultipleModels() ? queryConfigs : [this.getQueryConfig()]) {
      this.addDefaultQueryColumns(queryConfig);
    }
  }

  /** What every query asks for, whoever made it. */
  addDefaultQueryColumns(queryConfig: QueryConfig): void {
    queryConfig.addColumn(this.keyOf(queryConfig.modelName as string));
  }

  getRootRecord(): BaseModel | undefined {
    return this.records[0];
  }

  getQueryConfig(): QueryConfig {
    return this.served.config.queryConfig as QueryConfig;
  }

  getModelName(): string {
    return this.getQueryConfig().modelName as string;
  }

  isMultipleModels(): boolean {
    return this.served.config.multipleModels === true;
  }

  /**
   * The check for several models has to come first: those operations keep their configs in
   * queryConfigs, and the single config read on the right may be absent.
   */
  isBatch(): boolean {
    return this.isMultipleModels() || this.getQueryConfig().attachAssociations;
  }

  /** Pages may go by identifier: the first one has no token yet, but says so. */
  useSkipToken(): boolean {
    return this.served.config.skipToken !== undefined;
  }

  /**
   * A filter of the form key > token finds the next page only if rows are sorted by that key. The
   * offset is dropped because the filter already leaves out the earlier pages, and with both in
   * force rows would be skipped twice.
   */
  updateOperationUsingSkipToken(): void {
    this.getQueryConfig().setConfig({ orderByColumns: [this.keyOf(this.getModelName())] });
    this.served.start = undefined;
  }

  /**
   * Models that name no primary column fall back to "Id".
   */
  private keyOf(modelName: string): string {
    return classOf(modelName).PrimaryColumnName ?? "Id";
  }

  executeQuery(type: QueryType, query: BaseQuery | BatchQuery): Promise<unknown> {
    return executeQuery(type, { query, ...this.getRequestSettings() });
  }

  private getRequestSettings() {
    const { isCancelable, cancellationId, asyncQueueId, suppressRequestEvents } = this.served.config;
    return { isCancelable, cancellationId, asyncQueueId, suppressRequestEvents };
  }

  async doRead(): Promise<void> {
    if (!this.isBatch()) {
      this.processReadResponse(await this.executeQuery(QueryType.Select, this.createSelectQuery()));
      return;
    }
    const query = this.createBatchSelectQuery();
    // A batch without queries is not sent; an empty list of answers takes the usual path, so the
    // operation still gets its empty result.
    this.processReadResponse(query.queries?.length ? await this.executeQuery(QueryType.Batch, query) : []);
  }

  /**
   * Several models are tested first because isBatch is true for them too, and their answers go
   * into stores instead of the operation's records.
   */
  processReadResponse(answer: unknown): void {
    if (this.isMultipleModels()) this.processBatchSelectResponseForMultipleModels(answer as SelectResult[]);
    else if (this.isBatch()) this.processBatchSelectResponse(answer as SelectResult[]);
    else this.processSelectResponse(answer as SelectResult);
  }

  createSelectQuery(): SelectQuery {
    return this.getQueryBuilderForSelect().buildSelect();
  }

  /**
   * The null defaults stand in for undefined only. A start that was cleared for a skip token
   * therefore reaches the builder as a null offset.
   */
  getQueryBuilderForSelect(): QueryBuilder {
    const { limit: rowCount = null, start: rowsOffset = null } = this.served;
    return QueryBuilder.create({
      ...{ queryConfig: this.getQueryConfig(), filters: this.getFilters() },
      ...{ rowCount, rowsOffset },
    });
  }

  /**
   * Takes the filters of the read but neither its limit nor its offset, so the size of a page
   * doesn't cut the count.
   */
  createCountQuery(): SelectQuery {
    return QueryBuilder.create({ queryConfig: this.getQueryConfig(), filters: this.getFilters() }).buildCountSelect();
  }

  /**
   * A null skip token means the first page: rows are sorted by key but not filtered by it. Only a
   * token with a value adds the filter, which is why the two conditions are tested separately.
   */
  getFilters(): unknown {
    const { filters, config } = this.served;
    const merged = dataUtils.mergeToQueryFilters(filters, this.getModelName(), config.queryFilters);
    return this.useSkipToken() && config.skipToken ? this.addSkipTokenFilter(merged) : merged;
  }

  /** The given filters serve the next page as well, and stay as they are. */
  addSkipTokenFilter(filters: unknown): unknown {
    const key = this.keyOf(this.getModelName());
    const skipTokenFilter = keyFilter(key, this.served.config.skipToken, QueryComparisonType.Greater);
    if (!filters) return skipTokenFilter;
    // The token may join the existing items only in an enabled "and" group. Put into "a or b", it
    // would make "a or b or key > token" and let rows of earlier pages in again, so other filters
    // are nested whole in a new group.
    const isOpen =
      filters instanceof FilterGroup && filters.isEnabled && filters.logicalOperation === QueryLogicalOperatorType.And;
    if (!isOpen) return FilterGroup.create({ items: { parentFilter: filters, skipTokenFilter } });
    const { rootSchemaName, items } = filters;
    // The items are spread into a new object, and the token comes last so that it wins over an
    // item already kept under that name.
    return FilterGroup.create({ rootSchemaName, items: { ...items, skipTokenFilter } });
  }

  createBatchSelectQuery(): BatchQuery {
    return this.isMultipleModels()
      ? this.createBatchSelectQueryForMultipleModels()
      : this.createBatchSelectQueryForSingleModel();
  }

  createBatchSelectQueryForMultipleModels(): BatchQuery {
    this.batchQueryConfigs = this.served.config.queryConfigs ?? [];
    return BatchQuery.create({
      queries: this.batchQueryConfigs.map((queryConfig, place) =>
        this.createSelectQueryForMultipleModels(queryConfig, place),
      ),
    });
  }

  /**
   * Filters come as a list here, one entry for each query config at the same place, while limit
   * and offset apply to all the queries alike. A list that is missing or too short gives undefined
   * for that query.
   */
  createSelectQueryForMultipleModels(queryConfig: QueryConfig, place: number): SelectQuery {
    const { limit: rowCount = null, start: rowsOffset = null, filters } = this.served;
    const own = (filters as unknown as unknown[] | null)?.[place];
    const converted = dataUtils.convertToQueryFilters(own, queryConfig.modelName as string);
    return QueryBuilder.create({ queryConfig, filters: converted, rowCount, rowsOffset }).buildSelect();
  }

  /** The record, and after it the details of each association. */
  createBatchSelectQueryForSingleModel(): BatchQuery {
    // The record's own select has to be first: its answer is read from place 0, and the places of
    // the details are counted from there.
    const queries = [this.createSelectQuery()];
    this.batchQueryConfigs = [this.getQueryConfig()];
    this.addAssociationsSelectQueries(queries);
    return BatchQuery.create({ queries });
  }

  addAssociationsSelectQueries(queries: SelectQuery[]): void {
    const model = classOf(this.getModelName());
    for (const { association, queryConfig } of associationsOf(model.getAssociations(), this.getQueryConfig())) {
      // The length is read before the push, so it is the place the new query is about to take: 1
      // for the first association, 2 for the second. Config and query must be pushed together, or
      // answers would be read with the wrong config.
      this.associationsDataPosition[association.getName()] = queries.length;
      this.batchQueryConfigs.push(queryConfig);
      queries.push(this.createAssociationSelectQuery(association, queryConfig));
    }
  }

  /**
   * The number of details is limited by the top value in the page's paging settings for this
   * association; without such settings the row count is null.
   */
  createAssociationSelectQuery(association: HasManyAssociation, queryConfig: QueryConfig): SelectQuery {
    const { pagingConfig } = recordPageService().getColumnSetConfig(this.getModelName(), association.getName());
    const filters = this.createAssociationFilters(association);
    return QueryBuilder.create({ queryConfig, filters, rowCount: pagingConfig?.top ?? null }).buildSelect();
  }

  createAssociationFilters(association: HasManyAssociation): unknown {
    const { foreignKey, filters } = association as HasManyAssociation & Partial<Pick<Association, "filters">>;
    // The parent's key comes from the operation's params, because the parent is read in the same
    // batch and there is no record yet to take it from.
    const parentFilter = keyFilter(foreignKey, this.served.params[this.keyOf(this.getModelName())]);
    const detailFilters =
      filters && dataUtils.convertToQueryFilters(filters, association.getAssociatedModel().getName());
    return detailFilters ? FilterGroup.create({ items: { parentFilter, detailFilters } }) : parentFilter;
  }

  processSelectResponse(result: SelectResult): void {
    const records = DataServiceQueryResponse.createSelectRecords(result, this.getQueryConfig());
    this.setResult(records, proxyUtils.calculateTotalRecords(this.served, records.length));
  }

  processBatchSelectResponse(results: readonly SelectResult[]): void {
    // The first list gives the record and is cut off from the rest, so an association at place 1
    // finds its details at index 0 of what remains. That is the reason for position - 1 below.
    // Without a record the loop has nothing to go through, and the result is empty with a total of
    // 0.
    const [[record] = [], ...details] = DataServiceQueryResponse.createBatchRecords(results, this.batchQueryConfigs);
    for (const [name, position] of record ? Object.entries(this.associationsDataPosition) : []) {
      const store = (record as BaseModel).getAssociationStore(name);
      store.suspendEvents();
      store.add(details[position - 1] ?? []);
      store.resumeEvents(true);
    }
    this.setResult(record ? [record] : [], record ? 1 : 0);
  }

  /**
   * The outcome is a collection of stores under their model names, left on the operation's config;
   * setResult is not called. A query without a list of records still gets its store, an empty one.
   */
  processBatchSelectResponseForMultipleModels(results: readonly SelectResult[]): void {
    const stores = KeyedCollection.create() as KeyedCollection<Store>;
    const lists = DataServiceQueryResponse.createBatchRecords(results, this.batchQueryConfigs);
    for (const [place, { modelName }] of this.batchQueryConfigs.entries()) {
      const store = Store.create({ model: classOf(modelName) });
      store.add(lists[place] ?? []);
      stores.add(modelName as string, store);
    }
    this.served.config.multipleModelsResult = stores;
  }

  processCountResponse({ rows }: SelectResult): void {
    this.setResult([], countIn(rows));
  }

  /** The records first, then their files. A write that waited for an earlier one brings the records as they are by then. */
  executeInsertOrUpdateQuery(): Promise<void> {
    // Waiting can change what has to be sent. Say a create and a second write of the same new
    // record follow each other: by the time the second runs, the first may have inserted the
    // record, so phantom decides between insert and update and the operation's action no longer
    // counts.
    return inTurn(this.getRootRecord(), async (isLater) => {
      for (const record of isLater ? this.records : []) if (record.isWritten()) record.commitWithAssociations();
      // The list of files is taken before the write but sent only after it, so a write that throws
      // sends no files.
      const files = this.getBinaryDataConfigFromOperation() ?? [];
      const isNew = (record: BaseModel) => (isLater ? record.phantom : this.served.action === "create");
      await this.write(this.records.flatMap((record) => this.createRecordQueries(record, isNew(record))));
      await this.sendFiles(files);
    });
  }

  /** Only records are erased here, never all that some filters leave. */
  async doErase(): Promise<void> {
    if (!this.served.config.records) throw InvalidParameterException.create({ parameter: "records" });
    // A function rather than a list, so that the delete queries are made when the turn comes and
    // not while an earlier write is still under way.
    const changes = () => this.records.flatMap((record) => changesOf(this.createDeleteQuery(record), record));
    await inTurn(this.getRootRecord(), () => this.write(changes()));
  }

  /**
   * An error that is a refusal lets this proxy forget its records. Any other error leaves open
   * whether the server has written, so the proxy joins the list kept for the root record. If A and
   * then B get no answer, the list is A, B; when C succeeds, the entry is removed and both forget
   * their records. The error is thrown on in either case, which keeps the caller from going on to
   * the files.
   */
  private async write(changes: readonly RecordQuery[]): Promise<void> {
    const record = this.getRootRecord();
    if (!record) return;
    // Read before the write starts, and used afterwards both to extend the list and to settle it.
    const earlier = unanswered.get(record) ?? [];
    try {
      await writeRecords(record, changes, this.getRequestSettings());
    } catch (error) {
      if (isRefusal(error)) this.forgetRecords();
      else {
        this.missAnswer();
        unanswered.set(record, [...earlier, this]);
      }
      throw error;
    }
    unanswered.delete(record);
    for (const proxy of earlier) proxy.forgetRecords();
  }

  /** What has changed in a record and, where they are written with it, in its details. */
  private createRecordQueries(record: BaseModel, isNew: boolean): RecordQuery[] {
    // Details are written along only where the query config attaches associations; otherwise
    // changes in their stores stay unsent.
    const isWhole = this.getQueryConfig().attachAssociations;
    const query = isNew
      ? this[isWhole ? "createBatchInsertQuery" : "createInsertQuery"](record)
      : this[isWhole ? "createBatchUpdateQuery" : "createUpdateQuery"](record);
    this.startWrite([record]);
    for (const [store] of isWhole ? this.detailsOf(record) : []) {
      this.startDetailsWrite(store, [...store.getNewRecords(), ...store.getUpdatedRecords()]);
    }
    return changesOf(query, record);
  }

  private detailsOf(record: BaseModel): [store: Store, queryConfig: QueryConfig][] {
    return associationsOf(record.associations, this.getQueryConfig()).map(({ association, queryConfig }) => [
      record.getAssociationStore(association.getName()),
      queryConfig,
    ]);
  }

  createInsertQuery(record = this.getRootRecord() as BaseModel): InsertQuery {
    return this.createInsertQueryByParams(this.getQueryConfig(), record);
  }

  createUpdateQuery(record = this.getRootRecord() as BaseModel): UpdateQuery {
    return this.createUpdateQueryByParams(this.getQueryConfig(), record);
  }

  createDeleteQuery(record = this.getRootRecord() as BaseModel): DeleteQuery {
    return this.createDeleteQueryByParams(this.getQueryConfig(), record);
  }

  /**
   * Registering the query with its builder matters for details: changesOf finds through it which
   * record a query belongs to. A query made without madeBy is counted as the root record's.
   */
  createInsertQueryByParams(queryConfig: QueryConfig, record: BaseModel): InsertQuery {
    const builder = QueryBuilder.create({ queryConfig, record });
    return madeBy(builder, builder.buildInsert());
  }

  createUpdateQueryByParams(queryConfig: QueryConfig, record: BaseModel): UpdateQuery {
    const builder = QueryBuilder.create({ queryConfig, record });
    return madeBy(builder, builder.buildUpdate());
  }

  createDeleteQueryByParams(queryConfig: QueryConfig, record: BaseModel): DeleteQuery {
    const builder = QueryBuilder.create({ queryConfig, record });
    return madeBy(builder, builder.buildDelete());
  }

  /**
   * The record's own insert goes ahead of the queries for its details, which refer to it by
   * foreign key.
   */
  createBatchInsertQuery(record = this.getRootRecord() as BaseModel): BatchQuery {
    const queries: BaseQuery[] = [this.createInsertQuery(record)];
    this.addAssociationsInsertQueries(queries, record);
    return BatchQuery.create({ queries });
  }

  createBatchUpdateQuery(record = this.getRootRecord() as BaseModel): BatchQuery {
    const queries: BaseQuery[] = [this.createUpdateQuery(record)];
    this.addAssociationsUpdateQueries(queries, record);
    return BatchQuery.create({ queries });
  }

  /** A new record may have taken over details that the server knows. */
  addAssociationsInsertQueries(queries: BaseQuery[], record: BaseModel): void {
    this.addAssociationsUpdateQueries(queries, record);
  }

  /**
   * Each association adds its new, updated and removed details in this order, behind the query
   * already in the list.
   */
  addAssociationsUpdateQueries(queries: BaseQuery[], record: BaseModel): void {
    for (const [store, queryConfig] of this.detailsOf(record)) {
      this.addAssocNewRecordsQueries(queries, store, queryConfig);
      this.addAssocUpdatedRecordsQueries(queries, store, queryConfig);
      this.addAssocRemovedRecordsQueries(queries, store, queryConfig);
    }
  }

  addAssocNewRecordsQueries(queries: BaseQuery[], store: Store, queryConfig: QueryConfig): void {
    queries.push(...modelsOf(store.getNewRecords()).map((each) => this.createInsertQueryByParams(queryConfig, each)));
  }

  addAssocUpdatedRecordsQueries(queries: BaseQuery[], store: Store, queryConfig: QueryConfig): void {
    const updated = modelsOf(store.getUpdatedRecords());
    queries.push(...updated.map((each) => this.createUpdateQueryByParams(queryConfig, each)));
  }

  addAssocRemovedRecordsQueries(queries: BaseQuery[], store: Store, queryConfig: QueryConfig): void {
    const removed = modelsOf(store.getRemovedRecords());
    queries.push(...removed.map((each) => this.createDeleteQueryByParams(queryConfig, each)));
  }
}

/** Who made a query that writes a record. */
const builders = new WeakMap<BaseQuery, QueryBuilder>();

/**
 * Gives back the same query object, which has to stay the key: a copy made later would not be
 * found. The weak map lets the builder go once the query is no longer in use.
 */
function madeBy<Query extends BaseQuery>(builder: QueryBuilder, query: Query): Query {
  builders.set(query, builder);
  return query;
}

/** The changes that queries make; none where only files have changed. A query of a script's own belongs to the record. */
function changesOf(query: BaseQuery | BatchQuery, root: BaseModel): RecordQuery[] {
  // Updates without column values are dropped, while inserts and deletes stay even if they carry
  // none. A batch with an unchanged record and one new detail thus gives a single change, with the
  // detail as its record. Where everything is dropped the list is empty, and write still passes it
  // on.
  const queries = query instanceof BatchQuery ? (query.queries ?? []) : [query];
  return queries
    .filter((each) => !(each instanceof UpdateQuery) || each.columnValues.getCount() > 0)
    .map((each) => {
      const builder = builders.get(each);
      const record = builder?.record ?? root;
      // The builder goes along with inserts alone; updates and deletes carry just the record and
      // the query.
      return { record, query: each, ...(builder && each instanceof InsertQuery && { builder }) };
    });
}

/**
 * Changes the type only; the records are neither checked nor copied.
 */
const modelsOf = (records: readonly RecordModel[]) => records as readonly BaseModel[];
