import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";

let page: Page;
openGalleryEach("editPage", async (opened) => {
  page = opened;
  await settle();
});

const run = (script: string): Promise<any> => page.evaluate(script);
const settle = () => page.evaluate(() => stage.settle());
const press = async (name: string) => {
  await page.getByRole("button", { name, exact: true }).filter({ visible: true }).first().tap();
  await settle();
};
const type = (label: string, text: string) => page.getByLabel(label, { exact: true }).first().fill(text);
const title = () => page.locator(".x-titlebar .x-title:visible").innerText();
/** What has been written, in order. */
const writes = () =>
  run("Quovane.GalleryProxy.writes.map(({ action, record, columns }) => [action, record.modelName, columns.join()])");
/** The record and the state of the page that is open. */
const record = (column: string) => run(`Quovane.PageNavigator.getLastPageController().record.get("${column}")`);
const isBusy = () => run("Quovane.Mask.isMasked()");
/** The next writes wait until they are let go, with an error or without. */
const hold = () => run("held = []; Quovane.GalleryProxy.answer = (finish) => held.push(finish); 0");
const answer = (error = "") =>
  run(`held.shift()(${error && `Quovane.Exception.create({ message: "${error}" })`}) ?? 0`);

describe("saving", () => {
  test("writes what was changed, and leads back; without a change there is nothing to write", async () => {
    await press("Change Andrea");
    expect([await title(), await record("JobTitle")]).toEqual(["Contact", "Head of purchasing"]);
    await type("Job title", "Managing director");
    await press("Save");
    expect([await title(), await isBusy(), await writes()]).toEqual([
      "Contacts",
      false,
      [["update", "Contact", "JobTitle"]],
    ]);
    await press("Change Andrea");
    expect(await record("JobTitle")).toBe("Managing director");
    await press("Save");
    expect([await title(), await writes()]).toMatchObject(["Contacts", { length: 1 }]);
  });

  test("leads from a new record to its own page, with the values that its opener wanted", async () => {
    await run(`Quovane.util.openEditPage("Contact", { defaultRecordData: { JobTitle: "Driver", Notes: "New" } })`);
    await settle();
    expect(await title()).toBe("New contact");
    await type("Full name", "Ole Brun");
    await type("Job title", "Head driver");
    await type("Business phone", "+47 1");
    const id = await record("Id");
    await press("Save");
    expect(await title()).toBe(`Contact ${id}`);
    const written = await run(`Quovane.GalleryProxy.writes[0].record.data`);
    expect(written).toMatchObject({ Name: "Ole Brun", JobTitle: "Head driver", Notes: "New" });
  });

  test("that is refused leaves the page as it is, for another try that writes nothing twice", async () => {
    await press("Change Andrea");
    await type("Job title", "Managing director");
    await run(
      `Quovane.ComponentRegistry.get("Contact_Edit_primaryColumnSet_ColumnSet").getItems()[0].setValue("a.jpg") && 0`,
    );
    await hold();
    await press("Save");
    await answer();
    await settle();
    await answer("No rights");
    await page.getByText("No rights").waitFor();
    await press("OK");
    expect([await title(), await isBusy(), await page.getByLabel("Job title").inputValue()]).toEqual([
      "Contact",
      false,
      "Managing director",
    ]);
    await type("Job title", "Director");
    await press("Save");
    await answer();
    await settle();
    expect([await title(), await writes()]).toEqual([
      "Contacts",
      [
        ["create", "SysImage", "Data,Name"],
        ["update", "Contact", "Photo,JobTitle"],
      ],
    ]);
  });

  test("goes on when the user leaves the page, and closes no other one", async () => {
    await press("Change Andrea");
    await type("Job title", "Director");
    await hold();
    await press("Save");
    await run("Quovane.Router.back()");
    await settle();
    await run(`Quovane.util.openEditPage("Contact", {})`);
    await settle();
    await answer();
    await settle();
    expect([await title(), await isBusy(), await writes()]).toEqual([
      "New contact",
      false,
      [["update", "Contact", "JobTitle"]],
    ]);
  });
});
