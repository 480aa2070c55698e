import { text } from "#core/texts/texts";
import { KeyCodes } from "#core/vocabulary/enums";
import type { Component } from "#screen/component";
import { TextField } from "#screen/fields/textField";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { addSign, plainNumber, type SignedNumber } from "./writtenNumber";

type Limit = number | string | null;

const shiftKey = 16;
/** Tab, Escape, End, Home, to the left and to the right, Delete: they type nothing. */
const guidingKeys = [9, 27, 35, 36, 37, 39, 46];
const nothing: SignedNumber = { text: "", signs: "" };
const digitKeys = Array.from({ length: 10 }, (_, digit) => 48 + digit);

/**
 * Takes a number within limits. A typed value beyond them is brought within when the field is left; an empty field gets
 * its default value back.
 */
@published("Quovane.controls.NumberField", { type: "qvnumberfield" })
export class NumberField extends options(TextField, {
  component: { type: "number" },
  ui: "number",
  minValue: null as Limit,
  maxValue: null as Limit,
  stepValue: null as Limit,
  defaultValue: 0 as unknown,
  // No number: the default value is taken.
  value: "" as unknown,
}) {
  private isNextKeyRefused = false;
  /** The input holds a text that is no number. */
  private isSenseless = false;
  /** The number as it was when a point or comma was typed last: the input takes a single one, and doesn't tell which. */
  private written = nothing;
  /** Nothing was typed since. */
  private isUnfinished = false;
  private isPuttingRight = false;

  override updateComponent(component: Component | null, old?: Component | null): void {
    super.updateComponent(component, old);
    if (!old) return;
    const { minValue, maxValue, stepValue } = this;
    this.input?.setConfig({ minValue, maxValue, stepValue });
  }

  updateMinValue(minValue: Limit): void {
    this.input?.setConfig({ minValue });
  }

  updateMaxValue(maxValue: Limit): void {
    this.input?.setConfig({ maxValue });
  }

  updateStepValue(stepValue: Limit): void {
    this.input?.setConfig({ stepValue });
  }

  // Value

  /** What the input's text stands for. */
  parseValue(value: unknown): unknown {
    return value;
  }

  /** The parsed value, brought within the limits. */
  getValidValue(value: unknown): unknown {
    const parsed = this.parseValue(value);
    if (!isNumber(parsed)) return parsed;
    if (isNumber(this.minValue) && Number(parsed) < Number(this.minValue)) return Number(this.minValue);
    if (isNumber(this.maxValue) && Number(parsed) > Number(this.maxValue)) return Number(this.maxValue);
    return parsed;
  }

  applyValue(value: unknown): unknown {
    const valid = this.getValidValue(value);
    return isNumber(valid) ? valid : this.defaultValue;
  }

  override getValue(): unknown {
    const value = super.getValue();
    const parsed = this.parseValue(value === this.input?.getText() ? this.readText() : value);
    return isNumber(parsed) ? parsed : null;
  }

  /** What the user has typed, and what is meant by it. */
  private readText(): string {
    const text = this.input?.getText() ?? "";
    const signs = this.signsOf(text);
    return signs.length === 1 ? plainNumber(text.replace(".", signs), this.isWhole) : text;
  }

  /** The signs that were typed in a number, unless it is another one by now. */
  private signsOf(text: string): string {
    return text.startsWith(this.written.text) ? this.written.signs : "";
  }

  /** Whether it takes no fractions. */
  get isWhole(): boolean {
    return false;
  }

  protected override showText(text: string): void {
    this.written = nothing;
    super.showText(text);
  }

  /** A number after a senseless text is a change, even back to the number before it. */
  override setValue(value: unknown): this {
    const before = this.readOption("value");
    const wasSenseless = this.isSenseless;
    this.isSenseless = false;
    super.setValue(value);
    if (wasSenseless && before === this.readOption("value")) this.onChange(before, null);
    return this;
  }

  protected override takeOver(isLeaving = false): void {
    if (this.isUnfinished && this.holdsNoNumber()) this.showText(this.written.text.slice(0, -1));
    if (!this.holdsNoNumber()) {
      const typed = this.readText();
      // Given anew, a fraction is written as the phone does.
      if (isLeaving && (this.isUnfinished || typed.includes("."))) this.input?.setText("");
      if (typed || isLeaving) this.setValue(typed);
    } else if (this.isSenseless) this.checkInput();
    else {
      this.isSenseless = true;
      this.onChange(null, this.readOption("value"));
    }
  }

  override getIsValidInput(): boolean {
    return !this.isDestroyed && super.getIsValidInput();
  }

  override onChange(value: unknown, old: unknown): void {
    this.checkInput();
    super.onChange(value, old);
  }

  private checkInput(): void {
    this.setIsValid(!this.holdsNoNumber(), text("Sys.NumberField.InvalidValue"));
  }

  /** Scripts see an empty text where the browser can't read what was typed. */
  holdsNoNumber(): boolean {
    return this.isEmpty() && !this.getIsValidInput();
  }

  // Typing

  /** Whether a key can belong to the number. */
  protected acceptsKey(keyCode: number): boolean {
    return digitKeys.includes(keyCode) || keyCode === KeyCodes.Backspace || keyCode === KeyCodes.Dash;
  }

  /**
   * Refuses what is no part of a number, and whatever is typed after Shift. Keys still lead through the text and out of it, and
   * copy, paste and take back.
   */
  override onKeyDown(event: KeyboardEvent): void {
    const { keyCode, ctrlKey, metaKey } = event;
    const isTyping = !ctrlKey && !metaKey && !guidingKeys.includes(keyCode);
    if (isTyping && keyCode !== shiftKey && (this.isNextKeyRefused || !this.acceptsKey(keyCode)))
      event.preventDefault();
    this.isNextKeyRefused = keyCode === shiftKey;
    super.onKeyDown(event);
  }

  protected override suitText(text: string): string {
    return plainNumber(text, this.isWhole);
  }

  /** Browsers drop a second point or comma, or take the text for no number: it is put right before it goes in. */
  override onBeforeInput(event: InputEvent): void {
    // What is put right may be told as well.
    if (this.isPuttingRight) return;
    this.isUnfinished = false;
    const sign = event.data ?? "";
    if ((sign !== "." && sign !== ",") || !event.cancelable) return super.onBeforeInput(event);
    event.preventDefault();
    this.isPuttingRight = true;
    this.putSign(sign);
    this.isPuttingRight = false;
  }

  private putSign(sign: string): void {
    // Browsers don't tell where the caret of a number is, but what is typed there shows it. Nor do all read one that ends so.
    const held = this.input?.getText() || this.written.text;
    let mark = 12;
    while (held.includes(String(mark))) mark++;
    insert(String(mark));
    const [before = "", after = ""] = this.input?.getText().split(String(mark)) ?? [];
    const number = after.includes(".") ? null : addSign({ text: before, signs: this.signsOf(before) }, sign);
    if (!number) for (const _digit of String(mark)) document.execCommand("delete");
    else {
      const whole = number.text.replace(/\.$/, "");
      this.typeAnew(whole);
      if (number.text !== whole) this.insertPoint(sign);
      if (after) insert(after);
      this.written = number;
    }
    this.isUnfinished = !after && (number?.text ?? before).endsWith(".");
  }

  /** Each browser reads a point, but a comma only in its own language, which needn't be the user's. */
  private insertPoint(sign: string): void {
    const { validity } = this.inputElement as HTMLInputElement;
    const wasBad = validity.badInput;
    if (sign === ",") {
      insert(",0");
      const isRead = this.input?.getText().includes(".");
      document.execCommand("delete");
      if (isRead) return;
      if (validity.badInput && !wasBad) document.execCommand("delete");
    }
    insert(".");
  }

  /** Makes room for a number. What can't be read stays to be put right: emptied and left, the field would count as 0. */
  override onFocus(event: FocusEvent): void {
    super.onFocus(event);
    const value = this.getValue();
    const isNothing = value === null || String(value) === String(this.defaultValue);
    if (this.readOnly || !isNothing || this.holdsNoNumber()) return;
    this.showText("");
    this.checkInput();
  }

  override onBlur(event: FocusEvent): void {
    this.isNextKeyRefused = false;
    super.onBlur(event);
  }

  protected override moveCaretToEnd(): void {}
}

@published("Quovane.controls.IntegerField", { type: "qvintegerfield" })
export class IntegerField extends NumberField {
  override get isWhole(): boolean {
    return true;
  }

  override parseValue(value: unknown): unknown {
    return Number.parseInt(String(value), 10);
  }

  /** The pattern makes phones offer digits alone. */
  override updateComponent(component: Component | null, old?: Component | null): void {
    super.updateComponent(component, old);
    this.input?.setConfig({ pattern: "[0-9]*" });
  }
}

@published("Quovane.controls.FloatField", { type: "qvfloatfield" })
export class FloatField extends options(NumberField, { stepValue: "any" as Limit }) {
  override parseValue(value: unknown): unknown {
    return Number.parseFloat(String(value));
  }

  protected override acceptsKey(keyCode: number): boolean {
    return super.acceptsKey(keyCode) || keyCode === KeyCodes.Comma || keyCode === KeyCodes.Period;
  }
}

const insert = (text: string) => document.execCommand("insertText", false, text);

function isNumber(value: unknown): boolean {
  return value !== null && value !== "" && typeof value !== "boolean" && Number.isFinite(Number(value));
}
