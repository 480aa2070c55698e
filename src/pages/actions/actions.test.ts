/*
 * Checks how a manager takes in, orders and runs actions, when an action is offered, and what a
 * menu action opens. The mask, the application's controller and a small action class defined here
 * write into one shared list, so that the tests can compare the order of events across objects.
 * The list is emptied before each test.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { applyTexts } from "#core/texts/texts";
import { ChangeModes } from "#core/vocabulary/pages";
import { define } from "#toolkit/classes/define";
import { ActionBase } from "./action";
import { ActionManager } from "./actionManager";
import { PageMenuAction } from "./menuActions";

const steps: unknown[] = [];
define("Quovane.Mask", { singleton: true, show: () => steps.push("mask"), hide: () => steps.push("unmask") });
define("Quovane.test.CallAction", {
  extend: "Quovane.ActionBase",
  execute(record: unknown, actionConfig: unknown) {
    this.callBase(record, actionConfig);
    steps.push(this.record);
    this.executionEnd(false);
  },
});
// The array is emptied in place, since the classes defined above hold on to this very one.
beforeEach(() => void steps.splice(0));

test("a page's actions come in order, with their texts and all that was said of them", () => {
  applyTexts({ "Own.Call": "Call" });
  const manager = ActionManager.create();
  manager.add({ name: "last", position: 3, title: "Own.Lacking" });
  manager.add({ name: "first", position: "7", title: "Own.Call", isQuickAction: true });
  manager.add(ActionBase.create({ name: "middle", position: 1 } as object));
  const [first] = manager.getItems();
  // The position given as the text "7" doesn't count as the number 7, which would put its action
  // behind 1 and 3. A missing title gives null, and a key that has no text is shown itself.
  expect(manager.getItems().map(({ name, title }) => [name, title])).toEqual([
    ["first", "Call"],
    ["middle", null],
    ["last", "Own.Lacking"],
  ]);
  expect(first).toMatchObject({ isQuickAction: true, useMask: true, iconCls: "x-action-word-icon" });
  expect(manager.getItems()[0]).toBe(first);
});

test("an execution masks the screen from its start to its end, and the manager tells of both", () => {
  const manager = ActionManager.create();
  manager.on("executionstart", (action) => steps.push(`start ${action.name}`));
  manager.on("executionend", (action, success) => steps.push(`end ${action.name} ${success}`));
  manager.add({ name: "call", actionClassName: "Quovane.test.CallAction" });
  manager.add({ name: "add", useMask: false });
  manager.execute("call", "a record");
  manager.execute("add");
  // The record is noted after callBase, hence behind the start. The second action brings no mask,
  // and no end either, since its execution is started but nothing ends it.
  expect(steps).toEqual(["mask", "start call", "a record", "unmask", "end call false", "start add"]);
  const warn = vi.spyOn(logger, "warn").mockImplementation(() => {});
  manager.execute("none");
  expect(warn).toHaveBeenCalledOnce();
});

test.each([
  ["isVisibleInGrid", 7, true],
  ["isVisibleInEdit", 7, false],
  ["isMissing", 7, false],
  [null, 3, true],
  [null, ChangeModes.Create, false],
  [null, ChangeModes.Read, false],
  [null, undefined, true],
  [(config: object) => "isVisibleInGrid" in config, 7, true],
  [() => 1, 7, false],
])("under the condition %s and the change mode %s an action that changes records is offered: %s", (...args) => {
  const [condition, changeMode, expected] = args;
  // An update fits the modes 3 and 7, or none given, but not Create or Read alone. Of the
  // conditions only true itself counts: the text "true" and the number 1 don't.
  const config = { changeMode: ChangeModes.Update, isVisibleInGrid: true, isVisibleInEdit: "true" };
  expect(ActionBase.create(config as object).isExecutable(condition, changeMode)).toBe(expected);
});

test("a menu's page action opens its page in place of all others", () => {
  const openPage = (config: object) => steps.push(config);
  define("Quovane.app.Application", { statics: { current: { getController: () => ({ openPage }) } } });
  const action = PageMenuAction.create({ controllerName: "A", viewXClass: "B" });
  action.on("executionend", (_action, success) => steps.push(success));
  action.execute();
  expect(steps).toEqual([{ controllerName: "A", viewXClass: "B", isStartPage: true }, true]);
});
