/*
 * Drives a list page in a real browser with Playwright and checks two things: what the user sees,
 * and which events and methods run inside the page. Before a test acts, the set-up callback keeps
 * the opened page and plants the globals controller, view and events in it; scripts sent as
 * strings use those names. The events array is the shared log: code in the browser pushes to it
 * and the test reads it back. The page answers asynchronously, so tests wait with settle,
 * expect.poll or waitFor before they use checks that don't wait, such as isVisible and count.
 */
import type { Page } from "playwright-core";
import { describe, expect, test } from "vitest";
import { openGalleryEach } from "./phone";
import { drag } from "./touch";

/**
 * Assigned anew by the set-up callback, and read by the helpers below when they are called, so
 * they work on the page opened last.
 */
let page: Page;
openGalleryEach("listPage", async (opened) => {
  page = opened;
  // The void makes the script evaluate to undefined. Without it Playwright would try to send the
  // whole controller and view back to the test.
  await run(`void Object.assign(globalThis, {
    controller: Quovane.PageNavigator.getLastPageController(),
    view: Quovane.PageNavigator.getLastPageController().getView(),
    events: [],
  })`);
  await settle();
});

/**
 * The string is evaluated in the page's global scope, where controller, view and events are found;
 * TypeScript checks none of it. A promise it yields is awaited, and the result has to survive
 * serialisation.
 */
const run = (script: string): Promise<any> => page.evaluate(script);
/**
 * Unlike run, this passes a function, but it too executes in the browser: stage is a global there,
 * not in this module.
 */
const settle = () => page.evaluate(() => stage.settle());
/**
 * The exact match keeps "Totals" apart from "Totals 3", the names one button has before and after
 * totals are switched on.
 */
const button = (name: string) => page.getByRole("button", { name, exact: true });
const first = () => page.locator(".x-list-title").first().innerText();

test("typing narrows the list, and the buttons beside the search give way meanwhile", async () => {
  const search = page.getByPlaceholder("Search");
  expect(await first()).toBe("Andrea Lindqvist");
  await search.fill("hug");
  await search.press("Enter");
  // Enter starts a read that finishes later, so the first title is asked for repeatedly until it
  // changes.
  await expect.poll(first).toBe("Hugo Marchetti");
  expect(await button("Filters").isVisible()).toBe(false);
  await search.fill("nobody");
  await search.press("Enter");
  // The message has to be there first, because count answers at once. Counting only visible rows
  // ignores row elements that stay in the document hidden.
  await page.locator(".x-list-message").waitFor();
  expect(await page.locator(".x-list-item:visible").count()).toBe(0);
  await run("view.setSearchOnlyText(true)");
  expect(await page.getByText("To display data, specify search conditions").isVisible()).toBe(true);
});

test("what is chosen stands in the place of the search, and each part of it can be touched", async () => {
  // Four listeners log the events by name, and showExtendedFilters does nothing, so a tap on the
  // filters is recorded without opening anything over the panel. The group has two subfilters,
  // which is where the "2" expected below comes from.
  await run(`void (() => {
    const names = ["extendedfiltersselect", "summarybuttontap", "resultpanelclearbuttontap", "resultpaneltitletap"];
    for (const name of names) view.on(name, () => void events.push(name), null, { order: "before" });
    controller.showExtendedFilters = () => {};
    const filters = Quovane.Filter.create({
      type: Quovane.FilterTypes.Group,
      subfilters: [{ property: "Name", value: "Mei" }, { property: "JobTitle", value: "S" }],
    });
    view.fire("extendedfilterschange", view, filters, { Name: "Mei", JobTitle: "S" });
  })()`);
  await page.getByText("Records found: ").waitFor();
  expect(await page.getByPlaceholder("Search").isVisible()).toBe(false);
  const panel = page.locator(".qv-filters-result-panel");
  // The buttons are told apart by position, and the second is skipped. Locators are looked up at
  // each use, so totals can be tapped now and read again after its text has changed to "3".
  const [filters, , totals, clear] = [0, 1, 2, 3].map((index) => panel.getByRole("button").nth(index));
  expect(await filters?.innerText()).toBe("2");
  await filters?.tap();
  await panel.getByText("Records found").tap();
  await totals?.tap();
  await page.getByText("Calls").waitFor();
  expect(await totals?.innerText()).toBe("3");
  // The three rows account for the "3" on the button. The number of calls is left open, while a
  // total without a value has to appear as a dash.
  expect(await page.locator(".qv-summaries-panel").innerText()).toMatch(/Contacts\s+240\s+Calls\s+[\d,]+\s+Visits\s+-/);
  await clear?.tap();
  await page.getByPlaceholder("Search").waitFor();
  // Clearing takes away the filters but leaves the totals switched on, so the button beside the
  // search still carries their number.
  expect(await button("Totals 3").isVisible()).toBe(true);
  // The log follows the order of the taps: filters, title, totals, clear.
  expect(await run("events")).toEqual([
    "extendedfiltersselect",
    "resultpaneltitletap",
    "summarybuttontap",
    "resultpanelclearbuttontap",
  ]);
});

test("a search that goes on narrowing the list stays in sight among what is chosen", async () => {
  const search = page.getByPlaceholder("Search");
  await search.fill("mei");
  await search.press("Enter");
  await run(`void (() => {
    const filters = Quovane.Filter.create({
      type: Quovane.FilterTypes.Group,
      subfilters: [{ property: "JobTitle", value: "S" }],
    });
    view.fire("extendedfilterschange", view, filters, { JobTitle: "S" });
  })()`);
  await page.getByText("Records found: ").waitFor();
  // In the test before, the search was empty and gave way to the panel. Here it holds "mei", so it
  // has to remain with its text.
  expect([await search.isVisible(), await search.inputValue()]).toEqual([true, "mei"]);
  expect(await page.locator(".qv-extended-filter-button").filter({ visible: true }).count()).toBe(1);
});

/** What scripts replace most of a list page: how it reads, and all of its folders, totals and counts. */
const replaceable =
  `loadData computeUseCache loadStore shouldShowData loadLookups getStore onBeforeLoadStore onStoreLoad
  getQueryConfig getGridTitle getFilters getExtendedFilters getFilterPanelFilters getQueryFilters setMasked
  onFilterChange setExtendedFilters applyExtendedFilters saveExtendedFiltersProfileData trackAnalyticsEvent
  updateResultPanel hasExtendedFilters updateTotalCount getTotalCount getTotalCountStore
  initializeFolderFilters hasFolderFilters getFolderFilters saveFolderProfileData showFolders addFoldersList getFoldersStore
  loadFoldersListStore getFolderDataConfigFromRecord getRecordFromFolderDataConfig onFoldersPickerListItemChanged
  onFoldersStoreLoad getSummariesConfigs getSummariesCount getSummariesQueryFilters getSummariesValues updateSummaries
  showSummariesPanel saveSummariesProfileData`.split(/\s+/);

test("whatever the user does, the page calls the operations that scripts may replace, in their order", async () => {
  // Each listed method is wrapped on the prototype, keeping its this, arguments and result. The
  // name is logged before the call, so a method comes ahead of those it calls itself. The two
  // answers fixed to true keep the expected order from depending on the connection or the service.
  await run(`void (() => {
    Quovane.Connection.isOnline = () => true;
    controller.isDataServiceSupported = () => true;
    const operations = Quovane.controller.BaseGridPage.prototype;
    for (const name of ${JSON.stringify(replaceable)}) {
      const operation = operations[name];
      operations[name] = function (...args) {
        events.push(name);
        return operation.apply(this, args);
      };
    }
  })()`);
  const search = async (text: string) => {
    await page.getByPlaceholder("Search").fill(text);
    await page.getByPlaceholder("Search").press("Enter");
  };
  const chooseFilter = `void (() => {
    const filter = Quovane.Filter.create({ property: "Name", value: "Mei" });
    const filters = Quovane.Filter.create({ type: Quovane.FilterTypes.Group, subfilters: [filter] });
    view.fire("extendedfilterschange", view, filters, { Name: "Mei" });
  })()`;
  const results = page.locator(".qv-filters-result-panel");

  // These fragments are sequences that recur, built from one another. For example, ask has 8 names
  // and read puts 6 before them, making 14; with onFilterChange, loadData and the 3 of show, a
  // search expects 19 calls.
  const filters = "getFilters getExtendedFilters getFilterPanelFilters";
  const folder = "getQueryFilters getFolderFilters";
  const ask = `onBeforeLoadStore ${filters} getQueryConfig ${folder} hasExtendedFilters`;
  const read = `computeUseCache loadStore setMasked shouldShowData loadLookups getStore ${ask}`;
  const show = "onStoreLoad getGridTitle setMasked";
  const fillFolders = "getFoldersStore onFoldersPickerListItemChanged loadFoldersListStore onFoldersStoreLoad";
  const panel = "updateResultPanel hasExtendedFilters hasFolderFilters";
  const count = `updateTotalCount getTotalCount getQueryConfig getTotalCountStore getStore ${filters} ${folder}`;
  const total = `getSummariesValues getStore getSummariesQueryFilters ${filters} ${folder} shouldShowData`;
  // The order of the steps matters, since each starts from the state the last one left: a folder
  // is chosen before it is seen among the others, and totals are on before the filter, which
  // therefore has to update them. Scrolling expects no loadData or loadStore, only the query being
  // put together and the result arriving.
  const steps: [step: string, does: () => Promise<unknown>, calls: string][] = [
    ["search", () => search("a"), `onFilterChange loadData ${read} ${show}`],
    ["search no more", () => search(""), `onFilterChange loadData ${read} ${show}`],
    ["scroll", () => run("void view.getScroller().scrollTo(0, 100000)"), `${ask} onStoreLoad getGridTitle`],
    ["open the folders", () => button("Folders").tap(), `showFolders addFoldersList ${fillFolders}`],
    [
      "choose one",
      () => page.getByText("Everybody").tap(),
      `getFolderDataConfigFromRecord initializeFolderFilters setMasked setMasked ${panel} getSummariesCount loadData
      saveFolderProfileData ${read} ${show}`,
    ],
    [
      "see it among the others",
      () => results.getByText("Everybody").tap(),
      `hasFolderFilters showFolders getRecordFromFolderDataConfig addFoldersList ${fillFolders}
      getRecordFromFolderDataConfig`,
    ],
    [
      "choose none",
      () => page.getByRole("dialog").getByRole("button", { name: "Reset" }).tap(),
      `initializeFolderFilters ${panel} loadData saveFolderProfileData ${read} ${show}`,
    ],
    [
      "switch totals on",
      () => button("Totals").tap(),
      `showSummariesPanel getSummariesCount getSummariesConfigs updateSummaries ${total} saveSummariesProfileData`,
    ],
    [
      "filter",
      () => run(chooseFilter),
      `setExtendedFilters applyExtendedFilters ${panel} getSummariesCount getSummariesConfigs loadData
      saveExtendedFiltersProfileData trackAnalyticsEvent ${read} hasFolderFilters ${count} updateSummaries ${total} ${show}`,
    ],
    [
      "clear all",
      () => results.getByRole("button").last().tap(),
      `setExtendedFilters ${panel} loadData saveExtendedFiltersProfileData saveFolderProfileData ${read}
      updateSummaries ${total} ${show}`,
    ],
    ["switch totals off", () => button("Totals 3").tap(), "showSummariesPanel saveSummariesProfileData"],
  ];
  for (const [step, does, calls] of steps) {
    await does();
    // Calls that come late must be in the log before it is emptied, or they would count towards
    // the next step.
    await settle();
    // splice(0) returns the log and empties it for the next step. The step's name stands in both
    // arrays so that a failure shows where it happened.
    expect([step, ...(await run("events.splice(0)"))]).toEqual([step, ...calls.split(/\s+/)]);
  }
});

test.each([
  [
    "what it needs can't be read",
    "loadLookups",
    "(success, failure) => failure(new Quovane.Exception({ message: 'No' }))",
  ],
  ["its configuration is broken", "getQueryConfig", "() => { throw new TypeError('No'); }"],
  ["and what shows the records is no list", "getQueryConfig", "() => { throw new TypeError('No'); }", ".qv-absence"],
])(
  "a section whose first reading fails says why, and reads when the user tries again: %s",
  async (_case, name, fails, place = ".x-list-foot") => {
    // Without a list there is no foot to hold the message, so it is expected in the place named by
    // the last case. This has to be set before launch.
    if (place !== ".x-list-foot") await run("void (view.getList = () => null)");
    // The failing function becomes a property of the controller itself and hides the inherited
    // method. Clearing the store leaves no records from the earlier reading, so launch has to read
    // from nothing.
    await run(`void (controller.${name} = ${fails}, controller.getStore().clearData(), controller.launch())`);
    // The failure is also announced in a message, which is closed first; the text in the page has
    // to outlast it.
    await button("OK").tap();
    await settle();
    expect(await page.locator(`.x-grid-page ${place}`).innerText()).toMatch(/^No\s+Try again$/);
    // Deleting the property uncovers the inherited method, so the next try can succeed.
    await run(`delete controller.${name}`);
    await button("Try again").tap();
    await expect.poll(first).toBe("Andrea Lindqvist");
    expect(await button("Try again").count()).toBe(0);
  },
);

describe("pulled down", () => {
  // The vertical position of the first row tells how far the list has been pulled. It is 0 when
  // the row has no box.
  const top = async () => (await page.locator(".x-list-item").first().boundingBox())?.y ?? 0;
  const state = () =>
    run("document.querySelector('.qv-pullrefresh-wrap').className.match(/refresh-(pull|release|l.*)/)[1]");

  test("the list is read anew when it is let go far enough, and once", async () => {
    // Reads are held back: each is stored in events as a function, and nothing loads until that
    // function is called. Functions can't be sent to the test, so only events.length is asked for.
    await run(`void (() => {
      const store = controller.getStore();
      const { read } = store.getProxy();
      store.getProxy().read = (...args) => void events.push(() => read.apply(store.getProxy(), args));
    })()`);
    const rest = await top();
    // The finger goes from 300 to 320 and then down by the distance: pull(60) ends at 380, too
    // short to read, and pull(200) at 520, far enough.
    const pull = (distance: number) => drag(page, [180, 300], [180, 320], [180, 320 + distance]);
    await pull(60);
    await settle();
    expect([await run("events.length"), await state(), await top()]).toEqual([0, "pull", rest]);
    // The second pull comes while the first read is still held back, so the number of reads must
    // stay 1.
    for (const _ of [1, 2]) {
      await pull(200);
      await settle();
      expect([await run("events.length"), await state()]).toEqual([1, "loading"]);
      expect(await top()).toBeGreaterThan(rest + 40);
    }
    // On its way back the list leaves a gap above its first row, in which there are no others.
    const gap = await run(`(async () => {
      const rows = document.querySelector(".x-list > .x-inner");
      const seen = new Set();
      events.pop()();
      while (rows.matches(".x-scroll-pulled")) {
        seen.add(getComputedStyle(rows).backgroundImage);
        await new Promise(requestAnimationFrame);
      }
      return [...seen];
    })()`);
    // Exactly one value, "none", also proves that at least one frame was looked at on the way
    // back; an empty list would fail.
    expect([gap, await state(), await top()]).toEqual([["none"], "pull", rest]);
  });

  test("a read that fails says so, and the spinner goes", async () => {
    // The replaced read reports its error through the operation and calls back at once. Logging
    // the exception's message instead of showing it keeps a dialog from opening.
    await run(`void (() => {
      Quovane.MessageBox.showException = (exception) => void events.push(exception.getMessage());
      controller.getStore().getProxy().read = (operation, callback, scope) => {
        operation.setError(Quovane.create("Quovane.ServerException", { message: "closed" }));
        callback.call(scope, operation);
      };
    })()`);
    await drag(page, [180, 300], [180, 320], [180, 600]);
    await expect.poll(() => run("events")).toContain("closed");
    await settle();
    expect(await state()).toBe("pull");
  });
});

test("a page's state is shown by a button, and explained until somebody touches another place", async () => {
  // The starting state is fixed because the button's class names both ends of the change, as in
  // default-to-dataloading.
  await run("void controller.setState('default')");
  await run("void view.stateButton.setState('dataloading')");
  expect(await button("Loading...").isVisible()).toBe(true);
  const classes = "[...view.stateButton.element.dom.classList].filter((name) => /dataloading/.test(name))";
  expect(await run(classes)).toEqual(["qv-state-dataloading-button", "qv-state-transform-default-to-dataloading"]);
  const explain = (message: string) =>
    run(`view.showStateInformationPanel(view.createStateInformationPanel("noconnection", { message: "${message}" }))`);
  await explain("One");
  await explain("Two");
  await settle();
  // A list of exactly one text shows that the second explanation took the place of the first.
  expect(await page.locator(".qv-state-information-panel").allInnerTexts()).toEqual([
    expect.stringMatching(/^Two\s+Close$/),
  ]);
  // A touch inside the explanation must leave it open; the one on the navigation panel further
  // down closes it.
  await page.getByText("Two").tap();
  await settle();
  expect(await page.getByText("Two").isVisible()).toBe(true);
  await page.locator(".x-navigation-panel").getByText("Contacts").tap();
  await settle();
  expect(await page.getByText("Two").isVisible()).toBe(false);
  await run("void controller.setState('none')");
  expect(await run("view.stateButton")).toBe(null);
});

test("a list whose rows can be changed is headed by the name of its first column, unless it has a title", async () => {
  // The model and store are defined once, then a view is built for each case and destroyed after
  // its title is read. Without a title the caption "Number" is used, not the column's name "Code";
  // an empty title counts as given and stays empty.
  const titles = await run(`(() => {
    Quovane.defineModel({ name: "Part", columns: [{ name: "Code", columnType: Quovane.ColumnTypes.string, caption: "Number" }] });
    Quovane.sdk.GridPage.setPrimaryColumn("Part", "Code");
    Quovane.define("Test.store.Parts", { extend: "Quovane.store.BaseStore", options: { model: "Part" } });
    const titleOf = (settings) => {
      const grid = { xtype: "qvlist", store: "Test.store.Parts", ...settings };
      const view = Quovane.create("Quovane.view.BaseEditGridPage", { grid });
      const { title } = view.grid;
      view.destroy();
      return title;
    };
    return [titleOf({}), titleOf({ title: "" })];
  })()`);
  expect(titles).toEqual(["Number", ""]);
});
