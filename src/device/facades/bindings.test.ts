/*
 * Checks how start-up ties facades to implementations: by a name derived from the facade, by a
 * name listed for it, or by an entry in `bindings`. The tests run `platformInitializer` for
 * several platforms and systems and then look at which `Manager` each facade holds. Others cover
 * errors during launch, facades defined later and services that a platform lacks.
 */
import { afterEach, expect, test } from "vitest";
import "../../belowScreen";
import { Exception } from "#core/failures/exception";
import { system } from "#core/platform/system";
import { startup } from "#core/startup/startup";
import { router } from "#device/router/router";
import { define } from "#toolkit/classes/define";
import { classNameOf, find } from "#toolkit/classes/registry";
import { environment, replaceEnvironment } from "#toolkit/environment";
import { Analytics } from "./analytics";
import type { BasePlatformClass } from "./basePlatformClass";
import { Connection } from "./connection";
import { DataRecovery, NativeServices } from "./nativeServices";
import { platformInitializer } from "./platformInitializer";

const before = { ...system };
// `system` is one shared object that a test below renames, so its fields are put back after each
// test.
afterEach(() => Object.assign(system, before));

/**
 * Null stands both for a facade that isn't registered and for one without an implementation.
 */
const managerOf = (facade: string) => {
  const manager = find<{ Manager?: object }>(facade)?.Manager;
  return manager ? classNameOf(manager) : null;
};

test("implementations are found by the facade's own name, some by names of their own", () => {
  const names = (facade: typeof BasePlatformClass) =>
    ["webkit", "hybrid", "windows"].map((platform) => facade.getManagerClassName(platform));
  // "windows" has no prefix, so it becomes the namespace itself. `DataRecovery` has listed names,
  // of which all platforms but "webkit" take the native one.
  expect([Connection, Analytics, DataRecovery].map((facade) => names(facade as typeof BasePlatformClass))).toEqual([
    [
      "Quovane.nativeApi.WebKitConnectionManager",
      "Quovane.nativeApi.HybridConnectionManager",
      "windows.ConnectionManager",
    ],
    ["Quovane.WebKitAnalyticsManager", "Quovane.HybridAnalyticsManager", "windows.AnalyticsManager"],
    [
      "Quovane.nativeApi.WebKitDataRecovery",
      "Quovane.nativeApi.HybridDataRecovery",
      "Quovane.nativeApi.HybridDataRecovery",
    ],
  ]);
});

test("each platform gets its own implementations, and some systems the browser's", () => {
  const facades = ["Quovane.Connection", "Quovane.StatusBarManager", "Quovane.Zip", "Quovane.NativeServices"];
  const found: Record<string, unknown> = {};
  for (const [platform, name] of [
    ["hybrid", "Android"],
    ["hybrid", "Windows"],
    ["webkit", "Android"],
    ["windows", "Windows"],
  ] as const) {
    // Must be set before initializing, since the choice for facades with `systems` depends on it.
    system.name = name;
    platformInitializer.initialize(platform);
    found[`${platform} on ${name}`] = facades.map((facade) => managerOf(facade)?.replace(/^.*\./, "") ?? null);
  }
  // The status bar and Zip are limited to iOS and Android, so Windows gets the browser's choice
  // even in the hybrid shell; for Zip none is found there, which leaves null. `Connection` is null
  // on "windows" because nothing is registered as "windows.ConnectionManager".
  expect(found).toEqual({
    "hybrid on Android": ["HybridConnectionManager", "HybridStatusBarManager", "HybridZipManager", "HybridServices"],
    "hybrid on Windows": ["HybridConnectionManager", "WebKitStatusBarManager", null, "HybridServices"],
    "webkit on Android": ["WebKitConnectionManager", "WebKitStatusBarManager", null, null],
    "windows on Windows": [null, "WebKitStatusBarManager", null, "HybridServices"],
  });
  // Still the state of the last round, "windows": bindings without `systems` take the native
  // implementation everywhere but in "webkit".
  expect([startup.GlobalizationManager, router.Manager].map((manager) => classNameOf(manager ?? {}))).toEqual([
    "Quovane.HybridGlobalizationManager",
    "Quovane.HybridRouterManager",
  ]);
});

test("what fails as the page launches is an uncaught error, whatever is thrown", async () => {
  const uncaught: unknown[] = [];
  const restore = replaceEnvironment({ reportUncaught: (error) => uncaught.push(error) });
  const exception = Exception.create({ message: "no launch" });
  platformInitializer.createOnDeviceReadyLauncherFn()(() => {
    throw exception;
  });
  environment.deviceEvents.dispatchEvent(new Event("deviceready"));
  // Polled because the error may be reported only after the event has been dispatched.
  await expect.poll(() => uncaught).toEqual([exception]);
  restore();
});

test("a facade that comes later is bound too; one that extends it isn't", () => {
  // `Torch` extends the base class directly and `Flash` extends `Torch`. Managers exist for both,
  // so an unbound `Flash` can't be put down to a name that wasn't found.
  const Torch = define("Quovane.nativeApi.Torch", { extend: "Quovane.BasePlatformClass" });
  const Flash = define("Quovane.nativeApi.Flash", { extend: Torch });
  define("Quovane.nativeApi.HybridTorchManager", { singleton: true });
  define("Quovane.nativeApi.HybridFlashManager", { singleton: true });
  platformInitializer.initialize("hybrid");
  // False for `Flash` also shows that it doesn't see the manager of `Torch` through inheritance.
  expect([Torch, Flash].map((facade) => (facade as unknown as typeof BasePlatformClass).Manager !== undefined)).toEqual(
    [true, false],
  );
});

test("a service that the platform lacks is refused, and nobody hears of a success", async () => {
  platformInitializer.initialize("webkit");
  const answers: unknown[] = [];
  const { logout } = NativeServices.MainMenuService;
  logout({ success: () => answers.push("done"), failure: (exception) => answers.push(exception.method) });
  // Checked without waiting: the refusal reaches `failure` before `logout` returns, and names the
  // method. Services that answer with a promise reject it with the same detail.
  expect(answers).toEqual(["logout"]);
  await expect(NativeServices.FeatureService.getFeatureState("A")).rejects.toMatchObject({ method: "getFeatureState" });
});
