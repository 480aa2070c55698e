/*
 * Drives the settings manager, the secret store, the usage log and the table set-up against a
 * local device connection, then checks the resulting SQL, the stored rows and the protected keys.
 * Callback answers are turned into promises by small helpers, and raw SQL plays the part of other
 * pages or earlier versions changing the same tables. The managers are singletons that outlive a
 * single test, so their start-up state is put back before each one, after the system tables exist.
 * Device failures are queued for a set number of calls, which makes the order of calls within a
 * test matter.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { applyTexts } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import type { BaseModel } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { isSilence, promised } from "#toolkit/answer";
import "../proxy/sqlProxy";
import { connectDevice, runSql } from "../../../tests/localDevice";
import { dbExecutor } from "../executor";
import { applicationStructureInitializer } from "../schema/systemTables";
import { SysLogManager } from "../usage/sysLogManager";
import { secretStore } from "./secrets";
import { mobileSettingsManager } from "./settingsManager";

let connection: ReturnType<typeof connectDevice>;
beforeEach(async () => {
  applyTexts({ "Sys.Exception.SettingsSaveException": "Not saved" });
  connection = connectDevice();
  await applicationStructureInitializer.initSystemTables(Object.values(systemModels));
  startOver();
  // The statements that made the tables are dropped here, so a test that reads the batches sees
  // its own SQL alone.
  connection.forgetCalls();
});
afterEach(async () => {
  vi.restoreAllMocks();
  currentUserInfo.clear();
  currentUserInfo.isDevMode = false;
  await connection.close();
});

/** As in a script context that has just begun. */
function startOver() {
  // Writes a private field by its name: with false, the next load that succeeds counts as the
  // start and erases both passwords if there is no row.
  Object.assign(mobileSettingsManager, { isStartOver: false });
  // An empty set makes the store accept a password from an old row again; a name left in it would
  // have takeOver answer true without writing the key.
  Object.assign(secretStore, { renewed: new Set() });
}
/**
 * Looked up at each call, since every test gets a new connection.
 */
const keys = () => connection.device.shared("QVKeyStore", () => new Map<string, string>());
const load = () => promised<BaseModel | null>((answers) => mobileSettingsManager.load(answers));
const save = (data: object) =>
  promised<BaseModel>((answers) => mobileSettingsManager.save({ data: { ...data }, ...answers }));
const table = "[SysMobileApplicationSettings]";

test("the row is made once and then changed column by column", async () => {
  expect(await load()).toBeNull();
  // Started together, the two saves still run one after the other, because the manager chains
  // them. "serverUrl" is capitalized to match its column, and "Nothing" is dropped because the
  // model has no such column.
  const [first] = await Promise.all([save({ serverUrl: "s", Nothing: 1 }), save({ IsDevMode: true })]);
  expect(first.isModified("ServerUrl")).toBe(true);
  // The value is the one already stored, yet the column is named, so an UPDATE for it is expected
  // below.
  await save({ serverUrl: "s" });
  const record = await load();
  expect([record?.get("ServerUrl"), record?.get("IsDevMode"), record?.dirty]).toEqual(["s", true, false]);
  const updates = connection
    .batches()
    .flat()
    .filter((sql) => sql.startsWith("UPDATE"));
  // The UPDATE of the first save is skipped. Ids and times change from run to run, so quoted
  // values are masked, the "s" of ServerUrl among them.
  expect(updates.slice(1).map((sql) => sql.replace(/'[^']*'/g, "'…'"))).toEqual([
    `UPDATE ${table} SET [IsDevMode] = 1, [ModifiedById] = '…', [ModifiedOn] = '…' WHERE ${table}.[Id] = '…'`,
    `UPDATE ${table} SET [ServerUrl] = '…', [ModifiedById] = '…', [ModifiedOn] = '…' WHERE ${table}.[Id] = '…'`,
  ]);
});

test("a save of the whole row leaves what other pages changed; columns that are named are always written", async () => {
  const stored = async () => {
    const [rows] = await runSql(`SELECT [ServerUrl], [Login], [CultureName], [ApplicationRevision] FROM ${table}`);
    return Object.values(rows?.[0] ?? {});
  };
  const saveAll = () => save(currentUserInfo.getData());
  Object.assign(currentUserInfo, { serverUrl: "s", login: "ann", cultureName: "en" });
  await saveAll();
  await runSql(`DELETE FROM ${table}`);
  // Nothing has changed since the last save, but the row is gone: the INSERT carries the values of
  // the whole image and brings it back.
  await saveAll();
  expect(await stored()).toEqual(["s", "ann", "en", null]);

  await runSql(`UPDATE ${table} SET [CultureName] = 'de', [ApplicationRevision] = 7`);
  currentUserInfo.login = "bob";
  // The INSERT is ignored because the row exists, and of the image just the login is written. So
  // "de" and 7, set from outside, survive even though the image still says "en".
  await saveAll();
  expect(await stored()).toEqual(["s", "bob", "de", 7]);
  await save({ cultureName: "en" });
  expect(await stored()).toEqual(["s", "bob", "en", 7]);

  // A value whose save failed or was cancelled is still to be written, and so is all that was cleared.
  currentUserInfo.login = "eve";
  vi.spyOn(logger, "logException").mockReturnValue();
  connection.device.answer("QVDBEnginePlugin", "executeBatchChange", { failure: "busy", times: 1 });
  await expect(saveAll()).rejects.toBeDefined();
  dbExecutor.IsDestroyed = true;
  vi.spyOn(logger, "warn").mockReturnValue();
  // A destroyed executor ends the save as cancelled, not failed, and the promise rejects with a
  // silence. Both ways out call end(false), which keeps "eve" due for the next save.
  await expect(saveAll()).rejects.toSatisfy(isSilence);
  dbExecutor.IsDestroyed = false;
  await saveAll();
  expect(await stored()).toEqual(["s", "eve", "en", 7]);
  currentUserInfo.clearUserData();
  // Cleared columns count as changed, so they overwrite the row with null, the revision 7
  // included; the server address is kept.
  await saveAll();
  expect(await stored()).toEqual(["s", null, null, null]);
});

describe("passwords", () => {
  test("live under protected keys and reach neither the row nor a log", async () => {
    currentUserInfo.isDevMode = true;
    await save({ Login: "ann", password: "secret", ClientCertificatePassword: "hidden" });
    expect([...keys()]).toEqual([
      ["Password", "secret"],
      ["ClientCertificatePassword", "hidden"],
    ]);
    const record = await load();
    currentUserInfo.saveFromRecord(record!);
    expect([currentUserInfo.password, currentUserInfo.clientCertificatePassword]).toEqual(["secret", "hidden"]);
    await save(currentUserInfo.getData());
    const [rows, log] = await runSql(`SELECT * FROM ${table}`, "SELECT [Message] FROM [SysLog]");
    // The password columns are marked as modified but have no value in the record, so the UPDATE
    // sets them to null.
    expect(rows).toEqual([expect.objectContaining({ Login: "ann", Password: null, ClientCertificatePassword: null })]);
    expect(JSON.stringify(log)).toContain("SysMobileApplicationSettings save: ");
    expect(JSON.stringify([log, connection.device.calls])).not.toMatch(/secret|hidden/);
    // An empty password erases its key instead of storing an empty text.
    await save({ Password: "" });
    expect([...keys().keys()]).toEqual(["ClientCertificatePassword"]);
  });

  test("of an earlier version's row move to their keys", async () => {
    const { sysSettingsRecordId: id } = mobileSettingsManager;
    await runSql(`INSERT INTO ${table} ([Id], [Login], [Password]) VALUES ('${id}', 'ann', 'old')`);
    vi.spyOn(logger, "error").mockReturnValue();
    connection.device.answer("QVKeyStore", "write", { failure: "locked", times: 1 });
    // The first load can't write the key, so "old" stays in the row. The second moves it and
    // empties the column, and the third reads it from the key alone.
    for (const stored of ["old", null, null]) {
      expect((await load())?.get("Password")).toBe("old");
      expect(await runSql(`SELECT [Login], [Password] FROM ${table}`)).toEqual([[{ Login: "ann", Password: stored }]]);
    }
  });

  test.each([
    ["a new one", 1, "new", {}],
    ["none any more", 1, null, {}],
    ["a new one given to the save", 2, "new", { Password: "new" }],
  ])("that couldn't move are forgotten when the user has %s", async (_what, times, password, given) => {
    const { sysSettingsRecordId: id } = mobileSettingsManager;
    await runSql(`INSERT INTO ${table} ([Id], [Password]) VALUES ('${id}', 'old')`);
    vi.spyOn(logger, "error").mockReturnValue();
    connection.device.answer("QVKeyStore", "write", { failure: "locked", times });
    expect((await load())?.get("Password")).toBe("old");
    // The name has to count as renewed before the save loads the row; otherwise that load would
    // move "old" into the key, over the user's choice.
    if (!("Password" in given)) currentUserInfo.password = password;
    await save({ Login: "ann", ...given });
    expect(await runSql(`SELECT [Login], [Password] FROM ${table}`)).toEqual([[{ Login: "ann", Password: null }]]);
    // With the renewed names forgotten, the load below shows what the row and the key really hold.
    startOver();
    expect((await load())?.get("Password")).toBe(password);
  });

  test("without a row are forgotten at the start, and only then", async () => {
    keys().set("Password", "left over");
    vi.spyOn(logger, "logException").mockReturnValue();
    connection.device.answer("QVDBEnginePlugin", "executeBatchSelect", { failure: "busy", times: 1 });
    // A load that fails doesn't count as the start, so the left-over key is erased by the next
    // one, which succeeds and finds no row.
    await expect(load()).rejects.toMatchObject({ innerException: expect.anything() });
    expect(await load()).toBeNull();
    expect([...keys()]).toEqual([]);
    currentUserInfo.password = "new";
    // There is still no row, but the start is over: this load must leave the new password alone.
    expect(await load()).toBeNull();
    await save({ Login: "ann" });
    expect((await load())?.get("Password")).toBe("new");
    await promised((answers) => mobileSettingsManager.clear({ ...answers, success: () => answers.success(null) }));
    // A key that outlived the clearing would show up as a further element after the null.
    expect([await load(), ...keys()]).toEqual([null]);
  });
});

test("a failed save says what was meant, and why", async () => {
  vi.spyOn(logger, "logException").mockReturnValue();
  await runSql(`DROP TABLE ${table}`);
  await expect(save({ Login: "ann" })).rejects.toMatchObject({
    message: "Not saved",
    innerException: expect.anything(),
  });
  await expect(load()).rejects.toMatchObject({ innerException: expect.anything() });
});

test("usage statistics are written in developer mode, each transaction once and none about themselves", async () => {
  const write = (config: object) =>
    new Promise<void>((callback) => SysLogManager.write({ message: "m", ...config, callback }));
  // Developer mode is still off, so this entry must not appear among the rows read below.
  await write({});
  currentUserInfo.isDevMode = true;
  await write({ message: ["a", "b"], component: "Test", duration: 5 });
  // The log entry for this SELECT comes from the executor, not from a call to write.
  await promised((answers) => systemModels.SysMobileData.load("x", { success: () => answers.success(null) }));
  await write({ message: null, scope: mobileSettingsManager });
  // Of 1000 parts the first 500 are kept and the rest is given as a number: "and 500 more".
  await write({ message: Array(1000).fill("a long list"), component: "Test" });
  const [rows] = await runSql("SELECT [Message], [Component], [Duration] FROM [SysLog] ORDER BY rowid");
  expect(rows).toEqual([
    { Message: "a;b", Component: "Test", Duration: 5 },
    expect.objectContaining({ Message: expect.stringMatching(/^SELECT/), Component: "Quovane.Sql.DBExecutor" }),
    { Message: null, Component: "Quovane.MobileSettingsManager", Duration: 0 },
    expect.objectContaining({ Message: expect.stringMatching(/^(a long list;){500} and 500 more$/) }),
  ]);
  await new Promise<void>((callback) => SysLogManager.clear({ callback }));
  expect((await runSql("SELECT * FROM [SysLog]"))[0]).toHaveLength(1);
});

test("a table gets the columns that a newer version brought, and names differ by more than case", async () => {
  // SQLite compares column names without regard to case, so [ID] already serves as the model's Id,
  // and adding [Id] would fail as a duplicate.
  await runSql(
    "DROP TABLE [SysMobileSyncErrorLog]",
    "CREATE TABLE [SysMobileSyncErrorLog] ([ID] TEXT, [Title] TEXT, [Old] TEXT)",
  );
  connection.forgetCalls();
  await applicationStructureInitializer.initSystemTables([systemModels.SysMobileSyncErrorLog]);
  // The last batch holds just the added columns; the existing [ID], [Title] and [Old] get no
  // statement there.
  expect(
    connection
      .batches()
      .at(-1)
      ?.map((sql) => sql.split("ADD COLUMN ")[1]),
  ).toEqual([
    "[SysMobileLogId] TEXT",
    "[Text] TEXT",
    "[AdditionalData] TEXT",
    "[CreatedById] TEXT",
    "[CreatedOn] DATETIME",
    "[ModifiedById] TEXT",
    "[ModifiedOn] DATETIME",
  ]);
});
