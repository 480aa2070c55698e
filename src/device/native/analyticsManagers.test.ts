/*
 * Tests the path of a usage event from the Analytics facade through the hybrid managers to the
 * native service. A fake host records what is sent and fails the actions listed in a shared array,
 * while the device's data arrives with a delay. The managers keep their state in static fields, so
 * it is reset before each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { systemInfo, type TechDataConfig } from "#core/user/systemInfo";
import { Analytics } from "#device/facades/analytics";
import { platformInitializer } from "#device/facades/platformInitializer";
import { root } from "#toolkit/classes/registry";
import { replaceEnvironment } from "#toolkit/environment";
import { settled } from "../../../tests/clock";
import { HybridAmplitudeAnalyticsManager, HybridAnalyticsManager } from "./analyticsManagers";

let sent: unknown[];
let failing: string[];
let restore: () => void;

beforeEach(() => {
  [sent, failing] = [[], []];
  restore = replaceEnvironment({
    callHost: (success, failure, _service, action, args) => {
      // The call that readies the service is recorded as its bare key and an event as its argument
      // list, so the tests can tell them apart with Array.isArray.
      sent.push(action === "init" ? args[0] : args);
      // The answer comes in a microtask, after the call has returned, so several events can be
      // under way at once.
      queueMicrotask(() => (failing.includes(action) ? failure?.("lost") : success?.()));
    },
  });
  HybridAnalyticsManager.initialized = false;
  Object.assign(HybridAmplitudeAnalyticsManager, { initialized: false, apiKey: "key", devApiKey: "" });
  vi.spyOn(systemInfo, "getTechData").mockImplementation(async ({ callback }: TechDataConfig) => {
    // The delay lets events pile up before the device's data is known.
    await settled();
    callback?.({ Platform: "Android" });
  });
});
afterEach(() => {
  vi.restoreAllMocks();
  restore();
  root.SysSettings = {};
});

/**
 * The promise resolves when the event's callback runs, so a test that awaits it hangs if nobody is
 * told of the end.
 */
const track = (eventName: string, properties?: Record<string, unknown>) =>
  new Promise<void>((callback) => Analytics.trackEvent({ eventName, ...(properties && { properties }), callback }));

test("events at the start are each sent once, with their own properties and what is known of the device", async () => {
  platformInitializer.initialize("hybrid");
  await Promise.all([
    track("Open"),
    track("Tap", { Platform: "mine", control: "a" }),
    track("Save", { ConnectionType: "x" }),
  ]);
  // The device's Platform wins over the event's "mine", while a ConnectionType that the event
  // brings itself, "x", is kept.
  expect(sent.filter((call) => Array.isArray(call))).toEqual([
    ["Open", { ConnectionType: "Unknown", Platform: "Android" }],
    ["Tap", { ConnectionType: "Unknown", Platform: "Android", control: "a" }],
    ["Save", { ConnectionType: "x", Platform: "Android" }],
  ]);
  // A set is compared because the key may be sent more than once: events that arrive before the
  // service is ready each ask for it.
  expect(new Set(sent.filter((call) => !Array.isArray(call)))).toEqual(new Set(["key"]));
});

test("who asked hears of the end, however it came; the next event readies the service anew", async () => {
  platformInitializer.initialize("hybrid");
  failing = ["init", "logEventWithParameters"];
  await track("Lost");
  failing = ["logEventWithParameters"];
  await track("Refused");
  // "Lost" fails while the service is readied, so just the key was sent. "Refused" sends the key
  // again and then the event, whose failure still runs the callback.
  expect(sent).toEqual(["key", "key", ["Refused", expect.anything()]]);
  platformInitializer.initialize("webkit");
  await track("In a browser");
  root.SysSettings = { CanCollectMobileUsageStatistics: "false" };
  platformInitializer.initialize("hybrid");
  Analytics.trackEvent({ eventName: "Unwanted" });
  await settled();
  // Neither the browser event nor the one sent with statistics switched off has reached the host,
  // so the count is still three.
  expect(sent).toHaveLength(3);
});
