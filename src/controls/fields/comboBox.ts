import type { BaseStore } from "#data/stores/baseStore";
import { AllRecords } from "#data/stores/paging";
import { lookupGridPage } from "#sdk/gridPage";
import type { ConfigOf } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { SorterRecord } from "#toolkit/collections/keyedCollection";
import type { RecordModel } from "#toolkit/records/record";
import { SelectPicker } from "../sheets/selectPicker";
import { Select } from "./select";

/** A plain list to choose in. */
@published("Quovane.controls.ComboBoxPicker", { also: ["Quovane.ComboBoxPicker"], type: "qvcomboboxpicker" })
export class ComboBoxPicker extends options(SelectPicker, { deselectOnHide: false }) {
  override initialize(): void {
    super.initialize();
    this.addCls("x-combobox-picker");
  }
}

/** A record of a small model, all of whose records are in memory or come in one page. */
@published("Quovane.controls.ComboBox", { also: ["Quovane.ComboBox"], type: "qvcombobox" })
export class ComboBox extends options(Select, {
  /** Whether the store has been filled with the records in memory. */
  isStoreFilled: null as boolean | null,
}) {
  override initialize(): void {
    super.initialize();
    this.addCls("x-field-combobox");
  }

  protected override get storeDefaults(): ConfigOf<BaseStore> {
    return { pageSize: AllRecords };
  }

  override showPicker(): void {
    if (!this.isEditable()) return;
    if (this.isReadAnew()) this.loadStore();
    else if (!this.isStoreFilled) this.fillStoreFromModel();
    this.doShowPicker();
  }

  /** Of the records in memory nobody knows which ones a filter leaves. */
  private isReadAnew(): boolean {
    const hasFilters = this.storeFilters !== null && !this.storeFilters.isEmpty();
    const { useRecordDeactivationFilter } = this.store;
    return hasFilters || (Boolean(this.getModel()?.UseRecordDeactivation) && useRecordDeactivationFilter);
  }

  fillStoreFromModel(): void {
    const cached = this.getModel()?.Store;
    this.store.clearData();
    this.store.add(cached?.getRange() ?? []);
    if (!cached?.isSorted()) this.sortStore();
    if (this.getRecord()) this.setValue(this.record);
    this.updatePickerSelectedItem();
    this.isStoreFilled = true;
  }

  override onStoreLoaded(): void {
    this.sortStore();
  }

  /** By the order of the model's lookup list, or else by name. */
  sortStore(): void {
    const { orderByColumns } = lookupGridPage.getQueryConfig(this.modelName ?? "");
    const sorters = orderByColumns.map(
      ({ column, orderType }): SorterRecord<RecordModel> => ({
        property: column,
        direction: orderType === "desc" ? "DESC" : "ASC",
      }),
    );
    this.store.sort(sorters.length > 0 ? sorters : byName(this.displayField ?? ""));
  }
}
ComboBox.prototype.pickerClass = "Quovane.ComboBoxPicker";

function byName(column: string): SorterRecord<RecordModel> {
  const nameOf = (record: RecordModel) => String(record.get(column) ?? "").toLowerCase();
  return { sorterFn: (a, b) => nameOf(a).localeCompare(nameOf(b)) };
}
