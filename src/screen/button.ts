import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { type Handler, handlerIn } from "#toolkit/events";
import { Component } from "./component";
import type { Gesture } from "./gestures";
import { classList, node } from "./nodes";

/** A button with a text, an icon or both. Raises "tap" (button, event), unless it is disabled. */
@published("Quovane.Button", { type: "button" })
export class Button extends options(Component, {
  baseCls: "x-button",
  /** The style class of its icon. */
  iconCls: null as string | null,
  /** The address of an image in the icon's place. */
  icon: null as string | null,
  iconAlign: "left" as "left" | "right" | "center" | "top",
  /** Runs on a tap. Scripts may also name an operation of `scope`. */
  handler: option<Handler | string | null, Handler | null>(null),
  scope: null as object | null,
}) {
  protected iconElement!: HTMLElement;
  protected labelElement!: HTMLElement;

  protected override createElement(): HTMLElement {
    this.iconElement = node("span", "x-button-icon");
    this.labelElement = node("span", "x-button-label");
    this.iconElement.hidden = this.labelElement.hidden = true;
    const root = node("button", "", this.iconElement, this.labelElement);
    root.type = "button";
    return root;
  }

  override initialize(): void {
    super.initialize();
    this.element.on("tap", "onTap", this);
  }

  protected override get contentElement(): HTMLElement {
    return this.labelElement;
  }

  override updateText(text: string | null): void {
    super.updateText(text);
    this.labelElement.hidden = !text;
    this.updateAccessibleName(this.accessibleName);
  }

  /** What can be read on it is its name. A number alone doesn't say of what. */
  override updateAccessibleName(name: string | null): void {
    const { text } = this;
    const isCount = Boolean(name && text && /^\d+$/.test(text) && !name.includes(text));
    super.updateAccessibleName(isCount ? `${name} ${text}` : text ? null : name);
  }

  override updateHtml(markup: string | null): void {
    super.updateHtml(markup);
    this.labelElement.hidden = !markup;
  }

  updateIconCls(cls: string | null, old?: string | null): void {
    this.iconElement.classList.remove(...classList(old));
    this.iconElement.classList.add(...classList(cls));
    this.showIcon();
  }

  updateIcon(address: string | null): void {
    this.iconElement.style.backgroundImage = address ? `url(${JSON.stringify(address)})` : "";
    this.iconElement.classList.toggle("x-button-image", Boolean(address));
    this.showIcon();
  }

  private showIcon(): void {
    this.iconElement.hidden = !this.iconCls && !this.icon;
  }

  updateIconAlign(align: string, old?: string): void {
    if (old) this.element.removeCls(`x-iconalign-${old}`);
    this.element.addCls(`x-iconalign-${align}`);
  }

  onTap(event: Gesture): void {
    if (this.disabled) return;
    this.fireAround("tap", [this, event], () => {
      this.runHandler(event);
    });
  }

  private runHandler(event: Gesture): void {
    const scope = this.scope ?? this;
    handlerIn(scope, this.handler, "tap")?.call(scope, this, event);
  }
}
