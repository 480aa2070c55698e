import { afterEach, beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { guardRestart } from "#core/application/newRevision";
import { system } from "#core/platform/system";
import { application } from "#core/startup/application";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { BackgroundSyncModes } from "#core/vocabulary/enums";
import { systemModels } from "#data/models/systemModels";
import { mobileSettingsManager, type SettingsRow } from "#database/settings/settingsManager";
import { SysLogManager } from "#database/usage/sysLogManager";
import { Analytics } from "#device/facades/analytics";
import { Connection } from "#device/facades/connection";
import { syncService } from "#device/facades/syncService";
import { requestManager } from "#remote/requests/requestManager";
import { AppUpdateManager } from "#structure/revision/updateManager";
import { backgroundSyncManager } from "#sync/background/backgroundSyncManager";
import { AppSyncModule } from "#sync/fullRun/appSyncModule";
import { syncManager } from "#sync/queue/syncManager";
import { define } from "#toolkit/classes/define";
import { root } from "#toolkit/classes/registry";
import { replaceEnvironment } from "#toolkit/environment";
import { TestClock } from "../../../tests/clock";
import { core } from "./core";

const clock = new TestClock();
let restore: () => void;
let told: unknown[];
let row: SettingsRow | null = null;
const note = (event: unknown) => void told.push(event);

beforeEach(() => {
  told = [];
  restore = replaceEnvironment({ ...clock.parts, reload: () => note("reload") });
  vi.spyOn(mobileSettingsManager, "save").mockImplementation(() => {});
  vi.spyOn(mobileSettingsManager, "load").mockImplementation(({ success }) => success?.(row));
  core.subscribeToApplicationEvents();
});
afterEach(() => {
  application.clearListeners();
  root.SysSettings = {};
  vi.restoreAllMocks();
  restore();
});

const { Never, Always, WiFi } = BackgroundSyncModes;

test.each([
  [Never, true, Never],
  [Always, false, Always],
  [Always, true, WiFi],
  [WiFi, null, Always],
])("the background mode %s with restricted data: %s", (BackgroundSyncMode, RestrictBackgroundMobileData, expected) => {
  backgroundSyncManager.reset();
  const values = { BackgroundSyncMode, RestrictBackgroundMobileData, AuthScheme: "no JSON" };
  core.readSettings(systemModels.SysMobileApplicationSettings.create(values));
  expect(backgroundSyncManager.getMode()).toBe(expected);
});

test.each([
  { days: 29.5, period: "30", isCleared: true },
  { days: -30, period: "30", isCleared: true },
  { days: 28.9, period: "30", isCleared: false },
  { days: 400, period: undefined, isCleared: false },
])("usage statistics of $days days, kept for $period", ({ days, period, isCleared }) => {
  root.SysSettings = { CollectMobileAppUsageStatistics: "true", MobileAppUsageStatisticsStorePeriod: period };
  currentUserInfo.lastSysLogDate = new Date(clock.time - days * 86_400_000);
  const clear = vi.spyOn(SysLogManager, "clear").mockImplementation((config) => config?.callback?.());
  application.fire("pause");
  expect(clear.mock.calls.length).toBe(isCleared ? 1 : 0);
  expect(currentUserInfo.lastSysLogDate.getTime() === clock.time).toBe(isCleared);
});

test.each([
  { revisions: [1, 2], expected: ["reload"] },
  { revisions: [1, 2], isStarted: true, expected: [] },
  { revisions: [1, 2], isRunningHere: true, expected: [] },
  { revisions: [1, 2], isTyping: true, expected: [] },
  { revisions: [1, 2], isSending: true, expected: [] },
  { revisions: [2, null], expected: [] },
])("who leaves the application while it stands so: %o", async (given) => {
  const { isStarted = false, isRunningHere = false } = given;
  vi.spyOn(AppSyncModule, "getIsRunning").mockReturnValue(isRunningHere);
  vi.spyOn(requestManager, "hasActiveRequests").mockReturnValue(given.isSending === true);
  guardRestart(() => given.isTyping === true);
  const [ApplicationRevision, NewApplicationRevision] = given.revisions;
  row = systemModels.SysMobileApplicationSettings.create({ ApplicationRevision, NewApplicationRevision });
  vi.spyOn(syncService, "getSyncData").mockImplementation(({ success }) => success?.({ isStarted }));
  application.fire("pause");
  await clock.advance(500);
  expect(told).toEqual(given.expected);
});

test.each([true, false])("who comes back, connected: %s", (isConnected) => {
  vi.spyOn(Connection, "updateConnectionInfo").mockImplementation((callback) => callback?.());
  vi.spyOn(Connection, "isConnected").mockImplementation((callback) => callback(isConnected));
  vi.spyOn(AppUpdateManager, "syncStructure").mockImplementation(({ callback }) => {
    note("structure");
    callback?.();
  });
  vi.spyOn(syncManager, "runExport").mockImplementation(() => note("export"));
  vi.spyOn(Analytics, "trackEvent").mockImplementation(({ eventName, properties }) => note([eventName, properties]));
  define("Quovane.core.ModelCache", { singleton: true, isEnabled: () => true });
  Object.assign(system, { name: "Android" });
  application.fire("resume");
  const opened = ["App Open", { type: "resume" }];
  expect(told).toEqual(isConnected ? ["structure", "export", opened] : [opened]);
});
