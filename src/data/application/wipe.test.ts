import { existsSync, readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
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
