import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Component } from "../component";
import { type Made, make } from "../make";
import { length, node, setAttribute, setMarkup } from "../nodes";
import { FieldInput } from "./fieldInput";

export type LabelAlign = "top" | "left" | "right" | "bottom";

/** A label and the component that shows or takes a value. Raises "change" with itself, the new and the old value. */
@published("Quovane.field.Field", { type: "field" })
export class Field extends options(Component, {
  baseCls: "x-field",
  component: option<Component | null, Component | Made<FieldInput> | null>(null),
  label: null as string | null,
  labelAlign: "left" as LabelAlign,
  labelWidth: null as number | string | null,
  /** Whether a long label takes several lines. */
  labelWrap: false,
  readOnly: false,
  required: false,
  /** Whether it says so when it is required. */
  marksRequired: true,
  invalidCls: "x-invalid",
  invalidMessageCls: "x-requirement-invalid-message",
  value: null as unknown,
}) {
  isField = true;
  labelElement!: HTMLLabelElement;
  /** Holds the component and, below it, the message of an invalid field. */
  outerElement!: HTMLElement;
  private isValid = true;
  private messageElement: HTMLElement | null = null;

  protected override createElement(): HTMLElement {
    this.labelElement = node("label", "x-form-label");
    this.labelElement.hidden = true;
    this.outerElement = node("div", "x-component-outer");
    return node("div", "", this.labelElement, this.outerElement);
  }

  override initialize(): void {
    super.initialize();
    this.describeInput();
  }

  /** The element that the label belongs to; none where the component takes no input. */
  get inputElement(): HTMLElement | null {
    return this.component instanceof FieldInput ? this.component.inputElement : null;
  }

  applyComponent(given: Component | Made<FieldInput> | null): Component | null {
    return given && make<Component>(given, FieldInput);
  }

  updateComponent(component: Component | null, old?: Component | null): void {
    old?.destroy();
    if (!component) return;
    component.setParent(this);
    this.outerElement.prepend(component.element.dom);
    this.inputChanged();
  }

  updateLabel(label: string | null): void {
    this.labelElement.textContent = label ?? "";
    this.labelElement.hidden = !label;
    this.element.toggleCls("x-labelled", Boolean(label));
    this.inputChanged();
  }

  updateLabelAlign(align: LabelAlign, old?: LabelAlign): void {
    if (old) this.removeCls(`x-label-align-${old}`);
    this.addCls(`x-label-align-${align}`);
  }

  updateLabelWidth(width: number | string | null): void {
    this.labelElement.style.width = length(width);
  }

  updateLabelWrap(wrap: boolean): void {
    this.element.toggleCls("x-label-wrap", wrap);
  }

  updateRequired(required: boolean): void {
    this.element.toggleCls("x-field-required", required);
    this.inputChanged();
  }

  updateReadOnly(readOnly: boolean): void {
    this.element.toggleCls("x-read-only", readOnly);
    this.inputChanged();
  }

  override updateDisabled(disabled: boolean): void {
    super.updateDisabled(disabled);
    this.inputChanged();
  }

  override updateAccessibleName(): void {
    this.inputChanged();
  }

  /** The first configuration is told as a whole. */
  protected inputChanged(): void {
    if (!this.isConfiguring) this.describeInput();
  }

  /** Tells the input element what the field knows: its name for screen readers, and whether it may be used. */
  protected describeInput(): void {
    const input = this.inputElement;
    if (!input) return;
    input.id ||= `${this.instanceId}-input`;
    this.labelElement.htmlFor = input.id;
    input.toggleAttribute("disabled", this.disabled);
    input.toggleAttribute("readonly", this.readOnly);
    setAttribute(input, "aria-label", this.label ? null : this.getAccessibleInputName());
    setAttribute(input, "aria-required", this.required ? "true" : null);
  }

  /** What a field without a label is called. */
  protected getAccessibleInputName(): string | null {
    return this.accessibleName;
  }

  updateValue(value: unknown, old: unknown): void {
    if (!this.isConfiguring) this.onChange(value, old);
  }

  /** The value has changed, by the user or by code; never runs for the first configuration. */
  onChange(value: unknown, old: unknown): void {
    this.fire("change", this, value, old);
  }

  // Validity, as told by whoever checks the value

  /** Marks the field as valid, or as invalid for a reason, which is markup. */
  setIsValid(isValid: unknown, invalidMessage?: string | null): void {
    this.isValid = Boolean(isValid);
    this.element.toggleCls(this.invalidCls, !this.isValid);
    this.messageElement?.remove();
    this.messageElement = null;
    const input = this.inputElement;
    if (!this.isValid && invalidMessage) {
      const message = node("span");
      setMarkup(message, invalidMessage);
      this.messageElement = node("div", this.invalidMessageCls, message);
      this.messageElement.id = `${this.instanceId}-message`;
      this.getComponentToInvalidMessage().append(this.messageElement);
    }
    if (!input) return;
    setAttribute(input, "aria-invalid", this.isValid ? null : "true");
    setAttribute(input, "aria-describedby", this.messageElement?.id ?? null);
  }

  getIsValid(): boolean {
    return this.isValid;
  }

  /** The element that takes the message below what it holds. */
  getComponentToInvalidMessage(): HTMLElement {
    return this.component?.element.dom.parentElement ?? this.outerElement;
  }

  reset(): this {
    return this.setConfig({ value: this.initialConfig.value ?? null });
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    const { component } = this;
    super.destroy();
    component?.destroy();
  }
}
