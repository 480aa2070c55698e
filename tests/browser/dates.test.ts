/*
 * Works the date and time pickers of the gallery by finger, mouse wheel, screen reader press and
 * keyboard, and checks which values reach the field. In most tests `open` puts the field and an
 * empty list `changes` on the page and shows the picker, and `choose` taps a button of the dialog
 * and returns what has been heard since. An empty list therefore means that the field reported no
 * change. Wheels are addressed by position: day, month and year, then hour and minute.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { forgetRest } from "./oldestBrowsers";
import { openGalleryEach } from "./phone";
import { drag } from "./touch";

let page: Page;
openGalleryEach("dates", (opened) => {
  page = opened;
});

const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);
const settle = () => page.evaluate(() => stage.settle());

describe("a date field", () => {
  /** Opens the picker of a field of the gallery, whose changes then stand in `changes`. */
  const open = async (id: string) => {
    // `note` is made once and kept, so opening a field again hands over the same function. It
    // looks `changes` up at each event and thus writes to the list of the latest opening. The
    // slice turns a date into text such as "Mar 29 2026 14:35", while null stays null.
    await run(`field = Quovane.ComponentRegistry.get("${id}"); changes = [];
      note = globalThis.note ?? ((f, value) => changes.push(value && value.toString().slice(4, 21)));
      field.on("change", note);`);
    await page.locator(`#${id}`).tap();
    await settle();
  };
  const choose = async (name = "Select") => {
    await page.getByRole("dialog").getByText(name).tap();
    await settle();
    return run("return changes");
  };
  // Comes from the clock of the test process, whereas the changes come from the page, so the two
  // must agree on the date.
  const today = () => new Date().toString().slice(4, 15);

  test("gets what the finger turned the wheels to; a month has no more days than it has", async () => {
    await open("date");
    const { x, y } = (await page.locator(".x-wheel-rows").nth(1).boundingBox()) ?? { x: 0, y: 0 };
    await page.getByText("January").tap();
    await settle();
    await page.getByText("31", { exact: true }).tap();
    await settle();
    // The listener has to be there before the drag, as the wheel may come to rest before the test
    // asks for the first time.
    await run(`rests = false;
      document.querySelectorAll(".x-wheel-rows")[1].addEventListener("scrollend", () => (rests = true), { once: true });`);
    // The finger moves up by 44 pixels, the height of one row.
    await drag(page, [x + 30, y + 120], [x + 30, y + 100], [x + 30, y + 76]);
    await expect.poll(() => run("return rests")).toBe(true);
    // How far a wheel turns on by itself is the browser's affair; February lies on the way.
    const month = await page.locator(".x-wheel-chosen").nth(1).innerText();
    expect(month).not.toBe("January");
    // The 31 chosen in January is cut to 28 as the wheel passes February, and stays 28 in the
    // longer month after it.
    expect(await choose()).toEqual([`${month.slice(0, 3)} 28 2026 00:00`]);
  });

  test("gets what stands in the middle, whatever turned the wheel, and an end beyond which it has sprung", async () => {
    await page.evaluate(forgetRest);
    await open("date");
    const months = page.locator(".x-wheel-rows").nth(1);
    const chosen = () => page.locator(".x-wheel-chosen").nth(1).innerText();
    await page.getByText("April", { exact: true }).tap();
    await settle();
    await months.hover();
    // Two rows of 44 pixels lead from April to June.
    await page.mouse.wheel(0, 88);
    await expect.poll(chosen).toBe("June");
    // Pretends a scroll position by covering `scrollTop` with a getter on the element itself, then
    // sends the events that would go with it. Without `configurable` the second call would throw
    // when it defines the property again.
    const spring = (top: number, ...names: string[]) =>
      months.evaluate(
        (rows, [top, names]) => {
          Object.defineProperty(rows, "scrollTop", { configurable: true, get: () => top });
          for (const name of names) rows.dispatchEvent(new Event(name));
        },
        [top, names] as const,
      );
    // A position above the first row counts as January.
    await spring(-60, "touchmove", "scroll");
    expect(await chosen()).toBe("January");
    // A busy page hears late that it turns on, and takes it for at rest meanwhile.
    await spring(3.4 * 44, "touchmove", "scroll");
    await settle();
    // The last row is number 11, so 12 rows lie beyond the end and give December.
    await spring(12 * 44, "scroll");
    expect(await choose()).toEqual(["Dec 29 2026 00:00"]);
  });

  test("is opened by a screen reader's press, and only a press chooses while rows scroll as they are read", async () => {
    await run(
      `changes = []; Quovane.ComponentRegistry.get("date").on("change", (f, value) => changes.push(value.getMonth()))`,
    );
    await page.getByRole("button", { name: "Date", exact: false }).and(page.locator("#date *")).dispatchEvent("click");
    await settle();
    const months = page.getByRole("listbox", { name: "Month" });
    const chosen = () => months.getByRole("option", { selected: true }).innerText();
    const before = await chosen();
    // Brings the first and the last month into view, as reading aloud would, without a press; the
    // selected option must not follow.
    for (const place of [0, 11]) {
      await months.evaluate((rows, place) => rows.children[place]?.scrollIntoView(), place);
      await settle();
    }
    expect(await chosen()).toBe(before);
    await months.getByRole("option", { name: "April" }).dispatchEvent("click");
    await settle();
    // The selected option is read first, because `choose` closes the dialog. The 3 is April, as
    // `getMonth` counts from 0.
    expect([await chosen(), await choose()]).toEqual(["April", [3]]);
    await page.getByRole("button", { name: "Date", exact: false }).and(page.locator("#date *")).dispatchEvent("click");
    await settle();
    await page.keyboard.press("Escape");
    // The reader goes on from the field.
    await page.locator("#date input:focus").waitFor();
  });

  test.each([
    ["start", "minutes are cut to those on the wheel", "Mar 29 2026 14:35"],
    ["time", "a time belongs to today", "today 14:35"],
    ["empty", "today enters today", "today 00:00"],
  ])("left as its picker opens: %s, %s", async (id, _what, value) => {
    await open(id);
    expect(await choose()).toEqual([value.replace("today", today())]);
    // The first choice has already given the field the value on the wheels, so choosing it again
    // changes nothing.
    await open(id);
    expect(await choose()).toEqual([]);
  });

  test.each([
    { width: 740, height: 360, size: "100%" },
    { width: 568, height: 320, size: "100%" },
    { width: 360, height: 740, size: "160%" },
  ])(
    "frames what is chosen, also when the phone is turned or its text is larger: $width × $height, $size",
    async ({ width, height, size }) => {
      await open("start");
      await page.setViewportSize({ width, height });
      await run(`document.documentElement.style.setProperty("-webkit-text-size-adjust", "${size}")`);
      await settle();
      // For each wheel this gives the chosen text, the distance between its row and the band drawn
      // by `::before`, whether the text fits its row, and whether the wheel ends above the
      // toolbar. A distance of 0 means that row and band coincide.
      const seen = await run(`return [...document.querySelectorAll(".x-wheel")].map((wheel) => {
      const chosen = wheel.querySelector(".x-wheel-chosen");
      const band = wheel.querySelector(".x-wheel-frame");
      const [row, frame] = [chosen, band].map((element) => element.getBoundingClientRect());
      const { top } = getComputedStyle(band, "::before");
      const isWhole = chosen.scrollWidth <= chosen.clientWidth;
      const end = wheel.closest("[role=dialog]").querySelector(".x-picker-toolbar").getBoundingClientRect().top;
      return [chosen.textContent, Math.round(row.top - frame.top - parseFloat(top)), isWhole, frame.bottom <= end];
    })`);
      expect(seen).toEqual(["29", "March", "2026", "14", "35"].map((value) => [value, 0, true, true]));
      await run(`document.documentElement.style.removeProperty("-webkit-text-size-adjust")`);
    },
  );

  test("is emptied by reset, left alone by close, and opens nothing where it is read-only", async () => {
    await open("date");
    expect(await choose("Close")).toEqual([]);
    await open("date");
    expect(await choose("Reset")).toEqual([null]);
    expect(await run("return field.element.hasCls('x-empty')")).toBe(true);
    expect(await run("return Quovane.ComponentRegistry.get('readonly').showPicker()")).toBe(false);
  });

  test.each([
    ["date", []],
    ["start", ["Feb 29 1992 09:00"]],
  ])("keeps the 29th of February of another year: %s", async (id, kept) => {
    // The year 1992 had a 29th of February, 2026 has none. The date alone comes back unchanged and
    // reports nothing; with a time, 09:02 is cut to 09:00 and that is a change.
    await run(`Quovane.ComponentRegistry.get("${id}").setValue(new Date(1992, 1, 29, 9, 2))`);
    await open(id);
    expect(await choose()).toEqual(kept);
  });

  test("has no date in the years that stand for none", async () => {
    // Of two neighbouring years 1901 yields null and 1902 is an ordinary date. Months count from 1
    // here, so 5 is shown as "05".
    const seen = await run(`field = Quovane.ComponentRegistry.get("date");
      field.setValue({ year: 1901, month: 5, day: 2 });
      const { value } = field;
      field.setValue({ year: 1902, month: 5, day: 2 });
      return [value, field.inputElement.value];`);
    expect(seen).toEqual([null, "02.05.1902"]);
  });
});
