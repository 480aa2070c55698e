import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import {
  AuthenticationException,
  CertificateException,
  Exception,
  ServerNotReachableException,
  SyncException,
  SyncExceptionTypes,
} from "#core/failures/exceptions";
import { platform } from "#core/platform/platform";
import { ExceptionSerializer } from "#core/serializing/serializers";
import { application } from "#core/startup/application";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ApplicationMode, SyncSteps } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { mobileProfileManager } from "#database/local/profileManager";
import { SysLogManager } from "#database/usage/sysLogManager";
import { ApplicationInfo } from "#device/facades/applicationInfo";
import { platformInitializer } from "#device/facades/platformInitializer";
import { type SyncRecord, type SyncRun, syncService } from "#device/facades/syncService";
import { router } from "#device/router/router";
import { loginManager } from "#remote/signIn/loginManager";
import { webAppSettings } from "#structure/webAppSettings";
import { override } from "#toolkit/classes/define";
import { enter } from "#toolkit/classes/registry";
import { settled, TestClock } from "../../../tests/clock";
import { useTexts } from "../../../tests/texts";
import { syncManager } from "../queue/syncManager";
import { RunTypes, type SyncConfig } from "../runs/syncRun";
import { AppSyncHelper } from "./appSyncHelper";
import type { SyncRequest } from "./request";
import { checkIsServerUrlAvailable } from "./serverCheck";
import { synchronizeByPlatform } from "./synchronize";

type Told = SyncConfig & Record<string, (value: unknown) => void>;

const clock = new TestClock();
/**
 * Puts the real clock back after the test.
 */
let restore: () => void;
/** What the user sees and what callers hear, in order. */
let heard: string[];
let masks: number;
/** The run in this page. */
let running: Told | undefined;
/**
 * What the service answers when asked about its run; tests change it to play the part of the page
 * in the background.
 */
let record: SyncRecord;
let settings: Record<string, unknown>;
/** The controllers of the entry page. */
let pages: Record<string, object>;

const request: SyncRequest = {
  useCachedSettings: false,
  start: () => heard.push("start"),
  finish: () => heard.push("finish"),
  redirect: () => heard.push("redirect"),
};

beforeEach(() => {
  [heard, masks, running, record] = [[], 0, undefined, { isStarted: false }];
  settings = { MobileApplicationMode: ApplicationMode.Offline, RunMobileSyncInService: true };
  restore = clock.install();
  useTexts();
  platformInitializer.initialize("hybrid");
  // A forced hide drops the masks altogether, an ordinary one takes away just one. A hide without
  // its show leaves -1, which the check after the test notices.
  const hide = ({ force }: { force?: boolean } = {}) => {
    masks = force ? 0 : masks - 1;
  };
  const show = () => {
    masks++;
  };
  const setMessage = (message: string) => heard.push(message);
  enter({ show, showImmediately: show, hide, setMessage, isMasked: () => masks > 0 }, ["Quovane.Mask"]);
  // The box counts as closed at once. A restart that waits for the user to read the message is
  // therefore heard before the finish that the caller reports after showing the box.
  const showException = (exception: Exception, _callback: unknown, _ok: unknown, closed?: () => void) => {
    heard.push(`box: ${exception.getMessage()}`);
    closed?.();
  };
  enter({ showException, showMessage: (message: string) => heard.push(`box: ${message}`) }, ["Quovane.MessageBox"]);
  const notify = (given: string | { message: string }) =>
    heard.push(`notification: ${typeof given === "string" ? given : given.message}`);
  enter({ show: notify }, ["Quovane.Notification"]);
  pages = { MainPage: {} };
  // The pages are looked up at the time of the call, so a test can take the main page away by
  // assigning another object.
  enter({ current: { getController: (name: string) => pages[name] } }, ["Quovane.app.Application"]);
  // Nothing runs here: the configuration is kept, and the test plays the run by calling its
  // callbacks. While it is kept, the module reports itself as running.
  const synchronize = (config: Told) => {
    running = config;
  };
  const fullRun = { synchronize, stop: () => {}, getIsRunning: () => running !== undefined };
  override("Quovane.Sync.AppSyncModule", { statics: fullRun });
  syncService.Manager = {
    getSyncData: ({ success }: { success: (record: SyncRecord) => void }) => success(record),
    // The record is replaced before success is called, so that whoever looks at it from that
    // callback on sees a started run.
    run: ({ syncSteps, isCancelable, success }: SyncRun) => {
      heard.push("in service");
      record = { isStarted: true, syncSteps, isCancelable };
      success?.();
    },
    stopSync: ({ success }: SyncRun) => {
      heard.push("stop");
      record = { isStarted: false };
      success?.();
    },
  } as never;
  vi.spyOn(webAppSettings, "load").mockImplementation(({ failure }) => failure?.(Exception.create()));
  vi.spyOn(applicationUtils, "getSysSettingsValue").mockImplementation(({ code, success }) =>
    success?.(settings[code]),
  );
  // A date that is set, even that of the epoch, stands for a device that has synchronized before;
  // the test of the first synchronization sets it to null.
  Object.assign(currentUserInfo, { applicationRevision: 1, lastSyncDate: new Date(0) });
  platform.isAndroid = true;
});
afterEach(() => {
  syncManager.clearQueue();
  vi.restoreAllMocks();
  restore();
  // Tests that end with a mask still up set the count back to 0 themselves, or this would fail.
  expect([clock.pending, masks, SysLogManager.disableLog]).toEqual([0, 0, false]);
});

async function synchronize(more: SyncRequest = {}): Promise<void> {
  synchronizeByPlatform({ ...request, ...more });
  await settled();
}
/**
 * The configuration is let go before its callback is called, since the end of one run may begin
 * the next from the queue. Clearing it afterwards would lose the one just captured.
 */
async function endRun(how: "success" | "failure" | "stopSync", result?: unknown): Promise<void> {
  const config = running;
  running = undefined;
  config?.[how]?.(result as never);
  await settled();
}
/** The page in the background is done, by the time of the next look at it. */
async function endService(end: Partial<SyncRecord>): Promise<void> {
  Object.assign(record, { isStarted: false, ...end });
  await clock.advance(500);
}

test("where a synchronization runs depends on the device, the mode and the server's setting", async () => {
  const cases: [more: object, settings: object, where: string[]][] = [
    [{}, {}, ["in service", "start"]],
    [{}, { RunMobileSyncInService: false }, ["start", "here"]],
    [{}, { MobileApplicationMode: ApplicationMode.Online }, ["start", "here"]],
    [{ runType: RunTypes.Service }, { RunMobileSyncInService: false }, ["start"]],
  ];
  for (const [more, changed, where] of cases) {
    heard = [];
    // The defaults are set again before the case's own values, so that no case inherits the
    // settings of the one before.
    Object.assign(settings, { MobileApplicationMode: ApplicationMode.Offline, RunMobileSyncInService: true }, changed);
    await synchronize({ ...more, redirect: null });
    if (running) heard.push("here");
    expect(heard).toEqual(where);
    // Ended before the next case, which would otherwise meet a run that is still under way.
    if (running) await endRun("success", false);
    else if (record.isStarted) await endService({});
  }
  platform.isAndroid = false;
  await synchronize({ redirect: null });
  expect(running).toBeDefined();
  await endRun("stopSync");
});

// The first request stops the run it finds and starts one that may not be stopped, so the second
// request changes nothing: one "stop", one "in service" and one "start" are heard. Once the record
// is marked as cancelable, a further request replaces that run too.
test("a second synchronization takes the place of one that may be stopped, and leaves any other alone", async () => {
  record = { isStarted: true, isCancelable: true };
  await synchronize({ isCancelable: false });
  await synchronize();
  expect(heard).toEqual(["stop", "in service", "start"]);
  Object.assign(record, { isCancelable: true });
  await synchronize({ finish: () => heard.push("second finish") });
  expect(heard.slice(3)).toEqual(["stop", "in service", "start"]);
  // Two requests have been waiting, the replaced one and its successor. The single end gives one
  // notification, but each request hears its own finish.
  await endService({ progressInfo: { message: "", isComplete: true } });
  expect(heard.slice(6)).toEqual(["notification: Synchronization complete", "finish", "second finish"]);

  Object.assign(settings, { RunMobileSyncInService: false });
  record = { isStarted: false, isCancelable: true };
  await synchronize();
  const first = running;
  await synchronize();
  // Nine entries were heard before this part. The same configuration is still captured and "start"
  // came once, so the second request has begun nothing.
  expect([heard.slice(9), running === first]).toEqual([["start"], true]);
  await endRun("stopSync");
});

test("a run in this page shows its progress, keeps the user there, and frees them however it ends", async () => {
  settings.RunMobileSyncInService = false;
  const locked = vi.spyOn(router, "lockBack");
  const conflicts = vi
    .spyOn(mobileProfileManager, "saveData")
    .mockImplementation(({ success }) => success?.({} as never));
  await synchronize();
  // The beginning carries no number of finished items, which reads as 0 from 10. The next event
  // brings just the 3; name and total come from what was remembered at the beginning.
  running?.synchronizationBegin?.({ syncStep: SyncSteps.ExportData, itemName: "Contact", itemCount: 10 });
  running?.itemSynchronized?.({ itemsSynchronized: 3 });
  expect(masks).toBe(1);
  await endRun("success", true);
  expect(conflicts).toHaveBeenCalledWith(expect.objectContaining({ key: "showSyncConflicts", value: true }));
  expect(heard).toEqual([
    ...["start", "Export data (Contact)<br>0 from 10", "Export data (Contact)<br>3 from 10"],
    ...["finish", "redirect"],
  ]);
  masks = 0;

  heard = [];
  await synchronize();
  await endRun("stopSync");
  await synchronize();
  // With the structure already completed, the failure that follows also leads to a restart once
  // its message is closed, whereas the stopped run before it just finishes.
  running?.synchronizationStepCompleted?.({ syncStep: SyncSteps.Structure });
  await endRun("failure", Exception.create({ message: "broken" }));
  expect(heard).toEqual(["start", "finish", "start", "box: broken", "redirect", "finish"]);
  // Three runs, and each locks the way back at its start and frees it at its end, whether it
  // succeeded, was stopped or failed.
  expect(locked.mock.calls.flat()).toEqual([true, false, true, false, true, false]);
  masks = 0;
});

// Without the check for a started run both requests are accepted, and the second waits in the
// queue. When the first run ends, the second request is already the later one, yet "first" must be
// heard: the end belongs to the request that was handed along, not to the latest.
test("each request hears of its own end", async () => {
  settings.RunMobileSyncInService = false;
  await synchronize({ checkIfSyncStarted: false, redirect: null, finish: () => heard.push("first") });
  await synchronize({ checkIfSyncStarted: false, redirect: null, finish: () => heard.push("second") });
  await endRun("success", false);
  await endRun("success", false);
  expect(heard.filter((text) => text !== "Restarting the application")).toEqual(["start", "start", "first", "second"]);
});

// Each case gives what the record says at the end, what the request asked for, and what is then
// heard. A void page gets the box and a restart instead of a notification, because the user has
// nothing there to go on with.
test("the end of a run in the background is told as what it was", async () => {
  const failed = (message: string) => ({ exceptionData: ExceptionSerializer.serialize(Exception.create({ message })) });
  const cases: [end: Partial<SyncRecord>, more: SyncRequest, told: string[]][] = [
    [{ progressInfo: { message: "", isComplete: true } }, {}, ["notification: Synchronization complete", "finish"]],
    [{ progressInfo: { message: "", isComplete: true } }, { ignoreNotifications: true }, ["finish"]],
    // Stopped, forbidden, killed, or failed without being able to say so
    [{}, {}, ["finish"]],
    [failed("broken"), {}, ["notification: Synchronization error", "finish"]],
    [failed("broken"), { ignoreNotifications: true }, ["finish"]],
    [failed("broken"), { isPageVoid: true }, ["box: broken", "redirect", "finish"]],
  ];
  for (const [end, more, told] of cases) {
    await synchronize(more);
    // Emptied after the start, so that just the end is compared.
    heard = [];
    await endService(end);
    expect.soft(heard).toEqual(told);
  }
  masks = 0;
});

// Signing in succeeds at once here. The failed run is therefore followed by another "in service"
// but no second "start", and "finish" comes once, after the run that went through.
test("the first synchronization in the background keeps the user waiting, and goes on after a new sign-in", async () => {
  Object.assign(currentUserInfo, { lastSyncDate: null });
  vi.spyOn(application, "handleAuthenticationFailure").mockImplementation(({ success }) => success?.());
  loginManager.AuthType = "Extended" as never;
  await synchronize();
  record.progressInfo = { message: "Loading structure" };
  await clock.advance(500);
  expect(masks).toBe(1);
  await endService({ exceptionData: ExceptionSerializer.serialize(AuthenticationException.create()) });
  await endService({});
  expect(heard).toEqual(["in service", "start", "Loading structure", "in service", "finish", "redirect"]);
  masks = 0;
});

// Without a main page there is nothing to work with meanwhile, so the mask stays up. The two
// rounds begin differently, one with a new run and one with a run already under way, which is why
// just the last two entries are compared. A conflict ends like a success.
test("who has just signed in waits for the run in the background, whoever began it, and goes on also with conflicts", async () => {
  vi.spyOn(mobileProfileManager, "saveData").mockImplementation(({ success }) => success?.({} as never));
  pages = {};
  const conflict = SyncException.create({ type: SyncExceptionTypes.ExportConflict });
  for (const isStarted of [false, true]) {
    heard = [];
    record = { isStarted };
    await synchronize();
    expect(masks).toBe(1);
    await endService({ exceptionData: ExceptionSerializer.serialize(conflict) });
    expect(heard.slice(-2)).toEqual(["finish", "redirect"]);
    masks = 0;
  }
});

// An address that is listed without an exception can be reached, one listed with an exception
// fails with it, and one that isn't listed counts as not reachable.
test("a server is tried with the other scheme only where the user left that open", async () => {
  let answering: Record<string, Exception | undefined>;
  const asked: string[] = [];
  vi.spyOn(ApplicationInfo, "validateUrl").mockImplementation(({ url, success, failure }) => {
    asked.push(url);
    if (url in answering && !answering[url]) success?.(url);
    else failure?.(answering[url] ?? ServerNotReachableException.create());
  });
  const check = (url: string) =>
    new Promise((resolve) => checkIsServerUrlAvailable({ url, callback: (...found) => resolve(found) }));
  answering = { "http://a.example/": undefined };
  expect([await check(" A.example "), await check("https://a.example")]).toEqual([
    [true, "http://a.example/"],
    [false],
  ]);
  // The address without a scheme was tried with https and then http; the one with https was tried
  // once, as given.
  expect(asked).toEqual(["https://a.example/", "http://a.example/", "https://a.example/"]);
  answering = { "https://b.example/": CertificateException.create() };
  expect([await check("b.example"), await check("a b?")]).toEqual([[false], [false, "a b?"]]);
  // A refused certificate doesn't lead on to http, and the address with a space is turned down
  // without being asked for at all.
  expect(asked.slice(3)).toEqual(["https://b.example/"]);
  heard = [];
});

// An unknown total gives a plain number of records, or nothing when that is unknown too, while a
// total of 0 is known and reads "0 from 0". Batch export and merging show no count although one is
// given.
test("progress texts count what is known, and name a file's record", () => {
  const helper = AppSyncHelper.create();
  const { ImportData, ImportFile, BatchExportData, MergeData } = SyncSteps;
  const read = (step: number, total: number | undefined, given: object) =>
    helper.getItemProgressMessage(given, "Contact", total, step as never);
  expect([
    read(ImportData, undefined, { itemsSynchronized: 200 }),
    read(ImportData, undefined, {}),
    read(ImportData, 0, {}),
    read(ImportFile, 2, { itemsSynchronized: 1, additionalInfo: "<b>.pdf" }),
    read(BatchExportData, 5, { itemsSynchronized: 1 }),
    read(MergeData, undefined, { itemsSynchronized: 5 }),
  ]).toEqual([
    "Importing data (Contact)<br>200 records",
    "Importing data (Contact)<br>",
    "Importing data (Contact)<br>0 from 0",
    "Importing files (Contact)<br>1 from 2<br><b>.pdf",
    "Export data",
    "Synchronization<br>",
  ]);
  const items = [{ itemName: "A", itemsSynchronized: 1 }, { itemName: "B" }];
  expect(helper.getProgressMessage({ syncStep: ImportData, items })).toBe(
    "Importing data (A)<br>1 records<br>Importing data (B)<br><br>",
  );
  // Replacing the method on the instance is enough to change the finished text, and the count is
  // still added behind it.
  helper.getSyncStepMessage = (itemName) => `Bringing ${itemName}`;
  expect(read(ImportData, 2, {})).toBe("Bringing Contact<br>0 from 2");
});
