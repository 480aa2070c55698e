/*
 * Drives a month view and three one-line period fields by touch in a real browser page. The group
 * is shown anew before each test, and the hook hands over the page. take() leaves its helpers and
 * counters as globals in that page, so it has to run before any script that reads them. Results
 * come back as places of marked cells or as a list of the changes reported.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { drag, tapAt } from "./touch";

let page: Page;
openGalleryEach("periods", (opened) => {
  page = opened;
});

/**
 * A script needs a return to give a value back. What it declares with const ends with it, while
 * bare assignments become globals that the next scripts can use.
 */
const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);
const settle = () => page.evaluate(() => stage.settle());
/** The places of the cells marked as chosen, the first and the last of each run. */
const marked = () =>
  run(`const runs = [];
    for (const [place, cell] of [...document.querySelectorAll("#month .x-day")].entries())
      if (cell.matches(".x-day-selected")) runs.at(-1)?.[1] === place - 1 ? (runs.at(-1)[1] = place) : runs.push([place, place]);
    return runs;`);
const place = async (day: number) => {
  const { x = 0, y = 0 } = (await page.locator("#month .x-day").nth(day).boundingBox()) ?? {};
  return [x + 15, y + 15] as const;
};

describe("the days of a month", () => {
  // 1 March 2026 is a Sunday and has place 0, so a day's place is one less than its date.
  const take = () =>
    run(`month = Quovane.ComponentRegistry.get("month"); selected = 0;
      day = (date, hour = 0) => new Date(2026, 2, date, hour);
      month.on("dateselected", () => selected++);`);

  test("touch only those cells whose mark changes", async () => {
    await take();
    expect(await marked()).toEqual([[2, 9]]);
    const touched = await run(`const touched = [];
      const { markCell } = month;
      month.markCell = (cell, isSelected) => { touched.push(isSelected ? cell.textContent : -cell.textContent); markCell.call(month, cell, isSelected); };
      const { period } = month;
      month.setPeriod({ from: day(3, 5), to: day(10, 20) });
      const isKept = month.getPeriod() === period;
      month.setPeriod({ from: day(8), to: day(12) });
      delete month.markCell;
      return [isKept, touched.map(Number)];`);
    // Other hours of the same days keep even the period object and touch no cell. From 3-10 to
    // 8-12, the 3rd to the 7th lose their mark and the 11th and 12th gain one, while 8, 9 and 10
    // are left alone.
    expect(touched).toEqual([true, [-3, -4, -5, -6, -7, 11, 12]]);
    expect(await marked()).toEqual([[7, 11]]);
  });

  // The 42 cells run from 1 March to 11 April: a period into the next year is cut at place 41, and
  // one that ends in February marks nothing.
  test.each([
    ["new Date(2026, 1, 1)", "new Date(2026, 2, 4)", [[0, 3]]],
    ["new Date(2026, 1, 1)", "new Date(2026, 1, 28)", []],
    ["new Date(2026, 2, 30)", "new Date(2027, 0, 1)", [[29, 41]]],
  ])("show what they have of a period from %s to %s", async (from, to, places) => {
    await take();
    await run(`month.setPeriod({ from: ${from}, to: ${to} });`);
    expect(await marked()).toEqual(places);
    await run("month.showNextMonth(); month.showPreviousMonth();");
    expect(await marked()).toEqual(places);
    await run("month.setPeriod(null);");
    expect(await marked()).toEqual([]);
  });

  // In Beirut, 28 March 2027 has no midnight: the clocks go straight to one. April's cells begin
  // with that Sunday, and 15 April is 18 days later.
  test("are those that are tapped, also where the first one shown begins at one o'clock", async () => {
    const session = await page.context().newCDPSession(page);
    await session.send("Emulation.setTimezoneOverride", { timezoneId: "Asia/Beirut" });
    await take();
    await run("month.setCurrentMonth(new Date(2027, 3, 1)); month.setPeriod(null);");
    await page.locator("#month").getByLabel("15 April 2027").tap();
    expect(await marked()).toEqual([[18, 18]]);
    await session.detach();
  });

  test("are chosen by a tap, by a finger that goes over them, or all by their month's name", async () => {
    await take();
    await tapAt(page, ...(await place(11)));
    expect([await marked(), await run("return selected")]).toEqual([[[11, 11]], 1]);
    await drag(page, await place(17), await place(16), await place(8));
    expect(await marked()).toEqual([[8, 17]]);
    await page.getByText("March 2026").tap();
    expect(await marked()).toEqual([[0, 30]]);
    await page.locator("#month").getByLabel("Next Month").tap();
    expect(await run("return [month.getCurrentMonth().getMonth(), month.getPeriod().from.getMonth()]")).toEqual([3, 2]);
  });
});

describe("a period in one line", () => {
  // Of "Sun Mar 15 2026" the slice keeps "Mar 15". A null date is joined as nothing, so a start
  // alone reads "Mar 04-" and an empty period "-".
  const take = (id: string) =>
    run(`field = Quovane.ComponentRegistry.get("${id}"); changes = [];
      days = (...dates) => dates.map((date) => date && date.toDateString().slice(4, 10)).join("-");
      field.on("periodchanged", (start, due) => changes.push(days(start, due)));`);
  const pick = async (date: "left" | "right", day: string, id = "filter") => {
    await page.locator(`#${id} .x-${date}-date`).tap();
    await page.getByRole("dialog", { name: "Period" }).getByText(day, { exact: true }).first().tap();
    await settle();
  };

  test("takes the other date along where it would lie on the wrong side", async () => {
    await take("filter");
    await pick("left", "15");
    await pick("left", "12");
    await pick("right", "9");
    // The 12th leaves the end at the 15th, but an end on the 9th would lie before the start, which
    // therefore moves to the 9th with it.
    expect(await run("return changes")).toEqual(["Mar 15-Mar 15", "Mar 12-Mar 15", "Mar 09-Mar 09"]);
    expect(await page.locator("#filter").textContent()).toBe("09.03.2026 - 09.03.2026");
  });

  test("is changed by Select and emptied by Reset, not by Close", async () => {
    await take("period");
    for (const button of ["Close", "Select", "Reset"]) {
      await pick("left", "5", "period");
      await page.getByRole("dialog").getByText(button).tap();
      await settle();
    }
    expect(await run("return [...changes, field.getStartDate()]")).toEqual(["Mar 05-Mar 10", "-", null]);
  });

  test("is that of a name chosen, and goes on with the days", async () => {
    await take("period");
    await page.locator("#period").getByLabel("Period").tap();
    await page.getByText("Tomorrow").tap();
    await settle();
    const tomorrow = await run("const date = new Date(); date.setDate(date.getDate() + 1); return days(date, date)");
    expect(await run("return [...changes, field.getPeriod()]")).toEqual([tomorrow, 2]);
  });

  test("moves by a day with its buttons, and shows the start alone where that is wanted", async () => {
    await take("day");
    await page.locator("#day").getByLabel("Later").tap();
    // innerText leaves out what is hidden, which textContent would include.
    expect([await run("return changes"), await page.locator("#day").innerText()]).toEqual([["Mar 04-"], "04.03.2026"]);
  });
});
