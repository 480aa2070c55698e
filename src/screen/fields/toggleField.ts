/*
 * A switch and the field around it, kept in step in both directions. A tap flips the slider, whose
 * "change" hands 0 or 1 to the field; the field makes that a boolean and sets the slider again.
 * This ends there, because setting the slider raises no event. A value set by a script takes the
 * same way from the field on.
 */
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Component } from "../component";
import type { ScreenElement } from "../element";
import { domEventName, type Gesture } from "../gestures";
import { node } from "../nodes";
import { Field } from "./field";

/** The switch inside a toggle field: one thumb at 0 or 1. A tap flips it and raises "change" (slider, thumb, new, old). */
@published("Quovane.slider.Toggle", { type: "toggleslider" })
export class ToggleSlider extends options(Component, { baseCls: "x-toggle" }) {
  private isOn = false;

  protected override createElement(): HTMLElement {
    // A button without this type would submit a form around it.
    const element = node("button", "", node("span", "x-thumb"));
    element.type = "button";
    element.setAttribute("role", "switch");
    element.setAttribute("aria-checked", "false");
    return element;
  }

  override initialize(): void {
    super.initialize();
    this.element.on("tap", (event: Gesture) => this.onTap(event));
  }

  getThumb(_index = 0): ScreenElement | null {
    return this.element.down("x-thumb");
  }

  getValue(): number {
    return this.isOn ? 1 : 0;
  }

  /** Moves the thumb; this is no change of the user's and reports nothing. */
  setValue(value: unknown): this {
    this.isOn = Boolean(value);
    this.element.toggleCls("x-toggle-on", this.isOn).setAttribute("aria-checked", String(this.isOn));
    return this;
  }

  /**
   * From off, a tap raises "change" with 1 as the new value and 0 as the old one.
   */
  onTap(_event?: Gesture): void {
    if (this.disabled) return;
    const old = this.getValue();
    this.setValue(!this.isOn);
    if (this.getValue() !== old) this.fire("change", this, this.getThumb(), this.getValue(), old);
  }
}

/** A choice between off and on; its value is false or true. */
@published("Quovane.field.Toggle", { type: "togglefield" })
export class ToggleField extends options(Field, {
  component: { xtype: "toggleslider" },
  value: false as unknown,
}) {
  get slider(): ToggleSlider {
    return this.component as ToggleSlider;
  }

  override get inputElement(): HTMLElement | null {
    return this.component?.element.dom ?? null;
  }

  override initialize(): void {
    super.initialize();
    // Goes through `onTap()`, so a disabled slider ignores the label too, and the field hears
    // "change" as usual.
    this.labelElement.addEventListener(domEventName("tap"), (event) => {
      (event as Gesture).stop();
      this.slider.onTap();
    });
  }

  override updateComponent(component: Component | null, old?: Component | null): void {
    super.updateComponent(component, old);
    // Each component that comes in needs its own listener, or its taps would not reach the value.
    component?.on("change", (_slider: ToggleSlider, _thumb: unknown, value: number) => this.setConfig({ value }));
  }

  protected override describeInput(): void {
    super.describeInput();
    // The slider knows only `disabled`, so a field that is merely read-only has to disable it as
    // well.
    const isFixed = this.disabled || this.readOnly;
    this.component?.setConfig({ disabled: isFixed });
  }

  applyValue(value: unknown): boolean {
    return Boolean(value);
  }

  override updateValue(value: unknown, old: unknown): void {
    // The slider moves first, so that whatever the inherited update sets off finds it in its new
    // position.
    this.slider.setValue(value);
    super.updateValue(value, old);
  }

  /**
   * Sets the value without `onTap()`, so a disabled slider doesn't hold it back.
   */
  toggle(): this {
    return this.setConfig({ value: !this.value });
  }
}
