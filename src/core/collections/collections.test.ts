/*
 * Pins down how the list helpers behave where order, scope or timing matters: lazy sorting, chains
 * of steps, visits that stop early, and comparing lists. Each test builds its own data, but inside
 * a test the lines depend on each other, since the lists change and the mocks go on counting from
 * one expectation to the next.
 */
import { expect, test, vi } from "vitest";
import { arrayUtils } from "./arrayUtils";
import { asyncManager } from "./asyncManager";
import { each } from "./each";
import { SortedCollection } from "./sortedCollection";

test("a sorted collection sorts once, when somebody needs its order", () => {
  const compare = vi.fn((a: Item, b: Item) => a.position - b.position);
  type Item = { id: string; position: number };
  const sorted = SortedCollection.create({ sorters: compare }) as SortedCollection<Item>;
  for (const [index, position] of [3, 1, 2].entries()) sorted.add({ id: `${index}`, position });
  expect(sorted.findBy(({ position }) => position === 1)?.id).toBe("1");
  // Drops the comparisons made so far, so that the count below covers just the add.
  compare.mockClear();
  sorted.add({ id: "3", position: 4 });
  // Counting and getting by key need no order, hence 0 comparisons although the add has marked the
  // collection unsorted.
  expect([sorted.getCount(), sorted.get("0")?.position, compare.mock.calls.length]).toEqual([4, 3, 0]);
  expect(sorted.first()?.position).toBe(1);
  // Ties with "1" at position 1 and stays ahead of it, because it was inserted in front and the
  // sort keeps equal items as they stood.
  sorted.insert(0, { id: "late", position: 1 });
  expect(sorted.getRange().map(({ id }) => id)).toEqual(["late", "1", "2", "0", "3"]);
  const calls = compare.mock.calls.length;
  // Removing can't disturb the order, so it doesn't mark the collection unsorted; the filtered
  // collection starts out as sorted, too. Neither read below compares again.
  sorted.removeAtKey("late");
  expect([sorted.indexOfKey("0"), sorted.filterBy(({ position }) => position > 1).first()?.id]).toEqual([2, "2"]);
  expect(compare.mock.calls.length).toBe(calls);
});

test("without sorters the position decides; later sorters decide ties", () => {
  const sorted = SortedCollection.create() as SortedCollection<{ id: string; position: number }>;
  sorted.add({ id: "a", position: 2 });
  sorted.add({ id: "b", position: 1 });
  // This read sorts, which puts "position" into the empty list of sorters. The id sorter added
  // later therefore only decides between "b" and "c", both at 1.
  expect(sorted.getAt(0)?.id).toBe("b");
  sorted.add({ id: "c", position: 1 });
  sorted.setSorters({ property: "id", direction: "DESC" });
  expect(sorted.getRange().map(({ id }) => id)).toEqual(["c", "b", "a"]);
});

test("steps run in order, on the scope on which the step before went on", () => {
  const seen: unknown[] = [];
  let goOn: (() => void) | undefined;
  const steps = [
    function (this: unknown, next: () => void) {
      seen.push(["first", this]);
      // Kept instead of called, so the chain stands still until the test goes on.
      goOn = next;
    },
    {
      method(this: unknown, next: () => void, ...args: unknown[]) {
        seen.push([args, this]);
        next.call("third scope");
      },
      args: ["a", "b"],
    },
    {
      method(this: unknown, next: () => void, ...args: unknown[]) {
        seen.push([args, this]);
        next.call(this);
      },
      args: "c",
    },
  ];
  const scope = {};
  asyncManager.callInOrder(steps, scope);
  // The chain shifts steps off the very array it was given, so 2 of 3 are left while it waits.
  expect([seen, steps.length]).toEqual([[["first", scope]], 2]);
  goOn?.call("second scope");
  expect(seen.slice(1).map((entry) => JSON.stringify(entry))).toEqual([
    '[["a","b"],"second scope"]',
    '[["c"],"third scope"]',
  ]);
  expect(steps).toHaveLength(0);
  const alone = vi.fn();
  // The last argument is taken as the scope, so a lone function leaves no step to run.
  asyncManager.callInOrder(alone);
  expect(alone).not.toHaveBeenCalled();
  asyncManager.callInOrder(alone, scope);
  expect(alone).toHaveBeenCalledTimes(1);
});

test("a step for each item, and one when all have answered", () => {
  const waiting: (() => void)[] = [];
  const done = vi.fn();
  const items = ["a", "b"];
  asyncManager.each(items, (complete) => waiting.push(complete), done);
  // The chain works on a copy taken at the start: two answers still complete it.
  items.push("c");
  for (const complete of waiting) {
    expect(done).not.toHaveBeenCalled();
    complete();
  }
  // A surplus answer raises the count to 3, past the 2 items, so the end isn't reported again.
  waiting[0]?.();
  expect(done).toHaveBeenCalledTimes(1);
  asyncManager.each([], vi.fn(), done);
  expect(done).toHaveBeenCalledTimes(2);
});

test("visiting lists and records stops at false alone", () => {
  const seen: unknown[] = [];
  // push answers the new length: 2 after the first item, 4 after the second, which gives false and
  // leaves 7 unvisited.
  expect(each([5, 6, 7], (item, index) => seen.push(item, index) < 4)).toBeUndefined();
  expect(each({ a: 0 }, (item, key) => void seen.push(item, key))).toBe(true);
  expect([seen, each(null, () => false)]).toEqual([[5, 0, 6, 1, 0, "a"], true]);
});

test("differences and order of lists", () => {
  expect(arrayUtils.diff([1, 2, 2], [2, 3])).toEqual({ add: ["3"], remove: ["1"] });
  // "01" isn't how a whole number is written as a key, so it stays among the texts in their given
  // order.
  expect(arrayUtils.diff([], ["b", "10", "a", "9", "01"]).add).toEqual(["9", "10", "b", "a", "01"]);
  const list: unknown[] = [1];
  for (const value of ["", 1, "1"]) arrayUtils.pushUnique(list, value, true);
  expect(list).toEqual([1, "1"]);
  const names = [{ n: "b" }, { n: "B" }, { n: "a" }];
  const scopes = new Set<unknown>();
  const keyOf = function (this: unknown, { n }: { n: string }) {
    scopes.add(this);
    return n;
  };
  // With null as the scope, the key function runs on the list itself.
  arrayUtils.sortAlphabetically(names, keyOf, null);
  expect([...scopes]).toEqual([names]);
  expect(names.map(({ n }) => n)).toEqual(["B", "a", "b"]);
});
