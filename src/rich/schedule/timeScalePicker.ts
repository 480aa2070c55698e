/*
 * Offers the minute steps a schedule can use as a list to tap. Each scale becomes a record in a
 * store given to the list; a tap reads the value back out of the record and fires it, and opening
 * the picker marks the scale in use.
 */
import { ComboBoxPicker } from "#controls/fields/comboBox";
import type { List } from "#controls/list/list";
import { text } from "#core/texts/texts";
import { ScheduleTimeScale } from "#core/vocabulary/pages";
import type { Component } from "#screen/component";
import type { Made } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Field } from "#toolkit/records/fields";
import { RecordModel } from "#toolkit/records/record";
import { Store } from "#toolkit/records/store";

@published("ScheduleTimeScalePickerModel")
export class TimeScaleModel extends options(RecordModel, {
  fields: [
    { name: "value", type: "integer" },
    { name: "text", type: "string" },
  ] as readonly (string | Field)[],
}) {}

/** The time scales of a schedule. Raises "scaleselected" (scale), also for the present one. */
export class TimeScalePicker extends options(ComboBoxPicker, {
  component: option<Component | null, Component | Made<List> | null>({ primaryColumn: "text" }),
  toolbar: { clearButton: false },
}) {
  override initialize(): void {
    super.initialize();
    this.setConfig({ title: text("Sys.Schedule.TimeScalePickerTitle") });
    // The value doubles as the record's id, which is what lets showScale find the row with
    // getById.
    const data = Object.values(ScheduleTimeScale).map((value) =>
      TimeScaleModel.create({ id: value, value, text: `${value} ${text("Sys.Schedule.TimeScaleMinutes")}` }),
    );
    const store = Store.create({ model: TimeScaleModel, data, autoDestroy: true });
    this.component?.setConfig({ store } as object);
    // Listening to taps rather than to a change of selection means that tapping the row already
    // marked still fires.
    this.on("itemtap", (_list: List, _index: number, _row: unknown, record: RecordModel) =>
      this.fire("scaleselected", record.get("value")),
    );
  }

  /**
   * Marks the row before the picker appears; it relies on initialize having filled the list's
   * store.
   */
  showScale(scale: ScheduleTimeScale): void {
    const list = this.component as List;
    list.select(list.store?.getById(scale), false, true);
    this.show();
  }
}
