/*
 * Runs the signed-in application in a browser and checks that the device's copy, the server's rows
 * and the screen come to agree after late answers, changes by others and a lost connection. The
 * tests steer the server through `control`, which sets rules, releases what they hold and changes
 * rows, and steer the device through `phone.control`. A rule has to be set before the step whose
 * request it is to catch. Results are mostly polled, since synchronizing goes on behind the page.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { arrive, button, control, openSection } from "./user";

/**
 * Assigned first thing in the tests, because the hook below closes whatever it holds.
 */
let phone: Phone;
afterEach(() => phone.close());

/**
 * Pages beneath the current one can still be in the document, so a selector alone could match
 * their elements too.
 */
const shown = (page: Page, selector: string) => page.locator(selector).filter({ visible: true });

/** Adds a record to the list that is shown. */
async function add(page: Page, name: string): Promise<void> {
  await button(page, "Add").filter({ visible: true }).tap();
  await button(page, "Save").waitFor();
  await arrive(page);
  // Fills the first text box of the edit page, which for the contacts and deals added here is the
  // name.
  await shown(page, ".x-edit-page").getByRole("textbox").first().fill(name);
}

async function save(page: Page): Promise<void> {
  await button(page, "Save").filter({ visible: true }).tap();
  // The edit marker belongs to the page that follows a save, so its appearance tells that the edit
  // page has gone.
  await shown(page, '[data-item-marker="edit"]').first().waitFor();
  await arrive(page);
}

test("what is added to a new record while the server hasn't got that yet is shown there, and sent after it", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "hybrid");
  await openSection(page, "Contact", "Contacts");
  // Catches the request by the name in its body. The contact therefore exists on the device alone
  // until the release further down.
  await control(page, "rule", { match: { method: "POST", body: "Cy New" }, do: { hold: "contact" } });
  await add(page, "Cy New");
  await page.getByRole("textbox", { name: "Email" }).filter({ visible: true }).first().fill("cy@example.com");
  await save(page);
  await page.getByText("Deals", { exact: true }).filter({ visible: true }).tap();
  await arrive(page);
  await add(page, "Sell pallets");
  await save(page);
  await page.evaluate("Quovane.Router.back()");
  await arrive(page);
  // A locator is looked up anew at each use, so the same one can wait for the deal again after the
  // page was reopened.
  const deal = shown(page, ".x-base-page .x-list-title").getByText("Sell pallets");
  await deal.waitFor();
  // Once the server has got the contact, it is asked for the deals, which it may get later.
  await control(page, "rule", { match: { method: "POST", body: "Sell pallets" }, do: { hold: "deal" } });
  // The rule for the deal is set before this, because letting the contact through is what allows
  // the deal to be sent.
  await control(page, "release", { name: "contact" });
  await control(page, "held", { name: "deal" });
  await page.evaluate("Quovane.Router.back()");
  await arrive(page);
  await page.getByText("Deals", { exact: true }).filter({ visible: true }).tap();
  // The page isn't opened again between this and the deal's appearance, so it has to take up the
  // late arrival by itself.
  await page.getByText("No records").filter({ visible: true }).waitFor();
  await control(page, "release", { name: "deal" });
  await deal.waitFor();
  const readOwner = () =>
    page.evaluate(async () => {
      const { DataUtils, Filter } = (globalThis as unknown as { Quovane: any }).Quovane;
      const filters = new Filter({ property: "Name", value: "Sell pallets" });
      const [deal] = await DataUtils.load({ modelName: "Deal", columns: ["Contact"], filters, proxyType: 1 });
      // Undefined as long as no deal is found, which keeps the poll going. The contact's name
      // proves that the deal arrived with its link to the record that was new, too.
      return deal?.get("Contact.Name");
    });
  await expect.poll(readOwner).toBe("Cy New");
  expect(phone.errors).toEqual([]);
}, 120_000);

test("what others write into an opened record comes while the user looks at it, and an addition takes nothing from that", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "hybrid");
  await openSection(page, "Contact", "Contacts");
  const id = "0a0a0a0a-0a0a-4a0a-8a0a-0a0a0a0a0a0a";
  // An object sets the columns it names. With null the row is taken away, as the later part of the
  // test needs.
  const change = (values: object | null) => control(page, "row", { model: "Contact", id, values });
  const notes = () => page.getByRole("textbox", { name: "Notes" }).filter({ visible: true });
  const open = () => page.evaluate((recordId) => Quovane.util.openPreviewPage("Contact", { recordId }), id);
  const isKept = () => page.evaluate(() => Quovane.PageNavigator.getLastPageController().getUseCache());
  await change({ Name: "Cy Known", Email: "cy@example.com", Notes: "First" });
  await open();
  // Without a kept copy the second opening would have nothing to show while the answer is held.
  await expect.poll(isKept).toBe(true);
  await page.evaluate("Quovane.Router.back()");
  await arrive(page);

  // What is kept is shown at once, and the user may have put the caret into it by the time of the answer.
  await change({ Notes: "First\nSecond" });
  // Holds back the answer to the read of this id, so until the release the page has just the
  // device's "First" to show, though the row already has two lines.
  await control(page, "rule", { match: { path: "BatchQuery", body: id }, do: { holdAnswer: "contact" } });
  await open();
  await arrive(page);
  await notes().tap();
  expect(await notes().inputValue()).toBe("First");
  await control(page, "release", { name: "contact" });
  await expect.poll(() => notes().inputValue()).toBe("First\nSecond");
  // Typing goes on from the text that has just come. Had the page still worked with its old copy,
  // the server would end up with "First\nThird" instead of three lines.
  await page.keyboard.press("Control+End");
  await page.keyboard.type("\nThird");
  // Leaving the field is what saves on this page; no button is pressed.
  await notes().blur();
  const readAtServer = () =>
    page.evaluate(async (value) => {
      const { DataUtils, Filter } = Quovane;
      const filters = new Filter({ property: "Id", value });
      const [contact] = await DataUtils.load({ modelName: "Contact", columns: ["Notes"], filters, proxyType: 1 });
      return contact?.get("Notes");
    }, id);
  await expect.poll(readAtServer).toBe("First\nSecond\nThird");

  // Who comes back to the application finds what came meanwhile, also on the page beneath.
  await shown(page, '[data-item-marker="edit"]').first().tap();
  await button(page, "Cancel").waitFor();
  await arrive(page);
  await change({ Notes: "Fourth" });
  // Coming back to the application makes it read again. The edit page is checked first, then the
  // page beneath it after Cancel.
  await phone.control("event", "resume");
  await expect.poll(() => notes().inputValue()).toBe("Fourth");
  await button(page, "Cancel").filter({ visible: true }).tap();
  await arrive(page);
  await expect.poll(() => notes().inputValue()).toBe("Fourth");
  // With the row gone, the message's OK leads to the list without a press of Back.
  await change(null);
  await phone.control("event", "resume");
  await button(page, "OK").tap();
  await page.getByText("Contacts").filter({ visible: true }).waitFor();
  await arrive(page);

  // On a new day lists are read anew: what was for today isn't any more.
  await change({ Name: "Aad Overnight" });
  // 86,400,000 ms are 24 hours. The sum starts from the clock of the test process and sets the one
  // in the page.
  await page.clock.setSystemTime(Date.now() + 86_400_000);
  await phone.control("event", "resume");
  await page.getByText("Aad Overnight").filter({ visible: true }).waitFor();
  expect(phone.errors).toEqual([]);
}, 120_000);

test("what is written once the connection is lost stays on the device, also of a detail that was saved with one", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "hybrid");
  const id = "0a0a0a0a-0a0a-4a0a-8a0a-0a0a0a0a0a0b";
  const values = { Name: "Cy Known", Email: "cy@example.com", Notes: "First" };
  await control(page, "row", { model: "Contact", id, values });
  await openSection(page, "Contact", "Contacts");
  const notes = () => page.getByRole("textbox", { name: "Notes" }).filter({ visible: true });
  const isKept = () => page.evaluate(() => Quovane.PageNavigator.getLastPageController().getUseCache());
  const write = async (text: string) => {
    await notes().fill(text);
    await notes().blur();
  };
  // Model names of the changes that the device has logged and not yet sent. An empty list means
  // that nothing waits.
  const waiting = async () => {
    const rows = await phone.control<{ ModelName: string }[]>("database", "SELECT ModelName FROM SysMobileLog");
    return rows.map(({ ModelName }) => ModelName);
  };
  await page.evaluate((recordId) => Quovane.util.openPreviewPage("Contact", { recordId }), id);
  // The contact must be on the device before the connection goes, as it is opened again without
  // one.
  await expect.poll(isKept).toBe(true);
  await arrive(page);
  await page.getByText("Activities", { exact: true }).filter({ visible: true }).tap();
  await arrive(page);
  await button(page, "Add").filter({ visible: true }).tap();
  await button(page, "Save").waitFor();
  await arrive(page);
  await page.getByRole("textbox", { name: "Subject" }).filter({ visible: true }).fill("Count pallets");
  await notes().fill("Planned");
  await save(page);
  // A link leads from there to a record that is kept by itself.
  await shown(page, ".x-preview-page").getByText("Ann Whitcombe").tap();
  await page.getByText("ann@hollinwren.example").filter({ visible: true }).waitFor();
  await expect.poll(isKept).toBe(true);
  await page.evaluate("Quovane.Router.back()");
  await arrive(page);
  await phone.control("connection", "none");
  await write("Counted 12");
  await expect.poll(waiting).toEqual(["Activity"]);
  await shown(page, ".x-preview-page").getByText("Cy Known").tap();
  await arrive(page);
  // There is no connection now, so "First" can come from the device alone.
  await expect.poll(() => notes().inputValue()).toBe("First");
  await write("Second");
  await expect.poll(waiting).toEqual(["Activity", "Contact"]);

  // The next start sends it, before the user has opened anything.
  await page.reload();
  await page.locator('[data-item-marker="Contact"]').waitFor();
  // The connection returns only after the restart, so both logged changes have to outlast the
  // reload before they can be sent.
  await phone.control("connection", "wifi");
  await expect.poll(waiting).toEqual([]);
  expect(phone.errors).toEqual([]);
}, 120_000);
