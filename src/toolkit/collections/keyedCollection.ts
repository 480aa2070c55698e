import { published } from "../classes/publish";
import { Evented } from "../events";

/** What decides an order: a property's name, a comparison, or a record with either. */
export type Sorter<T> = string | ((a: T, b: T) => number) | SorterRecord<T>;

export interface SorterRecord<T> {
  property?: string;
  direction?: "ASC" | "DESC";
  sorterFn?: (a: T, b: T) => number;
}

type Key = string | number | null;

/** Items in order, each under a key or under none. */
@published("Quovane.KeyedCollection")
export class KeyedCollection<T = unknown> extends Evented {
  protected items: T[] = [];
  protected keys: Key[] = [];

  /** Adds an item at the end; under a key that exists it takes that item's place. */
  add(key: string | number, item: T): T;
  add(item: T): T;
  add(...given: [string | number, T] | [T]): T {
    const [key = null, item] = given.length === 2 ? given : [this.keyOf(given[0]), given[0]];
    const present = this.placeOf(key);
    if (present < 0) return this.insertAt(this.items.length, key, item);
    this.items[present] = item;
    return item;
  }

  /** The key of an item that is added without one. */
  protected keyOf(item: T): Key {
    const id = (item as { id?: unknown } | null)?.id;
    return typeof id === "string" || typeof id === "number" ? id : null;
  }

  insert(index: number, key: string | number, item: T): T;
  insert(index: number, item: T): T;
  insert(index: number, ...given: [string | number, T] | [T]): T {
    const [key = null, item] = given.length === 2 ? given : [this.keyOf(given[0]), given[0]];
    const present = this.placeOf(key);
    if (present >= 0) this.removeAt(present);
    return this.insertAt(index, key, item);
  }

  protected insertAt(index: number, key: Key, item: T): T {
    this.items.splice(index, 0, item);
    this.keys.splice(index, 0, key);
    return item;
  }

  /** Puts an item in the place of the one under the key; a missing key adds it. */
  replace(key: string | number, item: T): T {
    return this.add(key, item);
  }

  remove(item: T): T | false {
    return this.removeAt(this.items.indexOf(item)) ?? false;
  }

  removeAt(index: number): T | undefined {
    if (index < 0) return undefined;
    this.keys.splice(index, 1);
    return this.items.splice(index, 1)[0];
  }

  removeAtKey(key: string | number): T | undefined {
    return this.removeAt(this.placeOf(key));
  }

  clear(): void {
    this.items = [];
    this.keys = [];
  }

  get(key: string | number): T | undefined {
    return this.items[this.placeOf(key)];
  }

  containsKey(key: string | number): boolean {
    return this.placeOf(key) >= 0;
  }

  getAt(index: number): T | undefined {
    return this.items[index];
  }

  getCount(): number {
    return this.items.length;
  }

  /** The items from one index to another, both included. */
  getRange(start = 0, end = this.items.length - 1): T[] {
    return this.items.slice(start, end + 1);
  }

  first(): T | undefined {
    return this.items[0];
  }

  last(): T | undefined {
    return this.items.at(-1);
  }

  indexOf(item: T): number {
    return this.items.indexOf(item);
  }

  indexOfKey(key: Key): number {
    return this.placeOf(key);
  }

  /** Where an item stands now; a collection that sorts late may still move it. */
  protected placeOf(key: Key): number {
    return key === null ? -1 : this.keys.indexOf(key);
  }

  /** Visits the items as they stand now, until the visitor answers false. */
  each(visit: (item: T, index: number, length: number) => unknown, scope?: unknown): void {
    const items = [...this.items];
    for (const [index, item] of items.entries()) {
      if (visit.call(scope ?? item, item, index, items.length) === false) return;
    }
  }

  eachKey(visit: (key: Key, item: T, index: number, length: number) => unknown, scope?: unknown): void {
    const items = [...this.items];
    for (const [index, key] of [...this.keys].entries()) {
      if (visit.call(scope, key, items[index] as T, index, items.length) === false) return;
    }
  }

  /** A collection of the same class with the items that pass, under their keys. */
  filterBy(test: (item: T, key: Key) => unknown, scope?: unknown): this {
    const passed = (this.self as typeof KeyedCollection).create() as this;
    for (const [index, item] of this.items.entries()) {
      const key = this.keys[index] ?? null;
      if (test.call(scope, item, key)) passed.insertAt(passed.items.length, key, item);
    }
    return passed;
  }

  findIndexBy(test: (item: T, key: Key) => unknown, scope?: unknown, start = 0): number {
    for (let index = start; index < this.items.length; index++) {
      if (test.call(scope, this.items[index] as T, this.keys[index] ?? null)) return index;
    }
    return -1;
  }

  findBy(test: (item: T, key: Key) => unknown, scope?: unknown): T | undefined {
    // The search may sort, which makes a new list.
    const index = this.findIndexBy(test, scope);
    return this.items[index];
  }

  /** Sorts in place; equal items keep their order. */
  sort(sorters: Sorter<T> | readonly Sorter<T>[], direction: "ASC" | "DESC" = "ASC"): void {
    const compare = comparison(sorters, direction);
    const order = [...this.items.keys()].sort((a, b) => compare(this.items[a] as T, this.items[b] as T));
    this.items = order.map((index) => this.items[index] as T);
    this.keys = order.map((index) => this.keys[index] ?? null);
  }
}

/** One comparison from one or several sorters, the first that tells two items apart deciding. */
export function comparison<T>(
  sorters: Sorter<T> | readonly Sorter<T>[],
  direction: "ASC" | "DESC" = "ASC",
): (a: T, b: T) => number {
  const list = (Array.isArray(sorters) ? sorters : [sorters]) as readonly Sorter<T>[];
  const comparisons = list.map((sorter) => {
    const record: SorterRecord<T> =
      typeof sorter === "string" ? { property: sorter } : typeof sorter === "function" ? { sorterFn: sorter } : sorter;
    const compare = record.sorterFn ?? ((a: T, b: T) => compareValues(sortedValue(a, record), sortedValue(b, record)));
    const sign = (record.direction ?? direction) === "DESC" ? -1 : 1;
    return (a: T, b: T) => sign * compare(a, b);
  });
  return (a, b) => {
    for (const compare of comparisons) {
      const order = compare(a, b);
      if (order !== 0) return order;
    }
    return 0;
  };
}

function sortedValue(item: unknown, { property = "" }: { property?: string }): unknown {
  const record = item as { isModel?: boolean; get?: (name: string) => unknown } & Record<string, unknown>;
  return record.isModel && record.get ? record.get(property) : record[property];
}

/** The natural order of two values; a missing one comes first. */
export function compareValues(a: unknown, b: unknown): number {
  if (isMissing(a) || isMissing(b)) return Number(isMissing(b)) - Number(isMissing(a));
  const [left, right] = [a as number, b as number];
  return left > right ? 1 : left < right ? -1 : 0;
}

function isMissing(value: unknown): boolean {
  return value === null || value === undefined;
}
