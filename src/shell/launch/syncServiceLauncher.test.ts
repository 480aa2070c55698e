/*
 * Checks when the background launcher runs, waits, tries again and stops, without a real
 * synchronization. The replaced synchronize only collects its configurations, and each test plays
 * the run's outcome by calling progress, success, failure or stopSync on the latest one. The fake
 * manager keeps the shared record in a variable, where the tests read what the main page would
 * find. Time moves only through the test clock, so waits of minutes pass at once; settled lets
 * pending promises finish before anything is compared.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { Exception, NoInternetConnectionException } from "#core/failures/exceptions";
import { application } from "#core/startup/application";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ConnectionTypes } from "#core/vocabulary/enums";
import { Connection } from "#device/facades/connection";
import { type SyncRecord, syncService } from "#device/facades/syncService";
import { AppSyncHelper, type FullSyncConfig } from "#sync/entry/appSyncHelper";
import type { Answers } from "#toolkit/answer";
import { settled, TestClock } from "../../../tests/clock";
import { useTexts } from "../../../tests/texts";
import { SyncServiceLauncher } from "./syncServiceLauncher";

/** The page's launcher as it is when the page begins. */
let launcher: typeof SyncServiceLauncher;
let record: SyncRecord;
/** The runs so far. */
let runs: FullSyncConfig[];
let isConnected: boolean;
let canStore: boolean;
let stops: number;
const clock = new TestClock();
let restore: () => void;

beforeEach(() => {
  useTexts();
  restore = clock.install();
  // The launcher keeps its state in static fields. Assignments through `this` land on the
  // subclass, so a new one begins with no attempts counted and not ending, whatever earlier ones
  // did.
  launcher = class extends SyncServiceLauncher {};
  [record, runs, isConnected, canStore, stops] = [{ isStarted: true }, [], false, true, 0];
  currentUserInfo.restrictBackgroundMobileData = false;
  syncService.Manager = {
    getSyncData: ({ success }: Answers<[SyncRecord]>) => success?.(record),
    setProgressInfo({ progressInfo, success }: Answers & Pick<SyncRecord, "progressInfo">) {
      record.progressInfo = progressInfo;
      success?.();
    },
    setExceptionData({ data, success, failure }: Answers & { data: unknown }) {
      if (!canStore) return failure?.(Exception.create());
      record.exceptionData = data;
      success?.();
    },
    stop() {
      record.isStarted = false;
      stops++;
    },
  } as never;
  vi.spyOn(AppSyncHelper.prototype, "synchronize").mockImplementation((config) => void runs.push(config));
  // Calls back at once, so stopService reaches the manager's stop without waiting for a database.
  vi.spyOn(application, "close").mockImplementation((callback) => callback());
  // With a connection other than WiFi, isSyncAllowed depends on the restriction and the config
  // alone.
  vi.spyOn(Connection, "getType").mockReturnValue(ConnectionTypes.Other);
  // Reads the variable at each call, so a test can bring the connection back midway.
  vi.spyOn(Connection, "isConnected").mockImplementation((callback) => callback(isConnected));
});
afterEach(() => {
  vi.restoreAllMocks();
  restore();
  // A launcher that leaves a timer behind fails here, even if its test has passed.
  expect(clock.pending).toBe(0);
});

test("a run on mobile data needs the user's leave, or their wish", async () => {
  // Only an explicit false in the config lifts the user's restriction. With no config, undefined
  // !== false holds, so the restriction stays and the run is refused.
  const cases: [restricted: boolean, config: object | undefined, runs: number][] = [
    [false, undefined, 1],
    [true, undefined, 0],
    [true, { restrictBackgroundMobileData: true }, 0],
    [true, { restrictBackgroundMobileData: false }, 1],
  ];
  for (const [isRestricted, config, expected] of cases) {
    runs = [];
    launcher = class extends SyncServiceLauncher {};
    record = { isStarted: true, syncSteps: [1, 2], config: config as never };
    currentUserInfo.restrictBackgroundMobileData = isRestricted;
    launcher.synchronize();
    await settled();
    // A refused run stops the service but leaves no exception, as it isn't a failure. An allowed
    // one stays started because the replaced synchronize never ends it.
    expect.soft([runs.length, record.isStarted, record.exceptionData]).toEqual([expected, expected === 1, undefined]);
    if (expected) expect.soft(runs[0]?.syncOptions).toEqual({ syncSteps: [1, 2], ...config });
  }
});

test("only a run that has done everything ends as complete, and the first failure is the one that is told", async () => {
  const ends: [end: (run: FullSyncConfig) => void, isComplete: boolean, exception: string | undefined][] = [
    [(run) => run.success?.(false), true, undefined],
    [(run) => run.success?.(true), false, "Quovane.SyncException"],
    [(run) => run.stopSync?.(), false, undefined],
    [(run) => run.failure?.(Exception.create()), false, "Quovane.Exception"],
  ];
  for (const [end, isComplete, exception] of ends) {
    launcher = class extends SyncServiceLauncher {};
    [record, stops] = [{ isStarted: true }, 0];
    launcher.synchronize();
    await settled();
    end(runs.at(-1) as FullSyncConfig);
    await settled();
    // The run has already ended, so these two late failures must neither replace the stored
    // exception nor stop the service a second time.
    launcher.handleException(NoInternetConnectionException.create());
    launcher.handleException(SyntaxError("closed meanwhile"));
    await settled();
    const stored = record.exceptionData as Record<string, unknown> | undefined;
    expect
      .soft([record.progressInfo?.isComplete ?? false, stored?.["Quovane.ExceptionSerializer:className"], stops])
      .toEqual([isComplete, exception, 1]);
  }
  launcher = class extends SyncServiceLauncher {};
  // When the exception can't be stored, the service has to stop all the same; otherwise the record
  // would say forever that a run is going on.
  [record, canStore] = [{ isStarted: true }, false];
  launcher.handleException(SyntaxError("broken"));
  expect(record).toEqual({ isStarted: false });
});

test("what a script throws by itself ends no run that gets on, but one that waits for it", async () => {
  launcher.synchronize();
  await settled();
  const exception = Exception.create({ message: "a script's" });
  launcher.handleScriptException(exception);
  await clock.advance(299_000);
  // Progress cancels the wait begun by the script's failure, one second before its 300,000
  // milliseconds are up.
  runs.at(-1)?.progress?.();
  await clock.advance(299_000);
  launcher.handleScriptException(exception);
  await clock.advance(299_000);
  // A wait is already pending since 598,000, so this failure doesn't start it anew. It ends at
  // 898,000, one second after this point; a restart would have put it off to 1,197,000.
  launcher.handleScriptException(exception);
  expect(stops).toBe(0);
  await clock.advance(1000);
  expect([stops, record]).toMatchObject([1, { exceptionData: expect.anything() }]);
});

test("without a connection it tries again, twelve times in a row, and gives up when nobody wants it any more", async () => {
  const lose = async () => {
    runs.at(-1)?.failure?.(NoInternetConnectionException.create());
    await settled();
  };
  launcher.synchronize();
  await settled();
  await lose();
  expect(record.progressInfo).toEqual({ message: "Trying to reconnect" });
  // The launcher looks every second and lowers the 300,000 milliseconds by 1000 each time. After
  // 299 looks 1000 are left; the 300th brings them to 0 and begins a run even without a
  // connection.
  await clock.advance(299_000);
  expect(runs.length).toBe(1);
  await clock.advance(1000);
  expect(runs.length).toBe(2);
  isConnected = true;
  // What gets on begins to count anew.
  runs.at(-1)?.progress?.();
  // With the connection back, each loss costs a single look of one second. No progress comes in
  // between, so the attempts climb from 1 to 12, which is still allowed.
  for (let count = 0; count < 12; count++) {
    await lose();
    await clock.advance(1000);
  }
  // The first run, the one after five minutes and the twelve repeats make 14.
  expect([runs.length, record.isStarted]).toEqual([14, true]);
  // The thirteenth loss in a row exceeds the maximum, so the failure is stored and the service
  // stops.
  await lose();
  expect(record).toMatchObject({ isStarted: false, exceptionData: expect.anything() });

  launcher = class extends SyncServiceLauncher {};
  [record, runs] = [{ isStarted: true }, []];
  launcher.synchronize();
  await settled();
  await lose();
  // Someone else has ended the run during the wait. The next look finds that out and stops without
  // a new run or an exception.
  record.isStarted = false;
  await clock.advance(1000);
  // stops isn't reset in this test: one is from giving up above, the other from this launcher.
  expect([runs.length, stops, record.exceptionData]).toEqual([1, 2, undefined]);
});
