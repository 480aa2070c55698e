/*
 * Keeps a list's column conditions as a pair, the filter that narrows the query and the raw values
 * that refill the form. The methods run with the list page as `this`, so the pair and the
 * remembered record page columns live on that page. Opening the form first loads lookups, then
 * hands the view the usable columns with the stored values. A change comes back through the view's
 * event, replaces the pair, reloads the list and is written to the profile. The list's overall
 * filter is built on a copy of the stored one.
 */
import type { ExtendedFiltersPicker } from "#controls/filters/extendedFiltersPicker";
import type { FilterColumn, FilterColumns, FilterValues } from "#controls/filters/filterColumn";
import type { Exception } from "#core/failures/exception";
import { serializer } from "#core/serializing/serializer";
import { constants } from "#core/vocabulary/constants";
import { AnalyticsManagerEventNames } from "#core/vocabulary/runtime";
import { applicationUtils } from "#data/application/applicationUtils";
import type { Filter } from "#data/filters/filter";
import type { ColumnConfig } from "#data/models/columns";
import { recordPage } from "#sdk/recordPage";
import { features } from "#structure/features";
import type { ColumnItem } from "#structure/pageSettings";
import { Base } from "#toolkit/classes/base";
import { Delay } from "#toolkit/timers";
import type { ListPage } from "./listPage";
import type { ListPageView } from "./listPageView";

const pause = 1000;

/** Conditions on single columns, which the user sets in a form and finds again the next time. */
export class ExtendedFilters extends Base {
  /**
   * Both halves are replaced together: one that is left out becomes null instead of keeping its
   * earlier value.
   */
  setExtendedFilters(this: ListPage, filters?: Filter | null, values?: FilterValues | null): void {
    this.extendedFilters = { filters: filters ?? null, values: values ?? null };
  }

  getExtendedFilters(this: ListPage): Filter | null {
    // `getFilters` adds the detail, configured and panel conditions to what it gets here. Without
    // the clone they would pile up in the stored filter with each call and be saved to the
    // profile.
    return this.extendedFilters.filters?.clone() ?? null;
  }

  hasExtendedFilters(this: ListPage): boolean {
    const { filters } = this.extendedFilters;
    return filters !== null && !filters.isEmpty();
  }

  getIsExtendedFiltersEnabled(this: ListPage): boolean {
    return features.getIsEnabled("UseMobileQuickFilters") && this.hasFilterModules();
  }

  // The form

  /** The columns of the record page, which the form shows first. */
  getRecordPageColumns(this: ListPage): readonly ColumnItem[] {
    // Worked out once per page, since `getRecordPageColumn` asks again for each available column
    // of the model.
    this.recordPageColumns ??= recordPage.getAllColumnConfigs(this.getModelName());
    return this.recordPageColumns;
  }

  getRecordPageColumn(this: ListPage, name: string): ColumnItem | undefined {
    return this.getRecordPageColumns().find((column) => column.name === name);
  }

  /** Offline, a column without values on the device would find nothing. */
  getIsExtendedFiltersColumnAvailable(this: ListPage, name: string, column: ColumnConfig): boolean {
    const { SupportedExtendedFiltersTypes: types } = constants;
    // Image references are ruled out by their model, even if their column type is among the
    // supported ones.
    if (column.modelName === "SysImage" || !types.some((type) => type === column.columnType)) return false;
    return applicationUtils.isOnlineMode() || applicationUtils.getIsColumnSynchronized(this.modelClass, name);
  }

  getIsExtendedFiltersColumnPrimary(this: ListPage, column?: ColumnItem): boolean {
    return Boolean(column);
  }

  getExtendedFiltersColumnConfigs(this: ListPage): FilterColumns {
    const columns: Record<string, FilterColumn> = {};
    this.modelClass.ColumnConfigs.eachKey((key, column) => {
      const name = String(key);
      if (!this.getIsExtendedFiltersColumnAvailable(name, column)) return;
      const shown = this.getRecordPageColumn(name);
      // The spread comes first so that the three members after it win over any of the same name in
      // the column's configuration.
      columns[name] = {
        ...column,
        label: recordPage.getColumnLabel(shown?.columnConfig, column),
        placeHolder: recordPage.getColumnPlaceHolder(shown?.columnConfig, column),
        isPrimary: this.getIsExtendedFiltersColumnPrimary(shown),
      };
    });
    return columns;
  }

  showExtendedFilters(this: ListPage): void {
    const turn = this.formOpenings.begin();
    const show = turn.only(() => {
      // Read only once the lookups are there, so the form gets the values that are stored by then.
      const { values } = this.extendedFilters;
      this.getView()?.showExtendedFiltersPicker(this.getExtendedFiltersColumnConfigs(), values);
      this.trackFilters("show", countOf(values));
    });
    const failure = turn.only((exception: Exception) => this.defaultExceptionHandler(exception));
    this.loadLookups(show, failure);
  }

  onExtendedFiltersSelect(this: ListPage): void {
    this.showExtendedFilters();
  }

  onExtendedFiltersChange(
    this: ListPage,
    _view: ListPageView,
    filters?: Filter | null,
    values?: FilterValues | null,
  ): void {
    // Must come first: saving reads the stored pair, not these arguments.
    this.setExtendedFilters(filters, values);
    this.applyExtendedFilters();
    this.loadData();
    this.saveExtendedFiltersProfileData();
    this.trackFilters("change", countOf(values));
  }

  applyExtendedFilters(this: ListPage): void {
    this.updateResultPanel();
  }

  saveExtendedFiltersProfileData(this: ListPage): void {
    const { filters } = this.extendedFilters;
    // Without a filter, null is saved in place of the earlier entry. Otherwise the whole pair goes
    // in, as the form needs the values too.
    this.saveProfileData("ExtendedFilters", filters && serializer.serialize(this.extendedFilters));
  }

  // Usage

  onExtendedFiltersPickerInitialize(this: ListPage, picker: ExtendedFiltersPicker): void {
    this.addExtendedFilterAnalytics(picker);
  }

  addExtendedFilterAnalytics(this: ListPage, picker: ExtendedFiltersPicker): void {
    const { component: form } = picker;
    // Counts the values ahead of the clearing, while the form still has them.
    picker.on("clear", () => this.trackFilters("clear-all", countOf(form.getItemValues())), null, { order: "before" });
    form.on("expanditems", (isExpanded: boolean) => this.trackFilters("expand-columns", isExpanded));
    const { searchField: field } = form;
    const report = new Delay(() => this.trackFilters("search-field", field?.getValue()));
    // A report still pending would otherwise read the field after the picker is gone.
    picker.on("destroy", () => report.cancel());
    // Only a text at which the user stays is told.
    field?.on("searchchange", () => report.start(pause));
  }

  trackFilters(this: ListPage, name: string, value: unknown): void {
    const properties = { control: `extended-filters-${name}`, value };
    this.trackAnalyticsEvent({ eventName: AnalyticsManagerEventNames.Tap, properties });
  }
}

function countOf(values: FilterValues | null | undefined): number {
  // Counts keys, whatever they hold: `{ a: 1, b: null }` gives 2, and null gives 0.
  return Object.keys(values ?? {}).length;
}
