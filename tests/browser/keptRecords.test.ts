import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { arrive, button, control, openSection } from "./user";

let phone: Phone;
afterEach(() => phone.close());

const shown = (page: Page, selector: string) => page.locator(selector).filter({ visible: true });

/** Adds a record to the list that is shown. */
async function add(page: Page, name: string): Promise<void> {
  await button(page, "Add").filter({ visible: true }).tap();
  await button(page, "Save").waitFor();
  await arrive(page);
  await shown(page, ".x-edit-page").getByRole("textbox").first().fill(name);
}

async function save(page: Page): Promise<void> {
  await button(page, "Save").filter({ visible: true }).tap();
  await shown(page, '[data-item-marker="edit"]').first().waitFor();
  await arrive(page);
}

test("what is added to a new record while the server hasn't got that yet is shown there, and sent after it", async () => {
  phone = new Phone();
  const page = await openSignedIn(phone, "hybrid");
  await openSection(page, "Contact", "Contacts");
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
  const deal = shown(page, ".x-base-page .x-list-title").getByText("Sell pallets");
  await deal.waitFor();
  // Once the server has got the contact, it is asked for the deals, which it may get later.
  await control(page, "rule", { match: { method: "POST", body: "Sell pallets" }, do: { hold: "deal" } });
  await control(page, "release", { name: "contact" });
  await control(page, "held", { name: "deal" });
  await page.evaluate("Quovane.Router.back()");
  await arrive(page);
  await page.getByText("Deals", { exact: true }).filter({ visible: true }).tap();
  await page.getByText("No records").filter({ visible: true }).waitFor();
  await control(page, "release", { name: "deal" });
  await deal.waitFor();
  const readOwner = () =>
    page.evaluate(async () => {
      const { DataUtils, Filter } = (globalThis as unknown as { Quovane: any }).Quovane;
      const filters = new Filter({ property: "Name", value: "Sell pallets" });
      const [deal] = await DataUtils.load({ modelName: "Deal", columns: ["Contact"], filters, proxyType: 1 });
      return deal?.get("Contact.Name");
    });
  await expect.poll(readOwner).toBe("Cy New");
  expect(phone.errors).toEqual([]);
}, 120_000);
