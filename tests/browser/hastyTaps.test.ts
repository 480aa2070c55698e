/*
 * Sends touches at chosen times and checks which of them count as taps. For sheets and cards, the
 * page keeps the ways to bring them in `moves` and the height of each tap in `taps`, while `come`
 * runs one move and tells when it began and ended, from which the touch times are reckoned. The
 * later tests swap a button or a field in under the finger. `readFirst` is awaited where the next
 * touch is meant to count.
 */
import type { Page } from "playwright-core";
import { beforeEach, describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { readFirst, touchAt } from "./touch";

type Script = any;

let page: Page;
openGalleryEach("screen", async (opened) => {
  page = opened;
  await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    const cards = new Quovane.Container({ layout: "card", items: [{ text: "Folders" }, { text: "Folders within" }] });
    const dialog = new Quovane.Picker({ component: cards, height: "100%" });
    const moves = {
      "a sheet": () => dialog.show(),
      "a sheet that doesn't slide": () => dialog.show(false),
      "a card in a dialog": () => cards.animateActiveItem(1, { type: "slide" }),
      "a card that doesn't slide": () => cards.setActiveItem(1),
      "what lies beneath a sheet": () => dialog.hide(),
    };
    const taps: number[] = [];
    // Listens in the capture phase, so a tap is noted even if a handler further down stops the
    // event. The height tells the touches apart.
    document.addEventListener("qv-tap", (event: Script) => taps.push(event.pageY), true);
    // Each `evaluate` runs a function with a scope of its own, so what later calls need has to be
    // global.
    Object.assign(globalThis, { moves, taps });
  });
});

/** Has something come; answers when it began to and when it was there, on this machine's clock. */
const come = (name: string) =>
  page.evaluate(async (name) => {
    const begin = performance.timeOrigin + performance.now();
    (globalThis as Script).moves[name]();
    // An animation has no start time until it's ready, and the end couldn't be reckoned without
    // one.
    const slides = await Promise.all(document.getAnimations().map(({ ready }) => ready));
    // A slide that starts at 1000 and lasts 250 ends at 1250, counted from the page's
    // `timeOrigin`. The latest of several counts; without any, the end is when the page has
    // settled.
    const ends = slides.map(({ startTime, effect }) => Number(startTime) + Number(effect?.getComputedTiming().endTime));
    await stage.settle();
    return { begin, end: performance.timeOrigin + (ends.length > 0 ? Math.max(...ends) : performance.now()) };
  }, name);

test("keys press what is still on its way", async () => {
  const taps = await page.evaluate(() => {
    const { moves, taps } = globalThis as Script;
    moves["a sheet"]();
    // `click()` brings no touch with it and comes in the same task as the opening, before anything
    // could settle.
    (document.querySelector("[role=dialog] button") as HTMLElement).click();
    return taps.length;
  });
  expect(taps).toBe(1);
});

test.each([
  ["a sheet", null, true],
  ["a sheet that doesn't slide", null, false],
  ["a card in a dialog", "a sheet", true],
  ["a card that doesn't slide", "a sheet", false],
  ["what lies beneath a sheet", "a sheet", true],
])(
  "a finger that was there before %s doesn't tap, nor one that comes again too soon to have read",
  async (name, before, isSliding) => {
    if (before) await come(before);
    const { begin, end } = await come(name);
    const tap = (y: number, time: number) => touchAt(page, time, [4, y]);
    // With a slide that ends at 1000, the touches at height 300 come at 970 and 1110 and are
    // dropped, while those at height 400 come at 1030 and 1340 and count. Without a slide, the
    // first two are reckoned from the beginning instead: 970 and 1250 if it began at 1000.
    await tap(300, (isSliding ? end : begin) - 30);
    await tap(300, isSliding ? end + 110 : begin + 250);
    await tap(400, end + 30);
    await tap(400, end + 340);
    expect(await page.evaluate("taps")).toEqual([400, 400]);
  },
);

describe("within a page", () => {
  beforeEach(async () => {
    await page.evaluate(() => {
      const { Quovane } = globalThis as Script;
      const steps: string[] = [];
      const make = (text: string, handler = () => {}) => {
        const tell = () => {
          steps.push(text);
          handler();
        };
        return new Quovane.Button({ text, height: 60, handler: tell });
      };
      // `replace` is declared further down, which works because the handler runs only on a tap.
      // The delay is read then too, so a test can still set it after this setup.
      const edit = make("Edit", () => setTimeout(replace, (globalThis as Script).delay));
      // From 100 down, the first button covers 100 to 160 and the second 160 to 220. So a touch at
      // 130 hits "Edit" or, later, "Delete", and one at 190 hits "Next".
      const place = new Quovane.Container({
        top: 100,
        left: 0,
        width: 300,
        zIndex: 5,
        layout: "vbox",
        items: [edit, make("Next")],
      });
      const replace = () => {
        edit.destroy();
        place.insert(0, make("Delete"));
        (globalThis as Script).replacedAt = performance.timeOrigin + performance.now();
      };
      Quovane.Viewport.add(place);
      Object.assign(globalThis, { steps, delay: 0 });
    });
    await readFirst(page);
  });
  const tap = (time: number, y: number) => touchAt(page, time, [50, y]);

  test.each([0, 400])("a tap doesn't hit what the one before has put in its place after %i ms", async (delay) => {
    await page.evaluate(`void (delay = ${delay})`);
    const begin = Date.now();
    await tap(begin, 130);
    await page.getByRole("button", { name: "Delete" }).waitFor();
    // If the swap comes 20 ms after the beginning, the end is at 160 and the two touches follow at
    // 270 and 460. If it comes after 420 ms, they follow at 530 and 720. None of them may reach
    // "Delete".
    const end = Math.max(begin + 160, await page.evaluate<number>("replacedAt"));
    for (const time of [end + 110, end + 300]) await tap(time, 130);
    await readFirst(page);
    await tap(Date.now(), 130);
    expect(await page.evaluate("steps")).toEqual(["Edit", "Delete"]);
  });

  test("who goes on tapping means what is there by now", async () => {
    const steps = () => page.evaluate("steps.join()");
    // Each poll is another tap. The text must match exactly, so a second "Delete" in the list
    // would keep it from ever passing.
    await expect.poll(() => tap(Date.now(), 130).then(steps), { interval: 100 }).toBe("Edit,Delete");
  });

  test("what stays where it is takes each tap, and so does what lies elsewhere", async () => {
    const begin = Date.now();
    await tap(begin, 190);
    await tap(begin + 60, 190);
    // This tap swaps the first button, yet the next one, 60 ms later, counts: "Next" has stayed in
    // its place.
    await tap(begin + 120, 130);
    await tap(begin + 180, 190);
    expect(await page.evaluate("steps")).toEqual(["Next", "Next", "Edit", "Next"]);
  });
});

test("who taps begins to write only in what they touched, not in a field that comes in its place before the browser presses", async () => {
  await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    const place = { top: 100, left: 0, width: 300, height: 60, zIndex: 5 };
    const field = new Quovane.field.Text({ ...place, id: "late", hidden: true });
    const open = async () => {
      // Puts the swap off until the handler has returned, but no longer than a microtask.
      await null;
      button.hide();
      field.show();
    };
    const button = new Quovane.Button({ ...place, text: "Open", handler: () => void open() });
    Quovane.Viewport.add([button, field]);
  });
  await readFirst(page);
  await touchAt(page, Date.now(), [50, 130]);
  const field = page.locator("#late input");
  await field.waitFor();
  await readFirst(page);
  // The first touch was meant for the button, so the field now in its place mustn't have the
  // focus. Only the touch after it, on the field itself, may give it.
  expect(await field.evaluate((input) => input === document.activeElement)).toBe(false);
  await touchAt(page, Date.now(), [50, 130]);
  await expect.poll(() => field.evaluate((input) => input === document.activeElement)).toBe(true);
});
