import { text } from "#core/texts/texts";
import { GUID_EMPTY, isEmptyGuid } from "#core/values/guid";
import { ListSelectMode } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import type { DataOperation } from "#data/proxies/dataOperation";
import { leaveOutGone } from "#data/queries/goneColumns";
import { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore, type DataLoadConfig } from "#data/stores/baseStore";
import type { Button } from "#screen/button";
import type { Component } from "#screen/component";
import { Label } from "#screen/label";
import type { ListRow } from "#screen/lists/listRow";
import type { Made, Setting } from "#screen/make";
import type { ConfigOf } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { createByName, find } from "#toolkit/classes/registry";
import type { Listeners } from "#toolkit/events";
import { deepMerge, isEmpty, isPlainObject } from "#toolkit/objects";
import { Turns } from "#toolkit/turns";
import type { List } from "../list/list";
import { letPress } from "../record/pressing";
import type { SelectPicker } from "../sheets/selectPicker";
import { PickedField } from "./pickedField";

/** What a select field holds: a record, or several of them. */
export type Chosen = BaseModel | BaseModel[] | null;

/** Options of a picker and of its list. */
export type PickerConfig = Omit<Made<SelectPicker>, "component" | "listeners"> & {
  component?: Made<List>;
  listeners?: Listeners;
  /** Lookup pickers have one that adds a record. */
  addButton?: Setting<Button>;
};

/**
 * A field whose value is a record of a model, or a set of them. It shows their names; `getValue` answers identifiers. Raises
 * "change" with itself, the record and what was there before, and "storebeforeload" (field, store, operation) before each read
 * of the records to choose from. Subclasses name the picker and open it.
 */
@published("Quovane.controls.Select", { also: ["Quovane.Select"], type: "qvselect" })
export class Select extends options(PickedField, {
  modelName: null as string | null,
  /** The columns that name and identify a record; else the model's own. */
  displayField: null as string | null,
  valueField: null as string | null,
  store: option<BaseStore, BaseStore | ConfigOf<BaseStore> | boolean | null>(true),
  /** A group of conditions for the records to choose from. */
  storeFilters: null as Filter | null,
  /** Further columns to read. */
  columnsConfig: null as readonly string[] | null,
  pickerTitle: null as string | null,
  defaultPickerConfig: null as PickerConfig | null,
  multiSelect: false,
  multiSelectDisplaySeparator: "; ",
  /** Shows the value as a text to tap in place of the input. */
  useAsLabel: false,
  autoSelect: false,
}) {
  declare pickerClass: string | null;
  declare emptyCls: string;
  declare isSelect: true;
  record: Chosen = null;
  picker: SelectPicker | null = null;
  queryConfig: QueryConfig | null = null;
  componentLabel: Label | null = null;
  private isValueMissing = true;
  private isPuttingInStore = false;
  private readonly reads = new Turns(this);

  getModel(): BaseModelClass | null {
    return (this.modelName && find<BaseModelClass>(this.modelName)) || null;
  }

  getDisplayField(): string | null {
    return (this.readOption("displayField") as string | null) ?? this.getModel()?.PrimaryDisplayColumnName ?? null;
  }

  getValueField(): string | null {
    return (this.readOption("valueField") as string | null) ?? this.getModel()?.PrimaryColumnName ?? null;
  }

  // Value

  /** Takes a record, its identifier or its name; in a field for several also a list of these. */
  override setValue(value: unknown): this {
    const { record } = this;
    const [ids, shown] = [this.getIdentity(), this.getDisplayValue()];
    this.keepOption("value", value);
    this.showValue();
    if (this.isConfiguring) return this;
    if (this.getDisplayValue() !== shown) this.onChange(this.getRecord(), shown);
    else if (this.getIdentity() !== ids) this.onChange(this.getRecord(), record);
    return this;
  }

  applyValue(value: unknown): Chosen {
    if (this.multiSelect) {
      const records = (isEmpty(value) ? [] : [value].flat()).map((entry) => this.prepareRecord(entry)).filter(isRecord);
      const chosen = records.filter((record) => !this.isEmptyRecord(record as BaseModel)) as BaseModel[];
      this.isValueMissing = chosen.length === 0;
      return chosen.length > 0 ? chosen : null;
    }
    this.isValueMissing =
      isEmpty(value) || isEmptyGuid(value) || (isRecord(value) && this.isEmptyRecord(value as BaseModel));
    return (this.prepareRecord(value) as BaseModel | null) || this.createRecord();
  }

  override updateValue(value: unknown): void {
    this.record = value as Chosen;
  }

  override getValue(): unknown {
    return this.getValueByRecord(this.record);
  }

  /** The record chosen, or the list of them. */
  getRecord(): Chosen {
    const { record } = this;
    if (this.multiSelect) return Array.isArray(record) && record.length > 0 ? record : null;
    return Array.isArray(record) || this.isEmptyRecord(record) ? null : record;
  }

  private getIdentity(): string {
    return String(this.getValue() ?? GUID_EMPTY);
  }

  getValueByRecord(record: Chosen): unknown {
    if (!Array.isArray(record)) return record ? this.getRecordValue(record) : null;
    const ids = record.map((one) => this.getRecordValue(one)).filter((id) => !isEmpty(id));
    return ids.length > 0 ? ids.sort() : null;
  }

  getRecordValue(record: BaseModel): unknown {
    return record.get(this.valueField);
  }

  isEmptyRecord(record: BaseModel | null | undefined): boolean {
    const id = record && this.getRecordValue(record);
    return isEmpty(id) || isEmptyGuid(id);
  }

  /** A record that stands for none, unless values are given. */
  createRecord(value: unknown = GUID_EMPTY, displayValue: unknown = this.getEmptyText()): BaseModel | null {
    const values = { [this.valueField ?? ""]: value, [this.displayField ?? ""]: displayValue };
    return (this.getModel()?.create(values) as BaseModel | undefined) ?? null;
  }

  private getEmptyText(): string {
    return (this.useAsLabel && this.placeHolder) || "";
  }

  /** Finds the record for what was given. The store then holds the very record that the field shows. */
  prepareRecord(value: unknown): unknown {
    if (isEmpty(value)) return value;
    if (!isRecord(value)) return this.findRecordByValue(value);
    const record = value as BaseModel;
    if (this.isEmptyRecord(record)) return record;
    if (record.isNotSync) this.nameUnknown(record);
    this.putInStore(record);
    return record;
  }

  /** A record that isn't on the device has no name here: the picker, too, shows it as what it is. */
  private nameUnknown(record: BaseModel): void {
    const name = text("Sys.Synchronization.NotSync.Label");
    record.replaceValues({ ...record.data, [this.displayField ?? ""]: name });
  }

  private putInStore(record: BaseModel): void {
    const { store } = this;
    const found = this.getRecordByPrimaryValue(this.getRecordValue(record));
    if (found === record) return;
    this.isPuttingInStore = true;
    // One with the same identifier gives its place to the record.
    if (found && found.getId() !== record.getId()) store.remove(found);
    store.add(record);
    this.isPuttingInStore = false;
  }

  findRecordByValue(value: unknown): BaseModel | null {
    return this.getRecordByPrimaryValue(value) ?? this.getRecordByColumnValue(this.displayField, value);
  }

  getRecordByPrimaryValue(value: unknown): BaseModel | null {
    return this.getRecordByColumnValue(this.valueField, value);
  }

  getRecordByColumnValue(column: string | null, value: unknown): BaseModel | null {
    return column ? (this.store.findRecord(column, value, 0, false, true, true) as BaseModel | null) : null;
  }

  // What is shown

  /** The text for a record or a list of them, or else for the field's own. */
  getDisplayValue(record: Chosen = this.record): string {
    return Array.isArray(record) ? this.getMultiDisplayValue(record) : this.getRecordDisplayValue(record);
  }

  getRecordDisplayValue(record: BaseModel | null): string {
    return isRecord(record) ? String(record.get(this.displayField ?? "") ?? "") : "";
  }

  getMultiDisplayValue(records: readonly BaseModel[]): string {
    const names = records.map((record) => this.getRecordDisplayValue(record));
    return names.sort((a, b) => a.localeCompare(b)).join(this.multiSelectDisplaySeparator);
  }

  protected override showValue(): void {
    const shown = this.getDisplayValue();
    this.showText(shown);
    this.componentLabel?.setConfig({ text: shown || this.getEmptyText() });
  }

  protected override isEmpty(): boolean {
    return this.isValueMissing;
  }

  updateUseAsLabel(useAsLabel: boolean, old?: boolean): void {
    if (!useAsLabel && !old) return;
    this.element.toggleCls("x-related", useAsLabel);
    this.component?.setConfig({ hidden: useAsLabel });
    this.componentLabel?.destroy();
    const label = useAsLabel ? Label.create({ cls: "x-select-label" }).renderTo(this.outerElement) : null;
    this.componentLabel = label;
    this.own(() => label?.destroy());
    this.showValue();
    this.inputChanged();
  }

  protected override describeInput(): void {
    super.describeInput();
    if (this.componentLabel) letPress(this.componentLabel.element, this.isEditable());
  }

  override getComponentToInvalidMessage(): HTMLElement {
    return this.useAsLabel ? this.element.dom : super.getComponentToInvalidMessage();
  }

  // Records to choose from

  protected get storeDefaults(): ConfigOf<BaseStore> {
    return {};
  }

  applyStore(given: BaseStore | ConfigOf<BaseStore> | boolean | null): BaseStore {
    if (given instanceof BaseStore) return given;
    const store = BaseStore.create({
      model: this.modelName,
      purpose: "offer",
      ...this.storeDefaults,
      ...(isPlainObject(given) ? given : {}),
      autoLoad: false,
    });
    this.own(() => store.destroy());
    return store;
  }

  updateStore(store: BaseStore, old?: BaseStore): void {
    old?.un("beforeload", "onStoreBeforeLoad", this);
    old?.un("refresh", "onStoreDataChange", this);
    store.on("beforeload", "onStoreBeforeLoad", this);
    store.on("refresh", "onStoreDataChange", this);
    (this.picker?.component as List | null | undefined)?.setConfig({ store });
  }

  onStoreBeforeLoad(store: BaseStore, operation: DataOperation): void {
    operation.filters = this.storeFilters;
    operation.config.queryConfig = leaveOutGone(this.getQueryConfig());
    this.fire("storebeforeload", this, store, operation);
  }

  /** The records shown may have been read anew: that is no change of the user's. One that wasn't is kept. */
  onStoreDataChange(): void {
    const { record } = this;
    if (this.isPuttingInStore || !this.getRecord()) return;
    const present = [record].flat().map((one) => one && this.getRecordByPrimaryValue(this.getRecordValue(one)));
    if (present.includes(null)) return;
    this.record = Array.isArray(record) ? (present as BaseModel[]) : (present[0] as BaseModel);
    this.showValue();
  }

  /** Adds a condition in the place of the one of its name. */
  addFilter(filter: Filter): void {
    this.storeFilters ??= Filter.group([]);
    this.storeFilters.addFilter(filter);
  }

  removeFilter(name: string): boolean {
    return this.storeFilters?.deleteFilter(name) ?? false;
  }

  getQueryConfig(): QueryConfig {
    this.queryConfig ??= this.createQueryConfig();
    return this.queryConfig;
  }

  protected createQueryConfig(): QueryConfig {
    const { displayField, valueField } = this;
    const columns = [displayField, valueField, ...(this.columnsConfig ?? [])].filter((column) => column !== null);
    return QueryConfig.create({
      modelName: this.modelName,
      columns: [...new Set(columns)],
      orderByColumns: displayField ? [displayField] : [],
    });
  }

  /** Empties the list; what is still on its way doesn't count. */
  protected clearStore(): void {
    this.reads.cancel();
    this.store.clearData();
  }

  /** Reads the first page into the picker's list. */
  loadStore(): void {
    const turn = this.reads.begin(this.getPickerList());
    this.store.clearData();
    this.store.loadPage(1, {
      isCancelable: true,
      filters: this.storeFilters,
      queryConfig: this.getQueryConfig(),
      callback: turn.only((records, operation, successful) => {
        if (successful) this.onStoreLoaded(records as BaseModel[]);
        else if (this.store.hasStandIn()) this.loadStore();
        else this.showLoadFailure(operation as DataOperation);
        turn.end();
      }),
      cancelled: turn.only((toldFailure, operation) => {
        if (toldFailure !== undefined) this.showLoadFailure(operation as DataOperation);
        turn.end();
      }),
    } satisfies DataLoadConfig as object);
  }

  /** The first page has come. */
  onStoreLoaded(_records?: readonly BaseModel[]): void {}

  protected showLoadFailure(operation: DataOperation): void {
    this.getPickerList()?.explainAbsence(operation.getError() as Error | undefined, () => this.loadStore());
  }

  // Picker

  /** Shows the picker, once its records are on their way. */
  doShowPicker(): void {
    this.getPicker()?.show();
  }

  getPicker(): SelectPicker | null {
    if (!this.picker && this.pickerClass) this.picker = this.createPicker(this.pickerClass);
    return this.picker;
  }

  protected getPickerList(): List | null {
    return (this.getPicker()?.component as List | null | undefined) ?? null;
  }

  protected createPicker(pickerClass: string): SelectPicker {
    const list = { store: this.store, primaryColumn: this.displayField, keepsAbsent: true };
    const config = deepMerge(
      {
        markerValue: this.markerValue && `${this.markerValue}_selectPicker`,
        title: this.pickerTitle ?? this.label ?? this.accessibleName,
        component: { ...list, queryConfig: this.getQueryConfig() },
      },
      this.multiSelect ? this.getMultiSelectPickerConfig() : null,
      this.getDefaultPickerConfig(),
    );
    const { listeners, ...given } = config as PickerConfig;
    const picker = createByName<SelectPicker>(pickerClass, given);
    picker.on("clear", "onPickerClear", this);
    picker.on("choose", "onPickerChoose", this);
    picker.on("itemtap", "onPickerItemTap", this);
    picker.on("hiddenchange", "onPickerHiddenChange", this);
    if (listeners) picker.addListeners(listeners);
    this.own(() => picker.destroy());
    return picker;
  }

  /** What whoever made the field wants of its picker. */
  getDefaultPickerConfig(): PickerConfig | null {
    return this.readOption("defaultPickerConfig") as PickerConfig | null;
  }

  getMultiSelectPickerConfig(): PickerConfig {
    return {
      chooseButton: true,
      hideOnItemTap: false,
      component: { mode: ListSelectMode.Multi, allowDeselect: true },
    };
  }

  onPickerHiddenChange(_picker: Component, hidden: boolean): void {
    this.showExpanded(!hidden);
    if (!hidden) this.updatePickerSelectedItem();
  }

  /** The list shows what the field holds. */
  updatePickerSelectedItem(): void {
    const list = this.getPickerList();
    list?.deselectAll(true);
    list?.select(this.getRecord(), false, true);
  }

  onPickerClear(): void {
    this.setValue(null);
  }

  onPickerChoose(): void {
    const selection = this.getPicker()?.getSelection() ?? [];
    this.setValue(this.multiSelect ? selection : selection[0]);
  }

  onPickerItemTap(_list: List, _index: number, _row: ListRow, record: BaseModel): void {
    if (!this.multiSelect) this.setValue(record);
  }
}
Object.assign(Select.prototype, { pickerClass: null, emptyCls: "x-empty", isSelect: true });
