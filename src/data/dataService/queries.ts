/*
 * Describes the requests to the data service: select, insert, update, delete and a batch of them.
 * The classes combine two abilities: FilterableQuery narrows the records by a group of conditions,
 * and Writing carries the values to store. Insert has values alone, delete has conditions alone,
 * and update has both. Values are gathered in a ColumnValues collection under their column names,
 * and the expressions there take their written form when the query is serialized.
 */
import { Serializable } from "#core/serializing/serializable";
import { type DataValueType, QueryAggregationType, QueryFunctionType, QueryType } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { type BaseQueryColumn, FunctionQueryColumn } from "./columns";
import { type BaseExpression, ColumnExpression, FunctionExpression, ParameterExpression } from "./expressions";
import { FilterGroup } from "./filters";

/** What a query writes: an expression for each column, by the column's name. */
@published("Quovane.data.query.ColumnValues", { also: ["Quovane.ColumnValues"] })
export class ColumnValues extends mix(KeyedCollection<BaseExpression>, Serializable) {
  /**
   * The column written to comes first and the path read from second, so the new value is taken
   * from another column and not from the caller.
   */
  setColumnValue(column: string, columnPath: string): BaseExpression {
    return this.add(column, ColumnExpression.create({ columnPath }));
  }

  setParameterValue(column: string, value: unknown, dataValueType?: DataValueType): BaseExpression {
    return this.add(column, ParameterExpression.create({ parameter: { value, dataValueType } }));
  }

  /**
   * The class is fixed here, so the description needs no expressionType, though it has to say
   * which function is meant.
   */
  setFunctionValue(column: string, func: object): BaseExpression {
    return this.add(column, FunctionExpression.create(func));
  }

  override getSerializableProperties(): Record<string, unknown> {
    // Keys and items are parallel lists, so the index of a key finds its expression. The server
    // form is an object by column name: a key Name at index 0 is paired with the expression at
    // index 0.
    return { items: Object.fromEntries(this.keys.map((key, index) => [key, this.items[index]])) };
  }
}

/** A request to the server's data service about the records of one model. */
@published("Quovane.data.query.BaseQuery", { also: ["Quovane.BaseQuery"] })
export class BaseQuery extends options(mix(Base, Serializable), {
  rootSchemaName: null as string | null,
  type: null as QueryType | null,
}) {}

@published("Quovane.data.query.FilterableQuery", { also: ["Quovane.FilterableQuery"] })
export class FilterableQuery extends options(BaseQuery, {
  filters: option<FilterGroup | null, unknown>(null),
}) {
  /** The server takes a group alone. */
  protected applyFilters(filters: unknown): FilterGroup | null {
    // A group is kept as the same object, so later changes to it show in the query. Anything else
    // becomes the single member of a new group, under the name allFilters. That holds for a plain
    // description of a group too, which ends up as a group inside a group; with one member, the
    // outer "and" does not change what is found.
    if (!filters) return null;
    return filters instanceof FilterGroup ? filters : FilterGroup.create({ items: { allFilters: filters } });
  }
}

@published("Quovane.data.query.SelectQuery", { also: ["Quovane.SelectQuery"] })
export class SelectQuery extends options(FilterableQuery, {
  type: QueryType.Select,
  /** A path alone stands for the column at its end. */
  columns: null as (BaseQueryColumn | string)[] | null,
  /** -1: all. */
  rowCount: null as number | null,
  rowsOffset: null as number | null,
  isDistinct: null as boolean | null,
}) {
  static DefaultCountAlias = "Count";

  /** Asks how many records meet the conditions: the first row tells it under the alias. */
  static createCountQuery(config: { modelName: string; filters?: unknown; alias?: string | null }): SelectQuery {
    // The model may be unknown here, in which case the count falls back to the column Id.
    const model: BaseModelClass | undefined = modelUtils.getClass(config.modelName);
    // Counting goes by the primary column. An empty alias counts as none, and DefaultCountAlias is
    // read through "this", so the method has to be called on the class.
    const count = FunctionQueryColumn.create({
      alias: config.alias || this.DefaultCountAlias,
      columnPath: model?.PrimaryColumnName ?? "Id",
      functionType: QueryFunctionType.Aggregation,
      aggregationType: QueryAggregationType.Count,
    });
    // The filters may have any form that applyFilters takes, including none, which counts the
    // records without a condition.
    return SelectQuery.create({ rootSchemaName: config.modelName, filters: config.filters, columns: [count] });
  }
}

/** What a query writes; each has values of its own unless it is given some. */
class Writing extends options(Base, { columnValues: option<ColumnValues, ColumnValues | boolean | null>(true) }) {
  /**
   * Never gives null: the default of true, and likewise false or null, makes a new collection. A
   * given collection is used as it is, so two queries that get the same one share their values.
   */
  protected applyColumnValues(given: ColumnValues | boolean | null): ColumnValues {
    return given instanceof ColumnValues ? given : ColumnValues.create();
  }

  /**
   * This and the next two methods take their parameter types from ColumnValues, so a changed
   * signature there carries over.
   */
  setColumnValue(...given: Parameters<ColumnValues["setColumnValue"]>): BaseExpression {
    return this.columnValues.setColumnValue(...given);
  }

  setParameterValue(...given: Parameters<ColumnValues["setParameterValue"]>): BaseExpression {
    return this.columnValues.setParameterValue(...given);
  }

  setFunctionValue(...given: Parameters<ColumnValues["setFunctionValue"]>): BaseExpression {
    return this.columnValues.setFunctionValue(...given);
  }
}

/**
 * Built on BaseQuery and not on FilterableQuery, as a new record has nothing to be narrowed by
 * conditions.
 */
@published("Quovane.data.query.InsertQuery", { also: ["Quovane.InsertQuery"] })
export class InsertQuery extends options(mix(BaseQuery, Writing), { type: QueryType.Insert }) {}

@published("Quovane.data.query.UpdateQuery", { also: ["Quovane.UpdateQuery"] })
export class UpdateQuery extends options(mix(FilterableQuery, Writing), { type: QueryType.Update }) {}

@published("Quovane.data.query.DeleteQuery", { also: ["Quovane.DeleteQuery"] })
export class DeleteQuery extends options(FilterableQuery, { type: QueryType.Delete }) {}

/** Several queries in one request, with their results in the same order. */
@published("Quovane.data.query.BatchQuery", { also: ["Quovane.BatchQuery"] })
export class BatchQuery extends options(mix(Base, Serializable), {
  type: QueryType.Batch as QueryType,
  queries: null as BaseQuery[] | null,
}) {}
