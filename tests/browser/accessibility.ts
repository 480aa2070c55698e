import { createRequire } from "node:module";
import type { Page } from "playwright-core";

const script = createRequire(import.meta.url).resolve("axe-core/axe.min.js");

/** What keeps people from using the page: each broken rule with the elements that break it. */
export async function findBarriers(page: Page, selector = "body"): Promise<string[]> {
  if (!(await page.evaluate(() => "axe" in globalThis))) await page.addScriptTag({ path: script });
  return page.evaluate(async (selector) => {
    type Result = { id: string; nodes: { html: string }[] };
    const { axe } = globalThis as unknown as { axe: { run(on: string): Promise<{ violations: Result[] }> } };
    const { violations } = await axe.run(selector);
    return violations.flatMap(({ id, nodes }) => nodes.map(({ html }) => `${id}: ${html}`));
  }, selector);
}
