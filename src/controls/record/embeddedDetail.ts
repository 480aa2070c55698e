import type { BaseModel } from "#data/models/baseModel";
import { AllRecords } from "#data/stores/paging";
import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { EventHandler } from "#screen/helpers/eventHandler";
import type { Setting } from "#screen/make";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Store } from "#toolkit/records/store";
import { Turns } from "#toolkit/turns";
import { makeButton } from "../sheets/pickerToolbar";
import { AwaitedItems, firstItems } from "./awaitedItems";
import { ColumnSet } from "./columnSet";
import type { DetailItem } from "./detailItems";
import { unwrapped } from "./fields";
import { RecordPanel } from "./recordPanel";

/** Makes the component that shows one record: a detail item, or a decorator around one. */
export type CreateDetailItem = (record: BaseModel) => Component;

/**
 * Shows the records that belong to the panel's record, one item for each. Folded up it makes none until it is opened; a
 * record that comes again finds its item again. Of many items the first are made at once, and others when they come near the
 * view or somebody asks for them. Raises "itemapplied" (record, item, isNew), "itemsupdated" when the items can be seen with
 * their records, and "expandbuttontap" (this).
 */
@published("Quovane.controls.EmbeddedDetail", { also: ["Quovane.EmbeddedDetail"], type: "qvembeddeddetail" })
export class EmbeddedDetail extends options(ColumnSet, {
  createEmbeddedDetailItemFn: null as CreateDetailItem | null,
  displaySeparator: true,
  /** So many records are read; where there are as many, there may be more: "Show all" leads to them. */
  recordsLimit: AllRecords,
  /** Whether the page, which listens first, may hear of some items later. All others hear of each at once. */
  canPageWait: false,
  expandButton: option<Button | null, Setting<Button>>(null),
  parentRecord: null as BaseModel | null,
  /** The records that belong to the parent record. */
  store: null as Store | null,
}) {
  readonly isAssociation: boolean = true;
  private areApplied = false;
  private readonly applications = new Turns(this);
  /** The records whose items are made later. */
  readonly awaited = new AwaitedItems(this);

  override initialize(): void {
    super.initialize();
    this.addCls("x-edetail");
    this.own(() => this.setConfig({ store: null, expandButton: null }));
    this.own(() => this.awaited.release());
  }

  updateDisplaySeparator(isDisplayed: boolean): void {
    this.element.toggleCls("x-edetail-separated-items", isDisplayed);
  }

  /** The items by the identifiers of their records, as they were added. */
  getDetailItems(): Record<string, Component> {
    this.awaited.makeAll();
    return this.getMadeItems();
  }

  private getMadeItems(): Record<string, Component> {
    const items: Record<string, Component> = Object.create(null);
    for (const item of this.itemList) {
      const inner = unwrapped(item) as DetailItem | null;
      if (inner?.isEmbeddedDetailItem && inner.record) items[String(inner.record.getId())] = item;
    }
    return items;
  }

  /** The record panel. */
  getPanel(): Component | null {
    return this.parent;
  }

  // "Show all"

  showExpandButton(): void {
    const isWanted = this.recordsLimit !== AllRecords && (this.store?.getCount() ?? 0) >= this.recordsLimit;
    this.setConfig({ expandButton: isWanted });
  }

  applyExpandButton(setting: Setting<Button>, old?: Button | null): Button | null {
    if (setting === true && old) return old;
    return makeButton(setting, { textKey: "Sys.EmbeddedDetail.ExpandButton.ShowAll", cls: "qv-edetail-expand-button" });
  }

  updateExpandButton(button: Button | null, old?: Button | null): void {
    old?.destroy();
    if (!button) return;
    button.on("tap", () => this.fire("expandbuttontap", this));
    this.element.append(button.element);
  }

  // Records

  getAssociationStore(record: BaseModel): Store | null {
    const name = this.name ?? "";
    return record.associations.get(name) ? record.getAssociationStore(name) : null;
  }

  setRecords(record: BaseModel): void {
    this.setConfig({ parentRecord: record });
    const store = this.getAssociationStore(record);
    if (!store) return;
    this.setConfig({ store });
    this.applyRecords(this.isCollapsed);
  }

  updateStore(store: Store | null, old?: Store | null): void {
    for (const event of ["addrecords", "removerecords", "clear", "refresh"]) {
      if (old && !old.isDestroyed) old.un(event, "onStoreChange", this);
      store?.on(event, "onStoreChange", this);
    }
    if (!this.isDestroyed) this.applyStoreChanges(store);
  }

  onStoreChange(store: Store): void {
    this.applyStoreChanges(store);
  }

  /** The store is another one, or has other records. */
  applyStoreChanges(_store: Store | null): void {}

  /** Brings the items up to date, unless nobody sees them. */
  applyRecords(isCollapsed: boolean): void {
    this.areApplied = !isCollapsed;
    if (isCollapsed) return;
    this.showExpandButton();
    const turn = this.applications.begin();
    const canWait = !this.isEachAwaited();
    const left = canWait ? this.getMadeItems() : this.getDetailItems();
    this.awaited.beginUpdate();
    const updates = EventHandler.create();
    for (const [index, record] of ((this.store?.getRange() ?? []) as BaseModel[]).entries()) {
      const id = String(record.getId());
      const present = left[id];
      // Whoever adds a record wants to fill it in.
      const isAwaited = this.awaited.had(record) || (canWait && index >= firstItems && !record.phantom);
      if (!present && isAwaited) {
        this.awaited.add(record);
        continue;
      }
      const item = present ?? this.createDetailItem(record);
      // Of the items that are there already, only panels say when they are done; others are at once.
      const panel = unwrapped(item);
      if (!present) updates.addEvent("painted", item);
      else if (panel instanceof RecordPanel) updates.addEvent("itemsupdated", panel);
      if (!present) this.add(item);
      this.applyDetailItem(record, item, !present);
      delete left[id];
    }
    updates.handle(turn.only(() => void this.fire("itemsupdated")));
    for (const item of Object.values(left)) item.destroy();
    this.awaited.endUpdate();
  }

  /** Whether somebody wants to hear of each item at once. */
  private isEachAwaited(): boolean {
    const isPanelHeard = this.getPanel()?.listenerCount("embeddeddetailitemapplied");
    return Boolean(isPanelHeard) || this.listenerCount("itemapplied") > (this.canPageWait ? 1 : 0);
  }

  applyDetailItem(record: BaseModel, item: Component, isNew: boolean): Component {
    const inner = (unwrapped(item) ?? item) as DetailItem;
    inner.setConfig({ record });
    this.fire("itemapplied", record, inner, isNew);
    this.parent?.fire("embeddeddetailitemapplied", record, inner, isNew);
    return inner;
  }

  override toggleColumnSet(isCollapsed: boolean): void {
    if (!isCollapsed && !this.areApplied && this.store) this.applyRecords(false);
    super.toggleColumnSet(isCollapsed);
  }

  // Items that are made later

  override getItems(): readonly Component[] {
    this.awaited.makeAll();
    return super.getItems();
  }

  /** The first item that is made: others will be like it. */
  private findItem(): Component | undefined {
    return this.itemList.find((item) => (unwrapped(item) as DetailItem | null)?.isEmbeddedDetailItem);
  }

  /** A record that has its item. */
  findShownRecord(): BaseModel | null {
    const item = this.findItem();
    return item ? (unwrapped(item) as DetailItem).record : null;
  }

  /** How high an item is; 0 on a hidden page, or folded up. */
  measureItem(): number {
    const item = this.findItem();
    if (!item) return 0;
    // It is laid out though it may be far from the view.
    const { style } = (unwrapped(item) as DetailItem).element.dom;
    style.contentVisibility = "visible";
    const height = item.element.dom.offsetHeight;
    style.contentVisibility = "";
    return height;
  }

  // Items

  createDetailItem(record: BaseModel, createEmbeddedDetailItemFn = this.createEmbeddedDetailItemFn): Component {
    if (!createEmbeddedDetailItemFn) throw new TypeError(`Nothing makes the items of the detail "${this.name}"`);
    const item = createEmbeddedDetailItemFn(record);
    // The item may show the same record, read anew, by then.
    unwrapped(item)?.on("beforedelete", (shown: BaseModel) => this.deleteDetailItem(shown));
    return item;
  }

  deleteDetailItem(record: BaseModel): void {
    this.store?.remove(record);
  }

  /** Adds a record with its item, which it answers. */
  addRecord(record: BaseModel): Component {
    this.store?.add(record);
    this.relate(record);
    const item = this.createDetailItem(record);
    this.add(item);
    this.applyDetailItem(record, item, true);
    return item;
  }

  /** Lets a new record refer to the parent record. */
  protected relate(_record: BaseModel): void {}
}
