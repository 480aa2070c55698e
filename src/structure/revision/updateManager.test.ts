import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { application } from "#core/startup/application";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { ApplicationInfo } from "#device/facades/applicationInfo";
import { syncService } from "#device/facades/syncService";
import { root } from "#toolkit/classes/registry";
import { replaceEnvironment } from "#toolkit/environment";
import { settled, TestClock } from "../../../tests/clock";
import { useTexts } from "../../../tests/texts";
import { AppUpdateManager } from "./updateManager";

const clock = new TestClock();
const hours = (count: number) => new Date(clock.time - count * 3_600_000);
let heard: string[];
let restore: () => void;
const state = { isStarted: false, isRefused: false, isSaved: true, newest: 4, isShown: false };

beforeEach(() => {
  useTexts();
  heard = [];
  root.SysSettings = { MobileAppCheckUpdatePeriod: "24" };
  currentUserInfo.lastUpdateCheckDate = hours(24);
  Object.assign(state, { isStarted: false, isRefused: false, isSaved: true, newest: 4, isShown: false });
  restore = replaceEnvironment({ ...clock.parts, reload: () => heard.push("reload") });
  vi.spyOn(application, "close").mockImplementation((callback) => callback());
  vi.spyOn(syncService, "isSyncStarted").mockImplementation(({ success }) => success?.(state.isStarted));
  vi.spyOn(syncService, "run").mockImplementation(({ syncSteps, success, failure }) => {
    heard.push(`run ${syncSteps}`);
    (state.isRefused ? failure : success)?.(undefined as never);
  });
  vi.spyOn(syncService, "observeProgress").mockImplementation(({ finish }) => finish?.({ isStarted: false }));
  vi.spyOn(mobileSettingsManager, "save").mockImplementation(({ data, success, failure }) => {
    heard.push(`save ${Object.keys(data)}`);
    (state.isSaved ? success : failure)?.(undefined as never);
  });
  const row = { get: (name: string) => (name === "ApplicationRevision" ? 3 : state.newest) };
  vi.spyOn(mobileSettingsManager, "load").mockImplementation(({ success }) => success?.(row as never));
  vi.spyOn(ApplicationInfo, "getIsActive").mockImplementation(({ success }) => success?.(state.isShown));
});
afterEach(() => {
  restore();
  vi.restoreAllMocks();
});

const done = ["run 0,7", "save LastUpdateCheckDate"];

test.each<[string, () => void, string[]]>([
  ["used at once while nobody looks", () => {}, [...done, "back", "reload"]],
  ["used from the next pause on", () => Object.assign(state, { isShown: true }), [...done, "back", "pause", "reload"]],
  ["none", () => Object.assign(state, { newest: 3 }), [...done, "back"]],
  [
    "not asked for before its time",
    () => Object.assign(currentUserInfo, { lastUpdateCheckDate: hours(23.9) }),
    ["back"],
  ],
  [
    "asked for again after the clock was ahead",
    () => Object.assign(currentUserInfo, { lastUpdateCheckDate: hours(-1000) }),
    [...done, "back", "reload"],
  ],
  ["not asked for beside another run", () => Object.assign(state, { isStarted: true }), ["back"]],
  ["asked for again after a failed start", () => Object.assign(state, { isRefused: true }), ["run 0,7", "back"]],
  [
    "left for the next start when its date can't be saved",
    () => Object.assign(state, { isSaved: false }),
    [...done, "back"],
  ],
])("a newer structure is %s", async (_, prepare, expected) => {
  prepare();
  AppUpdateManager.syncStructure({ callback: () => heard.push("back") });
  await settled();
  await clock.advance(500);
  if (state.isShown) {
    heard.push("pause");
    application.fire("pause");
    application.fire("pause");
  }
  expect(heard).toEqual(expected);
});
