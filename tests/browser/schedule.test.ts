/*
 * Drives the schedule component with real touches and keys in a gallery page and checks its dates,
 * events and writes. A test first calls take, which leaves the schedule and several helpers as
 * globals of the page; later scripts read these through run. Places are measured anew before each
 * gesture, since items move and the grid scrolls. The tests cover items, the empty grid, saving
 * with answers held back or refused, records that are replaced, and days that scroll sideways. The
 * last group makes a schedule of its own instead of calling take.
 */
import type { Locator, Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { drag, tapAt } from "./touch";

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

/**
 * The script becomes the body of a function: it needs a return to give a value, and its const
 * names end with it. Names assigned without a declaration become globals of the page, which is how
 * one script hands something to the next.
 */
const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);
const settle = () => page.evaluate(() => stage.settle());

/** Takes a schedule of the gallery, and notes what it tells and what is saved. */
async function take(id: string): Promise<void> {
  shown = page.locator(`#${id}`);
  // Dates are written as day and time, such as "13 10:00". A wish for a new record leaves its name
  // and then its values in told, because two listeners hear it. The writes are emptied so that
  // saved lists just those made from here on, each as the record's title followed by the columns
  // sent.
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
  // An element without a box counts as lying at 0, 0.
  const { x = 0, y = 0, width = 0 } = (await part.boundingBox()) ?? {};
  return [x + width / 2, y + (handle ? 20 : 12)];
}

/** Moves a finger by columns and rows, a row at a time. */
async function move([x, y]: readonly [number, number], columns: number, rows: number): Promise<void> {
  const width = await run("return schedule.getRects().columnWidth");
  // Two rows up give the points y, y - 25 and y - 50; no rows give just the start. The way
  // sideways is made in one go after that, and its end is given twice so that the finger stops
  // before it is lifted.
  const steps = Array.from({ length: Math.abs(rows) + 1 }, (_, step) => [x, y + Math.sign(rows) * 25 * step] as const);
  const across = [x + columns * width, y + rows * 25] as const;
  await drag(page, ...steps, across, across);
  await settle();
}

/**
 * Marks an item by a tap and forgets the events of that tap, so that told holds just what the test
 * does next.
 */
async function mark(title: string): Promise<void> {
  await tapAt(page, ...(await placeOf(title)));
  await run("told.length = 0");
}

describe("an item", () => {
  const title = "Coffee with Mei";
  const was = "13 10:00 - 13 10:30";

  test("that a tap has marked follows the finger by the steps of the grid, and to other days", async () => {
    await take("week");
    // The item isn't marked yet, so the same gesture has to leave its dates alone and select
    // nothing.
    await move(await placeOf(title), 0, 1);
    expect(await run(`return [dates("${title}"), schedule.getSelection().length]`)).toEqual([was, 0]);
    await tapAt(page, ...(await placeOf(title)));
    expect(await run("return [told, schedule.getSelection().map(write)]")).toEqual([["itemtap"], [title]]);
    // One column is a day and each row half an hour: 13 10:00 becomes 14 11:00. Both dates go in a
    // single write. The tap is still in told, as mark wasn't used here.
    await move(await placeOf(title), 1, 2);
    expect(await run(`return [dates("${title}"), saved(), told]`)).toEqual([
      "14 11:00 - 14 11:30",
      [[title, "StartDate", "DueDate"]],
      ["itemtap", "itemvaluechange"],
    ]);
    // The place is asked for again because the item now stands in another column. Without rows its
    // hours stay as they are.
    await move(await placeOf(title), -1, 0);
    expect(await run(`return dates("${title}")`)).toBe("13 11:00 - 13 11:30");
  });

  // Each handle changes its own date by 30 minutes a row: the upper one by -1 makes 10:00 into
  // 09:30, the lower one by 2 makes 10:30 into 11:30. By -3 the end would be 09:00, before the
  // start, and the old dates stay.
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
    // The top of the rects scrolls with the hours. With the scroll position added it is the edge
    // where the visible hours begin, and a finger above that is over the band for whole days.
    const { top } = await run(
      "const { top, scrollPositionY } = schedule.getRects(); return { top: top + scrollPositionY }",
    );
    await drag(page, [x, y], [x, y - 20], [x, top - 10], [x, top - 12]);
    await settle();
    expect(await run(`return [dates("${title}"), item("${title}").getIsMultiDay()]`)).toEqual([
      "13 00:00 - 13 23:59",
      true,
    ]);
    // The item stands in the band now, so its old place is of no use.
    const [from, above] = await placeOf(title);
    const grid = await run("const { top, scrollPositionY } = schedule.getRects(); return top + scrollPositionY");
    // Finds the row under the finger from its distance to the first hour, scrolled part included,
    // at 25 pixels a row.
    const row = Math.floor((grid + 105 - (await run("return schedule.getRects().top"))) / 25);
    await drag(page, [from, above], [from, above + 20], [from, grid + 105], [from, grid + 105]);
    await settle();
    // Two rows make an hour: row 21 gives "13 10:30", row 20 "13 10:00".
    const start = `13 ${String(Math.floor(row / 2)).padStart(2, "0")}:${row % 2 ? "30" : "00"}`;
    expect((await run(`return dates("${title}")`)).split(" - ")[0]).toBe(start);
  });

  test("that ends at midnight takes nothing of the day that begins", async () => {
    await take("week");
    // The three ends are 23:59, midnight and 01:00 of the next day, since hours from 24 on roll
    // over in a Date and the minutes are 59 for the first alone. Midnight has to give the same
    // width as 23:59; one hour more takes a second day and doubles it.
    const widths = await run(`const stock = item("Stocktaking");
      return [23, 24, 25].map((hours) => {
        stock.setConfig({ dueDate: new Date(2027, 0, 13, hours, 59 * (hours === 23)) });
        stock.updatePosition();
        return stock.element.dom.style.width;
      });`);
    expect([widths[1], widths[2]]).toEqual([widths[0], `${2 * Number.parseFloat(widths[0])}%`]);
  });

  test.each([
    [60, "12:10-13:05"],
    [14, "12:10"],
  ])("with %s percent of its day's width shows the times %s", async (width, expected) => {
    await take("day");
    // Measures each letter of the time by itself. A letter counts as seen when it has a width and
    // doesn't reach more than two pixels below its element, so what has wrapped to a line out of
    // sight drops out. At 14 percent just the start is left.
    const seen = await run(`const lunch = item("Lunch with Claire");
      lunch.setLane(0, ${width});
      const { timeElement } = lunch;
      const text = timeElement.firstChild;
      const end = timeElement.getBoundingClientRect().bottom;
      const range = document.createRange();
      const isSeen = (_letter, index) => {
        range.setStart(text, index);
        range.setEnd(text, index + 1);
        const { width, bottom } = range.getBoundingClientRect();
        return width > 0 && bottom <= end + 2;
      };
      return [...text.data].filter(isSeen).join("");`);
    expect(seen).toBe(expected);
  });

  test("drawn down to midnight and up again loses nothing", async () => {
    await take("day");
    const title = "Lunch with Claire";
    // The commit makes the new dates the record's saved state, so that they count neither as a
    // change nor as a write. The scrolling brings the late hours under the finger.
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
    // Down by 50 pixels and back to the start in one gesture: the end of the day on the way must
    // not shorten the 45 minutes, and with the old dates back there is nothing to save.
    await drag(page, ...down, [x, y + 25], [x, y]);
    expect(await run(`return [dates("${title}"), saved()]`)).toEqual(["11 23:00 - 11 23:45", []]);
    // So does one that isn't marked any more when it is let go.
    await run(`const letGo = () => schedule.deselectItems();
      item("${title}").bodyElement.addEventListener("qv-dragend", letGo, { once: true, capture: true });`);
    await drag(page, ...down);
    expect(await run(`return [dates("${title}"), saved()]`)).toEqual(["11 23:00 - 11 23:45", []]);
    // The mark was taken away above, and an unmarked item wouldn't follow the finger.
    await mark(title);
    await drag(page, ...down);
    // The start stops at 23:15, from where 45 minutes just reach midnight, and that end is written
    // as 23:59.
    expect(await run(`return dates("${title}")`)).toBe("11 23:15 - 11 23:59");
  });
});

/** Rests a finger for longer than a tap takes. */
async function press(x: number, y: number): Promise<void> {
  // Start and end of the touch are sent singly, because the finger has to stay down until the
  // schedule has told something. The place must therefore be one where resting causes an event, or
  // the poll runs out.
  const session = await page.context().newCDPSession(page);
  const count = await run("return told.length");
  await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [{ x, y }] });
  await expect.poll(() => run("return told.length")).toBeGreaterThan(count);
  await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
  await session.detach();
}

describe("the grid", () => {
  // Gives the middle of a cell, counted from 0, in the coordinates of the screen. A cell that is
  // scrolled out of sight can't be touched there, so tests scroll first.
  const slot = (column: number, row: number) =>
    run(`const { left, top, columnWidth } = schedule.getRects();
      return [left + columnWidth * ${column + 0.5}, top + schedule.getRowHeight() * ${row + 0.5}]`);

  test("asks for a new record where a finger rests, at the latest until midnight", async () => {
    await take("week");
    // Column 1 is the 12th and row 26 is 13:00, at two rows an hour. The rest asks for a record of
    // one step; the tap that follows tells gridareatap alone.
    await press(...((await slot(1, 26)) as [number, number]));
    await tapAt(page, ...((await slot(1, 26)) as [number, number]));
    await run("schedule.scrollToDate(new Date(2027, 0, 11, 20))");
    // Row 47 begins at 23:30. A full step would end at midnight, which belongs to the next day, so
    // the end is 23:59.
    await press(...((await slot(6, 47)) as [number, number]));
    expect(await run("return told")).toEqual([
      ...["createrecordwithvalues", "12 13:00", "12 13:30", "gridareatap"],
      ...["createrecordwithvalues", "17 23:30", "17 23:59"],
    ]);
  });

  test("has all days and their hours, also where the first one begins at one o'clock", async () => {
    const session = await page.context().newCDPSession(page);
    // In Cairo the clocks go forward at midnight on 30 April 2027, so that day begins at 01:00.
    // The session stays attached until the end of the test, as the time zone holds no longer than
    // it does.
    await session.send("Emulation.setTimezoneOverride", { timezoneId: "Africa/Cairo" });
    await take("week");
    await run(`schedule.setPeriod({ start: new Date(2027, 3, 30), due: new Date(2027, 4, 2) });
      schedule.scrollToDate(new Date(2027, 3, 30, 8));`);
    expect(await run("return schedule.getDayList().map(day)")).toEqual(["30 01:00", "01 00:00", "02 00:00"]);
    // Row 20 has to be ten o'clock on the short day as well as on a full one. Counting hours from
    // the day's first moment would give 11:00 in column 0.
    for (const column of [0, 2]) await press(...((await slot(column, 20)) as [number, number]));
    expect(await run("return told")).toEqual([
      ...["createrecordwithvalues", "30 10:00", "30 10:30"],
      ...["createrecordwithvalues", "02 10:00", "02 10:30"],
    ]);
    // What is moved into the hour that isn't there lasts as long as before.
    await run(`const record = schedule.getStore().getAt(0);
      title = record.get("Title");
      schedule.scrollToDate(new Date(2027, 4, 1));
      record.set("StartDate", new Date(2027, 4, 1, 0, 0)); record.set("DueDate", new Date(2027, 4, 1, 1, 0)); record.commit();
      schedule.reRender();`);
    const title = await run("return title");
    await mark(title);
    await move(await placeOf(title), -1, 0);
    // Midnight doesn't exist on the 30th and becomes 01:00; the end is an hour after that, not the
    // 01:00 it had before.
    expect(await run("return dates(title)")).toBe("30 01:00 - 30 02:00");
    await session.detach();
  });

  test("that never had days goes like any other", async () => {
    await take("week");
    // There is nothing to compare: an error thrown while the schedule is made or destroyed rejects
    // the script and fails the test.
    await run("const store = schedule.getStore(); Quovane.Schedule.create({ store, period: null }).destroy();");
  });

  test("does nothing of that where it may only be read, and lets no item be moved", async () => {
    await take("week");
    await run("schedule.setReadOnly(true)");
    // Rests on an item rather than on the empty grid, because press waits for an event and an item
    // still tells one when it may only be read.
    await press(...(await placeOf("Coffee with Mei")));
    await tapAt(page, ...(await placeOf("Coffee with Mei")));
    expect(await run('return [told, item("Coffee with Mei").getIsEditable()]')).toEqual([
      ["itemhold", "itemtap"],
      false,
    ]);
  });

  test("has another time scale when the user chooses one beside the hours", async () => {
    await take("week");
    // A scale of 7 isn't accepted and leaves the 30 in place. The added listener puts the chosen
    // scale behind the name of the event.
    await run('schedule.setTimeScale(7); schedule.on("timescalechange", (_schedule, scale) => told.push(scale))');
    expect(await run("return schedule.getTimeScale()")).toBe(30);
    const { x = 0, y = 0 } = (await shown.locator(".x-schedule-scroll-view").boundingBox()) ?? {};
    const session = await page.context().newCDPSession(page);
    // Ten pixels from the left edge is beside the hours. The dialog has to open while the finger
    // is still down, so the touch ends after the wait.
    await session.send("Input.dispatchTouchEvent", { type: "touchStart", touchPoints: [{ x: x + 10, y: y + 60 }] });
    await page.getByRole("dialog", { name: "Time Scale" }).waitFor();
    await session.send("Input.dispatchTouchEvent", { type: "touchEnd", touchPoints: [] });
    await settle();
    // Turns the scroll position into hours: 500 pixels at 30 minutes a row of 25 pixels are 20
    // rows, or 10 hours.
    const hourAtTop = () => run("return schedule.getScrollable().getPosition().y * schedule.getTimeScale() / 25 / 60");
    const before = await hourAtTop();
    await page.getByText("60 minutes").tap();
    await settle();
    expect(await run("return [told, schedule.getTimeScale()]")).toEqual([["timescalechange", 60], 60]);
    // The first value proves that the hours were scrolled at all, else 0 would match 0. The hour
    // at the top may differ by less than half an hour.
    expect([before > 5, await hourAtTop()]).toEqual([true, expect.closeTo(before, 0)]);
    expect(await shown.locator(".x-day-rows > .x-row").count()).toBe(24);
    // Where that hour can't be at the top, it comes back with the next scale.
    await run("schedule.setTimeScale(5); schedule.scrollToDate(new Date(2027, 0, 11, 20))");
    await settle();
    // At 60 minutes a row the day is 24 rows or 600 pixels high, too short to have 20:00 at the
    // top, so the position ends before 19. The hour asked for has to be remembered, not worked out
    // from that position.
    await run("schedule.setTimeScale(60)");
    await settle();
    const high = await hourAtTop();
    await run("schedule.setTimeScale(5)");
    await settle();
    expect([high < 19, await hourAtTop()]).toEqual([true, expect.closeTo(20, 0)]);
  });

  test("names an item to those who can't see where it stands, and they mark it with a key", async () => {
    await take("week");
    await shown.getByRole("button", { name: "Coffee with Mei, 10:00-10:30" }).press("Enter");
    await shown.getByRole("button", { name: "Stocktaking, 13.01.2027 00:00 - 13.01.2027 23:59" }).press("Enter");
    // Both keys count as taps, but marking the second item takes the mark from the first.
    expect(await run("return [told, schedule.getSelection().map(write)]")).toEqual([
      ["itemtap", "itemtap"],
      ["Stocktaking"],
    ]);
  });
});

test("enlarged letters are cut neither above the days nor in an item", async () => {
  await take("week");
  // Content higher than its box is cut off. The result lists the texts of such places, so a
  // failure names them, and the enlargement is taken back before the script returns.
  const cut = await run(`const { style } = document.documentElement;
    style.setProperty("-webkit-text-size-adjust", "150%");
    const places = schedule.element.dom.querySelectorAll(".x-week-row > .x-column, .x-inner");
    const cut = [...places].filter(({ scrollHeight, clientHeight }) => scrollHeight > clientHeight);
    style.removeProperty("-webkit-text-size-adjust");
    return cut.map(({ textContent }) => textContent);`);
  expect(cut).toEqual([]);
});

describe("what is moved", () => {
  const title = "Coffee with Mei";

  // With optimistic editing the change is told before the server has answered; without it, a
  // refused change is never told.
  test.each([
    [false, []],
    [true, ["itemvaluechange"]],
  ])(
    "goes back when it can't be saved, and the user reads why (optimistic editing: %s)",
    async (isOptimistic, events) => {
      await take("week");
      // Keeps the answer back as refuse, so the test can look at the new dates before the refusal
      // arrives.
      await run(`Quovane.ApplicationUtils.useOptimisticEditing = () => ${isOptimistic};
      Quovane.GalleryProxy.answer = (finish) => { refuse = () => finish(new Error("Somebody else is there")); };`);
      await mark(title);
      await move(await placeOf(title), 0, 2);
      expect(await run(`return [dates("${title}"), told]`)).toEqual(["13 11:00 - 13 11:30", events]);
      await run("refuse()");
      await page.getByText("Somebody else is there").waitFor();
      const record = `schedule.getRecordFromItem(item("${title}"))`;
      // The item, the record's own value and its dirty mark all have to be back; a record left
      // dirty would still carry the refused change.
      expect(await run(`return [dates("${title}"), day(${record}.get("StartDate")), ${record}.dirty]`)).toEqual([
        "13 10:00 - 13 10:30",
        "13 10:00",
        false,
      ]);
      await page.getByRole("button", { name: "OK" }).tap();
      await settle();
    },
  );

  /** Writes wait until they are answered; records read anew have a start of their own, or the present one. */
  const holdWrites = () =>
    run(`answers = []; Quovane.GalleryProxy.answer = (finish) => answers.push(finish);
      readAnew = (store, start) => store.getRange().map((record) => {
        const read = record.clone();
        if (start && record.get("Title") === "${title}") read.set("StartDate", start);
        read.commit();
        return read;
      });`);
  const columns = ["StartDate", "DueDate"];

  test("again while it is being saved is saved again, also when the records are read anew meanwhile", async () => {
    await take("week");
    await holdWrites();
    await mark(title);
    await move(await placeOf(title), 0, 2);
    // The second move comes while the first write is unanswered. It must not send a write of its
    // own yet: one answer is waiting, though the item already stands at 11:30.
    await move(await placeOf(title), 0, 1);
    // The records read here still start at 10:00, as the server has them, and must not take the
    // item back.
    await run("const store = schedule.getStore(); store.setData(readAnew(store, new Date(2027, 0, 13, 10)));");
    expect(await run(`return [dates("${title}"), answers.length]`)).toEqual(["13 11:30 - 13 12:00", 1]);
    // These have the new dates already, which the server hasn't.
    await run("const store = schedule.getStore(); store.setData(readAnew(store));");
    await run("answers.shift()()");
    // Answering the first write is what sends the second, so again one is waiting.
    await expect.poll(() => run("return answers.length")).toBe(1);
    await run("answers.shift()()");
    await expect.poll(() => run("return told")).toEqual(["itemvaluechange", "itemvaluechange"]);
    expect(await run(`return [saved(), schedule.getRecordFromItem(item("${title}")).dirty]`)).toEqual([
      [
        [title, ...columns],
        [title, ...columns],
      ],
      false,
    ]);
  });

  test("gives way to the dates that its own page saves meanwhile", async () => {
    await take("week");
    await holdWrites();
    await mark(title);
    await move(await placeOf(title), 0, 2);
    await move(await placeOf(title), 0, 1);
    // A copy of the record stands in for the one on its own page; readAnew needs no more of a
    // store than getRange. The copy saves an end of 16:00, and then both waiting writes are
    // answered together.
    await run(`const [record] = readAnew({ getRange: () => [schedule.getRecordFromItem(item("${title}"))] });
      record.set("DueDate", new Date(2027, 0, 13, 16));
      const queryConfig = Quovane.QueryConfig.create({ modelName: "Activity", columns: ["DueDate"] });
      record.save({ queryConfig });
      for (const answer of answers.splice(0)) answer();`);
    await expect.poll(() => run("return told")).toEqual(["itemvaluechange"]);
    // There are two writes, the schedule's first and the page's. The second move, by one row, is
    // dropped: no third write is made and none is waiting.
    expect(await run("return [saved(), answers.length]")).toEqual([
      [
        [title, ...columns],
        [title, "DueDate", "StartDate"],
      ],
      0,
    ]);
  });

  test("is written where its own page reads it: on the device, if that keeps it", async () => {
    await take("week");
    await mark(title);
    // Lets the cache claim to hold the record, which decides where the write goes. The real
    // getManager is kept and put back at the end.
    await run(`const { getManager } = Quovane.ModelCache;
      Quovane.ModelCache.getManager = () => ({ getIsRecordCached: () => Promise.resolve(true) });
      restore = () => { Quovane.ModelCache.getManager = getManager; };`);
    await move(await placeOf(title), 0, 2);
    const proxyType = `schedule.getRecordFromItem(item("${title}")).getProxyType()`;
    // Gives false until the record has the offline proxy, and the events after that, so a single
    // poll waits for both.
    await expect
      .poll(() => run(`return ${proxyType} === Quovane.ProxyType.Offline && told`))
      .toEqual(["itemvaluechange"]);
    await run("restore()");
  });

  test("is read anew by all pages when its own has gone before it was saved", async () => {
    await take("week");
    await holdWrites();
    await mark(title);
    await move(await placeOf(title), 0, 2);
    // The schedule is destroyed between sending and answering, so it can't tell the change itself.
    // "all" has to stand alone in told, without itemvaluechange.
    await run(`Quovane.PageNavigator.refreshAllPages = () => told.push("all");
      schedule.destroy();
      answers.shift()();`);
    await expect.poll(() => run("return told")).toEqual(["all"]);
    await run("delete Quovane.PageNavigator.refreshAllPages");
  });

  test("has its new dates for whoever leaves while it is being saved and comes back, also if they are read late", async () => {
    await take("week");
    await holdWrites();
    await mark(title);
    await move(await placeOf(title), 0, 2);
    // Plays leaving and coming back: the old schedule is destroyed with its write unanswered, and
    // a new one gets records that still start at 10:00. Its store is then loaded through a proxy
    // that delivers nothing until finish is called. The parent is taken before the schedule is
    // destroyed, as the new one is added to it.
    await run(`const old = schedule.getStore(); const { parent } = schedule;
      const read = () => readAnew(old, new Date(2027, 0, 13, 10));
      const store = Quovane.Store.create({ model: old.getModel(), data: read(), autoDestroy: true });
      store.setProxy({ read: (operation, answer, scope) => {
        records = read();
        finish = () => { operation.setSuccessful(); operation.updateResultSet({ records }); answer.call(scope, operation); };
      } });
      const period = schedule.getPeriod();
      schedule.destroy();
      schedule = Quovane.Schedule.create({ id: "again", height: 420, timeScale: 30, period, store });
      schedule.on("itemvaluechange", () => told.push("saved"));
      parent.add(schedule);
      store.load();`);
    const now = "13 11:00 - 13 11:30";
    expect(await run(`return dates("${title}")`)).toBe(now);
    await run("answers.shift()()");
    // "saved" comes from the listener of the new schedule; the old one would have put
    // itemvaluechange here.
    await expect.poll(() => run("return told")).toEqual(["saved"]);
    await run("finish()");
    const isDirty = `schedule.getRecordFromItem(item("${title}")).dirty`;
    // The late records start at 10:00 again, and the item still has to show 11:00. The last value
    // proves that they did reach the store, so the dates weren't kept by ignoring them.
    expect(await run(`return [dates("${title}"), ${isDirty}, records.includes(schedule.getStore().getAt(0))]`)).toEqual(
      [now, false, true],
    );
  });
});

describe("records that are read anew", () => {
  test("keep their items when they are the same; others that look the same get their own", async () => {
    await take("week");
    // The given code runs for each copied record before it is committed. A listener can refuse the
    // refresh by returning false; the new records are put in the store only if none does.
    const refresh = (change: string) =>
      run(`const before = item("Stocktaking"); const store = schedule.getStore();
        const read = store.getRange().map((record) => { const copy = record.clone(); ${change}; copy.commit(); return copy; });
        const isRefused = !store.fire("beforerefresh", store, read, store.getRange());
        if (!isRefused) store.setData(read);
        return [isRefused, item("Stocktaking") === before, schedule.getRecordFromItem(item("Stocktaking")).getId()[0]];`);
    // Equal records are refused and the item stays the same object. With other ids, from a to b,
    // they are taken and the item is a new one, though nothing visible differs.
    expect(await refresh("")).toEqual([true, true, "a"]);
    expect(await refresh('copy.set("Id", record.getId().replace("a", "b"))')).toEqual([false, false, "b"]);
  });

  test("are followed when they change, into the band and out of sight, and keep markup as text", async () => {
    await take("week");
    // An end on the 14th makes the item last over two days, which moves it into the band.
    await run(`record = schedule.getRecordFromItem(item("Coffee with Mei"));
      record.set("Title", "<b>Tea</b>"); record.set("DueDate", new Date(2027, 0, 14, 9));`);
    const band = shown.locator(".x-multiday-row");
    await band.getByText("<b>Tea</b>").waitFor();
    // The end is empty for a moment, which the schedule has to bear, and then on the 13th again,
    // so the item returns to the hours.
    await run('record.set("DueDate", null); record.set("DueDate", new Date(2027, 0, 13, 12));');
    await shown.locator(".x-day-columns").getByText("<b>Tea</b>").waitFor();
    // Both dates change within one edit, so they are told together. In month 1, February, the
    // record lies outside the week shown, and its item has to go.
    await run(`record.beginEdit(); record.set("StartDate", new Date(2027, 1, 13, 9));
      record.set("DueDate", new Date(2027, 1, 13, 12)); record.endEdit();`);
    expect(await shown.getByText("<b>Tea</b>").count()).toBe(0);
  });
});

describe("days that scroll sideways", () => {
  /** Makes a schedule of one day with three further ones on either side. */
  const make = async (config = "") => {
    // The given config comes last among the options and so can override them. In seen, the
    // position is counted in days: 3 means that the three days before the period are scrolled
    // past. The listener returns answer, so a test forbids a change of period by setting it to
    // false.
    await run(`told = []; day = (date) => date.toLocaleDateString("sv").slice(5);
      schedule = Quovane.Schedule.create({ id: "days", enableHorizontalScrolling: true, preRenderedDaysCount: 3, height: 400,
        period: { start: new Date(2027, 0, 12, 8), due: new Date(2027, 0, 12, 9) }, store: ${"Quovane.ComponentRegistry.get('week').getStore()"}, ${config} });
      schedule.on("visibleperiodchanged", (_schedule, first, last, isAtEnd) => { told.push(day(first), isAtEnd); return answer; });
      answer = undefined; seen = () => [day(schedule.getPeriod().start), schedule.getScrollable().getPosition().x / schedule.getItemWidth()];
Quovane.ComponentRegistry.get("day").parent.insert(0, schedule);`);
    // Its days have their width.
    await settle();
  };
  /** Moves the days by a share of one, to the left or the right; the finger has to go some way before they follow it. */
  const pull = async (share: number) => {
    const { x = 0, y = 0, width = 0 } = (await page.locator("#days").boundingBox()) ?? {};
    // A positive share moves the finger to the left, towards later days. With days 600 pixels
    // wide, 0.2 makes it go 10 + 120 pixels.
    const [from, way] = [x + width / 2, Math.sign(share)];
    const length = (await run("return schedule.getItemWidth()")) * Math.abs(share);
    const steps = [0, 0.2, 0.4, 0.6, 0.8, 1].map((part) => [from - way * (10 + length * part), y + 200] as const);
    // At its end it rests: nothing is flung.
    await drag(page, [from, y + 200], ...steps, ...Array.from({ length: 8 }, () => steps.at(-1) as [number, number]));
    await settle();
  };

  test("come to rest at whole ones, which become the period unless somebody forbids it", async () => {
    await make();
    // The one day of the period and three on either side make seven.
    expect(await run("return [...seen(), schedule.getDayList().length]")).toEqual(["01-12", 3, 7]);
    // A pull of 0.08 is too short to change the day: it springs back and tells nothing, whereas
    // 0.2 is enough for the next day.
    await pull(0.08);
    expect(await run("return [...seen(), told]")).toEqual(["01-12", 3, []]);
    await pull(0.2);
    expect(await run("return [...seen(), told]")).toEqual(["01-13", 4, ["01-13", false]]);
    await run("answer = false");
    await pull(-0.3);
    // Forbidding keeps the period at the 13th, but the days themselves have come to rest on the
    // 12th, at position 3.
    expect(await run("return [...seen(), told.slice(2)]")).toEqual(["01-13", 3, ["01-12", false]]);
  });

  test("are reached by keys and screen readers while they belong to the period, by a finger as soon as it brings them", async () => {
    await make();
    const reached = () =>
      run(`return [...schedule.regions.dayColumns.children].flatMap((day, index) => day.inert ? [] : index)`);
    expect(await reached()).toEqual([3]);
    // Notes, as the finger is lifted, whether some day is still inert. It starts as null, so a
    // drag that never ended can't pass for false.
    await run(`begun = null; schedule.getScrollable().element.on("dragend", () => {
      begun = [...schedule.regions.dayColumns.children].some((day) => day.inert); })`);
    await pull(0.5);
    expect([await run("return begun"), await reached()]).toEqual([false, [4]]);
    // Too short to change the day, but the neighbours were opened for the finger all the same and
    // have to be closed again.
    await pull(0.05);
    expect([await run("return begun"), await reached()]).toEqual([false, [4]]);
  });

  test("go on for ever where the page draws others around the last ones", async () => {
    await make("startHour: 9");
    // Moves the period when the last drawn day is reached, which draws new days around it. The
    // height of the scrolled hours is kept in y for comparison.
    await run(`schedule.on("visibleperiodchanged", (schedule, start, due, isAtEnd) => {
      if (isAtEnd) schedule.setPeriod({ start, due }); }); y = schedule.getScrollable().getPosition().y`);
    for (const _day of [1, 2, 3]) await pull(0.5);
    const found = await run(
      "return [...seen(), day(schedule.getFirstDate()), schedule.getScrollable().getPosition().y - y]",
    );
    // Three pulls lead from the 12th to the 15th, the last of the seven days. Redrawn around it,
    // the days begin at the 12th, the 15th is at position 3 again, and the hours haven't moved up
    // or down.
    expect(found).toEqual(["01-15", 3, "01-12", 0]);
  });

  test("have their width when they are first seen, and another when the device is turned", async () => {
    // A hidden schedule has no width to lay its days out by, so their width and position have to
    // be set when it is shown.
    await make("hidden: true");
    await run("schedule.show()");
    await expect.poll(() => run("return seen()")).toEqual(["01-12", 3]);
    const width = await run("return schedule.getItemWidth()");
    await page.setViewportSize({ width: 500, height: 1024 });
    await expect.poll(() => run("return schedule.getItemWidth()")).toBeLessThan(width - 50);
    // The position in pixels has to change with the width, so that the same day stays in view.
    expect(await run("return seen()")).toEqual(["01-12", 3]);
  });
});
