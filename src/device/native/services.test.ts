/*
 * Runs the device facades against a pretended phone and checks what they ask of it and what
 * callers hear back. `start` replaces the environment with a host that records each call in
 * `calls` and replies from `answers`, then initializes the platform for the chosen system. Each
 * test begins on Android with no prepared answers, and some start again as iOS or switch the
 * initializer to a page without the phone. A few tests bypass the host and put a stub in place of
 * a global plugin, a manager or the Ajax class. The clock is a test clock, so polling moves only
 * when a test advances it.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { Exception } from "#core/failures/exception";
import { platform } from "#core/platform/platform";
import { application } from "#core/startup/application";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { Analytics } from "#device/facades/analytics";
import { ApplicationInfo } from "#device/facades/applicationInfo";
import { AppStore } from "#device/facades/appStore";
import { localNotification } from "#device/facades/background";
import { Calendar } from "#device/facades/calendar";
import { ClientCertificateManager } from "#device/facades/clientCertificateManager";
import { Connection } from "#device/facades/connection";
import { DataRecovery, NativeServices, SocialSharing } from "#device/facades/nativeServices";
import { nativeUtils } from "#device/facades/nativeUtils";
import { platformInitializer } from "#device/facades/platformInitializer";
import { locationService, taskScheduler } from "#device/facades/scheduledServices";
import { AuthEngine, cookie, externalLoginPage } from "#device/facades/signInServices";
import { statusBarManager } from "#device/facades/statusBarManager";
import { syncService } from "#device/facades/syncService";
import { TelephonyManager } from "#device/facades/telephony";
import { promised } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { type Environment, replaceEnvironment } from "#toolkit/environment";
import { settled, TestClock } from "../../../tests/clock";
import { useTexts } from "../../../tests/texts";

/** What the phone answers, by service and action; anything else succeeds without a value. */
let answers: Record<string, { value?: unknown; failure?: unknown }>;
/**
 * Holds the host calls in order as text: `service.action`, followed by the arguments as JSON when
 * there are some.
 */
let calls: string[];
/**
 * Does nothing at first, because `start` calls it before an environment has been replaced.
 */
let restore = () => {};
const clock = new TestClock();

const phones = { Android: "Android 14; Mobile", iOS: "iPhone; CPU iPhone OS 17_2 like Mac OS X" };
function start(name: keyof typeof phones): void {
  // Undoes the previous replacement first, so a second start within a test doesn't pile one
  // environment on another and a single restore at the end is enough.
  restore();
  const callHost: Environment["callHost"] = (success, failure, service, action, args) => {
    const name = `${service}.${action}`;
    calls.push(args.length > 0 ? `${name} ${JSON.stringify(args)}` : name);
    // The key alone decides: a `failure` that is present but undefined still counts as a failure,
    // and an action without an entry succeeds with undefined.
    const answer = answers[name] ?? {};
    // The reply waits for a microtask, so callers see it after their call has returned, never
    // during it.
    queueMicrotask(() => ("failure" in answer ? failure?.(answer.failure) : success?.(answer.value)));
  };
  restore = replaceEnvironment({
    ...clock.parts,
    callHost,
    userAgent: phones[name],
    deviceEvents: new EventTarget(),
  });
  // Has to follow the replacement, since the system is told by the new user agent.
  platform.init();
  platformInitializer.initialize("hybrid");
  // Emptied last, so calls made while starting up don't appear in what a test compares.
  calls = [];
}

beforeEach(() => {
  useTexts();
  // What fails here is no news for anybody.
  vi.spyOn(Analytics, "trackEvent").mockImplementation(() => {});
  // Comes before `start`, because a host call made while starting already looks in here.
  answers = {};
  start("Android");
});
afterEach(() => restore());

test("each system is asked only what it knows", async () => {
  answers = {
    "QVNativeUtils.hasNetworkConnection": { value: false },
    "QVApplicationInfo.getSystemFeatures": { value: { telephony: false } },
  };
  // Asks the same questions on both systems, so the two expectations differ only by what the
  // system can do.
  const ask = async () => {
    await promised<void>((config) => ApplicationInfo.initializeSystemFeatures(config));
    nativeUtils.log({ message: "a", description: "b" });
    for (const style of [true, "light"]) statusBarManager.setContentStyle(style);
    return [
      await new Promise((answer) => Connection.isConnected(answer)),
      ApplicationInfo.getIsSystemFeatureEnabled("telephony"),
      calls,
    ];
  };
  // On Android the plugin's own false comes through for the network and telephony, while the log
  // and the status bar leave no call.
  expect(await ask()).toEqual([
    false,
    false,
    ["QVApplicationInfo.getSystemFeatures", "QVNativeUtils.hasNetworkConnection"],
  ]);
  start("iOS");
  // The prepared answers still say false, but iOS isn't asked: connection and telephony both count
  // as present. A style of true gives the default look, "light" the light one.
  expect(await ask()).toEqual([
    true,
    true,
    ['QVNativeUtils.log ["a","b"]', "QVStatusBar.styleDefault", "QVStatusBar.styleLightContent"],
  ]);
});

test("failures say which service and operation failed; what is only nice to have fails for nobody", async () => {
  const failure = { failure: "broken" };
  answers = {
    "QVApplicationInfo.getVersion": failure,
    "QVApplicationInfo.validateUrl": { failure: { code: 2 } },
    "QVNativeUtils.getDisplayCutout": failure,
    "QVNativeUtils.getCertificatePaths": failure,
    "QVShare.share": failure,
    "QVDataRecoveryPlugin.restoreRecord": failure,
    "QVServicesPlugin.MainMenuService_logout": failure,
    "QVCookie.get": { failure: { code: 3 } },
    "QVExternalLoginPage.open": failure,
    "QVAuthEnginePlugin.login": failure,
  };
  // Reduces an outcome to text: "done" for success, otherwise the message of the exception.
  const fails = (work: Promise<unknown>) => work.then(() => "done").catch((exception) => exception.getMessage());
  // Shows up below as the last argument of the restore call, though the request doesn't give a
  // revision.
  currentUserInfo.applicationRevision = 4;
  // The outcomes show how much each path tells. The cutout is "done" because its failure is only
  // logged, and the certificate paths name the operation but not the native text. Recovery,
  // sign-out and sign-in say just "broken", as their errors go through the exception parser, while
  // the cookie's record appears as JSON.
  expect([
    await fails(promised<void>((config) => ApplicationInfo.initialize(config))),
    await fails(promised<string>((config) => ApplicationInfo.validateUrl({ url: "https://s/", ...config }))),
    await fails(nativeUtils.getDisplayCutout()),
    await fails(promised<string[]>((config) => nativeUtils.getCertificatePaths(config))),
    await fails(SocialSharing.share("text")),
    await fails(DataRecovery.restoreRecord({ modelName: "Contact", recordId: "1" })),
    await fails(promised<void>((config) => NativeServices.logout(config))),
    await fails(promised<string>((config) => cookie.get({ url: "https://s/", name: "a", ...config }))),
    await fails(promised<void>((config) => externalLoginPage.open(config))),
    await fails(promised<void>((config) => AuthEngine.login(config))),
  ]).toEqual([
    'Error while calling method "getVersion" of plugin "QVApplicationInfo": Error getting application version',
    expect.stringMatching(/^Server connection requires valid SSL certificates/),
    "done",
    'Error while calling method "getCertificatePaths" of plugin "QVNativeUtils"',
    'Error while calling method "share" of plugin "SocialSharing": broken',
    "broken",
    "broken",
    'Error while calling method "get" of plugin "QVCookie": {"code":3}',
    'Error while calling method "open (error callback)" of plugin "QVExternalLoginPage": broken',
    "broken",
  ]);
  expect(calls).toContain('QVDataRecoveryPlugin.restoreRecord ["Contact","1",4]');
  // When the version fails, initialization stops there: the version stays null and the properties
  // aren't asked for.
  expect([ApplicationInfo.Version, calls.includes("QVApplicationInfo.getApplicationProperties")]).toEqual([
    null,
    false,
  ]);
  // The caller gives only the address; the second argument is added on the way.
  expect(calls).toContain('QVApplicationInfo.validateUrl ["https://s/",30000]');
});

test("a certificate that doesn't open is told from one that can't be installed", async () => {
  const install = () =>
    promised<void>((answers) =>
      ClientCertificateManager.install({ filePath: "a.pfx", password: "secret", ...answers }),
    );
  // The last argument is the failure callback. `failure` is read when the stub is called, so
  // changing the variable between installs changes the reply.
  const face = { registerAuthenticationCertificate: vi.fn((...args) => args.at(-1)(failure)) };
  let failure: unknown = 1;
  vi.stubGlobal("QVClientCertificatePlugin", face);
  // The number 1 is reported as a wrong password, whereas the text further down is kept as the
  // native message of a plugin exception.
  await expect(install()).rejects.toMatchObject({ message: "Certificate password is incorrect" });
  failure = "no room";
  const exception = await install().catch((exception) => exception);
  expect(exception.getMessage()).toBe(
    'Error while calling method "registerAuthenticationCertificate" of plugin "QVClientCertificatePlugin": no room',
  );
  // Only file and password are compared, because callbacks follow them.
  expect(face.registerAuthenticationCertificate.mock.lastCall?.slice(0, 2)).toEqual(["a.pfx", "secret"]);
});

test("a server is alive when it says exactly so", async () => {
  currentUserInfo.serverUrl = "https://s/";
  const outcomes: unknown[] = [];
  // Just the first pair is alive: "True" fails by its capital letter, and 204 fails although its
  // text is right.
  for (const [status, responseText] of [
    [200, "true"],
    [200, "True"],
    [204, "true"],
  ]) {
    // Defined anew for each pair, so that each ping meets its own status and text.
    define("Quovane.Ajax", {
      singleton: true,
      request: ({ url, success }: { url: string; success: (answer: object) => void }) => {
        outcomes.push(url);
        success({ status, responseText });
      },
    });
    Connection.ping({ success: () => outcomes.push("alive"), failure: () => outcomes.push("dead") });
  }
  const url = "https://s/ServiceModel/MsgUtilService.svc/Ping";
  expect(outcomes).toEqual([url, "alive", url, "dead", url, "dead"]);
});

test("a run in the background is followed until it ends, and asked to stop only while it goes on", async () => {
  // Each question takes one record away: two running ones give two reports of progress, the third
  // ends the run. Once the list is empty, the stub says that nothing runs.
  const records = [{ isStarted: true }, { isStarted: true }, { isStarted: false }];
  const heard: unknown[] = [];
  syncService.Manager = {
    getSyncData: ({ success }: { success: (record: object) => void }) =>
      success(records.shift() ?? { isStarted: false }),
    stopSync: () => heard.push("stop"),
  } as never;
  syncService.observeProgress({ progress: () => heard.push("progress"), finish: () => heard.push("finish") });
  await clock.advance(5000);
  // No record is left, so the run counts as over: success is called at once and the manager isn't
  // told to stop.
  syncService.stopSync({ success: () => heard.push("nothing to stop") });
  await settled();
  // One running record is enough for the next stop to reach the manager, even with null for a
  // config.
  records.push({ isStarted: true });
  syncService.stopSync(null);
  await settled();
  expect(heard).toEqual(["progress", "progress", "finish", "nothing to stop", "stop"]);
  // A timer left here would mean that the polling outlives the run.
  expect(clock.pending).toBe(0);
});

test("what both pages share of a run comes as a record or as JSON; one that can't be read is a failure", async () => {
  const outcomes: unknown[] = [];
  // A record and its JSON text are both read; the word "gone" and a missing value are both
  // failures.
  for (const answer of [{ value: { isStarted: true } }, { value: '{"isStarted":true}' }, { value: "gone" }, {}]) {
    answers["QVSyncService.getSyncData"] = answer;
    outcomes.push(await promised((config) => syncService.isSyncStarted(config)).catch(() => "failed"));
  }
  answers["QVSyncService.run"] = { failure: "no room" };
  const run = { progressInfo: { message: "Go" }, syncSteps: [1], syncOptions: { exportOnly: true } };
  await promised<void>((config) => syncService.run({ ...run, ...config })).catch((e) => outcomes.push(e.getMessage()));
  // The failed run says "no room" alone, because this service passes on the native text without
  // naming the plugin.
  expect(outcomes).toEqual([true, true, "failed", "failed", "no room"]);
  // The comparison is of JSON text, so the order of the keys matters. The options that weren't
  // given are undefined and drop out of the JSON, and `syncOptions` travels as `config`.
  const options = { notificationCaption: "", syncSteps: [1], config: { exportOnly: true } };
  expect(calls.at(-1)).toBe(`QVSyncService.run ${JSON.stringify([run.progressInfo, options])}`);
});

test("the phone's calendar fails for nobody but who makes one, and a store that can't be asked says so", async () => {
  const ask = () =>
    Promise.all([
      new Promise((callback) => Calendar.hasReadWritePermission({ callback })),
      new Promise((callback) => Calendar.getCalendarsList({ callback })),
      promised((config) => Calendar.createCalendar({ name: "Visits", ...config })).catch((error) => error),
      promised((config) => AppStore.checkForUpdate(config)).catch((error) => error.getMessage()),
    ]);
  answers = {
    "QVCalendar.hasReadWritePermission": { value: true },
    "QVCalendar.listCalendars": { value: [{ name: "Home" }] },
    "QVCalendar.createCalendar": { value: 7 },
    "QVAppStore.checkForUpdate": { value: true },
  };
  expect(await ask()).toEqual([true, [{ name: "Home" }], 7, true]);
  // The same four questions now fail, which shows who is told.
  for (const name of Object.keys(answers)) answers[name] = { failure: "broken" };
  const refusal = 'Error while calling method "checkForUpdate" of plugin "QVAppStore": ';
  // Permission falls back to false and the list to empty; making a calendar rejects with the bare
  // native error, and the store names its plugin.
  expect(await ask()).toEqual([false, [], "broken", `${refusal}broken`]);
  // Without the phone's managers the two quiet questions keep their fallbacks, while the other two
  // fail with exceptions.
  platformInitializer.initialize("webkit");
  expect(await ask()).toEqual([false, [], expect.any(Exception), expect.stringContaining("not available")]);
});

test("a call begins when it is dialled and ends when the user is back", () => {
  const heard: string[] = [];
  const listeners = { callstarted: () => heard.push("started"), callfinished: () => heard.push("finished") };
  // A device without telephony does nothing: neither the listeners nor the host hear of the call
  // to 112.
  ApplicationInfo.Features = { telephony: false };
  TelephonyManager.create({ listeners }).call("112");
  ApplicationInfo.Features = { telephony: true };
  TelephonyManager.create({ listeners }).call("1 12");
  // The second resume belongs to no call, so "finished" is heard once.
  for (const name of ["pause", "resume", "resume"]) application.fire(name);
  // The space in "1 12" is gone from the address that is opened.
  expect([heard, calls]).toEqual([["started", "finished"], ['QVApplication.openAddress ["tel:112",true]']]);
});

test("a notification is cancelled by its identifier, whichever way it is given", async () => {
  answers["QVLocalNotification.isScheduled"] = { value: true };
  const heard: unknown[] = [];
  // A bare identifier and a record with `id` must reach the phone alike, as a single argument.
  localNotification.cancel(7);
  localNotification.isScheduled({ id: 8, callback: (isScheduled: boolean) => heard.push(isScheduled) });
  await settled();
  expect([calls, heard]).toEqual([["QVLocalNotification.cancel [7]", "QVLocalNotification.isScheduled [8]"], [true]]);
});

test.each(["Android", "iOS"] as const)("what runs at intervals is for Android to do, here %s", async (system) => {
  start(system);
  // This failure is met only on Android; on iOS the run ends as "done", since the plugin isn't
  // called.
  answers = { "QVLocationService.run": { failure: { code: 7 } } };
  const tracked = promised<void>((config) =>
    locationService.run({ interval: 300_000, notificationCaption: "Tracking", ...config }),
  );
  const outcome = await tracked.then(
    () => "done",
    (exception) => exception.getMessage(),
  );
  // The name 0 is falsy on purpose of the check: it has to arrive as 0 and not be dropped as
  // missing.
  taskScheduler.add({ name: 0, interval: 900_000, params: { syncSteps: [1, 2] } });
  taskScheduler.remove({ name: 0 });
  locationService.stop();
  await settled();
  const asked = [
    'QVLocationService.run [300000,"Tracking"]',
    'QVTaskScheduler.add [0,900000,{"syncSteps":[1,2]}]',
    "QVTaskScheduler.remove [0]",
    "QVLocationService.stop",
  ];
  // Leaves out what the file logger writes. The filter also makes a copy, so the calls without a
  // config below don't change what is compared.
  const services = calls.filter((call) => !call.startsWith("QVFileLogger"));
  // Nothing has to be said.
  for (const ask of ["add", "remove"] as const) taskScheduler[ask]();
  locationService.run();
  expect([outcome.includes('{"code":7}'), services]).toEqual(system === "Android" ? [true, asked] : [false, []]);
});
