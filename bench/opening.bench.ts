import type { Page } from "playwright-core";
import { expect, inject, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { rest } from "../tests/browser/user";
import { median } from "./quantiles";

const rounds = 5;
/** Milliseconds. */
const goal = 2000;

interface Part {
  readonly name: string;
  readonly time: number;
}

type Place = readonly [x: number, y: number];

/** Notes when a section of the menu has come to its place, and when it has answered. */
function watch([x, y]: Place): void {
  const times = { shown: 0, answered: 0 };
  Object.assign(globalThis, { times });
  const look = () => {
    const section = document.elementFromPoint(x, y)?.closest("[data-item-marker=Contact]");
    if (section && !times.shown) times.shown = performance.now();
    if (section?.matches(".x-pressing, .x-item-selected, .x-item-pressed")) times.answered = performance.now();
    if (!times.answered) requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}

interface Opening {
  readonly total: number;
  readonly parts: readonly Part[];
}

/** Reloads the main page and touches the section as soon as it is there. */
async function open(page: Page, [x, y]: Place): Promise<Opening> {
  await page.reload({ waitUntil: "commit" });
  await page.waitForFunction("globalThis.times?.shown", null, { polling: "raf" });
  await page.touchscreen.tap(x, y);
  await page.waitForFunction("times.answered", null, { polling: "raf" });
  return page.evaluate(() => {
    const { answered, shown } = (globalThis as unknown as { times: Record<"answered" | "shown", number> }).times;
    const steps = performance.getEntriesByType("measure");
    const start = Math.min(...steps.map(({ startTime }) => startTime));
    const parts = steps.map(({ name, duration }) => ({ name, time: duration }));
    const own = [
      { name: "until the client's scripts have run", time: start },
      { name: "from the menu to the answer", time: answered - shown },
    ];
    return { total: answered, parts: [...own, ...parts] };
  });
}

test("from the reload until a section in the menu answers, with the demo company on the device", async () => {
  const phone = new Phone();
  const page = await phone.open("LoginPage.html");
  await page.getByRole("button", { name: "Continue" }).tap();
  await page.getByLabel("Username").fill("ann");
  await page.getByLabel("Password").fill(inject("password"));
  await page.keyboard.press("Enter");
  await page.waitForURL(/MobileMainPage/, { timeout: 200_000 });
  const section = page.locator('[data-item-marker="Contact"]');
  await section.waitFor();
  await rest(page);
  const box = await section.boundingBox();
  const place: Place = [(box?.x ?? 0) + 60, (box?.y ?? 0) + 20];
  await page.addInitScript(watch, place);
  const session = await page.context().newCDPSession(page);
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  // The browser keeps what it has made of the scripts when they have run a few times.
  for (let round = 0; round < 3; round++) await open(page, place);
  const openings: Opening[] = [];
  for (let round = 0; round < rounds; round++) openings.push(await open(page, place));
  const total = median(openings.map((opening) => opening.total));
  console.log(`The application answers ${total.toFixed(0)} ms after a reload (goal: ${goal}); its largest parts:`);
  const names = openings[0]?.parts.map(({ name }) => name) ?? [];
  const times = names.map((name) => {
    const each = openings.map(({ parts }) => parts.find((part) => part.name === name)?.time ?? 0);
    return { name, time: median(each) };
  });
  for (const { name, time } of times.sort((a, b) => b.time - a.time).slice(0, 10)) {
    console.log(`${time.toFixed(0).padStart(5)} ms ${name}`);
  }
  expect(total).toBeLessThan(3 * goal);
  await phone.close();
}, 400_000);
