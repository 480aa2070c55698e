import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { root } from "../../scripts/install.js";
import { findBarriers } from "./accessibility";
import { openGalleryEach } from "./phone";
import { drag } from "./touch";

const groups = readdirSync(join(root, "dev/gallery/groups")).map((name) => name.replace(/\.ts$/, ""));

describe.each(["phone", "tablet"] as const)("on a %s", (size) => {
  let page: Page;
  openGalleryEach("empty", (opened) => (page = opened), size);

  test.each(groups)("every control of the group %s can be read, named and reached by everybody", async (group) => {
    await page.evaluate((group) => stage.show(group), group);
    expect(await findBarriers(page)).toEqual([]);
  });

  test("enlarged letters cut no name in a list and keep labels and values of fields apart", async () => {
    const enlarge = (size: string) => {
      document.documentElement.style.setProperty("-webkit-text-size-adjust", size);
      stage.show("list");
      const names = [...document.querySelectorAll(".x-list-title")];
      const cut = names.filter(({ scrollHeight, clientHeight }) => scrollHeight > clientHeight);
      stage.show("fields");
      const labels = [...document.querySelectorAll(".x-label-align-top > .x-form-label:not([hidden])")];
      const touching = labels.filter((label) => {
        const input = label.parentElement?.querySelector(".x-input-el") as Element;
        const top = input.getBoundingClientRect().top + Number.parseFloat(getComputedStyle(input).paddingTop);
        return top < label.getBoundingClientRect().bottom - 0.5;
      });
      return [...cut, ...touching].map(({ textContent }) => textContent);
    };
    expect(await page.evaluate(enlarge, "130%")).toEqual([]);
    await page.evaluate(enlarge, "");
  });

  test("a finger gets to the end of a long page", async () => {
    await page.evaluate(() => stage.show("screen"));
    const isSeen = async () => {
      await drag(page, [180, 700], [180, 500], [180, 300], [180, 100]);
      return page.getByLabel("User").evaluate((field) => field.getBoundingClientRect().bottom < innerHeight);
    };
    await expect.poll(isSeen).toBe(true);
  });
});
