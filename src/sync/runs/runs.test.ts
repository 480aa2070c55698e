/*
 * Drives synchronization runs by hand through a small module, and checks how they end and what
 * their callers hear. A run waits at a gate in each step; the helper opens the gates, and the
 * callbacks write the ends down in order. A request to stop takes effect when the run next asks to
 * proceed, so a gate has to open after it. The last test needs no run: it checks which exception
 * the user is shown.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  AuthenticationException,
  ConnectException,
  Exception,
  FileTransferException,
  NoInternetConnectionException,
  ServerException,
  SyncException,
} from "#core/failures/exceptions";
import { asyncOperationsQueueManager } from "#core/operations/asyncOperation";
import { ApplicationInfo } from "#device/facades/applicationInfo";
import { syncService } from "#device/facades/syncService";
import { define } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";
import { settled } from "../../../tests/clock";
import { useTexts } from "../../../tests/texts";
import { getActualException } from "./actualException";
import { BaseSyncModule } from "./baseSyncModule";
import { RunTypes, type SyncConfig, type SyncRun } from "./syncRun";

let ends: unknown[][];
/** What the steps wait for. */
let gates: (() => void)[];
beforeEach(() => {
  [ends, gates] = [[], []];
});
afterEach(() => vi.restoreAllMocks());

/** A module of three steps, which answers their number. */
@published("Quovane.tests.StepModule")
class StepModule extends BaseSyncModule {
  static override doSynchronize(_config: SyncConfig, run: SyncRun): void {
    // The count belongs to this call, so runs that overlap don't share it. After the third gate
    // the run doesn't ask to proceed again, and succeeds with 3.
    let steps = 0;
    void run.work(async () => {
      while (steps < 3) {
        await run.proceed();
        await new Promise<void>((resolve) => gates.push(resolve));
        steps++;
      }
      return [steps];
    });
  }
}

const start = (name: string, more: SyncConfig = {}) =>
  StepModule.synchronize({
    success: (steps) => ends.push([name, "success", steps]),
    failure: (exception) => ends.push([name, "failure", exception]),
    stopSync: () => ends.push([name, "stop"]),
    ...more,
  });
async function step(times = 1): Promise<void> {
  for (let i = 0; i < times; i++) {
    await settled();
    // The list is emptied before the gates open, so a gate that the continuing work adds waits for
    // the next round.
    for (const open of gates.splice(0)) open();
  }
  await settled();
}

test("a run ends once: with its result, its first failure, or before the next step when it is to stop", async () => {
  start("whole");
  expect([StepModule.getIsRunning(), BaseSyncModule.getIsRunning()]).toEqual([true, false]);
  await step(3);
  // The run has already ended, so this failure reaches nobody, just like the second one given to
  // "failed" below.
  StepModule.callFailure(Exception.create());
  start("failed");
  const exception = Exception.create({ message: "first" });
  StepModule.callFailure(exception);
  StepModule.callFailure(Exception.create({ message: "second" }));
  expect([StepModule.getIsRunning(), StepModule.hasErrors]).toEqual([false, true]);
  await step(3);
  asyncOperationsQueueManager.disable();
  start("stopped");
  await step();
  // The run waits at its second gate here and must pass it before the stop is seen. Ending by stop
  // is what enables the queue again.
  StepModule.stop();
  await step(2);
  expect(ends).toEqual([
    ["whole", "success", 3],
    ["failed", "failure", exception],
    ["stopped", "stop"],
  ]);
  expect(asyncOperationsQueueManager.isDisabled()).toBe(false);
});

test("a module that a script has defined ends its runs by itself", async () => {
  const statics = {
    doSynchronize(this: typeof BaseSyncModule) {
      // No work() surrounds this module's steps, so it has to clear isRunning itself before
      // success, or the callback would see the run still going.
      this.performSyncStep(() => {
        this.isRunning = false;
        this.initialConfig?.success?.();
      });
    },
  };
  const module = define("Quovane.tests.OwnModule", { extend: BaseSyncModule, statics }) as typeof BaseSyncModule;
  module.synchronize({ success: () => ends.push(["own", module.getIsRunning()]) });
  expect(module.getIsRunning()).toBe(true);
  await settled();
  expect(ends).toEqual([["own", false]]);
});

test("each module asks for its steps by name, so that a script may stand before them", async () => {
  // Taken before the spy is set, since the replacement calls it. When that calls callStopSync
  // instead, the end of the run releases the waiting proceed.
  const { performSyncStep } = BaseSyncModule;
  let isOpen = true;
  vi.spyOn(BaseSyncModule, "performSyncStep").mockImplementation(function (this: typeof BaseSyncModule, ...given) {
    if (isOpen) performSyncStep.apply(this, given);
    else this.callStopSync();
  });
  start("whole");
  await step(3);
  start("stopped");
  await step();
  isOpen = false;
  await step(2);
  expect(ends).toEqual([
    ["whole", "success", 3],
    ["stopped", "stop"],
  ]);
});

test("a run that another overtakes stops, and takes nothing from that one", async () => {
  start("first");
  await step();
  asyncOperationsQueueManager.disable();
  start("second");
  // Marks only the run that is the latest now. The third run takes over its config, and so the
  // name "second", but has a flag of its own and finishes. The two overtaken runs stop at their
  // next proceed and, no longer being the latest, leave the queue disabled.
  StepModule.stop();
  StepModule.synchronize({ ...StepModule.initialConfig });
  await step(4);
  expect(ends).toEqual([
    ["first", "stop"],
    ["second", "stop"],
    ["second", "success", 3],
  ]);
  expect(asyncOperationsQueueManager.isDisabled()).toBe(true);
  asyncOperationsQueueManager.enable();
});

test.each([
  ["a background run", RunTypes.Background, "stop"],
  ["a run of the service", RunTypes.Service, "stop"],
  ["a run of a kind that is no number", "1", "success"],
])("what stops %s", async (_, runType, end) => {
  let isWanted = true;
  vi.spyOn(ApplicationInfo, "getIsActive").mockImplementation(({ success }) => success?.(!isWanted));
  vi.spyOn(syncService, "getSyncData").mockImplementation(({ success }) => success?.({ isStarted: isWanted }));
  start("run", { runType });
  // Background and service runs ask the device, not the flag set here, so they go on until
  // isWanted turns false. "1" isn't of type number and falls back to Default, where only the flag
  // counts.
  if (end === "stop") StepModule.stop();
  await step();
  expect(ends).toEqual([]);
  isWanted = false;
  await step(2);
  expect(ends.map(([, how]) => how)).toEqual([end]);
});

test.each([
  [{ status: 7 }, 'UnknownException: {"status":7}'],
  [{ getError: () => Exception.create({ message: "carried" }) }, "carried"],
  [new TypeError("x is undefined"), "x is undefined"],
])("a failure %j is an exception to whoever hears of it", async (failure, message) => {
  start("run");
  StepModule.callFailure(failure);
  // The failure ends the run at once, so its entry can be read without waiting.
  const exception = ends[0]?.[2] as Exception;
  expect([exception instanceof Exception, exception.getMessage()]).toEqual([true, message]);
  expect(exception.stackTrace !== null).toBe(failure instanceof Error);
});

test("the user is shown the cause when that is about connection or sign-in", () => {
  useTexts();
  // "all" means that the wrapping exception came back unchanged. Otherwise the first value tells
  // whether the cause itself is shown: status 0 counts as no connection and yields a new
  // exception, hence false, while 500 yields "all".
  const shown = (innerException: Exception) => {
    const exception = SyncException.create({ innerException });
    const actual = getActualException(exception);
    return actual === exception
      ? "all"
      : [actual === innerException, actual.constructor.name, actual.getMessage()?.slice(0, 10)];
  };
  expect(
    [
      NoInternetConnectionException.create(),
      ConnectException.create(),
      AuthenticationException.create({ message: "Wrong" }),
      ServerException.create({ response: { status: 0 } }),
      FileTransferException.create({ response: { status: 0 } }),
      ServerException.create({ response: { status: 500 } }),
      Exception.create(),
    ].map(shown),
  ).toEqual([
    [true, "NoInternetConnectionException", "No Interne"],
    [true, "ConnectException", "Connection"],
    [true, "AuthenticationException", "Wrong"],
    [false, "NoInternetConnectionException", "No Interne"],
    [false, "NoInternetConnectionException", "No Interne"],
    "all",
    "all",
  ]);
});
