import type { Locator, Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { drag } from "./touch";

let page: Page;
/** The schedule that a test has taken. */
let shown: Locator;
openGalleryEach(
  "schedule",
  (opened) => {
    page = opened;
  },
  "tablet",
);

const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);
const settle = () => page.evaluate(() => stage.settle());

/** Takes a schedule of the gallery, and notes what it tells and what is saved. */
async function take(id: string): Promise<void> {
  shown = page.locator(`#${id}`);
  await run(`schedule = Quovane.ComponentRegistry.get("${id}"); told = [];
    schedule.element.dom.scrollIntoView({ block: "center" });
    day = (date) => date.toLocaleString("sv", { day: "2-digit", hour: "2-digit", minute: "2-digit" });
    write = (value) => value instanceof Date ? day(value) : value?.get ? value.get("Title") : value;
    for (const name of ["itemtap", "itemhold", "gridareatap", "createrecordwithvalues", "itemvaluechange", "timescalechange"])
      schedule.on(name, (...args) => told.push(name));
    schedule.on("createrecordwithvalues", (_schedule, values) => told.push(...Object.values(values).map(day)));
    Quovane.GalleryProxy.writes.length = 0;
    item = (title) => schedule.getItemByRecord(schedule.getStore().findRecord("Title", title));
    dates = (title) => [item(title).getStartDate(), item(title).getDueDate()].map(day).join(" - ");
    saved = () => Quovane.GalleryProxy.writes.map(({ record, columns }) => [record.get("Title"), ...columns]);`);
  await settle();
}

const blockOf = (title: string) => shown.locator(".x-schedule-item", { hasText: title });

/** Where a finger would touch an item, or one of its handles. */
async function placeOf(title: string, handle?: "top" | "bottom"): Promise<readonly [x: number, y: number]> {
  const part = handle ? blockOf(title).locator(`.x-resize-${handle}`) : blockOf(title);
  const { x = 0, y = 0, width = 0 } = (await part.boundingBox()) ?? {};
  return [x + width / 2, y + (handle ? 20 : 12)];
}

/** Moves a finger by columns and rows, a row at a time. */
async function move([x, y]: readonly [number, number], columns: number, rows: number): Promise<void> {
  const width = await run("return schedule.getRects().columnWidth");
  const steps = Array.from({ length: Math.abs(rows) + 1 }, (_, step) => [x, y + Math.sign(rows) * 25 * step] as const);
  const across = [x + columns * width, y + rows * 25] as const;
  await drag(page, ...steps, across, across);
  await settle();
}

async function mark(title: string): Promise<void> {
  await page.touchscreen.tap(...(await placeOf(title)));
  await run("told.length = 0");
}

describe("an item", () => {
  const title = "Coffee with Mei";
  const was = "13 10:00 - 13 10:30";

  test("that a tap has marked follows the finger by the steps of the grid, and to other days", async () => {
    await take("week");
    await move(await placeOf(title), 0, 1);
    expect(await run(`return [dates("${title}"), schedule.getSelection().length]`)).toEqual([was, 0]);
    await page.touchscreen.tap(...(await placeOf(title)));
    expect(await run("return [told, schedule.getSelection().map(write)]")).toEqual([["itemtap"], [title]]);
    await move(await placeOf(title), 1, 2);
    expect(await run(`return [dates("${title}"), saved(), told]`)).toEqual([
      "14 11:00 - 14 11:30",
      [[title, "StartDate", "DueDate"]],
      ["itemtap", "itemvaluechange"],
    ]);
  });

  test.each([
    ["top", -1, "13 09:30 - 13 10:30"],
    ["bottom", 2, "13 10:00 - 13 11:30"],
    // It doesn't end before it begins.
    ["bottom", -3, was],
  ] as const)("is stretched by its %s handle, by %s rows", async (handle, rows, expected) => {
    await take("week");
    await mark(title);
    await move(await placeOf(title, handle), 0, rows);
    expect(await run(`return dates("${title}")`)).toBe(expected);
  });

  test("takes its whole day above the hours, and one step of them when it comes back", async () => {
    await take("week");
    await mark(title);
    const [x, y] = await placeOf(title);
    const { top } = await run(
      "const { top, scrollPositionY } = schedule.getRects(); return { top: top + scrollPositionY }",
    );
    await drag(page, [x, y], [x, y - 20], [x, top - 10], [x, top - 12]);
    await settle();
    expect(await run(`return [dates("${title}"), item("${title}").getIsMultiDay()]`)).toEqual([
      "13 00:00 - 13 23:59",
      true,
    ]);
    const [from, above] = await placeOf(title);
    const grid = await run("const { top, scrollPositionY } = schedule.getRects(); return top + scrollPositionY");
    const row = Math.floor((grid + 105 - (await run("return schedule.getRects().top"))) / 25);
    await drag(page, [from, above], [from, above + 20], [from, grid + 105], [from, grid + 105]);
    await settle();
    const start = `13 ${String(Math.floor(row / 2)).padStart(2, "0")}:${row % 2 ? "30" : "00"}`;
    expect((await run(`return dates("${title}")`)).split(" - ")[0]).toBe(start);
  });

  test("drawn down to midnight and up again loses nothing", async () => {
    await take("day");
    const title = "Lunch with Claire";
    await run(`const record = schedule.getRecordFromItem(item("${title}"));
      record.set("StartDate", new Date(2027, 0, 11, 23, 0)); record.set("DueDate", new Date(2027, 0, 11, 23, 45));
      record.commit(); schedule.scrollToDate(new Date(2027, 0, 11, 20));`);
    await mark(title);
    const [x, y] = await placeOf(title);
    const down = [
      [x, y],
      [x, y + 12],
      [x, y + 25],
      [x, y + 50],
    ] as const;
    await drag(page, ...down, [x, y + 25], [x, y]);
    expect(await run(`return [dates("${title}"), saved()]`)).toEqual(["11 23:00 - 11 23:45", []]);
    await drag(page, ...down);
    expect(await run(`return dates("${title}")`)).toBe("11 23:15 - 11 23:59");
  });
});
