import type { Component } from "#screen/component";
import { TextAreaField } from "#screen/fields/textKinds";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

/** Browsers that have this fit a field to its text while they lay the page out; others have it measured. */
const fitsByItself = CSS.supports("field-sizing", "content");

/** Grows with its text, so that all of it can be seen. */
@published("Quovane.controls.TextArea", { also: ["Quovane.TextArea"], type: "qvtextarea" })
export class TextArea extends options(TextAreaField, { minRows: 1 }) {
  /** What was measured last: a long text takes the browser seconds. */
  private fittedText: string | null = null;
  private fittedWidth = 0;

  override initialize(): void {
    super.initialize();
    this.on("painted", "fitHeight", this);
    this.on("resize", (_field: Component, width: number) => {
      if (width === this.fittedWidth) return;
      this.fittedText = null;
      this.fitHeight();
    });
  }

  updateMinRows(minRows: number): void {
    this.input?.setConfig({ maxRows: minRows });
    this.element.toggleCls("x-fits-text", this.isFittedByBrowser());
  }

  private isFittedByBrowser(): boolean {
    return fitsByItself && this.minRows === 1;
  }

  override onInput(event: InputEvent): void {
    super.onInput(event);
    this.fitHeight();
  }

  override onKeyUp(event: KeyboardEvent): void {
    super.onKeyUp(event);
    this.fitHeight();
  }

  protected override showText(text: string): void {
    super.showText(text);
    this.fitHeight();
  }

  /** Makes the text area as high as its text; one that isn't on the screen is fitted when it comes there. */
  fitHeight(): void {
    const { textArea } = this;
    if (!textArea || this.isFittedByBrowser() || !this.isInitialized || !this.isPainted()) return;
    const { value } = textArea;
    if (value === this.fittedText) return;
    this.fittedText = value;
    const { style, offsetHeight } = this.outerElement;
    // Meanwhile the field keeps its room: a page that is scrolled to its end would jump.
    style.minHeight = `${offsetHeight}px`;
    textArea.style.height = "auto";
    const { scrollHeight } = textArea;
    this.fittedWidth = this.element.dom.offsetWidth;
    textArea.style.height = `${scrollHeight}px`;
    style.minHeight = "";
  }
}
