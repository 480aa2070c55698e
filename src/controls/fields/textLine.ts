import { KeyCodes, type ViewType, ViewTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { ViewField } from "../record/viewField";
import { TextArea } from "./textArea";

const usual = { inputMode: null, autoCapitalize: null, spellCheck: null, autoComplete: null };
const address = { autoCapitalize: "off", spellCheck: "false", autoComplete: "off" };
const keyboards: Partial<Record<ViewType, object>> = {
  [ViewTypes.Phone]: { inputMode: "tel", autoComplete: "off" },
  [ViewTypes.Email]: { inputMode: "email", ...address },
  [ViewTypes.Url]: { inputMode: "url", ...address },
};

/** A text without line breaks that can be read to its end, however long it is. Its keyboard suits what the text is. */
@published("Quovane.controls.TextLine", { type: "qvtextline" })
export class TextLine extends options(TextArea, {
  /** What the text is, or the column of its record that says so. */
  viewType: null as ViewType | { readonly typeColumn: string } | null,
}) {
  override initialize(): void {
    super.initialize();
    this.input?.setConfig({ enterKey: "done" });
    if (typeof this.viewType === "string") this.suitKeyboard(this.viewType);
  }

  protected override get takesLines(): boolean {
    return false;
  }

  /** The record is there, or says something else of the text. */
  suitRecord(record: BaseModel): void {
    const { viewType } = this;
    if (viewType && typeof viewType !== "string")
      this.suitKeyboard(ViewField.findViewType(record, viewType.typeColumn));
  }

  private suitKeyboard(viewType: ViewType): void {
    const keyboard = keyboards[viewType];
    this.input?.setConfig({ ...usual, ...keyboard, ...(this.initialConfig.component as object | undefined) });
    this.setConfig({ autoCapitalize: !keyboard });
  }

  override onKeyDown(event: KeyboardEvent): void {
    if (event.keyCode === KeyCodes.Enter) event.preventDefault();
    super.onKeyDown(event);
  }

  /** Some soft keyboards break the line without telling the key. */
  override onBeforeInput(event: InputEvent): void {
    if (event.inputType === "insertLineBreak") event.preventDefault();
    else super.onBeforeInput(event);
  }

  /** Between the lines of a pasted text is a blank. Those that the record brings stay as they are. */
  protected override suitText(text: string): string {
    const { selectionStart = 0, selectionEnd = 0, value = "" } = this.textArea ?? {};
    const beginning = selectionStart === 0 ? text.replace(/^[\r\n]+/, "") : text;
    const line = selectionEnd === value.length ? beginning.replace(/[\r\n]+$/, "") : beginning;
    return line.replace(/[\r\n]+/g, " ");
  }
}
