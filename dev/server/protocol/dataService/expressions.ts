/*
 * Turns the expression objects of a request into operands of the store's query language, each with
 * the type of its values. Reading starts at readExpression, which branches on the number of the
 * expression's type; arguments of functions come back to it, so expressions may nest. Single
 * aggregates and those over referring rows share one reader, which in turn resolves its column
 * like any plain one. Numbers without an entry here are refused as unreadable rather than passed
 * over.
 */
import type { ColumnType } from "../../store/model";
import { type Models, readStepBack } from "../../store/models";
import type { Aggregate, Asker, Condition, DatePart, Operand, Path, Referring } from "../../store/query";
import { type Given, given, meaning, unreadable } from "./json";
import { readMacro } from "./macros";
import { readParameter } from "./values";

/** What a request is read with: the models it speaks of, who asks, and the moment. */
export interface Reading {
  readonly models: Models;
  readonly asker: Asker;
  /**
   * Milliseconds since the epoch, since macros add hours to it in that unit.
   */
  readonly now: number;
}

/** An operand, and the type of its values. */
export interface Typed {
  readonly operand: Operand;
  readonly type: ColumnType;
}

/** Reads the filter that a sub-query has for its rows. */
type ReadFilter = (reading: Reading, model: string, filter: unknown) => Condition | undefined;

const aggregates: Readonly<Record<number, Aggregate>> = { 1: "count", 2: "sum", 3: "avg", 4: "min", 5: "max" };

const dateParts: Readonly<Record<number, DatePart>> = {
  1: "day",
  2: "week",
  3: "month",
  4: "year",
  5: "weekday",
  6: "hour",
  7: "hourMinute",
};

/**
 * The reader of filters comes in as an argument because filters.ts imports this function:
 * importing it here would tie the two modules in a circle.
 */
export function readExpression(reading: Reading, model: string, expression: unknown, readFilter: ReadFilter): Typed {
  const known = given(expression, "expression");
  switch (known.expressionType) {
    case 0:
      return readColumn(reading, model, known.columnPath);
    case 1:
      return readFunction(reading, model, known, readFilter);
    case 2: {
      const constant = readParameter(given(known.parameter, "parameter"));
      return { operand: constant, type: constant.type };
    }
    case 3: {
      // From here on the referring model counts, not the outer one: with
      // "[Activity:Account].Amount", both "Amount" and the sub-filters are read as columns of
      // Activity.
      const { referring, path } = readReferring(known.columnPath);
      const { operand, type } = readAggregate(reading, referring.model, known, path);
      const where = readFilter(reading, referring.model, known.subFilters);
      return { operand: { ...operand, over: { ...referring, ...(where && { where }) } }, type };
    }
    default:
      throw unreadable(`There is no type of expressions ${JSON.stringify(known.expressionType)}`);
  }
}

function readColumn({ models }: Reading, model: string, path: unknown) {
  if (typeof path !== "string") throw unreadable("A column has no path");
  const { name, type } = models.columnAt(model, path);
  // Only the last name gives way to the one that the model has for the column; the lookups before
  // it stay as the request wrote them.
  return { operand: { path: path.replace(/\w+$/, name) }, type };
}

function readFunction(reading: Reading, model: string, expression: Given, readFilter: ReadFilter): Typed {
  const { functionType, functionArgument } = expression;
  // Kept as a function because macros and aggregates read the argument in their own way: a macro
  // may have none, and reading it up front would refuse the request.
  const argument = () => readExpression(reading, model, functionArgument, readFilter).operand;
  switch (functionType) {
    case 1: {
      const constant = readMacro(expression, reading);
      return { operand: constant, type: constant.type };
    }
    case 2:
      return readAggregate(reading, model, expression, given(functionArgument, "aggregated column").columnPath);
    case 3: {
      // Parts are numbers, except hourMinute, which is compared as text.
      const part = meaning(dateParts, expression.datePartType, "part of dates");
      return { operand: { part, of: argument() }, type: part === "hourMinute" ? "string" : "number" };
    }
    case 4:
      return { operand: { length: argument() }, type: "number" };
    default:
      throw unreadable(`There is no type of functions ${JSON.stringify(functionType)}`);
  }
}

/**
 * A count is a number and an average a decimal whatever the column holds; sum, min and max keep
 * the column's type. The column is resolved for a count, too, so a count without a path is
 * refused.
 */
function readAggregate(
  reading: Reading,
  model: string,
  { aggregationType, aggregationEvalType }: Given,
  columnPath: unknown,
) {
  const aggregate = meaning(aggregates, aggregationType, "aggregation");
  const { operand, type } = readColumn(reading, model, columnPath);
  return {
    operand: { aggregate, of: operand.path, ...(aggregationEvalType === 2 && { distinct: true }) },
    type: aggregate === "count" ? "number" : aggregate === "avg" ? "decimal" : type,
  };
}

/** Parts a path into the step to rows that refer to this one, "[Activity:Account]", and their own path. */
export function readReferring(path: unknown): { referring: Referring; path: Path } {
  // Splits at the first dot alone: "[Activity:Account].Owner.Name" gives the step
  // "[Activity:Account]" and the path "Owner.Name". Without a dot the path is empty.
  const [step = "", rest = ""] = String(path).split(/\.(.*)/s);
  const back = readStepBack(step);
  if (!back) throw unreadable(`${JSON.stringify(path)} leads to no referring rows`);
  const { join: _, ...referring } = back;
  return { referring, path: rest };
}
