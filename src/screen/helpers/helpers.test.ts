/*
 * Checks on a simulated clock that delayed work runs at the right moment or not at all, and that a
 * handler waits for its publishers. The clock is installed before each test and restored after it,
 * so time passes only through advance.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { cancellableOperationManager } from "#core/operations/cancellableOperationManager";
import { Evented } from "#toolkit/events";
import { TestClock } from "../../../tests/clock";
import { DelayedTask } from "./delayedTask";
import { EventHandler } from "./eventHandler";

const clock = new TestClock();
let restore: () => void;
beforeEach(() => {
  restore = clock.install();
});
afterEach(() => restore());

test("a delayed task runs once, after the last time it was asked for, and not once it is destroyed", async () => {
  const scope = { work: vi.fn() };
  const task = DelayedTask.create({ fn: scope.work, scope, isCancelable: true });
  for (let time = 0; time < 3; time++) {
    task.delay(500);
    await clock.advance(100);
  }
  // The last request came at 200 ms and the clock stands at 300, so the work is due at 700; this
  // stops at 699.
  await clock.advance(399);
  expect(scope.work).not.toHaveBeenCalled();
  await clock.advance(1);
  expect(scope.work.mock.contexts).toEqual([scope]);
  task.delay(500);
  task.destroy();
  await clock.advance(1000);
  expect([scope.work.mock.calls.length, clock.pending]).toEqual([1, 0]);
});

test("a delayed task whose key is cancelled doesn't run", async () => {
  vi.spyOn(cancellableOperationManager, "isEnabled").mockReturnValue(true);
  const work = vi.fn();
  const task = DelayedTask.create({ fn: work, cancellationId: "search", isCancelable: true });
  task.delay(500);
  cancellableOperationManager.cancel("search");
  await clock.advance(1000);
  expect(work).not.toHaveBeenCalled();
  // Cancelling ended only the waiting run; the same task can be started again under its key.
  task.delay(500);
  await clock.advance(1000);
  expect(work).toHaveBeenCalledOnce();
});

test("an event handler calls back when each publisher has answered, at once when all have", () => {
  const [first, second] = [Evented.create(), Evented.create()];
  const done = vi.fn();
  const handler = EventHandler.create();
  handler.addEvent("painted", first);
  handler.addEvent("painted", second);
  // Answers given before handle count too: this one leaves only the second publisher awaited.
  first.fire("painted");
  handler.handle(done);
  expect(done).not.toHaveBeenCalled();
  second.fire("painted");
  // Each listener hears one event, so this repeat must not complete the handler again.
  second.fire("painted");
  expect(done).toHaveBeenCalledOnce();
  EventHandler.create().handle(done);
  expect(done).toHaveBeenCalledTimes(2);
});
