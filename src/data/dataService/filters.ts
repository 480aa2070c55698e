/*
 * Models the conditions of a query as a tree: single conditions hold expressions, and groups hold
 * named conditions or further groups. Assigned descriptions become objects in the apply methods,
 * which hand sides to expressionFactory and members of a group to queryFilterFactory. That factory
 * picks the class by filterType and may meet another group, so building a group recurses down to
 * its single conditions. FilterGroup does not extend BaseFilter, so code that accepts either has
 * to test for both.
 */
import { Serializable } from "#core/serializing/serializable";
import { genGuid } from "#core/values/guid";
import {
  DataValueType,
  QueryComparisonType,
  QueryExpressionType,
  QueryFilterType,
  QueryLogicalOperatorType,
} from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { option, options } from "#toolkit/classes/options";
import { published, singleton } from "#toolkit/classes/publish";
import { type Described, fromDescription, refuseType } from "./description";
import { type BaseExpression, expressionFactory } from "./expressions";

/**
 * Called anew for each side, so that no two members share one option object.
 */
const expression = () => option<BaseExpression | null, Described<BaseExpression>>(null);

/** A condition of a query, as the server's data service reads it. */
@published("Quovane.data.query.BaseFilter", { also: ["Quovane.BaseQueryFilter"] })
export class BaseFilter extends options(mix(Base, Serializable), {
  filterType: QueryFilterType.None as QueryFilterType,
  leftExpression: expression(),
  comparisonType: QueryComparisonType.Equal as QueryComparisonType,
  isEnabled: true,
  /** Compares days, whatever the time. */
  trimDateTimeParameterToDate: false,
}) {
  /**
   * A side may be given as a description or as a finished expression. Subclasses that add sides
   * have a method like this for each of them.
   */
  protected applyLeftExpression(given: Described<BaseExpression>) {
    return expressionFactory.create(given);
  }
}

@published("Quovane.data.query.CompareFilter", { also: ["Quovane.QueryCompareFilter"] })
export class CompareFilter extends options(BaseFilter, {
  filterType: QueryFilterType.Compare,
  rightExpression: expression(),
}) {
  protected applyRightExpression(given: Described<BaseExpression>) {
    return expressionFactory.create(given);
  }

  /**
   * A value without a type is sent as text, so callers with numbers, dates or lookups have to pass
   * dataValueType.
   */
  setRightParameterExpression(value: unknown, dataValueType: DataValueType = DataValueType.Text): void {
    this.rightExpression = expressionFactory.create({
      expressionType: QueryExpressionType.Parameter,
      parameter: { value, dataValueType },
    });
  }

  setLeftColumnExpression(columnPath: string): void {
    this.leftExpression = expressionFactory.create({ expressionType: QueryExpressionType.SchemaColumn, columnPath });
  }
}

/**
 * isNull and comparisonType say the same thing twice and nothing here keeps them in step. For "is
 * not null" both have to be set: isNull to false and comparisonType to IsNotNull.
 */
@published("Quovane.data.query.IsNullFilter", { also: ["Quovane.QueryIsNullFilter"] })
export class IsNullFilter extends options(BaseFilter, {
  filterType: QueryFilterType.IsNull,
  comparisonType: QueryComparisonType.IsNull,
  isNull: true,
}) {}

@published("Quovane.data.query.InFilter", { also: ["Quovane.QueryInFilter"] })
export class InFilter extends options(BaseFilter, {
  filterType: QueryFilterType.In,
  rightExpressions: option<(BaseExpression | null)[] | null, readonly Described<BaseExpression>[] | null>(null),
}) {
  /**
   * Null stays null, which differs from an empty list. Expressions keep the order in which they
   * are given.
   */
  protected applyRightExpressions(given: readonly Described<BaseExpression>[] | null) {
    return given?.map((each) => expressionFactory.create(each)) ?? null;
  }
}

/**
 * The two bounds are separate members, so either can be null while the other is set.
 */
@published("Quovane.data.query.BetweenFilter", { also: ["Quovane.QueryBetweenFilter"] })
export class BetweenFilter extends options(BaseFilter, {
  filterType: QueryFilterType.Between,
  comparisonType: QueryComparisonType.Between,
  rightLessExpression: expression(),
  rightGreaterExpression: expression(),
}) {
  protected applyRightLessExpression(given: Described<BaseExpression>) {
    return expressionFactory.create(given);
  }

  protected applyRightGreaterExpression(given: Described<BaseExpression>) {
    return expressionFactory.create(given);
  }
}

export type QueryFilter = BaseFilter | FilterGroup;

/** All of the conditions, or any of them, by names that tell nothing to the server. */
@published("Quovane.data.query.FilterGroup", { also: ["Quovane.QueryFilterGroup"] })
export class FilterGroup extends options(mix(Base, Serializable), {
  logicalOperation: QueryLogicalOperatorType.And as QueryLogicalOperatorType,
  isEnabled: true,
  filterType: QueryFilterType.FilterGroup as QueryFilterType,
  rootSchemaName: "",
  items: option<Record<string, QueryFilter>, object>({}),
}) {
  protected applyItems(given: object | null): Record<string, QueryFilter> {
    // Conditions that come out as null are left out and the others keep their names: with item0,
    // item1 and item2 given and item1 null, the group holds item0 and item2.
    const items = new Map<string, QueryFilter>();
    for (const [name, item] of Object.entries(given ?? {})) {
      const filter = queryFilterFactory.create(item);
      // The names of an array are just its indexes, so its members get a new guid each. An empty
      // name in a record is replaced in the same way.
      if (filter) items.set((!Array.isArray(given) && name) || genGuid(), filter);
    }
    return Object.fromEntries(items);
  }

  addFilter(filter: unknown, filterName?: string | null): void {
    // A new object is assigned instead of changing the present one, so the members pass through
    // the option again. A name that is already in use gives its place to the new filter, and a
    // filter that comes out as null changes nothing.
    const made = queryFilterFactory.create(filter);
    if (made) this.items = { ...this.items, [filterName || genGuid()]: made };
  }
}

/** Rows that refer to the query's, and meet conditions of their own. */
@published("Quovane.data.query.ExistsFilter", { also: ["Quovane.QueryExistsFilter"] })
export class ExistsFilter extends options(BaseFilter, {
  filterType: QueryFilterType.Exists,
  comparisonType: QueryComparisonType.Exists,
  subFilters: option<FilterGroup | null, Described<FilterGroup>>(null),
}) {
  /**
   * The description goes straight to FilterGroup and not through the factory, so it needs no
   * filterType. A finished group is kept as the same object, and undefined becomes null.
   */
  protected applySubFilters(given: Described<FilterGroup>) {
    return !given || given instanceof FilterGroup ? (given ?? null) : FilterGroup.create(given);
  }
}

/**
 * Keyed by the filterType that each class has as its default. A filter class without an entry can
 * be created directly but not from a description, and so not from a description inside a group.
 */
const classes = new Map<unknown, { create(config: object): QueryFilter }>([
  [QueryFilterType.Compare, CompareFilter],
  [QueryFilterType.IsNull, IsNullFilter],
  [QueryFilterType.Between, BetweenFilter],
  [QueryFilterType.In, InFilter],
  [QueryFilterType.Exists, ExistsFilter],
  [QueryFilterType.FilterGroup, FilterGroup],
]);

class QueryFilterFactory extends Base {
  create(config: unknown): QueryFilter | null {
    // Both base classes are tested, because a finished group would otherwise be taken for a
    // description.
    return fromDescription(config, config instanceof BaseFilter || config instanceof FilterGroup, (description) => {
      const { filterType } = description as { filterType?: unknown };
      return classes.get(filterType)?.create(description) ?? refuseType("Filter", filterType);
    });
  }
}

export const queryFilterFactory = singleton(QueryFilterFactory, "Quovane.data.query.QueryFilterFactory", {
  also: ["Quovane.QueryFilterFactory"],
});
