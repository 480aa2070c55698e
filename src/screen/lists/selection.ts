import { ListSelectMode } from "#core/vocabulary/enums";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Evented } from "#toolkit/events";

/** What a selection needs of a record and of the store whose records are selected. */
export interface SelectableRecord {
  getId(): unknown;
}

export interface SelectionStore extends Evented {
  getAt(index: number): SelectableRecord | null | undefined;
  getById(id: unknown): SelectableRecord | null | undefined;
}

type Chosen = SelectableRecord | number | null | undefined;

const storeEvents = {
  beforerefresh: "onSelectionStoreBeforeRefresh",
  refresh: "onSelectionStoreRefresh",
  addrecords: "onSelectionStoreAdd",
  removerecords: "onSelectionStoreRemove",
  clear: "onSelectionStoreClear",
  updaterecord: "onSelectionStoreUpdate",
} as const;

/** The records that a user has chosen from a store; mixed into lists and into whatever else shows records. */
@published("Quovane.mixins.Selectable")
export class Selectable extends options(Evented, {
  mode: ListSelectMode.Single as ListSelectMode,
  /** Whether a tap on a selected record takes it out of the selection. */
  allowDeselect: false,
  disableSelection: false,
}) {
  declare $selected: SelectableRecord[] | undefined;
  declare $selectionStore: SelectionStore | null | undefined;
  declare lastSelected: SelectableRecord | null | undefined;
  declare lastFocused: SelectableRecord | null | undefined;

  getSelection(): SelectableRecord[] {
    return [...(this.$selected ?? [])];
  }

  isSelected(record: SelectableRecord): boolean {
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
  selectByTap(record: SelectableRecord): void {
    if (this.disableSelection) return;
    if (!this.isSelected(record)) this.select(record, this.mode !== ListSelectMode.Single);
    else if (this.allowDeselect) this.deselect(record);
  }

  raiseSelection(name: "select" | "deselect", record: SelectableRecord): void {
    this.fire(name, record);
  }

  /** Marks a record as selected where it is shown. */
  onItemSelect(_record: SelectableRecord, _isSilent: boolean): void {}

  onItemDeselect(_record: SelectableRecord, _isSilent: boolean): void {}

  private recordsOf(chosen: Chosen | readonly Chosen[]): SelectableRecord[] {
    const list = Array.isArray(chosen) ? (chosen as readonly Chosen[]) : [chosen as Chosen];
    const records = list.map((entry) => (typeof entry === "number" ? this.$selectionStore?.getAt(entry) : entry));
    return records.filter((record) => record !== null && record !== undefined);
  }

  // The store whose records are selected

  bindSelectionStore(store: SelectionStore | null): void {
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
      if (!present) this.deselect(record);
      else {
        this.$selected = this.$selected?.map((other) => (other === record ? present : other));
        if (this.lastSelected === record) this.lastSelected = present;
        if (this.lastFocused === record) this.lastFocused = present;
      }
    }
  }

  onSelectionStoreAdd(_store: SelectionStore, _records: readonly SelectableRecord[]): void {}

  onSelectionStoreRemove(_store: SelectionStore, records: readonly SelectableRecord[]): void {
    this.deselect(records);
  }

  onSelectionStoreClear(): void {
    this.deselectAll();
  }

  onSelectionStoreUpdate(_store: SelectionStore, _record: SelectableRecord): void {}
}
