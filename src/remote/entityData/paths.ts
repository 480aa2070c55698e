import type { BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils } from "#data/models/modelUtils";
import { classOf, columnOf } from "#database/sql/models";

export interface Step {
  readonly name: string;
  readonly column: ColumnConfig;
}

/** The columns on the way of a path such as "Account.Owner.Name". One that the model lacks is an error. */
export function stepsOf(model: BaseModelClass, path: string): Step[] {
  const names = modelUtils.getLookupPathColumns(path);
  let holder = model;
  return names.map((name, index) => {
    const column = columnOf(holder, name);
    if (index < names.length - 1) holder = classOf(column.modelName);
    return { name, column };
  });
}

/** The columns by which records of a lookup are identified and named; nothing names those of an unknown model. */
export function columnsOfLookup({ modelName }: ColumnConfig): { key: string; display?: string } {
  const target = modelName ? modelUtils.getClass(modelName) : undefined;
  const { PrimaryColumnName, PrimaryDisplayColumnName: display } = target ?? {};
  const key = PrimaryColumnName ?? "Id";
  // What is called like yet another record has no name of its own.
  return display && target && !modelUtils.isLookupModelColumn(target, display) ? { key, display } : { key };
}

export const joinNames = (steps: readonly Step[]) => steps.map(({ name }) => name).join("/");
