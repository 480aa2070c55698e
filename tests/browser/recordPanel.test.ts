/*
 * Drives the record panel of a gallery page with scripts, and checks how records reach its fields
 * and how its column sets fold, carry a title and hide. `run` wraps each script in a function with
 * the panel, its sets and a field lookup at hand, so a script must return what it wants checked.
 * The records are cloned from the panel's own or created through that record's class.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";

let page: Page;
openGalleryEach("columnSets", (opened) => {
  page = opened;
});

/** Runs a script with the panel under `panel`, its sets under `sets` and a field by name with `field`. */
const run = (script: string): Promise<any> =>
  page.evaluate(`(() => {
    const panel = Quovane.ComponentRegistry.get("panel");
    const sets = Object.fromEntries(panel.getItems().map((set) => [set.name, set]));
    const field = (name) => panel.getColumns().primary[name];
    ${script}
  })()`);

describe("a record panel", () => {
  test("writes a record into its fields, framed ones too, and tells it from what the user enters", async () => {
    // The listeners are attached before setRecord(null), yet clearing the panel adds nothing to
    // seen. Then the order shows: the fields change first, flagged with changingFromRecord, and
    // itemsupdated follows. The value set on the field itself comes without the flag.
    const seen = await run(`
      const seen = [];
      const framed = Quovane.create("Quovane.field.Text", { name: "Account.Id" });
      sets.main.add(Quovane.create("Quovane.Decorator", { component: framed }));
      const item = panel.add(new Quovane.RecordPanelItem());
      for (const one of [field("Name"), framed])
        one.on("change", (_, value) => seen.push([value, one.changingFromRecord === true]));
      panel.on("itemsupdated", () => seen.push("updated"));
      const record = panel.getRecord().clone();
      record.set("Name", "Mei Tanaka");
      panel.setRecord(null).setRecord(record);
      seen.push(item.getRecord() === record);
      field("Name").setValue("Mei Sato");
      return seen;
    `);
    expect(seen).toEqual([
      ["Mei Tanaka", true],
      ["aaaaaaaa-0000-4000-8000-000000000002", true],
      "updated",
      true,
      ["Mei Sato", false],
    ]);
  });

  test("empties a field whose column the next record doesn't have", async () => {
    // The new record has only an Id, so a field that kept its old value would still show the
    // previous contact's name.
    expect(
      await run(`panel.setRecord(panel.getRecord().self.create({ Id: 1 })); return field("Name").getValue()`),
    ).toBe(null);
  });

  test("reads its fields back, without the disabled ones when asked", async () => {
    const values = await run(`
      const { Name, JobTitle } = panel.getColumns().primary;
      JobTitle.disable();
      return [panel.getValues({ Name, JobTitle }), panel.getValues({ Name, JobTitle }, true)];
    `);
    expect(values).toEqual([{ Name: "Daniel Okafor", JobTitle: "Service engineer" }, { Name: "Daniel Okafor" }]);
  });
});

describe("a column set", () => {
  test("folds by its title, touched or by keys, if it is collapsible", async () => {
    const [notes, settings] = [page.getByLabel("Notes", { exact: true }), page.getByText("Wants to be called")];
    const title = page.getByRole("button", { name: /^Notes and/ });
    expect(await notes.isVisible()).toBe(false);
    await title.tap();
    expect([await notes.isVisible(), await title.getAttribute("aria-expanded")]).toEqual([true, "true"]);
    await title.press("Enter");
    expect([await notes.isVisible(), await title.getAttribute("aria-expanded")]).toEqual([false, "false"]);
    // Settings is a heading and no button, and tapping it folds nothing.
    await page.getByRole("heading", { name: "Settings" }).tap();
    expect(await settings.isVisible()).toBe(true);
  });

  test("shows its title as text, and marks itself with it", async () => {
    // If the title were taken as markup, the tag in it would be missing from textContent. The
    // marker is read before setTitle(null) takes the title away.
    const shown = await run(`
      sets.settings.setTitle({ title: "R&D <b>" });
      const { dom } = sets.settings.element;
      return [dom.querySelector("span").textContent, sets.settings.markerValue, sets.settings.setTitle(null).element.hasCls("x-titled")];
    `);
    expect(shown).toEqual(["R&D <b>", "R&D <b>", false]);
  });

  test("goes with its last field and comes with the first", async () => {
    // The calls build on each other: with name hidden, city still keeps the set visible; with both
    // hidden the set goes; with name back it returns.
    const hidden = await run(`
      const { account } = sets;
      const [name, city] = account.getItems().filter((item) => item.isField);
      const tell = (field, isHidden) => {
        account.setItemHidden(field, isHidden);
        field.setHidden(isHidden);
        return account.isHidden();
      };
      return [tell(name, true), tell(city, true), tell(name, false)];
    `);
    expect(hidden).toEqual([false, true, false]);
  });
});
