import { run } from "../answer";
import { published } from "../classes/publish";
import { classNameOf } from "../classes/registry";
import { Evented } from "../events";
import type { HasManyAssociation } from "./association";
import { Associations } from "./associations";
import { type Converter, type Field, forgetSchema, schemaOf } from "./fields";
import { Operation, type OperationAction, type OperationConfig } from "./operation";
import { createProxy, type DataProxy } from "./proxy";
import type { Store } from "./store";
import { copyValues, type Values, valuesOf } from "./values";

export type ModelClass = typeof RecordModel;

/** Who wants to know when the values of a record change. */
export interface RecordOwner {
  onRecordChange(record: RecordModel, columns: readonly string[]): void;
}

// biome-ignore lint/suspicious/noExplicitAny: derived models answer with what suits them
type RecordCallback = (...results: any[]) => void;

/** How a caller wants its answer: each callback gets the record, if there is one, and the operation. */
export interface RecordAnswers extends OperationConfig {
  success?: RecordCallback | null;
  failure?: RecordCallback | null;
  callback?: RecordCallback | null;
  /** Runs when the request of a write has been sent, before its answer. */
  afterRequest?: RecordCallback | null;
  scope?: unknown;
}

/**
 * A record: values by column, and which of them changed since the last commit. A column is unset (undefined) or holds a
 * value, and the value may be null. Making and changing records is the innermost work of the client: keep it light.
 */
@published("Quovane.RecordModel", { ownStatics: { associations: () => Associations.create(), ownProxy: () => null } })
export class RecordModel extends Evented {
  /** The model's has-many associations, in order. */
  declare static associations: Associations;
  /** The proxy, or its type name, set on this very class. */
  declare static ownProxy: DataProxy | string | null;

  /** The values by column. To be read; `set` writes. */
  data: Values = valuesOf();
  /** The changed columns in order of their first change, each with its value at the last commit. */
  modified: Values = valuesOf();
  /** True until the record is committed the first time. */
  phantom = true;
  private owners: RecordOwner[] | null = null;
  private markedByHand: Set<string> | null = null;
  private editing: { depth: number; before: Values; columns: Set<string> } | null = null;
  private associationStores: Map<string, Store> | null = null;
  protected proxyObject: DataProxy | null = null;

  override construct(values: Readonly<Values>): void {
    const { fields, byName, idProperty } = schemaOf(this.self);
    for (const { name, convert, defaultValue } of fields) {
      const given = values[name] === undefined ? defaultValue : values[name];
      if (given !== undefined) this.data[name] = convert ? convert(given, this) : given;
    }
    for (const name in values) if (!byName.has(name)) this.data[name] = values[name];
    if (this.data[idProperty] === undefined || this.data[idProperty] === null) {
      const id = this.newId();
      if (id !== undefined) this.data[idProperty] = id;
    }
  }

  /** The identifier of a record that is given none. */
  protected newId(): unknown {
    return this.instanceId;
  }

  override get self(): ModelClass {
    return this.constructor as ModelClass;
  }

  get isModel(): true {
    return true;
  }

  get modelName(): string {
    return this.self.getName();
  }

  static getName(): string {
    return classNameOf(this);
  }

  static get modelName(): string {
    return this.getName();
  }

  static getFields(): readonly Field[] {
    return schemaOf(this).fields;
  }

  static getIdProperty(): string {
    return schemaOf(this).idProperty;
  }

  static getAssociations(): Associations {
    return this.associations;
  }

  /** The converter of a column that declares neither one nor a type. */
  static getConverter(_column: string): Converter | undefined {
    return undefined;
  }

  /** Binds the converters to the fields; to be called when they may have changed. */
  static initFields(): void {
    forgetSchema(this);
  }

  /** The declared fields; a model that declares none has none. */
  applyFields(fields: readonly (string | Field)[] | null | undefined): readonly (string | Field)[] {
    return fields ?? [];
  }

  getFields(): readonly Field[] {
    return schemaOf(this.self).fields;
  }

  getIdProperty(): string {
    return schemaOf(this.self).idProperty;
  }

  getId(): unknown {
    return this.data[this.getIdProperty()];
  }

  get(column: string): unknown {
    return this.data[column];
  }

  set(column: string, value: unknown): void {
    const field = schemaOf(this.self).byName.get(column);
    const kept = field?.convert ? field.convert(value, this) : value;
    const old = this.data[column];
    this.data[column] = kept;
    if (this.isEqual(old, kept)) return;
    if (field) this.track(column, old, kept);
    this.announce([column]);
  }

  /** Whether two values of a column are the same to the user. */
  isEqual(first: unknown, second: unknown): boolean {
    if (first === second) return true;
    if (isDate(first) && isDate(second)) return first.getTime() === second.getTime();
    return Number.isNaN(first) && Number.isNaN(second);
  }

  private track(column: string, old: unknown, value: unknown): void {
    if (!(column in this.modified)) {
      this.modified[column] = old;
      return;
    }
    // A column that counts as changed while it still has its committed value was marked by hand.
    if (this.isEqual(old, this.modified[column])) this.markModified(column);
    if (!this.markedByHand?.has(column) && this.isEqual(value, this.modified[column])) delete this.modified[column];
  }

  /** Makes a column count as changed whatever its value, until the next commit. */
  markModified(column: string): void {
    if (!(column in this.modified)) this.modified[column] = this.data[column];
    this.markedByHand ??= new Set();
    this.markedByHand.add(column);
  }

  isModified(column: string): boolean {
    return column in this.modified;
  }

  get dirty(): boolean {
    for (const _ in this.modified) return true;
    return false;
  }

  commit(): void {
    this.phantom = false;
    if (this.dirty) this.modified = valuesOf();
    this.markedByHand = null;
  }

  /** Puts the values of the last commit back. */
  reject(): void {
    const columns = Object.keys(this.modified);
    for (const column of columns) this.data[column] = this.modified[column];
    this.modified = valuesOf();
    this.markedByHand = null;
    if (columns.length > 0) this.announce(columns);
  }

  /** Begins a change of several values, of which the stores hear once, at its end. */
  beginEdit(): void {
    this.editing ??= { depth: 0, before: this.data, columns: new Set() };
    this.editing.depth++;
  }

  endEdit(): void {
    const edit = this.editing;
    if (!edit || --edit.depth > 0) return;
    this.editing = null;
    if (this.data !== edit.before) {
      for (const column of Object.keys({ ...edit.before, ...this.data })) {
        if (!this.isEqual(edit.before[column], this.data[column])) edit.columns.add(column);
      }
    }
    if (edit.columns.size > 0) this.announce([...edit.columns]);
  }

  /** Puts a whole set of values in place; which columns count as changed stays as it is. */
  replaceValues(values: Readonly<Values>): void {
    this.beginEdit();
    this.data = copyValues(values);
    this.endEdit();
  }

  private announce(columns: readonly string[]): void {
    if (this.editing) for (const column of columns) this.editing.columns.add(column);
    else if (this.owners) for (const owner of [...this.owners]) owner.onRecordChange(this, columns);
  }

  /** Tells an owner of every change from now on. */
  join(owner: RecordOwner): void {
    if (!this.owners) this.owners = [owner];
    else if (!this.owners.includes(owner)) this.owners.push(owner);
  }

  unjoin(owner: RecordOwner): void {
    this.owners = this.owners?.filter((other) => other !== owner) ?? null;
  }

  get associations(): Associations {
    return this.self.getAssociations();
  }

  /** The store of an association's detail records; scripts also reach it as `record[name]()`. */
  getAssociationStore(name: string): Store {
    this.associationStores ??= new Map();
    let store = this.associationStores.get(name);
    if (!store) {
      store = this.getAssociation(name).createStore(this);
      this.associationStores.set(name, store);
    }
    return store;
  }

  private getAssociation(name: string): HasManyAssociation {
    const association = this.associations.get(name);
    if (!association) throw new TypeError(`The model "${this.modelName}" has no association "${name}"`);
    return association;
  }

  /** The association stores that somebody has used so far; the others are empty. */
  protected usedAssociationStores(): Store[] {
    return [...(this.associationStores?.values() ?? [])];
  }

  /** The values of all detail records, by association. */
  getAssociatedData(): Record<string, Values[]> {
    const data: Record<string, Values[]> = {};
    for (const [name, store] of this.associationStores ?? [])
      data[name] = store.getRange().map((record) => record.data);
    return data;
  }

  /** A new record with the same values. */
  clone(): this {
    const copy = this.self.create({ [this.getIdProperty()]: this.getId() }) as this;
    copy.data = copyValues(this.data);
    return copy;
  }

  /** Sets the proxy, or the type name of one to be made. */
  setProxy(proxy: DataProxy | string | null): void {
    this.proxyObject = typeof proxy === "string" ? createProxy(proxy, this.self) : proxy;
  }

  getProxy(): DataProxy | null {
    return this.proxyObject ?? this.self.getProxy();
  }

  static setProxy(proxy: DataProxy | string | null): void {
    this.ownProxy = proxy;
  }

  static getProxy(): DataProxy | null {
    if (typeof this.ownProxy === "string") this.ownProxy = createProxy(this.ownProxy, this);
    return this.ownProxy;
  }

  protected static createOperation(config: OperationConfig): Operation {
    return Operation.create(config);
  }

  /** Reads one record through the class's proxy. */
  static load(id: unknown, config: RecordAnswers = {}, scope?: unknown): void {
    const given = id === null || id === undefined ? {} : { [this.getIdProperty()]: id };
    const params = { ...given, ...config.params };
    const operation = this.createOperation({ ...config, action: "read", model: this, params });
    this.getProxy()?.read(operation, () => {
      answerRecord(operation, operation.successful ? operation.records[0] : undefined, config, scope);
    });
  }

  save(config: RecordAnswers = {}, scope?: unknown): void {
    this.write(this.phantom ? "create" : "update", config, scope);
  }

  erase(config: RecordAnswers = {}, scope?: unknown): void {
    this.write("destroy", config, scope);
  }

  private write(action: Exclude<OperationAction, "read">, config: RecordAnswers, scope: unknown): void {
    const operation = this.self.createOperation({ ...config, action, model: this.self, records: [this] });
    const proxy = this.getProxy();
    if (proxy && config.afterRequest) {
      const listener = (sent: Operation) => {
        if (sent !== operation) return;
        proxy.un("afterrequest", listener);
        run(config.afterRequest, scope ?? config.scope, [operation]);
      };
      proxy.on("afterrequest", listener);
    }
    proxy?.[action](operation, () => answerRecord(operation, this, config, scope));
  }
}

function answerRecord(operation: Operation, record: RecordModel | undefined, config: RecordAnswers, scope: unknown) {
  const target = scope ?? config.scope;
  run(operation.successful ? config.success : config.failure, target, [record, operation]);
  run(config.callback, target, [record, operation]);
}

export function isDate(value: unknown): value is Date {
  return value instanceof Date || Object.prototype.toString.call(value) === "[object Date]";
}
