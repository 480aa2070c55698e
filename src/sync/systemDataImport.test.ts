/*
 * Runs the system data import between a started server and a test device, both made anew for each
 * test. The helpers `synchronize` and `read` are handed to `callClient` and work on the `Quovane`
 * they get there. The tests change the server's data or its answer through `controls`,
 * synchronize, and then compare how the run ended and what the device holds.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { type StartedServer, startServer } from "../../dev/server/servers";
import { id, smallCompany } from "../../dev/server/tests/smallCompany";
import { callClient } from "../../tests/offlineClient";
import { startOnline } from "../../tests/onlineClient";
import { type ScriptContext, testDevice } from "../../tests/scriptContext";

type Client = any;

let started: StartedServer;
let device: ReturnType<typeof testDevice>;
let client: ScriptContext;
beforeEach(async () => {
  started = await startServer({ company: smallCompany });
  device = testDevice();
  client = await startOnline(device, started);
});
afterEach(async () => {
  client.kill();
  device.remove();
  await started.close();
});

/** Brings the system data, and answers how that ended; wanted stops come while the server is asked. */
async function synchronize(Quovane: Client, { isToStop = false } = {}): Promise<string[]> {
  const ends: string[] = [];
  // Only the first end settles the promise, but each end is noted. A second one that comes before
  // the function goes on is still in the list, so `["failure"]` also shows that no other end came
  // along with it.
  await new Promise<void>((resolve) => {
    const end = (how: string) => () => {
      ends.push(how);
      resolve();
    };
    const module = Quovane.Sync.SystemDataImportSyncModule;
    const answers = { success: end("success"), failure: end("failure"), stopSync: end("stop") };
    module.synchronize({ sysSettingsImportConfig: ["VisitRadius"], ...answers });
    // The stop follows in the same turn as the start, before any answer of the server can be
    // handled.
    if (isToStop) module.stop();
  });
  return ends;
}

/** What the device has: settings by their codes, workplaces, the server's product, and the changes that wait for the server. */
async function read(Quovane: Client) {
  const load = (modelName: string) => Quovane.DataUtils.load({ modelName, proxy: "qvsql" });
  const settings = await load("SysMobileSettings");
  // Workplace names are sorted, so the comparisons don't depend on the order in which rows are
  // read.
  return {
    settings: Object.fromEntries(settings.map((row: Client) => [row.get("Code"), row.get("Value")])),
    workplaces: (await load("SysMobileWorkplace")).map((row: Client) => row.get("Name")).sort(),
    product: Quovane.CurrentUserInfo.productInfo,
    changes: (await load("SysMobileLog")).length,
  };
}

test("the device has the system data that the server has, and writes only what differs", async () => {
  const { controls } = started.server;
  expect(await callClient(client, synchronize)).toEqual(["success"]);
  const first = (await callClient(client, read)) as { settings: object };
  expect(first).toMatchObject({
    settings: { VisitRadius: "200" },
    workplaces: ["Field service", "Sales"],
    product: expect.stringContaining('"Minor":14'),
    changes: 0,
  });

  // The server now differs in two places: one setting has a new value and one workplace is gone.
  // The stopped run after this must leave the device as it was in `first`.
  controls.setting({ code: "VisitRadius", value: 300 });
  controls.row({ model: "SysMobileWorkplace", id: id(932), values: null });
  expect(await callClient(client, synchronize, { isToStop: true })).toEqual(["stop"]);
  expect(await callClient(client, read)).toEqual(first);
  // Empties the list of calls in place, so that only the writes of the next run are counted.
  device.calls.splice(0);
  expect(await callClient(client, synchronize)).toEqual(["success"]);
  // No quote may stand between the verb and the table, which keeps a match within one string of
  // the JSON. Two matches are expected: the setting that went from 200 to 300, and the workplace
  // that went.
  const written = JSON.stringify(device.calls).match(/(INSERT|UPDATE|DELETE)[^"]*SysMobile(Settings|Workplace)\b/g);
  expect(written).toHaveLength(2);
  expect(await callClient(client, read)).toEqual({
    ...first,
    settings: { ...first.settings, VisitRadius: "300" },
    workplaces: ["Sales"],
  });
});

test("models that the application doesn't have are passed over, and a failure is told once", async () => {
  const { controls } = started.server;
  const answer = (status: number, body: unknown) =>
    controls.rule({ match: { path: "loadSysData" }, do: { status, body } });
  // `Unknown` has no model class and must not make the run fail, while the workplace sent beside
  // it is still saved.
  answer(200, { Unknown: [{ Id: id(1) }], SysMobileWorkplace: [{ Id: id(2), Name: "Home", Code: "Home" }] });
  expect(await callClient(client, synchronize)).toEqual(["success"]);
  expect(await callClient(client, read)).toMatchObject({ workplaces: ["Home"] });
  // An answer that names no table replaces none, so "Home" has to outlast it.
  answer(200, {});
  expect(await callClient(client, synchronize)).toEqual(["success"]);
  answer(500, "broken");
  expect(await callClient(client, synchronize)).toEqual(["failure"]);
  // Null in place of a list of rows is a failure and doesn't mean an empty table: the last read
  // still finds "Home".
  answer(200, { SysMobileWorkplace: null, SysMobileSettings: null });
  expect(await callClient(client, synchronize)).toEqual(["failure"]);
  expect(await callClient(client, read)).toMatchObject({ workplaces: ["Home"] });
});
