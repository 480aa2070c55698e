import { text } from "#core/texts/texts";
import { defineMember, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Component } from "../component";
import { icon } from "../look/icons";
import { node, setAttribute } from "../nodes";

type Attribute = string | number | null;

/** Options that are attributes of the input element. */
const attributes = {
  type: "type",
  minValue: "min",
  maxValue: "max",
  stepValue: "step",
  pattern: "pattern",
  maxLength: "maxlength",
  maxRows: "rows",
  placeHolder: "placeholder",
  inputMode: "inputmode",
  autoCapitalize: "autocapitalize",
  autoComplete: "autocomplete",
  autoCorrect: "autocorrect",
  spellCheck: "spellcheck",
  enterKey: "enterkeyhint",
} as const;

/** The box of a field in which the user types, with its clear icon. */
@published("Quovane.field.Input", { type: "input" })
export class FieldInput extends options(Component, {
  baseCls: "x-field-input",
  type: "text" as Attribute,
  minValue: null as Attribute,
  maxValue: null as Attribute,
  stepValue: null as Attribute,
  pattern: null as Attribute,
  maxLength: null as Attribute,
  maxRows: null as Attribute,
  placeHolder: null as Attribute,
  inputMode: null as Attribute,
  autoCapitalize: null as Attribute,
  autoComplete: "off" as Attribute,
  autoCorrect: null as Attribute,
  spellCheck: null as Attribute,
  enterKey: null as Attribute,
  /** Lies over the input, so that a tap doesn't open the keyboard. */
  useMask: false,
}) {
  inputElement!: HTMLInputElement | HTMLTextAreaElement;
  clearElement: HTMLElement | null = null;
  maskElement: HTMLElement | null = null;

  protected override createElement(): HTMLElement {
    this.inputElement = this.createInput();
    return node("div", "", this.inputElement);
  }

  protected createInput(): HTMLInputElement | HTMLTextAreaElement {
    return node("input", "x-input-el");
  }

  updateName(name: string | null): void {
    this.inputElement.name = name ?? "";
  }

  updateUseMask(useMask: boolean): void {
    this.maskElement?.remove();
    this.maskElement = useMask ? node("div", "x-field-mask") : null;
    if (this.maskElement) this.element.append(this.maskElement);
  }

  getText(): string {
    return this.inputElement.value;
  }

  setText(value: string): void {
    // What a number input holds and can't read looks like an empty text to scripts. Asking for that takes a while.
    const isSame = this.getText() === value && (value !== "" || !this.inputElement.validity.badInput);
    if (!isSame) this.inputElement.value = value;
  }

  /** Makes the clear icon when it is first to be seen. */
  setClearIconVisible(isVisible: boolean): void {
    if (isVisible && !this.clearElement) {
      this.clearElement = node("button", "x-clear-icon", icon("circle-x"));
      this.clearElement.setAttribute("type", "button");
      // Keys clear the text by themselves, and Tab leads on: the icon goes as the input is left.
      this.clearElement.tabIndex = -1;
      this.clearElement.setAttribute("aria-label", text("Sys.Picker.Button.Clear"));
      // The input keeps the focus, and with it the keyboard.
      this.clearElement.addEventListener("mousedown", (event) => event.preventDefault());
      this.inputElement.after(this.clearElement);
    }
    if (this.clearElement) this.clearElement.hidden = !isVisible;
  }
}

for (const [option, attribute] of Object.entries(attributes)) {
  const hook = `update${option.charAt(0).toUpperCase()}${option.slice(1)}`;
  defineMember(FieldInput.prototype, hook, function (this: FieldInput, value: Attribute) {
    setAttribute(this.inputElement, attribute, value === null ? null : String(value));
  });
}

/** The box of a text of several lines. */
@published("Quovane.field.TextAreaInput", { type: "textareainput" })
export class TextAreaInput extends options(FieldInput, {
  type: null as Attribute,
  // "off" would tell Android's keyboards to suggest no words and to correct no slips.
  autoComplete: null as Attribute,
}) {
  protected override createInput(): HTMLTextAreaElement {
    return node("textarea", "x-input-el");
  }
}
