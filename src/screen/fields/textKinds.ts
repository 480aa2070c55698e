/*
 * Kinds of text field that reuse the behaviour of `TextField` and differ from it in options,
 * except for the text area. That one swaps in another input element, and the inherited code
 * notices the element itself: Enter then starts a new line, blanks at the end stay and no clear
 * icon shows. It also answers where its text lies, which decides whether a press leaves the caret
 * under the finger.
 */
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import type { Component } from "../component";
import type { Made } from "../make";
import { type FieldInput, TextAreaInput } from "./fieldInput";
import { TextField } from "./textField";

/**
 * The inner `autoCapitalize` is for the input, the outer one keeps `capitalize()` from changing
 * the first letter on key up. Blanks at the end survive, as `dropEndBlanks()` skips this type.
 */
@published("Quovane.field.Password", { type: "passwordfield" })
export class PasswordField extends options(TextField, {
  component: { type: "password", autoComplete: "current-password", autoCapitalize: "off", spellCheck: "false" },
  autoCapitalize: false,
}) {}

@published("Quovane.field.Email", { type: "emailfield" })
export class EmailField extends options(TextField, {
  component: { type: "email", autoComplete: "email", autoCapitalize: "off", spellCheck: "false" },
  autoCapitalize: false,
}) {}

/**
 * The keyboard's Enter key searches: "action" says so. What is searched for are names mostly, and a spelling checker would
 * hold the user up while typing.
 */
@published("Quovane.field.Search", { type: "searchfield" })
export class SearchInputField extends options(TextField, {
  component: { type: "search", spellCheck: "false" },
  enterKey: "search" as const,
  cls: "x-field-search",
}) {}

/** A text of several lines. */
@published("Quovane.field.TextArea", { type: "textareafield" })
export class TextAreaField extends options(TextField, {
  maxRows: null as number | null,
}) {
  /**
   * `xclass` stands before the spread, so a given one wins; `type` stands after it, so the
   * inherited "text" never gets through.
   */
  override applyComponent(given: Component | Made<FieldInput> | null): Component | null {
    const xclass = "Quovane.field.TextAreaInput";
    return super.applyComponent(isPlainObject(given) ? { xclass, ...given, type: null } : given);
  }

  override initialize(): void {
    super.initialize();
    this.element.toggleCls("x-takes-lines", this.takesLines);
  }

  updateMaxRows(maxRows: number | null): void {
    this.input?.setConfig({ maxRows });
  }

  /**
   * With 10 px padding above and below and lines of 20 px, a scroll height of 40 leaves 20, not
   * above 30: one line. A height of 60 leaves 40: several.
   */
  protected override hasLines(): boolean {
    const { textArea } = this;
    if (!textArea) return false;
    const { lineHeight, paddingTop, paddingBottom } = getComputedStyle(textArea);
    const lines = textArea.scrollHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom);
    return lines > 1.5 * Number.parseFloat(lineHeight);
  }

  /**
   * Scrolling moves the beginning up: top 100, padding 10 and 30 scrolled away put it at 80.
   */
  protected override hasTextAt(y: number): boolean {
    const { textArea } = this;
    if (!textArea) return true;
    const { paddingTop } = getComputedStyle(textArea);
    return y >= textArea.getBoundingClientRect().top + Number.parseFloat(paddingTop) - textArea.scrollTop;
  }

  get textArea(): HTMLTextAreaElement | null {
    return this.input instanceof TextAreaInput ? (this.input.inputElement as HTMLTextAreaElement) : null;
  }
}
