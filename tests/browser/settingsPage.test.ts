import { expect, test } from "vitest";
import { findBarriers } from "./accessibility";
import { startMainPage } from "./mainPage";
import { Phone } from "./phone";

test("the settings tell the server's address and start a synchronization, unless one is in the way", async () => {
  const phone = new Phone();
  const page = await startMainPage(phone);
  const run = (script: string) => page.evaluate(script);
  await run(`{
    const record = { isStarted: true, isCancelable: false };
    Quovane.CurrentUserInfo.serverUrl = "https://northwind.example.com";
    Quovane.MobileSettingsManager.load = ({ success }) => success(null);
    Quovane.SyncService.getSyncData = ({ success }) => success(record);
    Quovane.util.Sync.synchronizeByPlatform = ({ checkIfSyncStarted, syncOptions, start }) => {
      steps.push(checkIfSyncStarted, syncOptions);
      start();
    };
    Quovane.SysSettings.RunMobileSyncInService = "true";
    Object.assign(globalThis, { record });
  }`);
  await page.locator('[data-item-marker="Settings"]').tap();
  await page.evaluate(() => stage.settle());
  expect(await page.getByLabel("server address").inputValue()).toBe("https://northwind.example.com");
  expect(await findBarriers(page)).toEqual([]);
  const button = page.getByRole("button", { name: "Synchronization" });
  const spinner = button.locator("svg");
  expect(await spinner.count()).toBe(1);
  await button.tap();
  await page.getByText("until the synchronization is complete").waitFor();
  await page.getByRole("button", { name: "OK" }).tap();
  await run("record.isStarted = false; Quovane.SyncServiceProgress.fire('finish')");
  expect([await spinner.count(), await run("steps")]).toEqual([0, []]);
  await button.tap();
  await expect.poll(() => spinner.count()).toBe(1);
  expect(await run("steps")).toEqual([false, { restrictBackgroundMobileData: false }]);
  expect(phone.errors).toEqual([]);
  await phone.close();
});
