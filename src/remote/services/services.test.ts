import { afterEach, beforeEach, expect, test } from "vitest";
import { TimeoutException } from "#core/failures/exceptions";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { promised } from "#toolkit/answer";
import { replaceEnvironment } from "#toolkit/environment";
import { TestClock } from "../../../tests/clock";
import { useTexts } from "../../../tests/texts";
import "../requests/serviceResponseParser";
import { MobileCodeService } from "./mobileCodeService";
import { MobileDataService } from "./mobileDataService";

const clock = new TestClock();
/** What the server answers, and what it was asked. */
let body: string;
let status: number;
const asked: string[] = [];
let restore: () => void;

beforeEach(() => {
  useTexts();
  Object.assign(currentUserInfo, { serverUrl: "https://s/", workspaceId: "0;Default", workplaceCode: "W 1" });
  asked.length = 0;
  [status, body] = [200, ""];
  MobileDataService.serverTimeDiff = null;
  restore = replaceEnvironment({
    ...clock.parts,
    fetch: async (address) => {
      asked.push(address.replace("https://s/0/Mobile/Services/", ""));
      return new Response(body, { status });
    },
  });
});
afterEach(() => {
  restore();
  currentUserInfo.clear();
});

type Operation = (config: any) => void;
const ask = (service: object, operation: string, config = {}): Promise<unknown> =>
  promised((answers) => (service as Record<string, Operation>)[operation]?.({ ...config, ...answers }));
const code = "MobileCodeService.ashx?functionName=";

test("each operation names what it wants, for the user's workplace", async () => {
  body = "{}";
  await ask(MobileCodeService, "getModelMetadata", { name: "Contact", culture: "en-GB" });
  await ask(MobileCodeService, "getStructureElement", { name: "appmanifest", isSystem: true });
  await ask(MobileCodeService, "getStructureElement", { name: "Ä&B", culture: "en-GB" });
  await ask(MobileDataService, "loadSysData", { sysSettingsImportConfig: ["A", "B"] });
  await ask(MobileDataService, "loadSysData");
  expect(asked).toEqual([
    `${code}getModelMetadata&name=Contact&culture=en-GB&workplaceCode=W%201`,
    `${code}getStructureElement&culture=&name=appmanifest&workplaceCode=W%201`,
    `${code}getStructureElement&culture=en-GB&name=schema&schemaName=%C3%84%26B&workplaceCode=W%201`,
    "MobileDataService.ashx?functionName=loadSysData&settingsNames=A%2CB",
    "MobileDataService.ashx?functionName=loadSysData",
  ]);
});

test("an empty answer may say enough; what isn't JSON only where it doesn't matter", async () => {
  const operations = ["getAppMetadata", "getAuthScheme", "getWebAppSettings", "getSystemInfo"];
  const outcomes = async () => {
    const outcomeOf = (request: Promise<unknown>) => request.catch((exception) => exception.message);
    const answers = operations.map((name) => outcomeOf(ask(MobileCodeService, name)));
    return Promise.all([...answers, outcomeOf(ask(MobileDataService, "loadSysData"))]);
  };
  const failure = "Server request returned error";
  expect(await outcomes()).toEqual([failure, undefined, {}, undefined, undefined]);
  body = "<html>";
  const noData = "An error occurred while getting the system data";
  expect(await outcomes()).toEqual([failure, failure, failure, undefined, noData]);
  body = '{"a":1}';
  expect(await outcomes()).toEqual(Array(5).fill({ a: 1 }));
});

test.each([
  ["no manifest", true, "", false],
  ["a manifest", true, "load();", true],
  ["an empty module", false, "", true],
  ["the page of a proxy", false, "\n<!DOCTYPE html>", false],
])("a script may be %s", async (_, isSystem, script, isFetched) => {
  body = script;
  const request = ask(MobileCodeService, "getStructureElement", { name: "appmanifest", isSystem });
  expect(await request.catch(() => "failed")).toBe(isFetched ? script : "failed");
});

test.each(["", "<html>"])("what isn't the description of a model is none: '%s'", async (answer) => {
  body = answer;
  const failure = { message: "Server request returned error" };
  await expect(ask(MobileCodeService, "getModelMetadata", { name: "Contact" })).rejects.toMatchObject(failure);
});

test("the server's time is measured once, as soon as it can be", async () => {
  body = "<html>";
  const message = "An error occurred while getting the current time";
  await expect(MobileDataService.getNormalizedServerDate()).rejects.toMatchObject({ message });
  body = new Date(clock.time + 60_000).toISOString();
  await MobileDataService.getNormalizedServerDate();
  await clock.advance(5000);
  expect((await MobileDataService.getNormalizedServerDate()).getTime()).toBe(clock.time + 61_000);
  expect(asked).toHaveLength(2);
});

test("failures say what was wanted, unless no answer came", async () => {
  status = 500;
  const message = "An error occurred while getting the system data";
  await expect(ask(MobileDataService, "loadSysData")).rejects.toMatchObject({ message });
  restore();
  restore = replaceEnvironment({
    ...clock.parts,
    fetch: (_address, request) =>
      new Promise((_, reject) => request?.signal?.addEventListener("abort", () => reject(new Error()))),
  });
  const late = ask(MobileDataService, "loadSysData").catch((exception) => exception);
  await clock.advance(120_000);
  expect(await late).toBeInstanceOf(TimeoutException);
});
