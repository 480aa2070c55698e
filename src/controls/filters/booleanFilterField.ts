/*
 * Lets the user filter by yes, by no or by neither. The picker lists both values as records of a
 * small model; a tap on a row or on clear writes `valueConfig`, from which the base field makes
 * the text that it shows.
 */
import { text } from "#core/texts/texts";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { fillUp } from "#toolkit/objects";
import type { Field } from "#toolkit/records/fields";
import { RecordModel } from "#toolkit/records/record";
import { Store } from "#toolkit/records/store";
import type { List } from "../list/list";
import type { FullScreenPicker } from "../sheets/fullScreenPicker";
import { BaseFilterField } from "./baseFilterField";

@published("Quovane.model.BooleanFilterValue")
export class BooleanFilterValue extends options(RecordModel, {
  fields: [
    { name: "Value", type: "boolean" },
    { name: "Name", type: "string" },
  ] as readonly (string | Field)[],
}) {}

const choices = [true, false];

/** Yes, no or either. */
@published("Quovane.controls.BooleanFilterField", {
  also: ["Quovane.BooleanFilterField"],
  type: "qvbooleanfilterfield",
})
export class BooleanFilterField extends BaseFilterField {
  override formatValueConfig(value: unknown): string {
    // The check is for a boolean and not for a truthy value, so false gets its own word and only a
    // missing choice stays blank.
    return typeof value === "boolean" ? text(value ? "Sys.Boolean.True" : "Sys.Boolean.False") : "";
  }

  override getPickerClassName(): string {
    return "Quovane.controls.SelectPicker";
  }

  override getPickerConfig(): object {
    const data = choices.map((Value) => ({ Value, Name: this.formatValueConfig(Value) }));
    const store = Store.create({ model: BooleanFilterValue, data, autoDestroy: true });
    return fillUp(super.getPickerConfig(), { component: { store } });
  }

  override createPicker(): FullScreenPicker {
    const picker = super.createPicker();
    // The store is filled in the order of `choices`, so an index there is also the row's: 0 for
    // true, 1 for false, and -1 while nothing is chosen.
    (picker.component as List).select(choices.indexOf(this.valueConfig as boolean), false, true);
    picker.on("clear", () => this.setConfig({ valueConfig: null }));
    return picker.on("itemtap", (_list: List, _index: number, _row: unknown, record: RecordModel) => {
      this.setConfig({ valueConfig: record.get("Value") });
    });
  }
}
