import { List } from "#controls/list/list";
import { type PageType, PageTypes } from "#core/vocabulary/pages";
import type { DataOperation } from "#data/proxies/dataOperation";
import type { BaseStore } from "#data/stores/baseStore";
import { BaseModelPage } from "#pages/base/baseModelPage";
import { BaseModelPageView } from "#pages/base/baseModelPageView";
import { gridPage } from "#sdk/gridPage";
import { applicationConfig } from "#structure/applicationConfig";
import type { ConfigOf } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";

/**
 * The two classes here stand in for the lists of sections until those are built, and then go with this folder. They show a
 * section's records as its list is configured.
 */
@published("Quovane.view.BaseGridPage.View")
export class SectionView extends options(BaseModelPageView, {
  layout: { type: "fit" },
  pageType: PageTypes.Grid as PageType | null,
  /** Names the class of the store. */
  grid: { store: "Quovane.store.BaseStore" },
}) {}

@published("Quovane.controller.BaseGridPage")
export class SectionPage extends BaseModelPage {
  private store: BaseStore | null = null;

  override initializeView(view: SectionView): void {
    super.initializeView(view);
    this.initializeNavigationTitle();
    view.navigationPanel?.setConfig({ menuButton: true });
    const model = this.modelClass;
    const store = createByName<BaseStore>(view.grid.store, { model, autoDestroy: true });
    store.on("beforeload", (_store, { config }: DataOperation) => {
      config.queryConfig ??= gridPage.getQueryConfig(model);
    });
    const { searchColumns, searchPlaceholder, additionalFilterModules, gridTitle, ...columns } =
      gridPage.getConfig(model);
    const primaryColumn = model.PrimaryDisplayColumnName;
    view.add(List.create({ primaryColumn, ...(columns as ConfigOf<List>), store }));
    this.store = store;
  }

  /** What can be done with records comes with their lists. */
  override initializeActionManagerItems(): void {}

  override getDefaultTitle(): string | undefined {
    return applicationConfig.getModuleConfigByModel(this.modelClass)?.Title;
  }

  override async loadData(): Promise<void> {
    await super.loadData();
    this.store?.loadPage(1);
  }
}
