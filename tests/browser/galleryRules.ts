/*
 * Registers the same set of checks for whichever screen size the caller names. `openGalleryEach`
 * hands over the opened page, which the tests share through `page`. They have `stage` show a
 * group, measure its elements within the browser and send back only those that break a rule, so an
 * empty list means success and a failure names the culprits.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { root } from "../../scripts/install.js";
import { findBarriers } from "./accessibility";
import { openGalleryEach } from "./phone";
import { drag } from "./touch";

/**
 * Read while the tests are being registered, because `test.each` needs its cases by then. A file
 * "list.ts" becomes the group "list", and a new file is tested without an entry here.
 */
const groups = readdirSync(join(root, "dev/gallery/groups")).map((name) => name.replace(/\.ts$/, ""));

/** What holds for all that the gallery shows. Each size has a file of its own, so that both are tried at once. */
export function tryGallery(size: "phone" | "tablet"): void {
  let page: Page;
  openGalleryEach("empty", (opened) => (page = opened), size);

  test.each(groups)("everybody can read, name and reach what %s shows, also from right to left", async (group) => {
    await page.evaluate((group) => {
      stage.show(group);
      return stage.settle();
    }, group);
    expect(await findBarriers(page)).toEqual([]);
    const unturned = await page.evaluate(async () => {
      const all = [...document.querySelectorAll("button, input, textarea, label, svg, .x-title, .x-icon, .x-thumb")];
      const controls = all.filter((control) => control.checkVisibility());
      const places = controls.map((control) => control.getBoundingClientRect().left);
      document.dir = "rtl";
      await stage.settle();
      const wrong = controls.filter((control, index) => {
        // Mirrored, a control has to be as far from the right edge as it was from the left. One
        // that began at 16 on a page 360 wide must now end at 344, since 360 - 344 = 16. A
        // difference of one pixel is let pass.
        const end = innerWidth - control.getBoundingClientRect().right;
        return Math.abs(end - (places[index] as number)) > 1;
      });
      document.dir = "";
      return wrong.map(({ outerHTML }) => outerHTML);
    });
    expect(unturned).toEqual([]);
  });

  test("enlarged letters cut no name in a list, and keep names and dates, labels and values apart", async () => {
    const enlarge = (size: string) => {
      document.documentElement.style.setProperty("-webkit-text-size-adjust", size);
      stage.show("list");
      const names = [...document.querySelectorAll(".x-list-title")];
      // A name whose content is higher than its box is cut off. It's measured here, before the
      // next group is shown.
      const cut = names.filter(({ scrollHeight, clientHeight }) => scrollHeight > clientHeight);
      stage.show("lists");
      const beside = [...document.querySelectorAll(".x-list-title ~ .x-secondary-column")];
      const near = beside.filter((column) => {
        const name = column.parentElement?.querySelector(".x-list-title") as Element;
        // At least 8 pixels must lie between the two: a name that ends at 200 needs its column to
        // begin at 208 or later.
        return name.getBoundingClientRect().right > column.getBoundingClientRect().left - 8;
      });
      stage.show("fields");
      const labels = [...document.querySelectorAll(".x-label-align-top > .x-form-label:not([hidden])")];
      const touching = labels.filter((label) => {
        const input = label.parentElement?.querySelector(".x-input-el") as Element;
        // What counts is where the typed text begins, not the box: a box at 100 with a padding of
        // 12 gives 112, so the label may reach down to 112.5.
        const top = input.getBoundingClientRect().top + Number.parseFloat(getComputedStyle(input).paddingTop);
        return top < label.getBoundingClientRect().bottom - 0.5;
      });
      return [...cut, ...near, ...touching].map(({ textContent }) => textContent);
    };
    expect(await page.evaluate(enlarge, "130%")).toEqual([]);
    await page.evaluate(enlarge, "");
  });

  test("a finger gets to the end of a long page", async () => {
    await page.evaluate(() => stage.show("screen"));
    const isSeen = async () => {
      // One drag upwards covers 600 pixels. The poll repeats it until the field's lower edge is
      // within the window, however many drags that takes.
      await drag(page, [180, 700], [180, 500], [180, 300], [180, 100]);
      return page.getByLabel("User").evaluate((field) => field.getBoundingClientRect().bottom < innerHeight);
    };
    await expect.poll(isSeen).toBe(true);
  });

  test("the field in which somebody types stays in sight as the device is turned", async () => {
    await page.evaluate(() => stage.show("screen"));
    const field = page.getByLabel("Server");
    await field.tap();
    await page.setViewportSize({ width: 740, height: 360 });
    const bottom = () => field.evaluate((input) => input.getBoundingClientRect().bottom);
    await expect.poll(bottom).toBeLessThan(361);
    expect(await field.evaluate((input) => input === document.activeElement)).toBe(true);
  });
}
