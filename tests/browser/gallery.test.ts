import { readdirSync } from "node:fs";
import { join } from "node:path";
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { root } from "../../scripts/install.js";
import { findBarriers } from "./accessibility";
import { openGalleryEach, Phone } from "./phone";
import { drag } from "./touch";

const groups = readdirSync(join(root, "dev/gallery/groups")).map((name) => name.replace(/\.ts$/, ""));

describe.each(["phone", "tablet"] as const)("on a %s", (size) => {
  let page: Page;
  openGalleryEach("empty", (opened) => (page = opened), size);

  test.each(groups)("every control of the group %s can be read, named and reached by everybody", async (group) => {
    await page.evaluate((group) => {
      stage.show(group);
      return stage.settle();
    }, group);
    expect(await findBarriers(page)).toEqual([]);
  });

  test.each(groups)("a document from right to left mirrors the group %s", async (group) => {
    const unturned = await page.evaluate(async (group) => {
      stage.show(group);
      await stage.settle();
      const all = [...document.querySelectorAll("button, input, textarea, label, svg, .x-title, .x-icon, .x-thumb")];
      const controls = all.filter((control) => control.checkVisibility());
      const places = controls.map((control) => control.getBoundingClientRect().left);
      document.dir = "rtl";
      await stage.settle();
      const wrong = controls.filter((control, index) => {
        const end = innerWidth - control.getBoundingClientRect().right;
        return Math.abs(end - (places[index] as number)) > 1;
      });
      document.dir = "";
      return wrong.map(({ outerHTML }) => outerHTML);
    }, group);
    expect(unturned).toEqual([]);
  });

  test("enlarged letters cut no name in a list, and keep names and dates, labels and values apart", async () => {
    const enlarge = (size: string) => {
      document.documentElement.style.setProperty("-webkit-text-size-adjust", size);
      stage.show("list");
      const names = [...document.querySelectorAll(".x-list-title")];
      const cut = names.filter(({ scrollHeight, clientHeight }) => scrollHeight > clientHeight);
      stage.show("lists");
      const beside = [...document.querySelectorAll(".x-list-title ~ .x-secondary-column")];
      const near = beside.filter((column) => {
        const name = column.parentElement?.querySelector(".x-list-title") as Element;
        return name.getBoundingClientRect().right > column.getBoundingClientRect().left - 8;
      });
      stage.show("fields");
      const labels = [...document.querySelectorAll(".x-label-align-top > .x-form-label:not([hidden])")];
      const touching = labels.filter((label) => {
        const input = label.parentElement?.querySelector(".x-input-el") as Element;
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
});

test("a text runs as its own letters do, and stands where all texts stand", async () => {
  const phone = new Phone();
  const page = await phone.open("gallery.html?culture=he-IL#empty");
  await expect.poll(() => page.evaluate("document.documentElement.lang")).toBe("he-IL");
  const places = await page.evaluate(() => {
    const text = document.body.appendChild(document.createElement("p"));
    text.textContent = "למחוק?";
    const leftOf = (index: number) => {
      const range = new Range();
      range.setStart(text.firstChild as Text, index);
      range.setEnd(text.firstChild as Text, index + 1);
      return range.getBoundingClientRect().left;
    };
    return { isRead: leftOf(0) > leftOf(5), left: leftOf(5) };
  });
  expect(places).toEqual({ isRead: true, left: 0 });
  await phone.close();
});
