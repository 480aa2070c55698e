import type { Page } from "playwright-core";
import { afterEach, expect, inject, test } from "vitest";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { arrive, button, choose, control, openSection, signIn } from "./user";

let phone: Phone;
afterEach(async () => {
  expect(phone.errors).toEqual([]);
  await phone.close();
});

const edit = (page: Page) => button(page, "Edit").filter({ visible: true }).first();

/** Opens the first contact for editing, and types a name. */
async function rename(page: Page, name: string): Promise<void> {
  await openSection(page, "Contact", "Contacts");
  await page.locator(".x-base-page .x-list-title").filter({ visible: true }).first().tap();
  await edit(page).tap();
  await button(page, "Save").waitFor();
  await arrive(page);
  await page.getByLabel("Full name").filter({ visible: true }).fill(name);
}

test("whose password has changed signs in over the page on which they save, and finds it as it was, unless another user may drop it", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "online");
  await rename(page, "Aad Again");
  await control(page, "password", { account: "ann", value: "another" });
  await button(page, "Save").tap();
  await page.getByText("Authentication error").waitFor();
  await button(page, "Ok").tap();
  await signIn(page, "ben", inject("password"));
  await page.getByText("Not synchronized data will be lost").waitFor();
  await button(page, "No").tap();
  await signIn(page, "ann", "another");
  await arrive(page);
  expect(await page.getByLabel("Full name").filter({ visible: true }).inputValue()).toBe("Aad Again");
  await button(page, "Save").tap();
  await edit(page).waitFor();
  await page.reload();
  expect(await openSection(page, "Contact", "Contacts")).toBe("Aad Again");
}, 180_000);

test("who goes back from the sign-in page finds what they typed, not a page that waits for ever, also when the server accepts them after that", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "online");
  await rename(page, "Aad Again");
  const name = page.getByLabel("Full name").filter({ visible: true });
  const back = () => phone.control("event", "backbutton");
  await control(page, "password", { account: "ann", value: "another" });
  await page.evaluate("Quovane.util.openPreviewPage('Contact', { recordId: '1' })");
  await button(page, "Ok").tap();
  await page.getByLabel("Password").waitFor();
  await page.evaluate("void Quovane.RequestManager.fire('connectionlost')");
  await back();
  expect(await name.inputValue()).toBe("Aad Again");

  await button(page, "Save").tap();
  await button(page, "Ok").tap();
  await control(page, "rule", { match: { path: "/Login" }, do: { hold: "sign-in" } });
  await signIn(page, "ann", "another");
  await control(page, "held", { name: "sign-in" });
  // Another request fails late, which takes the mask away.
  await page.evaluate("Quovane.Application.handleAuthenticationFailure({ showMessage: true })");
  await back();
  await button(page, "Save").waitFor();
  await control(page, "release", { name: "sign-in" });
  await expect.poll(() => page.evaluate("Quovane.RequestManager.IsLoginning")).toBe(false);
  await button(page, "Save").tap();
  await edit(page).waitFor();
  await page.reload();
  expect(await openSection(page, "Contact", "Contacts")).toBe("Aad Again");
}, 180_000);

test("another user is asked before the changes of the one before go, and signs in only once", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "offline");
  await rename(page, "Aad Again");
  await button(page, "Save").tap();
  await edit(page).waitFor();
  await control(page, "password", { account: "ann", value: "another" });
  await choose(page, "Settings");
  await button(page, "Synchronization").tap();
  await page.getByText("Authentication error").waitFor();
  await button(page, "Ok").tap();
  await signIn(page, "ben", inject("password"));
  await page.getByText("Not synchronized data will be lost").waitFor();
  await button(page, "No").tap();
  const waiting = () => phone.control("database", "SELECT COUNT(*) AS changes FROM SysMobileLog");
  expect(await waiting()).toEqual([{ changes: 1 }]);
  await signIn(page, "ben", inject("password"));
  await button(page, "Yes").tap();
  await page.waitForURL(/LoginPage/);
  await page.waitForURL(/MobileMainPage/, { timeout: 120_000 });
  expect(await openSection(page, "Contact", "Kontakte")).not.toBe("Aad Again");
  expect(await waiting()).toEqual([{ changes: 0 }]);
}, 180_000);
