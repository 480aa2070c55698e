/*
 * Keeps a bar of buttons in step with the items of a card container. A map ties each item that
 * isn't docked to its button, and adding or removing an item changes both the bar and the map. A
 * button's handler only sets the active item; the "activeitemchange" that follows rewrites the
 * marks on the buttons, so a choice made from code shows in the same way.
 */
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Button } from "./button";
import type { Component } from "./component";
import { Container } from "./container";

/** What a tab panel shows of one tab. */
@published("Quovane.Tab", { type: "tab" })
export class Tab extends options(Container, { title: "", layout: "fit" }) {}

/** Shows one of its tabs, and above it their titles to choose from. Raises "activeitemchange" (panel, new, old). */
@published("Quovane.TabPanel", { type: "tabpanel" })
export class TabPanel extends options(Container, { layout: "card", defaultType: "tab" }) {
  private bar!: Container;
  private readonly buttons = new Map<Component, Button>();

  override initialize(): void {
    super.initialize();
    this.bar = Container.create({ docked: "top", cls: "x-tab-bar", layout: "hbox" });
    this.bar.element.setAttribute("role", "tablist");
    this.insert(0, this.bar);
    // Items that came before the bar existed were passed over by onItemAdd, so they get their
    // buttons here.
    for (const tab of this.getInnerItems()) this.addButton(tab);
    this.on("activeitemchange", () => this.showChoice());
  }

  override onItemAdd(item: Component, index: number): void {
    super.onItemAdd(item, index);
    if (this.bar && !item.docked) this.addButton(item);
  }

  override onItemRemove(item: Component, index: number): void {
    super.onItemRemove(item, index);
    this.bar?.remove(this.buttons.get(item));
    this.buttons.delete(item);
  }

  private addButton(tab: Component): void {
    const button = Button.create({ text: (tab as Tab).title, cls: "x-tab", handler: () => this.setActiveItem(tab) });
    button.element.setAttribute("role", "tab").setAttribute("aria-controls", tab.element.dom.id);
    tab.element.setAttribute("role", "tabpanel").setAttribute("aria-labelledby", button.element.dom.id);
    // The button must be in the map before showChoice runs, or it would have no aria-selected
    // until the next change.
    this.buttons.set(tab, this.bar.add(button));
    this.showChoice();
  }

  private showChoice(): void {
    for (const [tab, button] of this.buttons) {
      button.element.setAttribute("aria-selected", String(tab === this.activeItem));
    }
  }
}
