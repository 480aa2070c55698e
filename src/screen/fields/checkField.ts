import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { icon } from "../look/icons";
import { node } from "../nodes";
import { Field, type LabelAlign } from "./field";

/** A box to tick. `value` is what it stands for, `checked` whether it is ticked; "change" comes with the latter. */
@published("Quovane.field.Checkbox", { type: "checkboxfield" })
export class CheckField extends options(Field, { checked: false, labelAlign: "right" as LabelAlign }) {
  boxElement!: HTMLInputElement;

  protected override createElement(): HTMLElement {
    const element = super.createElement();
    this.boxElement = node("input", "x-check-el");
    this.boxElement.type = this.boxType;
    this.boxElement.addEventListener("change", () => this.onCheck());
    this.outerElement.append(node("div", `x-check x-check-${this.boxType}`, this.boxElement, icon("check")));
    return element;
  }

  protected get boxType(): "checkbox" | "radio" {
    return "checkbox";
  }

  override get inputElement(): HTMLInputElement {
    return this.boxElement;
  }

  /** The browser knows no boxes that can be read but not ticked. */
  protected override describeInput(): void {
    super.describeInput();
    this.boxElement.disabled = this.disabled || this.readOnly;
  }

  getChecked(): boolean {
    return this.boxElement.checked;
  }

  isChecked(): boolean {
    return this.getChecked();
  }

  setChecked(checked: unknown): this {
    if (this.boxElement.checked === Boolean(checked)) return this;
    this.boxElement.checked = Boolean(checked);
    if (!this.isConfiguring) this.onCheck();
    return this;
  }

  /** The tick came or went. */
  onCheck(): void {
    const checked = this.getChecked();
    this.onChange(checked, !checked);
  }

  /** What the box stands for is no change of the user's choice. */
  override updateValue(): void {}
}

/** One choice of a group: the fields of the same `name`. */
@published("Quovane.field.Radio", { type: "radiofield" })
export class RadioField extends CheckField {
  protected override get boxType(): "checkbox" | "radio" {
    return "radio";
  }

  updateName(name: string | null): void {
    this.boxElement.name = name ?? "";
  }

  override updateValue(): void {
    this.boxElement.value = String(this.value ?? "");
  }

  /** What the ticked choice of the group stands for; none while there is none. */
  getGroupValue(): string | null {
    const choices = document.querySelectorAll<HTMLInputElement>("input[type=radio]:checked");
    return (
      [...choices, this.boxElement].find(({ name, checked }) => checked && name === this.boxElement.name)?.value ?? null
    );
  }
}
