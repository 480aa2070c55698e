/*
 * Checks that a synchronization in the background can be killed or stopped and that the next one
 * still completes the data. The main page asks for a run, the "Shell" messages of the device start
 * or kill a script context for it, and the texts and endings of the run are gathered in
 * `Quovane.seen`, which the tests poll. The tests share one client and its records and build on
 * each other: `synchronize` creates the list that `lastSeen` reads and that the last test still
 * pushes to.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { Controls } from "../dev/host/controls";
import type { Device } from "../dev/host/device";
import { id } from "../dev/server/tests/smallCompany";
import { ScriptContext } from "./scriptContext";
import { SynchronizingClient } from "./synchronizingClient";

type Client = any;

let client: SynchronizingClient;
beforeAll(async () => {
  client = await SynchronizingClient.start();
  runPages(client.device);
});
afterAll(() => client.close());

/** What the phone's shell does for pages in the background: a script context of their own. */
function runPages(device: Device): void {
  let page: Promise<ScriptContext> | undefined;
  device.connect("Shell", (message) => {
    if (!("background" in message)) return;
    // The promise is kept rather than the context, so a second request during the start finds it
    // and starts no second page.
    if (message.background) page ??= startPage(device);
    else {
      // A page that is still starting is killed once it stands. The variable is emptied at once,
      // so the next request gets a new context.
      void page?.then((context) => context.kill());
      page = undefined;
    }
  });
}

/** Before this request the phone kills the page in the background. */
let killedAt = Number.POSITIVE_INFINITY;

async function startPage(device: Device): Promise<ScriptContext> {
  // Counted anew for each context, so `killedAt` means the nth request of one run, not of the
  // whole test.
  let requests = 0;
  const context: ScriptContext = await ScriptContext.start(device, {
    page: "SyncServicePage",
    reach: async (_address, _request, fetch) => {
      if (++requests === killedAt) context.kill();
      return fetch();
    },
  });
  context.run(`
    Quovane.PlatformInitializer.initialize("hybrid");
    Quovane.core.ApplicationLauncherFn(() => Quovane.SyncServiceLauncher.launchApplication());
  `);
  return context;
}

/** Asks on the main page for a synchronization in the background, and keeps what the user reads meanwhile. */
function synchronize(Quovane: Client): void {
  const seen: string[] = [];
  // A new list for each call: a poll can't mistake the "finish" of an earlier run for that of this
  // one.
  Quovane.seen = seen;
  // A text that is repeated in a row is kept once: "a", "a", "b" becomes ["a", "b"].
  const see = (text: string) => seen.at(-1) !== text && seen.push(text);
  const nothing = () => {};
  const mask = { show: nothing, showImmediately: nothing, hide: nothing, setMessage: see, isMasked: () => true };
  Quovane.define("Quovane.Mask", { singleton: true, ...mask });
  Quovane.SyncService.progressInterval = 20;
  Quovane.util.getMainController = () => ({});
  Quovane.SyncUtils.synchronizeInService({ finish: () => see("finish"), redirect: () => see("redirect") });
}
const lastSeen = () => client.call((Quovane: Client) => Quovane.seen.at(-1));

const isComplete = () =>
  client.call(async (Quovane: Client) => {
    const { progressInfo } = await new Promise<Client>((success) => Quovane.SyncService.getSyncData({ success }));
    return progressInfo.isComplete === true;
  });

test("a first synchronization in the background that is killed halfway is begun again, and leaves nothing half done", async () => {
  client.controls.rule({ match: { path: "/ContactCollection" }, do: { hold: "contacts" } });
  await client.call(synchronize);
  await client.controls.held({ name: "contacts" });
  await expect.poll(lastSeen).toBe("Importing data (Contact)<br>0 from 4");
  const controls = new Controls(client.device);
  const count = (model: string) => controls.database(`SELECT Id FROM [${model}]`).length;
  // The accounts are stored and the contacts still held, so the kill falls between two models.
  expect([count("Account"), count("Contact")]).toEqual([2, 0]);
  controls.kill("SyncServicePage");
  await expect.poll(lastSeen).toBe("redirect");
  // Let go only after the main page has noticed the kill, so the held answer can't bring the first
  // run to its end.
  client.controls.release({ name: "contacts" });

  await client.call(synchronize);
  await expect.poll(lastSeen).toBe("redirect");
  await client.restart();
  const records = await client.read("here");
  expect(records).toEqual(await client.read("at the server"));
  // Two empty results would be equal, too.
  expect(Object.keys(records).length).toBeGreaterThan(8);
});

test("whenever the phone kills it, the next synchronization brings both sides together", async () => {
  for (const [index, request] of [4, 8, 12, 16, 20, 24].entries()) {
    // A new id in each round, so there is always a record to insert: request 12 has index 2 and
    // creates id(22) with the name "New 2".
    const created = id(20 + index);
    await client.do(
      { model: "Contact", id: id(2), values: { Name: `Ben ${index}` } },
      { model: "Contact", id: created, values: { Id: created, Name: `New ${index}` }, isNew: true },
    );
    // The server changes a record as well, so each round has something to carry in both
    // directions.
    client.controls.row({ model: "Account", id: id(101), values: { Name: `Alpha ${index}` } });
    killedAt = request;
    await client.call(synchronize);
    await expect.poll(lastSeen).toBe("finish");
    // A killed run also ends with "finish" here; what tells it from a complete one is
    // `isComplete`.
    expect.soft(await isComplete(), `killed at request ${request}`).toBe(false);
    // Without this the context of the second run would be killed at the same request.
    killedAt = Number.POSITIVE_INFINITY;
    await client.call(synchronize);
    await expect.poll(lastSeen).toBe("finish");
    expect(await isComplete()).toBe(true);
    const records = await client.read("here");
    expect.soft(records, `killed at request ${request}`).toEqual(await client.read("at the server"));
    expect.soft([records[id(2)]?.Name, records[created]?.Name]).toEqual([`Ben ${index}`, `New ${index}`]);
  }
});

test("a run that may be stopped ends by itself before the next one begins", async () => {
  client.controls.rule({ match: { path: "getSystemInfo" }, do: { hold: "first step" } });
  await client.call((Quovane: Client) => Quovane.SyncUtils.synchronizeInService({ isCancelable: true }));
  await client.controls.held({ name: "first step" });
  // Forgets the calls that started the first run, so the counts below begin with the second
  // request.
  client.device.calls.length = 0;
  await client.call((Quovane: Client) =>
    Quovane.SyncUtils.proceedIfSyncNotStarted({
      notStartedCallback: () => Quovane.SyncUtils.synchronizeInService({ finish: () => Quovane.seen.push("second") }),
    }),
  );
  const calls = (action: string) => client.device.calls.filter((call) => call.action === action).length;
  await expect.poll(() => calls("stopSync")).toBe(1);
  // While the first step is held, the stop has been asked for, but the second run must not have
  // begun.
  expect(calls("run")).toBe(0);
  client.controls.release({ name: "first step" });
  await expect.poll(lastSeen).toBe("second");
  // One run since the list was emptied, and two stops, one for each run. "stopSync" is another
  // action and isn't counted among them.
  expect([await isComplete(), calls("run"), calls("stop")]).toEqual([true, 1, 2]);
});
