import type { CDPSession, Page } from "playwright-core";
import { expect, inject, test } from "vitest";
import { Phone } from "../tests/browser/phone";
import { rest } from "../tests/browser/user";
import { median } from "./quantiles";

const rounds = 5;
/** Milliseconds. */
const goal = 500;

interface Part {
  readonly name: string;
  readonly time: number;
}

type Place = readonly [x: number, y: number];

declare global {
  /** Tells the bench what has come to pass, without any script of the browser's driver on the page. */
  var tell: (what: "shown" | "answered") => void;
  /** In the page's own time. */
  var times: { shown: number; answered: number };
}

/** Notes when a section of the menu is seen in its place and would take a touch, and when it has answered one. */
function watch([x, y]: Place): void {
  globalThis.times = { shown: 0, answered: 0 };
  const note = (what: "shown" | "answered") => {
    times[what] = performance.now();
    tell(what);
  };
  const moves = ({ effect }: Animation) => effect?.getComputedTiming().endTime !== Number.POSITIVE_INFINITY;
  let pictures = 0;
  const look = () => {
    const section = document.querySelector("[data-item-marker=Contact]");
    const isThere = section?.contains(document.elementFromPoint(x, y)) && !document.getAnimations().some(moves);
    if (isThere) pictures++;
    if (times.shown && section?.matches(".x-item-selected")) return note("answered");
    // What stands there in one frame is painted by the next, and can then be touched.
    if (pictures === 3) note("shown");
    requestAnimationFrame(look);
  };
  requestAnimationFrame(look);
}

interface Opening {
  readonly total: number;
  readonly parts: readonly Part[];
}

/** Reloads the main page and touches the section as soon as it is there. */
async function open(page: Page, session: CDPSession, [x, y]: Place): Promise<Opening> {
  const hear = (what: string) =>
    new Promise<void>((heard) => {
      const listen = ({ payload }: { payload: string }) => {
        if (payload !== what) return;
        session.off("Runtime.bindingCalled", listen);
        heard();
      };
      session.on("Runtime.bindingCalled", listen);
    });
  const [shown, answered] = [hear("shown"), hear("answered")];
  await page.reload({ waitUntil: "commit" });
  await shown;
  await page.touchscreen.tap(x, y);
  await answered;
  return page.evaluate(() => {
    const { answered, shown } = times;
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
  await session.send("Runtime.enable");
  await session.send("Runtime.addBinding", { name: "tell" });
  await session.send("Emulation.setCPUThrottlingRate", { rate: 4 });
  // The browser keeps what it has made of the scripts when they have run a few times.
  for (let round = 0; round < 3; round++) await open(page, session, place);
  const openings: Opening[] = [];
  for (let round = 0; round < rounds; round++) openings.push(await open(page, session, place));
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
  // A busy machine may miss the goal; beyond this something is broken.
  expect(total).toBeLessThan(12 * goal);
  await phone.close();
}, 400_000);
