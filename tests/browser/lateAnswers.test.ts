/*
 * Opens one record's page or list, goes on to another before the answers for the first have come,
 * and checks that no late answer shows through. The setup replaces the sources of answers with
 * ones that queue them in `held`, and `release` lets them come in a chosen order while `look`
 * notes what is seen. The second opening is first run alone to get the expected view. Each course
 * then has to end in that same view, without the first record's name turning up after any answer.
 */
import type { Page } from "playwright-core";
import { expect, test } from "vitest";
import { openGalleryEach } from "./phone";

let page: Page;
/**
 * A promise that the script yields is waited for, as with `release`. Openings are therefore
 * written with `void`: waiting for their result here could block the test on answers that it holds
 * itself.
 */
const run = (script: string): Promise<any> => page.evaluate(script);
const settle = () => page.evaluate(() => stage.settle());

/**
 * Each page serves one opening after the other. All that it asks for waits until the test lets it come: whether its record is
 * kept on the device, which Andrea's is, the records, and what their rules say.
 */
openGalleryEach("editPage", async (opened) => {
  page = opened;
  // The names assigned here without a declaration become globals of the page, which is how later
  // scripts reach them. An answer that comes may queue further ones, so `release` reads the length
  // of `held` anew in each round. It then gives the page 20 ms before it looks.
  await run(`void (() => {
    Quovane.Features.getIsEnabled = (code) => code === "UseMobilePageCache";
    Quovane.Connection.isOnline = () => true;
    pages = Quovane.util;
    Quovane.controller.BaseGridPage.isCacheable = () => true;
    for (const pageType of ["Grid", "Preview"]) {
      (0, eval)(new Quovane.CodeGeneration.PageCodeGenerator({ modelName: "Contact", pageType }).generate());
      Quovane.core.PageCache.addItem("Contact" + pageType, Quovane.LastLoadedPageData);
    }
    Quovane.ApplicationConfig.getModelConfig("Contact").Grid = "ContactGrid";
    andrea = "00000007-0000-4000-8000-000000000000";
    tomasz = "00000006-0000-4000-8000-000000000000";

    held = [];
    const later = (answer) => new Promise((come) => held.push(() => come(answer)));
    const { read } = Quovane.GalleryProxy.prototype;
    Quovane.GalleryProxy.prototype.read = function (...args) { held.push(() => read.apply(this, args)); };
    Quovane.sdk.Model.addBusinessRule("Contact", { name: "Slow", ruleType: Quovane.RuleTypes.Custom, position: 9,
      triggeredByColumns: ["Name"], events: ["load"],
      executeFn: (_record, _rule, _column, _data, answers) => held.push(() => answers.success(true)) });
    Quovane.core.ModelCache.getManager = (_model, parent) => ({
      getIsCached: () => later(parent?.recordId === tomasz),
      getIsRecordCached: (id) => later(id === andrea),
      getIsCachedWithFilters: () => later(true),
      getReadQueryConfig: (config) => config,
      getReadQueryFilters: () => null,
      shouldPutToCache: () => true,
      putRecord: () => later(),
    });

    openDesk = () => void pages.openPage({ controllerName: "Quovane.controller.GalleryDesk",
      viewXClass: "Quovane.view.GalleryDesk", isStartPage: true, pagePosition: 1 });
    openList = (id) => {
      const parentRecord = Quovane.getModelClass("Contact").create({ Id: id });
      const parentFilter = new Quovane.Filter({ property: "Owner", value: id });
      pages.openGridPage("Contact", { detailConfig: { name: "Owned", parentRecord, parentFilter } });
    };
    /** What the user sees, and whether the page works with the copy on the device. */
    look = () => {
      const fields = [...document.querySelectorAll("input, textarea")].filter((field) => field.checkVisibility());
      const masks = [...document.querySelectorAll(".x-mask")].filter((mask) => mask.checkVisibility()).length;
      const { useCache } = Quovane.PageNavigator.getLastPageController();
      return [document.body.innerText, ...fields.map(({ value }) => value), masks, useCache].join("\\n");
    };
    /** Lets answers come, one after the other; tells what was seen after each. */
    release = async (next, most = 99) => {
      const seen = [];
      for (let count = 0; held.length > 0 && count < most; count++) {
        held.splice(next(held.length, count), 1)[0]();
        await new Promise((done) => setTimeout(done, 20));
        seen.push(look());
      }
      return seen;
    };
  })()`);
});

/** How many answers the first page gets before the user goes on, and in which order the others come then. */
const courses: [answered: number, next: string][] = [
  [0, "(length) => length - 1"],
  [1, "(length) => length - 1"],
  [2, "() => 0"],
  [3, "(length) => length - 1"],
  [4, "(length, count) => (count * 7) % length"],
];

test.each([
  ["list", "openList(tomasz)", "openList(andrea)"],
  [
    "page to read",
    "pages.openPreviewPage('Contact', { recordId: andrea })",
    "pages.openPreviewPage('Contact', { recordId: tomasz })",
  ],
  [
    "page to change",
    "pages.openEditPage('Contact', { recordId: andrea })",
    "pages.openEditPage('Contact', { recordId: tomasz })",
  ],
  ["page for a new one", "pages.openEditPage('Contact', { recordId: andrea })", "pages.openEditPage('Contact', {})"],
])("a %s shows nothing of what was asked for another record, whenever it comes", async (_kind, first, second) => {
  await run(`void ${second}`);
  // Lets the answers come in the order in which they were asked for, oldest first.
  await run("release(() => 0)");
  await settle();
  const alone = await run("look()");
  for (const [answered, next] of courses) {
    // Goes back to the start page, so that the courses begin from the same place.
    await run("openDesk()");
    await run(`void ${first}`);
    // Gives the first page just so many answers. The rest stay in `held` and get mixed with those
    // of the second page.
    await run(`release(() => 0, ${answered})`);
    await run(`void ${second}`);
    await settle();
    // The last course jumps about: with five held and none added, it takes the indexes 0, 7 % 4 =
    // 3, 14 % 3 = 2, 21 % 2 = 1 and 0.
    const seen: string[] = await run(`release(${next})`);
    await settle();
    // The number stands on both sides so that a failure tells which course it was. A text with the
    // first record's name at any moment makes the arrays differ.
    expect([answered, ...seen.filter((text) => text.includes("Andrea"))]).toEqual([answered]);
    // Compares the number of masks and the use of the device's copy as well, not just the texts.
    expect([answered, await run("look()")]).toEqual([answered, alone]);
  }
});
