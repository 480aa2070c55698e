import { InvalidParameterException } from "#core/failures/exceptions";
import { evaluateMacrosValue, ValueMacros } from "#core/values/macros";
import { type LogAction, LogActions, Proxies, SystemColumnName } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import type { DataOperation } from "#data/proxies/dataOperation";
import { QueryConfig } from "#data/queries/queryConfig";
import { published } from "#toolkit/classes/publish";
import type { OperationCallback } from "#toolkit/records/proxy";
import { DeleteBuilder } from "../sql/deleteBuilder";
import { InsertBuilder } from "../sql/insertBuilder";
import { SelectBuilder } from "../sql/selectBuilder";
import { UpdateBuilder } from "../sql/updateBuilder";
import { type WrittenColumn, writtenColumns } from "../sql/writtenColumns";
import { buildLogSql, buildPresenceSql, type LogEntry } from "./changeLog";
import { OfflineReader } from "./offlineReader";

const { CreatedBy, CreatedOn, ModifiedBy, ModifiedOn } = SystemColumnName;

/**
 * Reads and writes records in the local database. Each operation is one transaction: a record, its stamps and its entry in
 * the change log are written together or not at all.
 */
@published("Quovane.SqlProxy", { also: ["proxy.qvsql"], type: Proxies.SQLite })
export class SqlProxy extends OfflineReader {
  /** Who writes, and when: all records of an operation are stamped alike. */
  private writer: unknown;
  private moment: Date | null = null;

  override create(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.createOrUpdate(operation, callback, scope);
  }

  override update(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.createOrUpdate(operation, callback, scope);
  }

  createOrUpdate(operation: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    this.write(operation, callback, scope, (serving) => {
      const records = serving.records as BaseModel[];
      if (serving.isBatch) serving.buildBatchSqlForCreateOrUpdateAction(records[0]);
      else for (const record of records) serving.buildWriteSql(record);
      serving.startWrite(serving.isBatch ? records.slice(0, 1) : records);
    });
  }

  /** Erases the records of the operation; of one without records, the rows that its filters select. */
  override destroy(operation?: DataOperation, callback?: OperationCallback | null, scope?: unknown): void {
    if (!operation) {
      super.destroy();
      return;
    }
    this.write(operation, callback, scope, (serving) => {
      const { modelClass: model, queryConfig, filters } = serving;
      const records = serving.records as BaseModel[];
      for (const record of records) {
        serving.buildDeleteSql(model, record, queryConfig, serving.addRecordFilter(record.getPrimaryColumnValue()));
      }
      // Of an empty list of records nothing is erased; of no list, all that the filters leave.
      const isByFilters = records.length === 0 && (filters || !operation.config.records);
      if (isByFilters) serving.buildDeleteSql(model, null, queryConfig, filters);
    });
  }

  private write(
    operation: DataOperation,
    callback: OperationCallback | null | undefined,
    scope: unknown,
    build: (serving: this) => void,
  ): void {
    this.fire("beforerequest", operation);
    const isSent = this.serve(operation, callback, scope, (serving) => {
      build(serving);
      return null;
    });
    if (isSent) this.fire("afterrequest", operation);
  }

  private buildWriteSql(record: BaseModel): void {
    const { modelClass: model, queryConfig } = this;
    if (this.action === "create") this.buildInsertSql(model, record, queryConfig);
    else this.buildUpdateSql(model, record, queryConfig, this.addRecordFilter(record.getPrimaryColumnValue()));
  }

  /** The operation's filters, and the record's identifier. Without either, every row would be meant: that is refused. */
  addRecordFilter(id: unknown): Filter {
    if (!id && !this.filters) {
      throw InvalidParameterException.create({ parameter: `${this.modelClass.getName()}.${this.idProperty}` });
    }
    if (!id) return this.filters as Filter;
    const byId = this.modelClass.createPrimaryColumnFilter(id);
    return Filter.group(this.filters ? [this.filters, byId] : [byId]);
  }

  buildInsertSql(model: BaseModelClass, record: BaseModel, queryConfig: QueryConfig): void {
    const { columns } = queryConfig;
    if (columns.length === 0) return;
    if (model.PrimaryColumnName) addMissing(columns, model.PrimaryColumnName);
    if (queryConfig.updateSysColumns) this.updateSysColumns(columns, record, true);
    this.addCachingSqls(record, columns);
    this.sqls.push(InsertBuilder.build({ model, queryConfig, record }));
    const written = writtenColumns(model, columns);
    const isGiven = ({ column }: WrittenColumn) => record.get(column) !== undefined;
    const given = () => {
      if (written.columns.every(isGiven)) return written.logged;
      const names = written.columns.filter(isGiven).map(({ column }) => column);
      return names.join(",");
    };
    this.buildCreateOrUpdateLogSql(model, record, queryConfig, LogActions.Create, given);
    if (!this.operation?.config.isMaybeSent) return;
    // A server that has the record takes nothing of its create.
    const isOwn = (name: string) => name !== model.PrimaryColumnName && name !== CreatedBy && name !== CreatedOn;
    const changed = () => given().split(",").filter(isOwn).join(",");
    this.buildCreateOrUpdateLogSql(model, record, queryConfig, LogActions.Update, changed);
  }

  buildUpdateSql(model: BaseModelClass, record: BaseModel, queryConfig: QueryConfig, filter: Filter): void {
    const columns = Object.keys(record.modified);
    if (columns.length === 0) return;
    if (queryConfig.updateSysColumns) this.updateSysColumns(columns, record, false);
    this.addCachingSqls(record, columns);
    this.sqls.push(UpdateBuilder.build({ model, queryConfig, record, filter, includeOnlyModifiedColumns: true }));
    this.buildCreateOrUpdateLogSql(model, record, queryConfig, LogActions.Update, () => columns.join(","));
  }

  buildDeleteSql(
    model: BaseModelClass,
    record: BaseModel | null,
    queryConfig: QueryConfig,
    filter: Filter | null,
  ): void {
    this.sqls.push(DeleteBuilder.build({ model, filter }));
    if (record) this.buildCreateOrUpdateLogSql(model, record, queryConfig, LogActions.Delete, () => "");
  }

  /** Keeps local copies of the records to which the lookups refer. */
  private addCachingSqls(record: BaseModel, columns: readonly string[]): void {
    if (!this.operation?.config.shouldInsertLookups) return;
    this.sqls.push(...InsertBuilder.buildCachingSqlForLookups(record, columns));
  }

  /** Stamps who writes the record and when. Models without such a column go without it. */
  updateSysColumns(columns: string[], record: BaseModel, isCreate: boolean): void {
    this.writer ??= evaluateMacrosValue(ValueMacros.CurrentUserContact);
    const contact = this.writer;
    const now = new Date(this.getMoment());
    const stamp = (column: string, value: unknown) => {
      if (!record.self.hasColumn(column)) return;
      record.set(column, value);
      addMissing(columns, column);
    };
    stamp(ModifiedBy, contact);
    stamp(ModifiedOn, now);
    if (!isCreate) return;
    stamp(CreatedBy, contact);
    stamp(CreatedOn, now);
  }

  private getMoment(): Date {
    this.moment ??= evaluateMacrosValue(ValueMacros.CurrentDateTime) as Date;
    return this.moment;
  }

  /** Enters a write in the change log, unless the model is the device's own or the query says not to. */
  buildCreateOrUpdateLogSql(
    model: BaseModelClass,
    record: BaseModel,
    queryConfig: QueryConfig,
    action: LogAction,
    columnNames: () => string,
  ): void {
    if (!queryConfig.isLogged || model.IsSystem) return;
    const name = record.getAlternativePrimaryDisplayColumnValue();
    const entry: LogEntry = {
      ModelName: model.getName(),
      RecordId: record.getPrimaryColumnValue(),
      // A record may be called like the one to which it refers.
      RecordPrimaryDisplayValue: isRecord(name) ? name.getPrimaryDisplayColumnValue() : name,
      Action: action,
      ColumnNames: columnNames(),
    };
    this.sqls.push(this.getLogSql(entry));
  }

  getLogSql(entry: LogEntry): string {
    return buildLogSql(entry, this.getMoment());
  }

  /** The record itself, then what changed among its details. These are committed when all is written. */
  buildBatchSqlForCreateOrUpdateAction(record: BaseModel | undefined): void {
    if (!record) return;
    const isNew = record.phantom;
    const { length } = this.sqls;
    this.buildWriteSql(record);
    const isWritten = this.sqls.length > length;
    for (const { name, model, queryConfig } of this.getAssociations()) {
      const store = record.getAssociationStore(name);
      const created = (isNew ? store.getRange() : store.getNewRecords()) as BaseModel[];
      const updated = (isNew ? [] : store.getUpdatedRecords()) as BaseModel[];
      const filterOf = (detail: BaseModel) => detailFilter(model, detail);
      for (const detail of created) this.buildInsertSql(model, detail, queryConfig);
      for (const detail of updated) this.buildUpdateSql(model, detail, queryConfig, filterOf(detail));
      // The server may have got them, too. One that it never had is as good as erased.
      const isMaybeSent = this.operation?.config.isMaybeSent;
      const removed = (isMaybeSent ? store.getMaybeRemovedRecords() : store.getRemovedRecords()) as BaseModel[];
      for (const detail of removed) this.buildDeleteSql(model, detail, queryConfig, filterOf(detail));
      this.startDetailsWrite(store, [...created, ...updated], removed);
    }
    if (!isWritten && this.sqls.length > length) this.buildPresenceSql(record);
  }

  /** Details of a record that was erased meanwhile would be seen by nobody. Where it changes itself, that tells. */
  private buildPresenceSql(record: BaseModel): void {
    const { modelClass: model, idProperty } = this;
    // A virtual model has no table in which to look.
    if (!this.queryConfig.isLogged || model.IsSystem || model.IsVirtual) return;
    const queryConfig = QueryConfig.create({ modelName: model.getName(), columns: [idProperty] });
    const filter = this.addRecordFilter(record.getPrimaryColumnValue());
    this.sqls.push(buildPresenceSql(SelectBuilder.build({ model, queryConfig, filter })));
  }
}

function detailFilter(model: BaseModelClass, record: BaseModel): Filter {
  const id = record.getPrimaryColumnValue();
  if (!id) throw InvalidParameterException.create({ parameter: `${model.getName()}.${model.PrimaryColumnName}` });
  return model.createPrimaryColumnFilter(id);
}

function addMissing(columns: string[], name: string): void {
  if (!columns.includes(name)) columns.push(name);
}
