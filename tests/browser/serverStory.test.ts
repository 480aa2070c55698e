/*
 * Plays two long stories of a user who signs in and works with contacts, activities and deals,
 * once wholly online and once with records kept on the device as well. A Phone carries each story;
 * besides its page it gives access to the device's database and connection. Settings and features
 * are set on the login page before the user goes on, and faults of the server are arranged just
 * before the steps that should meet them. The steps build on one another, so a record made or
 * renamed early is looked for by that name later.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, inject, test } from "vitest";
import { ApplicationMode } from "../../src/core/vocabulary/runtime";
import { Phone } from "./phone";
import { arrive, button, control, openSection, signIn } from "./user";

let phone: Phone;
// The phone is kept outside the tests so that it is closed even when one of them fails halfway.
afterEach(() => phone.close());

test("whoever works online finds folders, records and totals at the server, and changes records there", async () => {
  phone = new Phone();
  const page = await phone.open("LoginPage.html");
  await button(page, "Continue").waitFor();
  await control(page, "setting", { code: "MobileApplicationMode", value: ApplicationMode.Online });
  for (const code of [
    "UseMobileDataService",
    "UseMobileDataServiceChangeOperations",
    "UseMobileFolders",
    "UseMobileSummaries",
  ]) {
    await control(page, "feature", { code, state: 1 });
  }
  await button(page, "Continue").tap();
  await signIn(page, "ann", inject("password"));
  await page.waitForURL(/MobileMainPage/, { timeout: 120_000 });
  const first = await openSection(page, "Contact", "Contacts");

  const visible = (text: string) => page.getByText(text, { exact: true }).filter({ visible: true }).first();
  // Pages that lie beneath may still be in the document, so the locators take what is visible
  // before they take the first match.
  const title = page.locator(".x-base-page .x-list-title").filter({ visible: true }).first();
  await button(page, "Folders").tap();
  await visible("Met at the fair").tap();
  // The folder narrows the list, so a different title at its head tells that the filtered rows
  // have come.
  await expect.poll(() => title.innerText()).not.toBe(first);
  await title.tap();
  await visible("Edit").waitFor();
  await arrive(page);
  await visible("Edit").tap();
  await visible("Save").waitFor();
  await arrive(page);
  // The name begins with "Aa" so that the contact leads the list, where the next check looks for
  // it.
  await page.getByLabel("Full name").filter({ visible: true }).fill("Aad Fair");
  await visible("Save").tap();
  await visible("Edit").waitFor();

  // After a reload nothing is left of what the page held in memory, so the new name must come from
  // where it was saved.
  await page.reload();
  expect(await openSection(page, "Contact", "Contacts")).toBe("Aad Fair");
  await openSection(page, "Deal", "Deals");
  await button(page, "Totals").filter({ visible: true }).tap();
  const total = page.locator(".qv-summaries-panel").filter({ visible: true });
  // The pattern ends right after the amount, which may have commas. It is polled because the
  // totals can arrive after their panel.
  await expect.poll(() => total.innerText()).toMatch(/Deals\s+\d+\s+Amount, £\s+[\d,]+$/);
  expect(phone.errors).toEqual([]);
}, 180_000);

const hybrid = [
  ...["UseMobileHybridMode", "UseMobileDataService", "UseDataServiceImport", "UseMobileRecents"],
  ...["UseMobileImageFileSystemCache", "UseMobileFolders", "UseMobileSummaries"],
];

/** Whether each picture of the list's rows can be seen. */
const readPictures = (page: Page) =>
  page.evaluate(async () => {
    // Rows with the default icon are left out, as they have no picture of their own to load.
    const rows = [...document.querySelectorAll(".x-base-page .x-icon:not(.x-icon-default)")];
    const pictures = rows
      .filter((row) => row.checkVisibility())
      .map((row) => {
        const picture = new Image();
        // The computed style reads url("…"): five characters go at the front and two at the end,
        // so url("a.png") becomes a.png.
        picture.src = getComputedStyle(row).backgroundImage.slice(5, -2);
        return picture.decode();
      });
    // A picture that can't be decoded rejects its promise. Settling them all turns that into false
    // for the one row instead of failing the whole call.
    return (await Promise.allSettled(pictures)).map(({ status }) => status === "fulfilled");
  });

test("where the records are at the server, those that the user has opened are there without a connection, and can be changed", async () => {
  phone = new Phone();
  const page = await phone.open("LoginPage.html");
  await button(page, "Continue").waitFor();
  await control(page, "setting", { code: "MobileApplicationMode", value: ApplicationMode.Online });
  for (const code of hybrid) await control(page, "feature", { code, state: 1 });
  await button(page, "Continue").tap();
  await signIn(page, "ann", inject("password"));
  await page.waitForURL(/MobileMainPage/, { timeout: 120_000 });
  const shown = (selector: string) => page.locator(selector).filter({ visible: true });
  const field = (name: string) => page.getByRole("textbox", { name }).filter({ visible: true });
  await openSection(page, "Contact", "Contacts");
  // A contact with a picture is chosen, since the picture is expected to be there offline, too.
  const row = shown(".x-base-page .x-list-item").filter({ has: page.locator(".x-icon:not(.x-icon-default)") });
  const name = await row.locator(".x-list-title").first().innerText();
  // The answer to the query for activities is held back until it is released by name. That makes
  // the time in between long enough to look at.
  await control(page, "rule", { match: { path: "SelectQuery", body: '"Activity"' }, do: { hold: "activities" } });
  await page.getByText(name).tap();
  const recents = () => phone.control("database", "SELECT IsValid FROM SysMobileRecents");
  // The contact is noted as soon as it is opened, but with IsValid 0 while part of what belongs to
  // it is missing. It turns to 1 after the release.
  await expect.poll(recents).toEqual([{ IsValid: 0 }]);
  // The page can be used while the activities are on their way.
  await shown("#ContactPreviewPage > .x-mask").waitFor({ state: "hidden" });
  await control(page, "release", { name: "activities" });
  await expect.poll(recents).toEqual([{ IsValid: 1 }]);
  const picture = `SELECT 1 AS [isThere] FROM [SysMobileFileCache] AS [File] JOIN [Contact] ON [PhotoId] = [File].[Id]
    WHERE [Name] = '${name}'`;
  // The picture's file must be on the device before the connection is cut, or the pictures checked
  // afterwards would depend on timing.
  await expect.poll(() => phone.control("database", picture)).toEqual([{ isThere: 1 }]);

  await phone.control("connection", "none");
  // From here until the connection returns, whatever is shown after this reload has to come from
  // the device.
  await page.reload();
  expect(await openSection(page, "Contact", "Contacts")).toBe(name);
  await page.getByText("Recently viewed").waitFor();
  await shown(".qv-grid-summary-button").tap();
  // One record was opened, so the total is 1. The word boundary keeps numbers such as 11 or 21
  // from passing.
  await expect.poll(() => shown(".qv-summaries-panel").innerText()).toMatch(/\b1$/);
  expect(await readPictures(page)).toEqual([true]);
  await shown(".x-external-filter-button").tap();
  await shown(".x-external-container .x-field-lookup").tap();
  await shown(".x-lookup-picker .x-list-item").first().waitFor();
  await button(page, "Reset").filter({ visible: true }).tap();
  await shown(".x-lookup-picker").waitFor({ state: "hidden" });
  await page.getByText(name).tap();
  await arrive(page);
  await button(page, "Actions").filter({ visible: true }).tap();
  await page.getByText("Call", { exact: true }).filter({ visible: true }).tap();
  // The numbers to call must be known offline as well; their buttons are told by a plus sign and a
  // digit.
  await page.getByRole("dialog").getByRole("button", { name: /^\+\d/ }).first().waitFor();
  await page.getByRole("dialog").getByRole("button", { name: "Close" }).tap();
  await shown('[data-item-marker="edit"]').first().tap();
  await button(page, "Save").waitFor();
  await arrive(page);
  // The field has to hold its stored value first. Filled any sooner, the text could be overwritten
  // when the record arrives.
  await expect.poll(() => field("Job title").inputValue()).not.toBe("");
  await field("Job title").fill("Odd-job man");
  await button(page, "Save").tap();
  await shown('[data-item-marker="edit"]').first().waitFor();
  await arrive(page);
  await expect.poll(() => field("Job title").inputValue()).toBe("Odd-job man");
  // Activities are kept with their contact; of its deals those are known that they name.
  for (const [detail, title] of [
    ["Activities", "Count pallets"],
    ["Deals", "Sell pallets"],
  ] as const) {
    await page.getByText(detail, { exact: true }).filter({ visible: true }).tap();
    await arrive(page);
    // The pattern matches any text at all, so this waits until the list shows something, whatever
    // it is.
    await shown(".x-base-page .x-list").getByText(/^/).first().waitFor();
    await button(page, "Add").filter({ visible: true }).tap();
    await button(page, "Save").waitFor();
    await arrive(page);
    // The record is saved twice. The first round finds the field empty and saves "Pallets"; the
    // second must find "Pallets" there and replaces it with the title. So a record made offline
    // can be opened and changed offline. The loop ends before the edit page would be opened a
    // third time.
    for (const text of ["Pallets", title]) {
      const input = shown(".x-edit-page [id$=_Column]").getByRole("textbox").first();
      await expect.poll(() => input.inputValue()).toBe(text === title ? "Pallets" : "");
      await input.fill(text);
      await button(page, "Save").tap();
      await shown('[data-item-marker="edit"]').first().waitFor();
      await arrive(page);
      if (text === title) break;
      await shown('[data-item-marker="edit"]').first().tap();
      await button(page, "Save").waitFor();
      await arrive(page);
    }
    // The first step back leads to the detail's list, where the title must be seen, and the second
    // to the contact, where the next detail is tapped.
    await page.evaluate("Quovane.Router.back()");
    await arrive(page);
    await page.getByText(title).filter({ visible: true }).waitFor();
    await page.evaluate("Quovane.Router.back()");
    await arrive(page);
  }
  await page.evaluate("Quovane.Router.back()");
  await arrive(page);
  await button(page, "Add").filter({ visible: true }).tap();
  await button(page, "Save").waitFor();
  await arrive(page);
  await field("Full name").fill("Cy New");
  await field("Email").first().fill("cy@example.com");
  // The new contact gets a picture without a connection, so the file itself has to wait on the
  // device until it can be sent.
  await shown(".x-camera-button").tap();
  await shown(".x-edit-page .x-imagefield:not(.x-default-image)").waitFor();
  await button(page, "Save").tap();
  await shown('[data-item-marker="edit"]').first().waitFor();
  await arrive(page);
  // Still offline: the new contact and its picture must outlast the reload. "Cy New" stands before
  // the contact opened earlier, and both pictures must load.
  await page.reload();
  await openSection(page, "Contact", "Contacts");
  expect(await shown(".x-base-page .x-list-title").allInnerTexts()).toEqual(["Cy New", name]);
  expect(await readPictures(page)).toEqual([true, true]);

  await phone.control("connection", "wifi");
  // Asks for what the device should have sent. A record that hasn't arrived yields undefined
  // rather than an error, so the poll simply asks again until all four values are right.
  const readSent = () =>
    page.evaluate(async () => {
      const { DataUtils, Filter } = (globalThis as unknown as { Quovane: any }).Quovane;
      const read = async (modelName: string, property: string, value: string, column: string) => {
        const filters = new Filter({ property, value });
        const [record] = await DataUtils.load({ modelName, columns: [column], filters, proxyType: 1 });
        return record?.get(column);
      };
      // The picture's id is read from the new contact, so the fetch succeeds only when the
      // contact, its link to the picture and the file have all arrived.
      const photo = await read("Contact", "Email", "cy@example.com", "Photo.Id");
      const picture = await fetch(`server/0/img/entity/hash/SysImage/Data/${photo}`);
      return Promise.all([
        read("Contact", "JobTitle", "Odd-job man", "Name"),
        read("Activity", "Title", "Count pallets", "Contact.Name"),
        read("Deal", "Name", "Sell pallets", "Contact.Name"),
        picture.headers.get("content-type"),
      ]);
    });
  // The activity and the deal give the contact's name through their link, so it isn't enough that
  // they were sent: they must still belong to the contact they were added to.
  await expect.poll(readSent).toEqual([name, name, name, "image/png"]);

  // The server makes a record, but nobody hears of it. What is corrected then is kept, and sent from the device.
  await page.getByText(name).first().tap();
  await arrive(page);
  await page.getByText("Activities", { exact: true }).filter({ visible: true }).tap();
  await arrive(page);
  await button(page, "Add").filter({ visible: true }).tap();
  await button(page, "Save").waitFor();
  await arrive(page);
  // The rule loses the answer after the server has done its work, and does so for repeated tries
  // as well. It matches the word "Mistyped", so the corrected record isn't caught by it.
  await control(page, "rule", { match: { method: "POST", body: "Mistyped", times: "always" }, do: { drop: "after" } });
  await field("Subject").fill("Mistyped");
  await button(page, "Save").tap();
  // The failed save is reported and leaves the edit page open, so the subject can be corrected in
  // the same record.
  await button(page, "OK").tap();
  await field("Subject").fill("Corrected");
  await button(page, "Save").tap();
  await shown('[data-item-marker="edit"]').first().waitFor();
  const countCorrected = () =>
    page.evaluate(async () => {
      const { DataUtils, Filter } = (globalThis as unknown as { Quovane: any }).Quovane;
      const filters = new Filter({ property: "Title", value: "Corrected" });
      return (await DataUtils.load({ modelName: "Activity", columns: ["Title"], filters, proxyType: 1 })).length;
    });
  // Exactly one: the correction must arrive, and the record must not be made a second time, though
  // the device never heard that the first attempt had worked.
  await expect.poll(countCorrected).toBe(1);
  // Waits for the page to arrive both before and after the step, so that two calls in a row don't
  // run into each other.
  const back = async () => {
    await arrive(page);
    await page.evaluate("Quovane.Router.back()");
    await arrive(page);
  };
  await back();
  await back();

  // What is changed at the server is seen without a connection, too, where the device has the record.
  const openDeals = async () => {
    await page.getByText("Deals", { exact: true }).filter({ visible: true }).tap();
    await arrive(page);
  };
  await openDeals();
  await page.getByText("Sell pallets").filter({ visible: true }).tap();
  await arrive(page);
  await shown('[data-item-marker="edit"]').first().tap();
  await button(page, "Save").waitFor();
  await arrive(page);
  // This change is saved while connected. The deal is also on the device from before, so its copy
  // there has to be renamed with it.
  await shown(".x-edit-page [id$=_Column]").getByRole("textbox").first().fill("Sell crates");
  await button(page, "Save").tap();
  await shown('[data-item-marker="edit"]').first().waitFor();
  await back();
  await back();
  // The list is opened anew without a connection, so "Sell crates" can't have come from the
  // server.
  await phone.control("connection", "none");
  await openDeals();
  await page.getByText("Sell crates").filter({ visible: true }).waitFor();
  await phone.control("connection", "wifi");
  await back();
  await back();

  // The device is connected, but the server doesn't answer.
  await control(page, "unavailable", { on: true });
  const search = page.getByPlaceholder("Search").filter({ visible: true });
  await search.fill("Cy");
  await search.press("Enter");
  // The failure is told first. Once it is dismissed, the search must still be answered, now from
  // the device, which knows one contact to match "Cy".
  await shown("text=unable to handle the request").first().waitFor();
  await button(page, "OK").tap();
  await expect.poll(() => shown(".x-base-page .x-list-title").allInnerTexts()).toEqual(["Cy New"]);
  // The search is cleared before the folders are opened, so that their failure is met with the
  // full list behind them.
  await search.fill("");
  await search.press("Enter");
  await button(page, "Folders").tap();
  await button(page, "OK").tap();
  // The message is dismissed by now, so the picker must say itself why it has no folders to offer.
  await shown(".qv-folders-picker").getByText("unable to handle the request").waitFor();
  // Lost connections, a dropped answer and a server that refuses are all part of this story, and
  // none of them may leave an error recorded on the phone.
  expect(phone.errors).toEqual([]);
}, 180_000);
