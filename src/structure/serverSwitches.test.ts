import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { dbExecutor } from "#database/executor";
import { nativeUtils } from "#device/facades/nativeUtils";
import { QueryExecutor } from "#remote/dataService/queryExecutor";
import "#remote/dataService/webKitQueryExecutor";
import { promised } from "#toolkit/answer";
import { id, smallCompany } from "../../dev/server/tests/smallCompany";
import { startBothSides } from "../../tests/bothSides";
import { runSql } from "../../tests/localDevice";
import { features } from "./features";
import { webAppSettings } from "./webAppSettings";

let client: Awaited<ReturnType<typeof startBothSides>>;
const warnings = vi.spyOn(logger, "warn").mockImplementation(() => {});
beforeAll(async () => {
  client = await startBothSides(smallCompany, "UTC");
  currentUserInfo.userId = id(901);
  vi.spyOn(nativeUtils, "clearFeaturesCache").mockResolvedValue();
});
afterAll(() => client.close());

/** What a page finds that starts now. */
const start = (service: typeof features | typeof webAppSettings) =>
  new Promise<void>((callback) => service.initialize({ callback }));
const refresh = () => promised<boolean>((answers) => features.load(answers));

test("a user's own state of a switch counts, then the latest of a role, and a restart finds the same", async () => {
  const { controls } = client.server.server;
  const state = (...codes: string[]) => codes.map((code) => features.getIsEnabled(code, true));
  expect([state("Any"), features.isInitialized(), warnings.mock.lastCall]).toEqual([
    [false],
    false,
    ["Features not initialized"],
  ]);
  await start(features);
  expect([state("Any", "constructor"), await refresh()]).toEqual([[true, true], false]);

  controls.row({ model: "SysUserInRole", id: id(922), values: { SysUser: id(901), SysRole: id(912) } });
  const codes = ["own", "role", "other", "roles"];
  for (const [code, unit, value] of [
    ["own", "ann", 0],
    ["role", "ben", 0],
    ["other", "ben", 1],
    ["roles", "Support", 1],
  ] as const)
    controls.feature({ code, unit, state: value });
  controls.clock({ offset: 3_600_000 });
  for (const [code, value] of Object.entries({ own: 1, role: 1, roles: 0 })) {
    controls.feature({ code, unit: "Sales", state: value });
  }
  const states = [false, true, false, false];
  expect([await refresh(), state(...codes)]).toEqual([true, states]);
  expect(await refresh()).toBe(false);
  await start(features);
  expect([state(...codes), await refresh()]).toEqual([states, false]);

  controls.feature({ code: "own", state: 1 });
  controls.feature({ code: "role", state: null });
  expect([await refresh(), state("own", "role"), features.getIsEnabled("role")]).toEqual([true, [true, true], true]);
  await start(features);
  expect([features.getIsEnabled("own"), features.getIsEnabled("role")]).toEqual([true, false]);

  controls.feature({ code: "own", state: 0 });
  vi.spyOn(dbExecutor, "executeSql").mockImplementationOnce(({ failure }) => failure?.(new Error("no room")));
  await expect(refresh()).rejects.toThrow("no room");
  expect([state("own"), await refresh()]).toEqual([[false], true]);
  await start(features);
  expect(state("own")).toEqual([false]);
});

test("in a browser the data service tells the switches", async () => {
  const { controls } = client.server.server;
  Object.assign(platform, { isWebKit: true });
  QueryExecutor.initializeManager("webkit");
  controls.requests.clear();
  controls.feature({ code: "browser", unit: "ann", state: 1 });
  expect([await refresh(), features.getIsEnabled("browser")]).toEqual([true, true]);
  expect(controls.log().map(({ address }) => address)).toEqual([expect.stringMatching(/SyncReply.SelectQuery$/)]);
  Object.assign(platform, { isWebKit: false });
});

test("the server's own settings are texts, kept until it gives others", async () => {
  const { controls } = client.server.server;
  const answerWith = (deed: object) => controls.rule({ match: { path: "getWebAppSettings" }, do: deed });
  const load = () => promised<void>((answers) => webAppSettings.load(answers));
  const flags = () =>
    ["On", "Off", "Word", "None", "constructor"].map((name) => webAppSettings.getBooleanValue(name, true));
  expect(flags()).toEqual([false, false, false, false, false]);
  answerWith({ status: 200, body: { On: true, Off: false, Word: "True", Count: 5 } });
  await load();
  answerWith({ status: 500 });
  await expect(load()).rejects.toBeDefined();
  for (const _ of [1, 2]) {
    expect([...flags(), webAppSettings.get("Count")]).toEqual([true, false, false, true, true, "5"]);
    await start(webAppSettings);
  }
  answerWith({ status: 200, body: {} });
  await load();
  expect([flags(), await runSql("SELECT Name FROM SysMobileWebAppSetting")]).toEqual([
    [true, true, true, true, true],
    [[]],
  ]);
  webAppSettings.destroy();
  await expect.poll(() => webAppSettings.isInitialized()).toBe(false);
});
