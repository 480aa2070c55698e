import { genGuid } from "#core/values/guid";
import { ColumnTypes, ProxyType, SystemColumnName } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { DataOperation, type DataOperationConfig } from "#data/proxies/dataOperation";
import { askDevice, type DeviceRead, type Purpose } from "#data/proxies/deviceOrServer";
import { readFrom } from "#data/proxies/firstLook";
import { proxyChoice } from "#data/proxies/proxyChoice";
import type { QueryConfig } from "#data/queries/queryConfig";
import { find, root } from "#toolkit/classes/registry";
import { isEmpty } from "#toolkit/objects";
import type { Converter, Field } from "#toolkit/records/fields";
import { modelOption } from "#toolkit/records/fields";
import type { DataProxy } from "#toolkit/records/proxy";
import { type RecordAnswers, RecordModel } from "#toolkit/records/record";
import type { Store } from "#toolkit/records/store";
import type { BaseModelClass } from "./baseModel";
import type { ColumnConfigs } from "./columns";
import { converterNames, converters, isRecord } from "./converters";
import { modelSettings } from "./modelSettings";

export type LoadOneConfig = RecordAnswers &
  DataOperationConfig & { proxyType?: ProxyType | null; proxy?: string | null; purpose?: Purpose };

/** A record with typed columns, lookups among them, and what its model class knows about them. */
export class ModelRecord extends RecordModel {
  declare static ColumnConfigs: ColumnConfigs;
  declare static PrimaryColumnName: string | null;
  /** The column that names a record. */
  declare static PrimaryDisplayColumnName: string | null;
  declare static PrimaryImageColumnName: string | null;
  /** The model has no local table. */
  declare static IsVirtual: boolean;
  declare static Caption: string | null | undefined;
  /** Records kept in memory: of a simple lookup all of them. */
  declare static Store: Store | null;
  /** A local system table. */
  static IsSystem = false;
  /** Whether records are marked as inactive rather than erased. */
  static UseRecordDeactivation = false;

  declare proxyType: ProxyType | null;
  /** Stands for a row that wasn't loaded. */
  declare isVirtual: boolean;
  /** A lookup value whose row isn't in the local database. */
  declare isNotSync: boolean;

  override get self(): typeof ModelRecord {
    return this.constructor as typeof ModelRecord;
  }

  /** A random GUID, unless identifiers are numbers. */
  protected override newId(): string | undefined {
    const { ColumnConfigs } = this.self;
    return ColumnConfigs?.get(this.getIdProperty())?.columnType === ColumnTypes.number ? undefined : genGuid();
  }

  static hasColumn(name: string): boolean {
    return this.ColumnConfigs.containsKey(name);
  }

  static getColumnNames(): string[] {
    return this.getFields().map((field: Field) => field.name);
  }

  static createVirtual(): ModelRecord {
    const record = this.create() as ModelRecord;
    record.isVirtual = true;
    return record;
  }

  static isSimpleLookup(modelName: string): boolean {
    return Array.isArray(root.SysLookup) && root.SysLookup.includes(modelName);
  }

  static isSimple(): boolean {
    return this.isSimpleLookup(this.getName());
  }

  static getSimpleLookupRecord(id: unknown, model: typeof ModelRecord | string): RecordModel | undefined {
    return (typeof model === "string" ? find<typeof ModelRecord>(model) : model)?.Store?.getById(id);
  }

  static createPrimaryColumnFilter(id: unknown): Filter {
    return Filter.create({ property: this.PrimaryColumnName, value: id });
  }

  static addSystemColumns(): void {
    const { CreatedBy, CreatedOn, ModifiedBy, ModifiedOn } = SystemColumnName;
    this.ColumnConfigs.add("Id", { columnType: ColumnTypes.guid });
    for (const [by, on] of [
      [CreatedBy, CreatedOn],
      [ModifiedBy, ModifiedOn],
    ]) {
      this.ColumnConfigs.add(by as string, { columnType: ColumnTypes.lookup, modelName: "Contact" });
      this.ColumnConfigs.add(on as string, { columnType: ColumnTypes.datetime });
    }
  }

  static override getConverter(column: string): Converter | undefined {
    const name = converterNames.get(this.ColumnConfigs?.get(column)?.columnType);
    return name && ((value) => this[name](value));
  }

  static convertGuid = converters.convertGuid;
  static convertLookup = converters.convertLookup;
  static convertNumber = converters.convertNumber;
  static convertDecimal = converters.convertDecimal;
  static convertBool = converters.convertBool;
  static convertDate = converters.convertDate;
  static convertDateTime = converters.convertDateTime;
  static convertTime = converters.convertTime;

  /** The value of a column, or what a path such as "Account.Owner.Name" reaches through the lookup records. */
  override get(column: string | null | undefined): unknown {
    if (!column) return undefined;
    if (!column.includes(".") || column in this.data) return this.data[column];
    const names = column.split(".");
    const last = names.pop() as string;
    let record: unknown = this;
    for (const name of names) {
      record = (record as RecordModel).get(name);
      if (!isRecord(record)) return undefined;
    }
    return (record as RecordModel).get(last);
  }

  /** With event options a real change raises "columnchanged" (record, column, old, new, options). */
  override set(column: string, value: unknown, fireEventConfig?: unknown): void {
    if (!fireEventConfig) {
      super.set(column, value);
      return;
    }
    const old = this.get(column);
    super.set(column, value);
    const kept = this.get(column);
    if ((isEmpty(old) && isEmpty(kept)) || this.isEqual(old, kept)) return;
    this.fire("columnchanged", this, column, old, kept, fireEventConfig);
  }

  /** Lookup records are the same when their identifiers and display values are. */
  override isEqual(first: unknown, second: unknown): boolean {
    if (first === second || !isRecord(first) || !isRecord(second)) return super.isEqual(first, second);
    return (
      first.getPrimaryColumnValue() === second.getPrimaryColumnValue() &&
      first.getPrimaryDisplayColumnValue() === second.getPrimaryDisplayColumnValue()
    );
  }

  getPrimaryColumnValue(): unknown {
    return this.get(this.self.PrimaryColumnName);
  }

  getPrimaryDisplayColumnValue(): unknown {
    return this.get(this.self.PrimaryDisplayColumnName);
  }

  /** The text that names the record: the model's configuration may write it in its own way. */
  getAlternativePrimaryDisplayColumnValue(): unknown {
    const write = modelSettings(this.self).getAlternativePrimaryDisplayColumnValueFunc;
    return write ? write.call(this, this) : this.getPrimaryDisplayColumnValue();
  }

  getLookupPrimaryColumnValue(column: string): unknown {
    return this.self.convertGuid(this.get(column));
  }

  /** Tells whoever shows the record that a column has other properties, such as being required. */
  changeProperty(column: string, propertyConfig: unknown): void {
    this.fire("columnpropertychanged", this, column, propertyConfig);
  }

  isColumnValueLoaded(column: string): boolean {
    return this.get(column) !== undefined;
  }

  getProxyType(): ProxyType | null {
    return this.proxyType;
  }

  setProxyType(type: ProxyType | null): void {
    this.proxyType = type;
  }

  getIsVirtual(): boolean {
    return this.isVirtual;
  }

  setIsVirtual(isVirtual: boolean): void {
    this.isVirtual = isVirtual;
  }

  getIsNotSync(): boolean {
    return this.isNotSync;
  }

  setIsNotSync(isNotSync: boolean): void {
    this.isNotSync = isNotSync;
  }

  setProxyByType(type: ProxyType | null): void {
    this.setProxy(proxyChoice().getProxyByType(type));
  }

  /** The proxy of a record that nobody has given one. */
  setDefaultProxy(): void {
    this.setProxy(defaultProxyName(this.self));
  }

  override getProxy(): DataProxy {
    if (!this.proxyObject) this.setDefaultProxy();
    return this.proxyObject as DataProxy;
  }

  static override getProxy(): DataProxy {
    this.ownProxy ??= defaultProxyName(this);
    return super.getProxy() as DataProxy;
  }

  protected static override createOperation(config: DataOperationConfig): DataOperation {
    return DataOperation.create(config);
  }

  static getProxyByOnlineMode(queryConfig?: QueryConfig | null): string | null {
    return proxyChoice().getProxyName(queryConfig, this);
  }

  /** Where records are read. */
  static getReadProxy(queryConfig?: QueryConfig | null): string | null {
    return this.getProxyByOnlineMode(queryConfig);
  }

  /** Reads the record with the identifier; without one, the first that the filters select. */
  static override load(id: unknown, config?: LoadOneConfig | null, scope?: unknown): void {
    const { proxyType, proxy, purpose = "read", queryConfig, params } = config ?? {};
    const byId = id ? { filters: this.createPrimaryColumnFilter(id) } : {};
    const given = id ? { [this.PrimaryColumnName ?? "Id"]: id } : {};
    const request = { ...config, limit: 1, ...byId, params: { ...params, ...given } };
    const named = proxyType ? proxyChoice().getProxyByType(proxyType) : proxy;
    const byMode = named || this.getReadProxy(queryConfig);
    const read = (device: DeviceRead | null) => {
      const name = device?.proxy ?? byMode;
      if (name) this.setProxy(name);
      super.load(id || null, device ? { ...request, hasGaps: device.hasGaps } : request, scope);
    };
    const wanted = { model: this as unknown as BaseModelClass, queryConfig, filters: request.filters as Filter | null };
    readFrom(named ? null : askDevice(purpose, byMode, [wanted]), { ...request, scope: scope ?? request.scope }, read);
  }

  /** A new record with the same values and details, without changes. */
  override clone(): this {
    const copy = super.clone();
    if (this.proxyType) copy.setProxyType(this.proxyType);
    for (const [name, rows] of Object.entries(this.getAssociatedData())) {
      copy.getAssociationStore(name).setData(rows);
    }
    copy.commitWithAssociations();
    return copy;
  }

  /** The same of what is saved: without changes, and with the details that were there before them. */
  cloneSaved(): this {
    const copy = this.clone();
    for (const [column, value] of Object.entries(this.modified)) copy.set(column, value);
    copy.commit();
    for (const name of Object.keys(this.getAssociatedData())) {
      const store = this.getAssociationStore(name);
      const saved = [...store.getRange(), ...store.getRemovedRecords()].filter((row) => !row.phantom);
      const details = copy.getAssociationStore(name);
      details.setData(saved.map((row) => ({ ...row.data, ...row.modified })));
      for (const row of details.getRange()) row.commit();
    }
    return copy;
  }

  isDirtyWithAssociations(): boolean {
    const isChanged = (store: Store) =>
      store.hasRemovedRecords() || store.getNewRecords().length > 0 || store.getUpdatedRecords().length > 0;
    return this.dirty || this.phantom || this.usedAssociationStores().some(isChanged);
  }

  /** After a write, only the details that it contained are committed. */
  commitWithAssociations(): void {
    const isWritten = this.isWritten();
    this.commit();
    for (const store of this.usedAssociationStores()) {
      for (const record of store.getRange()) if (!isWritten || record.isWritten()) record.commit();
    }
  }

  rejectWithAssociations(): void {
    this.reject();
    for (const store of this.usedAssociationStores()) store.rejectChanges();
  }
}

Object.assign(ModelRecord.prototype, { proxyType: null, isVirtual: false, isNotSync: false });

/** What the model declares as its proxy or, by type, as its records' default; else the local database. */
function defaultProxyName(model: typeof ModelRecord): string {
  const declared = modelOption(model, "proxy");
  if (typeof declared === "string") return declared;
  return proxyChoice().getProxyByType((modelOption(model, "defaultProxyType") as ProxyType) ?? ProxyType.Offline);
}
