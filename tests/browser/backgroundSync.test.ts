import type { Frame } from "playwright-core";
import { afterAll, expect, inject, test } from "vitest";
import { Phone } from "./phone";

type Script = any;

const phone = new Phone();
afterAll(() => phone.close());

/** Signs the user in and lets the server have synchronizations run in the background. */
async function prepare(password: string): Promise<void> {
  const { Quovane } = globalThis as Script;
  const control = (name: string, body: object) =>
    fetch(`server/__dev/${name}`, { method: "POST", body: JSON.stringify(body) });
  await control("setting", { code: "RunMobileSyncInService", value: true });
  // So that it takes no longer than a test has to.
  await control("structure", { manifest: [{ SyncOptions: { ModelDataImportLimit: 20 } }] });
  const serverUrl = new URL("server/", location.href).href;
  Object.assign(Quovane.CurrentUserInfo, { serverUrl, workspaceId: "0;Default", login: "ann", password });
  const data = Quovane.CurrentUserInfo.getData();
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
  await application.waitForFunction("globalThis.Quovane?.WebAppSettings.isInitialized()");
  await application.evaluate(prepare, inject("password"));
  await application.evaluate(synchronize);
  await application.getByText("Importing data").waitFor();
  await phone.control("kill", "SyncServicePage");

  // The main page finds that something is missing.
  await application.getByText("synchronization has been interrupted").waitFor();
  await application.getByRole("button", { name: "Yes" }).tap();
  const strip = shell.getByRole("status");
  await expect.poll(() => strip.textContent()).toMatch(/^Synchronizing with Pellium · Importing data/);
  await application.getByText("Contacts").waitFor();
  await strip.waitFor({ state: "detached" });
  const rows = await phone.control("database", "SELECT COUNT(*) AS contacts FROM Contact");
  expect([rows, phone.errors]).toEqual([[{ contacts: 20 }], []]);
});
