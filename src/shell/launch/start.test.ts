/*
 * Runs whole page starts against a simulated device and checks what the user would see and which
 * device services are called. The client is synchronized first to fill the device; start then ends
 * its context, opens a page on the same device, replaces the viewport and the message box, applies
 * a test's own changes and launches. What is shown, said or left for lands in one list, in order.
 * The tests compare that list, the recorded device calls and the files left on disk.
 */
import { mkdirSync, readdirSync, rmSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { callClient } from "../../../tests/offlineClient";
import { ScriptContext } from "../../../tests/scriptContext";
import { SynchronizingClient } from "../../../tests/synchronizingClient";

let client: SynchronizingClient;
let page: ScriptContext;

beforeEach(async () => {
  client = await SynchronizingClient.start();
});
afterEach(async () => {
  // The page is still undefined when the first test fails before its start.
  page?.kill();
  await client.close();
});

/**
 * Without a name this is the folder of all revisions. It reads the client when called, so it
 * follows the one that beforeEach has started.
 */
const folder = (name = "") => join(client.device.files, "Pellium700/AppStructure", name);
/**
 * Flattens each recorded call: the action "run" with the arguments 1000 and "On tour" becomes
 * ["run", 1000, "On tour"].
 */
const callsOf = (service: string) =>
  client.device.calls.filter((call) => call.service === service).map(({ action, args }) => [action, ...args]);

/** Starts a page on the device; answers what the user gets to see of it, up to the page that stays. */
async function start(launcher: "LoginLauncher" | "ApplicationLauncher", prepare: unknown = () => {}) {
  client.context.kill();
  // Drops what the preceding synchronization has called, so that callsOf tells only of the page
  // started next.
  client.device.calls.splice(0);
  const told: string[] = [];
  const leaveFor = (address: string) => void told.push(address);
  page = await ScriptContext.start(client.device, { environment: { leaveFor } });
  page.Quovane.tell = (event: string) => void told.push(event);
  await callClient(page, ready);
  // Has to come after ready, which loads the classes that a test changes, and before the launch,
  // which uses them.
  await callClient(page, prepare);
  page.run(`Quovane.${launcher}.launchApplication()`);
  // Waits until the last entry is a view's class or an address ending in html. A message such as
  // "unreadable" matches neither, so the wait goes on past it.
  await expect.poll(() => told.at(-1)).toMatch(/^Quovane\.view|html$/);
  return told;
}

/** What happens before a launcher begins; here the screen tells what it is to show. */
function ready(Quovane: any): Promise<void> {
  const fake = (name: string, operations: object) => Quovane.define(name, { singleton: true, ...operations });
  fake("Quovane.Viewport", { setActiveItem: ({ xclass }: any) => Quovane.tell(xclass), addCls: () => {} });
  fake("Quovane.MessageBox", {
    showException(exception: any, _callback: unknown, _ok: unknown, closed?: () => void) {
      Quovane.tell(exception.getMessage());
      // Closes the box at once, as there is no user to do it; what a launcher does after an
      // exception hangs on this callback.
      closed?.();
    },
    showConfirmation({ message, hideCallback }: any) {
      Quovane.tell(message);
      hideCallback();
    },
  });
  Quovane.PlatformInitializer.initialize("hybrid");
  return new Promise((done) => Quovane.core.ApplicationLauncherFn(done));
}

const hidden = [["hideSplashScreen"]];

test("the main page comes when all is read; a new revision takes the place of older ones, and the phone goes on by itself", async () => {
  client.controls.setting({ code: "RunMobileSyncInService", value: true });
  client.controls.setting({ code: "MobileDataSyncFrequency", value: 15 });
  client.controls.setting({ code: "MobileTrackLocationFrequency", value: 5 });
  await client.synchronize();
  client.controls.structure({ modules: { Another: "" } });
  await client.synchronize();
  // A folder with a higher number than the revision in use. It has to outlast the start, while
  // folders with lower numbers go.
  mkdirSync(folder("rev_7"));
  expect(await start("ApplicationLauncher")).toEqual(["Quovane.view.MainPage"]);
  const revisions = await callClient(page, async (Quovane: any) => {
    const row: any = await new Promise((success) => Quovane.MobileSettingsManager.load({ success }));
    return [row.get("ApplicationRevision"), row.get("NewApplicationRevision")];
  });
  expect([revisions, readdirSync(folder())]).toEqual([
    [1, null],
    ["rev_1", "rev_7"],
  ]);
  const params = { syncSteps: [1, 2], notificationCaption: "Synchronization..." };
  // The settings are in minutes, the device takes milliseconds: 15 * 60 * 1000 = 900,000 here, and
  // 5 * 60 * 1000 = 300,000 for the location below.
  expect(callsOf("QVTaskScheduler")).toEqual([["add", 0, 900_000, params]]);
  expect(callsOf("QVLocationService")).toEqual([["run", 300_000, "Location tracking..."]]);
  expect(callsOf("QVApplication")).toEqual(hidden);

  page.kill();
  await client.restart();
  client.controls.setting({ code: "RunMobileSyncInService", value: false });
  client.controls.setting({ code: "MobileTrackLocationFrequency", value: 0 });
  await client.synchronize();
  // A script of the configuration may want the same for reasons of its own.
  await start("ApplicationLauncher", ({ StructureLoader, LocationService }: any) => {
    const { loadCustomSchemas } = StructureLoader;
    // Wraps the original, so the script's own tracking begins during the start and the schemas are
    // still loaded afterwards.
    StructureLoader.loadCustomSchemas = (config: object) => {
      LocationService.run({ interval: 1000, notificationCaption: "On tour" });
      loadCustomSchemas.call(StructureLoader, config);
    };
  });
  // The order matters: a stop that came after the script's run would end the tracking that the
  // script has asked for.
  const tracking = [["stop"], ["run", 1000, "On tour"]];
  expect([callsOf("QVTaskScheduler"), callsOf("QVLocationService")]).toEqual([[["remove", 0]], tracking]);
});

test.each<{ name: string; prepare?: unknown; files?: string; told: string[] }>([
  {
    name: "settings of the server that can't be read",
    prepare: (Quovane: any) => {
      const failure = new Quovane.Exception({ message: "unreadable" });
      Quovane.ApplicationUtils.loadSysSettings = (config: any) => config.failure(failure);
    },
    told: ["unreadable", "LoginPage.html"],
  },
  { name: "a new revision without its files", files: "rev_1", told: ["MobileMainPage.html"] },
  { name: "no revision left", files: "", told: ["LoginPage.html"] },
  {
    name: "a first synchronization in the background",
    prepare: (Quovane: any) => {
      // Each query takes one record away, so the synchronization seems to be running at the first
      // two looks and over at the third.
      const records = [{ isStarted: true }, { isStarted: true }, { isStarted: false }];
      Quovane.SyncService.getSyncData = ({ success }: any) => success(records.shift());
      Quovane.ApplicationUtils.isAppSynchronized = () => false;
    },
    told: ["MobileMainPage.html"],
  },
  {
    name: "a first synchronization that was broken off",
    prepare: (Quovane: any) => {
      // Here getSyncData stays as it is, so no run is under way and the user is asked whether to
      // continue.
      Quovane.ApplicationUtils.isAppSynchronized = () => false;
    },
    told: [
      "Previously launched synchronization has been interrupted. Want to continue the synchronization process?",
      "Quovane.view.MainPage",
    ],
  },
])("the main page's start with $name", async ({ prepare, files, told }) => {
  await client.synchronize();
  client.controls.structure({ modules: { Another: "" } });
  await client.synchronize();
  // An empty name means the whole folder of revisions, so the check is for undefined; a check for
  // truth would skip the case "no revision left".
  if (files !== undefined) rmSync(folder(files), { recursive: true });
  expect(await start("ApplicationLauncher", prepare)).toEqual(told);
});

test("the sign-in page comes on a new device, whatever can't be read", async () => {
  const told = await start("LoginLauncher", (Quovane: any) => {
    const fail = (config: any) => config.failure(new Quovane.Exception({ message: "unreadable" }));
    Quovane.MobileSettingsManager.load = fail;
    Quovane.ApplicationUtils.loadSysSettings = fail;
  });
  // The list holds no "unreadable": both failures are passed over without a message.
  expect(told).toEqual(["Quovane.view.LoginPage"]);
  // The splash screen is hidden in the step after openPage, so start can return before that call
  // is recorded.
  await expect.poll(() => callsOf("QVApplication")).toEqual(hidden);
});
