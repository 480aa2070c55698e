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
        const counted = "WITH RECURSIVE n(i) AS (SELECT 1 UNION ALL SELECT i + 1 FROM n WHERE i < 1500)";
        const sqls = [`INSERT INTO Contact (Id, Name) ${counted} SELECT 'contact ' || i, 'Person ' || i FROM n`];
        (globalThis as Script).Quovane.Sql.DBExecutor.executeSql({ sqls, success: () => success(), failure });
      }),
  );

test.each([
  { size: "phone", mode: "offline", name: "Person 777" },
  { size: "tablet", mode: "online", name: "Marlene Vogt (50 %)" },
] as const)(
  "one contact among 1,500 is found $mode on a $size by search and by filter, and filter and totals stay",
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
    await expect.poll(() => total.innerText()).toMatch(/^Contacts\s+1,[45]\d\d$/);

    await page.locator(".qv-filter-panel-buttons-container").getByRole("button", { name: "Filters" }).tap();
    const form = page.getByRole("dialog");
    await form.getByPlaceholder("First and last name").fill(name);
    await button(page, "Select").tap();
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
