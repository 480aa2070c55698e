/*
 * Checks the managers of recent records, profile choices and system values against a connected
 * test device, through their public calls and through the rows they leave. One connection, one
 * clock and one set of system tables serve the three tests, and no test cleans up after itself. So
 * the order of the tests matters: the last one still finds the account visited in the first, and
 * looks at a change log that none of them may have filled.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { asyncOperationsQueueManager as queues } from "#core/operations/asyncOperation";
import { systemModels } from "#data/models/systemModels";
import { dataUtils } from "#data/utilities/dataUtils";
import { promised } from "#toolkit/answer";
import { TestClock } from "../../../tests/clock";
import { connectDevice, runSql } from "../../../tests/localDevice";
import { dbExecutor } from "../executor";
import { applicationStructureInitializer } from "../schema/systemTables";
import { profileData } from "./profileData";
import { mobileProfileManager as profile } from "./profileManager";
import { recentsDataManager as recents } from "./recentsDataManager";
import { systemData } from "./systemData";
import "../proxy/sqlProxy";

let connection: ReturnType<typeof connectDevice>;
const clock = new TestClock();
let stopClock: () => void;
beforeAll(async () => {
  connection = connectDevice();
  stopClock = clock.install();
  await applicationStructureInitializer.initSystemTables(Object.values(systemModels));
});
afterAll(async () => {
  stopClock();
  await connection.close();
});

const items = (modelName: string, recordId?: string) =>
  new Promise((callback) => recents.getItems({ modelName, recordId, callback }));
/**
 * Each visit comes a second after the one before, so the order of the calls is the order of the
 * visits.
 */
const visit = (operation: "save" | "add" | "update", config: Parameters<typeof recents.save>[0]) => {
  clock.time += 1000;
  return promised<void>((answers) => recents[operation]({ ...config, ...answers }));
};

test("of each model the ten records are known that were opened last", async () => {
  await visit("add", { modelName: "Account", recordId: "a1" });
  // Eleven contacts exceed the limit of ten, so noting c11 drops c1. The account a1 is older than
  // them all and stays, since trimming looks at one model.
  for (let number = 1; number <= 11; number++) {
    await visit("save", { modelName: "Contact", recordId: `c${number}`, isValid: number === 3 });
  }
  // The flag sends the visit to `update`, which moves c3 to the front. As no `isValid` is given,
  // the stored true stays.
  await visit("save", { modelName: "Contact", recordId: "c3", isRecentRecordExists: true });
  await visit("update", { modelName: "Contact", recordId: "c99" });
  const others = ["c11", "c10", "c9", "c8", "c7", "c6", "c5", "c4", "c2"];
  expect([await items("Contact"), await items("Account"), await items("Deal")]).toEqual([
    ["c3", ...others],
    ["a1"],
    [],
  ]);
  const row = (recordId: string) =>
    new Promise<any>((callback) => recents.getRecentRecord({ modelName: "Contact", recordId, callback }));
  expect([(await row("c3")).get("IsValid"), await row("c1")]).toEqual([true, undefined]);
  // The identifier a1 belongs to an account, so erasing it among the contacts must leave it alone.
  await promised<void>((answers) => recents.erase({ modelName: "Contact", recordIds: ["c3", "a1"], ...answers }));
  // A page below asks while the one above it closes, and what that one has opened is noted.
  let queue = queues.startQueue();
  const asked = items("Account");
  let isNoted = false;
  const noted = visit("update", { modelName: "Contact", recordId: "c11" }).finally(() => {
    isNoted = true;
  });
  // Queues are cancelled over and over while the visit is read and written. It gets through
  // because both steps run with `isCancelable: false`.
  while (!isNoted) {
    queues.cancelQueue(queue);
    queue = queues.startQueue();
    await new Promise(setImmediate);
  }
  queues.cancelQueue(queue);
  await noted;
  expect([await items("Contact"), await asked]).toEqual([others, ["a1"]]);

  // The clock was ahead.
  clock.time -= 3_600_000;
  // An hour back, the clock is behind the newest row, so `write` stamps one millisecond after that
  // row and c2 still comes first.
  await visit("update", { modelName: "Contact", recordId: "c2" });
  await visit("add", { modelName: "Contact", recordId: "c12" });
  // Records named by this query are neither dropped nor counted. With c15 there are thirteen rows,
  // eleven of them not needed, so only c6 goes.
  const neededSql = "SELECT 'c4' UNION SELECT 'c5'";
  for (const recordId of ["c13", "c14", "c15"]) await visit("add", { modelName: "Contact", recordId, neededSql });
  const newest = ["c15", "c14", "c13", "c12", "c2", "c11", "c10", "c9", "c8", "c7"];
  expect(await items("Contact")).toEqual([...newest, "c5", "c4"]);
  clock.time += 3_600_000;
});

test("the user's choices are texts, each in one row, also when two are kept at once", async () => {
  const save = (key: string, value: unknown) => promised((answers) => profile.saveData({ key, value, ...answers }));
  const read = (...keys: string[]) =>
    promised<Record<string, any>>((answers) => profile.loadRecords({ keys, ...answers }));
  // The two saves of "a" overlap. They run one after the other, so the second finds the row of the
  // first and leaves "false".
  await Promise.all([save("a", true), save("a", false), save("b", "text"), save("c", null)]);
  await save("b", "text");
  const rows = await read("a", "b", "c", "none");
  expect(Object.entries(rows).map(([key, row]) => [key, row.get("Value")])).toEqual([
    ["a", "false"],
    ["b", "text"],
    ["c", null],
  ]);
  expect(await runSql('SELECT COUNT(*) AS "count" FROM SysMobileProfile')).toEqual([[{ count: 3 }]]);
  await Promise.all([profile.eraseData("a"), profile.eraseData("none")]);
  const load = (key: string) => promised<any>((answers) => profile.loadData({ key, ...answers }));
  // Asked for no keys, `loadRecords` answers an empty object without a query.
  expect([await load("a"), (await load("b")).get("Value"), await read()]).toEqual([null, "text", {}]);
});

test("a value is kept under its key, and nothing is written where it can't be read", async () => {
  expect(await systemData.getValue("token")).toBeUndefined();
  for (const value of ["one", "two"]) await systemData.setValue("token", value);
  expect(await systemData.getValue("token")).toBe("two");
  // A failed read must not pass for a missing key, or `setValue` would add a second row for one
  // that exists.
  vi.spyOn(dataUtils, "load").mockRejectedValue("broken");
  await expect(systemData.setValue("other", "value")).rejects.toBe("broken");
  vi.spyOn(dbExecutor, "executeSql").mockImplementation(({ failure }) => failure?.("broken"));
  expect(await systemData.getValue("token")).toBeUndefined();
  expect(await new Promise((callback) => recents.getItems({ modelName: "Account", callback }))).toEqual([]);
  vi.restoreAllMocks();
  expect(await runSql("SELECT [Key], [Value] FROM [SysMobileData]", "SELECT * FROM [SysMobileLog]")).toEqual([
    [{ Key: "token", Value: "two" }],
    [],
  ]);
  await runSql("INSERT INTO [SysMobileProfileData] ([Id], [Key], [Value]) VALUES ('1', 'theme', 'dark')");
  expect([await profileData.get("theme"), await profileData.get("none")]).toEqual(["dark", undefined]);
});
