/*
 * Runs the startup singleton against services redefined for the tests, which write requests into
 * one list, so that an expectation checks both what happened and in which order. The list and the
 * open-box flag are reset before each test, but the module that catches errors keeps its handler,
 * the errors already told and whether the page was touched. The order of the tests therefore
 * counts: the restart test needs a page that nobody has touched yet.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { Exception } from "#core/failures/exception";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { define } from "#toolkit/classes/define";
import { root } from "#toolkit/classes/registry";
import { environment, replaceEnvironment } from "#toolkit/environment";
import { application } from "./application";
import { startup } from "./startup";

const manager = (name: string, operations: object) => define(name, { singleton: true, ...operations });
let steps: unknown[];
/** Presses the button of the box. */
let accept: () => void;
/**
 * Shared by all tests, because the listeners are attached only with the first handler; a fresh
 * target for each test would hear nothing after that.
 */
const windowEvents = new EventTarget();
let restore: () => void;

beforeEach(() => {
  steps = [];
  // A test may end with its box still open, and then the next error would show none.
  root.IsShowingError = false;
  Object.assign(currentUserInfo, { lastSyncDate: null, isDevMode: false });
  restore = replaceEnvironment({ windowEvents, reload: () => steps.push("reload") });
  manager("Quovane.MessageBox", {
    showException(exception: Exception, _callback: null, ok: { handler(): void } | null, hideCallback?: () => void) {
      steps.push(exception.getMessage());
      // An error that calls for a restart passes a button handler; a lasting one passes null and a
      // callback for closing.
      accept = () => (ok?.handler ?? hideCallback)?.();
    },
  });
  manager("Quovane.MobileSettingsManager", {
    save: ({ data }: { data: Record<string, unknown> }) => steps.push(["save", data.Login, data.CultureName]),
  });
  manager("Quovane.ApplicationUtils", { isAppSynchronized: () => currentUserInfo.lastSyncDate !== null });
  const unmask = () => steps.push("unmask");
  manager("Quovane.Mask", { show: () => steps.push("mask"), hide: unmask, uncover: unmask });
  manager("Quovane.Sql.DBExecutor", {
    destroy(callback: () => void) {
      steps.push("stop");
      callback();
    },
  });
  manager("Quovane.Sql.DBEngine", {
    closeDatabase({ success }: { success: () => void }) {
      steps.push("close");
      success();
    },
  });
});
afterEach(() => {
  restore();
  root.SysSettings = {};
});

const fail = (message: string, error?: unknown) => startup.onWindowError(message, "a.js", 3, 7, error);

test("a page that names no controllers and views has none", () => {
  define("Quovane.app.Application", { construct: ({ controllers, views }) => steps.push(controllers, views) });
  startup.launchApplication({ launch: () => {}, controllerNames: null });
  expect(steps).toEqual([[], []]);
});

test("one box at a time; its button closes the database and starts the page anew", () => {
  fail("first");
  fail("second");
  accept();
  // The second error only uncovers the screen, as the box is open; the steps from the mask to the
  // reload follow the button.
  expect(steps).toEqual(["unmask", "first", "unmask", "mask", "stop", "close", "unmask", "reload"]);
  expect(root.IsShowingError).toBe(false);
});

test("with the server's error log on, a synchronized application shows nothing but to developers", () => {
  root.SysSettings = { EnableMobileErrorLog: "true" };
  fail("before the first synchronization");
  accept();
  currentUserInfo.lastSyncDate = new Date();
  // With the log on and a date set, both conditions for silence hold, until developer mode
  // overrides them.
  fail("quiet");
  currentUserInfo.isDevMode = true;
  fail("for developers");
  expect(steps.filter((step) => /before|quiet|for/.test(String(step)))).toEqual([
    "before the first synchronization",
    "for developers",
  ]);
});

test("a start anew that ends in the same error isn't followed by another, since nobody would get past the box", () => {
  const kept = new Map<string, string>();
  replaceEnvironment({
    sessionStorage: { getItem: (key) => kept.get(key) ?? null, setItem: (key, text) => void kept.set(key, text) },
  });
  const failAndAccept = (message: string) => {
    steps = [];
    fail(message);
    accept();
    return steps.filter((step) => !/mask|stop|close/.test(String(step)));
  };
  // The first round stores "begins" as the cause of the restart. The second finds the same text,
  // so its button only closes the box. "goes on" differs from the stored cause and restarts again.
  expect(["begins", "begins", "goes on"].map(failAndAccept)).toEqual([
    ["begins", "reload"],
    ["begins"],
    ["goes on", "reload"],
  ]);
});

test("what scripts of the configuration throw by themselves keeps nobody from the page, nor do failures that nobody expects", () => {
  manager("Quovane.AppDirectoryStructure", { ApplicationStructureDirectoryPath: "/Data/AppStructure" });
  startup.subscribeWindowOnError();
  const script = "/Data/AppStructure/rev_1/src/A.js";
  const failEach = () => {
    steps = [];
    for (const file of [script, "/client.js"]) {
      // The handler is given a.js as the file each time; only the stack tells whose script failed.
      fail(file, Object.assign(new Error(), { stack: `Error\n  at http://a/files${file}:1:2` }));
      if (root.IsShowingError) accept();
    }
    fail("lost", Exception.create({ message: "no connection" }));
    if (root.IsShowingError) accept();
    startup.onWindowError("no answer", "", 0, 0, "no answer");
    if (root.IsShowingError) accept();
    return steps.filter((step) => !/mask|stop|close/.test(String(step)));
  };
  const own = ["/client.js", "reload"];
  const ofMaps = () =>
    fail("maps", Object.assign(new Error(), { stack: "Error\n at https://maps.example/api.js:1:2" }));
  // Before a touch, the configured script and the bare text are passed over without being marked
  // as told, so both can still be shown later.
  expect(failEach()).toEqual([...own, "no connection"]);
  currentUserInfo.isDevMode = true;
  fail("at the start", Object.assign(new Error(), { stack: `Error\n  at http://a/files${script}:1:2` }));
  accept();
  expect(steps.at(-1)).toBe("at the start");
  currentUserInfo.isDevMode = false;
  ofMaps();
  windowEvents.dispatchEvent(new Event("pointerdown"));
  // After the touch they get their box. "no connection" is a lasting error and was told already,
  // so it is missing, while the client's own error leads to a restart every time.
  expect(failEach()).toEqual([script, ...own, "no answer"]);
  ofMaps();
  accept();
  expect(steps.slice(-2)).toEqual(["unmask", "maps"]);
  expect(failEach()).toEqual(own);
  steps = [];
  ofMaps();
  // Told already, it gets no box, but the mask is hidden by force for whoever waits behind it.
  expect(steps).toEqual(["unmask"]);
});

test("an uncaught error tells where it happened and what caused it", () => {
  const exception = startup.getUncaughtException("Uncaught x", "a.js", 3, new TypeError("x"));
  expect(exception).toMatchObject({ uri: "a.js", line: 3 });
  expect(exception.innerException?.getMessage()).toBe("x");
  const stray = Exception.create({ message: "went astray" });
  expect(startup.getUncaughtException("Uncaught [object]", "", 0, stray).getMessage()).toBe("went astray");
});

test("errors of scripts and of asynchronous functions are told, and a browser's notes are none", () => {
  startup.subscribeWindowOnError();
  const raise = (name: string, data: object) => windowEvents.dispatchEvent(Object.assign(new Event(name), data));
  raise("error", { message: "ResizeObserver loop completed with undelivered notifications." });
  raise("unhandledrejection", { reason: new TypeError("x") });
  accept();
  steps = [];
  raise("unhandledrejection", { reason: Exception.create({ message: "not saved" }) });
  raise("error", { message: "Uncaught y" });
  // "Uncaught y" has neither file nor error object, so it counts as coming from another's script
  // and gets through because an earlier test touched the page. The box of "not saved" is still
  // open, so it adds just an unmask.
  expect(steps).toEqual(["unmask", "not saved", "unmask"]);
});

test("several properties of the user are set in the order of their names and saved once", () => {
  startup.updateCurrentUserInfo(["login", "cultureName"], ["ann", "de-DE"]);
  startup.updateCurrentUserInfo("login", "bob");
  // The culture set by the first call stays in the user's data, so the second save carries it too.
  expect(steps).toEqual([
    ["save", "ann", "de-DE"],
    ["save", "bob", "de-DE"],
  ]);
});

test("the camera's pause and the resume after it are no events of the application", () => {
  const heard: string[] = [];
  for (const name of ["pause", "resume", "online"]) application.on(name, (event: Event) => heard.push(event.type));
  const raise = (...names: string[]) => {
    for (const name of names) environment.deviceEvents.dispatchEvent(new Event(name));
  };
  application.suspendNextPauseEvent();
  // The first two pauses are both silent, since only a resume clears the flag; that resume is
  // swallowed too, and the next pair is heard.
  raise("pause", "pause", "online", "resume", "pause", "resume");
  expect(heard).toEqual(["online", "pause", "resume"]);
});
