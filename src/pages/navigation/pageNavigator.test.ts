import { beforeEach, describe, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { asyncOperationsQueueManager as queues } from "#core/operations/asyncOperation";
import { Application } from "#screen/application";
import "#screen/controller";
import type { OperationConfig } from "#data/utilities/recordUtils";
import { define, override } from "#toolkit/classes/define";
import { environment } from "#toolkit/environment";
import type { PageSettings } from "../pageSettings";
import { pageCache } from "./pageCache";
import { PagePositions, pageHistory } from "./pageHistory";
import { PageHistoryItem } from "./pageHistoryItem";
import { pageNavigator as navigator } from "./pageNavigator";

/** What pages and the main page hear, in order. */
let steps: string[] = [];
/**
 * Reading empties the array, so a second call tells only what has happened since the first. Tests
 * use this both to look at steps and to throw away those of their preparation.
 */
const takeSteps = () => steps.splice(0).join(", ");
const device = { mode: "SinglePage", enabled: [] as string[] };

// The answer is looked up in `device` at each call, so a test can switch a feature on between two
// moves.
override("Quovane.Features", {
  isInitialized: () => true,
  getIsEnabled: (code: string) => device.enabled.includes(code),
});
define("Quovane.controller.MainPage", { extend: "Quovane.app.Controller", getViewMode: () => device.mode });
// The classes derived from this one differ in their statics. A class that brings no `isCacheable`
// of its own inherits the answer false, so its controller ends with its page.
define("Quovane.controller.BasePage", {
  extend: "Quovane.app.Controller",
  options: { pageId: null },
  inheritedStatics: { isCacheable: () => false },
  getName() {
    return this.self.pageName;
  },
  init() {
    steps.push(`make ${this.getName()}`);
  },
  // "again" stands for a controller that was still alive and is only seen once more; a launch,
  // which has to read data, goes without it.
  pageLoadComplete(isLaunch: boolean) {
    steps.push(`load ${this.getName()}${isLaunch ? "" : " again"}`);
  },
  launch() {
    steps.push(`launch ${this.getName()}`);
  },
  pageUnloadComplete(isRemoved: boolean) {
    steps.push(`${isRemoved ? "close" : "leave"} ${this.getName()}`);
  },
  refreshDirtyData(config?: { action: string }) {
    steps.push(`refresh ${this.getName()} after ${config?.action}`);
  },
  // "end" is the controller's destruction and comes apart from "close" or "leave", which only tell
  // that the page went off. On the way back from a record the list loads between the two: "close
  // Record, load List again, end Record".
  destroy() {
    steps.push(`end ${this.getName()}`);
    this.callBase();
  },
});
define("Quovane.view.TestPage", { extend: "Quovane.Evented", isPainted: () => true });

const names = ["List", "Record", "Edit", "Details"];
for (const pageName of names) {
  // Record alone says that it may be kept. The cases below expect it to be ended all the same
  // unless `keep` has run, so both the class and the feature have to agree.
  const isCacheable = () => pageName === "Record";
  define(`Quovane.controller.Test${pageName}`, {
    extend: "Quovane.controller.BasePage",
    statics: { pageName, isCacheable },
  });
}

/** Stands for the view of the main page: shows at once, or slides until it is told that the page has come. */
let slide: (() => void)[] | null;
/**
 * Calls the oldest callback that still waits. With `slide` null or empty it does nothing, so
 * calling it too often does no harm.
 */
const arrive = () => slide?.shift()?.();
// A base page comes as a string, any other as its view, whose name is found through the cache.
// Without `slide` the callback runs within the move, so all that waits for the page is already in
// `steps` when the move returns.
navigator.on("navigate", (target, direction, callback, scope, { navigateForward, hasSplitPage }) => {
  const name = typeof target === "string" ? target : names.find((name) => pageCache.getItem(name)?.view === target);
  // A null direction and a missing split page add no word. Back with direction "right" and a split
  // page gives "show List back right beside".
  const way = [navigateForward ? "" : " back", direction && ` ${direction}`, hasSplitPage && " beside"];
  steps.push(`show ${name}${way.filter(Boolean).join("")}`);
  if (slide) slide.push(() => callback.call(scope));
  else callback.call(scope);
});

/**
 * Position 1 makes List and Details lists, to which the pages opened after them belong. `config`
 * is spread last and could override that.
 */
function open(pageSchemaName: string, config: PageSettings = {}): void {
  const pagePosition = ["List", "Details"].includes(pageSchemaName) ? 1 : undefined;
  navigator.forward({ pageSchemaName, pagePosition, ...config });
}
const opened = () => navigator.getAllHistoryItems().map(({ pageSchemaName }) => pageSchemaName);

// The cache is emptied before the pages are added, so every entry is a new one without controller
// or view. `steps` comes last and drops whatever the preparation wrote.
beforeEach(() => {
  slide = null;
  Object.assign(device, { mode: "SinglePage", enabled: [] });
  Application.create({ controllers: ["MainPage"] });
  queues.clear();
  pageHistory.removeAll();
  pageCache.clear();
  for (const name of names) {
    pageCache.addItem(name, { controllerName: `Quovane.controller.Test${name}`, viewXClass: "Quovane.view.TestPage" });
  }
  steps = [];
});

/**
 * The three ways to open differ in what they end: a start page ends all others, a start record
 * those after the current list, and `link` none, so that the history can hold Record twice.
 */
const list = () => open("List", { isStartPage: true });
const record = () => open("Record", { isStartRecord: true });
const link = () => open("Record");
const edit = () => open("Edit");
/** The records that belong to one, on the page of the section's own list. */
const details = () => open("List");
const back = () => navigator.backward();
const base = () => navigator.setActiveBasePage("offline");
const keep = () => void device.enabled.push("UseMobilePageCache");
/**
 * Going back to a record then shows two pages: first its list, which slides in from the right and
 * is marked as "beside", then the record without a direction.
 */
const dual = () => void Object.assign(device, { mode: "DualPage" });

// Each row holds a name, the moves, the steps of the last move and the pages left open. Take list,
// record, edit, record: the pages after List are Record and Edit. Record is alive but not kept, so
// it is left and ended first to make room for its new opening; Edit is closed, but ended only
// after the new Record is shown.
test.each<[string, (() => void)[], string, string]>([
  ["the first page", [list], "make List, load List, launch List, show List left", "List"],
  ["back from the only page", [list, back], "", "List"],
  [
    "a record of the list",
    [list, record],
    "leave List, make Record, load Record, launch Record, show Record left",
    "List Record",
  ],
  [
    "back to the list, which is as it was",
    [list, record, back],
    "show List back right, close Record, load List again, end Record",
    "List",
  ],
  [
    "another record in place of all after the list",
    [list, record, edit, record],
    "leave Record, end Record, close Edit, make Record, load Record, launch Record, show Record left, end Edit",
    "List Record",
  ],
  [
    "another section in place of all",
    [list, record, edit, list],
    "leave List, end List, close Record, close Edit, make List, load List, launch List, show List left, end Record, end Edit",
    "List",
  ],
  [
    "the same page again",
    [list, record, link],
    "leave Record, end Record, make Record, load Record, launch Record, show Record",
    "List Record Record",
  ],
  [
    "back to the same page",
    [list, record, link, back],
    "close Record, end Record, make Record, show Record back, load Record, launch Record",
    "List Record",
  ],
  [
    "the same page further back",
    [list, record, details],
    "leave List, end List, leave Record, make List, load List, launch List, show List left",
    "List Record List",
  ],
  [
    "back to a page that gave way meanwhile",
    [list, record, details, back, back],
    "make List, show List back right, close Record, load List, launch List, end Record",
    "List",
  ],
  [
    "back to a record beside its list",
    [dual, list, record, edit, back],
    "show List back right beside, close Edit, load List again, end Edit, show Record back, load Record again",
    "List Record",
  ],
  [
    "a kept page for another record",
    [keep, list, record, back, record],
    "leave List, load Record, launch Record, show Record left",
    "List Record",
  ],
  [
    "a kept page twice",
    [keep, list, record, link],
    "leave Record, load Record, launch Record, show Record",
    "List Record Record",
  ],
  [
    "back to a kept page",
    [keep, list, record, link, back],
    "close Record, show Record back, load Record, launch Record",
    "List Record",
  ],
  ["a base page", [list, record, base], "show offline right, close List, close Record, end List, end Record", ""],
])("%s", (_case, moves, expected, left) => {
  // All moves but the last are preparation, and their steps are thrown away. `keep` and `dual`
  // stand among the moves because they have to work before the first page opens.
  for (const move of moves.slice(0, -1)) move();
  takeSteps();
  moves.at(-1)?.();
  expect([takeSteps(), opened().join(" ")]).toEqual([expected, left]);
});

describe("while a page is sliding", () => {
  // Runs after the outer preparation, which has set `slide` to null, so from here on pages wait
  // for `arrive`.
  beforeEach(() => {
    slide = [];
  });

  test("the next way begins where that one ends, and a late end of its animation changes nothing", () => {
    for (const move of [list, record, back, record]) move();
    expect(opened()).toEqual(["List", "Record"]);
    // Nothing has arrived yet, but the second opening of Record must first finish the way back:
    // the old Record is closed and ended before the new one is made.
    expect(takeSteps()).toMatch(
      /close Record, load List again, end Record, leave List, make Record.*show Record left$/,
    );
    // The four moves have left four callbacks. If a late one ran its steps again, "end Record"
    // would destroy the page that is open now; that the cache entry isn't empty shows that it
    // lives.
    for (let pages = 0; pages < 4; pages++) arrive();
    expect([takeSteps(), pageCache.isEmpty("Record")]).toEqual(["", false]);
  });

  test("pages that only wait to close don't count any more", () => {
    for (const move of [list, record]) move();
    const [section, opening] = pageHistory.getAllItems();
    expect([section, opening].map((item) => navigator.isPresent(item))).toEqual([false, true]);
    // The closing of Record waits for the slide, yet the navigator must already answer as if
    // Record were gone and List were the present page.
    back();
    expect([section, opening].map((item) => navigator.isPresent(item))).toEqual([true, false]);
    expect(navigator.getChildrenHistoryItems()).toEqual([]);
    base();
    expect(navigator.getIsPageLoaded("List")).toBe(false);
    list();
    // This is the callback of the very first opening, overtaken by four later moves; it mustn't
    // touch the list opened last.
    arrive();
    expect(opened()).toEqual(["List"]);
  });
});

test("what a page asks for while it is being opened comes after that; one that fails to close is left all the same", () => {
  list();
  const failed = vi.spyOn(environment, "reportUncaught").mockImplementation(() => {});
  const unload = () => {
    throw new Error("broken");
  };
  // The cache knows the controller by its class name, so defining that name again before the page
  // opens is enough to have the new class used.
  define("Quovane.controller.TestDetails", {
    extend: "Quovane.controller.BasePage",
    statics: { pageName: "Details" },
    // Edit is asked for in the middle of opening Details, but "show Details" must still come
    // before "make Edit". Edit's opening then makes Details leave, which throws; the error is
    // reported once and Edit opens nevertheless.
    launch: () => edit(),
    pageUnloadComplete: unload,
  });
  takeSteps();
  open("Details");
  expect(takeSteps()).toBe(
    "leave List, make Details, load Details, show Details left, make Edit, load Edit, launch Edit, show Edit left",
  );
  expect(failed).toHaveBeenCalledOnce();
  failed.mockRestore();
});

test("a page that fails as it opens is told of, and isn't shown; one that was there before stays", async () => {
  const heard: unknown[] = [];
  const hear = ({ pageSchemaName }: PageHistoryItem, error: Error) => heard.push([pageSchemaName, error.message]);
  navigator.on("pagefailed", hear);
  const report = vi.spyOn(environment, "reportUncaught").mockImplementation(() => {});
  const openBroken = (operations: object) => {
    define("Quovane.controller.TestDetails", {
      extend: "Quovane.controller.BasePage",
      statics: { pageName: "Details" },
      ...operations,
    });
    takeSteps();
    open("Details");
    return takeSteps();
  };
  const fail = () => {
    throw new Error("broken");
  };
  const failed = ["Details", "broken"];
  // Each of these throws before the page would be shown. The opening stays in the history as the
  // present page, so that `back` leads from it to the list as usual.
  for (const operation of ["init", "pageLoadComplete", "launch"]) {
    list();
    expect(openBroken({ [operation]: fail })).not.toContain("show Details");
    expect([heard.splice(0), navigator.isPresent(pageHistory.getAllItems().at(-1))]).toEqual([[failed], true]);
    back();
    expect(opened()).toEqual(["List"]);
  }
  // A rejected promise is known only after the page was shown, so here the failure has to be
  // waited for.
  expect(openBroken({ launch: async () => fail() })).toContain("show Details");
  await expect.poll(() => heard.splice(0)).toEqual([failed]);

  // Throws only when `isLaunch` is false, that is on the way back from Edit. Such a failure goes
  // to `reportUncaught` and not to "pagefailed". The count of 1 covers the whole test, so the four
  // failed openings before weren't reported there.
  openBroken({ pageLoadComplete: (isLaunch: boolean) => isLaunch || fail() });
  edit();
  back();
  expect([heard, report.mock.calls.length, opened().at(-1)]).toEqual([[], 1, "Details"]);
  navigator.un("pagefailed", hear);
  report.mockRestore();
});

test("while work has no keys, each page has a queue, which ends with the page or when the same page takes its place", () => {
  const isLive = () => navigator.getAllHistoryItems().map(({ rawConfig }) => queues.contains(rawConfig.asyncQueueId));
  const queueOf = () => navigator.getAllHistoryItems().at(-1)?.rawConfig.asyncQueueId;
  for (const move of [list, record, edit]) move();
  const first = queueOf();
  expect([queues.getCurrentQueueId(), isLive()]).toEqual([first, [true, true, true]]);
  slide = [];
  back();
  const [, before] = navigator.getAllHistoryItems();
  // The queue of the page returned to is the current one before that page has arrived, so what it
  // starts while sliding in doesn't land in the queue that is about to end.
  expect(queues.getCurrentQueueId()).toBe(before?.rawConfig.asyncQueueId);
  arrive();
  slide = null;
  expect([queues.contains(first), isLive()]).toEqual([false, [true, true]]);
  link();
  // The second Record takes over the page of the first, whose queue ends though its opening stays
  // in the history. Going back gives the first one a queue again.
  expect(isLive()).toEqual([true, false, true]);
  const second = queueOf();
  back();
  expect([queues.contains(second), isLive()]).toEqual([false, [true, true]]);
  list();
  expect(queues.queues).toEqual([queueOf()]);

  // With this feature on, the record gets no queue: the one that remains is the list's.
  device.enabled.push("UseMobileQueryCancellation");
  record();
  expect([queues.queues.length, queueOf()]).toEqual([1, undefined]);
});

describe("after a save", () => {
  const saved = { action: "update" } as OperationConfig;
  beforeEach(() => {
    for (const move of [list, record, edit]) move();
    takeSteps();
  });

  test("earlier pages refresh when they are next seen, or at once", () => {
    navigator.markPreviousPagesAsDirty(saved);
    expect(takeSteps()).toBe("");
    back();
    // The lookahead forbids a second refresh after the page has loaded again.
    expect(takeSteps()).toMatch(/refresh Record after update.*load Record again(?!.*refresh)/);
    link();
    back();
    expect(takeSteps()).not.toContain("refresh");

    navigator.refreshPreviousPages(saved);
    // The four calls give three refreshes: `false` has List refresh without an action, and an
    // opening that isn't in the history leads to none.
    navigator.refreshPreviousPages(false);
    navigator.refreshPreviousPages(saved, PageHistoryItem.create());
    navigator.refreshLastPage(saved);
    expect(takeSteps()).toBe("refresh List after update, refresh List after undefined, refresh Record after update");
  });

  test("a page that shows another record by now isn't refreshed in the place of one further back", () => {
    // The history is now List, Record, Edit, Record, and both records share one controller, which
    // serves the last. Refreshing it for the earlier opening would hit the wrong record, so just
    // List and Edit are expected.
    link();
    takeSteps();
    navigator.refreshPreviousPages(saved);
    expect(takeSteps()).toBe("refresh List after update, refresh Edit after update");
  });

  test("a page reads them while it slides in", () => {
    navigator.markPreviousPagesAsDirty(saved);
    slide = [];
    back();
    expect(takeSteps()).toBe("show Record back right, refresh Record after update");
    arrive();
    expect(takeSteps()).not.toContain("refresh");
  });

  test("a page that has to load its data anyway isn't refreshed besides", () => {
    link();
    navigator.markPreviousPagesAsDirty(saved);
    back();
    takeSteps();
    // The first way back led to Edit. This one leads to the earlier Record, whose controller was
    // ended by the later opening; the new one launches and reads its data anyway.
    back();
    expect(takeSteps()).toMatch(/launch Record(?!.*refresh)/);
  });
});

test("an opening belongs to the list it came from, and shares that list's detail", () => {
  const [section, detail] = [{ modelName: "Account" }, { detailConfig: { name: "Contacts" } }];
  const [grid, preview, contacts, contact] = [
    { ...section, pagePosition: 1 },
    { ...detail },
    { ...detail, pagePosition: 1 },
    {},
  ].map((config) => pageHistory.add(config)) as [PageHistoryItem, PageHistoryItem, PageHistoryItem, PageHistoryItem];
  expect([grid.parent, preview.parent, contacts.parent, contact.parent]).toEqual([null, grid, grid, contacts]);
  // A page that isn't a list asks its parent, so the detail in its own configuration doesn't
  // count; the grid has none.
  expect(preview.getDetailConfig()).toBeUndefined();
  expect([contacts, contact].map((item) => item.getDetailConfig())).toEqual([detail.detailConfig, detail.detailConfig]);
  // The name is sought up the parents: from contact to contacts to grid, which has no parent and
  // gives its own.
  expect(contact.getModuleModelName()).toBe("Account");
  expect(pageHistory.createItem({ isStartPage: true }).parent).toBeNull();
  expect(pageHistory.getItemByPosition(PagePositions.Previous)).toBe(contacts);
  expect(pageHistory.getNextItems(contacts)).toEqual([contact]);
  expect(pageHistory.getNextItems(PageHistoryItem.create())).toHaveLength(4);
});

test("a page keeps its place in the cache until it is to be made of other classes", () => {
  const error = vi.spyOn(logger, "error").mockImplementation(() => {});
  const classes = { controllerName: "A", viewXClass: "B" };
  const item = pageCache.addItem("Notes", classes);
  expect(pageCache.addItem("Notes", { ...classes })).toBe(item);
  expect(error).not.toHaveBeenCalled();
  // `viewXType` is present on one side only, which is enough for the two to differ: the entry is
  // replaced and the replacement logged.
  pageCache.addItem("Notes", { ...classes, viewXType: "C" });
  expect([pageCache.getItem("Notes")?.viewXType, error.mock.calls]).toEqual([
    "C",
    [[expect.objectContaining({ message: "Page cache config was replaced" })]],
  ]);
  error.mockRestore();
});
