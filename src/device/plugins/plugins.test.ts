/*
 * Checks the faces of the native services against a host that merely records what it is asked.
 * Each entry in `calls` keeps the callbacks beside the service, action and arguments, so a test
 * can play the native side by calling success or failure itself. Importing the bridge puts the
 * faces on the global object, where `plugin` finds them. Keyboard events go to a local target
 * instead of the real window.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { replaceEnvironment } from "#toolkit/environment";
import { callPlugin, plugin } from "./bridge";

type Callback = ((value?: unknown) => void) | null | undefined;

const calls: { success: Callback; failure: Callback; call: unknown[] }[] = [];
const windowEvents = new EventTarget();
let restore: () => void;

beforeEach(() => {
  calls.length = 0;
  restore = replaceEnvironment({
    windowEvents,
    callHost: (success, failure, service, action, args) =>
      void calls.push({ success, failure, call: [service, action, ...args] }),
  });
});
afterEach(() => restore());

test("faces pack their arguments into one call", () => {
  const address = ["recipient@example.com"];
  // The face's name is also the service expected in the recorded call; what follows `use` is the
  // action and its arguments as the host should get them.
  const cases: [face: string, use: (face: ReturnType<typeof plugin>) => void, ...call: unknown[]][] = [
    [
      "QVDBEnginePlugin",
      (face) => face.executeBatchSelect?.(null, ["SELECT 1"]),
      "executeBatchSelect",
      null,
      ["SELECT 1"],
    ],
    ["QVMask", (face) => face.show?.("Wait", undefined, 1, true, "Stop"), "show", "Wait", 0, 1, true, "Stop"],
    ["QVNativeUtils", (face) => face.log?.("text", ""), "log", "text", ""],
    ["QVSyncService", (face) => face.runInUIThread?.(), "runInMainQueue"],
    [
      "QVEmailComposer",
      (face) => face.showEmailComposer?.("Hello", undefined, address, []),
      "showEmailComposer",
      {
        subject: "Hello",
        body: "",
        toRecipients: address,
        ccRecipients: [],
      },
    ],
    [
      "QVServicesPlugin",
      (face) => (face.ApprovalService as unknown as typeof face).approve?.("Order", "1"),
      "ApprovalService_approve",
      "Order",
      "1",
    ],
  ];
  for (const [face, use] of cases) use(plugin(face));
  expect(calls.map(({ call }) => call)).toEqual(cases.map(([face, , ...call]) => [face, ...call]));
});

test("answers reach callbacks and promises as they are; some are promised whatever happens", async () => {
  const onPath = vi.fn();
  plugin("QVDBEnginePlugin").getDBPath?.(onPath);
  // `getDBPath` hands its one callback over for both outcomes, so an answer by way of failure must
  // reach it as well.
  calls[0]?.failure?.(["client.db", "/"]);
  expect(onPath).toHaveBeenCalledWith(["client.db", "/"]);

  const outcomes = Promise.allSettled([
    callPlugin("QVZip", "unpackZip", "folder", "a.zip"),
    callPlugin("QVSynchronizationPlugin", "syncMetadata", true),
    callPlugin("QVNativeUtils", "clearFeaturesCache"),
    callPlugin("QVDataRecoveryPlugin", "restoreRecord", "Contact", "1", 2),
  ]);
  const failure = { errorType: 2, message: "refused" };
  // The hole skips the `getDBPath` call, still first in the list. The four others must be recorded
  // by now, before anything is awaited.
  const [, unzip, sync, clear, restoring] = calls;
  unzip?.success?.("folder/a");
  sync?.success?.(1);
  clear?.failure?.("no cache");
  restoring?.failure?.(failure);
  // A rejection is wrapped in an array to tell it from a value. The 1 given to `syncMetadata`
  // arrives as true through `Boolean`, and the refused clearing as undefined.
  expect((await outcomes).map((outcome) => ("value" in outcome ? outcome.value : [outcome.reason]))).toEqual([
    "folder/a",
    true,
    undefined,
    [failure],
  ]);
});

test("the native side reaches the handlers stored last, and none after the window was closed", () => {
  const window = plugin("QVExternalLoginPage");
  const [first, second, failed] = [vi.fn(), vi.fn(), vi.fn()];
  window.open?.({}, null, first, null, failed);
  // Both calls write to the same handler fields, so `second` replaces `first` and alone hears
  // `onAuthorized`.
  window.open?.({}, null, second, null, failed);
  window.onAuthorized?.();
  window.onAuthorizationFailed?.("no");
  window.close?.();
  // `close` has set the handlers to null, so `second` stays at one call.
  window.onAuthorized?.();
  expect([first.mock.calls, second.mock.calls, failed.mock.calls]).toEqual([[], [[]], [["no"]]]);
});

test("the window hears of the keyboard", () => {
  const heard: unknown[] = [];
  for (const name of ["native.keyboardshow", "native.keyboardhide"]) {
    windowEvents.addEventListener(name, (event) =>
      heard.push([event.type, (event as Event & { keyboardHeight?: number }).keyboardHeight]),
    );
  }
  // "S" without digits gives the height 0, since `Number("")` is 0; "H" carries no height, and the
  // last two match neither letter and raise nothing.
  for (const message of ["S300", "S", "H", "X1", ""]) plugin("QVSoftKeyBoard").onMessage?.(message);
  expect(heard).toEqual([
    ["native.keyboardshow", 300],
    ["native.keyboardshow", 0],
    ["native.keyboardhide", undefined],
  ]);
});
