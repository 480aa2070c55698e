import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { application } from "#core/startup/application";
import { define, override } from "#toolkit/classes/define";
import { type HostCall, replaceEnvironment } from "#toolkit/environment";
import { settled } from "../../../tests/clock";
import { DynamicLink } from "./dynamicLink";
import { platformInitializer } from "./platformInitializer";
import { pushNotification } from "./pushNotification";

type Tell = (value: unknown) => void;
/** What the phone is asked, with how it answers. */
let asked: Record<string, { tell: Tell; fail: Tell; count: number }>;
let isConnected: boolean;
let heard: unknown[];
let restore = () => {};
const saved: string[] = [];
const before = { ...platform };

function start(system: "Android" | "iOS" | "Windows" = "Android", platformName = "hybrid"): void {
  const callHost: HostCall = (tell, fail, service, action) => {
    const name = `${service}.${action}`;
    asked[name] = { tell: tell as Tell, fail: fail as Tell, count: (asked[name]?.count ?? 0) + 1 };
    if (name === "QVNativeUtils.hasNetworkConnection") tell?.(isConnected);
    if (name === "QVPush.hasPermission") tell?.(false);
  };
  restore = replaceEnvironment({ callHost });
  Object.assign(platform, { isAndroid: system === "Android", isIOS: system === "iOS" });
  platformInitializer.initialize(platformName);
}

beforeEach(() => {
  [asked, isConnected, heard] = [{}, true, []];
  pushNotification.receivers = Object.create(null);
  override("PushNotificationToken", { statics: { saveToken: (token: string) => saved.push(token) } });
  const hear = (operation: string) => ({ [operation]: (data: unknown) => void heard.push(data) });
  define("Test.Receiver", { extend: "Quovane.BasePushNotificationReceiver", ...hear("onTap") });
  define("Test.LinkReceiver", { extend: "Quovane.BaseDynamicLinkReceiver", ...hear("openLink") });
});
afterEach(() => {
  restore();
  application.clearListeners();
  Object.assign(platform, before);
  vi.restoreAllMocks();
});

test("a notification reaches the receiver that it names, but only one that the user has opened", () => {
  const warn = vi.spyOn(logger, "warn").mockImplementation(() => {});
  start();
  pushNotification.setDefaultReceiver("Test.Receiver");
  pushNotification.initialize();
  pushNotification.addReceiver("default", { onTap: () => heard.push("the second") } as never);
  expect(warn).toHaveBeenCalledWith("Push notification receiver with name 'default' is already exists");
  pushNotification.addReceiver("orders", { onTap: () => heard.push("orders") } as never);
  const open = (data: object) => asked["QVPush.notificationOpen"]?.tell(data);
  const shown = { tap: true, recordId: "1" };
  for (const data of [{ tap: "true" }, { tap: false }, {}, shown, { tap: true, receiver: "orders" }]) open(data);
  for (const receiver of ["constructor", "__proto__", "toString", 7, {}]) open({ tap: true, receiver });
  pushNotification.removeReceiver("orders");
  open({ tap: true, receiver: "orders" });
  expect(heard).toEqual([shown, "orders"]);

  const error = vi.spyOn(logger, "error").mockImplementation(() => {});
  pushNotification.addReceiver("links", { onTap: ({ url }: { url: string }) => new URL(url) } as never);
  open({ tap: true, receiver: "links", url: "nonsense" });
  expect(error).toHaveBeenCalledOnce();
});

test("the server hears of the token once there is a connection, and one time", async () => {
  isConnected = false;
  start();
  pushNotification.initialize();
  await settled();
  expect(asked["QVPush.tokenRefresh"]).toBeUndefined();
  for (const event of ["online", "offline", "online"]) application.fire(event);
  expect(asked["QVPush.tokenRefresh"]?.count).toBe(1);
  asked["QVPush.tokenRefresh"]?.tell("t1");
  expect([pushNotification.getToken(), saved.splice(0)]).toEqual(["t1", ["t1"]]);
});

test("an iPhone asks for permission, and tells what was shown beside the other data", async () => {
  start("iOS");
  pushNotification.setDefaultReceiver("Test.Receiver");
  pushNotification.initialize();
  await settled();
  expect([asked["QVPush.requestPermission"]?.count, asked["QVPush.tokenRefresh"]?.count]).toEqual([1, 1]);
  const data = { tap: true, aps: { alert: { title: "A deal" } } };
  asked["QVPush.notificationOpen"]?.tell(data);
  expect(heard).toEqual([{ ...data, title: "A deal" }]);
});

test.each([
  ["Windows", "hybrid"],
  ["Android", "webkit"],
] as const)("on %s with the platform %s there are no notifications, and nothing fails", (system, platformName) => {
  start(system, platformName);
  pushNotification.initialize();
  DynamicLink.setReceiver("Test.LinkReceiver");
  if (platformName === "webkit") DynamicLink.initialize();
  expect(Object.keys(asked).filter((name) => /QVPush|QVLinks/.test(name))).toEqual([]);
});

test("links reach the receiver that was there when they began to, until nobody wants them", () => {
  const error = vi.spyOn(logger, "error").mockImplementation(() => {});
  start();
  for (const name of [null, "Test.Missing"]) {
    DynamicLink.setReceiver(name);
    DynamicLink.initialize();
  }
  expect([asked["QVLinks.openEvent"], error.mock.calls.length]).toEqual([undefined, 1]);
  DynamicLink.setReceiver("Test.LinkReceiver");
  DynamicLink.initialize();
  DynamicLink.setReceiver(null);
  const summoned = vi.fn();
  application.on("summoned", summoned);
  asked["QVLinks.openEvent"]?.tell({ url: "https://s/Contact/1" });
  DynamicLink.unsubscribeFromEvents();
  expect([heard, summoned.mock.calls.length, asked["QVLinks.unsubscribe"]?.count]).toEqual([
    [{ url: "https://s/Contact/1" }],
    1,
    1,
  ]);
});
