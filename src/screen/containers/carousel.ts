import { option, options } from "#toolkit/classes/options";
import { Component } from "../component";
import { Container } from "../container";
import type { Made, Setting } from "../make";
import { PageSlide } from "./pageSlide";

/** Shows how many pages there are, and which of them is seen. Raises "next" and "previous". */
export interface PageIndicator extends Component {
  addIndicator(): void;
  removeIndicator(): void;
  setActiveIndex(index: number): unknown;
}

/**
 * Pages side by side, of which one is seen; a swipe or the arrow keys change it. Raises "activeitemchange" (carousel, new,
 * old).
 */
export class Carousel extends options(Container, {
  baseCls: "x-carousel",
  indicator: option<PageIndicator | null, Setting<PageIndicator>>(true),
}) {
  /** Made when the first pages stand. */
  private slide: PageSlide | null = null;
  private dotCount = 0;
  private isSliding = false;

  override initialize(): void {
    super.initialize();
    this.slide = new PageSlide(this.innerElement, {
      hasPage: (count) => this.findPage(count) !== undefined,
      turn: (count) => this.turn(count),
      onMove: (isMoving) => this.element.toggleCls("x-carousel-moving", isMoving),
    });
    this.innerElement.dom.tabIndex = 0;
    this.innerElement.on("keydown", "onKeyDown", this);
    if (!this.activeItem) this.setActiveItem(0);
    this.showPlace();
  }

  // Pages

  next(): this {
    return this.turn(1);
  }

  previous(): this {
    return this.turn(-1);
  }

  /** Slides so many pages on; for none, back to where the present one belongs. */
  private turn(count: number): this {
    const page = this.findPage(count);
    this.isSliding = true;
    if (page && page !== this.activeItem) this.setActiveItem(page);
    else this.showPlace();
    this.isSliding = false;
    return this;
  }

  private findPage(count: number): Component | undefined {
    return this.getInnerItems()[this.getActiveIndex() + count];
  }

  getActiveIndex(): number {
    const { activeItem } = this;
    return activeItem ? this.getInnerItems().indexOf(activeItem) : -1;
  }

  onKeyDown({ key, target }: KeyboardEvent): void {
    if (target !== this.innerElement.dom || !/^Arrow(Left|Right)$/.test(key)) return;
    this.turn((key === "ArrowRight") === (document.dir !== "rtl") ? 1 : -1);
  }

  override onItemAdd(item: Component, index: number): void {
    super.onItemAdd(item, index);
    if (item.docked || !this.slide) return;
    if (!this.activeItem) this.setActiveItem(item);
    this.showPlace();
  }

  /** Where the page was that is seen, the next one is, or the last. */
  override onItemRemove(item: Component, index: number): void {
    if (!item.docked && !this.isDestroyed) {
      const pages = this.getInnerItems();
      const following = pages.find((page) => this.indexOf(page) >= index) ?? pages.at(-1);
      if (this.activeItem === item) this.setActiveItem(following ?? null);
      this.showPlace();
    }
    super.onItemRemove(item, index);
  }

  override updateActiveItem(page: Component | null, old?: Component | null): void {
    old?.removeCls("x-item-active");
    page?.addCls("x-item-active");
    this.showPlace();
    super.updateActiveItem(page, old);
  }

  /** Moves the pages to the active one, and has the indicator say which it is. */
  private showPlace(): void {
    if (!this.slide) return;
    const index = this.getActiveIndex();
    this.slide.show(Math.max(0, index), this.isSliding);
    const { indicator } = this;
    if (!indicator) return;
    const count = this.getInnerItems().length;
    for (; this.dotCount < count; this.dotCount++) indicator.addIndicator();
    for (; this.dotCount > count; this.dotCount--) indicator.removeIndicator();
    indicator.setActiveIndex(index);
  }

  // Indicator

  applyIndicator(setting: Setting<PageIndicator>, old?: PageIndicator | null): PageIndicator | null {
    if (!setting || setting instanceof Component) return setting || null;
    const config = setting === true ? {} : (setting as Made<PageIndicator>);
    return old ? old.setConfig(config) : this.createIndicator({ docked: "top", ...config });
  }

  /** Makes what shows the pages; without it there is none. */
  createIndicator(_config: Made<PageIndicator>): PageIndicator | null {
    return null;
  }

  updateIndicator(indicator: PageIndicator | null, old?: PageIndicator | null): void {
    old?.destroy();
    this.dotCount = 0;
    if (!indicator) return;
    this.add(indicator);
    indicator.on("next", () => this.next());
    indicator.on("previous", () => this.previous());
    this.showPlace();
  }

  override destroy(): void {
    this.slide?.destroy();
    super.destroy();
  }
}
