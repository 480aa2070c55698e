import { options } from "#toolkit/classes/options";
import { Delay } from "#toolkit/timers";
import { noteRenewal } from "../arrivals";
import type { Component } from "../component";
import { Container } from "../container";
import { ScreenElement } from "../element";
import { make } from "../make";
import { node } from "../nodes";
import type { Scroller } from "../scroller";
import type { DataList } from "./dataList";
import { ListRow } from "./listRow";
import { outlineOf } from "./outline";
import { RowWindow } from "./rowWindow";

const restingTime = 200;
/** In pixels: a row that moved no further is still under the finger that meant it. */
const slightMove = 20;

/** A container that scrolls through rows, of which only those near the part in view exist. */
export class RowContainer extends options(Container, {
  baseCls: "x-list",
  /** The type of the rows. */
  defaultType: "listrow",
  scrollable: true,
}) {
  /** What scrolls with the rows: above them, the rows, below them. */
  private headElement!: HTMLElement;
  protected rowsElement!: HTMLElement;
  private footElement!: HTMLElement;
  protected rows!: RowWindow<ListRow>;
  private readonly rest = new Delay(() => this.onRest());
  private hasMoved = false;
  private isReady = false;
  private isOutlined = false;
  private viewWidth = 0;
  private viewHeight = 0;
  private headHeight = 0;

  protected override createElement(): HTMLElement {
    const element = super.createElement();
    this.headElement = node("div", "x-list-head");
    this.rowsElement = node("div", "x-list-rows");
    this.rowsElement.role = "list";
    this.footElement = node("div", "x-list-foot");
    this.innerElement.dom.append(this.headElement, this.rowsElement, this.footElement);
    const isWhole = () => !this.scrollable;
    const onShift = (distance: number) => this.shiftView(distance);
    const owner = {
      makeRow: () => this.createRow(),
      fillRow: (row: ListRow, index: number) => {
        this.tidyLater();
        this.updateListItem(row, index);
      },
    };
    this.rows = new RowWindow(this.rowsElement, owner, isWhole, onShift);
    return element;
  }

  override initialize(): void {
    super.initialize();
    this.innerElement.on("resize", (_element: unknown, width: number, height: number) => {
      if (width !== this.viewWidth) {
        this.rows.forgetHeights();
        this.isOutlined = false;
      }
      this.viewWidth = width;
      this.viewHeight = height;
      this.showRows();
    });
    // What is hidden doesn't scroll along when its rows change.
    this.innerElement.on("painted", this.showRows, this);
    ScreenElement.of(this.headElement).on("resize", (_element: unknown, _width: number, height: number) => {
      const isSeen = (this.scrollable?.position.y ?? 0) <= this.headHeight;
      if (!isSeen) this.innerElement.dom.scrollBy(0, height - this.headHeight);
      this.headHeight = height;
      this.showRows();
    });
    this.own(() => {
      this.rest.cancel();
      this.rows.destroy();
    });
    this.isReady = true;
    this.refresh();
  }

  // Rows

  getRowCount(): number {
    return 0;
  }

  /** Fills a row with what stands at an index. */
  updateListItem(_row: ListRow, _index: number): void {}

  /** Makes a row, which will show one record after the other. */
  createRow(): ListRow {
    const row = make<ListRow>({ xtype: this.defaultType }, ListRow);
    row.list = this as unknown as DataList;
    row.setParent(this);
    return row;
  }

  /** The row that shows the record at an index; none while that isn't near the part in view. */
  getItemAt(index: number): ListRow | null {
    return this.rows.rowAt(index) ?? null;
  }

  /** The rows there are, in order. */
  getViewItems(): ListRow[] {
    return this.rows.rows;
  }

  /** As high as all rows; where there is less room, as high that half of a row says that there are more. */
  getHeightWithin(room: number): number {
    const { rows } = this;
    const total = rows.topOf(rows.count);
    if (total <= room) return total;
    const middleOf = (index: number) => (rows.topOf(index) + rows.topOf(index + 1)) / 2;
    let last = rows.count - 1;
    while (last > 0 && middleOf(last) > room) last--;
    return middleOf(last);
  }

  /** Fills the row at an index again. */
  refreshItem(index: number): void {
    const row = this.getItemAt(index);
    if (row) this.updateListItem(row, index);
  }

  /** Fills the rows again. */
  refresh(): void {
    if (!this.isReady) return;
    this.exchange(() => this.rows.reset(this.getRowCount()));
    this.isOutlined = false;
    this.showOutline();
  }

  /** Fills the rows again, of which some have come, gone or moved. What is in view stays there. */
  protected renewRows(placeOf: (row: ListRow) => number): void {
    if (!this.isReady) return;
    this.exchange(() => this.rows.renew(this.getRowCount(), placeOf));
    this.showOutline();
  }

  /** Puts records where others are. Who touches one of those at once meant the other one. */
  protected exchange(change: () => void): void {
    const { places: before, end } = this.findPlaces();
    change();
    const renewed = [...this.rows.places].filter(([row, top]) => {
      const former = before.get(row.getRecord()?.getId()) ?? Number.POSITIVE_INFINITY;
      return top < end && Math.abs(top - former) > slightMove;
    });
    noteRenewal(renewed.map(([{ element }]) => element.dom));
  }

  /** Where each record stands in the view, and where the last one ends. */
  private findPlaces(): { places: Map<unknown, number>; end: number } {
    const { rows } = this;
    const places = new Map([...rows.places].map(([row, top]) => [row.getRecord()?.getId(), top]));
    return { places, end: places.size > 0 ? rows.end : Number.NEGATIVE_INFINITY };
  }

  /** How many rows a list has to have so that it can stand where it does. */
  getReach(): number {
    return this.rows.reach;
  }

  /** Rows were put in, which now have these places, in ascending order. */
  protected insertRows(places: readonly number[]): void {
    if (this.isOnlyChange(places.length)) this.exchange(() => this.rows.insert(places));
    else this.refresh();
  }

  /** Rows were taken out, which had these places, in ascending order. */
  protected removeRows(places: readonly number[]): void {
    if (this.isOnlyChange(-places.length)) this.exchange(() => this.rows.remove(places));
    else this.refresh();
  }

  /** Who heard of a change first may have made another one at once. */
  private isOnlyChange(difference: number): boolean {
    return this.isReady && this.rows.count + difference === this.getRowCount();
  }

  // Scrolling

  override updateScrollable(scroller: Scroller | null, old?: Scroller | null): void {
    scroller?.on("scroll", this.showRows, this);
    super.updateScrollable(scroller, old);
    this.refresh();
  }

  private showRows(): void {
    this.tidyLater();
    this.rows.moveTo((this.scrollable?.position.y ?? 0) - this.headHeight, this.viewHeight);
    this.showOutline();
  }

  /** What isn't seen can't be scrolled. It is put there when it is seen again, as is what comes into view just now. */
  private shiftView(distance: number): void {
    const { dom } = this.innerElement;
    const before = dom.scrollTop;
    dom.scrollBy(0, distance);
    const moved = dom.clientHeight > 0 ? dom.scrollTop - before : distance;
    this.scrollable?.startAt({ y: this.scrollable.position.y + moved });
  }

  private tidyLater(): void {
    this.hasMoved = true;
    if (!this.rest.isPending) this.rest.start(restingTime);
  }

  /** Once nothing has moved for a while, there is time to put the rows' elements in order. */
  private onRest(): void {
    if (this.hasMoved) this.rest.start(restingTime);
    else {
      if (!this.isOutlined) this.drawOutline();
      this.showOutline();
      this.rows.settle();
    }
    this.hasMoved = false;
  }

  /** Makes the picture that stands behind the rows, and is seen where they aren't ready yet. */
  private drawOutline(): void {
    const rows = this.getViewItems().map(({ element }) => element.dom);
    const usual = rows.sort((a, b) => a.offsetHeight - b.offsetHeight)[rows.length >> 1];
    if (!usual?.offsetHeight) return;
    this.isOutlined = true;
    this.innerElement.dom.style.setProperty("--outline", outlineOf(usual));
  }

  /** Content pulled beyond an end leaves a gap in which there will be no rows. */
  private showOutline(): void {
    const isAtEnd = !this.rows.goesOn || (this.scrollable?.position.y ?? 0) < 0;
    this.innerElement.toggleCls("x-list-outlined", !isAtEnd);
  }

  /** Puts a component's element into the scrolled content: above all that is there, or below. */
  addComponentToScroller(component: Component, first = false): void {
    if (first) this.headElement.prepend(component.element.dom);
    else this.footElement.append(component.element.dom);
  }

  /** Items stand above the rows and scroll with them; docked ones stay. */
  override placeItem(item: Component): void {
    if (item.docked || item.isFloating()) return super.placeItem(item);
    const { dom } = item.element;
    if (item.scrollDock === "bottom") this.footElement.append(dom);
    else {
      const following = this.itemList.slice(this.itemList.indexOf(item) + 1);
      const next = following.find((other) => other.element.dom.parentNode === this.headElement);
      this.headElement.insertBefore(dom, next?.element.dom ?? null);
    }
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    const rows = this.rows.all;
    super.destroy();
    for (const row of rows) row.destroy();
  }
}
