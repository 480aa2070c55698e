/*
 * Turns read and count operations into SELECT statements, runs them through the database executor
 * and converts the rows back into records. An operation is served on a copy of the proxy, which
 * holds its parameters, statements and column maps while the asynchronous work is under way. The
 * order matters: the parameters are taken over first, then the statements are built, then they run
 * as one transaction, and last the results are converted. A read adds a column map along with its
 * statement, and the conversion finds that map again by the position of the result. Success and
 * failure both end in the operation's callback, cancellation does not.
 */
import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { ColumnExpressionFunctionAlias } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { BaseProxy } from "#data/proxies/baseProxy";
import type { DataOperation } from "#data/proxies/dataOperation";
import { proxyUtils } from "#data/proxies/proxyUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { recordPageService } from "#database/services/recordPage";
import { run } from "#toolkit/answer";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import type { HasManyAssociation } from "#toolkit/records/association";
import type { OperationAction, ResultSet } from "#toolkit/records/operation";
import type { OperationCallback } from "#toolkit/records/proxy";
import type { RecordModel } from "#toolkit/records/record";
import { Store } from "#toolkit/records/store";
import { dbExecutor, type Row, type StatementResult } from "../executor";
import { rowsOf } from "../runSqls";
import { countExpression } from "../sql/aliasManager";
import { type ColumnMap, SelectBuilder } from "../sql/selectBuilder";
import { toException, toProxyException } from "./failures";
import { rowConverter } from "./rowConverter";

export interface Paging {
  start?: number;
  limit: number;
  page?: number;
}

/** Where one result's values are: of the main model, or of an association's. */
interface ResultMap {
  columnMap: ColumnMap;
  association?: string;
}

/**
 * Parallel lists: the model, query config and filter at one index describe one statement. A filter
 * may be missing, a query config may not.
 */
interface SeveralModels {
  models: BaseModelClass[];
  queryConfigs: QueryConfig[];
  filters: (Filter | null | undefined)[] | null | undefined;
}

/**
 * Fills the given result set in place. If it throws, the operation ends as failed although the
 * statements succeeded.
 */
type Finish = (results: StatementResult[], resultSet: ResultSet) => void;

/** The reading half of the offline proxy. Each operation is served by a copy of the proxy. */
export class OfflineReader extends BaseProxy {
  modelClass!: BaseModelClass;
  idProperty = "";
  params: Record<string, unknown> = {};
  /**
   * The primary key's value among the operation's params, undefined if they lack it; a batch read
   * ties the details to their owner with it.
   */
  recordId: unknown;
  records: RecordModel[] = [];
  filters: Filter | null = null;
  queryConfig!: QueryConfig;
  action: OperationAction = "read";
  isBatch = false;
  limit: Paging | null = null;
  /** One for each statement of a read, in order. */
  columnMaps: ResultMap[] = [];
  multipleModels: SeveralModels | null = null;
  sqls: string[] = [];

  /**
   * Does an operation: `build` gathers its statements and answers who takes their results over. What it throws fails the
   * operation; answers whether the statements were handed over.
   */
  protected serve(
    operation: DataOperation,
    callback: OperationCallback | null | undefined,
    scope: unknown,
    build: (serving: this) => Finish | null,
  ): boolean {
    const serving = this.copyForOperation();
    // New arrays, not emptied ones, so that nothing is added to or removed from arrays the copied
    // proxy may still hold.
    serving.columnMaps = [];
    serving.sqls = [];
    // This stands before the try, so what it throws reaches the caller instead of failing the
    // operation. A missing scope becomes the original proxy, not the copy.
    serving.init(operation, callback, scope ?? this);
    try {
      serving.initActionParams(operation);
      const finish = build(serving);
      serving.transaction(operation, serving.sqls, finish, serving.callback, serving.scope);
      return true;
    } catch (error) {
      const exception = toException(error);
      logger.error(exception);
      serving.fail(operation, exception);
      return false;
    }
  }

  initActionParams(operation: DataOperation): void {
    const { config, params, start, limit, page } = operation;
    // Kept because the conversion of the results reads and writes the operation's config long
    // after this call.
    this.operation = operation;
    this.multipleModels = null;
    if (config.multipleModels) {
      const { models = [], queryConfigs = [], filters } = config;
      this.multipleModels = { models, queryConfigs, filters: filters as SeveralModels["filters"] };
      // The fields for a single model are not set in this case, so code that serves a read has to
      // test multipleModels before it uses them.
      return;
    }
    this.modelClass = (operation.model ?? this.model) as BaseModelClass;
    this.params = params ?? {};
    this.idProperty = this.modelClass.PrimaryColumnName ?? "";
    this.queryConfig = config.queryConfig ?? QueryConfig.create({ modelName: this.modelClass.getName() });
    this.addAllColumns(this.queryConfig, this.modelClass);
    // A limit of 0 counts as no limit, and start and page are then dropped as well.
    this.limit = limit ? { limit, ...(start !== undefined && { start }), ...(page !== undefined && { page }) } : null;
    this.records = operation.records ?? [];
    this.recordId = this.params[this.idProperty];
    this.filters = operation.filters ? Filter.from(operation.filters) : null;
    this.action = operation.action;
    this.isBatch = this.queryConfig.getIsBatch();
  }

  /** A query that names no columns stands for all of the model's. */
  protected addAllColumns(queryConfig: QueryConfig, model: BaseModelClass): void {
    // Changes the config in place, so one passed in by the caller keeps the added columns after
    // the operation.
    if (queryConfig.columns.length === 0) queryConfig.columns = model.getColumnNames();
  }

  /**
   * The choice between the three kinds of statement has its counterpart in
   * processTransactionReadResult; a new kind needs a branch in both.
   */
  override read(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.serve(operation, callback, scope, (serving) => {
      if (serving.multipleModels) serving.buildSqlForMultipleModels(serving.multipleModels);
      else if (serving.isBatch) serving.buildBatchSqlForReadAction();
      else serving.buildMainSelectSql();
      return (...results) => serving.processTransactionReadResult(...results);
    });
  }

  override getTotalCount(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.serve(operation, callback, scope, (serving) => {
      // A clone, because the columns are emptied next and the operation's own config must keep
      // them.
      const queryConfig = serving.queryConfig.clone();
      queryConfig.columns = [];
      const { modelClass: model, filters: filter } = serving;
      // Built directly instead of through buildSelectSql, which could add the primary column
      // beside the count. No paging is passed, so the total covers all rows that match the filter.
      // No column map is needed either, as the count is read by its alias.
      serving.sqls.push(SelectBuilder.build({ model, queryConfig, filter, queryColumnExpressions: [countExpression] }));
      return (...results) => serving.processTransactionCountResult(...results);
    });
  }

  private buildMainSelectSql(): void {
    const columnMap: ColumnMap = new Map();
    // The map is registered still empty and handed to the builder; the conversion later reads the
    // same object.
    this.columnMaps.push({ columnMap });
    this.buildSelectSql(this.modelClass, this.queryConfig, this.filters, this.limit, columnMap);
  }

  private buildSqlForMultipleModels({ models, queryConfigs, filters }: SeveralModels): void {
    for (const [index, model] of models.entries()) {
      const columnMap: ColumnMap = new Map();
      const queryConfig = queryConfigs[index] as QueryConfig;
      this.addAllColumns(queryConfig, model);
      this.columnMaps.push({ columnMap });
      // Several models are read without paging. A missing filter list, or one shorter than the
      // models, means no filter for the models concerned.
      this.buildSelectSql(model, queryConfig, filters?.[index], null, columnMap);
    }
  }

  /** Adds a SELECT of the model, which the query needn't name; only an operation with a page is read page by page. */
  buildSelectSql(
    model: BaseModelClass,
    queryConfig: QueryConfig,
    filter: Filter | null | undefined,
    paging: Paging | null,
    columnMap: ColumnMap,
  ): string {
    queryConfig.modelName ??= model.getName();
    // A distinct query goes without the key, since a unique key in the row would make all rows
    // differ and defeat the DISTINCT.
    if (!queryConfig.isDistinct && model.PrimaryColumnName) queryConfig.addColumn(model.PrimaryColumnName);
    // Without a page both values stay undefined and the limit has no effect. A paging of { start:
    // 20, limit: 10, page: 3 } gives top 10 and skip 20: the offset comes from start, the page
    // number only switches paging on.
    const [top, skip] = paging?.page ? [wholeNumber(paging.limit), wholeNumber(paging.start)] : [];
    const sql = SelectBuilder.build({ model, queryConfig, columnMap, filter, top, skip });
    this.sqls.push(sql);
    return sql;
  }

  /** The record, and the details of each association that the query names. */
  buildBatchSqlForReadAction(): void {
    // The main statement has to come first: getRecordWithAssociations takes result 0 as the owner
    // and the rest as details.
    this.buildMainSelectSql();
    for (const { name, association, model, queryConfig } of this.getAssociations()) {
      const byOwner = Filter.create({ property: association.foreignKey, value: this.recordId ?? null });
      const own = (association as { filters?: Filter | null }).filters;
      const top = recordPageService().getColumnSetConfig(this.modelClass.getName(), name).pagingConfig?.top;
      const columnMap: ColumnMap = new Map();
      this.columnMaps.push({ association: name, columnMap });
      const filter = own ? Filter.group([byOwner, own]) : byOwner;
      // Page 1 is set just to make buildSelectSql apply the limit. As start is missing, skip
      // becomes 0, so a configured top of 5 reads the first five details.
      this.buildSelectSql(model, queryConfig, filter, top ? { page: 1, limit: top } : null, columnMap);
    }
  }

  /** The associations that the query names and the model has. */
  protected getAssociations() {
    const found: { name: string; association: HasManyAssociation; model: BaseModelClass; queryConfig: QueryConfig }[] =
      [];
    this.queryConfig.associationsConfig.eachKey((key, queryConfig) => {
      const association = this.modelClass.getAssociations().get(String(key));
      // An unknown name is skipped before anything is added, so statements and column maps stay in
      // step.
      if (!association) return;
      const model = association.getAssociatedModel() as BaseModelClass;
      this.addAllColumns(queryConfig, model);
      found.push({ name: String(key), association, model, queryConfig });
    });
    return found;
  }

  /**
   * Counts the associations the query names, even those the model lacks, unlike getAssociations.
   */
  hasAssociations(): boolean {
    return this.queryConfig.associationsConfig.getCount() > 0;
  }

  /** Runs the statements as one transaction; `finish` takes its results over before the callback hears of the outcome. */
  transaction(
    operation: DataOperation,
    sqls: readonly string[],
    finish?: Finish | null,
    callback?: OperationCallback | null,
    scope?: unknown,
  ): void {
    this.callback = callback ?? null;
    this.scope = scope;
    const { asyncQueueId, isCancelable, cancellationId, disableLog } = operation.config;
    operation.setStarted();
    // Empty ids are left out, while an explicit false for isCancelable or disableLog is still
    // passed on.
    dbExecutor.executeSql({
      sqls,
      ...(asyncQueueId && { asyncQueueId }),
      ...(cancellationId && { cancellationId }),
      ...(isCancelable !== undefined && { isCancelable }),
      ...(disableLog !== undefined && { disableLog }),
      success: (results) => {
        const resultSet: ResultSet = { records: [], success: true };
        try {
          this.commitRecords();
          operation.records = [];
          finish?.(results, resultSet);
        } catch (error) {
          this.fail(operation, toException(error));
          return;
        }
        // Outside the try on purpose of order: if the callback's own error were caught above, fail
        // would call the callback a second time.
        this.actionCallback(operation, resultSet);
      },
      failure: (exception) => this.fail(operation, exception),
      // The callback is not called and no result set is stored; the operation's state alone tells
      // of the cancellation.
      cancelled: () => {
        this.forgetRecords();
        operation.setCancelled();
      },
    });
  }

  private fail(operation: DataOperation, exception: Exception): void {
    this.clearRecords(operation);
    this.actionCallback(operation, { records: [], success: false }, exception);
  }

  /** After a failure nothing counts as written. */
  clearRecords(operation: DataOperation): void {
    operation.records = [];
    this.forgetRecords();
  }

  /**
   * The common end of success and failure. The result set is complete and stored on the operation
   * before the callback runs, so the callback can read everything from its single argument.
   */
  actionCallback(operation: DataOperation, resultSet: ResultSet, exception?: Exception): void {
    if (exception) operation.setError(toProxyException(exception));
    else operation.setSuccessful();
    // A total set by a count stays, even 0; otherwise it is worked out from the operation and the
    // number of records. A count of 42 rows thus ends with total 42 and count 0, as it returns no
    // records.
    resultSet.total ??= proxyUtils.calculateTotalRecords(operation, resultSet.records.length);
    resultSet.count = resultSet.records.length;
    operation.resultSet = resultSet;
    operation.setCompleted();
    operation.updateResultSet(resultSet);
    run(this.callback, this.scope, [operation]);
  }

  processTransactionReadResult(results: StatementResult[], resultSet: ResultSet): void {
    // Here the result set's records stay empty; the data goes into the operation's config instead.
    // A batch read without associations takes the last branch, like a plain read.
    if (this.multipleModels) this.convertSqlDataToMultipleModels(results, this.multipleModels);
    else if (this.isBatch && this.hasAssociations()) resultSet.records = this.getRecordWithAssociations(results);
    else
      for (const result of results) resultSet.records.push(...this.convertRowsToRecords(result, 0, this.queryConfig));
  }

  processTransactionCountResult([result]: StatementResult[], resultSet: ResultSet): void {
    // Without a result the total stays undefined, and actionCallback then calculates one.
    resultSet.total = result?.rows.item(0)[ColumnExpressionFunctionAlias.Count];
  }

  /**
   * The map parameter is an index into columnMaps, equal to the position of the result's
   * statement.
   */
  convertRowsToRecords(result: StatementResult, map: number, queryConfig: QueryConfig): BaseModel[] {
    const { columnMap } = this.columnMaps[map] as ResultMap;
    return rowsOf(result).map((row) => this.convertSqlDataToRecord(row, queryConfig, columnMap));
  }

  convertSqlDataToRecord(row: Row, queryConfig: QueryConfig, columnMap: ColumnMap): BaseModel {
    const record = rowConverter.convert(row, queryConfig, columnMap);
    // With hasGaps a null becomes undefined while its key stays in the data; 0 and empty strings
    // are left alone. This precedes the commit, so the replaced values belong to the committed
    // state.
    if (this.operation?.config.hasGaps) {
      for (const [column, value] of Object.entries(record.data)) if (value === null) record.data[column] = undefined;
    }
    record.commit();
    return record;
  }

  convertSqlDataToMultipleModels(results: StatementResult[], { models, queryConfigs }: SeveralModels): void {
    const stores = KeyedCollection.create() as KeyedCollection<Store>;
    for (const [index, result] of results.entries()) {
      const model = models[index] as BaseModelClass;
      const queryConfig = queryConfigs[index] as QueryConfig;
      const store = Store.create({ model });
      store.add(this.convertRowsToRecords(result, index, queryConfig));
      // The name is set by now even if the caller gave none, because buildSelectSql fills it in
      // from the model.
      stores.add(queryConfig.modelName as string, store);
    }
    (this.operation as DataOperation).config.multipleModelsResult = stores;
  }

  /** The first row's record, its details in its association stores. */
  getRecordWithAssociations([main, ...details]: StatementResult[]): BaseModel[] {
    // If the main record wasn't found, the detail results are ignored.
    if (!main?.rows.length) return [];
    const { columnMap } = this.columnMaps[0] as ResultMap;
    const record = this.convertSqlDataToRecord(main.rows.item(0), this.queryConfig, columnMap);
    for (const [index, result] of details.entries()) {
      // Details are numbered without the main result, hence the shift by one: with two
      // associations, the second has index 1 here and its map is columnMaps[2].
      const name = this.columnMaps[index + 1]?.association ?? "";
      const store = record.getAssociationStore(name);
      // Events are held back while the rows go in and resumed afterwards.
      store.suspendEvents();
      store.add(
        this.convertRowsToRecords(result, index + 1, this.queryConfig.associationsConfig.get(name) as QueryConfig),
      );
      store.resumeEvents(true);
    }
    return [record];
  }
}

/**
 * Cuts off fractions and turns what isn't a number into 0: "12.9" gives 12, undefined gives 0. A
 * negative number stays negative.
 */
function wholeNumber(value: unknown): number {
  return Number.parseInt(String(value), 10) || 0;
}
