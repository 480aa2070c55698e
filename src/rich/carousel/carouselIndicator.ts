/*
 * Shows which page of a carousel is active, as a row of dots with an optional title line. Dots are
 * added and removed one at a time, and setActiveIndex marks one of them. Once there are more dots
 * than the limit, a window of that many is kept by its left and right index, and the strip of dots
 * is shifted behind it. Adding, removing and activating all lead to setNewLimit, which alone moves
 * the window while it is in use.
 */
import { text } from "#core/texts/texts";
import { Component } from "#screen/component";
import type { PageIndicator } from "#screen/containers/carousel";
import { ScreenElement } from "#screen/element";
import type { Gesture } from "#screen/gestures";
import { node } from "#screen/nodes";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";

const slideTime = 300;

/**
 * A dot for each page of a carousel. Where there are many, a window shows some of them and moves along with the active one.
 * Raises "next" and "previous" (indicator) for a tap on either half.
 */
@published("Quovane.controls.CarouselIndicator", { also: ["Quovane.CarouselIndicator"] })
export class CarouselIndicator
  extends options(Component, {
    baseCls: "x-carousel-indicator",
    direction: "horizontal",
    /** One for each page; a list turns the title line on. */
    titles: option<readonly string[] | false | null>(false),
    /** Shown where there are no titles. */
    noItemsTitle: option<string, string | true>(true),
    /** The most dots seen at once. */
    limit: 5 as number | null,
    /** Of one dot with its margins. */
    indicatorWidth: 14,
  })
  implements PageIndicator
{
  indicators: HTMLElement[] = [];
  /**
   * -1 until a page is made active; no dot is found at that place.
   */
  activeIndex = -1;
  hasLimit = false;
  /**
   * Both limits are undefined as long as there is no window, which tells updateLimitItems to place
   * one afresh.
   */
  leftLimitIndex: number | undefined;
  rightLimitIndex: number | undefined;
  private titleElement: HTMLElement | null = null;
  private container: HTMLElement | null = null;
  /** Holds the dots and moves behind the window. */
  private strip: ScreenElement | null = null;

  override initialize(): void {
    super.initialize();
    this.element.on("tap", "onTap", this);
  }

  /** The half towards which one reads on is the way to the next page. */
  onTap({ pageX }: Gesture): void {
    const isRight = pageX >= this.element.getX() + this.element.getWidth() / 2;
    // Read from left to right, the right half gives "next". With "rtl" the comparison turns round,
    // and the left half does.
    this.fire(isRight === (document.dir !== "rtl") ? "next" : "previous", this);
  }

  // Dots

  addIndicator(): void {
    // The frame is made with the first dot. Until then changeLimit has no container to size and
    // returns early.
    if (!this.strip) {
      this.strip = ScreenElement.of(node("div", "x-carousel-indicators-container-inner"));
      this.container = node("div", "x-carousel-indicators-container", this.strip.dom);
      this.element.append(this.container);
    }
    const dot = node("span");
    this.strip.append(dot);
    this.indicators.push(dot);
    this.refreshLimit();
  }

  removeIndicator(): void {
    this.indicators.pop()?.remove();
    this.refreshLimit();
    const last = this.indicators.length - 1;
    const { limit, rightLimitIndex: right = 0 } = this;
    // The window may now reach past the last dot. With a limit of 5 and eight dots it could be 3
    // to 7; after one is removed the last index is 6, and it moves back to 2 to 6.
    if (this.hasLimit && limit !== null && right > last) this.setNewLimit(last - limit + 1, last);
  }

  setActiveIndex(index: number): this {
    this.indicators[this.activeIndex]?.classList.remove("x-carousel-indicator-active");
    this.indicators[index]?.classList.add("x-carousel-indicator-active");
    if (this.hasLimit) this.updateLimitItems(index);
    this.setActiveTitle(index);
    this.activeIndex = index;
    return this;
  }

  // Window

  refreshLimit(): void {
    // A limit of null means that all dots are shown, however many there are.
    const hasLimit = typeof this.limit === "number" && this.indicators.length > this.limit;
    if (hasLimit !== this.hasLimit) this.changeLimit(hasLimit);
  }

  changeLimit(hasLimit: boolean): void {
    this.hasLimit = hasLimit;
    if (this.isDestroyed || !this.container) return;
    this.element.toggleCls("x-has-limit", hasLimit);
    // Just wide enough for the window: 5 dots of 14 make 70px.
    this.container.style.width = hasLimit ? `${Number(this.limit) * this.indicatorWidth}px` : "";
    this.strip?.setTransitionDuration(hasLimit ? slideTime : 0);
    // With no window the strip goes back to its start; the duration was set to 0 just before, so
    // it doesn't slide there.
    if (!hasLimit) this.forgetWindow();
    else if (this.activeIndex >= 0) this.updateLimitItems(this.activeIndex);
  }

  private forgetWindow(): void {
    this.markEdges(false);
    this.leftLimitIndex = undefined;
    this.rightLimitIndex = undefined;
    this.strip?.translate();
  }

  /** The active dot lies inside the window, unless it is the first or the last of all. */
  updateLimitItems(index: number): void {
    const last = this.indicators.length - 1;
    const limit = Number(this.limit);
    const { leftLimitIndex: left, rightLimitIndex: right } = this;
    const atStart = () => this.setNewLimit(0, limit - 1);
    const atEnd = () => this.setNewLimit(last - limit + 1, last);
    // First placing, with a limit of 5 and twelve dots: index 3 gives 0 to 4, index 9 gives 7 to
    // 11, and index 5 gives 2 to 6, with one more dot visible after it.
    if (left === undefined || right === undefined) {
      if (index < limit) atStart();
      else if (index + limit > last) atEnd();
      else this.setNewLimit(index - limit + 2, index + 1);
    } else if (index <= left) {
      // The active dot has reached the left edge. The window moves so that one dot before it can
      // be seen: at 2 to 6, index 2 leads to 1 to 5.
      if (index <= 0) atStart();
      else this.setNewLimit(index - 1, index + limit - 2);
    } else if (index >= right) {
      // The same at the right edge: at 2 to 6, index 6 leads to 3 to 7. At the last dot nothing
      // follows, so the window just ends there.
      if (index === last) atEnd();
      else this.setNewLimit(index - limit + 2, index + 1);
    }
  }

  setNewLimit(left: number, right: number): void {
    // The marks have to go before the indices change, since markEdges finds the dots by them.
    this.markEdges(false);
    this.leftLimitIndex = left;
    this.rightLimitIndex = right;
    this.markEdges(true);
    // A window that begins at dot 3 shifts the strip by 3 * 14 = 42 pixels, to the left or, with
    // "rtl", to the right.
    const way = left * this.indicatorWidth;
    this.strip?.translate(document.dir === "rtl" ? way : -way);
  }

  private markEdges(isMarked: boolean): void {
    const edges = { left: this.leftLimitIndex, right: this.rightLimitIndex };
    for (const [side, index] of Object.entries(edges)) {
      // An index that is not set becomes -1, where there is no dot, so nothing is marked.
      this.indicators[index ?? -1]?.classList.toggle(`x-carousel-indicator-${side}-limit`, isMarked);
    }
  }

  // Title

  updateTitles(titles: readonly string[] | false | null): void {
    // An empty list still counts as titles: the line is there, and setActiveTitle writes
    // noItemsTitle into it.
    this.element.toggleCls("x-carousel-indicator-titled", Boolean(titles));
    if (titles && !this.titleElement) {
      this.titleElement = node("div", "x-carousel-indicator-title");
      this.element.insertFirst(this.titleElement);
    } else if (!titles) {
      this.titleElement?.remove();
      this.titleElement = null;
    }
  }

  applyNoItemsTitle(title: string | true): string {
    return title === true ? text("Sys.Information.NoData") : title;
  }

  setActiveTitle(index: number): void {
    const { titles, titleElement } = this;
    // An index beyond the titles empties the line rather than leaving the title of another page.
    if (titles && titleElement)
      titleElement.textContent = titles.length > 0 ? (titles[index] ?? "") : this.noItemsTitle;
  }

  override destroy(): void {
    this.indicators = [];
    super.destroy();
  }
}
