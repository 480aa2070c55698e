import type { CDPSession, Page } from "playwright-core";
import { afterAll, expect, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { fling } from "./list/fling";
import { countBlank } from "./list/screencast";
import { median } from "./quantiles";

const phone = new Phone();
afterAll(() => phone.close());

/** A page of the gallery on a processor four times slower. */
async function openSlowed(group: string): Promise<[Page, CDPSession]> {
  const page = await phone.open(`gallery.html#${group}`);
  await page.evaluate(() => stage.settle());
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  return [page, session];
}

test("frames of a flung list in which a stretch is blank", async () => {
  const [page, session] = await openSlowed("list");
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

/** The next paint after each touch, as the browser itself reports it in steps of 8 ms. */
declare global {
  var paints: number[];
}

test("from the touch on a control to the next paint", async () => {
  const names = ["Picker", "Full-screen picker", "List picker", "Confirmation", "Long message", "Page mask"];
  for (const name of names) {
    const times: number[] = [];
    for (let round = 0; round < 5; round++) {
      const [page] = await openSlowed("screen");
      await page.evaluate(() => {
        globalThis.paints = [];
        const observer = new PerformanceObserver((list) => paints.push(...list.getEntries().map((e) => e.duration)));
        observer.observe({ type: "event", durationThreshold: 16 } as PerformanceObserverInit);
      });
      await page.getByText(name, { exact: true }).tap();
      await expect.poll(() => page.evaluate(() => paints.length)).toBeGreaterThan(0);
      await page.evaluate(() => stage.settle());
      times.push(await page.evaluate(() => Math.max(...paints)));
      await page.close();
    }
    console.log(`${name.padEnd(20)} ${median(times)} ms`);
  }
});
