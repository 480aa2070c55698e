import { KeyCodes } from "#core/vocabulary/enums";
import type { Component } from "#screen/component";
import { TextField } from "#screen/fields/textField";
import type { Gesture } from "#screen/gestures";
import { type IconName, icon } from "#screen/look/icons";
import { setAttribute } from "#screen/nodes";
import { oncePainted } from "#screen/painted";
import { options } from "#toolkit/classes/options";

const spaceKey = 32;

/** A field whose value isn't typed but chosen in a picker, which a tap anywhere on the field opens. */
export class PickedField extends options(TextField, { useMask: true, clearIcon: false }) {
  /** Takes back an opening that waits. */
  private stayClosed: (() => void) | null = null;

  override initialize(): void {
    super.initialize();
    this.element.on("tap", (event: Gesture) => this.onFieldTap(event));
    this.own(() => this.stayClosed?.());
  }

  /** The sign at the end of the field that says what comes. */
  protected get pickerIcon(): IconName {
    return "chevron-down";
  }

  override updateComponent(component: Component | null, old?: Component | null): void {
    super.updateComponent(component, old);
    this.input?.element.addCls("x-picked");
    this.showPickerIcon();
  }

  protected showPickerIcon(): void {
    const dom = this.input?.element.dom;
    dom?.querySelector(":scope > .qv-icon")?.remove();
    dom?.append(icon(this.pickerIcon));
  }

  /** Tells those who can't see it that the picker is open. */
  protected showExpanded(isExpanded: boolean): void {
    this.inputElement?.setAttribute("aria-expanded", String(isExpanded));
  }

  /** First the field is seen to be pressed: a picker takes longer to make than a finger likes to wait for an answer. */
  onFieldTap(event: Gesture): void {
    event.stop();
    // Who pressed the field without a touch goes on from there once they have chosen.
    if (!event.beginning && this.isEditable()) this.inputElement?.focus({ preventScroll: true });
    this.stayClosed?.();
    this.stayClosed = oncePainted(() => {
      // What was opened or left meanwhile came first.
      if (this.isPainted() && !this.element.dom.closest("[inert]")) this.showPicker();
    });
  }

  /** Opens the picker. */
  showPicker(): unknown {
    return undefined;
  }

  isEditable(): boolean {
    return !this.readOnly && !this.disabled;
  }

  /** No keyboard rises where nobody types. */
  protected override describeInput(): void {
    super.describeInput();
    const { inputElement } = this;
    if (!inputElement) return;
    inputElement.setAttribute("readonly", "");
    setAttribute(inputElement, "role", "combobox");
    setAttribute(inputElement, "aria-haspopup", "dialog");
    setAttribute(inputElement, "aria-expanded", "false");
    setAttribute(inputElement, "aria-readonly", this.readOnly ? "true" : null);
    this.describeMask(inputElement);
  }

  /** What lies over the input is what screen readers press: their press on an input only gives it the focus. */
  private describeMask({ id }: HTMLElement): void {
    const mask = this.input?.maskElement;
    if (!mask) return;
    const { labelElement, label } = this;
    const isPressable = this.isEditable();
    mask.id = `${id}-mask`;
    labelElement.id = `${id}-label`;
    setAttribute(mask, "role", isPressable ? "button" : null);
    setAttribute(mask, "aria-label", isPressable && !label ? this.getAccessibleInputName() : null);
    setAttribute(mask, "aria-labelledby", isPressable ? `${label ? labelElement.id : mask.id} ${id}` : null);
  }

  override onKeyDown(event: KeyboardEvent): void {
    if (event.keyCode !== KeyCodes.Enter && event.keyCode !== spaceKey) return;
    event.preventDefault();
    this.showPicker();
  }

  /** What the input shows is never a value typed. */
  protected override takeOver(): void {}

  override onClearIconTap(event: Gesture): void {
    this.setValue(null);
    super.onClearIconTap(event);
  }
}
