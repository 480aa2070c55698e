import { mix } from "#toolkit/classes/mixin";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { Delay } from "#toolkit/timers";
import type { Component } from "../component";
import { Container } from "../container";
import { ScreenElement } from "../element";
import type { Gesture } from "../gestures";
import { make } from "../make";
import { node } from "../nodes";
import type { Scroller } from "../scroller";
import type { Content } from "./content";
import { ListRow } from "./listRow";
import { RowWindow } from "./rowWindow";
import { Selectable } from "./selection";

const restingTime = 200;

/** What a row shows of its row data: parts, or markup. */
export type ItemTemplate = (data: never, record: RecordModel) => Content | string;
type Disclosure = boolean | ((record: RecordModel, row: ListRow, index: number, event: Gesture) => void) | null;

/**
 * The records of a store as rows. Raises "itemtap", "itemsingletap" and "itemtouchstart" (list, index, row, record,
 * event), "select" and "deselect" (list, record).
 */
@published("Quovane.DataList", { type: "list" })
export class DataList extends options(mix(Container, Selectable), {
  baseCls: "x-list",
  /** The type of the rows. */
  defaultType: "listrow",
  itemTpl: null as ItemTemplate | null,
  /** Shows where the store's groups begin. */
  grouped: false,
  scrollable: true as unknown as Scroller | null,
  /** Gives rows a disclosure button: true, or the function that answers a tap on it. */
  onItemDisclosure: null as Disclosure,
  /** The column that says whether a row has its button. */
  disclosureProperty: null as string | null,
  /** Whether a tap on the button leaves the row unselected. */
  preventSelectionOnDisclose: true,
  store: option<Store | null, Store | string | null>(null),
}) {
  /** What scrolls with the rows: above them, the rows, below them. */
  private headElement!: HTMLElement;
  private rowsElement!: HTMLElement;
  private footElement!: HTMLElement;
  private rows!: RowWindow<ListRow>;
  private readonly rest = new Delay(() => this.onRest());
  private hasMoved = false;
  private isReady = false;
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
    const onShift = (distance: number) => this.innerElement.dom.scrollBy(0, distance);
    const owner = {
      makeRow: () => this.createRow(),
      fillRow: (row: ListRow, index: number) => this.updateListItem(row, index),
    };
    this.rows = new RowWindow(this.rowsElement, owner, isWhole, onShift);
    return element;
  }

  override initialize(): void {
    super.initialize();
    this.innerElement.on("resize", (_element: unknown, width: number, height: number) => {
      if (width !== this.viewWidth) this.rows.forgetHeights();
      this.viewWidth = width;
      this.viewHeight = height;
      this.showRows();
    });
    ScreenElement.of(this.headElement).on("resize", (_element: unknown, _width: number, height: number) => {
      this.headHeight = height;
      this.showRows();
    });
    const rows = ScreenElement.of(this.rowsElement);
    rows.on("tap", this.onDisclosureTap, this, { delegate: "x-list-disclosure" });
    rows.on("tap", this.onRowTap, this, { delegate: "x-list-item" });
    rows.on("singletap", this.raiseRowEvent("itemsingletap"), this, { delegate: "x-list-item" });
    rows.on("touchstart", this.raiseRowEvent("itemtouchstart"), this, { delegate: "x-list-item" });
    this.rowsElement.addEventListener("keydown", (event) => {
      const target = event.target as HTMLElement;
      if (event.key === "Enter" && target.classList.contains("x-list-item")) target.click();
    });
    this.own(() => {
      this.rest.cancel();
      this.rows.destroy();
    });
    this.isReady = true;
    this.refresh();
  }

  // Rows

  /** Makes a row, which will show one record after the other. */
  createRow(): ListRow {
    const row = make<ListRow>({ xtype: this.defaultType }, ListRow);
    row.list = this;
    row.setParent(this);
    return row;
  }

  /** Fills a row with the record at an index. */
  updateListItem(row: ListRow, index: number): void {
    const { store, itemTpl, disclosureProperty } = this;
    const record = store?.getAt(index);
    if (!store || !record) return;
    const data = this.prepareData(record.data, index, record);
    row.showRecord(record, itemTpl ? itemTpl(data as never, record) : "");
    row.showSelected(this.isSelected(record));
    row.showGroup(this.grouped ? this.groupBeginningAt(index, store) : null);
    const hasButton = this.onItemDisclosure && row.disclosure;
    row.showDisclosure(Boolean(hasButton && (!disclosureProperty || record.get(disclosureProperty))));
  }

  private groupBeginningAt(index: number, store: Store): string | null {
    const [before, record] = [store.getAt(index - 1), store.getAt(index) as RecordModel];
    const name = store.getGroupName(record);
    return before && store.getGroupName(before) === name ? null : name;
  }

  /** The row data of a record: what the template gets. */
  prepareData(data: Record<string, unknown>, _index: number, _record: RecordModel): unknown {
    return data;
  }

  /** The row that shows the record at an index; none while that isn't near the part in view. */
  getItemAt(index: number): ListRow | null {
    return this.rows.rowAt(index) ?? null;
  }

  /** The rows there are, in order. */
  getViewItems(): ListRow[] {
    return this.rows.rows;
  }

  /** Fills the row at an index again. */
  refreshItem(index: number): void {
    const row = this.getItemAt(index);
    if (row) this.updateListItem(row, index);
  }

  /** Fills the rows again, except the first ones that stayed as they were. */
  refresh(kept = 0): void {
    if (this.isReady) this.rows.reset(this.store?.getCount() ?? 0, kept);
  }

  updateItemTpl(): void {
    this.refresh();
  }

  updateGrouped(grouped: boolean): void {
    this.element.toggleCls("x-list-grouped", grouped);
    this.refresh();
  }

  updateOnItemDisclosure(_disclosure: Disclosure): void {
    this.refresh();
  }

  // Scrolling

  override updateScrollable(scroller: Scroller | null, old?: Scroller | null): void {
    scroller?.on("scroll", this.showRows, this);
    super.updateScrollable(scroller, old);
    this.refresh();
  }

  private showRows(): void {
    this.hasMoved = true;
    if (!this.rest.isPending) this.rest.start(restingTime);
    this.rows.moveTo((this.scrollable?.position.y ?? 0) - this.headHeight, this.viewHeight);
  }

  /** Once nothing has moved for a while, there is time to put the rows' elements in order. */
  private onRest(): void {
    if (this.hasMoved) this.rest.start(restingTime);
    else this.rows.tidy();
    this.hasMoved = false;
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

  // Store

  applyStore(given: Store | string | null): Store | null {
    return typeof given === "string" ? createByName<Store>(given, { autoDestroy: true }) : given;
  }

  updateStore(store: Store | null, old?: Store | null): void {
    for (const [event, handler] of Object.entries(storeEvents)) {
      old?.un(event, handler, this);
      store?.on(event, handler, this);
    }
    this.bindSelectionStore(store);
    this.refresh();
    this.fire("storechange", this, store, old);
    if (old?.autoDestroy) old.destroy();
  }

  onStoreRefresh(): void {
    this.refresh();
  }

  onStoreAdd(store: Store, records: readonly RecordModel[]): void {
    const end = store.getCount() - records.length;
    const isAtEnd = store.getAt(end) === records[0] && store.getAt(store.getCount() - 1) === records.at(-1);
    this.refresh(isAtEnd ? end : records.reduce((first, record) => Math.min(first, store.indexOf(record)), end));
  }

  onStoreRemove(_store: Store, _records: readonly RecordModel[], places: readonly number[]): void {
    this.refresh(places[0]);
  }

  onStoreClear(): void {
    this.refresh();
  }

  onStoreUpdate(_store: Store, record: RecordModel): void {
    const row = this.rowShowing(record);
    if (row) this.updateListItem(row, this.rows.indexOf(row));
  }

  private rowShowing(record: RecordModel): ListRow | undefined {
    return this.getViewItems().find((row) => row.getRecord() === record);
  }

  // Taps and selection

  private rowOf(element: Element): { row: ListRow; index: number; record: RecordModel } | null {
    const row = this.getViewItems().find((row) => row.element.dom === element);
    const record = row?.getRecord();
    return row && record ? { row, index: this.rows.indexOf(row), record } : null;
  }

  private raiseRowEvent(name: string) {
    return (event: Gesture, element: Element) => {
      const touched = this.rowOf(element);
      if (touched) this.fire(name, this, touched.index, touched.row, touched.record, event);
    };
  }

  onRowTap(event: Gesture, element: Element): void {
    const touched = this.rowOf(element);
    if (touched) this.onItemTap(touched.row, touched.index, touched.record, event);
  }

  /** A row was tapped: its record is selected, after those who wanted to hear of it before. */
  onItemTap(row: ListRow, index: number, record: RecordModel, event: Gesture): void {
    this.fireAround("itemtap", [this, index, row, record, event], () => {
      this.selectByTap(record);
    });
  }

  onDisclosureTap(event: Gesture, element: Element): void {
    const touched = this.rowOf(element.closest(".x-list-item") as Element);
    if (!touched) return;
    const { row, index, record } = touched;
    if (!this.preventSelectionOnDisclose) this.selectByTap(record);
    const answer = this.onItemDisclosure;
    if (typeof answer === "function") answer.call(this, record, row, index, event);
    else this.onItemDisclosureTap(record, row, index, event);
    event.stop();
  }

  /** The list's own answer to a tap on a disclosure button. */
  onItemDisclosureTap(_record: RecordModel, _row: ListRow, _index: number, _event: Gesture): void {}

  override raiseSelection(name: "select" | "deselect", record: RecordModel): void {
    this.fire(name, this, record);
  }

  override onItemSelect(record: RecordModel): void {
    this.rowShowing(record)?.showSelected(true);
  }

  override onItemDeselect(record: RecordModel): void {
    this.rowShowing(record)?.showSelected(false);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    const { store } = this;
    const rows = this.getViewItems();
    super.destroy();
    for (const row of rows) row.destroy();
    if (store?.autoDestroy) store.destroy();
  }
}

const storeEvents = {
  refresh: "onStoreRefresh",
  addrecords: "onStoreAdd",
  removerecords: "onStoreRemove",
  clear: "onStoreClear",
  updaterecord: "onStoreUpdate",
} as const;
