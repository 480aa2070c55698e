import { type PageType, PageTypes } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils } from "#data/models/modelUtils";
import { find } from "#toolkit/classes/registry";
import type { ModelEntry } from "../manifest";

/** A page as the manifest names it; one that no model names has none of this. */
export interface PageConfig {
  modelName?: string;
  /** The model's entry, or its whole configuration. */
  modelConfig?: Pick<ModelEntry, "RequiredModels" | "PagesExtensions" | "RequireLookupColumnsModels">;
  pageType?: PageType;
}

/** The first model that names the page says what it shows. */
export function findPage(models: Readonly<Record<string, ModelEntry>>, pageName: string): PageConfig {
  const types = [PageTypes.Preview, PageTypes.Edit, PageTypes.Grid];
  for (const [modelName, modelConfig] of Object.entries(models)) {
    const pageType = types.find((type) => modelConfig[type] === pageName);
    if (pageType) return { modelName, modelConfig, pageType };
  }
  return {};
}

/** The class of a model, once its module has run. */
export const classOf = (modelName: string | undefined) => (modelName ? find<BaseModelClass>(modelName) : undefined);

export function addOnce(list: string[], names: readonly (string | null | undefined)[]): void {
  for (const name of names) if (name && !list.includes(name)) list.push(name);
}

/** The models to which the lookup columns of a class refer, in the order of the columns. */
export function lookupTargets(
  model: BaseModelClass | undefined,
  isWanted: (column: ColumnConfig) => boolean = () => true,
): string[] {
  const targets: string[] = [];
  model?.ColumnConfigs.each((column) => {
    if (modelUtils.isLookupColumn(column) && isWanted(column)) addOnce(targets, [column.modelName]);
  });
  return targets;
}

/** The model to which a column refers; none when the class lacks the column, or isn't there. */
export function lookupTarget(model: BaseModelClass | undefined, columnName: string): string | undefined {
  const column = model?.ColumnConfigs.get(columnName);
  return (modelUtils.isLookupColumn(column) && column?.modelName) || undefined;
}
