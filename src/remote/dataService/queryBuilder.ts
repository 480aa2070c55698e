/*
 * Builds the queries that read, count, insert, update and delete records of the model named in a
 * query configuration. For reading, the configured paths are turned into a list of columns in
 * which each path stands once, lookups being replaced by columns of the records they refer to, and
 * the order is then marked on the same list. For writing, each kind of change brings its own test
 * of which columns count, and createColumnValues takes those from the record. Updates and deletes
 * are bound to that one record by its identifier.
 */
import { isEmptyGuid } from "#core/values/guid";
import { DataValueType, OrderDirection, OrderTypes, QueryComparisonType } from "#core/vocabulary/enums";
import { type BaseQueryColumn, EntityQueryColumn } from "#data/dataService/columns";
import { ColumnExpression, ParameterExpression } from "#data/dataService/expressions";
import { CompareFilter } from "#data/dataService/filters";
import { ColumnValues, DeleteQuery, InsertQuery, SelectQuery, UpdateQuery } from "#data/dataService/queries";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { classOf, columnOf, unknownColumn } from "#database/sql/models";
import { columnsOfLookup } from "#remote/entityData/paths";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

interface LookupColumn {
  columnPath: string;
  columnConfig?: ColumnConfig | undefined;
  /** Whether the record's name is read, too. */
  isNamed?: boolean;
}

/** A condition on the column that identifies records. */
export function keyFilter(columnPath: string, value: unknown, comparisonType?: QueryComparisonType): CompareFilter {
  return CompareFilter.create({
    leftExpression: ColumnExpression.create({ columnPath }),
    comparisonType: comparisonType ?? QueryComparisonType.Equal,
    rightExpression: ParameterExpression.create({ parameter: { dataValueType: DataValueType.Guid, value } }),
  });
}

/** Turns what is to be read or written into a query of the data service. */
@published("Quovane.data.QueryBuilder", { also: ["Quovane.QueryBuilder"] })
export class QueryBuilder extends options(Base, {
  queryConfig: null as QueryConfig | null,
  /** -1: all. */
  rowCount: null as number | null,
  rowsOffset: null as number | null,
  /** Those of the data service. */
  filters: null as unknown,
  /** What is written. */
  record: null as BaseModel | null,
}) {
  private get query(): QueryConfig {
    // Every build method goes through here or through model, so a configuration has to be set
    // before any of them is called.
    return this.queryConfig as QueryConfig;
  }

  private get model(): BaseModelClass {
    return classOf(this.query.modelName);
  }

  buildSelect(): SelectQuery {
    const { rowCount, rowsOffset, filters } = this;
    const columns = this.getColumns();
    return SelectQuery.create({ rootSchemaName: this.query.modelName, columns, filters, rowCount, rowsOffset });
  }

  buildCountSelect(): SelectQuery {
    // Takes the filters of buildSelect but neither its row count nor its offset, so the number
    // covers all matches and not one page.
    return SelectQuery.createCountQuery({ modelName: this.query.modelName as string, filters: this.filters });
  }

  buildInsert(): InsertQuery {
    // Only null and undefined are left out of an insert; 0, false and an empty text are written.
    // Paths into other records are left out too, as their columns don't belong to this record.
    const isGiven = (name: string, value: unknown) => !modelUtils.isLookupSubColumn(name) && value != null;
    return InsertQuery.create({ rootSchemaName: this.query.modelName, columnValues: this.createColumnValues(isGiven) });
  }

  buildUpdate(): UpdateQuery {
    // Only changed columns are sent, so what others have changed in the remaining columns of the
    // server's record stays.
    return this.updateOf((name) => this.record?.isModified(name) === true);
  }

  /** Has the server's record become the same in all columns, whatever it was. */
  buildReplacement(): UpdateQuery {
    const key = this.model.PrimaryColumnName;
    // The key is left out because the filter already finds the record by it. Columns that are null
    // on the record are written as null, unlike in an insert.
    return this.updateOf((name) => name !== key && !modelUtils.isLookupSubColumn(name));
  }

  private updateOf(isWritten: (name: string) => boolean): UpdateQuery {
    const columnValues = this.createColumnValues(isWritten);
    return UpdateQuery.create({
      rootSchemaName: this.query.modelName,
      filters: this.getRecordFilter(),
      columnValues,
    });
  }

  buildDelete(): DeleteQuery {
    return DeleteQuery.create({ rootSchemaName: this.query.modelName, filters: this.getRecordFilter() });
  }

  /** Without an identifier a change would mean some other record, or none. */
  getRecordFilter(): CompareFilter {
    const id = this.record?.getPrimaryColumnValue();
    const key = this.model.PrimaryColumnName ?? "Id";
    // An empty text counts as no identifier, just as null does. Throwing here stops buildUpdate,
    // buildReplacement and buildDelete before a query exists.
    if (!id) throw unknownColumn(this.model, key);
    return keyFilter(key, id);
  }

  getColumns(): BaseQueryColumn[] {
    const columns: EntityQueryColumn[] = [];
    for (const path of this.query.columns) this.selectPath(columns, path);
    // Comes after the configured paths, so that a column used only for the order is added behind
    // them and one already read is merely marked.
    this.applyOrderSettings(columns);
    return columns;
  }

  /** A lookup is read as its record's identifier and name. */
  private selectPath(columns: EntityQueryColumn[], path: string): void {
    const { model } = this;
    const { expandLookupColumns, excludeBinaryColumns } = this.query;
    const { column, isOppositeReferenceColumn, isLookupSubColumn, lookupModel } = modelUtils.getColumnConfig(
      model,
      path,
    );
    if (isOppositeReferenceColumn) {
      this.addColumn(columns, path);
      return;
    }
    // Adds the keys of the records on the way before the column itself. With keys called Id,
    // "Account.Owner.Name" gives "Account.Id" and "Account.Owner.Id" here, and
    // "Account.Owner.Name" follows below. DataServiceQueryResponse needs those keys: without one
    // it makes no record for that step and drops the value.
    if (isLookupSubColumn) this.addLookupPrimaryColumnsByPath(columns, modelUtils.getLookupPathColumns(path), model);
    if (!column) {
      // Of a model that isn't there nothing can be read; a warning has told of it.
      if (isLookupSubColumn && !lookupModel) return;
      throw unknownColumn(model, path);
    }
    if (modelUtils.isLookupColumn(column)) {
      this.addLookupColumn(columns, { columnPath: path, columnConfig: column, isNamed: expandLookupColumns });
    } else if (excludeBinaryColumns && modelUtils.isBinaryColumnConfig(column)) {
      // In place of the excluded content the key of the record that holds it is read. A binary
      // column of the model itself has no such parent and is simply left out.
      const parent = this.getParentLookupPath(path);
      if (parent) this.addLookupColumn(columns, { columnPath: parent });
    } else this.addColumn(columns, path);
  }

  addColumn(columns: EntityQueryColumn[], columnPath: string): EntityQueryColumn {
    // Keeps the paths unique: several paths may ask for the same key, such as "Account.Name" and
    // "Account.Owner" for "Account.Id". The known column is returned, so the order settings mark
    // the very object that is being read.
    const known = this.findColumn(columns, columnPath);
    if (known) return known;
    const column = EntityQueryColumn.create({ columnPath });
    columns.push(column);
    return column;
  }

  findColumn(columns: readonly EntityQueryColumn[], columnPath: string): EntityQueryColumn | undefined {
    return columns.find((column) => column.columnPath === columnPath);
  }

  getParentLookupPath(columnPath: string): string | null {
    return modelUtils.getRecordColumnFromLookupPath(columnPath) || null;
  }

  addLookupColumn(columns: EntityQueryColumn[], { columnPath, columnConfig, isNamed }: LookupColumn): void {
    // Callers that have only a path, as for the parent of a binary column, leave the configuration
    // to be found here.
    const column = columnConfig ?? this.getColumnConfigByPath(columnPath, this.model);
    // A lookup whose model has no class adds nothing, since there is no record type its key could
    // be read into.
    if (!column?.modelName || !modelUtils.getClass(column.modelName)) return;
    const { key, display } = columnsOfLookup(column);
    this.addColumn(columns, modelUtils.getSubColumnPath(columnPath, key));
    if (isNamed && display) this.addColumn(columns, modelUtils.getSubColumnPath(columnPath, display));
  }

  /** The records on the way of a path, as far as it follows lookups; the last of them with its name. */
  addLookupPrimaryColumnsByPath(
    columns: EntityQueryColumn[],
    subColumns: readonly string[],
    model: BaseModelClass,
    currentColumnPath?: string | null,
  ): void {
    const [name, ...rest] = subColumns;
    const columnConfig = name ? model.ColumnConfigs.get(name) : undefined;
    // Ends the recursion: at the end of the path, at an unknown name, or at the first column that
    // is no lookup.
    if (!name || !columnConfig?.modelName || !modelUtils.isLookupColumn(columnConfig)) return;
    const columnPath = currentColumnPath ? modelUtils.getSubColumnPath(currentColumnPath, name) : name;
    // The name is read only if the path itself ends in a lookup. "Account.Owner" gives the key of
    // Account and then the key and name of Owner; for "Account.Owner.Name" the step at Owner still
    // has a rest, so only keys are added.
    this.addLookupColumn(columns, { columnPath, columnConfig, isNamed: rest.length === 0 });
    const next = modelUtils.getClass(columnConfig.modelName);
    if (next) this.addLookupPrimaryColumnsByPath(columns, rest, next, columnPath);
  }

  getColumnConfigByPath(columnPath: string, model: BaseModelClass): ColumnConfig | undefined {
    // The last step of the path describes the column itself; the steps before it are the lookups
    // that lead there.
    return modelUtils.getLookupPathConfig(model, columnPath).at(-1)?.columnConfig;
  }

  /** What decides the order is read, too. */
  applyOrderSettings(columns: EntityQueryColumn[]): void {
    for (const [place, { column, orderType }] of this.query.orderByColumns.entries()) {
      const ordered = this.addColumn(columns, column);
      ordered.orderDirection = orderType === OrderTypes.DESC ? OrderDirection.Desc : OrderDirection.Asc;
      // Positions start at 1, so the first two order columns get 1 and 2. A column listed twice
      // keeps the later position and direction, as both entries mark the same object.
      ordered.orderPosition = place + 1;
    }
  }

  /** Files travel by themselves. */
  createColumnValues(isWritten: (name: string, value: unknown) => boolean): ColumnValues {
    const record = this.record as BaseModel;
    const values = ColumnValues.create() as ColumnValues;
    for (const name of this.query.columns) {
      // Asked before the column is looked up, so the paths that an insert or a replacement turns
      // away, such as "Account.Name", never reach columnOf.
      if (!isWritten(name, record.get(name))) continue;
      const { columnType } = columnOf(this.model, name);
      if (modelUtils.isBinaryColumn(this.model, name)) continue;
      const isLookup = modelUtils.isLookupModelColumn(this.model, name);
      // A lookup holds a whole record, of which only the identifier is written.
      const value = isLookup ? record.getLookupPrimaryColumnValue(name) : record.get(name);
      const isNone = isLookup && isEmptyGuid(value);
      // An all-zero identifier in a lookup means no record and is written as null. The ?? turns
      // undefined into null as well, but keeps 0, false and an empty text.
      values.setParameterValue(name, isNone ? null : (value ?? null), dataUtils.getDataValueType(columnType));
    }
    return values;
  }
}
