import type { BaseModelClass } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { associationsOf } from "./requests";

/** A query that names no columns stands for all of the model's. What identifies a record always belongs to it. */
export function completeQuery(model: BaseModelClass, given?: QueryConfig | null): QueryConfig {
  const queryConfig = given ?? QueryConfig.create();
  queryConfig.modelName ??= model.getName();
  if (queryConfig.columns.length === 0) queryConfig.columns = model.getColumnNames();
  if (model.PrimaryColumnName) queryConfig.addColumn(model.PrimaryColumnName);
  for (const { association, queryConfig: details } of associationsOf(model.getAssociations(), queryConfig)) {
    completeQuery(association.getAssociatedModel() as BaseModelClass, details);
  }
  return queryConfig;
}
