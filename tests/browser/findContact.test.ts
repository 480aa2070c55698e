/*
 * Follows one contact through a list of about 1,500 rows, once on a phone offline and once on a
 * tablet online. Each case starts its own `phone`, which `afterEach` closes, signs in and opens
 * the section. Offline, `addContacts` first fills the local table by SQL. Then the search narrows
 * the list and lets it go again, `changeFarDown` edits a row deep in the list, and a filter has to
 * hold through a reload.
 */
import type { Page } from "playwright-core";
import { afterEach, expect, test } from "vitest";
import type { Script } from "../contracts/client";
import { Phone } from "./phone";
import { openSignedIn } from "./signedIn";
import { button, openSection } from "./user";

let phone: Phone;
afterEach(() => phone.close());

/** As many contacts as the office has at the server. */
const addContacts = (page: Page) =>
  page.evaluate(
    () =>
      new Promise<void>((success, failure) => {
        // The recursion counts from 1 and stops once 1499 has given 1500, so a single INSERT
        // writes all the rows.
        const counted = "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1500)";
        // For i = 777 this gives the name 'Person 777'. No other number up to 1500 contains 777,
        // so a search for that name can find one row only.
        const values = "'contact ' || i, 'Person ' || i, 'Clerk', 'clerk@office.example'";
        const sqls = [`INSERT INTO Contact (Id, Name, JobTitle, Email) ${counted} SELECT ${values} FROM n`];
        (globalThis as Script).Quovane.Sql.DBExecutor.executeSql({ sqls, success: () => success(), failure });
      }),
  );

/** Changes a contact for which the list has to be scrolled far. Read anew, the list has it where it was, until it is chosen. */
async function changeFarDown(page: Page, size: "phone" | "tablet"): Promise<void> {
  const rows = page.locator(".x-grid-page .x-list > .x-inner");
  // Each poll moves the list by 900 pixels. From the top, ten moves reach just 9000, which isn't
  // yet more than 9000, so it takes at least eleven.
  const scroll = () => rows.evaluate((content) => void content.scrollBy(0, 900));
  const isFar = () => rows.evaluate(({ scrollTop }) => scrollTop > 9000);
  // One move soon after another would be a fling, which the next touch stops.
  await expect.poll(() => scroll().then(isFar), { interval: 150 }).toBe(true);
  // Gives an empty text while no row lies at that point, which the poll below waits out.
  const nameInTheMiddle = () =>
    page.evaluate(() => {
      const row = document.elementFromPoint(150, innerHeight / 2)?.closest(".x-list-item");
      return row?.querySelector(".x-list-title")?.textContent ?? "";
    });
  await expect.poll(nameInTheMiddle).not.toBe("");
  const name = await nameInTheMiddle();
  // The row is sought by its name and not by its position, so the same locator finds it again
  // after the list is redrawn.
  const row = rows.locator(".x-list-item", { has: page.getByText(name, { exact: true }) });
  const top = async () => (await row.boundingBox())?.y;
  const before = await top();
  await row.tap();
  const contact = page.locator(".x-preview-page").filter({ visible: true });
  await contact.getByLabel("Job title").fill("Head of purchasing");
  await contact.locator(".x-imagefield").tap();
  if (size === "phone") await button(page, "Back").tap();
  await row.getByText("Head of purchasing").waitFor();
  await expect.poll(top).toBe(before);
  await expect.poll(() => rows.locator(".x-item-selected").count()).toBe(size === "phone" ? 0 : 1);
  await openSection(page, "Contact", "Contacts");
  await expect.poll(() => rows.evaluate(({ scrollTop }) => scrollTop)).toBe(0);
}

test.each([
  { size: "phone", mode: "offline", name: "Person 777" },
  { size: "tablet", mode: "online", name: "Marlene Vogt (50 %)" },
] as const)(
  "one contact among 1,500 is found $mode on a $size by search, by scrolling and by filter; place, filter and totals stay",
  async ({ size, mode, name }) => {
    phone = new Phone({ size });
    const page = await openSignedIn(phone, mode);
    await openSection(page, "Contact", "Contacts");
    if (mode === "offline") await addContacts(page);

    const shown = () => page.locator(".x-list-title").filter({ visible: true }).allInnerTexts();
    const total = page.locator(".qv-summaries-panel");
    const search = page.getByPlaceholder("Search", { exact: true });
    await button(page, "Totals").tap();
    await search.fill(name);
    await search.press("Enter");
    await expect.poll(shown).toEqual([name]);
    await expect.poll(() => total.innerText()).toMatch(/^Contacts\s+1$/);
    await search.fill("");
    await search.press("Enter");
    // Any total from 1,400 to 1,599 will do, as the count needn't be exactly 1,500 in both modes.
    await expect.poll(() => total.innerText()).toMatch(/^Contacts\s+1,[45]\d\d$/);
    await changeFarDown(page, size);

    await page.locator(".qv-filter-panel-buttons-container").getByRole("button", { name: "Filters" }).tap();
    const form = page.getByRole("dialog");
    await form.getByPlaceholder("First and last name").fill(name);
    await button(page, "Select").tap();
    // The first round checks the filter as just chosen, the second that it's still applied after a
    // reload without being entered again.
    for (const isReloaded of [false, true]) {
      if (isReloaded) {
        await page.reload();
        await openSection(page, "Contact", "Contacts");
      }
      await page.getByText("Records found: 1", { exact: true }).waitFor();
      await expect.poll(shown).toEqual([name]);
      await expect.poll(() => total.innerText()).toMatch(/^Contacts\s+1$/);
    }
    expect(phone.errors).toEqual([]);
  },
  180_000,
);
