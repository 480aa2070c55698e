/*
 * Checks how a grid places its items, replaces them, scrolls and gives a chart its room. For the
 * table of layouts, `layOut` builds a grid from plain places, turns its elements into one line of
 * text and destroys it again, so that a whole layout is compared as a string. The other tests work
 * on the grid with the id "example" that the gallery page already holds. Errors logged while a
 * layout is built are collected on the page and counted by a second call.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";

let page: Page;
openGalleryEach("dashboard", (opened) => {
  page = opened;
});

/**
 * Each script becomes the body of a function, so its constants end with it and a result needs a
 * `return`. What it assigns without declaring, such as `errors`, stays on the page for the next
 * call.
 */
const run = (script: string): Promise<any> => page.evaluate(`(() => { ${script} })()`);

/**
 * The bands of a grid as one text: "|" between columns, "/" between bands, "." for room that nothing fills. Each cell says
 * its width in per cent and, where it has one, its height.
 */
const layOut = (items: object[], options = {}) =>
  run(`errors = [];
    const { error } = Quovane.Logger;
    Quovane.Logger.error = (message) => errors.push(message);
    const config = (text) => ({ xtype: "component", text });
    const items = ${JSON.stringify(items)}.map(({ text, ...place }) => ({ ...(text && { item: config(text) }), ...place }));
    const grid = new Quovane.GridLayout({ items, ...${JSON.stringify(options)} });
    const readBands = (holder) => [...holder.children].map((band) => [...band.children].map(readColumn).join("|")).join("/");
    const readColumn = (column) => {
      const { width, height } = column.style;
      const isCell = column.hasAttribute("data-row");
      const size = Math.round(parseFloat(width) * 10) / 10 + (height && ":" + height);
      return (isCell ? column.textContent || "-" : column.children.length ? "(" + readBands(column) + ")" : ".") + size;
    };
    const seen = readBands(grid.element.dom.firstChild);
    grid.destroy();
    Quovane.Logger.error = error;
    return seen;`);

const place = (text: string, row: number, column: number, colSpan = 1, rowSpan = 1) => ({
  text,
  row,
  column,
  colSpan,
  rowSpan,
});
/**
 * With the text ".4.2" this writes a run of unfilled columns: one of 24 is 4.17 per cent wide,
 * which `layOut` rounds to 4.2.
 */
const times = (count: number, text: string, separator = "|") => Array(count).fill(text).join(separator);
const example = [place("A", 0, 0, 12, 2), place("B", 0, 12, 12), place("C", 1, 12, 12)];

// Widths are shares of 24 columns, or of more where an item reaches further: column 20 and a span
// of 8 make 28, so one column is 3.6 per cent and E is 28.6. Another count is mapped onto the 24.
// For fifths the edges 4.8, 9.6, 14.4 and 19.2 round to 5, 10, 14 and 19, which leaves the middle
// item 4 columns, or 16.7 per cent, and the others 5, or 20.8.
test.each([
  ["one item beside two", example, {}, "A50|(B100/C100)50"],
  ["the same with a height", example, { rowHeight: "100px" }, "A50:200px|(B100:100px/C100:100px)50"],
  ["room on both sides", [place("D", 0, 6, 6)], {}, `${times(6, ".4.2")}|D25|${times(12, ".4.2")}`],
  ["more than fits", [place("E", 0, 20, 8)], {}, `${times(20, ".3.6")}|E28.6`],
  ["columns of a grid of twelve", [place("F", 0, 6, 6)], { equalColumnsCount: 12 }, `${times(12, ".4.2")}|F50`],
  [
    "fifths, which meet at whole columns",
    [0, 1, 2, 3, 4].map((at) => place(`${at}`, 0, at)),
    { equalColumnsCount: 5 },
    "020.8|120.8|216.7|320.8|420.8",
  ],
  ["an empty row above", [place("G", 0, 0, 12, 2), place("H", 1, 12, 12)], {}, "G50|(/H100)50"],
  ["the later of two in one place", [place("I", 0, 0, 24), place("J", 0, 0, 24)], {}, "J100"],
  ["no item inside another one", [place("K", 0, 0, 24, 3), place("L", 1, 3)], {}, "K100"],
  [
    "nothing for what has no component or no place",
    [{ row: 0, column: 0 }, place("M", 0.5, 0), place("N", 0, 0, 24)],
    {},
    "N100",
  ],
  ["nothing at all", [], {}, ""],
])("a grid shows %s", async (_, items, options, bands) => {
  expect(await layOut(items, options)).toBe(bands);
  // Only a place that isn't a whole number is logged; items that overlap or have no component are
  // dropped without a message.
  expect(await run("return errors.length;")).toBe(items.some(({ row }) => row % 1 > 0) ? 1 : 0);
});

test("new items take the place of the old ones, whose names are text", async () => {
  // Put into markup as they are, these names would end an attribute and open a tag, so a cell
  // without `b` or `i` shows that they stayed text.
  const seen = await run(`const grid = Quovane.ComponentRegistry.get("example");
    const old = grid.getItems().getRange();
    grid.setItems([{ item: { xtype: "component", itemId: '"><b>', text: "E" }, row: 0, column: 0, cls: '"><i>' }]);
    const [child] = grid.getItems().getRange();
    const cell = child.element.dom.parentElement;
    const isOpen = [cell.id === grid.getItemCellId('"><b>'), cell.matches(".x-grid-layout-column"), cell.querySelector("b, i")];
    child.destroy();
    return [old.every(({ isDestroyed }) => isDestroyed), isOpen, grid.getItems().getCount()];`);
  expect(seen).toEqual([true, [true, true, null], 0]);
});

test("a grid scrolls when it is told to, and goes on doing so", async () => {
  // Setting `scrollable` to false afterwards neither replaces the scroller nor fires a second
  // event.
  const seen = await run(`const grid = Quovane.ComponentRegistry.get("example");
    const events = [];
    grid.on("scrollablechange", () => events.push("change"));
    grid.setConfig({ scrollable: true, useBodyElement: true });
    const scroller = grid.getScrollable();
    grid.setScrollable(false);
    const isSame = grid.getScrollable() === scroller;
    return [events, isSame, grid.element.dom.querySelector(".x-body > .x-scroll-container") !== null];`);
  expect(seen).toEqual([["change"], true, true]);
});

test("a chart under a long title stays inside its card, and has a height where nothing gives it one", async () => {
  // The repeated title takes height from the chart within the 260 pixels; with a row height of 0
  // the chart still has to come to more than 100.
  const seen = await run(`const grid = Quovane.ComponentRegistry.get("example");
    const item = { xtype: "fieldset", title: "Won each month ".repeat(5), layout: "fit", items: [{ xtype: "qvchart" }] };
    return ["260px", "0px"].map((rowHeight) => {
      grid.setConfig({ rowHeight, items: [{ item, row: 0, column: 0, colSpan: 24 }] });
      const chart = grid.element.dom.querySelector(".x-chart").getBoundingClientRect();
      const card = grid.element.dom.querySelector(".x-form-fieldset").getBoundingClientRect();
      return chart.height > 100 && chart.bottom < card.bottom;
    });`);
  expect(seen).toEqual([true, true]);
});
