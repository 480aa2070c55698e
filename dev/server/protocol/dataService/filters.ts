import type { Comparison, Condition } from "../../store/query";
import { type Reading, readExpression, readReversePath, type Typed } from "./expressions";
import { type Given, given, givenList, meaning, unreadable } from "./json";
import { convert } from "./values";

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
  if (filter === null || filter === undefined) return undefined;
  const known = given(filter, "filter");
  if (known.isEnabled === false) return undefined;
  return meaning(filters, known.filterType, "type of filters")(reading, model, known);
}

const read = (reading: Reading, model: string, expression: unknown) =>
  readExpression(reading, model, expression, readFilter);

const filters: Readonly<Record<number, (reading: Reading, model: string, filter: Given) => Condition | undefined>> = {
  1: (reading, model, filter) => {
    const [comparison, isNot] = meaning(comparisons, filter.comparisonType, "comparison");
    return onLeft(reading, model, filter, (left, from) => {
      const condition = compare(reading, filter, left, comparison, read(reading, from, filter.rightExpression));
      return isNot ? { not: condition } : condition;
    });
  },
  2: (reading, model, filter) => {
    const isNot = filter.comparisonType === 2 || filter.isNull === false;
    const condition = onLeft(reading, model, filter, ({ operand }) =>
      isNot ? { not: { isNull: operand } } : { isNull: operand },
    );
    const reverse = readReversePath(given(filter.leftExpression, "left side").columnPath);
    // Where nothing refers to the record, there is no value either.
    if (isNot || !reverse || reverse.isInner) return condition;
    return { any: [condition, { not: { exists: reverse.referring } }] };
  },
  3: (reading, model, filter) =>
    onLeft(reading, model, filter, (left, from) => ({
      all: [
        compare(reading, filter, left, ">=", read(reading, from, filter.rightLessExpression)),
        compare(reading, filter, left, "<=", read(reading, from, filter.rightGreaterExpression)),
      ],
    })),
  4: (reading, model, filter) => {
    const [comparison] = meaning(comparisons, filter.comparisonType, "comparison");
    const given = givenList(filter.rightExpressions, "values of a filter");
    return onLeft(reading, model, filter, (left, from) => {
      const values = given.map((each) => read(reading, from, each));
      const condition: Condition = filter.trimDateTimeParameterToDate
        ? { any: values.map((each) => compare(reading, filter, left, "=", each)) }
        : { left: left.operand, in: values.map(({ operand }) => operand) };
      return comparison === "<>" ? { not: condition } : condition;
    });
  },
  5: (reading, _model, { leftExpression, comparisonType, subFilters }) => {
    const { columnPath } = given(leftExpression, "path of referring rows");
    const reverse = readReversePath(columnPath);
    if (!reverse) throw unreadable(`${JSON.stringify(columnPath)} leads to no referring rows`);
    reading.models.columnAt(reverse.referring.model, reverse.path);
    const where = readFilter(reading, reverse.referring.model, subFilters);
    const condition: Condition = { exists: { ...reverse.referring, ...(where && { where }) } };
    return comparisonType === 16 ? { not: condition } : condition;
  },
  6: (reading, model, { items, logicalOperation }) => {
    const conditions = Object.values(given(items ?? {}, "items of a filter"))
      .map((each) => readFilter(reading, model, each))
      .filter((each) => each !== undefined);
    if (conditions.length < 2) return conditions[0];
    return logicalOperation === 1 ? { any: conditions } : { all: conditions };
  },
};

/** A condition on the left side of a filter. Over a reverse path, one of the referring rows has to fulfil it. */
function onLeft(
  reading: Reading,
  model: string,
  { leftExpression }: Given,
  condition: (left: Typed, model: string) => Condition,
): Condition {
  const left = given(leftExpression, "left side");
  const reverse = left.expressionType === 0 ? readReversePath(left.columnPath) : undefined;
  if (!reverse) return condition(read(reading, model, left), model);
  const { referring, path } = reverse;
  const leftExpressionThere = { leftExpression: { ...left, columnPath: path } };
  return { exists: { ...referring, where: onLeft(reading, referring.model, leftExpressionThere, condition) } };
}

/** Where the filter means days, the store compares a moment by the day on which it lies where the asker is. */
function compare({ asker }: Reading, filter: Given, left: Typed, compare: Comparison, right: Typed): Condition {
  const { operand } = right;
  const isDay = filter.trimDateTimeParameterToDate === true && left.type === "datetime" && "value" in operand;
  return { left: left.operand, compare, right: isDay ? convert(operand, "date", asker) : operand };
}
