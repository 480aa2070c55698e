import { modelUtils } from "#data/models/modelUtils";
import { details } from "#sdk/details";
import { type AssociationConfig, applicationConfig } from "#structure/applicationConfig";
import type { CacheConfig } from "#structure/manifest";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { importedColumns } from "../import/importedColumns";

export type AssociatedModel = NonNullable<CacheConfig["AssociatedModels"]>[number];

export const nameOf = (model: AssociatedModel) => (typeof model === "string" ? model : model.Name);

/** How the rows of a model refer to those of the main model. */
export type AssociatedRows = Pick<AssociationConfig, "modelName" | "parentColumnName" | "masterColumnName" | "filters">;

export function associatedRows(model: AssociatedModel): AssociatedRows {
  if (typeof model === "string") return { modelName: model };
  const { Name: modelName, ParentColumnName: parentColumnName, MasterColumnName: masterColumnName } = model;
  return { modelName, ...(parentColumnName && { parentColumnName }), ...(masterColumnName && { masterColumnName }) };
}

/** What the configuration doesn't say of such rows, the lists of related records know. */
export function completeRows(mainModelName: string, rows: AssociatedRows): AssociatedRows | undefined {
  if (rows.parentColumnName && rows.masterColumnName) return rows;
  const detail = details.get(mainModelName).findBy(({ model }) => model === rows.modelName);
  return detail && { ...rows, ...detail };
}

/** Knows which models are kept together with a model. */
class ModelCacheUtils extends Base {
  /** Those that the configuration adds to the details of the record page. */
  getApplicationConfigAssociatedModels(modelName: string): AssociatedModel[] {
    const models = applicationConfig.getCacheConfig(modelName)?.AssociatedModels;
    return Array.isArray(models) ? models : [];
  }

  getAssociatedModels(modelName: string): string[] {
    const added = this.getApplicationConfigAssociatedModels(modelName).map(nameOf);
    return [...new Set([...modelUtils.getDefaultAssociatedModels(modelName), ...added])];
  }

  /** The columns that are kept of a record. */
  getColumns(modelName: string): readonly string[] {
    return applicationConfig.getRecordQueryConfig(modelName, true).columns;
  }

  /** Those that are kept of the rows that refer to a record by a column; none where some of these rows may be missing. */
  getDetailColumns(owner: { modelName: string; column: string }, modelName: string): readonly string[] | null {
    const key = modelUtils.getClass(owner.modelName)?.PrimaryColumnName;
    const isWhole = (rows?: AssociatedRows | null) =>
      rows?.parentColumnName === owner.column && (rows.masterColumnName || key) === key && !rows.filters;
    const details = applicationConfig
      .getAssociationsConfigs(owner.modelName)
      .filter((one) => one.modelName === modelName);
    const shown = details.find(isWhole) ?? details[0];
    const configured = this.getApplicationConfigAssociatedModels(owner.modelName).find(
      (one) => nameOf(one) === modelName,
    );
    const rows = shown ?? (configured ? completeRows(owner.modelName, associatedRows(configured)) : null);
    const model = modelUtils.getClass(modelName);
    if (!isWhole(rows) || !model) return null;
    if (!shown) return importedColumns(model, [owner.column, ...this.getColumns(modelName)]);
    const name = shown.name ?? "";
    if (applicationConfig.getModelConfig(owner.modelName).columnSets.get(name)?.pagingConfig) return null;
    const query = applicationConfig.getRecordQueryConfig(owner.modelName, true).associationsConfig.get(name);
    return [owner.column, ...(query?.columns ?? [])];
  }
}

export const modelCacheUtils = singleton(ModelCacheUtils, "Quovane.core.ModelCacheUtils", {
  also: ["Quovane.ModelCacheUtils"],
});
