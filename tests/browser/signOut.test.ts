/*
 * Runs the page's sign-out action in a browser and checks which steps it takes, in which order and
 * under which mask. `begin` replaces the services with functions that log their call and then
 * succeed or fail at once, starts the action and puts the log on the page's global object. The
 * tests then answer the boxes by tapping and compare the log with `all`, so `begin` has to come
 * before the taps of each round.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";

type Script = any;

let page: Page;
openGalleryEach("screen", (opened) => {
  page = opened;
});
const button = (marker: string) => page.locator(`[data-item-marker="${marker}"]`);

/** Begins to sign out; the steps tell what came in which order, each followed by whether the screen is masked. */
async function begin(failing: readonly string[] = []): Promise<void> {
  // Runs in the browser and sees nothing of this module, so `failing` has to be handed over as an
  // argument.
  await page.evaluate((failing) => {
    const { Quovane } = globalThis as Script;
    const steps: string[] = [];
    const log = (step: string) => void steps.push(Quovane.Mask.isMasked() ? `${step} (masked)` : step);
    const replace = (service: string, name: string) => {
      Quovane[service][name] = ({ success, failure, data, filePath, password, scope }: Script) => {
        log([name, data && `${data.ServerUrl},${data.Login}`, filePath, password].filter(Boolean).join(" "));
        if (failing.includes(name)) failure.call(scope, new Error(name));
        else success.call(scope);
      };
    };
    replace("SyncService", "stopSync");
    replace("LoginManager", "logout");
    replace("ApplicationUtils", "clearApplicationData");
    replace("MobileSettingsManager", "save");
    replace("LoginManager", "clearAuthData");
    // Every feature is on until the wipe is logged and off afterwards, so whoever asks later gets
    // false.
    Quovane.Features.getIsEnabled = () => !steps.some((step) => step.startsWith("clearApplicationData"));
    Quovane.DynamicLink.unsubscribeFromEvents = () => log("unsubscribeFromEvents");
    // "tryEraseToken" names no replaced method here; in `failing` it makes the server count as
    // unreachable.
    Quovane.util.isUrlReachable = ({ callback }: Script) => callback(!failing.includes("tryEraseToken"));
    Quovane.core.redirectToLoginPage = () => log("leave");
    Quovane.util.reloadPage = () => log("begin anew");
    Object.assign(Quovane.CurrentUserInfo, { serverUrl: "http://a", login: "ann", clientCertificateFilePath: "a.p12" });
    Object.assign(Quovane.CurrentUserInfo, { password: "secret", clientCertificatePassword: "pin" });
    const action = Quovane.create("Quovane.LogoutMenuAction");
    action.on("executionend", (_action: Script, success: boolean) => log(`end ${success}`));
    action.execute();
    // The global is the same array that `log` pushes to, so later steps appear in it too.
    Object.assign(globalThis, { steps });
  }, failing);
}
const steps = () => page.evaluate("steps");
const all = [
  "stopSync (masked)",
  "logout (masked)",
  "clearApplicationData (masked)",
  "save http://a,null (masked)",
  "clearAuthData a.p12 pin (masked)",
  "unsubscribeFromEvents (masked)",
  "leave",
  "end true",
];

test("signing out stops for little, and leaves of the user only the server's address", async () => {
  await begin(["stopSync", "logout", "clearApplicationData", "save", "clearAuthData"]);
  await page.evaluate("Quovane.CurrentUserInfo.applicationRevision = 1");
  await button("yes").tap();
  // Where the data can't be wiped the user stays.
  await page.getByText("clearApplicationData").waitFor();
  await button("ok").tap();
  // The failures of the first two steps stop nothing, that of the third does: `save` and
  // `clearAuthData` are not reached.
  await expect.poll(steps).toEqual([...all.slice(0, 3), "begin anew", "end false"]);
  await page.evaluate("Quovane.CurrentUserInfo.applicationRevision = null");
  await begin(["stopSync", "logout", "save", "clearAuthData"]);
  await button("yes").tap();
  await expect.poll(steps).toEqual(all);
  expect(await page.evaluate("[Quovane.CurrentUserInfo.login, Quovane.CurrentUserInfo.password]")).toEqual([
    null,
    null,
  ]);
});

test("whoever says no stays, also when asked about notifications; else the screen is masked again", async () => {
  await begin();
  await button("no").tap();
  expect(await steps()).toEqual(["end false"]);
  // Two ways to close the question without agreeing: its button, and hiding the box with no answer
  // given.
  for (const close of [
    () => button("cancel").tap(),
    () => page.evaluate("Quovane.MessageBox.getBox().hide(); void 0"),
  ]) {
    await begin(["tryEraseToken"]);
    await button("yes").tap();
    await page.getByText("You will still receive push notifications").waitFor();
    await close();
    await expect.poll(steps).toEqual(["end false"]);
  }
  await begin(["tryEraseToken"]);
  await button("yes").tap();
  await button("logout").tap();
  // The "(masked)" entries show that the mask is back after the question was answered.
  await expect.poll(steps).toEqual(all);
});
