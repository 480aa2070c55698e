import type { ColumnType } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import { columnOf } from "./models";
import { encodeColumnName } from "./names";

/** A column as statements that write have it. */
export interface WrittenColumn {
  readonly column: string;
  readonly type: ColumnType;
  /** The stored name in brackets. */
  readonly name: string;
}

export interface WrittenColumns {
  readonly columns: readonly WrittenColumn[];
  /** All of their names, as an INSERT lists them, and as the change log does. */
  readonly names: string;
  readonly logged: string;
}

interface Plan extends WrittenColumns {
  readonly given: readonly string[];
  readonly columnCount: number;
}

const plans = new WeakMap<BaseModelClass, Plan>();

/** Describes the columns to write, lookup paths left out. Thousands of rows are written with the same columns. */
export function writtenColumns(model: BaseModelClass, given: readonly string[]): WrittenColumns {
  const known = plans.get(model);
  if (known?.columnCount === model.ColumnConfigs.getCount() && areEqual(known.given, given)) return known;
  const columns = given
    .filter((column) => !column.includes("."))
    .map((column) => {
      const config = columnOf(model, column);
      return { column, type: config.columnType, name: encodeColumnName(column, config, true) };
    });
  const names = columns.map(({ name }) => name).join(", ");
  const logged = columns.map(({ column }) => column).join(",");
  const plan = { given: [...given], columnCount: model.ColumnConfigs.getCount(), columns, names, logged };
  plans.set(model, plan);
  return plan;
}

function areEqual(first: readonly string[], second: readonly string[]): boolean {
  return first.length === second.length && first.every((name, index) => name === second[index]);
}
