import type { Page } from "playwright-core";

// The gallery's page that a test file looks at, and what its user does there.

export let page: Page;
export const show = async (opened: Page) => {
  page = opened;
  await settle();
};
// biome-ignore lint/suspicious/noExplicitAny: scripts answer anything
export const run = (script: string): Promise<any> => page.evaluate(script);
export const settle = () => page.evaluate(() => stage.settle());
export const press = async (name: string) => {
  await page.getByRole("button", { name, exact: true }).filter({ visible: true }).first().tap();
  await settle();
};
export const field = (label: string) => page.getByLabel(label, { exact: true }).filter({ visible: true }).first();
export const type = (label: string, text: string) => field(label).fill(text);
