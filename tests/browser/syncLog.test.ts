import type { Page } from "playwright-core";
import { afterEach, expect, inject, test } from "vitest";
import { findBarriers } from "./accessibility";
import { Phone } from "./phone";

type Script = any;

let phone: Phone;
afterEach(() => phone.close());

const button = (page: Page, name: string) => page.getByRole("button", { name, exact: true });

/** Uses a control of the business server. */
const control = (page: Page, name: string, body: object) =>
  page.evaluate(([name, body]) => fetch(`server/__dev/${name}`, { method: "POST", body }), [
    name,
    JSON.stringify(body),
  ] as const);

/** Signs in and waits until a part of the company's records is here. */
async function signIn(): Promise<Page> {
  const page = await phone.open("LoginPage.html");
  await button(page, "Continue").waitFor();
  await control(page, "structure", { manifest: [{ SyncOptions: { ModelDataImportLimit: 20 } }] });
  await button(page, "Continue").tap();
  await page.getByLabel("Username").fill("ann");
  await page.getByLabel("Password").fill(inject("password"));
  await page.keyboard.press("Enter");
  await page.waitForURL(/MobileMainPage/, { timeout: 120_000 });
  await page.locator('[data-item-marker="Contact"]').waitFor();
  return page;
}

/** Changes the first record of a model as a page does; answers its name. */
const change = (page: Page, modelName: string, column: string, value: string): Promise<string> =>
  page.evaluate(
    async ([modelName, column, value]) => {
      const { Quovane } = globalThis as Script;
      const [record] = await Quovane.DataUtils.load({ modelName, pageSize: 1, proxy: "qvsql" });
      record.set(column, value);
      const queryConfig = Quovane.QueryConfig.create({ modelName, columns: [column] });
      await new Promise((success, failure) => record.save({ queryConfig, success, failure }));
      return record.get("Name");
    },
    [modelName, column, value] as const,
  );

async function synchronize(page: Page): Promise<void> {
  await page.locator('[data-item-marker="Settings"]').tap();
  const hasRestarted = page.waitForEvent("load");
  await button(page, "Synchronization").tap();
  await hasRestarted;
  await page.locator('[data-item-marker="Contact"]').waitFor();
}

const waiting = () =>
  phone.control("database", "SELECT ModelName FROM SysMobileLog UNION SELECT Title FROM SysMobileSyncErrorLog");

test("the user reads in the log what was refused and why, corrects it or takes it back, and then the log is empty", async () => {
  phone = new Phone();
  const page = await signIn();
  const contact = await change(page, "Contact", "JobTitle", "Head of nothing");
  const account = await change(page, "Account", "Phone", "+49 1");
  const error = { code: 4, message: { value: 'There is no "Head of nothing" here' } };
  const answer = { status: 400, headers: { "content-type": "application/json" }, body: { error } };
  await control(page, "rule", { match: { body: "Head of nothing", times: "always" }, do: answer });
  await control(page, "rights", { model: "Account", write: false });

  await synchronize(page);
  await button(page, "Review issues").tap();
  const rows = page.locator("[role=tabpanel] .x-list-item").filter({ visible: true });
  const contactRow = `Record '${contact}' of the entity 'Contact'\nThere is no "Head of nothing" here`;
  const accountRow = `Record '${account}' of the entity 'Account'\nYou have no right to write records of "Account"`;
  await expect.poll(() => rows.allInnerTexts()).toEqual([contactRow, accountRow]);
  expect(await findBarriers(page)).toEqual([]);
  await page.getByRole("tab", { name: "Pending changes" }).tap();
  await expect.poll(() => rows.allInnerTexts()).toEqual([`Contact: ${contact}`, `Account: ${account}`]);
  await page.getByRole("tab", { name: "Log" }).tap();

  const offered = page.locator(".x-actions-list .x-list-title");
  await rows.first().tap();
  await expect.poll(() => offered.allInnerTexts()).toEqual(["Revert changes", "Send report", "Go to record"]);
  await page.getByText("Send report").tap();
  const composed = () => phone.control<{ args: unknown[] }[]>("calls", "QVEmailComposer");
  await expect.poll(async () => (await composed()).length).toBe(1);
  expect(JSON.stringify(await composed())).toContain("Message: There is no");
  await rows.last().tap();
  await expect.poll(() => offered.allInnerTexts()).toEqual(["Revert changes", "Go to record", "Request access"]);
  await page.getByText("Revert changes").tap();
  await button(page, "Yes").tap();
  await expect.poll(() => rows.allInnerTexts()).toEqual([contactRow]);

  await change(page, "Contact", "JobTitle", "Head of everything");
  await button(page, "Select Section").tap();
  await synchronize(page);
  expect([await waiting(), phone.errors]).toEqual([[], []]);
}, 240_000);
