/*
 * Checks how the start and finish calls of workers play out in the cancellation manager, in the
 * page queues and under a time limit. Handlers push short texts into the shared `steps`, so the
 * expected array shows both which of them ran and in what order. The manager and the queues are
 * shared too and are emptied before each test. `isEnabled` switches the feature: the first group
 * runs with it on, where the key decides, the second with it off, where the page's queue does.
 */
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { enter } from "#toolkit/classes/registry";
import { replaceEnvironment } from "#toolkit/environment";
import { TestClock } from "../../../tests/clock";
import { AsyncOperation, asyncOperationsQueueManager as queues } from "./asyncOperation";
import { Cancellable } from "./cancellable";
import { cancellableOperationManager as manager } from "./cancellableOperationManager";
import { wrapTimeoutFn } from "./timeLimit";

class Worker extends mix(Base, Cancellable) {}

let isEnabled: boolean;
// The stub reads `isEnabled` at the moment of the call, so a test can switch the feature between
// the start and the end of the same work. It gives the same answer for whatever feature is asked
// about.
enter({ isInitialized: () => true, getIsEnabled: () => isEnabled }, ["Quovane.Features"]);
const steps: string[] = [];
const step = (name: string) => () => void steps.push(name);

beforeEach(() => {
  // Emptied in place, because the handlers made by `step` hold on to this very array.
  steps.length = 0;
  // Clearing forgets the operations without cancelling them, so no handler of an earlier test runs
  // here.
  manager.clear();
  queues.clear();
});

describe("work under a key", () => {
  beforeEach(() => {
    isEnabled = true;
  });

  test("cancelling sets the flag, aborts, tells the work, frees the key and calls back, in this order", () => {
    const worker = Worker.create();
    worker.startCancellableOperation({
      cancellationId: "k",
      started: step("started"),
      cancellationFn: (done) => {
        // The flag is already set when the abort routine runs, so work that looks at it while
        // aborting sees that it was cancelled.
        steps.push(`abort, cancelled ${worker.isCancelled("k")}`);
        done();
      },
      // The work hears of its cancellation while the manager still holds the key; the key is freed
      // just before the caller's own callback.
      cancelled: () => steps.push(`told, held ${manager.operations.has("k")}`),
    });
    manager.cancel("k", () => steps.push(`called back, held ${manager.operations.has("k")}`));
    // Nothing is held under the key by now, so `finished` must not run.
    worker.finishCancellableOperation({ cancellationId: "k", finished: step("never") });
    expect(steps).toEqual(["started", "abort, cancelled true", "told, held true", "called back, held false"]);
  });

  test("the late end of cancelled work doesn't end its successor", () => {
    const [first, second] = [Worker.create(), Worker.create()];
    const start = { cancellationId: "k", cancelled: step("cancelled") };
    first.startCancellableOperation(start);
    // Without an abort routine the cancellation completes at once. That is why "cancelled" comes
    // before "second", and the new operation already holds the key when its `started` runs.
    const earlier = second.startCancellableOperation({ ...start, started: step("second") });
    second.startCancellableOperation({ ...start, started: step("third") });
    const end = { cancellationId: "k", finished: step("finished"), cancelled: step("ended") };
    first.finishCancellableOperation(end);
    // The second worker has started twice, so the operation has to be named: `earlier` isn't what
    // runs under the key and gets "ended". The next call names none and ends the third start.
    second.finishCancellableOperation({ ...end, operation: earlier });
    second.finishCancellableOperation(end);
    expect(steps).toEqual(["cancelled", "second", "cancelled", "third", "ended", "ended", "finished"]);
  });

  test("work that overtakes a slow abort is answered once that is over, at the latest after its time", async () => {
    const clock = new TestClock();
    const restore = clock.install();
    for (const end of ["abort", "time"]) {
      let done = () => {};
      const [first, second] = [Worker.create(), Worker.create()];
      first.startCancellableOperation({
        cancellationId: "k",
        // Keeps the manager's `done` without calling it, which leaves the abort pending until the
        // test or the limit ends it.
        cancellationFn: (finish) => {
          done = finish;
        },
      });
      second.startCancellableOperation({ cancellationId: "k", started: step("started") });
      // The second work ends while the first still holds the key. The manager stores its handlers
      // with the successor and runs `finished` when the abort is over.
      second.finishCancellableOperation({ cancellationId: "k", finished: step(`finished by ${end}`) });
      // The key counts as cancelled because the aborting operation still holds it, although its
      // successor has started. `splice(0)` reads the steps and empties them for the next check.
      expect([second.isCancelled("k"), steps.splice(0)]).toEqual([true, ["started"]]);
      if (end === "abort") done();
      else await clock.advance(10_000);
      expect(steps.splice(0)).toEqual([`finished by ${end}`]);
      expect(manager.operations.size).toBe(0);
    }
    restore();
  });

  test("work that has ended behind a slow abort hears when it is cancelled all the same", () => {
    const workers = [Worker.create(), Worker.create(), Worker.create()];
    for (const [index, worker] of workers.entries()) {
      // The first abort never reports back, so workers 1 and 2 can end but have to wait for their
      // answer.
      worker.startCancellableOperation({ cancellationId: "k", ...(index === 0 && { cancellationFn: () => {} }) });
      const end = { finished: step(`finished ${index}`), cancelled: step(`cancelled ${index}`) };
      if (index > 0) worker.finishCancellableOperation({ cancellationId: "k", ...end });
    }
    // Worker 1 was dropped when worker 2 took its place as successor, hence "cancelled 1" first.
    // This call reaches worker 2: its operation runs the callback "done", and after that the
    // stored `cancelled` handler is called.
    manager.cancel("k", step("done"));
    expect(steps).toEqual(["cancelled 1", "done", "cancelled 2"]);
  });

  test("a handler of cancelled work that fails is reported and holds up nobody", () => {
    const restore = replaceEnvironment({ reportUncaught: (error) => steps.push(`${error}`) });
    const fail = (name: string) => () => {
      // Throws a bare string, so the reported step is exactly the name.
      throw name;
    };
    const [first, second] = [Worker.create(), Worker.create()];
    first.startCancellableOperation({ cancellationId: "k", cancelled: fail("cancelled fails") });
    // Starting this cancels the first work, whose `cancelled` handler throws; the next start
    // cancels this one, whose abort routine throws. After both failures the key still passes on to
    // the next work.
    second.startCancellableOperation({ cancellationId: "k", cancellationFn: fail("abort fails") });
    first.startCancellableOperation({ cancellationId: "k", started: step("started") });
    first.finishCancellableOperation({ cancellationId: "k", finished: step("finished") });
    expect(steps).toEqual(["cancelled fails", "abort fails", "started", "finished"]);
    restore();
  });

  test("a key cancelled while it is registered refuses one start, whether work runs under it or not", () => {
    const worker = Worker.create();
    const start = { cancellationId: "k", started: step("started"), notStarted: step("refused") };
    manager.register("k");
    // Answers 1 rather than true. `cancelBy` compares strictly, so this cancels nothing.
    manager.cancelBy((id) => id === "k" && 1);
    manager.cancelBy((id) => id === "k");
    // The refusal uses up the cancellation: the registration goes back to null, and the same start
    // succeeds on the next line.
    worker.startCancellableOperation(start);
    worker.startCancellableOperation(start);
    // The key is listed twice here, as registered and as running. The first pass cancels the work
    // and frees the key; the second finds nothing running and marks the registration false, so the
    // next start is refused.
    manager.cancelBy((id) => id === "k");
    worker.startCancellableOperation(start);
    expect(steps).toEqual(["refused", "started", "refused"]);
  });

  test("work that started before the features were loaded still ends, and work without a key always does", () => {
    isEnabled = false;
    const worker = Worker.create();
    worker.startCancellableOperation(step("started"));
    isEnabled = true;
    // The manager holds nothing under "k", and its own `finish` would answer that with
    // `cancelled`. The work must get `finished` all the same.
    worker.finishCancellableOperation({ cancellationId: "k", finished: step("finished") });
    worker.finishCancellableOperation(step("finished without key"));
    expect(steps).toEqual(["started", "finished", "finished without key"]);
  });
});

describe("work in the queue of a page", () => {
  beforeEach(() => {
    isEnabled = false;
  });
  // One case below switches the queues off, and that must not leak into other tests.
  afterEach(() => queues.enable());

  test("the result is dropped when the page's queue was cancelled", () => {
    const workers = [Worker.create(), Worker.create()];
    for (const [index, worker] of workers.entries()) {
      // A new queue for each worker, so cancelling the first page leaves the second worker's
      // result alone.
      const page = queues.startQueue();
      worker.startCancellableOperation(step("started"));
      if (index === 0) queues.cancelQueue(page);
    }
    for (const [index, worker] of workers.entries()) {
      worker.finishCancellableOperation({ finished: step(`finished ${index}`), cancelled: step(`cancelled ${index}`) });
    }
    expect(steps).toEqual(["started", "started", "cancelled 0", "finished 1"]);
  });

  test.each([
    { name: "not cancelable", config: { isCancelable: false }, disabled: false, wasCanceled: false },
    { name: "started while switched off", config: {}, disabled: true, wasCanceled: false },
    { name: "in a queue of its own", config: {}, disabled: false, wasCanceled: true },
  ])("clearing all queues while work runs that is $name", ({ config, disabled, wasCanceled }) => {
    if (disabled) queues.disable();
    const operation = AsyncOperation.create(config);
    operation.start();
    // Switched on again before clearing, so what spares the operation is that the queues were off
    // when it started.
    queues.enable();
    queues.clear();
    expect(operation.stop()).toBe(wasCanceled);
    expect(queues.queues).toEqual([]);
  });
});

test("a callback with a time limit is called in time or never", async () => {
  const clock = new TestClock();
  const restore = clock.install();
  const limited = (name: string) =>
    wrapTimeoutFn({
      delay: 100,
      callback: (part: number) => steps.push(`${name} ${part}`),
      timeoutCallback: step(`${name} late`),
    });
  // Both limits start running here, when the functions are made, not at their first call.
  const [quick, slow] = [limited("quick"), limited("slow")];
  quick(1);
  await clock.advance(100);
  // The first call came in time and stopped the timer, so later calls still pass. `slow` was first
  // called after its 100 ms, so its callback never runs.
  quick(2);
  slow(1);
  restore();
  expect(steps).toEqual(["quick 1", "slow late", "quick 2"]);
});
