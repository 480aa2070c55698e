/*
 * Checks how a panel turns the associated records of its owner into detail items, and how it
 * keeps, adds, deletes and postpones them. Before each test the setup puts `panel`, `owner`,
 * `details`, `itemsOf` and the list `heard` on the page, and the scripts of the tests share them.
 * New data usually arrives as a clone of `owner` whose association stores are filled before
 * `panel.setRecord` shows it. Several tests compare what has happened at once with what has
 * happened after `stage.settle()`, so the order of these calls is part of what they check.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { tapTwice } from "./touch";

let page: Page;
openGalleryEach("details", async (opened) => {
  page = opened;
  await page.evaluate(() => stage.settle());
  // `run` is declared further down, which works because this callback is called after the module
  // has been evaluated. The closing 0 gives the script a plain result instead of the function
  // assigned before it.
  await run(`
    heard = [];
    panel = Quovane.ComponentRegistry.get("panel");
    owner = panel.getRecord();
    details = panel.getColumns().association;
    itemsOf = (name) => Object.values(details[name].getDetailItems());
    0`);
});
/**
 * The script is evaluated as it stands: its last expression is the result, a promise is awaited,
 * and names assigned outside a function without a declaration stay on the page.
 */
const run = (script: string): Promise<any> => page.evaluate(script);

test("a record that comes again finds its items, others get new ones, and each showing is reported once", async () => {
  // `heard.splice(0)` hands over what has been heard and empties the list, which separates three
  // phases. The same record reports at once and makes no item. With the clone, the item for
  // "Summer offer" is made at once, but both `itemsupdated` events come only after settling. The
  // item of "Visits-1" is the same object as before, now with the changed text, and the one whose
  // row is gone is destroyed.
  const outcome = await run(`(async () => {
    const before = itemsOf("Visits");
    panel.on("itemsupdated", () => heard.push("panel"));
    panel.on("embeddeddetailitemapplied", (record, item, isNew) => isNew && heard.push("new " + record.get("Kind")));
    details.Visits.on("itemsupdated", () => heard.push("detail"));
    panel.setRecord(owner);
    const again = heard.splice(0);
    // The same rows, read anew, but for one that is gone and one that came.
    const next = owner.clone();
    const rows = [{ Id: "Visits-1", Kind: "Complaint, settled" }, { Id: "n", Kind: "Summer offer" }];
    next.getAssociationStore("Visits").setData(rows);
    panel.setRecord(next);
    const early = heard.splice(0);
    await stage.settle();
    const items = itemsOf("Visits");
    return {
      again,
      early,
      late: heard,
      isKept: items[0] === before[1] && before[0].isDestroyed,
      shown: items.map((item) => item.getColumns().primary.Kind.getValue()),
    };
  })()`);
  expect(outcome).toEqual({
    again: ["detail", "panel"],
    early: ["new Summer offer"],
    late: ["detail", "panel"],
    isKept: true,
    shown: ["Complaint, settled", "Summer offer"],
  });
});

test("a folded detail makes its items when it is first opened", async () => {
  await run(`details.Reports.on("itemsupdated", () => heard.push(itemsOf("Reports").length)); 0`);
  expect(await run(`itemsOf("Reports").length`)).toBe(0);
  const title = page.getByRole("button", { name: "Reports" });
  // Three taps open, fold and open again, yet `itemsupdated` is heard once, with both items.
  for (let time = 0; time < 3; time++) await title.tap();
  await expect.poll(() => run("heard")).toEqual([2]);
  expect(await page.getByText("Wants the larger pallets").isVisible()).toBe(true);
});

test("what is seen of a detail when it folds out is there in the first picture, and stays where it is", async () => {
  // Moves the detail to the top of the panel, unfolds it and measures in the next animation frame,
  // before anything has settled. Text and top edge of every item that starts above the lower edge
  // of the window are compared with those after settling.
  const [first, settled] = await run(`(async () => {
    const { Reports } = details;
    const next = owner.clone();
    const rows = Array.from({ length: 30 }, (_, id) => ({ Id: String(id), Kind: "Report " + id, Text: "Monday" }));
    next.getAssociationStore("Reports").setData(rows);
    next.commitWithAssociations();
    panel.setRecord(next);
    panel.insert(0, Reports);
    const findSeen = () => [...Reports.element.dom.querySelectorAll(".x-edetail-item")]
      .map((item) => [item.textContent, item.getBoundingClientRect().top])
      .filter(([, top]) => top < innerHeight);
    Reports.setIsCollapsed(false);
    await new Promise(requestAnimationFrame);
    const first = findSeen();
    await stage.settle();
    return [first, findSeen()];
  })()`);
  expect(first).toEqual(settled);
  // Two empty lists would be equal too, so some items must really have been seen.
  expect(first.length).toBeGreaterThan(3);
});

test("a detail to change says when it is empty, adds records that refer to the parent, and deletes them", async () => {
  const files = page.locator(".x-edit-edetail").filter({ has: page.getByRole("heading", { name: "Files" }) });
  // The detail doesn't create records by itself here: the `additem` listener makes one and passes
  // it to `addRecord`. The reference to the parent may be its id or the record itself. When
  // "deleted" is heard, the store has already lost the record.
  await run(`(() => {
    const { Files } = details;
    Files.on("additem", () => {
      const record = Files.getStore().createRecord({ Kind: "Offer" });
      Files.addRecord(record).on("deleted", (deleted) => heard.push(deleted === record, Files.getStore().getCount()));
      heard.push(record.get("Owner") === owner.getId() || record.get("Owner") === owner);
    });
    panel.on("embeddeddetailaddbuttontap", (detail) => heard.push(detail.getName()));
    Files.setIsCollapsed(true);
  })()`);
  expect(await files.getByText("No records").count()).toBe(1);
  await files.getByRole("button", { name: "Add" }).tap();
  expect(await files.getByRole("textbox").inputValue()).toBe("Offer");
  expect(await files.getByText("No records").count()).toBe(0);
  await files.getByRole("button", { name: "Delete" }).tap();
  // In order: the new record refers to the parent, the panel reports the tap on Add, the deleted
  // record is the one added, and none is left.
  expect(await run("heard")).toEqual([true, "Files", true, 0]);
  expect([await files.getByRole("textbox").count(), await files.getByText("No records").count()]).toEqual([0, 1]);
});

test("a record read anew can be deleted as the first one could", async () => {
  // The click follows `setRecord` directly, without settling, and must take the first row out of
  // the clone's own store.
  const left = await run(`(() => {
    const next = owner.clone();
    panel.setRecord(next);
    itemsOf("Visits")[0].element.dom.querySelector(".x-edetail-delete-button").click();
    return next.getAssociationStore("Visits").getRange().map((record) => record.getId());
  })()`);
  expect(left).toEqual(["Visits-1"]);
});

test("a hasty finger deletes one record, not the next one that moves up", async () => {
  // The place is measured once, so the second tap lands on whatever has moved up there. If it
  // counted, no record would be left instead of one.
  const { x, y } = (await page.locator(".x-edetail-delete-button").first().boundingBox()) ?? { x: 0, y: 0 };
  await tapTwice(page, [x + 24, y + 24]);
  expect(await run("details.Numbers.getStore().getCount()")).toBe(1);
});

test("a detail to read goes with its last record, and leads to more where there may be more", async () => {
  // Each state gives whether the detail is hidden, whether it has a button to expand, and its
  // number of items. The button is there with three items and gone with two. Adding a record to
  // the emptied store shows the detail again.
  const states = await run(`(() => {
    const { Guests } = details;
    const store = Guests.getStore();
    const state = () => [Guests.isHidden(), Boolean(Guests.getExpandButton()), itemsOf("Guests").length];
    const states = [state()];
    Guests.deleteDetailItem(store.first());
    states.push(state());
    for (const record of store.getRange()) Guests.deleteDetailItem(record);
    states.push(state());
    store.add({ Id: "x", Kind: "Ingrid" });
    return [...states, Guests.isHidden()];
  })()`);
  expect(states).toEqual([[false, true, 3], [false, false, 2], [true, false, 0], false]);
});

test("a line joins the values of several columns, without the empty ones", async () => {
  // Because of `exact`, a separator left over from an empty column would make this fail.
  expect(await page.getByText("Brightwater Clinics", { exact: true }).isVisible()).toBe(true);
  expect(await page.getByText("Accountant, Halden & Sons").isVisible()).toBe(true);
});

test("of many records those near the view have elements, and each has its place when somebody asks for all", async () => {
  const visits = page.locator(".x-edit-edetail").filter({ has: page.getByRole("heading", { name: "Visits" }) });
  const countItems = () => visits.locator(".x-edetail-item").count();
  const showVisits = (ids: number[]) =>
    run(`(async () => {
      const next = owner.clone();
      const rows = ${JSON.stringify(ids)}.map((id) => ({ Id: String(id), Kind: "Visit " + id }));
      next.getAssociationStore("Visits").setData(rows);
      next.commitWithAssociations();
      panel.setRecord(next);
      await stage.settle();
    })()`);
  // Scrolls to the end of the detail and gives the last visit that starts above the lower edge of
  // the window. It is polled, as each scroll may let further items appear and move the end.
  const readEnd = () =>
    visits.evaluate((detail) => {
      detail.scrollIntoView({ block: "end" });
      const fields = [...detail.querySelectorAll<HTMLInputElement>("input")];
      const seen = fields.filter((field) => field.getBoundingClientRect().top < innerHeight);
      return seen.findLast((field) => field.value.startsWith("Visit"))?.value;
    });
  const ids = Array.from({ length: 300 }, (_, id) => id);
  await showVisits(ids);
  expect(await countItems()).toBeLessThan(50);

  // Read from the end, the ones between are still awaited.
  await expect.poll(readEnd).toBe("Visit 299");
  expect(await countItems()).toBeLessThan(100);

  // The record comes again, without one that had an item and one that had none, and with another.
  const next = [...ids.filter((id) => id !== 0 && id !== 150), 300];
  await showVisits(next);
  expect(await countItems()).toBeLessThan(100);

  // Whoever hears of an item may ask for all, while a record that has one comes between two that are awaited.
  await run(`details.Visits.setConfig({ canPageWait: true }).on("itemapplied", () => itemsOf("Visits")) && 0`);
  // Visit 1, which has an item from the top of the list, now stands after 109 others, amid records
  // still without one. Each item applied calls `itemsOf`, so all are asked for while items are
  // still being made.
  await showVisits([...next.slice(1, 110), ...next.slice(0, 1), ...next.slice(110)]);
  const shown = await run(`itemsOf("Visits").map((item) => item.getColumns().primary.Kind.getValue())`);
  // The expected order is that of rising ids, not the one just given to the store: `Object.values`
  // lists keys that are whole numbers in ascending order.
  expect(shown).toEqual(next.map((id) => `Visit ${id}`));
  // After asking for all, each of the 299 records has an element.
  expect(await countItems()).toBe(next.length);
});
