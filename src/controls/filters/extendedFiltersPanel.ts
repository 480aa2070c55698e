/*
 * Builds a form from column settings and joins what its fields hold into one group of conditions.
 * Setting `columnConfigs` makes a filter for each usable column and sorts it into the primary or
 * the additional ones; setting `values` then fills their fields. The getters ask the fields
 * themselves, so `values` may lag behind what the user has typed. Folding and searching both work
 * through the fields' `hidden`, which is why an emptied search ends by calling `setExpanded`
 * again.
 */
import { text } from "#core/texts/texts";
import { Filter } from "#data/filters/filter";
import { Button } from "#screen/button";
import { Container } from "#screen/container";
import type { TextField } from "#screen/fields/textField";
import { makeGiven, type Setting } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { deepCopy, fillUp, isEmpty } from "#toolkit/objects";
import { type ColumnFilter, createColumnFilter } from "./columnFilters";
import { type FilterColumns, type FilterValues, getFilterName } from "./filterColumn";
import { SearchField } from "./searchField";

/**
 * A form with a field for each column by which a list can be filtered. The columns of the record page come first, the others
 * unfold, which raises "expanditems" (isExpanded); a search finds them all by their labels.
 */
@published("Quovane.controls.ExtendedFiltersPanel", {
  also: ["Quovane.ExtendedFiltersPanel"],
  type: "qvextendedfilterspanel",
})
export class ExtendedFiltersPanel extends options(Container, {
  layout: { type: "fit" },
  searchField: option<SearchField | null, Setting<SearchField>>(true),
  /** In the order of the fields. New ones make the form anew, empty. */
  columnConfigs: option<FilterColumns, FilterColumns | null>(null),
  /** What the fields are filled with; `getItemValues` reads what they hold by now. */
  values: option<FilterValues, FilterValues | null>(null),
}) {
  private form: Container | null = null;
  private primary: ColumnFilter[] = [];
  private additional: ColumnFilter[] = [];
  private expandButton: Button | null = null;
  /**
   * Null until a new form has been folded for the first time; this tells the set-up from a change
   * made later.
   */
  private isExpanded: boolean | null = null;

  static getFilterName(columnName: string): string {
    return getFilterName(columnName);
  }

  override initialize(): void {
    super.initialize();
    this.addCls("qv-extended-filters-panel");
  }

  // Fields

  private get columnFilters(): readonly ColumnFilter[] {
    return [...this.primary, ...this.additional];
  }

  getColumnItems(): TextField[] {
    return this.columnFilters.map(({ field }) => field);
  }

  applyColumnConfigs(columns: FilterColumns | null): FilterColumns {
    return columns ?? {};
  }

  updateColumnConfigs(columns: FilterColumns): void {
    this.form?.destroy();
    // Forgets the folding of the old form, so that the `setExpanded(false)` below raises no event
    // even if that form was unfolded.
    this.isExpanded = null;
    this.primary = [];
    this.additional = [];
    for (const [name, column] of Object.entries(columns)) {
      const filter = createColumnFilter(name, column);
      // A column whose type has no filter is left out; the others keep their order within their
      // group.
      if (filter) (column.isPrimary ? this.primary : this.additional).push(filter);
    }
    this.expandButton = Button.create({
      cls: "qv-extended-filters-expand-button",
      handler: () => this.setExpanded(!this.isExpanded),
    });
    // Needs the new filters and the new button, and comes before the form is made, so that the
    // additional fields are hidden by the time they enter it.
    this.setExpanded(false);
    this.form = this.add(
      Container.create({
        cls: "qv-extended-filters-panel-wrapped-container",
        scrollable: true,
        items: [...this.getColumnItems(), this.expandButton],
      }),
    );
  }

  setExpanded(isExpanded: boolean): void {
    for (const { field } of this.additional) field.setConfig({ hidden: !isExpanded });
    const key = isExpanded ? "Sys.ExtendedFilters.ExpandButton.Less" : "Sys.ExtendedFilters.ExpandButton.More";
    this.expandButton?.setConfig({ text: text(key) }).element.toggleCls("qv-expanded", isExpanded);
    const before = this.isExpanded;
    this.isExpanded = isExpanded;
    // Calls that change nothing stay silent, such as the one from `showFoundFields`, which passes
    // the current state only to set the fields' visibility again.
    if (before !== null && before !== isExpanded) this.fire("expanditems", isExpanded);
  }

  // Values

  /** A copy, so that the same values fill the fields again. */
  applyValues(values: FilterValues | null): FilterValues {
    return deepCopy(values ?? {});
  }

  updateValues(values: FilterValues): void {
    // A column without an entry is given undefined, which empties its field: new values replace
    // everything entered instead of adding to it.
    for (const filter of this.columnFilters) filter.setValue(values[filter.name]);
    // Without this a value could narrow the list from a field that is out of sight. Values for
    // primary columns alone leave the folding as it is.
    if (this.additional.some(({ name }) => !isEmpty(values[name]))) this.setExpanded(true);
  }

  /** What the fields hold, by column. */
  getItemValues(): FilterValues {
    const values = this.columnFilters.map((filter) => [filter.name, filter.getValue()] as const);
    return Object.fromEntries(values.filter(([, value]) => value !== undefined));
  }

  /** All conditions together, each under its column's name. */
  getFilters(): Filter {
    // The `?.` turns a missing condition, which is null, into undefined, and that is what the
    // filtering below looks for.
    const filters = this.columnFilters.map((filter) =>
      filter.getFilter()?.setConfig({ name: ExtendedFiltersPanel.getFilterName(filter.name) }),
    );
    return Filter.group(filters.filter((filter) => filter !== undefined));
  }

  clear(): void {
    // Null becomes a new empty object in `applyValues`, so the fields are emptied even if `values`
    // was empty already and the user has typed since.
    this.setConfig({ values: null });
  }

  // Search for a field

  applySearchField(setting: Setting<SearchField>): SearchField | null {
    const defaults = {
      docked: "top",
      name: "ExtendedFiltersPanelSearch",
      markerValue: "extendedFiltersPanelSearch",
      placeHolder: text("Sys.ExtendedFilters.SearchField.PlaceHolder"),
      deferredSearchDelay: 0,
      isClearIconStatic: true,
    };
    return makeGiven<SearchField>(setting, SearchField, (config) => fillUp(config, defaults));
  }

  updateSearchField(field: SearchField | null, old?: SearchField | null): void {
    old?.destroy();
    if (field) this.add(field.on("searchchange", "showFoundFields", this));
  }

  clearSearchField(): void {
    this.searchField?.clearValue();
  }

  showFoundFields(): void {
    const sought = String(this.searchField?.getValue() ?? "").toLowerCase();
    for (const field of this.getColumnItems()) {
      // Upper and lower case are alike, and a match anywhere in the label counts: "dat" finds
      // "Start date". A field without a label keeps its visibility. An empty search matches every
      // label and so shows the additional fields too, until the last line folds them again.
      if (field.label) field.setConfig({ hidden: !field.label.toLowerCase().includes(sought) });
    }
    // A search shows matches from both groups, whatever the folding, so the button would have
    // nothing to say meanwhile.
    this.expandButton?.setConfig({ hidden: sought !== "" });
    // Brings back the folding from before the search, which `isExpanded` has kept; null counts as
    // folded.
    if (!sought) this.setExpanded(this.isExpanded === true);
  }
}
