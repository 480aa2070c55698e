/*
 * Checks that the client's offline work survives restarts, failures and sudden death. Before each
 * test a new device gets an installed client with its models declared; a restart kills that client
 * and starts another on the same device, whose files remain. One test plays the shared story in
 * order, others break a save at different points and count the rows in the database file itself,
 * past the client. The last uses a device without any installed models.
 */
import { spawnSync } from "node:child_process";
import { afterEach, beforeEach, describe, expect, test } from "vitest";
import { openDatabase } from "../dev/host/services/database";
import { callClient, startClient, startWithModels } from "./offlineClient";
import { declare, descriptions, install, story } from "./offlineStory";
import { type ScriptContext, testDevice } from "./scriptContext";

let device: ReturnType<typeof testDevice>;
let client: ScriptContext;
beforeEach(async () => {
  device = testDevice();
  client = await startClient(device);
  await callClient(client, install, descriptions);
  await callClient(client, declare, descriptions);
});
afterEach(() => device.remove());

test("an offline user's work, in Node.js", async () => {
  // The steps share one test because later ones work with the records that earlier ones left.
  for (const step of story) {
    if (step === "restart") {
      client.kill();
      client = await startWithModels(device);
    } else expect(await callClient(client, step.use), step.name).toEqual(step.expected);
  }
  expect(client.uncaught).toEqual([]);
});

describe("a record, its detail and their entries in the change log are there together or not at all", () => {
  // Sent to the client as text, so it can use only its arguments. It answers "saved", or "failed"
  // and "saved" if the second try works; were the record no longer a phantom after the failure,
  // the second value would be false. A second failure rejects.
  const save = async ({ model, QueryConfig }: any, id: string) => {
    const contact = new model.Contact({ Id: id, Name: "Ann" });
    contact.Activities().add({ Id: id, Title: "Call", Contact: id });
    const queryConfig = new QueryConfig({ modelName: "Contact", attachAssociations: true });
    queryConfig.associationsConfig.add("Activities", new QueryConfig({ modelName: "Activity" }));
    const once = () => new Promise((success, failure) => contact.save({ queryConfig, success, failure }));
    const first = await once().catch(() => "failed");
    return first === "failed" ? [first, contact.phantom && (await once()) && "saved"] : ["saved"];
  };

  /** How many rows there are of a record: in its own table, in its detail's and in the change log. */
  function rowsOf(id: string): number[] {
    const database = openDatabase(device.files);
    const counts = ["[Contact] WHERE [Id]", "[Activity] WHERE [Id]", "[SysMobileLog] WHERE [RecordId]"].map((where) =>
      database.prepare(`SELECT COUNT(*) FROM ${where} = ?`).raw(true).get(id),
    );
    database.close();
    return (counts as [number][]).flat();
  }
  const none = [0, 0, 0];
  // One contact, one activity and two log entries, which share the id because the record and its
  // detail are given the same one.
  const all = [1, 1, 2];

  test.each(["openDatabase", "executeBatchChange"])("when the device fails at %s", async (action) => {
    // The first client has already run SQL during the installation. A new one is needed for the
    // save to be what opens the database.
    client.kill();
    client = await startWithModels(device);
    device.answer("QVDBEnginePlugin", action, { failure: "no power", times: 1 });
    expect(await callClient(client, save, "a")).toEqual(["failed", "saved"]);
    expect(rowsOf("a")).toEqual(all);
  });

  test.each(["Contact", "SysMobileLog", "Activity"])("when the statement that writes %s fails", async (table) => {
    const database = openDatabase(device.files);
    // Raises once the table holds the given number of rows. Contact and Activity fail at their
    // first insert; the log fails at its second, when one entry is already written and has to be
    // rolled back.
    const raise = `SELECT RAISE(ABORT, 'full') WHERE (SELECT COUNT(*) FROM [${table}]) = ${table === "SysMobileLog" ? 1 : 0}`;
    database.exec(`CREATE TRIGGER [Full] BEFORE INSERT ON [${table}] BEGIN ${raise}; END`);
    const failed = callClient(client, save, "a").catch(() => "failed twice");
    expect(await failed).toBe("failed twice");
    expect(rowsOf("a")).toEqual(none);
    database.exec("DROP TRIGGER [Full]");
    database.close();
    expect(await callClient(client, save, "a")).toEqual(["saved"]);
    expect(rowsOf("a")).toEqual(all);
  });

  test("when the page dies between any two of its steps", async () => {
    const outcomes = new Set<string>();
    for (let steps = 0; steps < 12; steps++) {
      const id = `step-${steps}`;
      void callClient(client, save, id);
      // Lets the save run for a growing number of event loop turns, from 0 to 11, before the page
      // is killed.
      for (let step = 0; step < steps; step++) await new Promise((next) => setImmediate(next));
      client.kill();
      outcomes.add(String(rowsOf(id)));
      client = await startWithModels(device);
    }
    // Both outcomes must occur, so the range of turns has to reach from before the commit to after
    // it. A partly written save would add a third.
    expect([...outcomes].sort()).toEqual([String(none), String(all)]);
  });

  test("when the device dies within the transaction", async () => {
    await callClient(client, save, "a");
    const batch = device.calls.findLast(({ action }) => action === "executeBatchChange")?.args[1] as string[];
    // Makes the saved batch fit a second record: the id changes, and so does a generated key at
    // the head of the values, which would otherwise clash with the row already there.
    const texts = batch.map((sql) => sql.replaceAll("'a'", "'b'").replace(/VALUES \('[\da-f-]{36}'/, "VALUES ('new'"));
    client.kill();
    const die = `
      const database = new (require("libsql"))(${JSON.stringify(`${device.files}/client.db`)});
      database.exec("BEGIN IMMEDIATE");
      for (const text of ${JSON.stringify(texts.slice(0, -1))}) database.exec(text);
      process.kill(process.pid, "SIGKILL");`;
    // A statement that fails would throw and end the process without this signal, so the check
    // also shows that the statements ran before the kill.
    expect(spawnSync(process.execPath, ["-e", die]).signal).toBe("SIGKILL");
    expect([rowsOf("a"), rowsOf("b")]).toEqual([all, none]);
  });
});

test("before the first synchronization the system's own tables are read without those of the server's models", async () => {
  const fresh = testDevice();
  const use = async (Quovane: any) => {
    await Quovane.ApplicationStructureInitializer.initSystemTables(Quovane.SystemModels);
    const failed: string[] = [];
    for (const model of Quovane.SystemModels) {
      const queryConfig = new Quovane.QueryConfig({ modelName: model.getName(), columns: model.getColumnNames() });
      const store = new Quovane.store.BaseStore({ model, proxy: "qvsql" });
      const isRead = await new Promise((done) => {
        store.loadPage(1, {
          queryConfig,
          callback: (_records: unknown, _operation: unknown, isRead: boolean) => done(isRead),
        });
      });
      if (!isRead) failed.push(model.getName());
    }
    return failed;
  };
  expect(await callClient(await startClient(fresh), use)).toEqual([]);
  // The hook after each test removes only the shared device.
  fresh.remove();
});
