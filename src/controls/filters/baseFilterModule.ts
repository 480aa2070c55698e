import type { Filter } from "#data/filters/filter";
import type { Component } from "#screen/component";
import type { Item } from "#screen/containers/itemContainer";
import { type Made, make } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";
import type { FilterPanel } from "./filterPanel";

/** One way to narrow a list: a component in the filter panel, and the condition that its value stands for. */
@published("Quovane.controls.BaseFilterModule", { also: ["Quovane.BaseFilterModule"], type: "qvbasefiltermodule" })
export class BaseFilterModule extends options(Evented, {
  /** Of use to the component, so they come first. */
  name: null as string | null,
  /** Whether it is folded away behind a button in the search box. */
  isExtra: false,
  component: option<Component | null, Item | null>(null),
}) {
  panel: FilterPanel | null = null;

  applyComponent(given: Item | null): Component | null {
    return given ? make<Component>(given as Made<Component>, "component") : null;
  }

  /** The condition, or none while the user hasn't chosen anything. */
  getFilter(): Filter | null {
    return null;
  }

  /** The user has chosen something else. */
  change(): void {
    this.panel?.fire("filterchange", this);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    const { component } = this;
    super.destroy();
    component?.destroy();
  }
}
