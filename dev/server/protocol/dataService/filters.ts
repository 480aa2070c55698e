/*
 * Turns a tree of filters into one condition for the store. Each filter goes through readFilter,
 * which looks up a reader by the filter's type; groups and filters on referring rows call it again
 * for what they contain. A filter that sets no condition yields undefined, which callers leave out
 * instead of passing on. Values to compare with pass through readRight, which needs the left side
 * read first to know its type.
 */
import type { Comparison, Condition, Operand } from "../../store/query";
import { type Reading, readExpression, readReferring, type Typed } from "./expressions";
import { type Given, given, givenList, meaning } from "./json";
import { convert } from "./values";

/**
 * A second entry of true means that the condition is wrapped in "not": 10 becomes not startsWith.
 * Filters for null and for referring rows test their own numbers, 2 and 16, and don't use this
 * table.
 */
const comparisons: Readonly<Record<number, readonly [comparison: Comparison, isNot?: true]>> = {
  3: ["="],
  4: ["<>"],
  5: ["<"],
  6: ["<="],
  7: [">"],
  8: [">="],
  9: ["startsWith"],
  10: ["startsWith", true],
  11: ["contains"],
  12: ["contains", true],
  13: ["endsWith"],
  14: ["endsWith", true],
};

/** Undefined where the filter sets no condition. */
export function readFilter(reading: Reading, model: string, filter: unknown): Condition | undefined {
  // Only a missing filter counts as none; a text or a list is refused by the next line.
  if (filter === null || filter === undefined) return undefined;
  const known = given(filter, "filter");
  // Only an explicit false switches a filter off. This stands before the lookup of the type, so a
  // disabled filter of an unknown type is skipped, not refused.
  if (known.isEnabled === false) return undefined;
  return meaning(filters, known.filterType, "type of filters")(reading, model, known);
}

/**
 * Hands readFilter to the expressions, so that the filters of sub-queries are read by the same
 * rules as the outer ones.
 */
const read = (reading: Reading, model: string, expression: unknown) =>
  readExpression(reading, model, expression, readFilter);

const filters: Readonly<Record<number, (reading: Reading, model: string, filter: Given) => Condition | undefined>> = {
  1: (reading, model, filter) => {
    const [compare, isNot] = meaning(comparisons, filter.comparisonType, "comparison");
    const left = read(reading, model, filter.leftExpression);
    const right = readRight(reading, model, filter, left, filter.rightExpression);
    const condition = { left: left.operand, compare, right };
    return isNot ? { not: condition } : condition;
  },
  // Tests for null, and for the opposite if either the comparison is 2 or isNull is false; one of
  // the two is enough.
  2: (reading, model, { leftExpression, comparisonType, isNull }) => {
    const condition = { isNull: read(reading, model, leftExpression).operand };
    return comparisonType === 2 || isNull === false ? { not: condition } : condition;
  },
  // A range with both ends included: rightLessExpression is the lower bound and
  // rightGreaterExpression the upper one.
  3: (reading, model, filter) => {
    const left = read(reading, model, filter.leftExpression);
    const right = (expression: unknown) => readRight(reading, model, filter, left, expression);
    return {
      all: [
        { left: left.operand, compare: ">=", right: right(filter.rightLessExpression) },
        { left: left.operand, compare: "<=", right: right(filter.rightGreaterExpression) },
      ],
    };
  },
  4: (reading, model, filter) => {
    const [comparison] = meaning(comparisons, filter.comparisonType, "comparison");
    const left = read(reading, model, filter.leftExpression);
    const values = givenList(filter.rightExpressions, "values of a filter");
    // Each value is read against the same left side, so a list of moments is cut to days just as a
    // single one is.
    const condition = { left: left.operand, in: values.map((each) => readRight(reading, model, filter, left, each)) };
    return comparison === "<>" ? { not: condition } : condition;
  },
  5: (reading, _model, { leftExpression, comparisonType, subFilters }) => {
    const { referring, path } = readReferring(given(leftExpression, "path of referring rows").columnPath);
    reading.models.columnAt(referring.model, path);
    const where = readFilter(reading, referring.model, subFilters);
    // Without a filter of its own, a single referring row is enough to fulfil this.
    const condition: Condition = { exists: { ...referring, ...(where && { where }) } };
    return comparisonType === 16 ? { not: condition } : condition;
  },
  6: (reading, model, { items, logicalOperation }) => {
    const conditions = Object.values(given(items ?? {}, "items of a filter"))
      .map((each) => readFilter(reading, model, each))
      .filter((each) => each !== undefined);
    // A group of one is that condition itself, and a group of none, or of disabled filters only,
    // is undefined. With two or more, 1 joins them by "or" and anything else by "and".
    if (conditions.length < 2) return conditions[0];
    return logicalOperation === 1 ? { any: conditions } : { all: conditions };
  },
};

/** Where the filter means days, a moment is given as its day: so the store compares by the days of the column, too. */
function readRight(reading: Reading, model: string, filter: Given, left: Typed, expression: unknown): Operand {
  const { operand } = read(reading, model, expression);
  // Only constants are cut to a day; columns and functions on the right stay as they are. With an
  // offset of -120 minutes, 2026-05-01T22:30Z becomes "2026-05-02".
  const isDay = filter.trimDateTimeParameterToDate === true && left.type === "datetime" && "value" in operand;
  return isDay ? convert(operand, "date", reading.asker) : operand;
}
