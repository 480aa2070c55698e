import type { Frame, Page } from "playwright-core";
import { expect } from "vitest";

// What users do again and again.

export const button = (page: Page | Frame, name: string) => page.getByRole("button", { name, exact: true });

export async function signIn(page: Page | Frame, login: string, password: string): Promise<void> {
  const name = page.getByLabel("Username");
  // What the application does before it takes another try lies over the page.
  await name.tap();
  await name.fill(login);
  await page.getByLabel("Password").fill(password);
  await page.getByLabel("Password").press("Enter");
}

/** Uses a control of the business server. */
export const control = (page: Page | Frame, name: string, body: object) =>
  page.evaluate(([name, body]) => fetch(`server/__dev/${name}`, { method: "POST", body }), [
    name,
    JSON.stringify(body),
  ] as const);

/** Waits until pages and menu stand still: what is on its way out can still be seen, but not be touched. */
export const rest = (page: Page) =>
  page.waitForFunction(() =>
    document.getAnimations().every(({ effect }) => effect?.getComputedTiming().endTime === Number.POSITIVE_INFINITY),
  );

/** Chooses what the menu leads to. */
export async function choose(page: Page, name: string): Promise<void> {
  const entry = page.locator(`.x-list-item[data-item-marker="${name}"]`);
  const menu = button(page, "Select Section");
  await entry.or(menu).filter({ visible: true }).first().waitFor();
  await rest(page);
  if (!(await entry.isVisible())) await menu.tap();
  await entry.tap();
}

/** Waits until the page before has slid away. On a tablet two may stand side by side. */
export const arrive = (page: Page, pages = 1) =>
  expect.poll(() => page.locator(".x-base-page").filter({ visible: true }).count()).toBe(pages);

/** Opens a section; answers the name of its first record. */
export async function openSection(page: Page, name: string, title: string): Promise<string> {
  await choose(page, name);
  await page.locator(".x-navigation-panel").getByText(title).filter({ visible: true }).waitFor();
  await arrive(page);
  return page.locator(".x-base-page .x-list-title").filter({ visible: true }).first().innerText();
}
