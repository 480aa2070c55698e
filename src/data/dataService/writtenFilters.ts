/*
 * Turns plain objects that describe filters into filter and expression objects. The class name in
 * an object picks a reader from one of two tables, one for filters and one for expressions, while
 * groups take a path of their own. Filters hold expressions, and subqueries and aggregations hold
 * filters again, so the two reading functions call each other down to the leaves. A description
 * that can't be used becomes null, mostly with a warning in the log, so one bad condition doesn't
 * stop its neighbours from being read.
 */
import { NotImplementedException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { DataValueType, LogSeverityLevel } from "#core/vocabulary/enums";
import { isEmpty, isPlainObject } from "#toolkit/objects";
import {
  AggregationQueryExpression,
  type BaseExpression,
  ColumnExpression,
  FunctionExpression,
  ParameterExpression,
  SubQueryExpression,
} from "./expressions";
import {
  BetweenFilter,
  CompareFilter,
  ExistsFilter,
  FilterGroup,
  InFilter,
  IsNullFilter,
  type QueryFilter,
} from "./filters";
import { Parameter } from "./parameter";

// Filters as the server's application writes them: every object names its class, as that application calls it.

type Written = Record<string, unknown>;

/** Why a filter is left out. */
class Incomplete {
  /**
   * Thrown while a filter is read and caught in readFilter, which logs the reason behind the class
   * name.
   */
  constructor(readonly reason: string) {}
}

/**
 * Reads an operand that the filter can't do without. An unknown class comes back from
 * readExpression as null and ends here too, so it leaves two warnings: one about the expression,
 * one about the filter.
 */
const filled = (written: Written, name: string): BaseExpression | null => {
  const expression = readExpression(written[name]);
  if (!expression || isEmptyParameter(expression)) throw new Incomplete(`has empty parameter in ${name}`);
  return expression;
};

const filterReaders = new Map<unknown, (written: Written) => QueryFilter>([
  [
    "Quovane.CompareFilter",
    (written) => CompareFilter.create({ ...written, rightExpression: filled(written, "rightExpression") }),
  ],
  [
    "Quovane.BetweenFilter",
    (written) =>
      BetweenFilter.create({
        ...written,
        rightLessExpression: filled(written, "rightLessExpression"),
        rightGreaterExpression: filled(written, "rightGreaterExpression"),
      }),
  ],
  [
    "Quovane.InFilter",
    (written) => {
      const given: unknown[] = Array.isArray(written.rightExpressions) ? written.rightExpressions : [];
      // A list survives the loss of entries: of three values with one empty, two remain. The
      // filter is given up when none is left, which is also the case if no array was given.
      const rightExpressions = given.map(readExpression).filter((each) => each && !isEmptyParameter(each));
      if (rightExpressions.length === 0) throw new Incomplete("has empty rightExpressions");
      return InFilter.create({ ...written, rightExpressions });
    },
  ],
  [
    "Quovane.ExistsFilter",
    (written) => ExistsFilter.create({ ...written, subFilters: readFilter(written.subFilters) as FilterGroup | null }),
  ],
  ["Quovane.IsNullFilter", (written) => IsNullFilter.create(written)],
]);

/** None for a filter that is incomplete or unknown: a warning tells of it. */
export function readFilter(config: unknown): QueryFilter | null {
  if (!isPlainObject(config)) return null;
  const { className, ...written } = config;
  if (className === "Quovane.FilterGroup") return readGroup(written);
  const read = filterReaders.get(className);
  if (!read) return refuse("Filter", className);
  try {
    if (!isPlainObject(written.leftExpression)) throw new Incomplete("has empty leftExpression");
    const leftExpression = readExpression(written.leftExpression);
    // The read expression has to come after the spread to replace the raw one. Null means that
    // refuse has already logged the unknown class.
    return leftExpression && read({ ...written, leftExpression });
  } catch (error) {
    // Other errors go on to the caller; just the incomplete filter is dropped.
    if (!(error instanceof Incomplete)) throw error;
    logger.warn(`${className} ${error.reason}`);
    return null;
  }
}

function readGroup(written: Written): FilterGroup {
  // An item that can't be read keeps its name with null as its value, and the group is made even
  // without items.
  const items = Object.entries(written.items ?? {}).map(([name, item]) => [name, readFilter(item)]);
  return FilterGroup.create({ ...written, items: Object.fromEntries(items) });
}

const expressionReaders = new Map<unknown, (written: Written) => BaseExpression>([
  ["Quovane.ColumnExpression", (written) => ColumnExpression.create(written)],
  [
    "Quovane.FunctionExpression",
    (written) => FunctionExpression.create({ ...written, functionArgument: readExpression(written.functionArgument) }),
  ],
  [
    "Quovane.ParameterExpression",
    (written) => ParameterExpression.create({ ...written, parameter: readParameter(written.parameter) }),
  ],
  [
    "Quovane.SubQueryExpression",
    (written) => SubQueryExpression.create({ ...written, subFilters: readFilter(written.subFilters) }),
  ],
  [
    "Quovane.AggregationQueryExpression",
    (written) => AggregationQueryExpression.create({ ...written, subFilters: readFilter(written.subFilters) }),
  ],
]);

export function readExpression(config: unknown): BaseExpression | null {
  if (!isPlainObject(config)) return null;
  const { className, ...written } = config;
  return expressionReaders.get(className)?.(written) ?? refuse("Expression", className);
}

const moments = new Set<unknown>([DataValueType.DateTime, DataValueType.Date, DataValueType.Time]);
const lookups = new Set<unknown>([DataValueType.Lookup, DataValueType.ImageLookup]);

/** Of a lookup with its name the identifier counts, and a date stands in quotes of its own. */
export function readParameter(config: unknown): Parameter | null {
  if (!isPlainObject(config)) return null;
  const { dataValueType, value } = config as { dataValueType?: DataValueType; value?: unknown };
  const read = () => {
    // A lookup value { value: "7", displayValue: "Ann" } gives "7"; a date '"2024-01-31"' loses
    // its double quotes, while a text of another type keeps them.
    if (lookups.has(dataValueType) && isPlainObject(value)) return value.value;
    return moments.has(dataValueType) && typeof value === "string" ? value.replaceAll('"', "") : value;
  };
  return Parameter.create({ dataValueType, value: read() });
}

/**
 * False for null, so callers test for a missing expression themselves.
 */
export function isEmptyParameter(expression: BaseExpression | null): boolean {
  return expression instanceof ParameterExpression && isEmpty(expression.parameter?.value);
}

function refuse(kind: string, className: unknown): null {
  const message = `${kind} class name "${className}" is not supported`;
  // The exception is made for the log and not thrown.
  logger.logException(LogSeverityLevel.Warning, NotImplementedException.create({ message }));
  return null;
}
