/*
 * Runs the platform detection against made-up addresses and user agents. `start` swaps the
 * environment and calls `platform.init()` again, which refills the shared `platform` and `system`
 * objects that the tests then read. The last test goes through the phone's shell instead and looks
 * at the model that `device` keeps.
 */
import { afterEach, expect, test } from "vitest";
import { root } from "#toolkit/classes/registry";
import { replaceEnvironment } from "#toolkit/environment";
import { device, isAndroidMaterialDesignVersion, isAnimationBuggy, isIOSMaterialDesignVersion } from "./device";
import { loadDeviceInfo } from "./deviceInfo";
import { platform } from "./platform";
import { system } from "./system";

let restore = () => {};
afterEach(() => {
  restore();
  // Detects again from the restored environment, so nothing of the last test stays in the shared
  // objects.
  platform.init();
});

function start(query: string, userAgent: string): void {
  // Undoes the previous replacement first, since a test may call this several times and `restore`
  // remembers just one.
  restore();
  restore = replaceEnvironment({ address: `http://localhost/phone/LoginPage.html${query}`, userAgent });
  platform.init();
}

/**
 * "Mobile" in the rest makes an Android device a phone; any other rest, such as "Safari", makes it
 * a tablet.
 */
const android = (version: string, rest = "Mobile") => `Mozilla/5.0 (Linux; Android ${version}; Nexus) ${rest}`;
const iPhone = "Mozilla/5.0 (iPhone; CPU iPhone OS 17_2 like Mac OS X) Mobile/15E148";
const windows = "Mozilla/5.0 (Windows NT 10.0; Win64; x64) Chrome/120.0";

// The query is compared in lower case, so "?Platform=WebKit" counts. An empty value falls back to
// "hybrid", as a missing one does.
test.each([
  ["?Platform=WebKit", windows, { Name: "webkit", isWebKit: true, isDesktopWindows: false, isAndroid: false }],
  ["?platform=", android("14"), { Name: "hybrid", isWebKit: false, isAndroid: true, isIOS: false }],
  ["", iPhone, { Name: "hybrid", isWebKit: false, isAndroid: false, isIOS: true }],
  ["?platform=windows", windows, { Name: "windows", isWebKit: false, isDesktopWindows: true }],
])("the query %s chooses the variant", (query, userAgent, expected) => {
  start(query, userAgent);
  expect(platform).toMatchObject(expected);
  expect((root.core as { Platform: string }).Platform).toBe(expected.Name);
});

test("the device's kind follows its user agent, but for tablets that pretend to be phones", () => {
  // The third agent contains "Mobile" and is first taken for a phone; its model name then turns it
  // into a tablet. The iPad says "Mobile" as well, but on iOS the word "iPad" decides.
  const kinds = [
    android("14"),
    android("14", "Safari"),
    `${android("4.4")} PMT5777_3G`,
    "Mozilla/5.0 (iPad; CPU OS 16_1 like Mac OS X) Mobile",
    windows,
  ].map((userAgent) => {
    start("", userAgent);
    return (["isPhone", "isTablet", "isDesktop"] as const).find((kind) => system[kind]);
  });
  expect(kinds).toEqual(["isPhone", "isTablet", "isTablet", "isTablet", "isDesktop"]);
});

// `isAndroid` and `isIOS` stand for the expected material design answers here, not for the system:
// Android 4.3 expects false for both.
test.each([
  [android("4.4.2"), { isAndroid: true, isIOS: false, isBuggy: false }],
  [android("4.3", "HTC Mobile"), { isAndroid: false, isIOS: false, isBuggy: true }],
  [android("4.3"), { isAndroid: false, isIOS: false, isBuggy: false }],
  [android("4.2.2"), { isAndroid: false, isIOS: false, isBuggy: true }],
  [iPhone, { isAndroid: false, isIOS: true, isBuggy: false }],
  [iPhone.replace("17_2", "6_1"), { isAndroid: false, isIOS: false, isBuggy: false }],
])("material design and animations on %s", (userAgent, { isAndroid, isIOS, isBuggy }) => {
  // In the "webkit" variant the platform's own system flags are false, so this also shows that the
  // three functions go by `system`.
  start("?platform=webkit", userAgent);
  expect([isAndroidMaterialDesignVersion(), isIOSMaterialDesignVersion(), isAnimationBuggy()]).toEqual([
    isAndroid,
    isIOS,
    isBuggy,
  ]);
});

test("the model's name is the phone's own, one for both iPhone X, and empty where the phone doesn't tell", async () => {
  const names: unknown[] = [];
  // The null makes the shell fail. That replaces the model loaded in the round before, so the name
  // becomes empty instead of staying "iPhone11,2".
  for (const model of ["iPhone10,6", "iPhone11,2", null]) {
    restore();
    restore = replaceEnvironment({
      callHost: (success, failure) => (model ? success?.({ model }) : failure?.("none")),
    });
    await loadDeviceInfo();
    device.initialize();
    names.push([device.ModelName, device.isIPhoneX]);
  }
  expect(names).toEqual([
    ["iPhoneX", true],
    ["iPhone11,2", false],
    ["", false],
  ]);
});
