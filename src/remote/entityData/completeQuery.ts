import type { BaseModelClass } from "#data/models/baseModel";
import type { DataOperation } from "#data/proxies/dataOperation";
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

/** The same for all queries of an operation; one that has none gets its own. */
export function completeQueries({ config, model }: DataOperation, proxyModel: BaseModelClass | null): void {
  const { multipleModels, models = [], queryConfigs = [], queryConfig } = config;
  if (multipleModels) config.queryConfigs = models.map((each, place) => completeQuery(each, queryConfigs[place]));
  else config.queryConfig = completeQuery((model ?? proxyModel) as BaseModelClass, queryConfig);
}
