/*
 * Puts a search panel and a paged list into one inner container and offers an optional button for
 * adding records. The apply methods turn settings into components and the update methods place
 * them and destroy their predecessors. The search methods reach the box through the panel's
 * module, which LookupEdit adds after creating the picker; until then they find none.
 */
import { text } from "#core/texts/texts";
import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import { type Made, makeGiven, type Setting } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { fillUp } from "#toolkit/objects";
import { FilterPanel } from "../filters/filterPanel";
import { SearchField } from "../filters/searchField";
import type { List } from "../list/list";
import { SelectPicker } from "../sheets/selectPicker";

/** The records of a model page by page, with a search box over them. Raises "addbuttontap" (picker). */
@published("Quovane.controls.LookupPicker", { also: ["Quovane.LookupPicker"], type: "qvlookuppicker" })
export class LookupPicker extends options(SelectPicker, {
  component: option<Component | null, Component | Made<List> | null>({ listPaging: true }),
  filterPanel: option<FilterPanel | null, Setting<FilterPanel>>(true),
  addButton: option<Button | null, Setting<Button>>(null),
}) {
  private wrappedContainer: Container | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("x-lookup-picker");
  }

  /** Holds the filter panel and the list. */
  getWrappedContainer(): Container {
    // Whichever of list and filter panel is set first creates the container, so the order of these
    // options doesn't matter.
    this.wrappedContainer ??= this.add(Container.create({ layout: "fit", cls: "x-lookup-picker-inner" }));
    return this.wrappedContainer;
  }

  override updateComponent(list: Component | null, old?: Component | null): void {
    super.updateComponent(list, old);
    if (list) this.getWrappedContainer().add(list);
    old?.destroy();
  }

  applyFilterPanel(setting: Setting<FilterPanel>): FilterPanel | null {
    return makeGiven<FilterPanel>(setting, FilterPanel, (config) => fillUp(config, { docked: "top" }));
  }

  updateFilterPanel(panel: FilterPanel | null, old?: FilterPanel | null): void {
    old?.destroy();
    if (panel) this.getWrappedContainer().add(panel);
  }

  applyAddButton(setting: Setting<Button>): Button | null {
    const defaults = {
      text: text("Sys.EmbeddedDetail.AddButton.Caption"),
      iconCls: "x-action-add",
      cls: "x-button-secondary",
    };
    return makeGiven<Button>(setting, "button", (config) => fillUp(config, defaults));
  }

  updateAddButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    if (!button) return;
    // The tap is passed on with the picker as its sender. LookupEdit listens for it and tells the
    // record page's panel.
    button.on("tap", () => this.fire("addbuttontap", this));
    this.getButtonsContainer().add(button);
  }

  // Search

  getSearchInput(): Component | null {
    // The name has to match the one under which LookupEdit adds its search module; otherwise the
    // search text reads as empty and is never cleared.
    return this.filterPanel?.getModuleByName("LookupSearch")?.component ?? null;
  }

  getSearchValue(): string {
    // Not every component has a getValue. Without one, or without a box, the result is an empty
    // text, which placeSelectedRecord takes as no search.
    const input = this.getSearchInput() as { getValue?(): unknown } | null;
    return String(input?.getValue?.() ?? "");
  }

  clearSearchValue(): void {
    const input = this.getSearchInput();
    // Other components put in the box's place keep their value, as clearValue is called on a
    // SearchField alone.
    if (input instanceof SearchField) input.clearValue();
  }
}
