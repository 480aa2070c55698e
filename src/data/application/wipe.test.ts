/*
 * Wipes a running client by `clearApplicationData` and looks at what is left in its tables, its
 * folders and the raw database files. Failures are injected by prepared answers of the device's
 * plugins, so that a wipe stops or retries at a chosen step. After most wipes somebody signs in
 * and synchronizes again, which shows that the client works from an empty state.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { databaseFile, releaseDatabase } from "../../../dev/host/services/database";
import type { Model } from "../../../dev/server/store/model";
import { id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { damage } from "../../../tests/damage";
import { SynchronizingClient } from "../../../tests/synchronizingClient";

/** Answers what the tables still hold, and what the client knows of its user. */
async function clear(Quovane: any) {
  // Makes a promise of an operation that answers through `success` and `failure` in its config.
  const ask = (object: any, operation: string, config = {}) =>
    new Promise<any>((success, failure) => object[operation]({ ...config, success, failure }));
  const read = async (sql: string) => {
    const [{ rows }] = await ask(Quovane.DBExecutor, "executeSql", { sqls: [sql] });
    return Array.from({ length: rows.length }, (_, index) => rows.item(index));
  };
  // This row has to outlive the wipe, so `filled` also proves that the tables to be kept are kept.
  const sqls = ["INSERT INTO [SysMobileServer] ([Id]) VALUES ('1')"];
  await ask(Quovane.DBExecutor, "executeSql", { sqls });
  // The wipe drops the triggers and creates them again from their SQL. Equal counts before and
  // after show that, and `before > 0` keeps a database without triggers from passing.
  const triggers = async () => (await read("SELECT name FROM sqlite_master WHERE type = 'trigger'")).length;
  const before = await triggers();
  const callers: unknown[] = [];
  // Support hangs on the switch, so the address book is cleared only if that happens before the
  // wipe clears the features.
  Quovane.Features.items.UseMobileCallerId = true;
  Object.assign(Quovane.CallerId, {
    isSupported: () => Quovane.Features.getIsEnabled("UseMobileCallerId"),
    Manager: { updateAddressBook: ({ data, success }: any) => success(callers.push(data)) },
  });
  await ask(Quovane.ApplicationUtils, "clearApplicationData");
  const filled: string[] = [];
  for (const { name } of await read("SELECT name FROM sqlite_master WHERE type = 'table'")) {
    // `SysMobileData` must not turn up here: the wipe's own note in it is deleted as the last
    // step, once the files are gone.
    if ((await read(`SELECT 1 FROM [${name}] LIMIT 1`)).length > 0) filled.push(name);
  }
  const { login, serverUrl, applicationRevision } = Quovane.CurrentUserInfo;
  const { SysSettings } = Quovane;
  return {
    filled,
    hasTriggers: before > 0 && before === (await triggers()),
    login,
    serverUrl,
    applicationRevision,
    SysSettings,
    callers,
  };
}

test("a wipe leaves nothing of the user, and the application can begin anew", async () => {
  const client = await SynchronizingClient.start();
  await client.synchronize();
  const folder = (...names: string[]) => join(client.device.files, "Pellium700", ...names);
  expect(existsSync(folder("AppStructure", "rev_0"))).toBe(true);
  // The single `{}` among the callers is one update of the address book with empty data.
  expect(await client.call(clear)).toEqual({
    ...{ filled: ["SysMobileServer"], hasTriggers: true, login: null, serverUrl: "", applicationRevision: null },
    SysSettings: {},
    callers: [{}],
  });
  // `emptyFolders` removes the folders whole and then has the directory structure created again,
  // so both exist here without the user's files.
  expect([readdirSync(folder("AppStructure")), readdirSync(folder("Downloads"))]).toEqual([[], [".nomedia"]]);
  await client.signIn("ben");
  expect((await client.synchronize()).end).toBe("success");
  expect(await client.read("here")).toEqual(await client.read("at the server"));
  await client.close();
});

test("a wipe makes itself room, fails with all records in place, and leaves no names in the file, not even in a damaged one", async () => {
  const client = await SynchronizingClient.start();
  const { device } = client;
  // A rare word in the name makes the record easy to find in the bytes of the database files.
  client.controls.row({ model: "Contact", id: id(601), values: { Name: "Rosalind Unforgotten" } });
  await client.synchronize();
  const photo = join(device.files, "Pellium700/Downloads/photo.jpg");
  const structure = join(device.files, "Pellium700/AppStructure/rev_0");
  // Searches the raw files, side files included, since SQLite can leave the bytes of deleted rows
  // in place until `VACUUM` rewrites the database.
  const isKnown = () =>
    readdirSync(device.files).some(
      (name) => name.includes("client.db") && readFileSync(join(device.files, name)).includes("Unforgotten"),
    );
  // Each message makes one batch of statements fail, in the order given. The photo is written anew
  // every time because an earlier round may have removed it.
  const wipe = async (...failures: string[]) => {
    writeFileSync(photo, "photo");
    for (const message of failures) {
      device.answer("QVDBEnginePlugin", "executeBatchChange", { failure: { message }, times: 1 });
    }
    const outcome = await client.call(async (Quovane: any) => {
      const ask = (success: any, failure: any) =>
        Quovane.ApplicationUtils.clearApplicationData({ success: () => success("wiped"), failure });
      return new Promise(ask).catch((error) => error.getMessage());
    });
    // A prepared failure that wasn't used would otherwise hit the next round.
    device.clearAnswers();
    return [outcome, existsSync(photo), existsSync(structure), isKnown()];
  };
  const [locked, full] = ["database is locked", "database or disk is full"];
  // A lock is thrown on at once: removing files wouldn't help, so photo, structure and records
  // stay.
  expect(await wipe(locked)).toEqual([expect.stringContaining(locked), true, true, true]);
  // The first failure costs the downloads, to make room; the second ends the wipe. So the photo is
  // gone, while structure and records are still there for the next round.
  expect(await wipe(full, full)).toEqual([expect.stringContaining(full), false, true, true]);
  // One failure, then the second try succeeds and the wipe runs to its end.
  expect(await wipe(full)).toEqual(["wiped", false, false, false]);

  await client.signIn("ann");
  await client.synchronize();
  releaseDatabase(device, databaseFile(device));
  damage(databaseFile(device), "Contact");
  // Here the database is replaced whole instead of being emptied, and the note goes into the new
  // one.
  expect(await wipe()).toEqual(["wiped", false, false, false]);
  await client.signIn("ann");
  expect((await client.synchronize()).end).toBe("success");
  expect(await client.read("here")).toEqual(await client.read("at the server"));
  await client.close();
});

test("a wipe that breaks off after the tables are empty is finished before somebody signs in", async () => {
  const client = await SynchronizingClient.start();
  await client.synchronize();
  const photo = join(client.device.files, "Pellium700/Downloads/photo.jpg");
  // Restarts the application and lets it finish a wipe; whether the photo is still there tells if
  // files were removed.
  const start = async () => {
    await client.restart();
    await client.call(({ LoginLauncher }: any) => new Promise<void>((next) => LoginLauncher.finishWipe(next)));
    return existsSync(photo);
  };
  writeFileSync(photo, "photo");
  expect(await start()).toBe(true);
  const breakOff = async () => {
    // The tables are empty and the note is written by the time the removal of a folder fails, so
    // the note stays behind with the photo.
    client.device.answer("QVFileSystem", "removeRecursively", { failure: { code: 9 }, times: 1 });
    await expect(client.call(clear)).rejects.toBeDefined();
    expect(existsSync(photo)).toBe(true);
  };
  await breakOff();
  expect(await start()).toBe(false);
  writeFileSync(photo, "photo");
  // Finishing has deleted the note, so a file written afterwards is left alone.
  expect(await start()).toBe(true);
  await breakOff();
  // Who has signed in all the same keeps what is there by now.
  await client.signIn("ann");
  await client.synchronize();
  // `finishWipe` holds back once the settings have an `ApplicationRevision`, even where the note
  // is still in the table.
  expect(await start()).toBe(true);
  await client.close();
});

/** Erases a record on the device, and takes that back. */
async function eraseAndRestore(client: SynchronizingClient, recordId: string): Promise<void> {
  await client.do({ model: "Contact", id: recordId, values: null });
  // Takes the first log record for the erasure just made, so no other may stand before it.
  await client.call(async ({ DataUtils, Sync }: any) => {
    const [logRecord] = await DataUtils.load({ modelName: "SysMobileLog" });
    await new Promise((success, failure) => new Sync.LogManager().restoreRecord({ logRecord, success, failure }));
  });
}

test("after a wipe the first structure counts anew, though it has the number of an earlier one", async () => {
  const client = await SynchronizingClient.start();
  const model = smallCompany.models.find(({ name }) => name === "ContactCommunication") as Model;
  const useCascade = (cascade: boolean) =>
    client.controls.structure({
      models: [{ ...model, columns: model.columns.map((column) => ({ ...column, cascade })) }],
    });
  // The first round runs without cascade and the second with it. A client that took the structure
  // after the wipe for the one it knew would go on without.
  useCascade(false);
  client.controls.row({ model: "Contact", id: id(601), values: { Name: "New" } });
  client.controls.row({ model: "ContactCommunication", id: id(602), values: { Number: "1", Contact: id(601) } });
  await client.synchronize();
  await eraseAndRestore(client, id(601));
  await client.call(clear);
  useCascade(true);
  await client.signIn("ann");
  await client.synchronize();
  await eraseAndRestore(client, id(601));
  // The communication must be back too, and still point to its contact.
  expect(await client.read("here")).toMatchObject({ [id(601)]: { Name: "New" }, [id(602)]: { Contact: id(601) } });
  await client.close();
});
