/*
 * Exercises the toolkit's events, answers, keyed collections, plain-data helpers and delays
 * through their public calls. Mocks and lists of steps record what ran, in which order and on
 * which scope, so that a callback that must stay quiet is checked as well. Tests that replace the
 * environment or install a clock give it back afterwards, since both are shared with whatever runs
 * next.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { TestClock } from "../../tests/clock";
import { answer, endSilently, promised } from "./answer";
import { further } from "./classes/base";
import { KeyedCollection } from "./collections/keyedCollection";
import { replaceEnvironment } from "./environment";
import { Evented } from "./events";
import { deepCopy, deepEquals, deepMerge } from "./objects";
import { Delay } from "./timers";

describe("events", () => {
  test("listeners run around the object's own handling, and one that answers false forbids the rest", () => {
    const steps: string[] = [];
    const source = Evented.create({ listeners: { save: () => void steps.push("configured") } });
    // It is added ahead of the "before" listener, so the order checked below must come from the
    // option and not from the order of adding.
    source.on("save", () => void steps.push("after"), null, { order: "after" });
    // Being single, it is gone by the second firing; otherwise it could still add a step there.
    source.on("save", () => void steps.push("before"), null, { order: "before", single: true });
    expect(source.fireAround("save", [], () => steps.push("own"))).toBe(true);
    // `splice(0)` also empties the list, so the second firing is judged by its own steps.
    expect(steps.splice(0)).toEqual(["before", "own", "configured", "after"]);
    source.on("save", () => false, null, { order: "before" });
    expect(source.fireAround("save", [], () => steps.push("own"))).toBe(false);
    expect(steps).toEqual([]);
  });

  test("a handler gets the arguments and its options last, on its scope, and goes with it", () => {
    const source = Evented.create();
    const owner = Object.assign(Evented.create(), { seen: vi.fn() });
    // "rare" isn't fired before the owner goes: its listener must be removed without ever having
    // run.
    for (const name of ["change", "rare"]) source.on(name, "seen", owner, further({ extra: 1 }));
    source.fire("change", "a");
    owner.destroy();
    source.fire("change", "b");
    expect(owner.seen.mock.calls).toEqual([["a", { extra: 1 }]]);
    const handler = () => {};
    source.on("rare", handler, null);
    // The owner's listeners are gone from both events, so the one left on "rare" is the handler
    // just added.
    expect(["change", "rare"].map((name) => source.listenerCount(name))).toEqual([0, 1]);
    expect(source.un("rare", handler).listenerCount("rare")).toBe(0);
  });

  test("a script hears of an operation that it misspelt, as soon as the event finds none", () => {
    // Creating the source stands outside the expectation: the wrong name must not throw until the
    // event fires.
    const source = Evented.create(further({ listeners: { save: "onSvae", scope: Evented.create() } }));
    expect(() => source.fire("save")).toThrow('Quovane.Evented has no operation "onSvae" to answer "save"');
  });

  test("held events come after resuming, or never", () => {
    const source = Evented.create();
    const seen = vi.fn();
    source.on("a", (value) => seen(value), null, null);
    // The event carries the flag of its own round. The round with true is discarded and the one
    // with false delivered, so a single call with false is left.
    for (const discard of [true, false]) {
      source.suspendEvents();
      source.fire("a", discard);
      expect(seen).not.toHaveBeenCalled();
      source.resumeEvents(discard);
    }
    expect(seen.mock.calls).toEqual([[false]]);
  });
});

describe("answers", () => {
  const uncaught = vi.fn();
  let restore: () => void;
  beforeEach(() => {
    // The mock is shared by the tests of this group, and calls left from one would spoil the exact
    // lists that the next compares.
    uncaught.mockClear();
    restore = replaceEnvironment({ reportUncaught: uncaught });
  });
  afterEach(() => restore());

  test("work done within the call answers within the call, on the scope", () => {
    const scope = { success: vi.fn(), callback: vi.fn() };
    // The array holds the arguments of `success`: `[1, 2]` becomes one call with 1 and 2. Nothing
    // is awaited before the expectations, so a late answer would fail them.
    answer({ ...scope, scope }, () => [1, 2]);
    expect(scope.success.mock.calls).toEqual([[1, 2]]);
    expect(scope.success.mock.contexts).toEqual([scope]);
    expect(scope.callback).toHaveBeenCalledOnce();
  });

  test("what the caller's own callback throws is uncaught and no failure", async () => {
    const failure = vi.fn();
    const thrown = new Error("mine");
    const success = () => {
      throw thrown;
    };
    // The same callback throws once after work within the call and once after a promise; both
    // errors must be reported, and neither may reach `failure`.
    answer({ success, failure }, () => []);
    answer({ success, failure }, async () => []);
    // Gives the asynchronous answer the microtasks it needs to arrive.
    await Promise.resolve().then(() => undefined);
    expect([failure.mock.calls, uncaught.mock.calls]).toEqual([[], [[thrown], [thrown]]]);
  });

  test("work that ends silently answers nobody and ends all who wait for it; a failure without a listener is uncaught", async () => {
    const everybody = { success: vi.fn(), failure: vi.fn(), callback: vi.fn() };
    const scope = { cancelled: vi.fn() };
    const released = vi.fn();
    answer({ ...everybody, ...scope, scope }, async () => {
      try {
        // The inner work ends silently, and that must pass through the promise to the outer work.
        // If the promise just stayed pending, the `finally` would not run and `released` would not
        // be called.
        return [await promised((answers) => answer(answers, () => endSilently()))];
      } finally {
        released();
      }
    });
    answer({}, async () => {
      throw "lost";
    });
    // An immediate runs after the queued microtasks, so both answers have settled by then.
    await new Promise(setImmediate);
    expect(released).toHaveBeenCalled();
    expect(scope.cancelled.mock.contexts).toEqual([scope]);
    for (const callback of Object.values(everybody)) expect(callback).not.toHaveBeenCalled();
    expect(uncaught.mock.calls).toEqual([["lost"]]);
  });
});

test("a keyed collection replaces under a key in place, sorts stably and stops when told", () => {
  const collection = KeyedCollection.create() as KeyedCollection<{ id?: string; size: number }>;
  for (const [id, size] of [
    ["a", 2],
    ["b", 1],
    ["c", 2],
  ] as const)
    collection.add({ id, size });
  // This item has no id, so no key is visited for it below, though it counts in the range.
  collection.add({ size: 0 });
  // Sizes 2, 1, 2, 0 become 3, 1, 2, 0: the new item takes the place of the old one instead of
  // going to the end.
  collection.add("a", { size: 3 });
  expect(collection.getRange().map(({ size }) => size)).toEqual([3, 1, 2, 0]);
  collection.sort([{ property: "size", direction: "DESC" }]);
  const seen: unknown[] = [];
  // `push` returns the new length, so the third key gives 3 < 3, false, and ends the walk.
  collection.eachKey((key) => seen.push(key) < 3);
  expect(seen).toEqual(["a", "c", "b"]);
  expect(collection.removeAtKey("c")?.size).toBe(2);
  // Sizes 3, 1 and 0 are left after the removal, and two of them are above 0.
  expect(collection.filterBy(({ size }) => size > 0).getCount()).toBe(2);

  // An item without a size doesn't keep the others apart.
  const sparse = KeyedCollection.create() as KeyedCollection<{ size?: number | null }>;
  for (const size of [3, undefined, 1, null, 2]) sparse.add({ size });
  sparse.sort("size");
  // Undefined and null come before the numbers and keep the order in which they were added.
  expect(sparse.getRange().map(({ size }) => size)).toEqual([undefined, null, 1, 2, 3]);
});

test("plain data is merged, copied and compared key by key; instances are kept, and no prototype is reached", () => {
  const instance = new Date();
  const target = { a: { x: 1, y: 2 }, list: [1, 2], instance: {} };
  // A null overwrites, and a list is replaced as a whole: `[1, 2]` merged with `[3]` is not `[3,
  // 2]`.
  expect(deepMerge(target, { a: { y: null }, list: [3], instance })).toEqual({
    a: { x: 1, y: null },
    list: [3],
    instance,
  });
  // The merge changed `target` itself, so its `instance` is the date by now; the copy must hold
  // that same object.
  expect(deepCopy(target).instance).toBe(instance);
  // `JSON.parse` makes "__proto__" an ordinary own key, which an object literal would not, so the
  // merge really meets it.
  deepMerge({}, JSON.parse('{"__proto__": {"polluted": 1}}'));
  expect(({} as any).polluted).toBeUndefined();
  // A list equals an object with the same keys, a key holding undefined differs from a missing
  // one, and two dates of the same time are not equal.
  expect([
    deepEquals([1, { a: 2 }], [1, { a: 2 }]),
    deepEquals([1], { 0: 1 }),
    deepEquals({ a: undefined }, {}),
    deepEquals(new Date(0), new Date(0)),
    deepEquals({}, null),
  ]).toEqual([true, true, false, false, false]);
});

test("starting a delay again replaces the pending run", async () => {
  const clock = new TestClock();
  const restore = clock.install();
  const work = vi.fn();
  const delay = new Delay(work);
  delay.start(100);
  await clock.advance(80);
  delay.start(100);
  // This is 179 ms after the first start, well past its 100, but 99 after the second.
  await clock.advance(99);
  expect(work).not.toHaveBeenCalled();
  await clock.advance(1);
  expect([work.mock.calls.length, clock.pending]).toEqual([1, 0]);
  restore();
});
