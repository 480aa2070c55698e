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
  body = '{"name":"Contact","isVirtual":true}';
  await ask(MobileCodeService, "getModelMetadata", { name: "Contact", culture: "en-GB" });
  body = "run();";
  await ask(MobileCodeService, "getStructureElement", { name: "appmanifest", isSystem: true });
  await ask(MobileCodeService, "getStructureElement", { name: "Ä&B", culture: "en-GB" });
  body = "{}";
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

test("an empty answer may say enough; what somebody else says never does", async () => {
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
  expect(await outcomes()).toEqual([...Array(4).fill(failure), noData]);
  body = '{"a":1}';
  expect(await outcomes()).toEqual([failure, { a: 1 }, { a: 1 }, failure, noData]);
  body = '{"models":[';
  expect((await outcomes()).slice(-2)).toEqual([failure, noData]);
  body += "]}";
  expect(await outcomes()).toEqual([...Array(3).fill({ models: [] }), failure, { models: [] }]);
});

test.each([
  { answers: ["run();"], outcome: "run();" },
  { answers: ["run();"], isSystem: true, outcome: "run();" },
  { answers: [""], isSystem: true, outcome: "failed" },
  { answers: ["null"], isSystem: true, outcome: "failed" },
  { answers: ["\n<!DOCTYPE html>"], outcome: "failed" },
  { answers: ['{"error":"Too many requests"}'], outcome: "failed" },
  // Somebody in between has said something, or cut the answer off.
  { answers: ["Too many requests", "run();"], outcome: "run();" },
  { answers: ["", "run();"], outcome: "run();" },
  { answers: ["null", "run();"], outcome: "run();" },
  { answers: ["run(", ""], outcome: "failed" },
  { answers: ["run(", '{"error":"Too many requests"}'], outcome: "failed" },
  // The configuration's own.
  { answers: ["run(", "run("], outcome: "run(" },
  { answers: ["", ""], outcome: "" },
])("of a script come $answers", async ({ answers, isSystem = false, outcome }) => {
  const left = [...answers];
  replaceEnvironment({ fetch: async () => new Response(left.shift()) });
  const request = ask(MobileCodeService, "getStructureElement", { name: "appmanifest", isSystem });
  expect([await request.catch(() => "failed"), left]).toEqual([outcome, []]);
});

test.each([
  ["", false],
  ["<html>", false],
  ["null", false],
  ['{"error":"Too many requests"}', false],
  ['{"name":"Contact","columns":[]}', false],
  ['{"columns":[{"name":"Id"}]}', false],
  ['{"name":"Person","columns":[{"name":"Id"}]}', true],
  ['{"name":"Contact","isVirtual":true}', true],
])("whether %s describes a model: %s", async (answer, isDescription) => {
  body = answer;
  const request = ask(MobileCodeService, "getModelMetadata", { name: "Contact" });
  expect(await request.catch((exception) => exception.message)).toBe(
    isDescription ? answer : "Server request returned error",
  );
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
