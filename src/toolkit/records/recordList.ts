import { option, options } from "../classes/options";
import type { Sorter } from "../collections/keyedCollection";
import { Evented } from "../events";
import { isPlainObject } from "../objects";
import { modelOf } from "./modelOf";
import { type Group, type Grouper, groupName, groupsOf, ordered } from "./ordering";
import type { ModelClass, RecordModel } from "./record";
import type { RecordOwner } from "./valueRecord";

type Addable = RecordModel | Record<string, unknown>;
export type RowsConfig = {
  /** Rows that the list holds from the beginning. */
  readonly data?: readonly Addable[] | null;
};

/**
 * Records in order, each identifier once, and what changed among them. Events: "addrecords" (list, records) and
 * "removerecords" (list, records, places), "updaterecord" (list, record, columns), "clear" (list, records), "refresh" (list,
 * whether what is in view stays there) when the records or their order are others. With sorters or a grouper a record added
 * goes to its place.
 */
export class RecordList
  extends options(Evented, {
    model: null as ModelClass | string | null,
    sorters: option<Sorter<RecordModel>[], Sorter<RecordModel> | readonly Sorter<RecordModel>[] | null>([]),
    grouper: null as Grouper | null,
    /** Which of the records read the list keeps; asked once for each, in order, after every load. */
    filterFn: null as ((record: RecordModel) => unknown) | null,
  })
  implements RecordOwner
{
  protected records: RecordModel[] = [];
  private byId = new Map<unknown, RecordModel>();
  private removed: RecordModel[] = [];

  override construct(config: RowsConfig): void {
    super.construct(config);
    if (config.data) this.setData(config.data);
  }

  /** Takes one sorter, such as a column's name, or several. */
  protected applySorters(sorters: Sorter<RecordModel> | readonly Sorter<RecordModel>[] | null): Sorter<RecordModel>[] {
    return [sorters ?? []].flat() as Sorter<RecordModel>[];
  }

  getModel(): ModelClass | null {
    const model = this.readOption("model");
    return model ? modelOf(model) : null;
  }

  createRecord(values: Record<string, unknown>): RecordModel {
    return modelOf(this.readOption("model")).create(values);
  }

  private toRecords(given: readonly (Addable | readonly Addable[])[]): RecordModel[] {
    const toRecord = (item: Addable) => (isRecord(item) ? item : this.createRecord(item));
    return (given.flat() as Addable[]).map(toRecord);
  }

  /** Adds records, or rows of which records are made. One whose identifier is held takes that record's place. */
  add(...given: (Addable | readonly Addable[])[]): RecordModel[] {
    return this.insert(this.records.length, ...given);
  }

  insert(index: number, ...given: (Addable | readonly Addable[])[]): RecordModel[] {
    const records = this.toRecords(given);
    const added = this.insertRecords(index, records);
    const hasMoved = this.isOrdered() && this.order(added);
    if (added.length > 0) this.fire("addrecords", this, added);
    if (hasMoved || added.length < records.length) this.fire("refresh", this);
    return records;
  }

  private insertRecords(index: number, records: readonly RecordModel[]): RecordModel[] {
    const added: RecordModel[] = [];
    for (const record of records) {
      const key = keyOf(record);
      const present = this.byId.get(key);
      if (present) {
        const list = added.includes(present) ? added : this.records;
        list[list.indexOf(present)] = record;
        present.unjoin(this);
      } else added.push(record);
      this.byId.set(key, record);
      record.join(this);
    }
    if (this.removed.length > 0) this.removed = this.removed.filter((record) => !records.includes(record));
    if (index >= this.records.length) for (const record of added) this.records.push(record);
    else this.records.splice(index, 0, ...added);
    return added;
  }

  remove(given: RecordModel | readonly RecordModel[]): void {
    const wanted = new Set(Array.isArray(given) ? given : [given as RecordModel]);
    const places: number[] = [];
    const records = this.records.filter((record, place) => wanted.has(record) && places.push(place));
    if (records.length === 0) return;
    this.records = this.records.filter((record) => !wanted.has(record));
    for (const record of records) this.letGo(record, true);
    this.fire("removerecords", this, records, places);
  }

  removeAt(index: number): void {
    const record = this.records[index];
    if (record) this.remove(record);
  }

  /** Removes all records; those that exist outside count as removed. */
  removeAll(): void {
    this.empty(true);
  }

  /** Forgets all records, removed ones too. */
  clearData(): void {
    this.empty(false);
    this.removed = [];
  }

  private empty(remember: boolean): void {
    const records = this.records;
    this.records = [];
    for (const record of records) this.letGo(record, remember);
    if (records.length > 0) this.fire("clear", this, records);
  }

  private letGo(record: RecordModel, remember: boolean): void {
    this.byId.delete(keyOf(record));
    record.unjoin(this);
    if (remember && (!record.phantom || record.isBeingWritten())) this.removed.push(record);
  }

  /** Puts other records in the place of those held. */
  setData(rows: readonly Addable[]): void {
    this.replaceRecords(this.toRecords(rows));
  }

  protected replaceRecords(records: readonly RecordModel[], keepsPlace = false): void {
    for (const record of this.records) record.unjoin(this);
    this.records = [];
    this.removed = [];
    this.byId.clear();
    this.insertRecords(0, records);
    if (this.isOrdered()) this.order();
    this.fire("refresh", this, keepsPlace);
  }

  getAt(index: number): RecordModel | undefined {
    return this.records[index];
  }

  getById(id: unknown): RecordModel | undefined {
    return this.byId.get(id);
  }

  /** The records from one place to another, both included, in a list of their own. */
  getRange(start = 0, end = this.records.length - 1): RecordModel[] {
    return this.records.slice(start, end + 1);
  }

  getCount(): number {
    return this.records.length;
  }

  first(): RecordModel | undefined {
    return this.records[0];
  }

  last(): RecordModel | undefined {
    return this.records.at(-1);
  }

  indexOf(record: RecordModel): number {
    return this.records.indexOf(record);
  }

  each(visit: (record: RecordModel, index: number, length: number) => unknown, scope?: unknown): void {
    const records = [...this.records];
    for (const [index, record] of records.entries()) {
      if (visit.call(scope ?? record, record, index, records.length) === false) return;
    }
  }

  /** The place of the first record whose value begins with the text, holds it anywhere, or is exactly it; else -1. */
  find(column: string, value: unknown, start = 0, anywhere = false, caseSensitive = false, exact = false): number {
    const textOf = (part: unknown) => {
      const text = String(part ?? "");
      return caseSensitive ? text : text.toLowerCase();
    };
    const wanted = textOf(value);
    return this.records.findIndex((record, index) => {
      if (index < start) return false;
      const text = textOf(record.get(column));
      return exact ? text === wanted : anywhere ? text.includes(wanted) : text.startsWith(wanted);
    });
  }

  findRecord(...search: Parameters<RecordList["find"]>): RecordModel | null {
    return this.records[this.find(...search)] ?? null;
  }

  /** Orders the records now and from now on. */
  sort(sorters?: Sorter<RecordModel> | readonly Sorter<RecordModel>[], direction: "ASC" | "DESC" = "ASC"): void {
    if (typeof sorters === "string") this.sorters = [{ property: sorters, direction }];
    else if (sorters) this.sorters = [sorters].flat() as Sorter<RecordModel>[];
    this.order();
    this.fire("refresh", this);
  }

  isSorted(): boolean {
    return this.sorters.length > 0;
  }

  isGrouped(): boolean {
    return this.grouper !== null;
  }

  /** Whether the list itself keeps the order, rather than whoever gave the records. */
  protected isOrdered(): boolean {
    return this.isSorted() || this.isGrouped();
  }

  /** Answers whether others than the records just added have moved: those whose values have changed may do so. */
  private order(added: readonly RecordModel[] = []): boolean {
    const fresh = new Set(added);
    const before = this.records.filter((record) => !fresh.has(record));
    this.records = ordered(this.records, this.sorters, this.grouper);
    const after = this.records.filter((record) => !fresh.has(record));
    return after.some((record, place) => record !== before[place]);
  }

  /** The name of the group to which a record belongs. */
  getGroupName(record: RecordModel): string {
    return groupName(record, this.grouper);
  }

  /** The records by group, in the order in which the groups appear. */
  getGroups(): Group[] {
    return groupsOf(this.records, this.grouper);
  }

  getNewRecords(): RecordModel[] {
    return this.records.filter((record) => record.phantom);
  }

  getUpdatedRecords(): RecordModel[] {
    return this.records.filter((record) => !record.phantom && record.dirty);
  }

  /** Those that exist outside: a new one removed while it was written does so when it has arrived. */
  getRemovedRecords(): RecordModel[] {
    return this.removed.filter((record) => !record.phantom || record.isWritten());
  }

  /** The same with new ones that may exist: their write is on its way, or nobody has heard what became of it. */
  getMaybeRemovedRecords(): RecordModel[] {
    return this.removed.filter((record) => !record.phantom || record.isBeingWritten());
  }

  hasRemovedRecords(): boolean {
    return this.getMaybeRemovedRecords().length > 0;
  }

  /** Forgets the removed records that have been erased: those given, or all. */
  clearRemovedRecords(erased: readonly RecordModel[] = this.removed): void {
    this.removed = this.removed.filter((record) => !erased.includes(record));
  }

  /** Undoes every change: new records go, changed ones get their values back, removed ones return. */
  rejectChanges(): void {
    const fresh = this.getNewRecords();
    const changed = this.getUpdatedRecords();
    this.remove(fresh);
    for (const record of [...fresh, ...changed]) record.reject();
    for (const record of this.getRemovedRecords().reverse()) {
      record.reject();
      this.add(record);
    }
    this.removed = [];
  }

  onRecordChange(record: RecordModel, columns: readonly string[]): void {
    if (columns.includes(record.getIdProperty())) {
      this.byId = new Map(this.records.map((held) => [keyOf(held), held]));
    }
    this.fire("updaterecord", this, record, columns);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    for (const record of this.records) record.unjoin(this);
    super.destroy();
  }
}

function isRecord(item: Addable): item is RecordModel {
  return !isPlainObject(item);
}

/** What a record is found under; one without an identifier is itself alone. */
function keyOf(record: RecordModel): unknown {
  return record.getId() ?? record;
}
