/*
 * Describes the columns that a query asks for, each as an `expression` plus a name, an order and a
 * visibility. The subclasses take handier options, such as a path or a function, and turn them
 * into that expression. Where this happens in `construct`, the base must run first, since it sets
 * the options that are read afterwards.
 */
import { Serializable } from "#core/serializing/serializable";
import { OrderDirection, type QueryAggregationType } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Described } from "./description";
import {
  type BaseExpression,
  ColumnExpression,
  expressionFactory,
  FunctionExpression,
  functionOptions,
  ParameterExpression,
  SubQueryExpression,
} from "./expressions";

/** A column of a query's result. */
@published("Quovane.data.columns.BaseQueryColumn", { also: ["Quovane.BaseQueryColumn"] })
export class BaseQueryColumn extends options(mix(Base, Serializable), {
  /** The column's name in the result. */
  alias: null as string | null,
  caption: null as string | null,
  orderDirection: OrderDirection.None as OrderDirection,
  /** The column's place in the order, from 1; -1: it doesn't decide. */
  orderPosition: -1,
  expression: null as BaseExpression | null,
  isVisible: true,
}) {
  /**
   * Options that subclasses add, such as `columnPath`, aren't listed here: they are written only
   * as part of the expression.
   */
  override getSerializableProperties(): Record<string, unknown> {
    const { alias, caption, orderDirection, orderPosition, isVisible, expression } = this;
    return { alias, caption, orderDirection, orderPosition, isVisible, expression };
  }
}

@published("Quovane.data.columns.EntityQueryColumn", { also: ["Quovane.EntityQueryColumn"] })
export class EntityQueryColumn extends options(BaseQueryColumn, { columnPath: "" }) {
  /**
   * An empty path, which is the default, leaves the expression as it is.
   */
  protected updateColumnPath(columnPath: string): void {
    if (columnPath) this.expression = ColumnExpression.create({ columnPath });
  }
}

/** The value of a function over a column, an expression or a plain value. */
@published("Quovane.data.columns.FunctionQueryColumn", { also: ["Quovane.FunctionQueryColumn"] })
export class FunctionQueryColumn extends options(BaseQueryColumn, {
  ...functionOptions,
  columnPath: "",
  macrosValue: null as unknown,
  functionArgument: option<BaseExpression | null, Described<BaseExpression>>(null),
}) {
  /**
   * Accepts an expression or its description.
   */
  protected applyFunctionArgument(given: Described<BaseExpression>) {
    return expressionFactory.create(given);
  }

  override construct(config: object): void {
    super.construct(config as Record<string, unknown>);
    // An argument that was given goes before one made from `columnPath` or `macrosValue`.
    // Likewise, an expression that was given stays, and the function's options then have no effect
    // on it.
    this.functionArgument ??= this.makeArgument();
    this.expression ??= FunctionExpression.create({
      functionType: this.functionType,
      macrosType: this.macrosType,
      datePartType: this.datePartType,
      aggregationType: this.aggregationType,
      aggregationEvalType: this.aggregationEvalType,
      functionArgument: this.functionArgument,
    });
  }

  private makeArgument(): BaseExpression | null {
    const { columnPath, macrosValue: value } = this;
    if (columnPath) return ColumnExpression.create({ columnPath });
    // Only null and undefined mean that there is no value: a `macrosValue` of 0 becomes a
    // parameter with the value 0.
    return value === null || value === undefined ? null : ParameterExpression.create({ parameter: { value } });
  }
}

@published("Quovane.data.columns.SubQueryColumn", { also: ["Quovane.SubQueryColumn"] })
export class SubQueryColumn extends options(BaseQueryColumn, {
  columnPath: "",
  aggregationType: 0 as QueryAggregationType,
  subFilters: null as unknown,
}) {
  override construct(config: object): void {
    super.construct(config as Record<string, unknown>);
    const { columnPath, aggregationType, subFilters } = this;
    // Unlike in a function column, an expression from the config is replaced.
    this.expression = SubQueryExpression.create({ columnPath, aggregationType, subFilters });
    // With the caption "Tasks" and no alias the name is "Tasks"; with neither it is the path.
    this.alias ??= this.caption ?? columnPath;
  }
}
