/*
 * Filters records by a text typed into a search field, looked for in the columns of
 * filterColumnNames. The field decides when a search is due; its "searchchange" event makes the
 * module report a change, while typing and leaving the field only refresh the panel's buttons. The
 * text is read from the field anew for each filter.
 */
import type { Filter } from "#data/filters/filter";
import type { Component } from "#screen/component";
import type { Item } from "#screen/containers/itemContainer";
import { further } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { BaseFilterModule } from "./baseFilterModule";
import { SearchField } from "./searchField";
import { searchIn } from "./textSearch";

/** Looks for a text in one or several columns. */
@published("Quovane.controls.SearchFilterModule", { also: ["Quovane.SearchFilterModule"], type: "qvsearchfilter" })
export class SearchFilterModule extends options(BaseFilterModule, {
  name: "Search",
  component: option<Component | null, Item | null>({
    xtype: "qvsearchfield",
    name: "searchField",
    width: "100%",
    ...further({ isClearIconStatic: true }),
  }),
  filterColumnNames: [] as readonly string[],
  /** Whose records are searched; only carried. */
  model: null as unknown,
}) {
  get field(): SearchField | null {
    return this.component as SearchField | null;
  }

  updateComponent(field: Component | null): void {
    field?.on("searchchange", () => {
      this.showButtons();
      this.change();
    });
    field?.on("deferredchange", this.showButtons, this);
    field?.on("blur", this.showButtons, this);
  }

  private getText(): string {
    return String(this.field?.getValue() ?? "").trim();
  }

  private showButtons(): void {
    // The panel is told whether the box is empty, judged by the text as it stands, even if it
    // hasn't been searched for yet.
    this.panel?.showButtons(this.getText() === "");
  }

  override getFilter(): Filter | null {
    // After a search for "ann", typing on to "anna" still filters by "ann" until the pause is
    // over, even if something else asks for the filter meanwhile. A component of another class has
    // no such memory, so its present text counts.
    const value = this.field instanceof SearchField ? this.field.getSoughtText() : this.getText();
    return value ? searchIn(this.filterColumnNames, value) : null;
  }
}
