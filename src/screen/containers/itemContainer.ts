import { option, options } from "#toolkit/classes/options";
import { Component, type Parent } from "../component";
import { ScreenElement } from "../element";
import { type Made, make } from "../make";
import { node } from "../nodes";
import { idIn } from "../registry";
import { type Layout, type LayoutSetting, layoutClasses, layoutOf } from "./layout";

/**
 * An item as it may be given: made already, or to be made. Modules make theirs, `Button.create({ … })`: of a record that
 * names its class the compiler knows only what all components have.
 */
export type Item = Component | Made<Component> | string;

/** A component that holds others: those in its layout, those docked at its sides, those floating over it. */
export class ItemContainer
  extends options(Component, {
    layout: option<Layout, LayoutSetting>({ type: "auto" }),
    /** What every item configuration gets that doesn't say otherwise. */
    defaults: null as Record<string, unknown> | null,
    defaultType: "component",
    items: option<readonly Component[], Item | readonly Item[]>([]),
  })
  implements Parent
{
  /** Holds the items of the layout; docked and floating ones stand outside. */
  innerElement!: ScreenElement;
  protected readonly itemList: Component[] = [];
  private dockRow: HTMLElement | null = null;

  protected override createElement(): HTMLElement {
    const inner = node("div", "x-inner");
    this.innerElement = ScreenElement.of(inner);
    return node("div", "x-container", inner);
  }

  protected override get contentElement(): HTMLElement {
    return this.innerElement.dom;
  }

  applyLayout(setting: LayoutSetting): Layout {
    return layoutOf(setting);
  }

  updateLayout(layout: Layout, old?: Layout): void {
    if (old) this.innerElement.removeCls(layoutClasses(old));
    this.innerElement.addCls(layoutClasses(layout));
  }

  applyItems(given: Item | readonly Item[] | null): readonly Component[] {
    if (given === this.itemList) return this.itemList;
    this.removeAll();
    this.add(given ?? []);
    return this.itemList;
  }

  // Adding

  /** Makes an item from what was given; the container's defaults fill what that leaves out. */
  protected makeItem(given: Item): Component {
    if (given instanceof Component) return given;
    const config = typeof given === "string" ? { text: given } : given;
    return make<Component>({ ...this.defaults, ...config }, this.defaultType);
  }

  /** Adds an item or several at the end; answers the last. */
  add<T extends Component = Component>(given: T | Item | readonly Item[]): T {
    return this.insert(this.itemList.length, given);
  }

  insert<T extends Component = Component>(index: number, given: T | Item | readonly Item[]): T {
    let last: Component | undefined;
    for (const one of Array.isArray(given) ? given : [given as Item]) {
      last = this.makeItem(one);
      this.insertItem(index, last);
      index = this.itemList.indexOf(last) + 1;
    }
    return last as T;
  }

  private insertItem(index: number, item: Component): void {
    const present = this.itemList.indexOf(item);
    if (present >= 0) {
      this.itemList.splice(present, 1);
      if (present < index) index--;
    } else item.parent?.remove?.(item, false);
    item.parent = this;
    this.itemList.splice(index, 0, item);
    this.placeItem(item);
    this.tellPlaced(item.element.dom);
    if (present >= 0) return;
    this.onItemAdd(item, index);
    this.fire("add", this, item, index);
  }

  /** Scrolled content that is moved within the document has to find back to where it stood. */
  private tellPlaced(dom: HTMLElement): void {
    if (!dom.isConnected) return;
    for (const content of [dom, ...dom.querySelectorAll(".x-scroll-container")]) {
      content.dispatchEvent(new Event("placed"));
    }
  }

  /** Puts an item's element where its options want it. */
  placeItem(item: Component): void {
    const { dom } = item.element;
    if (item.docked) this.dock(dom, item.docked);
    else if (item.isFloating()) this.element.dom.append(dom);
    else {
      const following = this.itemList.slice(this.itemList.indexOf(item) + 1);
      const next = following.find((other) => other.element.dom.parentNode === this.innerElement.dom);
      this.innerElement.dom.insertBefore(dom, next?.element.dom ?? null);
    }
  }

  /** The first docked at a side is the outermost there. */
  private dock(dom: HTMLElement, side: NonNullable<Component["docked"]>): void {
    const inner = this.innerElement.dom;
    if ((side === "left" || side === "right") && !this.dockRow) {
      this.dockRow = node("div", "x-dock-row");
      inner.replaceWith(this.dockRow);
      this.dockRow.append(inner);
    }
    const middle = side === "left" || side === "right" ? inner : (this.dockRow ?? inner);
    if (side === "top" || side === "left") middle.before(dom);
    else middle.after(dom);
  }

  /** Runs after an item was added. */
  onItemAdd(_item: Component, _index: number): void {}

  // Removing

  /** Takes an item out and, unless told otherwise, destroys it. */
  remove(item: Component | null | undefined, destroy = true): Component | null {
    const index = item ? this.itemList.indexOf(item) : -1;
    if (!item || index < 0) return null;
    this.itemList.splice(index, 1);
    item.parent = null;
    item.element.detach();
    this.onItemRemove(item, index);
    if (!this.isDestroyed) this.fire("remove", this, item, index);
    if (destroy) item.destroy();
    return item;
  }

  removeAt(index: number, destroy = true): Component | null {
    return this.remove(this.itemList[index], destroy);
  }

  /** Takes all items out, the docked ones only when asked. */
  removeAll(destroy = true, everything = false): void {
    for (const item of [...this.itemList]) if (everything || !item.docked) this.remove(item, destroy);
  }

  /** Runs after an item was taken out. */
  onItemRemove(_item: Component, _index: number): void {}

  // Finding

  getItems(): readonly Component[] {
    this.readOption("items");
    return this.itemList;
  }

  /** The items that are neither docked nor floating. */
  getInnerItems(): Component[] {
    return this.getItems().filter((item) => !item.docked && !item.isFloating());
  }

  getDockedItems(): Component[] {
    return this.itemList.filter((item) => item.docked);
  }

  /** An item by its place among the inner items, its item id or its id. */
  getItem<T extends Component = Component>(key: number | string): T | null {
    const found =
      typeof key === "number"
        ? this.getInnerItems()[key]
        : this.getItems().find((item) => item.itemId === key || item.id === idIn(key));
    return (found as T) ?? null;
  }

  getAt<T extends Component = Component>(index: number): T | null {
    return (this.getItems()[index] as T) ?? null;
  }

  indexOf(item: Component): number {
    return this.itemList.indexOf(item);
  }

  /** The nearest component with that item id or id, at any depth. */
  down<T extends Component = Component>(key: string): T | null {
    let level = [this] as ItemContainer[];
    while (level.length > 0) {
      for (const container of level) {
        const found = container.getItem<T>(key);
        if (found) return found;
      }
      level = level.flatMap((container) => container.itemList.filter((item) => item instanceof ItemContainer));
    }
    return null;
  }

  /** Visits the items in order, until the visitor answers false. */
  each(visit: (item: Component, index: number) => unknown, scope?: unknown): void {
    for (const [index, item] of [...this.getItems()].entries())
      if (visit.call(scope ?? this, item, index) === false) return;
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    const items = [...this.itemList];
    super.destroy();
    for (const item of items) item.destroy();
  }
}
