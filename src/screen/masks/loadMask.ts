import { text } from "#core/texts/texts";
import { constants } from "#core/vocabulary/constants";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Button } from "../button";
import { node, nodeFromMarkup } from "../nodes";
import { Mask } from "./mask";
import { spinnerMarkup, whiteSpinnerMarkup } from "./spinner";

const typing = ["keydown", "beforeinput"] as const;

/** A cover with a spinner and a message; whoever typed beneath it has to wait too. Raises "cancel" when its button is tapped. */
@published("Quovane.controls.LoadMask", { also: ["Quovane.LoadMask"], type: "qvloadmask" })
export class LoadMask extends options(Mask, {
  message: null as string | null,
  /** The spinner, and with it the message, is shown. */
  indicator: true,
  /** "white" covers everything; without a style it is a veil. */
  maskStyle: null as string | null,
  /** The caption of the button below the message, if there is one. */
  cancelButton: null as string | null,
}) {
  static readonly SpinnerHtml = spinnerMarkup;
  static readonly SpinnerWhiteHtml = whiteSpinnerMarkup;

  protected indicatorElement!: HTMLElement;
  protected messageElement!: HTMLElement;
  private shownButton: Button | null = null;
  private isBlockingKeys = false;

  protected override createElement(): HTMLElement {
    const { SpinnerHtml } = this.self as unknown as typeof LoadMask;
    this.indicatorElement = node("div", "x-loading-spinner-outer", nodeFromMarkup(SpinnerHtml));
    this.messageElement = node("div", "x-mask-message");
    const root = node("div", "", node("div", "x-mask-inner", this.indicatorElement, this.messageElement));
    root.role = "status";
    return root;
  }

  override initConfig(config: Record<string, unknown>): void {
    const { message = text("Sys.DefaultMask.LoadingText") } = config;
    super.initConfig({ zIndex: Number(constants.MaxZIndex), ...config, message });
  }

  /** Lines are parted by "<br>"; everything else is text, since names of records stand in it. */
  updateMessage(message: string | null): void {
    const lines = (message ?? "").split(/<br\s*\/?>/i);
    this.messageElement.replaceChildren(...lines.flatMap((line, index) => (index ? [node("br"), line] : [line])));
  }

  updateCancelButton(caption: string | null): void {
    this.shownButton?.destroy();
    this.shownButton = null;
    if (caption === null) return;
    const handler = () => this.fire("cancel");
    this.shownButton = Button.create({ text: caption, cls: "x-button-secondary", handler });
    this.messageElement.after(this.shownButton.element.dom);
  }

  updateIndicator(indicator: boolean): void {
    this.element.toggleCls("x-mask-quiet", !indicator);
  }

  updateMaskStyle(style: string | null, old?: string | null): void {
    if (old) this.element.removeCls(`x-mask-${old}`);
    if (style) this.element.addCls(`x-mask-${style}`);
  }

  protected override applyHiddenState(hidden: boolean): void {
    super.applyHiddenState(hidden);
    this.setMarkerValue(hidden ? "mobile-mask-inactive" : "mobile-mask-active");
    this.blockKeys(!hidden);
  }

  private blockKeys(isBlocking: boolean): void {
    if (isBlocking === this.isBlockingKeys) return;
    this.isBlockingKeys = isBlocking;
    const change = isBlocking ? document.addEventListener : document.removeEventListener;
    for (const name of typing) change.call(document, name, this, true);
  }

  /** Hears typing beneath the mask. */
  handleEvent(event: Event): void {
    const { dom } = this.element;
    const { ctrlKey, metaKey } = event as KeyboardEvent;
    if (this.stopEvent === false || ctrlKey || metaKey || !(event.target instanceof Node)) return;
    if (!dom.parentElement?.contains(event.target) || dom.contains(event.target)) return;
    event.preventDefault();
    event.stopPropagation();
  }

  override destroy(): void {
    this.blockKeys(false);
    this.shownButton?.destroy();
    super.destroy();
  }
}
