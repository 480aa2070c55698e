/*
 * Translates client filters into the filter classes of the data service. convert sends groups and
 * single filters down separate paths, and groups come back to it for each member. A single filter
 * becomes an existence, list, null or comparison condition, with "not" folded into the comparison
 * type through tables of pairs. The right side is typed by the column that the filter names, and
 * macros are either passed to the server as functions or evaluated here. Filters already in the
 * server's form take another way, through the readers of writtenFilters.
 */
import { Exception, NotImplementedException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { GUID_EMPTY } from "#core/values/guid";
import { evaluateMacrosValue, ValueMacros } from "#core/values/macros";
import {
  ColumnTypes,
  type ComparisonType,
  ComparisonTypes,
  DataValueType,
  DatePartType,
  FilterFunctions,
  FilterLogicalOperations,
  FilterOperations,
  FilterTypes,
  LogSeverityLevel,
  QueryComparisonType,
  QueryFunctionType,
  QueryLogicalOperatorType,
  QueryMacrosType,
} from "#core/vocabulary/enums";
import { Filter, type FilterConfig, type MacrosParams } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { dataUtils } from "#data/utilities/dataUtils";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { deepCopy } from "#toolkit/objects";
import { type BaseExpression, ColumnExpression, FunctionExpression, ParameterExpression } from "./expressions";
import { CompareFilter, ExistsFilter, FilterGroup, InFilter, IsNullFilter, type QueryFilter } from "./filters";
import { isEmptyParameter, readExpression, readFilter, readParameter } from "./writtenFilters";

/**
 * A pair is read by Number(isNot): index 0 is the plain comparison and index 1 its opposite, so
 * the order within each pair matters.
 */
const { Equal, NotEqual, Less, LessOrEqual, Greater, GreaterOrEqual, Exists, NotExists } = QueryComparisonType;
type Pair = readonly [comparison: QueryComparisonType, negated: QueryComparisonType];

/**
 * Shared by Like and SubStringOf, which therefore give the same condition.
 */
const contains: Pair = [QueryComparisonType.Contain, QueryComparisonType.NotContain];
/** These functions are comparisons of their own to the server. */
const functionComparisons = new Map<unknown, Pair>([
  [FilterFunctions.In, [Equal, NotEqual]],
  [FilterFunctions.NotIn, [NotEqual, Equal]],
  [FilterFunctions.EndsWith, [QueryComparisonType.EndWith, QueryComparisonType.NotEndWith]],
  [FilterFunctions.StartsWith, [QueryComparisonType.StartWith, QueryComparisonType.NotStartWith]],
  [FilterFunctions.Like, contains],
  [FilterFunctions.SubStringOf, contains],
]);
/**
 * The opposite of an order comparison takes in the equal case: "not less than 5" has to find 5
 * itself, so Less is paired with GreaterOrEqual and not with Greater.
 */
const comparisons = new Map<unknown, Pair>([
  [ComparisonTypes.Equal, [Equal, NotEqual]],
  [ComparisonTypes.NotEqual, [NotEqual, Equal]],
  [ComparisonTypes.Less, [Less, GreaterOrEqual]],
  [ComparisonTypes.LessOrEqual, [LessOrEqual, Greater]],
  [ComparisonTypes.Greater, [Greater, LessOrEqual]],
  [ComparisonTypes.GreaterOrEqual, [GreaterOrEqual, Less]],
]);

/**
 * Serves as the test for a date function too: a function with an entry here gets a date part on
 * its left side and an integer on its right.
 */
const dateParts = new Map<unknown, DatePartType>([
  [FilterFunctions.Year, DatePartType.Year],
  [FilterFunctions.Month, DatePartType.Month],
  [FilterFunctions.Day, DatePartType.Day],
]);

/**
 * Of these, SysSetting is evaluated on the device, and the other five have branches of their own
 * in getRightExpressionByFilter.
 */
const { CurrentDate, CurrentDateTime, CurrentUser, CurrentUserAccount, CurrentUserContact, SysSetting } = ValueMacros;
const { CurrentUserContactId, CurrentDateEnd, CurrentUserContactName, CurrentTime, GenerateUId, CurrentUserId } =
  ValueMacros;
/** What only the device knows, or knows as well. */
const localMacros = new Set<unknown>([
  ...[
    CurrentUserContactId,
    CurrentDateEnd,
    CurrentUserContactName,
    SysSetting,
    CurrentTime,
    GenerateUId,
    CurrentUserId,
  ],
]);

/** By how many days or hours a date is moved, ahead and back. */
const shifts = new Map<string, readonly [QueryMacrosType, QueryMacrosType]>([
  ["d", [QueryMacrosType.NextNDays, QueryMacrosType.PreviousNDays]],
  ["h", [QueryMacrosType.NextNHours, QueryMacrosType.PreviousNHours]],
]);

/** Turns our filters, and those that the server's application has written, into conditions for its data service. */
class QueryFilterConverter extends Base {
  /** Throws where the data service has no words for what a filter says. */
  convert(filters: Filter | FilterConfig | null | undefined, modelName: string): QueryFilter | null {
    // No filter gives null, the same answer as for a list without values, so callers have to
    // expect null in both cases.
    if (!filters) return null;
    // A plain configuration is copied so that the caller's object stays untouched. A Filter
    // instance is used as it is, and the next line may set its modelName.
    const filter = filters instanceof Filter ? filters : Filter.create(deepCopy(filters));
    // A filter's own model wins. Conditions about other records depend on this, as they name a
    // model that differs from the one around them.
    filter.modelName ||= modelName;
    try {
      return filter.type === FilterTypes.Group ? this.convertGroupFilter(filter) : this.convertSingleFilter(filter);
    } catch (error) {
      // Logging does not swallow the error: it is thrown on, so one condition that can't be
      // expressed fails the whole conversion and is not silently left out.
      if (error instanceof NotImplementedException) logger.logException(LogSeverityLevel.Warning, error);
      throw error;
    }
  }

  convertGroupFilter(filter: Filter): QueryFilter {
    const { subfilters, isNot, logicalOperation, modelName } = filter;
    const [first, ...others] = subfilters ?? [];
    // A negated group is accepted in one form: a single member that asks whether records exist.
    // That member goes straight to createNotExistsFilter and does not inherit the group's model
    // through convert, so it must bring its own modelName.
    if (isNot) {
      const isExistence = first?.operation === FilterOperations.Any && others.length === 0;
      if (isExistence) return this.createNotExistsFilter(first);
      throw NotImplementedException.create({ message: "isNot not supported for group filters" });
    }
    // Names come from the position before null results are dropped by FilterGroup, so a dropped
    // member leaves a gap in the numbers. Each member inherits the model of the group unless it
    // has one.
    const items = (subfilters ?? []).map((subfilter, index) => [
      `item${index}`,
      this.convert(subfilter, modelName ?? ""),
    ]);
    // Any operation other than Or, an unset one included, is taken as And.
    const isAny = logicalOperation === FilterLogicalOperations.Or;
    return FilterGroup.create({
      logicalOperation: isAny ? QueryLogicalOperatorType.Or : QueryLogicalOperatorType.And,
      rootSchemaName: modelName ?? "",
      items: Object.fromEntries(items),
    });
  }

  convertSingleFilter(filter: Filter): QueryFilter | null {
    // Existence is decided first, since such a filter may also carry a function for its inner
    // condition.
    if (filter.operation === FilterOperations.Any) return this.createExistsFilter(filter);
    const { funcType } = filter;
    if (funcType !== FilterFunctions.In && funcType !== FilterFunctions.NotIn) return this.createSimpleFilter(filter);
    const rightExpressions = this.getRightExpressions(filter);
    // A list without values places no condition: the filter is left out instead of matching
    // nothing.
    if (rightExpressions.length === 0) return null;
    return InFilter.create({
      leftExpression: columnOf(filter),
      comparisonType: this.getComparisonType(filter),
      rightExpressions,
    });
  }

  getComparisonType({ funcType, compareType, isNot }: Filter): QueryComparisonType {
    // A function with a comparison of its own overrides compareType. Others, such as ToUpper or
    // Year, have no entry and fall back to compareType, so a year can be compared by "less" or
    // "greater".
    return functionComparisons.get(funcType)?.[Number(isNot)] ?? this.getQueryComparisonType(compareType, isNot);
  }

  getQueryComparisonType(compareType: ComparisonType, isNot = false): QueryComparisonType {
    const pair = comparisons.get(compareType);
    // Reached by names that are functions and not comparisons, such as "like" given as a
    // compareType.
    if (!pair) throw Exception.create({ message: `Wrong compare type ${compareType}` });
    return pair[Number(isNot)] as QueryComparisonType;
  }

  /**
   * Rows of the filter's model refer to the record, and meet the filter's own condition if it has one. "Not" is about that
   * condition; without one it means that there are no such rows.
   */
  createExistsFilter(filter: Filter, comparisonType: QueryComparisonType = Exists): ExistsFilter {
    const { modelName, assocProperty, masterColumnName, property, isNot } = filter;
    const opposite = comparisonType === Exists ? NotExists : Exists;
    // Absent parts are skipped along with their colons: Task and Owner give Task:Owner, and a
    // master column adds a third part. The leading model name is that of the referring rows.
    const reference = [modelName, assocProperty, masterColumnName].filter(Boolean).join(":");
    // The key belongs to the referring model, as the path ends on its rows. Id stands in when the
    // model is unknown.
    const key = classOf(filter)?.PrimaryColumnName ?? "Id";
    const condition = () => {
      // The clone drops the reference and becomes a general filter. Were the operation still Any,
      // convert would come back here without end. These members are spread last so that they win
      // over the cloned ones, while isNot stays and negates the inner condition.
      const own = { assocProperty: null, masterColumnName: null, operation: FilterOperations.General };
      return this.convert(Filter.create({ ...filter.getCloneConfig(), ...own }), modelName ?? "");
    };
    return ExistsFilter.create({
      comparisonType: isNot && !property ? opposite : comparisonType,
      leftExpression: ColumnExpression.create({ columnPath: `[${reference}].${key}` }),
      subFilters: { rootSchemaName: modelName, items: property ? { detailedFilter: condition() } : {} },
    });
  }

  createNotExistsFilter(filter: Filter): ExistsFilter {
    return this.createExistsFilter(filter, NotExists);
  }

  createSimpleFilter(filter: Filter): QueryFilter {
    const comparisonType = this.getComparisonType(filter);
    const value = this.getValue(filter);
    // The test is for null itself, so 0 and false go on to a comparison. That matters for macros,
    // whose code may be 0.
    if (value === null) return this.createIsNullFilter(filter, comparisonType);
    // Trimming to days applies to date parts and to the macro for today. valueIsMacros is checked
    // with it, as an ordinary value may happen to equal the code of that macro.
    const isDatePart = dateParts.has(filter.funcType);
    return CompareFilter.create({
      comparisonType,
      leftExpression: isDatePart ? this.getLeftExpressionForDatePartFunctions(filter) : columnOf(filter),
      rightExpression: isDatePart
        ? this.getParameterExpression(value, DataValueType.Integer)
        : this.getRightExpressionByFilter(filter, value),
      trimDateTimeParameterToDate: isDatePart || (filter.valueIsMacros && value === CurrentDate),
    });
  }

  private createIsNullFilter(filter: Filter, comparisonType: QueryComparisonType): IsNullFilter {
    const leftExpression = columnOf(filter);
    // The comparison already includes the negation, so "not equal" with isNot arrives here as
    // Equal and asks for null.
    if (comparisonType === Equal) return IsNullFilter.create({ leftExpression });
    if (comparisonType !== NotEqual) {
      const message = "For null value only 'equal' or 'not equal' comparison accepted";
      throw NotImplementedException.create({ message });
    }
    // isNull and comparisonType both change, because the defaults of IsNullFilter describe the
    // opposite case.
    return IsNullFilter.create({ leftExpression, isNull: false, comparisonType: QueryComparisonType.IsNotNull });
  }

  /** The one value that a filter compares with. */
  getValue(filter: Filter): unknown {
    // funcArgs takes precedence over value, and just the first member of an array is used. ToUpper
    // changes the value here, while the left side stays the plain column: ab is compared as AB.
    const given = filter.funcArgs ?? filter.value;
    const value = Array.isArray(given) ? given[0] : given;
    return filter.funcType === FilterFunctions.ToUpper && typeof value === "string" ? value.toUpperCase() : value;
  }

  /** The values of a list. */
  getRightExpressions(filter: Filter): ParameterExpression[] {
    const given = filter.funcArgs ?? filter.value;
    // A single value becomes a list of one: 5 gives [5]. Null and undefined give an empty list,
    // though a null inside an array is kept as a member.
    const values: unknown[] = Array.isArray(given) ? given : given === undefined || given === null ? [] : [given];
    return values.map((value) => this.getParameterExpressionByFilter(filter, value));
  }

  getLeftExpressionForDatePartFunctions(filter: Filter): FunctionExpression {
    // The column is wrapped in a function that takes the year, month or day out of it, so the
    // right side is an integer and not a date.
    return FunctionExpression.create({
      functionType: QueryFunctionType.DatePart,
      datePartType: dateParts.get(filter.funcType),
      functionArgument: columnOf(filter),
    });
  }

  /** The user and the present are left to the server; other macros get their value here. */
  getRightExpressionByFilter(filter: Filter, value: unknown): BaseExpression {
    // Has to come first, because macro codes are ordinary values: 11 means the user in a macro
    // filter and simply 11 in any other.
    if (!filter.valueIsMacros) return this.getParameterExpressionByFilter(filter, value);
    if (value === CurrentUserContact) return this.getMacrosExpression(QueryMacrosType.CurrentUserContact);
    if (value === CurrentUser) return this.getMacrosExpression(QueryMacrosType.CurrentUser);
    if (value === CurrentDate || value === CurrentDateTime) return this.getCurrentDateTimeExpressionByFilter(filter);
    // The account is filled in from the user's data, and GUID_EMPTY stands in for a user without
    // one, so the condition is still sent with a value.
    if (value === CurrentUserAccount) {
      return this.getParameterExpressionByFilter(filter, currentUserInfo.accountId || GUID_EMPTY);
    }
    // Unknown codes stop here and never reach the evaluation below.
    if (!localMacros.has(value)) throw Exception.create({ message: `Wrong macros ${value}` });
    return this.getParameterExpressionByFilter(filter, evaluateMacrosValue(value, filter.macrosParams));
  }

  getCurrentDateTimeExpressionByFilter(filter: Filter): BaseExpression {
    const { macrosParams } = filter;
    // Without parameters the date and the date with time both become the Today macro. They differ
    // in trimDateTimeParameterToDate, which createSimpleFilter sets for CurrentDate.
    if (!macrosParams) return this.getMacrosExpression(QueryMacrosType.Today);
    const macrosType = this.getMacrosType(macrosParams);
    // The direction is in the macro and the amount in its argument, so the sign is removed: -7
    // days becomes PreviousNDays with 7.
    if (macrosType) return this.getMacrosExpression(macrosType, Math.abs(shiftOf(macrosParams).value));
    // Parts of a date without a server macro, such as months, are worked out on the device and
    // sent as a value of the column's type.
    return this.getParameterExpressionByFilter(filter, evaluateMacrosValue(this.getValue(filter), macrosParams));
  }

  /** None where the server can't count in that part of a date. */
  getMacrosType(params: MacrosParams): QueryMacrosType | undefined {
    const { datePart, value } = shiftOf(params);
    // The letter is lowered, so D and d mean the same. Zero counts as ahead, and a part without an
    // entry gives undefined.
    return shifts.get(datePart.toLowerCase())?.[value < 0 ? 1 : 0];
  }

  getMacrosExpression(macrosType: QueryMacrosType, argument?: number): FunctionExpression {
    // The comparison with undefined keeps an argument of 0, which a test for truth would drop.
    const functionArgument =
      argument === undefined ? null : this.getParameterExpression(argument, DataValueType.Integer);
    return FunctionExpression.create({ functionType: QueryFunctionType.Macros, macrosType, functionArgument });
  }

  getParameterExpression(value: unknown, dataValueType: DataValueType): ParameterExpression {
    return ParameterExpression.create({ parameter: { value, dataValueType } });
  }

  getParameterExpressionByFilter(filter: Filter, value: unknown): ParameterExpression {
    // The type follows the column and not the value, so text given for a lookup column is sent as
    // a lookup.
    return this.getParameterExpression(value, this.getDataValueTypeForFilterColumn(filter));
  }

  getDataValueTypeForFilterColumn(filter: Filter): DataValueType {
    const model = classOf(filter);
    // The whole path is followed, so Owner.Owner.Size is typed by Size, a number. An unknown model
    // or column falls back to text.
    const column = model && modelUtils.getColumnConfig(model, filter.property ?? "").column;
    return dataUtils.getDataValueType(column?.columnType ?? ColumnTypes.string);
  }

  /** Reads a filter that the server's application has written; what is incomplete or unknown in it is left out. */
  convertByConfig(config: unknown): QueryFilter | null {
    // Passes through factoryFilter, so a subclass that overrides that method changes this one as
    // well.
    return this.factoryFilter(config);
  }

  factoryFilter(config: unknown): QueryFilter | null {
    return readFilter(config);
  }

  factoryExpression(config: unknown): BaseExpression | null {
    return readExpression(config);
  }

  factoryParameter(config: unknown): ReturnType<typeof readParameter> {
    return readParameter(config);
  }

  isExpressionParameterEmpty(expression: BaseExpression | null): boolean {
    // Tells nothing about the filter around the expression; the caller decides whether that can do
    // without it.
    return isEmptyParameter(expression);
  }
}

/**
 * A filter without a property gives an empty path and no error.
 */
const columnOf = ({ property }: Filter) => ColumnExpression.create({ columnPath: property ?? "" });

const classOf = ({ modelName }: Filter): BaseModelClass | undefined => modelUtils.getClass(modelName ?? "");

/** The code of a setting is no shift. */
function shiftOf(params: MacrosParams): { datePart: string; value: number } {
  // Parameters may be plain text, which has no part or amount. The empty part finds no shift, so
  // such a macro is evaluated on the device.
  const { datePart = "", value = 0 } = typeof params === "string" ? {} : params;
  return { datePart, value };
}

export const queryFilterConverter = singleton(QueryFilterConverter, "Quovane.util.QueryFilterConverter", {
  also: ["Quovane.QueryFilterConverter"],
});
