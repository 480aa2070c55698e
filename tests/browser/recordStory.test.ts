/*
 * Plays one working session through the client, once on an offline phone and once on an online
 * tablet: a contact is changed in place and given a picture, and a meeting is scheduled, refused
 * and corrected. The modes part where the refusal appears, on saving or on synchronizing. At the
 * end the records are read from the server, so a change that stayed on the device fails the test.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import type { Script } from "../contracts/client";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { button, choose, control, openSection } from "./user";

let phone: Phone;
afterEach(() => phone.close());

const number = "+44 7700 900999";

const recordPage = (page: Page, kind: "preview" | "edit") => page.locator(`.x-${kind}-page`).filter({ visible: true });
/**
 * Finds the title on both kinds of page, because the id is matched by its end, whatever view and
 * mode stand before it.
 */
const titleOf = (opened: ReturnType<typeof recordPage>) =>
  opened.locator("[id$=_Title_Column]").getByRole("textbox").first();

async function act(page: Page, name: string): Promise<void> {
  await recordPage(page, "preview").locator(".x-actions-button").last().tap();
  await page.getByRole("dialog").getByText(name, { exact: true }).first().tap();
}

/** What the server says of the records that have a value in a column, or whoever the mode asks. */
const readServer = (
  page: Page,
  modelName: string,
  property: string,
  value: string,
  columns: string[],
  proxy = "odata",
) =>
  page.evaluate(
    async ([modelName, property, value, columns, proxy]) => {
      const { Quovane } = globalThis as Script;
      const filters = Quovane.Filter.create({ property, value });
      // A falsy proxy is left out of the options, and the load then goes where the client sends it
      // by default.
      const records = await Quovane.DataUtils.load({ modelName, columns, filters, ...(proxy && { proxy }) });
      // Gives one flat list: two columns of one record make two entries, in the order of columns.
      return records.flatMap((record: Script) => columns.map((column) => record.get(column)));
    },
    [modelName, property, value, columns, proxy] as const,
  );

async function synchronize(page: Page): Promise<void> {
  await choose(page, "Settings");
  // The wait starts before the tap, or a quick reload could be over before anything listens for
  // it.
  const hasRestarted = page.waitForEvent("load");
  await button(page, "Synchronization").tap();
  await hasRestarted;
}

test.each([
  { size: "phone", mode: "offline" },
  { size: "tablet", mode: "online" },
] as const)(
  "a meeting is written up on a $size that works $mode",
  async ({ size, mode }) => {
    phone = new Phone({ size });
    const page = await openSignedIn(phone, mode);
    const error = { code: 4, message: { value: "Nobody has no warehouse" } };
    const refusal = { status: 400, headers: { "content-type": "application/json" }, body: { error } };
    // The refusal is repeated for as long as the title has "for nobody" in it, so saving again
    // unchanged wouldn't help.
    await control(page, "rule", { match: { body: "for nobody", times: "always" }, do: refusal });

    // In place: a value, and a record that belongs to the contact. A touch beside it is enough.
    const name = await openSection(page, "Contact", "Contacts");
    await page.getByText(name).first().tap();
    // A locator is looked up anew at each use, so this one still finds the contact's preview after
    // the edit page has come and gone.
    const contact = recordPage(page, "preview");
    const picture = contact.locator(".x-imagefield");
    await act(page, "Add number or address");
    await contact.locator(".x-in-place-editor").getByRole("textbox").last().fill(number);
    await picture.tap();
    await contact.getByText("Required field").waitFor();
    // The number waits for its type, and nothing else waits for the number.
    await contact.getByLabel("Job title").fill("Head of purchasing");
    await picture.tap();
    const readTitle = () => readServer(page, "Contact", "Name", name, ["JobTitle"], "");
    await expect.poll(readTitle).toEqual(["Head of purchasing"]);
    await contact.getByText("Choose a type").tap();
    await page.getByRole("dialog").getByText("Mobile phone").tap();
    await picture.tap();
    await contact.getByText(number).waitFor();

    await contact.locator("[data-item-marker=edit]").tap();
    await recordPage(page, "edit").locator(".x-camera-button").tap();
    await recordPage(page, "edit").locator(".x-imagefield:not(.x-default-image)").waitFor();
    await button(page, "Save").tap();
    await contact.locator(".x-imagefield:not(.x-default-image)").waitFor();

    await act(page, "Schedule a meeting");
    const meeting = recordPage(page, "edit");
    await expect.poll(() => titleOf(meeting).inputValue()).toBe(`Meeting: "${name}"`);
    await titleOf(meeting).fill("Pallets for nobody");
    await button(page, "Save").tap();
    // Online the save itself is refused, and the edit page stays open for the correction. Offline
    // the save succeeds on the device and the refusal comes with synchronizing; the issue leads
    // back to the record, and a second synchronizing sends the corrected title.
    if (mode === "online") {
      await page.getByText("Nobody has no warehouse").waitFor();
      await button(page, "OK").tap();
      await titleOf(meeting).fill(`Pallets for ${name}`);
      await button(page, "Save").tap();
      await expect.poll(() => titleOf(recordPage(page, "preview")).inputValue()).toBe(`Pallets for ${name}`);
    } else {
      await expect.poll(() => titleOf(recordPage(page, "preview")).inputValue()).toBe("Pallets for nobody");
      await synchronize(page);
      await button(page, "Review issues").tap();
      await page.getByText("Nobody has no warehouse").tap();
      await page.getByText("Go to record").tap();
      await titleOf(recordPage(page, "preview")).fill(`Pallets for ${name}`);
      // Touching the title bar leaves the title field, so the entry is finished before
      // synchronizing starts.
      await recordPage(page, "preview").locator(".x-titlebar .x-title").tap();
      await synchronize(page);
    }

    await choose(page, "Activity");
    await button(page, "List").tap();
    const search = page.getByPlaceholder("Search").filter({ visible: true });
    await search.fill(`Pallets for ${name}`);
    await search.press("Enter");
    await page.locator(".x-list-title").getByText(`Pallets for ${name}`).first().waitFor();
    await openSection(page, "Contact", "Contacts");
    await page.getByText("Head of purchasing").first().waitFor();
    // Nothing may be left in SysMobileLog once the corrected meeting has gone through.
    expect(await phone.control("database", "SELECT ModelName FROM SysMobileLog")).toEqual([]);
    // The picture's id isn't known beforehand, so any string with a hyphen will do, while a
    // missing picture gives no string to match.
    expect([
      await readServer(page, "Contact", "Name", name, ["JobTitle", "Photo.Id"]),
      await readServer(page, "ContactCommunication", "Number", number, ["Contact.Name"]),
      await readServer(page, "Activity", "Title", `Pallets for ${name}`, ["Contact.Name"]),
      phone.errors,
    ]).toEqual([["Head of purchasing", expect.stringMatching(/-/)], [name], [name], []]);
  },
  240_000,
);
