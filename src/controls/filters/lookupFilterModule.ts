/*
 * Turns the record chosen in a lookup field into a filter on one column. A plain config for the
 * field is completed with the module's own settings before the field is built, and the picker's
 * item taps and clearing are led to the module's change method. The filter is read from the
 * field's current value each time it is asked for, so the module keeps no copy of the choice.
 */
import { isEmptyGuid } from "#core/values/guid";
import { Filter } from "#data/filters/filter";
import type { Component } from "#screen/component";
import type { Item } from "#screen/containers/itemContainer";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { deepMerge, isEmpty, isPlainObject } from "#toolkit/objects";
import type { LookupEdit } from "../fields/lookupEdit";
import { BaseFilterModule } from "./baseFilterModule";

/** Leaves the records that refer to a record chosen. */
@published("Quovane.controls.LookupFilterModule", { also: ["Quovane.LookupFilterModule"], type: "qvlookupfilter" })
export class LookupFilterModule extends options(BaseFilterModule, {
  modelName: null as string | null,
  title: null as string | null,
  pickerTitle: null as string | null,
  columnName: null as string | null,
  component: option<Component | null, Item | null>({ xtype: "qvlookupedit" }),
}) {
  override applyComponent(given: Item | null): Component | null {
    // Only a plain config has properties to merge with; anything else, null included, goes on
    // untouched.
    if (!isPlainObject(given)) return super.applyComponent(given);
    const { modelName, title, pickerTitle } = this;
    const change = () => this.change();
    // The picker's own listeners hear of a choice after the field has taken it.
    const defaultPickerConfig = { listeners: { clear: change, itemtap: change } };
    return super.applyComponent(
      deepMerge({ modelName, label: title, pickerTitle, defaultPickerConfig }, given) as Item,
    );
  }

  override getFilter(): Filter | null {
    const field = this.component as LookupEdit | null;
    if (!field || field.isDestroyed) return null;
    const value = field.getValue();
    // An empty value and the empty GUID both mean that nothing is chosen, so neither becomes a
    // condition.
    return isEmpty(value) || isEmptyGuid(value) ? null : Filter.create({ property: this.columnName, value });
  }
}
