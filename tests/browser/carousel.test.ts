/*
 * Turns the pages of the gallery's carousels by finger, key, tap and method call, and compares the
 * slides and dots that result. Before a test `openGalleryEach` hands over the page, which the
 * helpers then use. `call` works on a component inside the page, while `seen` and `dots` read back
 * what came of it. Slides may still be moving after a turn, so `seen` is mostly polled, whereas
 * the dots are read at once.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { drag } from "./touch";

let page: Page;
openGalleryEach("carousel", (opened) => {
  page = opened;
});

/**
 * The text becomes the body of a function, so it needs a `return` to give anything back, and its
 * constants don't stay behind in the page.
 */
const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);
/**
 * Where an operation ends in `.id`, a short string travels back to the test instead of a whole
 * component.
 */
const call = (id: string, operation: string) => run(`return Quovane.ComponentRegistry.get("${id}").${operation};`);
const seen = (id: string) =>
  page
    .locator(`#${id} .gallery-slide`)
    .evaluateAll((pages) =>
      pages.filter((page) => getComputedStyle(page).visibility === "visible").map((page) => page.textContent),
    );
/** The window of dots, and which of them is the active one. */
const dots = (id: string) =>
  run(`const { indicator } = Quovane.ComponentRegistry.get("${id}");
    const of = (name) => indicator.indicators.findIndex((dot) => dot.matches(".x-carousel-indicator-" + name));
    return [of("left-limit"), of("right-limit"), of("active")];`);

test("a finger turns the pages, and a tap beside the middle of the dots", async () => {
  const { x = 0, y = 0, width = 0 } = (await page.locator("#few .x-inner").boundingBox()) ?? {};
  const place = (share: number) => [x + width * share, y + 50] as const;
  // The point halfway makes this a movement and not a jump from one edge to the other.
  const swipe = (from: number, to: number) => drag(page, place(from), place((from + to) / 2), place(to));
  await swipe(0.9, 0.1);
  await expect.poll(() => seen("few")).toEqual(["Tuesday"]);
  await swipe(0.1, 0.9);
  await expect.poll(() => seen("few")).toEqual(["Monday"]);
  // There is nothing before the first page.
  await swipe(0.1, 0.9);
  await expect.poll(() => seen("few")).toEqual(["Monday"]);
  await page.locator("#few .x-inner").press("ArrowRight");
  await expect.poll(() => seen("few")).toEqual(["Tuesday"]);
  const strip = page.locator("#few .x-carousel-indicator");
  const tap = async (share: number) => strip.tap({ position: { x: width * share, y: 10 } });
  await tap(0.1);
  await tap(0.5);
  await tap(0.9);
  // Only the end of the three taps is checked: they begin at Tuesday, index 1, and have to lead to
  // index 2.
  await expect.poll(() => seen("few")).toEqual(["Wednesday"]);
  expect(await dots("few")).toEqual([-1, -1, 2]);
});

test("with many pages a window of dots moves along, forwards and back", async () => {
  const way = [await dots("many")];
  // The window holds five of eight dots and moves when the active one reaches its edge with more
  // pages beyond. Index 4 is the edge of 0 to 4, so the window becomes 1 to 5; on the way back 4
  // lies inside 3 to 7 and moves nothing, but 3 does.
  for (const index of [3, 4, 5, 6, 7, 6, 4, 3, 0]) {
    await call("many", `setActiveItem(${index}).id`);
    way.push(await dots("many"));
  }
  expect(way).toEqual([
    [0, 4, 0],
    [0, 4, 3],
    [1, 5, 4],
    [2, 6, 5],
    [3, 7, 6],
    [3, 7, 7],
    [3, 7, 6],
    [3, 7, 4],
    [2, 6, 3],
    [0, 4, 0],
  ]);
  await call("many", "setActiveItem(7).id");
  await expect.poll(() => seen("many")).toEqual(["Some day"]);
});

test("when pages go, those that are left have their dots and one of them is seen", async () => {
  await call("many", "setActiveItem(7).id");
  const remove = (index: number) =>
    run(`Quovane.ComponentRegistry.get("many").remove(Quovane.ComponentRegistry.get("many").getItem(${index}));`);
  // The active page itself goes. The one before it takes its place, and the window moves back from
  // 3 to 7 to 2 to 6.
  await remove(7);
  expect(await dots("many")).toEqual([2, 6, 6]);
  await expect.poll(() => seen("many")).toEqual(["Sunday"]);
  await remove(0);
  expect([await dots("many"), await page.locator("#many .x-has-limit").count()]).toEqual([[1, 5, 5], 1]);
  // Five pages are left, as many as the window holds, so the limits disappear while the same page
  // stays active, now at index 4.
  await remove(0);
  expect([await dots("many"), await page.locator("#many .x-has-limit").count()]).toEqual([[-1, -1, 4], 0]);
  await expect.poll(() => seen("many")).toEqual(["Sunday"]);
  await call("many", "removeAll()");
  expect(await dots("many")).toEqual([-1, -1, -1]);
});

test("the page that is seen stays as the device is turned, and while it is hidden", async () => {
  await call("few", "setActiveItem(2).id");
  await expect.poll(() => seen("few")).toEqual(["Wednesday"]);
  await page.setViewportSize({ width: 740, height: 360 });
  // Zero means that the active slide begins exactly at the left edge of the carousel, as it must
  // for any width.
  const offset = () =>
    page.locator("#few").evaluate((carousel) => {
      const slide = carousel.querySelector(".x-item-active") as Element;
      return Math.round(slide.getBoundingClientRect().left - carousel.getBoundingClientRect().left);
    });
  expect(await offset()).toBe(0);
  await call("few", "hide().previous().show().id");
  // Read without polling: a turn made while hidden has to be complete as soon as the carousel is
  // shown.
  expect([await offset(), await seen("few")]).toEqual([0, ["Tuesday"]]);
  await call("few", "next().id");
  await expect.poll(() => seen("few")).toEqual(["Wednesday"]);
});

test("each page has its title, as text; where there are none, that is said", async () => {
  const title = (id: string) => page.locator(`#${id} .x-carousel-indicator-title`).innerText();
  expect([await title("titled"), await title("none")]).toEqual(["The first day", "No data to display"]);
  await call("titled", "setActiveItem(2).id");
  expect(await title("titled")).toBe("");
  await call("titled", `indicator.setConfig({ titles: ["<b>One</b>"] }).setActiveIndex(0).id`);
  // `innerText` gives back the tags themselves, which shows that the title was not taken for
  // markup.
  expect(await title("titled")).toBe("<b>One</b>");
  await call("titled", "indicator.setConfig({ titles: false }).id");
  expect(await page.locator("#titled .x-carousel-indicator-title").count()).toBe(0);
});
