import { modelUtils } from "#data/models/modelUtils";
import { applicationConfig } from "#structure/applicationConfig";
import type { CacheConfig } from "#structure/manifest";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";

export type AssociatedModel = NonNullable<CacheConfig["AssociatedModels"]>[number];

export const nameOf = (model: AssociatedModel) => (typeof model === "string" ? model : model.Name);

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
}

export const modelCacheUtils = singleton(ModelCacheUtils, "Quovane.core.ModelCacheUtils", {
  also: ["Quovane.ModelCacheUtils"],
});
