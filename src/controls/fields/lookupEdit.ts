/*
 * Lets the user choose records of a model from a picker whose list is filtered by a search box and
 * configured by the model's grid settings. Opening first loads the model's modules, then clears
 * the old search, applies the filters, which also loads the store, and shows the picker. Each
 * change of the search takes the same way through applySearchFilters and loadStore, where a model
 * that demands a search gets a message instead of records. With multiple selection, the selected
 * records are moved to the head of what was loaded.
 */
import { FilterModuleTypes } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import type { TextField } from "#screen/fields/textField";
import { controlUtils } from "#screen/helpers/controlUtils";
import { lookupGridPage } from "#sdk/gridPage";
import { applicationConfig } from "#structure/applicationConfig";
import { structureLoader } from "#structure/loading/structureLoader";
import type { GridSettings } from "#structure/pageSettings";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Delay } from "#toolkit/timers";
import type { SearchFilterModule } from "../filters/searchFilterModule";
import { messageBox } from "../messages/messageBox";
import type { SelectPicker } from "../sheets/selectPicker";
import type { LookupPicker } from "./lookupPicker";
import { type PickerConfig, Select } from "./select";

/** The condition that the search box stands for. */
export const searchFilterName = "currentRecordFilter";

/**
 * A record of a model with any number of them: the picker has a search box, and shows them as the model's configuration says.
 * Raises "lookupaddbuttontap" (field) on the record page's panel when the user wants to add one.
 */
@published("Quovane.controls.LookupEdit", { also: ["Quovane.LookupEdit"], type: "qvlookupedit" })
export class LookupEdit extends options(Select, {}) {
  /**
   * Only narrows the inherited type. Without "declare" this could become a field of its own that
   * overwrites the inherited value when an instance is made.
   */
  declare picker: LookupPicker | null;
  private readonly searchFocus = new Delay(() => this.focusSearch());

  override initialize(): void {
    super.initialize();
    this.addCls("x-field-lookup");
    // A focus that is still waiting must not run on a destroyed field.
    this.own(() => this.searchFocus.cancel());
  }

  /** The model's modules say what the list shows, so they have to run first. */
  override showPicker(): void {
    if (!this.isEditable()) return;
    const modelName = this.modelName ?? "";
    // Loading may take a while, so the state at the tap is kept to be compared with the one when
    // it ends.
    const wasPainted = this.isPainted();
    structureLoader.loadModuleSchemas({
      pageConfig: { modelName, modelConfig: applicationConfig.manifest?.Models?.[modelName] ?? {} },
      success: () => {
        // Whoever has left the page meanwhile doesn't want to choose any more.
        if (!this.isDestroyed && this.isPainted() === wasPainted) this.openPicker();
      },
      failure: (exception) => messageBox.showException(exception),
    });
  }

  private openPicker(): void {
    // Has to come before the filters are applied, or the list would be read with the search of the
    // last opening.
    (this.getPicker() as LookupPicker | null)?.clearSearchValue();
    this.applySearchFilters();
    this.doShowPicker();
  }

  protected override createPicker(pickerClass: string): SelectPicker {
    const picker = super.createPicker(pickerClass) as LookupPicker;
    picker.on("addbuttontap", "onPickerAddButtonTap", this);
    // Where the settings yield no search column, the module below looks in displayField instead.
    const columns = this.getLookupSearchColumns(this.getGridSettings());
    const module = picker.filterPanel?.addModule<SearchFilterModule>({
      xtype: FilterModuleTypes.Search,
      name: "LookupSearch",
      filterColumnNames: columns.length > 0 ? columns : [this.displayField ?? ""],
      component: { markerValue: "lookupSearchFilter" },
    });
    // For such a model the list stays empty until something is searched for, so the search box is
    // to get the focus once it is painted.
    if (applicationUtils.isSectionWithSearchOnlyOption(this.modelName)) {
      module?.component?.on("painted", "onFilterModulePainted", this);
    }
    picker.filterPanel?.on("filterchange", "onFilterChange", this);
    return picker;
  }

  private getGridSettings(): GridSettings {
    return lookupGridPage.getConfig(this.modelName ?? "");
  }

  override getDefaultPickerConfig(): PickerConfig {
    // Takes out the settings that are handed to the list under their own names; of the rest, only
    // primaryColumn is used here.
    const { secondaryColumn, secondaryColumnLabel, subtitleColumns, groupColumns, imageColumn, defaultImage, ...grid } =
      this.getGridSettings();
    const primaryColumn = grid.primaryColumn || this.displayField;
    const shown = { secondaryColumn, secondaryColumnLabel, subtitleColumns, groupColumns, imageColumn, defaultImage };
    const config = super.getDefaultPickerConfig();
    const component = { ...config?.component, primaryColumn, ...shown } as PickerConfig["component"];
    return { ...config, ...(component && { component }) };
  }

  /** The columns in which a text is looked for. Of a lookup that is the name of its record. */
  getLookupSearchColumns(lookupGridConfig: GridSettings): string[] {
    const { primaryColumn, searchColumns } = lookupGridConfig;
    // Configured searchColumns win. Otherwise a primaryColumn serves if it is a plain name; any
    // other kind gives an empty list, for which createPicker has its fallback.
    const columns = searchColumns ?? (typeof primaryColumn === "string" ? [primaryColumn] : []);
    if (!Array.isArray(columns)) return [];
    const model = this.getModel();
    // A lookup column is replaced by the path to its model's display column: "Account" becomes the
    // path to "Name" within it, if that is the display column. This writes into the array itself,
    // which may be the settings' own searchColumns; names that are such paths already are left
    // alone.
    for (const [index, name] of columns.entries()) {
      const lookup = modelUtils.isLookupSubColumn(name) ? null : model?.ColumnConfigs.get(name);
      if (!modelUtils.isLookupColumn(lookup)) continue;
      const shown = modelUtils.getClass(lookup?.modelName ?? "")?.PrimaryDisplayColumnName;
      if (shown) columns[index] = modelUtils.getSubColumnPath(name, shown);
    }
    return columns;
  }

  protected override createQueryConfig(): QueryConfig {
    const queryConfig = super.createQueryConfig();
    const { columns, orderByColumns } = lookupGridPage.getQueryConfig(this.modelName ?? "");
    queryConfig.addColumns(columns);
    // The order is replaced only if the model configures one; otherwise that of the base class
    // stands. The copy gives the query an array of its own.
    if (orderByColumns.length > 0) queryConfig.setConfig({ orderByColumns: [...orderByColumns] });
    return queryConfig;
  }

  // Search

  onFilterChange(): void {
    this.applySearchFilters();
  }

  getFilterPanelFilters() {
    return (this.getPicker() as LookupPicker | null)?.filterPanel?.getFilters() ?? null;
  }

  /** Reads the records that the search leaves. */
  applySearchFilters(): void {
    const filters = this.getFilterPanelFilters();
    // An empty search has to take its condition away, or the previous one would go on narrowing
    // the list. The fixed name is what it is found by.
    if (!filters || filters.isEmpty()) this.removeFilter(searchFilterName);
    else this.addFilter(filters.setConfig({ name: searchFilterName }));
    this.loadStore();
  }

  /** Some models are too large to be looked at without a search. */
  shouldShowData(): boolean {
    // Whatever stands in storeFilters counts, not just the search: a field filtered by other
    // conditions shows its records at once.
    const hasFilter = this.storeFilters && !this.storeFilters.isEmpty();
    return Boolean(hasFilter) || !applicationUtils.isSectionWithSearchOnlyOption(this.modelName);
  }

  override loadStore(): void {
    const isShown = this.shouldShowData();
    this.setSearchOnlyText(!isShown);
    // Clearing matters when a search is emptied again: the records it had found would otherwise
    // remain in the store.
    if (isShown) super.loadStore();
    else this.clearStore();
  }

  setSearchOnlyText(isSearchOnly: boolean): void {
    const picker = this.getPicker() as LookupPicker | null;
    if (picker) controlUtils.showSearchNeededMessage(isSearchOnly, picker.getWrappedContainer());
    picker?.component?.setConfig({ hidden: isSearchOnly });
  }

  onFilterModulePainted(searchField: TextField): void {
    // The focus waits 500 ms, and focusSearch checks again then, as the box may be gone or a
    // search entered by that time.
    if (searchField.isPainted()) this.searchFocus.start(500);
  }

  private focusSearch(): void {
    const field = (this.picker?.getSearchInput() ?? null) as TextField | null;
    if (this.shouldShowData() || !field?.isPainted()) return;
    field.focus();
    (field.inputElement as HTMLInputElement | null)?.select();
  }

  // Several records

  override onStoreLoaded(records: readonly BaseModel[]): void {
    if (this.multiSelect) this.placeSelectedRecords(records);
    this.setSearchOnlyText(false);
  }

  /** What is selected heads the list; with a search only what that leaves. */
  placeSelectedRecords(loadedRecords: readonly BaseModel[]): void {
    const picker = this.getPicker();
    // While the picker is open, its current selection counts, even if the field hasn't taken it
    // over yet; otherwise it is the field's own value. A single record or none is no array and
    // ends the method.
    const selected = picker && !picker.hidden ? picker.getSelection() : this.record;
    if (!Array.isArray(selected)) return;
    // Advances only for records that were placed, so they stand without gaps in the order of
    // selection: of A, B and C with B left out, A goes to 0 and C to 1.
    let index = 0;
    for (const record of selected as BaseModel[]) {
      if (this.placeSelectedRecord(loadedRecords, record, index)) index++;
    }
    // They haven't gone: the next page begins where this one ended.
    this.store.clearRemovedRecords();
  }

  placeSelectedRecord(loadedRecords: readonly BaseModel[], selectedRecord: BaseModel, insertIndex: number): boolean {
    const id = selectedRecord.getPrimaryColumnValue();
    const loaded = loadedRecords.find((record) => record.getPrimaryColumnValue() === id);
    // The loaded copy goes first, or the record would be listed twice.
    if (loaded) this.store.remove(this.store.getById(loaded.getId()) ?? loaded);
    // A selected record that wasn't loaded may simply be on a later page, so it is shown; with a
    // search text it is left out, as it may not match.
    const isShown = loaded !== undefined || !(this.getPicker() as LookupPicker | null)?.getSearchValue();
    if (isShown) this.store.insert(insertIndex, selectedRecord);
    return isShown;
  }

  // New records

  onPickerAddButtonTap(): void {
    controlUtils.getPanelFromField(this, true)?.fire("lookupaddbuttontap", this);
  }
}
// Set on the prototype, so that all instances share it.
LookupEdit.prototype.pickerClass = "Quovane.controls.LookupPicker";
