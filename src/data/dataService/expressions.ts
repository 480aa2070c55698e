/*
 * Builds the values that the conditions and columns of a query are made of: a column, a function,
 * a parameter or a subquery. The factory takes a finished expression or a plain description, and
 * picks the class of a description by its expressionType. Nested members go back through the same
 * factory, so one call builds a whole tree. Filters need expressions for their sides and a
 * subquery needs filters, so the filter factory is looked up by name when it is wanted, and
 * imported here as a type alone.
 */
import { Serializable } from "#core/serializing/serializable";
import {
  type DatePartType,
  type QueryAggregationEvalType,
  type QueryAggregationType,
  QueryExpressionType,
  QueryFunctionType,
  type QueryMacrosType,
} from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { option, options } from "#toolkit/classes/options";
import { published, singleton } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { type Described, fromDescription, refuseType } from "./description";
import type { queryFilterFactory } from "./filters";
import { Parameter } from "./parameter";

/** One side of a condition, or what a column of a query holds. */
@published("Quovane.data.expressions.BaseExpression", { also: ["Quovane.BaseExpression"] })
export class BaseExpression extends options(mix(Base, Serializable), {
  expressionType: QueryExpressionType.SchemaColumn as QueryExpressionType,
}) {}

@published("Quovane.data.expressions.ColumnExpression", { also: ["Quovane.ColumnExpression"] })
export class ColumnExpression extends options(BaseExpression, {
  /** A path from the query's model over its lookups, or to rows that refer to it. */
  columnPath: "",
}) {}

/** What a function does; each kind of function has a type of its own. */
export const functionOptions = {
  functionType: QueryFunctionType.None as QueryFunctionType,
  macrosType: 0 as QueryMacrosType,
  aggregationType: 0 as QueryAggregationType,
  aggregationEvalType: 0 as QueryAggregationEvalType,
  datePartType: 0 as DatePartType,
};

@published("Quovane.data.expressions.FunctionExpression", { also: ["Quovane.FunctionExpression"] })
export class FunctionExpression extends options(BaseExpression, {
  expressionType: QueryExpressionType.Function,
  ...functionOptions,
  functionArgument: option<BaseExpression | null, Described<BaseExpression>>(null),
}) {
  /**
   * An argument goes through the factory as well, so a function may take another function as its
   * argument.
   */
  protected applyFunctionArgument(expression: Described<BaseExpression>) {
    return expressionFactory.create(expression);
  }

  /** Only what the function needs. */
  override getSerializableProperties(): Record<string, unknown> {
    // The two types are set aside before falsy members are dropped, so a zero in either is still
    // written. For a macro with macrosType 4 and no argument, the zero aggregationType and
    // datePartType and the null functionArgument go, and macrosType stays. An argument of 0 is not
    // lost, because it sits inside a parameter object.
    const { expressionType, functionType, ...more } = super.getSerializableProperties();
    const needed = Object.entries(more).filter(([, value]) => value);
    return { expressionType, functionType, ...Object.fromEntries(needed) };
  }
}

@published("Quovane.data.expressions.ParameterExpression", { also: ["Quovane.ParameterExpression"] })
export class ParameterExpression extends options(BaseExpression, {
  expressionType: QueryExpressionType.Parameter,
  parameter: option<Parameter | null, Described<Parameter>>(null),
}) {
  protected applyParameter(parameter: Described<Parameter>) {
    return Parameter.getInstance(parameter);
  }
}

/** A value made of rows that refer to the query's. */
@published("Quovane.data.expressions.SubQueryExpression", { also: ["Quovane.SubQueryExpression"] })
export class SubQueryExpression extends options(BaseExpression, {
  expressionType: QueryExpressionType.SubQuery,
  aggregationType: 0 as QueryAggregationType,
  columnPath: "",
  subFilters: null as unknown,
}) {
  /**
   * The lookup waits until filters are given, so the filter factory must be registered by then. A
   * value import would make the two modules depend on each other while they load.
   */
  protected applySubFilters(filters: unknown) {
    return filters ? find<typeof queryFilterFactory>("Quovane.QueryFilterFactory")?.create(filters) : null;
  }
}

@published("Quovane.data.expressions.AggregationQueryExpression", { also: ["Quovane.AggregationQueryExpression"] })
export class AggregationQueryExpression extends options(SubQueryExpression, {
  functionType: QueryFunctionType.Aggregation as QueryFunctionType,
}) {}

/**
 * A subquery has no entry, since its class depends on more than expressionType. Another kind of
 * expression needs an entry here before it can be made from a description.
 */
const classes = new Map<unknown, typeof BaseExpression>([
  [QueryExpressionType.SchemaColumn, ColumnExpression],
  [QueryExpressionType.Function, FunctionExpression],
  [QueryExpressionType.Parameter, ParameterExpression],
]);

class ExpressionFactory extends Base {
  create(config: Described<BaseExpression>): BaseExpression | null {
    return fromDescription(config, config instanceof BaseExpression, (description) => {
      const { expressionType } = description as { expressionType?: unknown };
      // Two classes share this type, and the presence of an own functionType member tells them
      // apart. Even a functionType of 0 picks AggregationQueryExpression, while an inherited one
      // does not count.
      if (expressionType === QueryExpressionType.SubQuery) {
        return (Object.hasOwn(description, "functionType") ? AggregationQueryExpression : SubQueryExpression).create(
          description,
        );
      }
      return classes.get(expressionType)?.create(description) ?? refuseType("Expression", expressionType);
    });
  }
}

export const expressionFactory = singleton(ExpressionFactory, "Quovane.data.expressions.ExpressionFactory", {
  also: ["Quovane.ExpressionFactory"],
});
