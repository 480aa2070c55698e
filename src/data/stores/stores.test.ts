/*
 * Checks how stores turn a load, a count or a save into proxy calls, and what they make of the
 * answers. `installProxies` collects the calls in `calls`, so a test starts a store, looks at the
 * last call and answers it by hand with `succeed` or `fail`. The mode and the list of calls are
 * shared and set back before each test. Models, associations and event handlers are registered
 * once and stay for the tests that follow.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import { applyTexts } from "#core/texts/texts";
import { ColumnTypes, ProxyType } from "#core/vocabulary/enums";
import "#structure/applicationConfig";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { EventManager } from "#data/models/eventManager";
import { defineModel } from "#data/models/modelFactory";
import { builtInModels } from "#data/models/systemModels";
import { proxyUtils } from "#data/proxies/proxyUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { define } from "#toolkit/classes/define";
import { root } from "#toolkit/classes/registry";
import { installProxies, type ProxyCall } from "../../../tests/dataProxies";

import "#structure/modelConfig";
import { Association } from "./association";
import { BaseStore } from "./baseStore";
import { AbstractFoldersStore, type FavoritesConfig } from "./foldersStore";

const { calls, take } = installProxies();
/**
 * Both singletons below read this object when they are asked, so a test changes the mode by
 * assigning to it, even after a store exists.
 */
const mode = { isOnline: false, isHybrid: false };
define("Quovane.ApplicationUtils", { singleton: true, isOnlineMode: () => mode.isOnline });
define("Quovane.core.ModelCache", { singleton: true, isEnabled: () => mode.isHybrid });

const columns = ["Id", "Name", "Task"].map((name) => ({ name, columnType: ColumnTypes.string }));
const Task = defineModel({ name: "Task", primaryDisplayColumnName: "Name", columns, useRecordDeactivation: true });
const Step = defineModel({ name: "Step", columns });
const steps = { name: "Steps", ownerModel: Task, associatedModel: Step, primaryKey: "Id", foreignKey: "Task" };
// The save test needs this association: it lets a Task record hand out a store of its Steps.
Task.associations.add(Association.create(steps));

beforeEach(() => {
  take();
  // Assigned in place, because the singletons hold on to this very object.
  Object.assign(mode, { isOnline: false, isHybrid: false });
});
const last = () => calls.at(-1) as ProxyCall;
const tasks = (count: number) => Array.from({ length: count }, () => Task.create() as BaseModel);

// A full page promises one record more than was read, so that a next page can be asked for: page 3
// of 25 gives 2 * 25 + 25 + 1 = 76. A short page ends the list, as in 2 * 25 + 10 = 60. Without a
// page number or a real limit, the count itself is the total.
test.each([
  [3, 25, 25, 76],
  [3, 25, 10, 60],
  [2, 25, 0, 25],
  [1, 25, 0, 0],
  [undefined, 25, 25, 25],
  [1, -1, 7, 7],
])("page %s of %s records with %s of them promises %s", (page, limit, count, total) => {
  expect(proxyUtils.calculateTotalRecords({ page, limit } as never, count)).toBe(total);
});

test("a page is read with the store's filter, without inactive records", () => {
  const filters = Filter.create({ property: "Name", value: "x" });
  const store = BaseStore.create({ model: "Task", filters });
  // Pages count from 1, so page 3 starts at (3 - 1) * 25 = 50.
  store.loadPage(3);
  const { operation, proxy } = last();
  expect([proxy, operation.page, operation.start, operation.limit]).toEqual(["qvsql", 3, 50, 25]);
  expect(operation.filters?.subfilters?.map(({ property, value }) => [property, value])).toEqual([
    ["RecordInactive", false],
    ["Name", "x"],
  ]);
  store.useRecordDeactivationFilter = false;
  // With the deactivation filter off, the store's own filter goes out as the same object, and null
  // in the load doesn't displace it.
  store.load({ filters: null });
  expect(last().operation.filters).toBe(filters);
  last().succeed(tasks(25), 76);
  expect([store.getCount(), store.getTotalCount()]).toEqual([25, 76]);
  expect(store.setFilters(undefined).getFilters()).toBeNull();
  // Neither a null config nor explicit undefined values reset the paging: page 3 and the limit of
  // 25 remain from the first load.
  for (const nothing of [null, { page: undefined, limit: undefined } as never]) {
    store.load(nothing);
    expect([last().operation.page, last().operation.limit]).toEqual([3, 25]);
  }
});

// Each row holds the mode, the store's config, the load's config and the expected proxy. The first
// shows what online mode picks by itself; the next four override that by proxy type, by switches
// or by the query. In the last, a model listed in `SysLookup` stays local in hybrid mode.
test.each([
  [{ isOnline: true }, {}, {}, "odata"],
  [{ isOnline: true }, { proxyType: ProxyType.Offline }, {}, "qvsql"],
  [{ isOnline: true }, { proxy: "qvsql" }, { setProxyByOnlineMode: false }, "qvsql"],
  [{ isOnline: true }, { proxy: "dataservice", autoSetProxy: false }, {}, "dataservice"],
  [{ isOnline: true }, {}, { queryConfig: QueryConfig.create({ onlineProxy: "dataservice" }) }, "dataservice"],
  [{ isOnline: true, isHybrid: true }, { model: "Step" }, {}, "qvsql"],
])("in the mode %j the store %j reads through the right proxy", (now, config, load, proxy) => {
  Object.assign(mode, now);
  root.SysLookup = ["Step"];
  const store = BaseStore.create({ model: "Task", ...config });
  store.load(load);
  // The count has to ask the same proxy as the load, hence two equal names below.
  store.getActualTotalCount(load);
  // Emptied before the expectations, so that a failing one can't leave the list filled for other
  // tests.
  root.SysLookup = [];
  expect(calls.map((call) => call.proxy)).toEqual([proxy, proxy]);
  calls[0]?.succeed(tasks(1));
  expect((store.first() as BaseModel).proxyType).toBe("proxyType" in config ? config.proxyType : null);
});

test("the exact count asks with the filter of a read, and can be forbidden", () => {
  const store = BaseStore.create({ model: Task });
  const totals: unknown[] = [];
  store.getActualTotalCount({ success: (total) => totals.push(total), failure: (error) => totals.push(error) });
  // A total of 0 must arrive as a number and not be taken for a missing answer.
  last().succeed([], 0);
  const copy = store.clone();
  copy.getActualTotalCount({ failure: (error) => totals.push(error) });
  expect(last().operation.filters?.property).toBe("RecordInactive");
  last().fail("lost");
  expect([totals, copy.getModel(), copy.getProxy() === store.getProxy()]).toEqual([[0, "lost"], Task, false]);
  // A `beforeload` handler that returns false stops the count before it reaches a proxy, so the
  // number of calls stays at 2.
  copy.on("beforeload", () => false);
  copy.getActualTotalCount({});
  expect(calls).toHaveLength(2);
});

test("saving a store writes all its new records, or fails", () => {
  const saved = tasks(1)[0] as BaseModel;
  // Once committed, the record no longer counts as new, so only the other two of the three are
  // written.
  saved.commit();
  const store = BaseStore.create({ model: Task });
  store.add(saved, ...tasks(2));
  const heard: string[] = [];
  EventManager.addHandler(Task, "Inserted", "note", (goOn) => {
    heard.push("Inserted");
    goOn.success();
  });
  const queryConfig = QueryConfig.create({ modelName: "Task", attachAssociations: true });
  queryConfig.associationsConfig.add("Steps", QueryConfig.create({ modelName: "Step" }));
  const save = () =>
    store.save({
      queryConfig,
      success: () => heard.push("success"),
      failure: (error) => heard.push(error.getMessage() ?? ""),
    });
  save();
  const { operation, action } = last();
  // A batch would write the first record alone.
  expect([action, operation.records.length, operation.config.queryConfig?.getIsBatch()]).toEqual(["create", 2, false]);
  last().succeed();
  save();
  last().fail(Exception.create({ message: "full" }));
  applyTexts({ "Sys.Exception.InvalidParameterException": "Invalid {0}" });
  store.last()?.getAssociationStore("Steps").add({ Name: "detail" });
  // The third save reports a failure without asking the proxy, now that a record has a new detail
  // in the attached association: `heard` grows to 5 while the calls stay at 2.
  save();
  expect([heard.length, heard.slice(0, 4), calls.length]).toEqual([5, ["Inserted", "Inserted", "success", "full"], 2]);
});

test("a store made for one read ends with it", () => {
  const store = BaseStore.create({ model: Task });
  const found: number[] = [];
  store.load({ autoDestroy: true, callback: (records) => found.push(records.length) });
  // The callback still gets both records; the store is destroyed by the time the answer has been
  // handled.
  last().succeed(tasks(2));
  expect([found, store.isDestroyed]).toEqual([[2], true]);
});

test("favourite folders come first, and the others even when the favourites fail", () => {
  const error = vi.spyOn(logger, "error").mockImplementation(() => {});
  let answer: FavoritesConfig["callback"] = () => {};
  let giveUp: FavoritesConfig["cancelled"] = () => {};
  class Folders extends AbstractFoldersStore {
    /**
     * Keeps the callbacks instead of answering, so the test decides when and how the favourites
     * arrive.
     */
    override loadFavorites({ callback, cancelled }: FavoritesConfig) {
      [answer, giveUp] = [callback, cancelled];
    }
  }
  const parentRecord = builtInModels["Quovane.model.FoldersModel"].create({ Name: "above" }) as BaseModel;
  const store = Folders.create({ parentRecord });
  const folder = (Name: string, Group: string) => store.createRecord({ Name, Group, Parent: "other" });
  store.load({ shouldLoadFavorites: true });
  // The folders themselves are not read until the favourites have answered.
  expect(calls).toHaveLength(0);
  answer([folder("b", "1")]);
  last().succeed([folder("c", "2"), folder("a", "2")]);
  // The favourite "b" of group 1 leads; within group 2 the folders are ordered by name, though "c"
  // arrived before "a".
  expect(store.getRange().map((record) => record.get("Name"))).toEqual(["b", "a", "c"]);
  expect(store.first()?.get("Parent")).toBe(parentRecord);
  store.load({ shouldLoadFavorites: true });
  // Failed favourites are logged once and don't hold up the folders, which are read in a second
  // call.
  answer(null, Exception.create({ message: "no favourites" }));
  expect([calls.length, error.mock.calls.length]).toEqual([2, 1]);
  const cancelled = vi.fn();
  store.load({ shouldLoadFavorites: true, cancelled });
  giveUp("no connection");
  expect(cancelled).toHaveBeenCalledWith("no connection");
});
