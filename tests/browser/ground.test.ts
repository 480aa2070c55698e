/*
 * Checks the ground the client stands on: its published names, its class system, its texts and its
 * database bridge. One phone and one page serve all the tests, so their order matters: the first
 * goes through the entry pages and leaves the last of them open for the class, culture and markup
 * tests, and the bridge test then moves on to the gallery.
 */
import type { Page } from "playwright-core";
import { afterAll, beforeAll, expect, test } from "vitest";
import { Phone } from "./phone";

type Script = any;

const phone = new Phone();
let page: Page;
beforeAll(async () => {
  page = await phone.open();
});
afterAll(() => phone.close());

test("every entry page answers the published names", async () => {
  for (const file of ["LoginPage.html", "SyncServicePage.html", "MobileMainPage.html"]) {
    await page.goto(phone.address(file));
    const names = await page.evaluate(() => {
      const { Quovane } = globalThis as Script;
      return [typeof Quovane.core.Router.route, typeof Quovane.define, typeof Quovane.KeyedCollection];
    });
    expect(names).toEqual(["function", "function", "function"]);
  }
  expect(phone.errors).toEqual([]);
});

test("a script's class extends one of the client's, with options, hooks and base calls", async () => {
  const result = await page.evaluate(() => {
    const { Quovane } = globalThis as Script;
    Quovane.define("Quovane.configuration.Tally", {
      extend: "Quovane.KeyedCollection",
      options: { unit: "pieces" },
      updateUnit(unit: string) {
        // Runs for the option's value as well as for a later change: "boxes" given at creation
        // makes the label "BOXES", which `add` needs.
        (this as Script).label = unit.toUpperCase();
      },
      add(this: Script, ...args: unknown[]) {
        // The base call stores the entry and returns its value, so adding 3 under "a" gives "3
        // BOXES" and a count of 1.
        return `${this.callBase(...args)} ${this.label}`;
      },
    });
    const tally = new Quovane.configuration.Tally({ unit: "boxes" });
    return [tally.add("a", 3), tally.getCount(), tally instanceof Quovane.KeyedCollection];
  });
  expect(result).toEqual(["3 BOXES", 1, true]);
});

test("each culture's texts stand beside the entry pages", async () => {
  const heads = await page.evaluate(async () => {
    const answers = ["en-GB", "vi-VN"].map((culture) => fetch(`resources/${culture}.js`));
    const texts = (await Promise.all(answers)).map((answer) => answer.text());
    // The expected assignment is 67 characters long. Both heads go into a Set, where equal ones
    // become one, so a single file that begins otherwise makes the comparison fail.
    return (await Promise.all(texts)).map((text) => text.slice(0, 67));
  });
  expect(new Set(heads)).toEqual(new Set(["Quovane.Globalization.GlobalizationManager.LocalizableResources = {"]));
});

test("the text of markup is read without running it", async () => {
  const result = await page.evaluate(async () => {
    const { Quovane } = globalThis as Script;
    const text = Quovane.String.getTextFromHtml(
      '<p> a &amp; <b>b</b></p><img src="x" onerror="globalThis.ran = true"> ',
    );
    // The same image of the page's own fails no earlier.
    await new Promise((failed) => Object.assign(new Image(), { onerror: failed, src: "x" }));
    return [text, (globalThis as Script).ran, Quovane.String.getTextFromHtml("")];
  });
  expect(result).toEqual(["a & b", undefined, ""]);
});

test("a row written through the bridge outlives a reload, and a second context reads it", async () => {
  // The pages themselves open and close connections of other names meanwhile.
  const connection = "test";
  // Runs one database action within the given page and waits for its answer. An error from opening
  // or from the action rejects the promise and so fails the test.
  const run = (page: Page, action: string, ...texts: string[]) =>
    page.evaluate(
      ([action, connection, texts]) =>
        new Promise((resolve, reject) => {
          const call = (name: unknown, args: unknown[], done: (value: unknown) => void) =>
            (globalThis as Script).QVHost.call(done, reject, "QVDBEnginePlugin", name, args);
          // The action is sent only from the callback of the opening. Opening anew on each run
          // lets it work right after a reload and in a second page too.
          call("openDatabase", [connection], () => call(action, [connection, texts], resolve));
        }),
      [action, connection, texts] as const,
    );
  // The main page leads a device without a user to another one, at a time of its own.
  await page.goto(phone.address("gallery.html#empty"));
  await run(page, "executeBatchChange", "CREATE TABLE [Note] ([Text] TEXT)", "INSERT INTO [Note] VALUES ('kept')");
  await page.reload();
  const background = await phone.open("SyncServicePage.html");
  for (const context of [page, background]) {
    // The answer has one entry for each statement, hence the list around `rows`. The query also
    // fails where the connection knows no collation named UNICODE.
    const rows = await run(context, "executeBatchSelect", "SELECT [Text] FROM [Note] ORDER BY [Text] COLLATE UNICODE");
    expect(rows).toEqual([{ rows: [{ Text: "kept" }] }]);
  }
});
