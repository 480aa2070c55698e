import { ListSelectMode } from "#core/vocabulary/enums";
import { mix } from "#toolkit/classes/mixin";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import type { Operation } from "#toolkit/records/operation";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import { ScreenElement } from "../element";
import type { Gesture } from "../gestures";
import type { Content } from "./content";
import type { ListRow } from "./listRow";
import { RowContainer } from "./rowContainer";
import { Selectable } from "./selection";

/** What a row shows of its row data: parts, or markup. */
export type ItemTemplate = (data: never, record: RecordModel) => Content | string;
type Disclosure = boolean | ((record: RecordModel, row: ListRow, index: number, event: Gesture) => void) | null;

/**
 * The records of a store as rows. Raises "itemtap", "itemsingletap", "itemdoubletap" and "itemtouchstart" (list, index, row,
 * record, event), "select" and "deselect" (list, record).
 */
@published("Quovane.DataList", { type: "list" })
export class DataList extends options(mix(RowContainer, Selectable), {
  itemTpl: null as ItemTemplate | null,
  /** Shows where the store's groups begin. */
  grouped: false,
  /** Gives rows a disclosure button: true, or the function that answers a tap on it. */
  onItemDisclosure: null as Disclosure,
  /** The column that says whether a row has its button. */
  disclosureProperty: null as string | null,
  /** Whether a tap on the button leaves the row unselected. */
  preventSelectionOnDisclose: true,
  store: option<Store | null, Store | string | null>(null),
}) {
  /** The record under the finger at each touch start: a tap is meant for it, whatever the row shows by then. */
  private readonly touched = new WeakMap<Gesture, RecordModel>();

  override initialize(): void {
    const rows = ScreenElement.of(this.rowsElement);
    rows.on("tap", "onDisclosureTap", this, { delegate: "x-list-disclosure" });
    rows.on("tap", "onRowTap", this, { delegate: "x-list-item" });
    // A tap on the button is no tap on the row, a single one neither.
    for (const gesture of ["singletap", "doubletap"]) {
      rows.on(gesture, (event: Gesture) => event.stop(), this, { delegate: "x-list-disclosure" });
      rows.on(gesture, this.raiseRowEvent(`item${gesture}`), this, { delegate: "x-list-item" });
    }
    rows.on("touchstart", this.onRowTouch, this, { delegate: "x-list-item" });
    this.rowsElement.addEventListener("keydown", (event) => {
      const target = event.target as HTMLElement;
      const isMeant = event.key === "Enter" || (event.key === " " && target.role === "checkbox");
      if (!isMeant || !target.classList.contains("x-list-item")) return;
      target.click();
      event.preventDefault();
    });
    super.initialize();
  }

  // Rows

  override getRowCount(): number {
    return this.store?.getCount() ?? 0;
  }

  /** Fills a row with the record at an index. */
  override updateListItem(row: ListRow, index: number): void {
    const { store, itemTpl, disclosureProperty } = this;
    const record = store?.getAt(index);
    if (!store || !record) return;
    const data = this.prepareData(record.data, index, record);
    row.showRecord(record, itemTpl ? itemTpl(data as never, record) : "");
    row.showSelected(this.isSelected(record));
    row.showGroup(this.grouped ? this.groupBeginningAt(index, store) : null, this.areGroupsNamed());
    const isDisclosed = Boolean(this.onItemDisclosure && (!disclosureProperty || record.get(disclosureProperty)));
    row.showDisclosure(isDisclosed, isDisclosed ? this.getTitleOf(record) : "");
  }

  /** Whether the names of groups can be read, or only gaps part them. */
  areGroupsNamed(): boolean {
    return false;
  }

  /** What a record is called, by which the buttons in the rows are told apart. */
  getTitleOf(_record: RecordModel): string {
    return "";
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

  updateItemTpl(): void {
    this.refresh();
  }

  updateMode(mode: ListSelectMode): void {
    this.rowsElement.role = mode === ListSelectMode.Multi ? "group" : "list";
    this.refresh();
  }

  updateGrouped(grouped: boolean): void {
    this.element.toggleCls("x-list-grouped", grouped);
    this.refresh();
  }

  updateOnItemDisclosure(_disclosure: Disclosure): void {
    this.refresh();
  }

  // Store

  applyStore(given: Store | string | null): Store | null {
    return typeof given === "string" ? createByName<Store>(given, { autoDestroy: true }) : given;
  }

  updateStore(store: Store | null, old?: Store | null): void {
    // The selection hears of changes first, so that rows filled again know whether they are selected.
    this.bindSelectionStore(store);
    for (const [event, handler] of Object.entries(storeEvents)) {
      old?.un(event, handler, this);
      store?.on(event, handler, this);
    }
    this.refresh();
    this.fire("storechange", this, store, old);
    if (old?.autoDestroy) old.destroy();
  }

  onStoreRefresh(store: Store, keepsPlace?: boolean): void {
    if (keepsPlace) this.renewRows((row) => store.indexOf(store.getById(row.getRecord()?.getId()) as RecordModel));
    else this.refresh();
  }

  onStoreAdd(store: Store, records: readonly RecordModel[]): void {
    const end = store.getCount() - records.length;
    const isAtEnd = store.getAt(end) === records[0] && store.getAt(store.getCount() - 1) === records.at(-1);
    const places = records.map((record, index) => (isAtEnd ? end + index : store.indexOf(record)));
    this.insertRows(places.sort((a, b) => a - b));
  }

  onStoreRemove(_store: Store, _records: readonly RecordModel[], places: readonly number[]): void {
    this.removeRows(places);
  }

  onStoreClear(): void {
    this.refresh();
  }

  onStoreUpdate(store: Store, record: RecordModel): void {
    const row = this.rowShowing(record);
    if (row) this.updateListItem(row, this.rows.indexOf(row));
    // The row below may begin a group now, or do so no longer.
    if (this.grouped) this.refreshItem(store.indexOf(record) + 1);
  }

  /** Other records were read: they are seen from the first on. */
  onStoreRead(_store: Store, _records: unknown, successful: boolean, operation?: Operation): void {
    const isOther = successful && (operation?.page ?? 1) === 1 && !operation?.keepsPlace;
    if (isOther && this.scrollable?.position.y) this.exchange(() => this.scrollable?.scrollToTop());
    else if (isOther) this.scrollable?.scrollToTop();
  }

  private rowShowing(record: RecordModel): ListRow | undefined {
    return this.getViewItems().find((row) => row.getRecord() === record);
  }

  // Taps and selection

  private rowOf(element: Element, { beginning }: Gesture): { row: ListRow; index: number; record: RecordModel } | null {
    const touched = beginning && this.touched.get(beginning);
    const row = touched
      ? this.rowShowing(this.store?.getById(touched.getId()) ?? touched)
      : this.getViewItems().find((row) => row.element.dom === element);
    const record = row?.getRecord();
    return row && record ? { row, index: this.rows.indexOf(row), record } : null;
  }

  private raiseRowEvent(name: string) {
    return (event: Gesture, element: Element) => {
      const touched = this.rowOf(element, event);
      if (touched) this.fire(name, this, touched.index, touched.row, touched.record, event);
    };
  }

  private onRowTouch(event: Gesture, element: Element): void {
    const touched = this.rowOf(element, event);
    if (!touched) return;
    this.touched.set(event, touched.record);
    this.fire("itemtouchstart", this, touched.index, touched.row, touched.record, event);
  }

  onRowTap(event: Gesture, element: Element): void {
    const touched = this.rowOf(element, event);
    if (touched) this.onItemTap(touched.row, touched.index, touched.record, event);
  }

  /** A row was tapped: its record is selected, after those who wanted to hear of it before. */
  onItemTap(row: ListRow, index: number, record: RecordModel, event: Gesture): void {
    this.fireAround("itemtap", [this, index, row, record, event], () => {
      this.selectByTap(record);
    });
  }

  onDisclosureTap(event: Gesture, element: Element): void {
    const touched = this.rowOf(element.closest(".x-list-item") as Element, event);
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
    super.destroy();
    if (store?.autoDestroy) store.destroy();
  }
}

const storeEvents = {
  refresh: "onStoreRefresh",
  addrecords: "onStoreAdd",
  removerecords: "onStoreRemove",
  clear: "onStoreClear",
  updaterecord: "onStoreUpdate",
  load: "onStoreRead",
} as const;
