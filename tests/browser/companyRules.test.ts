/*
 * Takes one deal from its creation through several edits and stages on a phone, once for each of
 * three modes. `readDeal` gives amount, days until closing and probability as three numbers, and
 * is called after each save and each change of stage. The steps build on each other: later figures
 * hold only with the product line and the stage that earlier steps left behind. `phone` is shared
 * so that `afterEach` can close what the test opened.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { arrive, button, choose, rest } from "./user";

let phone: Phone;
afterEach(() => phone.close());

const shown = (page: Page, selector: string) => page.locator(selector).filter({ visible: true });
/**
 * Of several visible fields for one column this takes the last; the deal's own Amount is reached
 * with `first()` instead.
 */
const field = (page: Page, column: string) => shown(page, `.x-field[data-item-marker="${column}"]`).last();
/** What the record of the open page comes to, in how many days it closes, and how probable that is. */
const readDeal = (page: Page) =>
  page.evaluate(`(() => { const { record } = Quovane.PageNavigator.getLastPageController();
    const days = Math.round((record.get("CloseDate") - new Date().setHours(0, 0, 0, 0)) / 86_400_000);
    return [record.get("Amount"), days, record.get("Probability")]; })()`);
/** Chooses by name, or the first of all. */
async function pick(page: Page, column: string, name: string | RegExp = /./): Promise<void> {
  await field(page, column).tap();
  await page.getByRole("dialog").locator(".x-list-item").filter({ hasText: name }).first().tap();
  await rest(page);
}
/** Writes with keys, as users do. */
async function write(page: Page, column: string, text: string): Promise<void> {
  await field(page, column).locator("input").tap();
  await page.keyboard.type(text);
}
async function save(page: Page): Promise<void> {
  await button(page, "Save").tap();
  // Rest alone wouldn't show that the edit page has gone, so the preview page is awaited first.
  await shown(page, ".x-preview-page").waitFor();
  await rest(page);
}

test.each(["offline", "online", "hybrid"] as const)(
  "a deal's amount follows its products, and it closes on the day on which it is won, %s",
  async (mode) => {
    phone = new Phone({ size: "phone" });
    const page = await openSignedIn(phone, mode);
    const edit = async () => {
      await shown(page, "[data-item-marker=edit]").tap();
      await arrive(page);
    };
    await choose(page, "Deal");
    await arrive(page);
    await button(page, "Add").tap();
    await arrive(page);
    await page.getByRole("textbox", { name: "Name" }).fill("Chairs");
    await button(page, "Add").tap();
    await pick(page, "Product");
    await write(page, "Quantity", "12");
    await field(page, "Price").locator("input").fill("10");
    await save(page);
    // Twelve at 10 make 120.
    expect(await readDeal(page)).toEqual([120, 30, 20]);

    await edit();
    await field(page, "Quantity").locator("input").fill("13");
    await save(page);
    expect(await readDeal(page)).toEqual([130, 30, 20]);
    // The stage is picked on the preview page, without an edit or a save around it.
    await pick(page, "Stage", "Won");
    expect(await readDeal(page)).toEqual([130, 0, 100]);
    await pick(page, "Stage", "Proposal");
    expect(await readDeal(page)).toEqual([130, 30, 50]);

    // What the user says of the amount counts more.
    await edit();
    // Twenty at 10 would make 200, but the 150 entered in the same edit stands.
    await field(page, "Quantity").locator("input").fill("20");
    await shown(page, '.x-field[data-item-marker="Amount"]').first().locator("input").fill("150");
    await save(page);
    expect(await readDeal(page)).toEqual([150, 30, 50]);
  },
  180_000,
);
