/*
 * Checks the dates from which imports continue, on a local device database and, for the clock
 * tests, a test server. Each manager stands for one key of the Contact model; a date is written
 * through one manager and read back through another, so it has to pass through the table. The
 * tests share that table, and the first one lists all its rows, so it has to run before the second
 * stores a date under its own key.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { systemModels } from "#data/models/systemModels";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { promised } from "#toolkit/answer";
import { replaceEnvironment } from "#toolkit/environment";
import { smallCompany } from "../../../dev/server/tests/smallCompany";
import { connectServer } from "../../../tests/businessServer";
import { connectDevice, runSql } from "../../../tests/localDevice";
import { readImportStart, SyncScheduleManager } from "./scheduleManager";
import "#database/proxy/sqlProxy";

let device: ReturnType<typeof connectDevice>;
beforeAll(async () => {
  device = connectDevice();
  await applicationStructureInitializer.initSystemTables([systemModels.SysMobileSyncDate]);
});
afterAll(() => device.close());

const managerOf = (key: string | null, serverDate: Date | null = null) =>
  SyncScheduleManager.create({ modelName: "Contact", key, serverDate });
const lastOf = (manager: SyncScheduleManager) => promised<Date | null>((answers) => manager.getLastSyncDate(answers));
/**
 * The hour tells the stored dates apart, so a later read shows which store it came from.
 */
const store = (key: string | null, hour: number) => {
  const manager = managerOf(key, new Date(2026, 0, 1, hour));
  return promised<void>((answers) => manager.updateLastSyncDateRecord(answers));
};

test("each importer of a model has one date, which its next import begins with", async () => {
  expect(await lastOf(managerOf(null))).toBeNull();
  await store(null, 1);
  await store("Recents", 2);
  await store("", 3);
  expect(await Promise.all([null, "", "Recents", "Other"].map((key) => lastOf(managerOf(key))))).toEqual([
    new Date(2026, 0, 1, 3),
    new Date(2026, 0, 1, 3),
    new Date(2026, 0, 1, 2),
    null,
  ]);
  // Three stores leave two rows, since the third replaced the date of the first. SQLite sorts NULL
  // ahead of text.
  const [rows] = await runSql("SELECT [Key] FROM [SysMobileSyncDate] ORDER BY [Key]");
  expect(rows).toEqual([{ Key: null }, { Key: "Recents" }]);
});

test("where the server's clock was ahead at the last import, the next begins earlier", async () => {
  const { server, close } = await connectServer({ company: smallCompany });
  const [now, hour] = [Date.now(), 3_600_000];
  /** Answers when one began, and since when it read. */
  const importAt = async (offset: number) => {
    server.controls.clock({ offset });
    const serverDate = await readImportStart();
    const dates = managerOf("Clock", serverDate);
    // The last date has to be read before the next line overwrites it with this import's start.
    const since = await lastOf(dates);
    await promised<void>((answers) => dates.updateLastSyncDateRecord(answers));
    return { serverDate, since };
  };
  // This leaves a stored date that lies a day ahead of the server's clock in the next import.
  await importAt(24 * hour);
  const { since, serverDate } = await importAt(0);
  // The next import reads from about one hour before now, not from the stored date. The bounds
  // leave six minutes on either side for the time the test takes.
  expect(Number(since)).toBeGreaterThan(now - 1.1 * hour);
  expect(Number(since)).toBeLessThan(now - 0.9 * hour);
  // The date stored by the second import isn't ahead any more, so it comes back unchanged.
  expect((await importAt(0)).since).toEqual(serverDate);
  await close();
});

test("an import starts at the server's time, also when the device's clock was set since the last", async () => {
  const server = await connectServer({ company: smallCompany });
  for (const shift of [0, -3_600_000, 86_400_000]) {
    // Only the environment's clock is shifted: not at all, an hour back, a day ahead. Date.now
    // itself stays right, so it can supply the bounds.
    const restore = replaceEnvironment({ now: () => Date.now() + shift });
    const before = Date.now();
    const start = (await readImportStart()).getTime();
    restore();
    // The start has to lie between the two real times whatever the shift, with one millisecond of
    // slack at the lower end.
    expect(start).toBeGreaterThanOrEqual(before - 1);
    expect(start).toBeLessThanOrEqual(Date.now());
  }
  await server.close();
});
