import { Component } from "#screen/component";
import { domEventName, type Gesture } from "#screen/gestures";
import { node, setAttribute } from "#screen/nodes";
import { hearRest } from "#screen/rest";
import { options } from "#toolkit/classes/options";
import { within } from "#toolkit/numbers";

/** One thing to choose on a wheel: what it stands for, and what is read there. */
export interface WheelItem {
  readonly value: number;
  readonly text: string;
}

/** Where keys lead that would else scroll. */
const steps: Readonly<Record<string, number>> = {
  ArrowUp: -1,
  ArrowDown: 1,
  PageUp: -5,
  PageDown: 5,
  Home: Number.NEGATIVE_INFINITY,
  End: Number.POSITIVE_INFINITY,
  " ": 0,
};

/** A column of values that is turned by a finger; the one in the middle is chosen. The browser scrolls and stops it. */
export class Wheel extends options(Component, {
  baseCls: "x-wheel",
  title: null as string | null,
  items: [] as readonly WheelItem[],
}) {
  private rowsElement!: HTMLElement;
  private titleElement!: HTMLElement;
  private index = 0;
  /** A finger or a mouse wheel turns it, or has given it the swing: only so is chosen what comes to the middle. */
  private isGuided = false;
  /** How many of its items can be chosen, from the first on. */
  private limit = Number.POSITIVE_INFINITY;

  protected override createElement(): HTMLElement {
    this.titleElement = node("div", "x-wheel-title");
    this.titleElement.ariaHidden = "true";
    this.rowsElement = node("div", "x-wheel-rows");
    this.rowsElement.role = "listbox";
    this.rowsElement.tabIndex = 0;
    return node("div", "", this.titleElement, node("div", "x-wheel-frame", this.rowsElement));
  }

  override initialize(): void {
    super.initialize();
    this.on("painted", () => this.place());
    this.rowsElement.addEventListener("scroll", () => this.onScroll());
    const endRest = hearRest(this.rowsElement, () => {
      this.onScroll();
      // Where a busy page hears late of its turning, it may seem to rest between two rows.
      if (Math.abs(this.rowsElement.scrollTop - this.index * this.rowHeight) < 1) this.isGuided = false;
    });
    this.own(endRest);
    for (const name of ["touchstart", "touchmove", "wheel"])
      this.rowsElement.addEventListener(name, () => (this.isGuided = true), { passive: true });
    this.rowsElement.addEventListener(domEventName("tap"), (event) => this.onRowTap(event as Gesture));
    this.rowsElement.addEventListener("keydown", (event) => {
      const step = steps[event.key];
      if (step === undefined) return;
      event.preventDefault();
      this.turnTo(this.index + step);
    });
  }

  updateTitle(title: string | null): void {
    this.titleElement.textContent = title;
    setAttribute(this.rowsElement, "aria-label", title);
  }

  updateItems(items: readonly WheelItem[]): void {
    const rows = items.map(({ value, text }) => {
      const row = node("div", "x-wheel-row", text);
      row.role = "option";
      row.id = `${this.instanceId}-${value}`;
      return row;
    });
    this.rowsElement.replaceChildren(...rows);
    this.choose(0);
  }

  getValue(): number | null {
    return this.items[this.index]?.value ?? null;
  }

  /** Turns to the value, or to the nearest that there is; at once, unless it shall be seen. */
  setValue(value: number, animated = false): void {
    const distances = this.items.map((item) => Math.abs(item.value - value));
    const index = distances.indexOf(Math.min(...distances));
    if (animated && this.isPainted()) this.turnTo(index);
    else {
      this.choose(index);
      this.place();
    }
  }

  /** Leaves only the first items to choose from. */
  setLimit(limit: number): void {
    if (limit === this.limit) return;
    this.limit = limit;
    for (const [index, row] of [...this.rowsElement.children].entries()) (row as HTMLElement).hidden = index >= limit;
    if (this.index >= limit) this.choose(limit - 1);
  }

  private get rowHeight(): number {
    return (this.rowsElement.firstElementChild as HTMLElement | null)?.offsetHeight ?? 0;
  }

  /** Puts the chosen value in the middle. */
  private place(): void {
    if (this.rowHeight) this.rowsElement.scrollTop = this.index * this.rowHeight;
  }

  /** The nearest place at which there is something to choose. */
  private nearest(index: number): number {
    return within(index, 0, Math.min(this.items.length, this.limit) - 1);
  }

  private turnTo(index: number): void {
    this.choose(this.nearest(index));
    this.isGuided = false;
    this.rowsElement.scrollTo({ top: this.index * this.rowHeight, behavior: "smooth" });
  }

  /** On an iPhone it springs beyond its ends. A screen reader scrolls as well, to each row that it passes. */
  private onScroll(): void {
    if (!this.isGuided || !this.rowHeight) return;
    this.choose(this.nearest(Math.round(this.rowsElement.scrollTop / this.rowHeight)));
  }

  private onRowTap(event: Gesture): void {
    const index = [...this.rowsElement.children].indexOf(event.target as Element);
    if (index >= 0) this.turnTo(index);
  }

  private choose(index: number): void {
    const { children } = this.rowsElement;
    const [former, chosen] = [children[this.index], children[index]];
    former?.classList.remove("x-wheel-chosen");
    former?.removeAttribute("aria-selected");
    chosen?.classList.add("x-wheel-chosen");
    chosen?.setAttribute("aria-selected", "true");
    setAttribute(this.rowsElement, "aria-activedescendant", chosen?.id ?? null);
    const isChange = index !== this.index;
    this.index = index;
    if (isChange) this.fire("change", this);
  }
}
