/*
 * Keeps one inner item of a card layout visible and the others hidden. A choice passes through
 * `setActiveItem`; `applyActiveItem` turns what was given into an item of this container, and
 * `updateActiveItem` shows it and hides its predecessor. An animated change uses the same path,
 * but puts off hiding the old card until the motion ends.
 */
import { options } from "#toolkit/classes/options";
import type { AnimationSetting } from "../animations";
import { noteArrival } from "../arrivals";
import type { Component } from "../component";
import { type Item, ItemContainer } from "./itemContainer";
import { CardChange } from "./layout";

/** A container that, in a card layout, shows one item at a time. Raises "activeitemchange" (container, new, old). */
export class CardContainer extends options(ItemContainer, {
  activeItem: null as Component | null,
}) {
  /** The change of cards under way. */
  activeItemAnimation: CardChange | null = null;
  /**
   * Set while `applyActiveItem` adds an item, so that `onItemAdd` neither chooses nor hides it.
   */
  private isChoosing = false;
  /**
   * Set only during the `setActiveItem` call of `animateActiveItem`: `updateActiveItem` then
   * leaves the old card visible.
   */
  private isChanging = false;

  override initialize(): void {
    super.initialize();
    if (this.layout.type === "card" && !this.activeItem) this.showFirst();
  }

  private showFirst(): void {
    const [first] = this.getInnerItems();
    if (first) this.setActiveItem(first);
  }

  override onItemAdd(item: Component, index: number): void {
    super.onItemAdd(item, index);
    if (this.layout.type !== "card" || this.isChoosing || item.docked || item.isFloating()) return;
    // Before initialization even the first item is hidden if none is active; `showFirst` brings it
    // back.
    if (this.isInitialized && !this.readActive()) this.setActiveItem(item);
    else if (item !== this.readActive()) item.setConfig({ hidden: true });
  }

  override onItemRemove(item: Component, index: number): void {
    super.onItemRemove(item, index);
    if (this.readActive() === item) this.keepOption("activeItem", null);
  }

  private readActive(): Component | null {
    return (this.readOption("activeItem") as Component | null | undefined) ?? null;
  }

  /** The item to show: one that isn't there yet is added. */
  applyActiveItem(given: Item | number | null): Component | null | undefined {
    if (given === null) return null;
    const present = typeof given === "number" || typeof given === "string" ? this.getItem(given) : null;
    // With three inner items, 3 finds nothing and gives undefined, not the null that clears the
    // choice. A string that matches no id becomes a new item with that text.
    if (typeof given === "number") return present ?? undefined;
    const item = present ?? this.makeItem(given);
    if (item.parent !== this) {
      this.isChoosing = true;
      this.add(item);
      this.isChoosing = false;
    }
    return item;
  }

  setActiveItem(given: Item | number | null): this {
    this.activeItemAnimation?.stop();
    this.keepOption("activeItem", given);
    return this;
  }

  updateActiveItem(item: Component | null, old?: Component | null): void {
    if (this.layout.type === "card") {
      item?.setConfig({ hidden: false });
      if (!this.isChanging && old && !old.isDestroyed) old.setConfig({ hidden: true });
      if (!this.isChanging && old !== undefined) this.noteCard(null);
    }
    // An undefined `old` raises no event; a null one does.
    if (old !== undefined) this.fire("activeitemchange", this, item, old);
  }

  /** Makes an item the active one with an animation; without one it takes effect at once. */
  animateActiveItem(given: Item | number, animation?: AnimationSetting, done?: () => void): void {
    const old = this.readActive();
    const settings = animation ?? (this.layout.animation as AnimationSetting);
    this.isChanging = Boolean(settings) && old !== null;
    this.setActiveItem(given);
    const wasChanging = this.isChanging;
    this.isChanging = false;
    const item = this.readActive();
    if (!wasChanging || !item || !old || item === old) {
      done?.();
      return;
    }
    // By the end the old card may be destroyed or active again; then it must not be hidden.
    const change = new CardChange(() => {
      this.activeItemAnimation = null;
      if (!old.isDestroyed && this.readActive() !== old) old.setConfig({ hidden: true });
      done?.();
    });
    // Stored before `run`: were the change to finish within that call, a later assignment would
    // keep a finished one.
    this.activeItemAnimation = change;
    // A setting that is no object adds no options, so the cards move left.
    change.run(item.element.dom, old.element.dom, typeof settings === "object" ? (settings as object) : {});
    this.noteCard(change.slide);
  }

  /** In a dialog, what stands beside the cards belongs to them. */
  private noteCard(slide: Animation | null): void {
    const { dom } = this.element;
    noteArrival(dom.closest("[role=dialog]") ?? dom, slide);
  }

  override destroy(): void {
    // The motion stops while both cards still exist.
    this.activeItemAnimation?.destroy();
    super.destroy();
  }
}
