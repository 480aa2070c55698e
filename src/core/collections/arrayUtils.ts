import { enter } from "#toolkit/classes/registry";
import { isEmpty } from "#toolkit/objects";

type Visitor<T, R> = (item: T) => R;

/** The functions for lists that scripts call. */
export const arrayUtils = {
  /** What is new in a list and what is gone from it, as texts; texts of whole numbers come first, in their order. */
  diff(oldList: readonly unknown[], newList: readonly unknown[]): { add: string[]; remove: string[] } {
    const [before, after] = [oldList, newList].map((list) => new Set(list.map(String))) as [Set<string>, Set<string>];
    const missing = (from: Set<string>, other: Set<string>) => inKeyOrder([...from].filter((text) => !other.has(text)));
    return { add: missing(after, before), remove: missing(before, after) };
  },

  pushUnique<T>(list: T[], value: T, ignoreEmptyValues = false): void {
    if (!list.includes(value) && !(ignoreEmptyValues && isEmpty(value))) list.push(value);
  },

  find<T>(list: readonly T[], test: Visitor<T, unknown>, scope?: unknown): T | undefined {
    return list.find((item) => test.call(scope, item));
  },

  /** Sorts in place, by the items or by a key of each: texts by their character codes, numbers by value. */
  sortAlphabetically<T>(list: T[], keyOf?: Visitor<T, unknown> | null, scope?: unknown): void {
    const key = (item: T) => (keyOf ? keyOf.call(scope ?? list, item) : item) as number;
    list.sort((a, b) => (key(a) < key(b) ? -1 : key(a) > key(b) ? 1 : 0));
  },
};

/** The order in which a record keeps its keys. */
function inKeyOrder(texts: readonly string[]): string[] {
  const isIndex = (text: string) => /^(0|[1-9]\d{0,9})$/.test(text) && Number(text) < 2 ** 32 - 1;
  const indices = texts.filter(isIndex).sort((a, b) => Number(a) - Number(b));
  return [...indices, ...texts.filter((text) => !isIndex(text))];
}

enter(arrayUtils, ["Quovane.util.Array", "Quovane.Array"]);
