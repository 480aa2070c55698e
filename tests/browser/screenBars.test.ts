/*
 * Checks the title bar of the gallery page in one long run: title position, buttons, back button
 * and menu. The main controller's view and the router's back are replaced by functions that write
 * to a global steps list, so nothing navigates away. The steps build on each other, and the list
 * is compared only at the end.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { drag } from "./touch";

type Script = any;

let page: Page;
openGalleryEach("screen", (opened) => {
  page = opened;
});

test("a page's bar centres its title, goes back unless somebody objects, and opens the menu by a swipe", async () => {
  await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    const steps: unknown[] = [];
    const view = {
      toggleMenu: () => steps.push("menu"),
      toggleInDirection: (direction: string) => steps.push(direction),
    };
    Quovane.util.getMainController = () => ({ getView: () => view });
    Quovane.Router.back = () => steps.push("back");
    const bar = Quovane.ComponentRegistry.get("gallery-page").getItems()[0];
    Object.assign(globalThis, { steps, bar });
  });
  const middle = () =>
    page.evaluate(() => {
      const { left, width } = document.querySelector(".x-titlebar .x-title")!.getBoundingClientRect();
      // Rounded, because the title's width may be a fraction of a pixel.
      return Math.round(left + width / 2);
    });
  const goBack = () => page.locator(".x-titlebar .x-back").tap();

  expect(await middle()).toBe(180);
  await page.evaluate(() => (globalThis as Script).bar.addButton({ text: "Edit" }));
  const isLeft = await page.evaluate(() => {
    const { bar, Quovane } = globalThis as Script;
    const cancel = bar.addButton(new Quovane.Button({ text: "Cancel", navigationPosition: "left" }));
    // The parent has to be read while the button is still in the bar.
    const { parent } = cancel;
    bar.removeButton(cancel);
    return parent === bar.getLeftContainer();
  });
  expect(isLeft).toBe(true);
  expect(await middle()).toBe(180);
  const overlap = await page.evaluate(() => {
    const { bar, Quovane } = globalThis as Script;
    // A bar without tool items must be created without an error.
    new Quovane.TitleBar({ toolItems: null });
    bar.setTitle("Northwind Traders, Bristol and Manchester");
    const edge = (element: Element, side: "left" | "right") => element.getBoundingClientRect()[side];
    // The long title has to end where the right-hand buttons begin, so a result of 0 or less means
    // no overlap.
    return edge(bar.title.element.dom, "right") - edge(bar.getRightContainer().element.dom, "left");
  });
  expect(overlap).toBeLessThanOrEqual(0);
  await goBack();
  await page.evaluate(() => {
    const { bar, steps } = globalThis as Script;
    // push answers the new length, which is at least 1, so the comparison gives false. That is the
    // objection: "asked" is logged, but no second "back".
    bar.setBackButton({ listeners: { beforeback: () => steps.push("asked") === 0 } });
  });
  await goBack();
  await page.locator(".x-titlebar .x-menu-icon").tap();
  // This swipe adds nothing to the list. The same one after isAppEmpty answers false logs "right".
  await drag(page, [120, 20], [220, 22]);
  await page.evaluate(() => {
    (globalThis as Script).Quovane.ApplicationUtils.isAppEmpty = () => false;
  });
  await drag(page, [120, 20], [220, 22]);
  expect(await page.evaluate("steps")).toEqual(["back", "asked", "menu", "right"]);
});
