import { logger } from "#core/log/logger";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { find } from "#toolkit/classes/registry";
import type { QueryConfig } from "./queryConfig";

/**
 * For lists, whose settings may be older than their models: what a model has no more is neither read nor sorted by, so that
 * the rest is shown. Filters stay as they are, since without one of its conditions a list would find everything.
 */
export function leaveOutGone<Query extends QueryConfig | null>(queryConfig: Query): Query {
  const model = find<BaseModelClass>(queryConfig?.modelName ?? "");
  if (!queryConfig || !model) return queryConfig;
  const { columns, orderByColumns } = queryConfig;
  const named = new Set([...columns, ...orderByColumns.map(({ column }) => column)]);
  const gone = [...named].filter((path) => !isThere(model, path));
  if (gone.length === 0) return queryConfig;
  logger.error(`A list names columns that the model ${queryConfig.modelName} has no more: ${gone.join(", ")}`);
  queryConfig.removeColumns(gone);
  queryConfig.setConfig({ orderByColumns: orderByColumns.filter(({ column }) => !gone.includes(column)) });
  return queryConfig;
}

/** Of models that are unknown here nobody can say which columns they have. */
function isThere(model: BaseModelClass, path: string): boolean {
  if (modelUtils.isOppositeReferenceColumn(path)) return true;
  let holder: BaseModelClass | undefined = model;
  for (const name of modelUtils.getLookupPathColumns(path)) {
    if (!holder) return true;
    const column = holder.ColumnConfigs.get(name);
    if (!column) return false;
    holder = column.modelName ? find<BaseModelClass>(column.modelName) : undefined;
  }
  return true;
}
