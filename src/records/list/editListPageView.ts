import type { List } from "#controls/list/list";
import { modelUtils } from "#data/models/modelUtils";
import type { BaseStore } from "#data/stores/baseStore";
import type { Setting } from "#screen/make";
import { gridPage } from "#sdk/gridPage";
import { declaredOptions, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { isPlainObject } from "#toolkit/objects";
import { type Grid, ListPageView } from "./listPageView";

/** The page of a list whose rows can be changed; above them stand the names of the columns. */
@published("Quovane.view.BaseEditGridPage")
export class EditListPageView extends options(ListPageView, { grid: { xtype: "qveditlist" } }) {
  override applyGrid(setting: Setting<List>): Grid | null {
    if (!isPlainObject(setting) || "title" in setting) return super.applyGrid(setting);
    const modelName = modelNameOf(setting.store);
    const title = modelName && this.getDefaultGridTitle(modelName);
    return super.applyGrid(title ? { ...setting, title } : setting);
  }

  /** What the first column of the rows is called. */
  getDefaultGridTitle(modelName: string): string | null {
    const { primaryColumn } = gridPage.getConfig(modelName);
    if (typeof primaryColumn !== "string" || !primaryColumn) return null;
    return modelUtils.getClass(modelName)?.ColumnConfigs.get(primaryColumn)?.caption ?? null;
  }
}

/** A store is given itself, or by the name of a class that says whose records it holds. */
function modelNameOf(store: unknown): string | undefined {
  if (typeof store !== "string") return (store as BaseStore | null)?.getModel()?.getName();
  for (let at = find(store)?.prototype; at; at = Object.getPrototypeOf(at)) {
    const model = declaredOptions(at)?.model as string | { getName(): string } | null | undefined;
    if (model) return typeof model === "string" ? model : model.getName();
  }
  return undefined;
}
