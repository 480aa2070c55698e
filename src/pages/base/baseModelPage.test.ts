/*
 * Drives a small subclass of BaseModelPage through launching, failing, choosing actions, offline
 * export and usage events, with the router, message box and lookup cache replaced by recorders.
 * The page's overrides and the replaced services push words into the shared `steps`, so its order
 * shows which path a launch took. Lookup requests collect in `lookups` and stay unanswered until a
 * test calls one of their callbacks, which holds a launch at a chosen point. The recorders, the
 * page history and the model configuration outlive a page, so they are reset before each test.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { NoInternetConnectionException } from "#core/failures/exceptions";
import { performanceCounter } from "#core/usage/performanceCounter";
import { ColumnTypes } from "#core/vocabulary/enums";
import { ChangeModes, ViewModes } from "#core/vocabulary/pages";
import { EventManager } from "#data/models/eventManager";
import { defineModel } from "#data/models/modelFactory";
import { QueryConfig } from "#data/queries/queryConfig";
import { router } from "#device/router/router";
import { Application } from "#screen/application";
import { actions } from "#sdk/actions";
import { recordPage } from "#sdk/recordPage";
import { section } from "#sdk/section";
import { applicationConfig } from "#structure/applicationConfig";
import { syncManager } from "#sync/queue/syncManager";
import { define, override } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import { Evented } from "#toolkit/events";
import { TestClock } from "../../../tests/clock";
import { pageHistory } from "../navigation/pageHistory";
import type { PageSettings } from "../pageSettings";
import { BaseModelPage } from "./baseModelPage";

/** What the device and the server would do. */
let steps: string[];
/**
 * Codes of the features that count as switched on; the override below reads the current array at
 * each call.
 */
let enabled: string[];
let lookups: { modelNames: string[]; success(): void; failure(exception: object): void; cancelled(): void }[];
define("Quovane.controller.MainPage", { extend: "Quovane.app.Controller", getViewMode: () => ViewModes.SinglePage });
override("Quovane.Features", {
  isInitialized: () => true,
  getIsEnabled: (code: string) => enabled.includes(code),
});
// Only records the request. A launch waits here until the test calls `success` or `failure`
// itself.
override("Quovane.LookupCache", { load: (config: (typeof lookups)[0]) => void lookups.push(config) });
define("Quovane.MessageBox", {
  singleton: true,
  showMessage: () => {},
  // Closes at once, as if the user had read the message, so the page's way back runs
  // synchronously.
  showException: (_exception: object, _callback: unknown, _ok: unknown, close?: () => void) => {
    steps.push("error");
    close?.();
  },
});

const id = { name: "Id", columnType: ColumnTypes.guid };
const kind = { name: "Kind", columnType: ColumnTypes.lookup, modelName: "VisitKind" };
/**
 * The `Kind` column is what makes a launch ask for the `VisitKind` lookup first.
 */
const Visit = defineModel({ name: "Visit", columns: [id, kind] });
defineModel({ name: "VisitNote", columns: [id] });
// Names that count as simple lookups. `Contact` is absent, so it is filtered out when a model
// requires it.
root.SysLookup = ["VisitKind", "City"];

@published("Quovane.controller.Visits")
class Visits extends BaseModelPage {
  static override Model = Visit;
  /** What the page's view would show. */
  shown: unknown[] = [];

  override initializeQueryConfig(): void {
    steps.push("query");
  }

  /**
   * Replaces the base method without calling it, so "cache" marks the step between the query
   * configuration and the lookups.
   */
  override async computeUseCache(): Promise<void> {
    steps.push("cache");
  }

  /**
   * Leaves out the base's loadData, which would call computeUseCache again and add a second
   * "cache".
   */
  override async loadData(): Promise<void> {
    steps.push("data");
  }

  override getCustomActions() {
    return [this.getAddAction()];
  }

  override setViewActions(shown: readonly { name: string | null }[]): void {
    this.shown = shown.map(({ name }) => name);
  }
}

/**
 * Has just the two things on which initializeView listens: the view itself and its element.
 */
class View extends Evented {
  element = Evented.create();
}

function openVisits(config: PageSettings = {}): Visits {
  const page = Visits.create();
  // The history item holds the settings, and the page finds them through its `pageId`; without one
  // it would count as closed.
  page.pageId = pageHistory.add(config).id;
  return page;
}

beforeEach(() => {
  steps = [];
  lookups = [];
  enabled = [];
  pageHistory.removeAll();
  applicationConfig.clear();
  Application.create({ controllers: ["MainPage"] });
  vi.spyOn(router, "back").mockImplementation(() => void steps.push("back"));
});

describe("launching", () => {
  test("lookups are loaded once, and then the data each time", async () => {
    Object.assign(applicationConfig.getModelConfig("Visit"), { RequiredModels: ["Contact", "City"] });
    const page = openVisits();
    const launched = page.launch();
    // initializeQueryConfig runs before the first await in launch, so "query" is there
    // synchronously and "cache" is not.
    expect(steps).toEqual(["query"]);
    await vi.waitFor(() => expect(lookups[0]?.modelNames).toEqual(["VisitKind"]));
    lookups[0]?.success();
    // The required models are asked for only after the model's own lookups have succeeded. Of
    // `Contact` and `City` only the latter is left.
    await vi.waitFor(() => expect(lookups[1]?.modelNames).toEqual(["City"]));
    lookups[1]?.success();
    await launched;
    await page.launch();
    // The second launch finds `areLookupsLoaded` set: the steps repeat, but the number of requests
    // stays at 2.
    expect([steps, lookups.length]).toEqual([["query", "cache", "data", "query", "cache", "data"], 2]);
  });

  test.each([
    ["a page whose lookups can't be read says so and is left", false, ["query", "cache", "error", "back"]],
    ["one that is closed by then is left only once", true, ["query", "cache", "error"]],
  ])("%s", async (_case, isClosed, expected) => {
    const page = openVisits();
    const launched = page.launch();
    await vi.waitFor(() => expect(lookups).toHaveLength(1));
    define("Quovane.MessageBox", {
      singleton: true,
      showMessage: () => {},
      showException: (_exception: object, _callback: unknown, _ok: unknown, close: () => void) => {
        steps.push("error");
        // Closes the page while its message is still open, so the callback that follows must not
        // go back a second time.
        if (isClosed) pageHistory.removeAll();
        close();
      },
    });
    lookups[0]?.failure({});
    // Accepts either outcome of the launch, since only the steps are compared.
    await Promise.allSettled([launched]);
    expect(steps).toEqual(expected);
  });

  test("what a script throws on the way is told to whoever opens the page", async () => {
    const page = openVisits();
    // Throws without calling `failure`, so launch doesn't take the error as told and rejects with
    // it. No "error" step appears.
    page.loadRequiredData = () => {
      throw new Error("broken");
    };
    await expect(page.launch()).rejects.toThrow("broken");
    expect(steps).toEqual(["query", "cache"]);
  });

  test("a page with two failures at once, whose messages go together, is left once", () => {
    const page = openVisits();
    const closing: (() => void)[] = [];
    const showException = (...[, , , close]: [object, unknown, unknown, () => void]) => closing.push(close);
    define("Quovane.MessageBox", { singleton: true, showException });
    // Both messages are open before either is closed. The two failures share the page's
    // `departures`, which lets just one of the closes lead back.
    for (const _ of [1, 2]) page.defaultExceptionHandler(NoInternetConnectionException.create());
    for (const close of closing) close();
    expect(steps).toEqual(["back"]);
  });

  test("a page that fails beneath another one leaves that alone, and reads anew when it is seen again", () => {
    const page = openVisits();
    const showException = (...[, , , close]: [object, unknown, unknown, () => void]) => close();
    define("Quovane.MessageBox", { singleton: true, showException });
    // Puts another page on top. Going back would now close that one, so the failed page is marked
    // as dirty instead.
    pageHistory.add({});
    page.defaultExceptionHandler(NoInternetConnectionException.create());
    expect([steps, page.getPageHistoryItem()?.isDirty]).toEqual([[], true]);
  });

  test.each(["success", "failure"] as const)(
    "a page that is left, or serves another record, before its lookups are there hears of no %s",
    async (answer) => {
      const page = openVisits();
      const launched = page.launch();
      await vi.waitFor(() => expect(lookups).toHaveLength(1));
      const first = page.pageId;
      page.pageId = pageHistory.add({}).id;
      // The user has come back, and the page reads all anew.
      page.pageId = first;
      lookups[0]?.success();
      // The lookup requests themselves go on, and the second one is made even with no required
      // models; only the launch waiting for them has ended.
      await vi.waitFor(() => expect(lookups).toHaveLength(2));
      lookups[1]?.[answer]({});
      await expect(launched).rejects.toThrow("without an answer");
      expect(steps).toEqual(["query", "cache"]);
    },
  );
});

test("a page offers what its section or detail allows, also when it was kept from another opening", () => {
  actions.add("Visit", { name: "edit", changeMode: ChangeModes.Update, isVisibleInGrid: true });
  actions.add("Visit", { name: "call" });
  const page = openVisits();
  // `call` lacks this setting and is dropped. The custom `add` action is added without the
  // condition.
  page.getActionManagerDefaultCondition = () => "isVisibleInGrid";
  page.initializeView(View.create() as never);
  expect(page.shown).toEqual(["edit", "add"]);

  const open = (config: PageSettings) => {
    page.pageId = pageHistory.add(config).id;
    // Passing true makes the page compare its change mode with the one its actions were chosen
    // for, and choose anew if they differ.
    page.pageLoadComplete(true);
    return page.shown;
  };
  expect(open({ pagePosition: 1, detailConfig: { changeMode: ChangeModes.Create } })).toEqual(["add"]);
  // An empty detail is still a detail, so the section isn't asked, and a missing mode allows
  // everything.
  expect(open({ pagePosition: 1, detailConfig: {} })).toEqual(["edit", "add"]);
  section.setChangeModes("Visit", [ChangeModes.Update]);
  expect(open({ isStartPage: true })).toEqual(["edit"]);
});

test("changes made offline are sent at once where that is switched on", () => {
  const runExport = vi.spyOn(syncManager, "runExport").mockImplementation(() => {});
  const save = (isLogged: boolean) => {
    const queryConfig = QueryConfig.create({ modelName: "Visit", isLogged });
    const success = () => steps.push("saved");
    EventManager.executeEventHandlers({ records: [Visit.create()], event: "Updated", queryConfig, success });
  };
  openVisits().initializeModelHandlers();
  save(true);
  // The feature was off when the handlers were initialized, so none was registered.
  expect(runExport).not.toHaveBeenCalled();
  enabled.push("UseMobileOfflineAutoExport");
  // Two pages register under the same name, `autoExport`, and one logged save must still export
  // once.
  for (let pages = 0; pages < 2; pages++) openVisits().initializeModelHandlers();
  save(true);
  // A save that isn't logged exports nothing, but the handler still answers, hence the third
  // "saved".
  save(false);
  expect([runExport.mock.calls, steps]).toEqual([[[{}, { priority: 10 }]], ["saved", "saved", "saved"]]);
  runExport.mockRestore();
});

test("events tell which page it was, how it was opened and how long that took", () => {
  const clock = new TestClock();
  const restore = clock.install();
  const page = openVisits({ type: "Grid", isForward: true, counterKey: "way", pagePosition: 1, detailConfig: {} });
  performanceCounter.start("way");
  clock.time += 30;
  performanceCounter.start(page.getLoadDataCounterKey());
  // The page counter has run 30 + 20 = 50 by now, the data counter only the last 20.
  clock.time += 20;
  const common = { PageClassName: "Quovane.controller.Visits", PageModelName: "Visit", TargetName: "DetailGrid" };
  expect(page.getAnalyticsEventProperties()).toEqual({
    eventName: "Open",
    properties: { ...common, IsForward: true, LoadPageDuration: 50, LoadDataDuration: 20 },
  });
  // Durations and `IsForward` belong to "Open" and are missing here. Given properties are spread
  // last, so "row" replaces "DetailGrid".
  const tap = page.getAnalyticsEventProperties({ eventName: "Tap", properties: { TargetName: "row" } });
  expect(tap.properties).toEqual({ ...common, TargetName: "row" });
  restore();
});

test("the details on a record page are the model's associations", () => {
  // Names no model, so addModelAssociations skips it and only `Notes` becomes an association.
  recordPage.addColumnSet("Visit", { name: "main", isPrimary: true }, []);
  const set = { name: "Notes", modelName: "VisitNote", primaryKey: "Id", foreignKey: "Visit" };
  recordPage.addEmbeddedDetail("Visit", set, []);
  openVisits().addModelAssociations();
  expect(Visit.getAssociations().getRange()).toMatchObject([{ name: "Notes", primaryKey: "Id", foreignKey: "Visit" }]);
});
