import { router } from "#device/router/router";
import { animationOption } from "#screen/animations";
import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Container } from "#screen/container";
import type { Item } from "#screen/containers/itemContainer";
import { Label } from "#screen/label";
import { type Made, make } from "#screen/make";
import { node, setMarkup } from "#screen/nodes";
import { Sheet } from "#screen/sheet";
import { run } from "#toolkit/answer";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Handler } from "#toolkit/events";

const untilChanged = {
  title: null,
  message: null,
  items: [],
  buttons: [],
  fn: null,
  scope: null,
  maxWidth: null,
  cls: null,
};

/** The answers by which nothing happens, by the buttons' item ids. */
const harmless: readonly unknown[] = ["no", "cancel", "ok"];

/** A box with a title, a message and buttons. A button without a handler of its own closes it. */
@published("Quovane.MessageBoxBase")
export class Box extends options(Sheet, {
  baseCls: "x-msgbox",
  showAnimation: animationOption({ type: "fade", duration: 150 }),
  hideAnimation: animationOption({ type: "fade", duration: 100 }),
  title: null as string | null,
  /** Markup: whoever shows plain text encodes it. */
  message: null as string | null,
  buttons: [] as readonly (Button | Made<Button> | string)[],
  /** Runs after the box was closed through a button, with the button's item id. */
  fn: null as Handler | null,
  scope: null as unknown,
}) {
  private titleLabel: Component | null = null;
  private messageElement!: HTMLElement;
  private buttonBar: Container | null = null;
  private leaveBack: (() => void) | null = null;

  /** The message stands before whatever items the box is given. */
  protected override createElement(): HTMLElement {
    const root = super.createElement();
    this.messageElement = node("div", "x-msgbox-text");
    this.messageElement.hidden = true;
    this.innerElement.append(this.messageElement);
    return root;
  }

  override initialize(): void {
    super.initialize();
    const { dom } = this.innerElement;
    dom.id = `${this.instanceId}-content`;
    this.element.setAttribute("aria-describedby", dom.id);
  }

  /** Shows the box; a configuration replaces what it showed before. */
  override show(...args: unknown[]): this {
    const [config] = args;
    if (typeof config !== "object" || config === null) return super.show(...args);
    this.setConfig({ ...untilChanged, ...config });
    // A new message isn't to wait beneath what was shown over the one before it.
    if (!this.hidden && this.element.dom.inert) this.applyHiddenState(false);
    if (!this.hidden) this.noteMove(null);
    return super.show();
  }

  updateTitle(title: string | null): void {
    this.titleLabel ??= this.insert(0, Label.create({ cls: "x-msgbox-title", docked: "top" }));
    this.titleLabel.setConfig({ text: title ?? "", hidden: !title });
    this.element.dom.ariaLabel = title;
  }

  updateMessage(message: string | null): void {
    setMarkup(this.messageElement, message ?? "");
    this.messageElement.hidden = !message;
  }

  updateButtons(buttons: readonly Item[] | null): void {
    this.buttonBar?.destroy();
    this.buttonBar = null;
    if (!buttons?.length) return;
    this.buttonBar = this.add<Container>(
      Container.create({ cls: "x-msgbox-buttons", docked: "bottom", layout: { type: "hbox", pack: "end" } }),
    );
    for (const given of buttons) {
      const config = typeof given === "string" ? { text: given, itemId: given } : given;
      const button = this.buttonBar.add(make<Button>(config, "button"));
      if (!button.handler) button.on("tap", () => this.closeBy(button.itemId));
    }
  }

  /** While it is shown, the back button gives the answer that changes nothing. Without one, the box stays. */
  protected override applyHiddenState(hidden: boolean): void {
    super.applyHiddenState(hidden);
    this.leaveBack?.();
    this.leaveBack = hidden ? null : router.takeBack(() => this.onBack());
  }

  protected override onEscape(): void {
    this.onBack();
  }

  private onBack(): boolean {
    const buttons = (this.buttonBar?.getInnerItems() ?? []) as Button[];
    const button = buttons.length === 1 ? buttons[0] : buttons.find(({ itemId }) => harmless.includes(itemId));
    button?.element.dom.click();
    return true;
  }

  override destroy(): void {
    this.leaveBack?.();
    this.leaveBack = null;
    super.destroy();
  }

  /** Closes the box as if the button with that item id had been tapped. */
  closeBy(itemId: string | null): void {
    if (this.hidden) return;
    const { fn, scope } = this;
    this.on("hide", () => run(fn, scope, [itemId]), null, { single: true, order: "before" });
    this.hide();
  }
}
