/*
 * Runs a client against a started server and a test device, and checks which database a first
 * synchronization leaves in place. Each source is recognised by a marker table that makeDatabase
 * puts into its file. The steps of the test build on each other, since they share one client and
 * its local database: records that wait, then the server's database, then the one of the
 * application.
 */
import { mkdirSync, readFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { openDatabase } from "../../../dev/host/services/database";
import { type StartedServer, startServer } from "../../../dev/server/servers";
import { id } from "../../../dev/server/tests/smallCompany";
import { callClient } from "../../../tests/offlineClient";
import { startOnline } from "../../../tests/onlineClient";
import { type ScriptContext, testDevice } from "../../../tests/scriptContext";

let server: StartedServer;
let device: ReturnType<typeof testDevice>;
let client: ScriptContext;
beforeEach(async () => {
  server = await startServer();
  device = testDevice();
  client = await startOnline(device, server);
});
// The client ends before the device and the server that it was started with.
afterEach(async () => {
  client.kill();
  device.remove();
  await server.close();
});

/** A database that is ready for use, with a table that names where it came from. */
function makeDatabase(from: string): Buffer {
  const folder = join(device.files, from);
  // This throws if the folder is there already, so each name can be used once per device.
  mkdirSync(folder);
  const database = openDatabase(folder);
  // Without a write-ahead log the content is all in client.db, the one file that is read below.
  database.exec(`CREATE TABLE [From_${from}] (a); PRAGMA journal_mode = DELETE`);
  database.close();
  return readFileSync(join(folder, "client.db"));
}

/** The first download of a structure without models; answers where the database has come from, if from anywhere, and whose it is. */
async function synchronize(Quovane: any, hasChanges: boolean) {
  // Turns the success and failure callbacks into a promise, which keeps just the first argument of
  // success.
  const ask = (object: any, operation: string, config: object) =>
    new Promise<any>((success, failure) => object[operation]({ ...config, success, failure }));
  await ask(Quovane.ApplicationInfo, "initialize", {});
  await Quovane.ApplicationStructureInitializer.initialize();
  const { root } = Quovane.AppDirectoryStructure.getAppStructurePathConfigForRevision(0);
  await ask(Quovane.Directory, "create", { name: root });
  await (await Quovane.File.create({ name: `${root}/appmetadata` })).write({ text: '{"models":[]}' });
  if (hasChanges) {
    // One logged record is enough for canReplace to answer false, so the local database is updated
    // instead of replaced.
    const sqls = ["INSERT INTO [SysMobileLog] ([Id], [ModelName]) VALUES ('1', 'Contact')"];
    await ask(Quovane.DBExecutor, "executeSql", { sqls });
  }
  const config = { isFirstSync: true, checkForPredefinedDatabase: true, newRevision: 0 };
  await ask(Quovane.Sync.DatabaseStructureSyncModule, "synchronize", config);
  const sqls = ["SELECT [name] FROM [sqlite_master] WHERE [name] LIKE 'From%'"];
  const [{ rows }] = await ask(Quovane.DBExecutor, "executeSql", { sqls });
  // The login is read after the exchange, to show that keepSettings has written the user into the
  // new database.
  const settings = await ask(Quovane.MobileSettingsManager, "load", {});
  return [rows.length > 0 ? rows.item(0).name : null, settings.get("Login")];
}

test("a database that is ready for use comes with the application, or else from the server", async () => {
  const Data = new Uint8Array(makeDatabase("server"));
  server.server.controls.row({ model: "MobileData", id: id(1), values: { Key: "MobileDatabase", Data } });
  // The server offers a database, but the waiting record keeps the local one, which has no marker
  // table.
  expect(await callClient(client, synchronize, true)).toEqual([null, "ann"]);
  // The record would otherwise still wait in the next call and prevent the replacement again.
  const sqls = ["DELETE FROM [SysMobileLog]"];
  await callClient(client, (Quovane: any, sqls: string[]) => Quovane.DBExecutor.executeSql({ sqls }), sqls);
  expect(await callClient(client, synchronize, false)).toEqual(["From_server", "ann"]);

  makeDatabase("package");
  // The copy is tried before the download, so this path wins although the server still has its
  // row.
  device.answer("QVCopyDB", "checkPredefinedDatabaseExists", { value: "/package/client.db" });
  expect(await callClient(client, synchronize, false)).toEqual(["From_package", "ann"]);
});
