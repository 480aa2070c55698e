import { ListSelectMode } from "#core/vocabulary/enums";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Evented } from "#toolkit/events";
import type { RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";

type Chosen = RecordModel | number | null | undefined;

const storeEvents = {
  beforerefresh: "onSelectionStoreBeforeRefresh",
  refresh: "onSelectionStoreRefresh",
  addrecords: "onSelectionStoreAdd",
  removerecords: "onSelectionStoreRemove",
  clear: "onSelectionStoreClear",
  updaterecord: "onSelectionStoreUpdate",
} as const;

/** The records that a user has chosen from a store; to be mixed into whatever shows records and raises events. */
@published("Quovane.mixins.Selectable")
export class Selectable extends options(Base, {
  mode: ListSelectMode.Single as ListSelectMode,
  /** Whether a tap on a selected record takes it out of the selection. */
  allowDeselect: false,
  disableSelection: false,
  /** Whether records stay selected that leave the store: a search may leave them out, and the next one bring them back. */
  keepsAbsent: false,
}) {
  declare $selected: RecordModel[] | undefined;
  declare $selectionStore: Store | null | undefined;
  declare lastSelected: RecordModel | null | undefined;
  declare lastFocused: RecordModel | null | undefined;

  getSelection(): RecordModel[] {
    return [...(this.$selected ?? [])];
  }

  isSelected(record: RecordModel): boolean {
    return this.$selected?.includes(record) ?? false;
  }

  /** Selects records, given themselves or by their places in the store; alone, unless the others shall stay. */
  select(chosen: Chosen | readonly Chosen[], keepExisting = false, suppressEvent = false): void {
    if (this.disableSelection) return;
    const given = this.recordsOf(chosen);
    const records = this.mode === ListSelectMode.Single ? given.slice(0, 1) : given;
    if (records.length === 0) return;
    if (!keepExisting || this.mode === ListSelectMode.Single) {
      this.deselect(
        this.getSelection().filter((record) => !records.includes(record)),
        suppressEvent,
      );
    }
    for (const record of records) {
      this.lastFocused = record;
      if (this.isSelected(record)) continue;
      this.$selected = [...(this.$selected ?? []), record];
      this.lastSelected = record;
      if (!suppressEvent) this.raiseSelection("select", record);
      this.onItemSelect(record, suppressEvent);
    }
  }

  deselect(chosen: Chosen | readonly Chosen[], suppressEvent = false): void {
    for (const record of this.recordsOf(chosen)) {
      if (!this.isSelected(record)) continue;
      this.$selected = this.$selected?.filter((other) => other !== record);
      if (this.lastSelected === record) this.lastSelected = null;
      if (!suppressEvent) this.raiseSelection("deselect", record);
      this.onItemDeselect(record, suppressEvent);
    }
  }

  deselectAll(suppressEvent = false): void {
    this.deselect(this.getSelection(), suppressEvent);
    this.lastSelected = null;
    this.lastFocused = null;
  }

  /** What a tap on a record does to the selection. */
  selectByTap(record: RecordModel): void {
    if (this.disableSelection) return;
    if (!this.isSelected(record)) this.select(record, this.mode !== ListSelectMode.Single);
    else if (this.allowDeselect) this.deselect(record);
  }

  /** Raises "select" or "deselect". */
  raiseSelection(name: "select" | "deselect", record: RecordModel): void {
    (this as unknown as Evented).fire(name, record);
  }

  /** Marks a record as selected where it is shown. */
  onItemSelect(_record: RecordModel, _isSilent: boolean): void {}

  onItemDeselect(_record: RecordModel, _isSilent: boolean): void {}

  private recordsOf(chosen: Chosen | readonly Chosen[]): RecordModel[] {
    const list = Array.isArray(chosen) ? (chosen as readonly Chosen[]) : [chosen as Chosen];
    const records = list.map((entry) => (typeof entry === "number" ? this.$selectionStore?.getAt(entry) : entry));
    return records.filter((record) => record !== null && record !== undefined);
  }

  // The store whose records are selected

  bindSelectionStore(store: Store | null): void {
    const old = this.$selectionStore;
    if (old === store) return;
    this.$selectionStore = store;
    for (const [event, handler] of Object.entries(storeEvents)) {
      old?.un(event, handler, this);
      store?.on(event, handler, this);
    }
    if (old) this.deselectAll(true);
  }

  onSelectionStoreBeforeRefresh(): void {}

  /** The same records may have come back as other objects. */
  onSelectionStoreRefresh(): void {
    for (const record of this.getSelection()) {
      const present = this.$selectionStore?.getById(record.getId());
      if (present === record) continue;
      if (!present) {
        if (!this.keepsAbsent) this.deselect(record);
      } else {
        this.$selected = this.$selected?.map((other) => (other === record ? present : other));
        if (this.lastSelected === record) this.lastSelected = present;
        if (this.lastFocused === record) this.lastFocused = present;
      }
    }
  }

  onSelectionStoreAdd(_store: Store, _records: readonly RecordModel[]): void {}

  onSelectionStoreRemove(_store: Store, records: readonly RecordModel[]): void {
    if (!this.keepsAbsent) this.deselect(records);
  }

  onSelectionStoreClear(): void {
    if (!this.keepsAbsent) this.deselectAll();
  }

  onSelectionStoreUpdate(_store: Store, _record: RecordModel): void {}
}
