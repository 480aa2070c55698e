import type { CDPSession, Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { fling } from "./list/fling";
import { countBlank } from "./list/screencast";
import { median } from "./quantiles";

const phone = new Phone();
afterAll(() => phone.close());

/** A group of the gallery on a processor four times slower. */
async function openSlowed(group: string): Promise<{ page: Page; session: CDPSession }> {
  const page = await phone.open(`gallery.html#${group}`);
  await page.evaluate(() => stage.settle());
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  return { page, session };
}

test("frames of a flung list in which a stretch is blank", async () => {
  const { page, session } = await openSlowed("list");
  for (const [name, speed] of Object.entries({ "an ordinary fling": 4500, "a hard fling": 9000 })) {
    let blank = 0;
    let all = 0;
    for (let round = 0; round < 3; round++) {
      await page.locator("#contacts .x-scroll-container").evaluate((content) => content.scrollTo(0, 0));
      await page.evaluate(() => stage.settle());
      const frames = await countBlank(session, () => fling(session, speed));
      blank += frames.blank;
      all += frames.all;
    }
    console.log(`${name.padEnd(17)} ${((blank / all) * 100).toFixed(1)}% of ${all} frames`);
    expect(all).toBeGreaterThan(20);
  }
  await page.close();
});

/** Where the gallery shows the controls themselves; its other groups are made of them. */
const groups = ["fields", "lists", "screen", "lookups", "dates"];
/** In milliseconds: what answers later feels slow. */
const goal = 100;

test("from the touch on a control to the next paint", async () => {
  const found: { name: string; group: string; index: number; time: number }[] = [];
  for (const group of groups) {
    const { page } = await openSlowed(group);
    const controls = await page.evaluate(findControls);
    await page.close();
    for (const control of controls) found.push({ ...control, group, time: await measureTouch(group, control.index) });
  }
  // Those that seem slow are measured until chance is out of it.
  const slowest = found.sort((a, b) => b.time - a.time).slice(0, 8);
  const late: string[] = [];
  for (const control of slowest) {
    const times = [control.time];
    while (times.length < 5) times.push(await measureTouch(control.group, control.index));
    control.time = median(times);
    // The goal itself is only reported, since a busy machine may miss it; beyond this something is broken.
    if (Math.min(...times) > 3 * goal) late.push(control.name);
  }
  console.log(`${found.length} controls, of which these answer last (goal: ${goal} ms):`);
  for (const { name, group, time } of slowest) console.log(`${String(time).padStart(4)} ms ${name} (${group})`);
  expect(found.length).toBeGreaterThan(20);
  expect(late).toEqual([]);
}, 900_000);

const selector = "button, input, textarea, .x-list-item";

/** One control of each kind that can be touched, and every button with a text of its own. */
function findControls(): { name: string; index: number }[] {
  const kinds = new Map<string, { name: string; index: number }>();
  const all = document.querySelectorAll<HTMLElement>("button, input, textarea, .x-list-item");
  for (const [index, control] of [...all].entries()) {
    if (!control.checkVisibility() || control.matches(":disabled, [aria-disabled=true] *")) continue;
    const name = control.ariaLabel || control.textContent || control.getAttribute("type") || control.localName;
    const kind = `${control.className} ${control.localName === "button" ? name : control.getAttribute("type")}`;
    if (!kinds.has(kind)) kinds.set(kind, { name: name.slice(0, 40), index });
  }
  return [...kinds.values()];
}

/** In milliseconds, as the browser itself reports it in steps of 8; on a new page, where nothing was touched before. */
async function measureTouch(group: string, index: number): Promise<number> {
  const { page, session } = await openSlowed(group);
  const control = page.locator(selector).nth(index);
  await control.scrollIntoViewIfNeeded();
  const { x, y, width, height } = (await control.boundingBox()) ?? { x: 0, y: 0, width: 0, height: 0 };
  const times = await page.evaluateHandle(() => {
    const times = [0];
    const observer = new PerformanceObserver((list) => times.push(...list.getEntries().map((entry) => entry.duration)));
    observer.observe({ type: "event", durationThreshold: 16 } as PerformanceObserverInit);
    return times;
  });
  const touchPoints = [{ x: x + width / 2, y: y + height / 2 }];
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints });
  // So long a finger stays at least.
  await new Promise((resolve) => setTimeout(resolve, 80));
  await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await page.evaluate(() => stage.settle());
  const time = await times.evaluate((times) => Math.max(...times));
  await page.close();
  return time;
}
