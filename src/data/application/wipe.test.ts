import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import type { Model } from "../../../dev/server/store/model";
import { id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { SynchronizingClient } from "../../../tests/synchronizingClient";

/** Answers what the tables still hold, and what the client knows of its user. */
async function clear(Quovane: any) {
  const ask = (object: any, operation: string, config = {}) =>
    new Promise<any>((success, failure) => object[operation]({ ...config, success, failure }));
  const read = async (sql: string) => {
    const [{ rows }] = await ask(Quovane.DBExecutor, "executeSql", { sqls: [sql] });
    return Array.from({ length: rows.length }, (_, index) => rows.item(index));
  };
  const sqls = ["INSERT INTO [SysMobileServer] ([Id]) VALUES ('1')"];
  await ask(Quovane.DBExecutor, "executeSql", { sqls });
  const triggers = async () => (await read("SELECT name FROM sqlite_master WHERE type = 'trigger'")).length;
  const before = await triggers();
  const callers: unknown[] = [];
  Quovane.Features.items.UseMobileCallerId = true;
  Object.assign(Quovane.CallerId, {
    isSupported: () => Quovane.Features.getIsEnabled("UseMobileCallerId"),
    Manager: { updateAddressBook: ({ data, success }: any) => success(callers.push(data)) },
  });
  await ask(Quovane.ApplicationUtils, "clearApplicationData");
  const filled: string[] = [];
  for (const { name } of await read("SELECT name FROM sqlite_master WHERE type = 'table'")) {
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
  expect(await client.call(clear)).toEqual({
    ...{ filled: ["SysMobileServer"], hasTriggers: true, login: null, serverUrl: "", applicationRevision: null },
    SysSettings: {},
    callers: [{}],
  });
  expect([readdirSync(folder("AppStructure")), readdirSync(folder("Downloads"))]).toEqual([[], [".nomedia"]]);
  await client.signIn("ben");
  expect((await client.synchronize()).end).toBe("success");
  expect(await client.read("here")).toEqual(await client.read("at the server"));
  await client.close();
});

/** Erases a record on the device, and takes that back. */
async function eraseAndRestore(client: SynchronizingClient, recordId: string): Promise<void> {
  await client.do({ model: "Contact", id: recordId, values: null });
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
  expect(await client.read("here")).toMatchObject({ [id(601)]: { Name: "New" }, [id(602)]: { Contact: id(601) } });
  await client.close();
});
