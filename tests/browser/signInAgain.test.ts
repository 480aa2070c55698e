/*
 * Tests that nothing a user typed is lost when the server refuses or can't be reached, in the
 * online, hybrid and offline modes. A test signs in, types something, and then changes the
 * password, cuts the connection or sets a rule that holds, drops or falsifies an answer. After the
 * user has signed in or the connection is back, it looks for the text in the page and mostly also
 * for the saved record. `control` acts on the server's side and `phone.control` on the device, and
 * a rule must be set before the request it is meant for.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, inject, test } from "vitest";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { arrive, button, choose, control, openSection, signIn } from "./user";

/**
 * Shared because the check after each test and `closeAccounts` need it; every test assigns its own
 * before anything else.
 */
let phone: Phone;
afterEach(async () => {
  expect(phone.errors).toEqual([]);
  await phone.close();
});

const edit = (page: Page) => button(page, "Edit").filter({ visible: true }).first();

/** Opens the first contact for editing, and types a name. */
async function rename(page: Page, name: string, pages = 1): Promise<void> {
  await openSection(page, "Contact", "Contacts");
  await page.locator(".x-base-page .x-list-title").filter({ visible: true }).first().tap();
  await edit(page).tap();
  await button(page, "Save").waitFor();
  // Callers with a tablet pass 2 for `pages`, those with a phone keep 1.
  await arrive(page, pages);
  const field = page.getByLabel("Full name").filter({ visible: true });
  // Before the page has its record nobody can touch it.
  await field.tap();
  await field.fill(name);
}

/**
 * Counts every list in view, that of an open lookup too, so close the lookup before counting a
 * section's titles.
 */
const titles = (page: Page) => page.locator(".x-list-title").filter({ visible: true });

async function search(page: Page, text: string): Promise<void> {
  const field = page.getByPlaceholder("Search").filter({ visible: true });
  await field.fill(text);
  await field.press("Enter");
}

/** What the record that is edited may belong to. */
const openAccounts = (page: Page) => page.getByLabel("Account").filter({ visible: true }).first().locator("..").tap();

async function closeAccounts(page: Page): Promise<void> {
  const accounts = page.getByRole("dialog");
  // A title in the lookup shows that it was read. Closing it earlier would prove nothing.
  await accounts.locator(".x-list-title").first().waitFor();
  await phone.control("event", "backbutton");
  await accounts.waitFor({ state: "hidden" });
}

test("whose password has changed signs in over the page on which they save, and finds it as it was, unless another user may drop it", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "online");
  await rename(page, "Aad Again");
  // Changed only on the server: the client goes on with the old password, and the saving that
  // follows is refused.
  await control(page, "password", { account: "ann", value: "another" });
  await button(page, "Save").tap();
  await page.getByText("Authentication error").waitFor();
  await button(page, "Ok").tap();
  // Ben's password is right, but he is another user, and what Ann typed would go with her. The
  // answer No must leave both her page and the sign-in page in place.
  await signIn(page, "ben", inject("password"));
  await page.getByText("Not synchronized data will be lost").waitFor();
  await button(page, "No").tap();
  await signIn(page, "ann", "another");
  await arrive(page);
  expect(await page.getByLabel("Full name").filter({ visible: true }).inputValue()).toBe("Aad Again");
  await button(page, "Save").tap();
  await edit(page).waitFor();
  // The reload leaves no page from before, so the name in the list has been read anew and was
  // really saved.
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
  // Opening a page for a record sends a request, which is refused because of the changed password.
  // That leads to the sign-in page by way of a page that never gets its record.
  await page.evaluate("Quovane.util.openPreviewPage('Contact', { recordId: '1' })");
  await button(page, "Ok").tap();
  await page.getByLabel("Password").waitFor();
  // The lost connection is reported while the sign-in page is on top, so going back must pass over
  // whatever that adds. `void` keeps the call's result from being sent out of the page.
  await page.evaluate("void Quovane.RequestManager.fire('connectionlost')");
  await back();
  expect(await name.inputValue()).toBe("Aad Again");

  await button(page, "Save").tap();
  await button(page, "Ok").tap();
  await control(page, "rule", { match: { path: "/Login" }, do: { hold: "sign-in" } });
  await signIn(page, "ann", "another");
  // The user may go back only after the sign-in has reached the server, because the test is about
  // an answer that comes when its page has been left.
  await control(page, "held", { name: "sign-in" });
  // Another request fails late, which takes the mask away.
  await page.evaluate("Quovane.Application.handleAuthenticationFailure({ showMessage: true })");
  await back();
  await button(page, "Save").waitFor();
  await control(page, "release", { name: "sign-in" });
  // The accepted sign-in has to be finished in the client before saving again; until then a
  // request could still meet the old state.
  await expect.poll(() => page.evaluate("Quovane.RequestManager.IsLoginning")).toBe(false);
  await button(page, "Save").tap();
  await edit(page).waitFor();
  await page.reload();
  expect(await openSection(page, "Contact", "Contacts")).toBe("Aad Again");
}, 180_000);

test("a new activity that couldn't be saved comes back, after its contact, when nobody waits for answers", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "online");
  // With this setting the page doesn't wait for the server's answer after Save, which lets the
  // test go on to the activities while the contact is still held.
  await page.evaluate("void (Quovane.ApplicationConfig.manifest.UseOptimisticEditing = true)");
  const field = (name: string) => page.getByRole("textbox", { name }).filter({ visible: true }).first();
  const add = async (name: string, text: string) => {
    await button(page, "Add").filter({ visible: true }).tap();
    await field(name).waitFor();
    await arrive(page);
    await field(name).fill(text);
  };
  const save = () => button(page, "Save").filter({ visible: true }).tap();
  // Waiting for the text, not only for the field, makes sure that the page that came back is the
  // one that couldn't be saved.
  const saveAgain = async (name: string, text: string) => {
    await expect.poll(() => field(name).inputValue()).toBe(text);
    await arrive(page);
    await save();
  };
  await openSection(page, "Contact", "Contacts");
  await add("Full name", "Cy New");
  await field("Email").fill("cy@example.com");
  await control(page, "rule", { match: { method: "POST", body: "Cy New" }, do: { hold: "contact", drop: "before" } });
  await save();
  await control(page, "held", { name: "contact" });
  // The new contact's request is still held here, so the activity belongs to a contact the server
  // doesn't know yet.
  await page.getByText("Activities", { exact: true }).filter({ visible: true }).tap();
  await arrive(page);
  await add("Subject", "Count pallets");
  await save();
  // The connection goes before the contact is released, so neither record can get through.
  await phone.control("connection", "none");
  await control(page, "release", { name: "contact" });
  await button(page, "OK").tap();
  await arrive(page);
  await phone.control("connection", "wifi");
  // The contact comes back first, as the activity refers to it. Saved the other way round, the
  // activity would point to nothing.
  await saveAgain("Full name", "Cy New");
  await saveAgain("Subject", "Count pallets");
  await edit(page).waitFor();
  await arrive(page);

  await page.evaluate("void Quovane.Router.back()");
  await arrive(page);
  await add("Subject", "Sell pallets");
  // The second round fails for another reason: the contact exists by now, and the server refuses
  // the activity because of the password.
  await control(page, "password", { account: "ann", value: "another" });
  await save();
  await button(page, "Ok").tap();
  await signIn(page, "ann", "another");
  await saveAgain("Subject", "Sell pallets");
  await edit(page).waitFor();
  const readSubjects = `Quovane.DataUtils.load({
    modelName: "Activity",
    columns: ["Title"],
    filters: new Quovane.Filter({ property: "Contact.Name", value: "Cy New" }),
  }).then((activities) => activities.map((activity) => activity.get("Title")).sort())`;
  // The filter goes through the contact's name, so the count is right only if both activities hang
  // on the saved contact and neither was saved twice. Sorting makes the order of the answer
  // irrelevant.
  await expect.poll(() => page.evaluate(readSubjects)).toEqual(["Count pallets", "Sell pallets"]);
}, 180_000);

test("another user is asked before the changes of the one before go, and signs in only once", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "offline");
  await rename(page, "Aad Again");
  // Offline, this saves into the device's own database, where the change waits to be sent. That
  // succeeds without the server.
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
  // Asks the device's database, not the server, how many changes wait there.
  const waiting = () => phone.control("database", "SELECT COUNT(*) AS changes FROM SysMobileLog");
  // The answer No has kept Ann's change.
  expect(await waiting()).toEqual([{ changes: 1 }]);
  await signIn(page, "ben", inject("password"));
  await button(page, "Yes").tap();
  // After Yes the application passes the login page and must reach the main page by itself; the
  // test doesn't type the password again. The long limit leaves time for the new user's data to be
  // loaded.
  await page.waitForURL(/LoginPage/);
  await page.waitForURL(/MobileMainPage/, { timeout: 120_000 });
  // Ben has the section under the title `Kontakte`, so finding it shows that his own settings are
  // in use and not Ann's.
  expect(await openSection(page, "Contact", "Kontakte")).not.toBe("Aad Again");
  expect(await waiting()).toEqual([{ changes: 0 }]);
}, 180_000);

test("a list and a lookup that can't be read beside what was typed say why, and are read when the server can be asked", async () => {
  phone = new Phone({ size: "tablet" });
  const page = await openSignedIn(phone, "online");
  await rename(page, "Aad Again", 2);

  await phone.control("connection", "none");
  await search(page, "abel");
  await button(page, "OK").tap();
  await button(page, "Try again").filter({ visible: true }).waitFor();
  // The list must be empty, not show the titles of before the search as if they were its result.
  expect(await titles(page).count()).toBe(0);
  await openAccounts(page);
  await button(page, "OK").tap();
  await phone.control("connection", "wifi");
  // Looked for inside the dialog, because the list behind it shows a button of the same name.
  await page.getByRole("dialog").getByRole("button", { name: "Try again" }).tap();
  await closeAccounts(page);

  await control(page, "password", { account: "ann", value: "another" });
  await search(page, "aaron");
  await button(page, "Ok").tap();
  await signIn(page, "ann", "another");
  // Nobody repeats the search: once Ann has signed in, the refused one is asked again by the
  // client.
  await titles(page).getByText("Aaron").first().waitFor();
  expect(await page.getByLabel("Full name").filter({ visible: true }).inputValue()).toBe("Aad Again");
}, 180_000);

test("who comes back on another day before the connection does stays where they were, and their lists are read once it is there", async () => {
  phone = new Phone({ size: "tablet" });
  const page = await openSignedIn(phone, "online");
  await openSection(page, "Contact", "Contacts");
  await titles(page).first().tap();
  await edit(page).waitFor();
  // The row is put in on the server after the list was read, so it can appear only if the list is
  // read again.
  await control(page, "row", { model: "Contact", id: crypto.randomUUID(), values: { Name: "Aad Overnight" } });
  await phone.control("connection", "none");
  // 86,400,000 milliseconds are 24 hours, so the client's clock stands on the next day when it
  // resumes.
  await page.clock.setSystemTime(Date.now() + 86_400_000);
  // The listener must be there before the event is sent. The script ends with `0` because a
  // promise as its last value would be awaited here and hold up the test.
  await page.evaluate(
    `isBack = new Promise((heard) => document.addEventListener("resume", () => heard(), { once: true })); 0`,
  );
  await phone.control("event", "resume");
  // Reading the promise waits until the page has heard of the return.
  await page.evaluate("isBack");
  // By then all that was asked for before has failed, too.
  const isMissed = `Quovane.DataUtils.load({ modelName: "Contact", suppressRequestEvents: true }).then(() => false, () => true)`;
  // The script turns a failed request into `true`, so the failure that is expected here doesn't
  // reject.
  expect(await page.evaluate(isMissed)).toBe(true);
  await phone.control("connection", "wifi");
  await titles(page).getByText("Aad Overnight").waitFor();
  // The contact's page is still open, and no message has come up over it.
  expect([await edit(page).isVisible(), await page.getByRole("dialog").count()]).toEqual([true, 0]);
}, 180_000);

/** Has the list of deals show their amounts in fields, as a configuration can. */
const putAmountsIntoRows = (page: Page) =>
  page.evaluate(`(async () => {
    await new Promise((success, failure) =>
      Quovane.StructureLoader.loadModels({ modelNames: ["Deal"], success, failure }),
    );
    const generator = new Quovane.CodeGeneration.PageCodeGenerator({ modelName: "Deal", pageType: "Grid", isEditable: true });
    const grid = '"grid":{"xtype":"qveditlist","editColumns":[{"name":"Amount"}],';
    (0, eval)(generator.generate().replace('"grid":{', grid));
    Quovane.ApplicationConfig.getModelConfig("Deal").Grid = "DealGridPage";
    Quovane.core.PageCache.addItem("DealGridPage", Quovane.LastLoadedPageData);
  })()`);

test("an amount typed in a list's row stays there when the server is lost, and is saved once the user goes on", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "online");
  // Must come before the section is opened, since the changed grid page is registered for the
  // model here and opening the section looks it up.
  await putAmountsIntoRows(page);
  await openSection(page, "Deal", "Deals");
  const amount = page.locator(".x-list-item input").filter({ visible: true }).first();
  await phone.control("connection", "none");
  await amount.fill("1234321");
  // Leaving the field is what saves the amount; filling it alone sends nothing.
  await page.keyboard.press("Tab");
  await button(page, "OK").tap();
  await phone.control("connection", "wifi");
  expect(await amount.inputValue()).toBe("1234321");
  // Reading the list again stands for the user going on. The amount must be sent before the list
  // is read, or the old value would take its place.
  await page.evaluate("void Quovane.PageNavigator.getLastPageController().loadData()");
  const countSaved = `Quovane.DataUtils.load({
    modelName: "Deal",
    filters: new Quovane.Filter({ property: "Amount", value: 1234321 }),
  }).then((deals) => deals.length)`;
  await expect.poll(() => page.evaluate(countSaved)).toBe(1);
  // Nor is it lost in silence where the user has left the list by then.
  await control(page, "rule", { match: { method: "MERGE" }, do: { hold: "amount", status: 500 } });
  await amount.fill("7654321");
  await page.keyboard.press("Tab");
  // The saving is under way but unanswered when the section changes, so the error meets a list
  // that is no longer shown.
  await control(page, "held", { name: "amount" });
  await openSection(page, "Contact", "Contacts");
  await control(page, "release", { name: "amount" });
  await page.getByRole("dialog").getByText("Server request returned error").waitFor();
}, 180_000);

test("behind a network's own sign-in page, lookups and searches offer what the device keeps", async () => {
  phone = new Phone({ size: "tablet" });
  const page = await openSignedIn(phone, "hybrid");
  await rename(page, "Aad Again", 2);
  const body = "<html>Sign in to the network";
  // The network answers in the server's place, with success and a page of its own. The status 200
  // alone would pass for an answer, so the client has to notice that the body isn't data. The rule
  // stays for all queries, because the lookup and the search both ask.
  await control(page, "rule", { match: { path: "Query", times: "always" }, do: { status: 200, body } });
  await openAccounts(page);
  await closeAccounts(page);
  await search(page, "a");
  // The search tells that it couldn't ask the server; the titles after that come from the device.
  await page.getByRole("dialog").getByText("the server is not available").waitFor();
  await button(page, "OK").tap();
  await expect.poll(() => titles(page).count()).toBe(1);
}, 180_000);

/** Opens the first contact, with its job title. */
async function openContact(page: Page) {
  await openSection(page, "Contact", "Contacts");
  await page.locator(".x-base-page .x-list-title").filter({ visible: true }).first().tap();
  const contact = page.locator(".x-preview-page").filter({ visible: true });
  const job = contact.getByLabel("Job title");
  // An empty field may only mean that the record hasn't come yet, and a text written then could be
  // overwritten by it.
  await expect.poll(() => job.inputValue()).not.toBe("");
  await arrive(page);
  return { contact, job };
}

test("who saves at last what couldn't be saved comes back to their section, not to the notice that the server was lost", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "online");
  const { contact, job } = await openContact(page);
  await phone.control("connection", "none");
  await job.fill("Head of purchasing");
  // A tap elsewhere takes the focus from the field, and with that the client tries to save.
  await contact.locator(".x-imagefield").tap();
  await button(page, "OK").tap();
  await phone.control("event", "backbutton");
  await page.getByText("Unable to connect to server").waitFor();
  // Each request that fails may bring the message anew.
  const isBack = async () => {
    // The check also acts: it puts away a message that is in the way, then tells whether the page
    // with Save is back. Being polled, it does so as often as messages come.
    if (await button(page, "OK").isVisible()) await button(page, "OK").tap();
    return button(page, "Save").isVisible();
  };
  await expect.poll(isBack, { timeout: 55_000 }).toBe(true);
  await phone.control("connection", "wifi");
  await button(page, "Save").tap();
  await page.getByText("Head of purchasing").first().waitFor();
  // The button for choosing a section shows that the user is back in the section and not on the
  // notice.
  await button(page, "Select Section").filter({ visible: true }).waitFor();
}, 180_000);

test("what was written in place and couldn't be saved is saved once the server is there again, or the user signed in", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "online");
  const { contact, job } = await openContact(page);
  // Writes in place and leaves the field, with no edit page and no Save button.
  const write = async (text: string) => {
    await job.fill(text);
    await contact.locator(".x-imagefield").tap();
  };
  const countSaved = (title: string) =>
    page.evaluate(`Quovane.DataUtils.load({
      modelName: "Contact",
      filters: new Quovane.Filter({ property: "JobTitle", value: "${title}" }),
    }).then((contacts) => contacts.length)`);
  await phone.control("connection", "none");
  await write("Head of purchasing, north");
  await button(page, "OK").tap();
  await phone.control("connection", "wifi");
  // Nothing in the test saves a second time, so the count can become 1 only if the client repeats
  // the saving itself.
  await expect.poll(() => countSaved("Head of purchasing, north")).toBe(1);

  await control(page, "password", { account: "ann", value: "another" });
  await write("Head of purchasing, south");
  await button(page, "Ok").tap();
  await signIn(page, "ann", "another");
  // The title differs from the first one in its last word, so the contact saved before can't
  // satisfy this count.
  await expect.poll(() => countSaved("Head of purchasing, south")).toBe(1);
}, 180_000);

test("photos that were refused come once the application has signed in by itself", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "hybrid");
  const name = await openSection(page, "Contact", "Contacts");
  await page.getByText(name, { exact: true }).filter({ visible: true }).tap();
  // Waits until the page works with the device's copy, so that after the reload the contact can be
  // shown while the session has expired.
  await expect.poll(() => page.evaluate(() => Quovane.PageNavigator.getLastPageController().getUseCache())).toBe(true);
  const signIn = { path: "AuthService.svc/Login", times: "always" };
  // The client's own sign-in is held as often as it is tried, which leaves time for the photo to
  // be refused first.
  await control(page, "rule", { match: signIn, do: { hold: "sign-in" } });
  await control(page, "expire", {});
  const photos: number[] = [];
  // The listener has to be there before the reload, as the first refusal comes while the section
  // is opening.
  page.on("response", (response) => response.url().includes("/SysImage/") && photos.push(response.status()));
  // A photo in the browser's cache would be shown without any request to refuse. The command goes
  // through the DevTools protocol, which only Chromium speaks.
  await (await page.context().newCDPSession(page)).send("Network.clearBrowserCache");
  await page.reload();
  await openSection(page, "Contact", "Contacts");
  await expect.poll(() => photos).toEqual([401]);
  await control(page, "release", { name: "sign-in" });
  // The photo is asked for again without a reload or a tap. The list of answers is compared whole,
  // so a further refusal in between would fail the test.
  await expect.poll(() => photos).toEqual([401, 200]);
});
