import { published } from "#toolkit/classes/publish";
import { KeyedCollection, type Sorter } from "#toolkit/collections/keyedCollection";

/** Keeps its items in the order of its sorters: changes only mark it unsorted, the next reader that needs order sorts. */
@published("Quovane.core.SortedCollection", { also: ["Quovane.SortedCollection"] })
export class SortedCollection<T = unknown> extends KeyedCollection<T> {
  /** The property that decides when there are no sorters. */
  defaultSorters = "position";
  isSorted = false;
  private sorters: Sorter<T>[] = [];

  override construct(config: { sorters?: Sorter<T> | Sorter<T>[] }): void {
    super.construct(config);
    if (config.sorters) this.setSorters(config.sorters);
  }

  /** Adds sorters, which decide between items that the earlier ones find equal. */
  setSorters(sorters: Sorter<T> | readonly Sorter<T>[]): void {
    this.isSorted = false;
    this.sorters.push(...(Array.isArray(sorters) ? sorters : [sorters as Sorter<T>]));
  }

  override sort(): void {
    if (this.isSorted) return;
    if (this.sorters.length === 0) this.sorters.push(this.defaultSorters);
    super.sort(this.sorters);
    this.isSorted = true;
  }

  /** The items that pass, in the same order. */
  override filterBy(test: (item: T, key: string | number | null) => unknown, scope?: unknown): this {
    this.sort();
    const passed = super.filterBy(test, scope);
    return Object.assign(passed, { sorters: [...this.sorters], isSorted: true });
  }
}

type Operation = (this: SortedCollection, ...args: unknown[]) => unknown;

/** Makes operations of the collection do something first. */
function before(names: readonly (keyof KeyedCollection)[], work: (collection: SortedCollection) => void): void {
  for (const name of names) {
    const inherited = KeyedCollection.prototype[name] as Operation;
    const value: Operation = function (...args) {
      work(this);
      return inherited.apply(this, args);
    };
    Object.defineProperty(SortedCollection.prototype, name, { value, writable: true, configurable: true });
  }
}

before(["add", "insert", "replace"], (collection) => {
  collection.isSorted = false;
});
before(
  ["each", "eachKey", "findIndexBy", "first", "last", "getAt", "getRange", "indexOf", "indexOfKey"],
  (collection) => collection.sort(),
);
