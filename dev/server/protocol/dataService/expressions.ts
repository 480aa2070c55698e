import type { ColumnType } from "../../store/model";
import type { Models } from "../../store/models";
import type { Aggregate, Asker, Condition, DatePart, Operand, Path, Referring } from "../../store/query";
import { type Given, given, meaning, unreadable } from "./json";
import { readMacro } from "./macros";
import { readParameter } from "./values";

/** What a request is read with: the models it speaks of, who asks, and the moment. */
export interface Reading {
  readonly models: Models;
  readonly asker: Asker;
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
    case 3:
      return readAggregate(reading, model, known, known.columnPath, (from) =>
        readFilter(reading, from, known.subFilters),
      );
    default:
      throw unreadable(`There is no type of expressions ${JSON.stringify(known.expressionType)}`);
  }
}

function readColumn({ models }: Reading, model: string, path: unknown): Typed & { readonly operand: { path: Path } } {
  if (typeof path !== "string") throw unreadable("A column has no path");
  return { operand: { path }, type: models.columnAt(model, path).type };
}

function readFunction(reading: Reading, model: string, expression: Given, readFilter: ReadFilter): Typed {
  const { functionType, functionArgument } = expression;
  const argument = () => readExpression(reading, model, functionArgument, readFilter).operand;
  switch (functionType) {
    case 1: {
      const constant = readMacro(expression, reading);
      return { operand: constant, type: constant.type };
    }
    case 2:
      return readAggregate(reading, model, expression, given(functionArgument, "aggregated column").columnPath);
    case 3: {
      const part = meaning(dateParts, expression.datePartType, "part of dates");
      return { operand: { part, of: argument() }, type: part === "hourMinute" ? "string" : "number" };
    }
    case 4:
      return { operand: { length: argument() }, type: "number" };
    default:
      throw unreadable(`There is no type of functions ${JSON.stringify(functionType)}`);
  }
}

/** An aggregation of the rows themselves or, over a reverse path, of the rows that refer to each of them. */
function readAggregate(
  reading: Reading,
  model: string,
  { aggregationType, aggregationEvalType }: Given,
  path: unknown,
  readWhere?: (model: string) => Condition | undefined,
): Typed {
  const aggregate = meaning(aggregates, aggregationType, "aggregation");
  const reverse = readReversePath(path);
  const { operand, type } = readColumn(reading, reverse?.referring.model ?? model, reverse?.path ?? path);
  const where = reverse && readWhere?.(reverse.referring.model);
  return {
    operand: {
      aggregate,
      of: operand.path,
      ...(aggregationEvalType === 2 && { distinct: true }),
      ...(reverse && { over: { ...reverse.referring, ...(where && { where }) } }),
    },
    type: aggregate === "count" ? "number" : aggregate === "avg" ? "decimal" : type,
  };
}

const reversePath = /^([=<>*]*)\[([\w-]+):([\w-]+)(?::([\w-]+))?\]\.(.+)$/;

/** A path over rows that refer to this one, "[Activity:Account].Title"; an inner join asks that there are any. */
export function readReversePath(path: unknown): { isInner: boolean; referring: Referring; path: Path } | undefined {
  const [, join, model, column, parentColumn, rest] = reversePath.exec(String(path)) ?? [];
  if (!model || !column || !rest) return undefined;
  return { isInner: join === "=", referring: { model, column, ...(parentColumn && { parentColumn }) }, path: rest };
}
