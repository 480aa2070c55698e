/*
 * Checks a page controller without a real view: when it offers a way back, what it hands to an
 * action, what it puts in the picker's store, and how it chooses its title and its way to refresh.
 * The view mode and the recorded analytics events sit in module variables, which the classes set
 * up here read or fill, so they are reset before each test along with the page history.
 */
import { beforeEach, expect, test } from "vitest";
import { ViewModes } from "#core/vocabulary/pages";
import { BaseModel } from "#data/models/baseModel";
import type { OperationConfig } from "#data/utilities/recordUtils";
import { Application } from "#screen/application";
import { define, override } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";
import type { ActionSettings } from "../actions/action";
import { pageHistory } from "../navigation/pageHistory";
import type { PageSettings } from "../pageSettings";
import { BasePage } from "./basePage";
import type { ActionsRequest, BasePageView } from "./basePageView";

/**
 * Read by the main controller at each call, so a test can change the view mode halfway and ask the
 * same page again.
 */
let mode: string;
const events: unknown[] = [];
override("Quovane.Analytics", { statics: { trackEvent: (event: unknown) => void events.push(event) } });
define("Quovane.controller.MainPage", { extend: "Quovane.app.Controller", getViewMode: () => mode });

@published("Quovane.controller.Notes")
class Notes extends BasePage {
  title = "";

  override getCustomTitle(): string {
    return this.title;
  }

  override getDefaultTitle(): string {
    return "Notes";
  }
}

beforeEach(() => {
  mode = ViewModes.SinglePage;
  // Emptied in place, because the analytics override keeps pushing to this same array.
  events.length = 0;
  pageHistory.removeAll();
  Application.create({ controllers: ["MainPage"] });
});

const list = { pagePosition: 1 };
const detail = { pagePosition: 1, detailConfig: {} };
// Each row opens its pages in order and the last one is judged. For a detail's record the parent
// has a detail config, so the way back is there alone but not side by side.
test.each<[boolean, boolean, string, PageSettings[]]>([
  [false, false, "a section", [{ ...list, isStartPage: true }]],
  [true, false, "a page that follows no list", [{}]],
  [true, true, "a record of a list", [list, {}]],
  [true, true, "the list of a detail", [list, {}, detail]],
  [true, false, "a record of a detail, beside whose list is the way back", [list, {}, detail, {}]],
])("there is a way back (alone: %s, side by side: %s) from %s", (isAlone, isBeside, _page, openings) => {
  const page = Notes.create();
  expect(page.checkIsBackButtonEnabled()).toBe(false);
  for (const opening of openings) page.pageId = pageHistory.add(opening).id;
  expect(page.checkIsBackButtonEnabled()).toBe(isAlone);
  mode = ViewModes.DualPage;
  expect(page.checkIsBackButtonEnabled()).toBe(isBeside);
});

test("an action gets the record it is about and a key for its work, and its choice is counted", () => {
  const page = Notes.create();
  const executed: unknown[] = [];
  page.onActionExecutionStart = ({ record, actionConfig }) => void executed.push(record, actionConfig);
  page.getActionManager().add({ name: "copy", useMask: false });
  const [given, touched] = [BaseModel.create(), BaseModel.create()];
  const action = { ...page.getActions()[0], record: touched } as ActionSettings;
  const own = { pageType: "Grid" };
  // The three calls settle on the given record, then on the action's own, then on none, since
  // neither the text nor the empty object is a BaseModel.
  page.onActionSelected(action, given, own);
  page.onActionSelected(action);
  page.onActionSelected({ ...action, record: "touched" }, {});
  const cancellationId = "action_Quovane.controller.Notes";
  expect(executed).toEqual([given, { ...own, cancellationId }, touched, { cancellationId }, null, { cancellationId }]);
  const properties = { PageClassName: "Quovane.controller.Notes", control: "action", value: "copy" };
  expect(events).toEqual(Array(3).fill({ eventName: "Tap", properties }));
});

test("the picker shows an action's own picture, or the first letter of its title", () => {
  const request: ActionsRequest = {
    actions: [
      { name: "map", title: "Map", iconCls: "x-icon-custom", icon: "data:,1" },
      { name: "sign", title: "Sign", iconCls: "x-action-word-icon", iconStyle: "color: red;" },
      { name: "bare", title: null, iconCls: "x-action-word-icon" },
    ],
  };
  // Making the store doesn't use the view, so an empty object will do.
  Notes.create().onCreateActionStore({} as BasePageView, request);
  const shown = request.store?.getRange().map(({ data }) => [data.text, data.iconStyle, data.iconContent ?? null]);
  // A null title counts as empty text, so its first letter is empty too, not absent.
  expect(shown).toEqual([
    ["Map", "background-image: url(data:,1);", null],
    ["Sign", "color: red;", "S"],
    ["", "", ""],
  ]);
  // It must be the same object, since the view fires what this field holds when a row is tapped.
  expect(request.store?.getAt(0)?.get("action")).toBe(request.actions[0]);
});

test("a page is called by its own title, and after a save that isn't known it reads all anew", () => {
  const page = Notes.create();
  expect(page.getTitle()).toBe("Notes");
  page.title = "My notes";
  expect(page.getTitle()).toBe("My notes");

  const steps: unknown[] = [];
  // An async function runs at once up to its first await, so this step is recorded before the
  // comparison.
  page.loadData = async () => void steps.push("read");
  page.refreshDirtyDataByOperationConfig = ({ action }) => steps.push(action);
  page.refreshDirtyData({ action: "update" } as OperationConfig);
  page.refreshDirtyData(null);
  expect(steps).toEqual(["update", "read"]);
});
