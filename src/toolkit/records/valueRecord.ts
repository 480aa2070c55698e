import type { Base, ClassOf } from "../classes/base";
import { classNameOf } from "../classes/registry";
import { Evented } from "../events";
import { isDate } from "../objects";
import { Changes, type RecordsWrite } from "./changes";
import { type Converter, type Field, forgetSchema, schemaOf } from "./fields";
import { copyValues, type Values, valuesOf } from "./values";

/** Who wants to know when the values of a record change. */
export interface RecordOwner {
  onRecordChange(record: ValueRecord, columns: readonly string[]): void;
}

/**
 * A record: values by column, and which of them changed since the last commit. A column is unset (undefined) or holds a
 * value, and the value may be null. Making and changing records is the innermost work of the client: keep it light.
 */
export class ValueRecord extends Evented {
  /** The values by column. To be read; `set` writes. */
  declare data: Values;
  /** True until the record is committed the first time. */
  declare phantom: boolean;
  declare private changes: Changes | null;
  declare private owners: RecordOwner[] | null;
  /** Writes that no commit followed yet, in the order of their sending. */
  declare private writes: readonly RecordsWrite[] | null;
  declare private editing: { depth: number; before: Values; columns: Set<string> } | null;
  /** A record is made of the values of its columns, whatever they are called. */
  declare static create: <T extends Base>(this: ClassOf<T>, values?: Readonly<Record<string, unknown>>) => T;

  override construct(values: Readonly<Values>): void {
    const { defaults, byName, idProperty } = schemaOf(this.self);
    const data = valuesOf();
    this.data = data;
    for (const { name, convert, defaultValue } of defaults) {
      if (values[name] === undefined) data[name] = convert ? convert(defaultValue, this) : defaultValue;
    }
    for (const name in values) {
      const field = byName.get(name);
      const given = values[name];
      if (given !== undefined || !field) data[name] = field?.convert ? field.convert(given, this) : given;
    }
    if (data[idProperty] === undefined || data[idProperty] === null) {
      const id = this.newId();
      if (id !== undefined) data[idProperty] = id;
    }
  }

  /** The identifier of a record that is given none. */
  protected newId(): unknown {
    return this.instanceId;
  }

  override get self(): typeof ValueRecord {
    return this.constructor as typeof ValueRecord;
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
    if (this.owners || this.editing) this.announce([column]);
  }

  /** Whether two values of a column are the same to the user. */
  isEqual(first: unknown, second: unknown): boolean {
    if (first === second) return true;
    if (isDate(first) && isDate(second)) return first.getTime() === second.getTime();
    return Number.isNaN(first) && Number.isNaN(second);
  }

  /** The changed columns in order of their first change, each with its value at the last commit. */
  get modified(): Values {
    this.changes ??= new Changes(this);
    return this.changes.values;
  }

  private track(column: string, old: unknown, value: unknown): void {
    this.changes ??= new Changes(this);
    this.changes.track(column, old, value);
    if (!this.writes) return;
    for (const write of this.writes) write.track(this, column, old, value);
    // A value taken back isn't what will be saved once a write has arrived of which nobody has heard yet.
    const last = this.writes.findLast(({ state }) => state !== "failed");
    if (!this.isModified(column) && hasChangedSince(last, this, column)) this.markModified(column);
  }

  /** Makes a column count as changed whatever its value, until the next commit. */
  markModified(column: string): void {
    this.changes ??= new Changes(this);
    this.changes.mark(column);
    if (this.writes) for (const write of this.writes) write.mark(this, column);
  }

  isModified(column: string): boolean {
    return this.changes !== null && column in this.changes.values;
  }

  /** Whether a column has changed and no write on its way holds what it has now. */
  isUnsent(column: string): boolean {
    const write = this.getAwaited();
    return this.isModified(column) && (!write || hasChangedSince(write, this, column));
  }

  /** The last write that is on its way, or has arrived without a commit. */
  private getAwaited(): RecordsWrite | undefined {
    return this.writes?.findLast(({ state }) => state === "sent" || state === "arrived");
  }

  /** Whether what the record holds is on its way to be saved. */
  isAwaited(): boolean {
    return this.getAwaited() !== undefined;
  }

  get dirty(): boolean {
    for (const _ in this.changes?.values) return true;
    return false;
  }

  /** All that the record holds counts as saved; after a write, what it held when that was sent. */
  commit(): void {
    this.phantom = false;
    if (this.changes) this.changes = null;
    if (!this.writes) return;
    const written = this.getWritten();
    if (!written) return;
    this.changes = written.changesOf(this);
    const place = this.writes.indexOf(written);
    this.writes = place + 1 < this.writes.length ? this.writes.slice(place + 1) : null;
  }

  /** Says that the record is written as it is now. What changes from here on isn't saved with it. */
  beginWrite(write: RecordsWrite): void {
    const written = this.getWritten();
    const open =
      this.writes?.filter((other) => other === written || ["sent", "unanswered"].includes(other.state)) ?? [];
    this.writes = open.length > 0 ? [...open, write] : write.alone;
  }

  /** The last write that arrived, if no commit followed it. */
  private getWritten(): RecordsWrite | undefined {
    let written: RecordsWrite | undefined;
    for (const write of this.writes ?? []) if (write.state === "arrived") written = write;
    return written;
  }

  /** Whether a write of the record has arrived that no commit followed. */
  isWritten(): boolean {
    return this.getWritten() !== undefined;
  }

  /** The same, or whether one is on its way or was never answered. */
  isBeingWritten(): boolean {
    return this.writes?.some(({ state }) => state !== "failed") === true;
  }

  /** Puts the values of the last commit back. */
  reject(): void {
    const columns = Object.keys(this.modified);
    for (const column of columns) {
      const [old, committed] = [this.data[column], this.modified[column]];
      this.data[column] = committed;
      this.track(column, old, committed);
    }
    this.changes = null;
    if (columns.length > 0) this.announce(columns);
  }

  /** The same for one column, which counts as unchanged then, whatever is on its way. */
  rejectColumn(column: string): void {
    this.set(column, this.modified[column]);
    this.changes?.forget(column);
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
}

function hasChangedSince(write: RecordsWrite | undefined, record: ValueRecord, column: string): boolean {
  return column in (write?.changesOf(record)?.values ?? {});
}

// On the prototype, as with all objects: most records are only read, and of each field of its own a record knows the cost.
Object.assign(ValueRecord.prototype, { phantom: true, changes: null, owners: null, writes: null, editing: null });
