import { applicationConfigService } from "#core/services/applicationConfig";
import { type FilterFunction, FilterFunctions, valueAt } from "#core/vocabulary/enums";
import { replaceable } from "#toolkit/classes/replaceable";

export const { findParentModelByModelName, getFilterFuncTypeBySearchValue } = replaceable("Quovane.util", {
  /** The column that leads from a model's record to the one whose rights it shares. */
  findParentModelByModelName(modelName: string): string | null {
    const items = applicationConfigService().manifest?.SyncOptions?.ModelDataImportConfig ?? [];
    const item = items.find((item) => typeof item === "object" && item?.Name === modelName);
    return (typeof item === "object" && item.SyncByParentObjectWithRights) || null;
  },

  /** How a search compares: a text with "%" is looked for anywhere, others as the server has chosen. */
  getFilterFuncTypeBySearchValue(value: unknown): FilterFunction {
    if (String(value).includes("%")) return FilterFunctions.SubStringOf;
    const { PreferredFilterFuncType, PreferedFilterFuncType } = applicationConfigService().manifest ?? {};
    const chosen = valueAt(PreferredFilterFuncType || PreferedFilterFuncType || "");
    return (chosen as FilterFunction | undefined) ?? FilterFunctions.StartsWith;
  },
});
