/*
 * Defines a tick box whose value is passed on to and read from the checked state of CheckField,
 * and a radio button that adds only defaults to RadioField.
 */
import { CheckField, RadioField } from "#screen/fields/checkField";
import type { LabelAlign } from "#screen/fields/field";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** A tick box whose value is whether it is ticked. */
@published("Quovane.CheckBox", { type: "qvcheckbox" })
export class CheckBox extends options(CheckField, { labelAlign: "right" as LabelAlign, labelWidth: "100%" }) {
  override construct(config: Record<string, unknown>): void {
    // The given configuration is spread last, so a `checked` that stands beside `value` wins.
    super.construct("value" in config ? { checked: config.value, ...config } : config);
  }

  setValue(value: unknown): this {
    return this.setChecked(value);
  }

  getValue(): boolean {
    return this.getChecked();
  }
}

@published("Quovane.controls.RadioButton", { also: ["Quovane.RadioButton"], type: "qvradiobutton" })
export class RadioButton extends options(RadioField, { labelWrap: true, cls: "qv-radio-button" }) {}
