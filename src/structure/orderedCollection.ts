import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { compareValues, KeyedCollection } from "#toolkit/collections/keyedCollection";
import { deepMerge } from "#toolkit/objects";

/** An item of configuration under its name, at a place among the others. */
export interface OrderedItem {
  name: string;
  position?: unknown;
}

function placeItem(item: OrderedItem): void {
  if (typeof item.position !== "number") item.position = 0;
}

/** Items of configuration in the order of their positions. */
@published("Quovane.OrderedCollection")
export class OrderedCollection<T extends OrderedItem = OrderedItem> extends Base {
  private readonly collection = KeyedCollection.create() as KeyedCollection<T>;
  /** As they came: this decides between equal positions. */
  private readonly names = new Set<string>();
  isSorted = false;

  add(item: T): void {
    placeItem(item);
    this.collection.add(item.name, item);
    this.names.add(item.name);
    this.isSorted = false;
  }

  get(name: string): T | undefined {
    return this.collection.get(name);
  }

  getCount(): number {
    return this.collection.getCount();
  }

  remove(name: string): void {
    this.collection.removeAtKey(name);
    this.names.delete(name);
  }

  /** Takes positions by name; names that it doesn't hold are passed over. */
  setOrder(positions: Readonly<Record<string, unknown>>): void {
    for (const [name, position] of Object.entries(positions)) {
      const item = this.get(name);
      if (item) item.position = position;
    }
    this.isSorted = false;
  }

  /** Merges settings into an item that it holds. */
  configure(name: string, config: Partial<T>): void {
    const item = this.get(name);
    if (!item) return;
    deepMerge(item, config);
    placeItem(item);
    this.isSorted = false;
  }

  /** Sorted anew each time: an item may have been moved through another collection that holds it. */
  getCollection(): KeyedCollection<T> {
    const names = [...this.names];
    const byName = (a: T, b: T) => names.indexOf(a.name) - names.indexOf(b.name);
    this.collection.sort((a, b) => compareValues(a.position, b.position) || byName(a, b));
    this.isSorted = true;
    return this.collection;
  }
}
