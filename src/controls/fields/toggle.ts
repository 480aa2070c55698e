/*
 * Publishes a slider and a toggle field; the field finds its slider only through the `xclass`
 * string, which has to match the name the slider is published under.
 */
import { ToggleField as Toggle, ToggleSlider } from "#screen/fields/toggleField";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

@published("Quovane.controls.slider.Toogle")
export class Toogle extends ToggleSlider {}

@published("Quovane.controls.ToggleField", {
  also: ["Quovane.ToggleField", "Quovane.Toggle", "Quovane.controls.Toggle"],
  type: "qvtoggle",
})
export class ToggleField extends options(Toggle, {
  component: { xtype: null, xclass: "Quovane.controls.slider.Toogle" },
  labelWidth: "100%",
}) {}
