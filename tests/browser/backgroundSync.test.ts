/*
 * Follows background synchronizations in a real page: first in the phone's shell, where the run
 * has a page of its own, then in a plain browser, where it is a frame of the main page. The first
 * test prepares the server and signs in, kills the run halfway, has it begun again and finally
 * brings in a later change. `prepare`, `synchronize` and `changeFirst` run on the page, not in the
 * test, and reach the client through its globals. The second test uses a phone of its own.
 */
import type { Frame } from "playwright-core";
import { afterAll, expect, inject, test } from "vitest";
import { Phone } from "./phone";
import { patience } from "./signedIn";

type Script = any;

const phone = new Phone();
afterAll(() => phone.close());

/** Signs the user in and lets the server have synchronizations run in the background. */
async function prepare(password: string): Promise<void> {
  // The function is sent to the page as text, so it can't use the constants of this module; the
  // password comes as an argument.
  const { Quovane } = globalThis as Script;
  const control = (name: string, body: object) =>
    fetch(`server/__dev/${name}`, { method: "POST", body: JSON.stringify(body) });
  await control("setting", { code: "RunMobileSyncInService", value: true });
  // So that it takes no longer than a test has to.
  const manifest = [{ SyncOptions: { ModelDataImportLimit: 100 } }];
  // What scripts throw by themselves ends no run.
  const modules = { MobileSyncExtensions: "setInterval(() => nothing(), 100);" };
  // The module calls a name that doesn't exist every 100 milliseconds, so errors that nobody
  // catches keep arising during the run.
  await control("structure", { manifest, modules });
  const serverUrl = new URL("server/", location.href).href;
  // Set before `getData` is called, as the data to be saved is taken from there.
  Object.assign(Quovane.CurrentUserInfo, { serverUrl, workspaceId: "0;Default", login: "ann", password });
  const data = Quovane.CurrentUserInfo.getData();
  // The sign-in is started only after the settings have been saved. A failure rejects and so ends
  // the test here.
  await new Promise((success, failure) => Quovane.MobileSettingsManager.save({ data, success, failure }));
  Quovane.LoginManager.initialize({});
}

function synchronize(): void {
  (globalThis as Script).Quovane.SyncUtils.synchronizeByPlatform({
    ...{ useCachedSettings: false, checkIfSyncStarted: false, redirect: true },
    syncOptions: { restrictBackgroundMobileData: false },
  });
}

test("a first synchronization in the background is followed from the main page, and begun again when the phone kills it", async () => {
  const shell = await phone.open("");
  const application = shell.frame("application") as Frame;
  // An empty application leads to the sign-in; this is the last step of that page's start.
  await application.waitForURL(/LoginPage/);
  // The address alone isn't enough: `prepare` uses the client's objects, which have to be set up
  // first.
  await application.waitForFunction("globalThis.Quovane?.WebAppSettings.isInitialized()");
  await application.evaluate(prepare, inject("password"));
  await application.evaluate(synchronize);
  // The kill must come while records are being imported, neither before the run has begun nor
  // after its end.
  await application.getByText(/Importing/).waitFor();
  await phone.control("kill", "SyncServicePage");

  // The main page finds that something is missing.
  await application.getByText("synchronization has been interrupted").waitFor();
  await application.getByRole("button", { name: "Yes" }).tap();
  // The strip belongs to the shell and not to the application's frame, so it is looked for outside
  // of it.
  const strip = shell.getByRole("status");
  await expect.poll(() => strip.textContent()).toMatch(/^Synchronizing with Pellium · Importing/);
  await application.getByText("Contacts").waitFor(patience);
  // The strip goes when the run has ended; only then does the count below mean the whole result.
  await strip.waitFor({ state: "detached" });
  const rows = await phone.control("database", "SELECT COUNT(*) AS contacts FROM Contact");
  // 100 contacts are as many as the limit in the manifest lets in.
  expect([rows, phone.errors]).toEqual([[{ contacts: 100 }], []]);

  // What a later one brings is there without a new start.
  await application.getByText("Contacts").tap();
  // `changeFirst` takes the first record of the list, so there has to be one.
  await application.waitForFunction("Quovane.PageNavigator.getLastPageController()?.getStore()?.getCount() > 0");
  await application.evaluate(changeFirst);
  await application.evaluate(synchronize);
  // Neither page is loaded again: the open list has to take the new name over by itself.
  await application.getByText("Aaa Changed").waitFor();
  expect(phone.errors).toEqual([]);
}, 180_000);

/** Changes the record at the top of the list as a colleague does. */
async function changeFirst(): Promise<void> {
  const { Quovane } = globalThis as Script;
  const [record] = Quovane.PageNavigator.getLastPageController().getStore().getRange();
  const row = { model: "Contact", id: record.getId(), values: { Name: "Aaa Changed" } };
  await fetch("server/__dev/row", { method: "POST", body: JSON.stringify(row) });
}

test("in a browser the background is a frame of the main page, which is gone when its run has ended", async () => {
  const browser = new Phone({ query: "platform=webkit" });
  const page = await browser.openQuiet();
  const run = (hideNotifications: boolean) =>
    page.evaluate(async (hideNotifications) => {
      const { SyncService } = (globalThis as Script).Quovane;
      // Turns the callbacks into a promise. A failure rejects, and the test fails with its reason.
      const ask = (name: string, config = {}) =>
        new Promise<Script>((success, failure) => SyncService[name]({ ...config, success, failure }));
      const before = await ask("getSyncData");
      await ask("run", { progressInfo: { message: "Go" }, syncSteps: [1], hideNotifications });
      // Looked up as soon as `run` has answered, so the frame has to exist by then.
      const frame = document.getElementById("syncservice") as HTMLIFrameElement;
      const { isStarted, syncSteps } = await ask("getSyncData");
      return [before.isStarted, isStarted, syncSteps, frame.style.backgroundColor, frame.offsetHeight];
    }, hideNotifications);
  // Nothing was running before, and then the run is started with the steps it was given. The frame
  // is lightgray if notifications are hidden, else aqua, and 40 pixels high in both cases.
  expect(await run(true)).toEqual([false, true, [1], "lightgray", 40]);
  // Without settings it has nothing to synchronize, and says so.
  await page.locator("#syncservice").waitFor({ state: "detached" });
  // The record lies on the main page and so outlives the frame.
  const record = await page.evaluate("SyncServiceData");
  expect(record).toMatchObject({ isStarted: false, exceptionData: expect.anything() });

  expect(await run(false)).toEqual([false, true, [1], "aqua", 40]);
  const stop = () =>
    page.evaluate(() => {
      const page = globalThis as Script;
      // The counter lives on the page from one call to the next. A success that is called twice
      // would show as a number too high.
      page.stops ??= 0;
      return new Promise((resolve) => page.Quovane.SyncService.stopSync({ success: () => resolve(++page.stops) }));
    });
  // The values are worked out from left to right, so the frame is looked for only after the stop
  // has answered.
  expect([await stop(), await page.locator("#syncservice").count()]).toEqual([1, 0]);
  await run(false);
  // The second stop brings the counter to 2, so each stop has answered once.
  expect([await stop(), browser.errors]).toEqual([2, []]);
  await browser.close();
});
