/*
 * Works out which columns a list is searched by, and fills the filter panel with the search module
 * and the configured additional ones. Control starts at initializeFilterPanel, which takes the
 * page's configuration from gridPage and registers onFilterChange, so a changed filter loads the
 * list anew. The methods run with the ListPage as `this` and call each other through it. The order
 * matters: the summary button depends on modules already being in the panel.
 */
import type { BaseFilterModule } from "#controls/filters/baseFilterModule";
import type { SearchFilterModule } from "#controls/filters/searchFilterModule";
import { text } from "#core/texts/texts";
import { FilterModuleTypes } from "#core/vocabulary/pages";
import { modelUtils } from "#data/models/modelUtils";
import type { Made } from "#screen/make";
import { gridPage } from "#sdk/gridPage";
import { Base } from "#toolkit/classes/base";
import type { ListPage } from "./listPage";
import type { ListPageView } from "./listPageView";

/** The strip over the list in which the user searches. */
export class ListSearch extends Base {
  getSearchColumns(this: ListPage): string[] | null {
    const { searchColumns, primaryColumn } = gridPage.getConfig(this.modelClass);
    // An empty array counts as configured: it is returned here, and getDefaultFilterModuleConfig
    // then makes no search module instead of falling back to the primary column.
    if (searchColumns) return searchColumns;
    return typeof primaryColumn === "string" && primaryColumn ? [primaryColumn] : null;
  }

  getDefaultFilterModuleConfig(this: ListPage): Made<SearchFilterModule> | null {
    const filterColumnNames = this.getSearchColumns();
    if (!filterColumnNames?.length) return null;
    // What is searched of a lookup is the text that it shows.
    for (const [index, name] of filterColumnNames.entries()) {
      filterColumnNames[index] = this.getSearchPath(name);
    }
    const { searchPlaceholder: placeHolder } = gridPage.getConfig(this.modelClass);
    // Without a placeholder the key is left out altogether, not set to undefined.
    const component = { markerValue: "gridSearchFilter", ...(placeHolder && { placeHolder }) };
    return { xtype: FilterModuleTypes.Search, filterColumnNames, model: this.modelClass, component };
  }

  getSearchPath(this: ListPage, name: string): string {
    const column = this.modelClass.ColumnConfigs.get(name);
    // With a lookup "Account" whose model displays "Name", the result is "Account.Name". A name
    // that already has a dot comes back as it is, so resolving it twice changes nothing.
    if (name.includes(".") || !modelUtils.isLookupColumn(column)) return name;
    const shown = modelUtils.getClass(column?.modelName ?? "")?.PrimaryDisplayColumnName;
    return shown ? `${name}.${shown}` : name;
  }

  initializeFilterPanel(this: ListPage, view: ListPageView): void {
    const { filterPanel } = view;
    const search = this.getDefaultFilterModuleConfig();
    if (search) filterPanel.addModule(search);
    const { additionalFilterModules } = gridPage.getConfig(this.modelClass);
    for (const { type, ...config } of additionalFilterModules?.getCollection().getRange() ?? []) {
      // Inside a detail, modules are left out unless their configuration sets isVisibleInDetail.
      if (this.isDetail() && !config.isVisibleInDetail) continue;
      filterPanel.addModule({ ...config, xtype: type } as Made<BaseFilterModule>);
    }
    filterPanel.on("filterchange", "onFilterChange", this);
    const accessibleName = text("Sys.ExtendedFiltersPicker.Title");
    filterPanel.setConfig({ extendedButton: this.getIsExtendedFiltersEnabled() && { accessibleName } });
    if (this.shouldUseFolderFilters()) view.setConfig({ folderButton: true });
    // Asked after the modules are added, because shouldUseSummaries is false while the panel has
    // none.
    if (this.shouldUseSummaries()) view.setConfig({ summaryButton: true });
  }

  hasFilterModules(this: ListPage): boolean {
    // Without a view the count is taken as 0, so the answer is false.
    return (this.getView()?.filterPanel.getModules().getCount() ?? 0) > 0;
  }

  filterPanelHasAnyModule(this: ListPage): boolean {
    return this.hasFilterModules();
  }

  onFilterChange(this: ListPage): void {
    this.loadData();
  }
}
