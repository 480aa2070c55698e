import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { deepCopy, fillUp } from "#toolkit/objects";
import { PickedField } from "../fields/pickedField";
import type { FullScreenPicker } from "../sheets/fullScreenPicker";
import { cancelByName, type FilterColumn } from "./filterColumn";

/** A field of the filters' form that shows a value as text. Each time it is opened it makes a new picker. */
@published("Quovane.controls.BaseFilterField", { also: ["Quovane.BaseFilterField"] })
export class BaseFilterField extends options(PickedField, {
  columnConfig: null as FilterColumn | null,
  defaultPickerConfig: null as object | null,
  /** What the user has chosen; replaced as a whole. */
  valueConfig: null as unknown,
}) {
  private picker: FullScreenPicker | null = null;

  override initialize(): void {
    super.initialize();
    this.addCls("qv-filter-field");
    this.own(() => this.picker?.destroy());
  }

  updateValueConfig(value: unknown): void {
    this.setValue(this.formatValueConfig(value));
  }

  /** The text for a value. */
  formatValueConfig(_value: unknown): string {
    return "";
  }

  getPickerClassName(): string {
    return "Quovane.controls.FullScreenPicker";
  }

  getPickerConfig(): object {
    const title = this.columnConfig?.caption ?? null;
    const defaults = { title, toolbar: cancelByName(), popup: { ignoreBack: false } };
    return fillUp(deepCopy(this.defaultPickerConfig ?? {}), defaults);
  }

  createPicker(): FullScreenPicker {
    const picker = createByName<FullScreenPicker>(this.getPickerClassName(), this.getPickerConfig());
    picker.on("hiddenchange", (_picker: FullScreenPicker, hidden: boolean) => this.showExpanded(!hidden));
    return picker.on("hide", "onPickerHide", this);
  }

  override showPicker(): FullScreenPicker | null {
    if (!this.picker && this.isEditable()) {
      this.picker = this.createPicker();
      this.picker.show();
    }
    return this.picker;
  }

  /** A picker may close before it tells what was chosen. */
  onPickerHide(): void {
    const { picker } = this;
    this.picker = null;
    environment.setTimeout(() => picker?.destroy(), 0);
  }
}
