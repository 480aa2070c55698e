/*
 * Runs `dataUtils` against installed proxies and small fakes for the mode, the configuration, the
 * insert builder and the SQL executor. The fakes read `state` whenever they are asked, so a test
 * steers them by assigning to it. Calls to the proxies are collected in `calls` and answered by
 * hand, which shows what happens between two answers. Both are set back before each test, except
 * `sqls`, which the next execution overwrites.
 */
import { beforeEach, expect, test } from "vitest";
import { Exception } from "#core/failures/exception";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { serverInfo } from "#core/user/serverInfo";
import { ColumnTypes, ProxyType } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { defineModel } from "#data/models/modelFactory";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { define } from "#toolkit/classes/define";
import { installProxies, type ProxyCall } from "../../../tests/dataProxies";
import { dataUtils } from "./dataUtils";

const { calls, take, answers } = installProxies();
const state = { isOnline: false, manifest: null as object | null, sqls: [] as string[], failure: null as unknown };
define("Quovane.ApplicationUtils", { singleton: true, isOnlineMode: () => state.isOnline });
define("Quovane.ApplicationConfig", {
  singleton: true,
  construct() {
    // A getter, because the singleton lives on while tests assign a new manifest to `state`.
    Object.defineProperty(this, "manifest", { get: () => state.manifest });
  },
  getModelConfig: () => ({}),
});
define("Quovane.Sql.InsertBuilder", {
  statics: { buildCachingSql: (record: BaseModel) => (record.isVirtual ? null : `insert ${record.get("Name")}`) },
});
define("Quovane.Sql.DBExecutor", {
  statics: {
    // Keeps the statements and answers at once, with the failure if one is set.
    executeSql({ sqls, success, failure }: { sqls: string[]; success(): void; failure(error: unknown): void }) {
      state.sqls = sqls;
      if (state.failure) failure(state.failure);
      else success();
    },
  },
});

const { guid, string, number, datetime, lookup } = ColumnTypes;
/**
 * `Near` refers to the model itself, which lets two records point at each other.
 */
const Place = defineModel({
  name: "Place",
  primaryDisplayColumnName: "Name",
  columns: [
    { name: "Id", columnType: guid },
    { name: "Name", columnType: string },
    { name: "Size", columnType: number },
    { name: "Seen", columnType: datetime },
    { name: "Near", columnType: lookup, modelName: "Place" },
  ],
});
/**
 * A digit fills the first group: `id("a")` starts with "aaaaaaaa" and differs from `id("b")` there
 * alone.
 */
const id = (digit: string) => `${digit.repeat(8)}-0000-4000-8000-000000000000`;
/**
 * The commit makes the values count as stored, so `modified` later shows only what an update
 * changed.
 */
const local = (values: Record<string, unknown>) => {
  const record = Place.create(values) as BaseModel;
  record.commit();
  return record;
};

beforeEach(() => {
  take();
  answers.now = undefined;
  Object.assign(state, { isOnline: false, manifest: null, failure: null });
});

test("the proxy follows the model, the mode and the query", () => {
  const own = QueryConfig.create({ onlineProxy: "dataservice" });
  const fixed = QueryConfig.create({ autoSetProxy: false });
  const names = () => [
    dataUtils.getProxyName(),
    dataUtils.getProxyName(own, Place),
    dataUtils.getProxyName(fixed, Place),
  ];
  // Offline, the `onlineProxy` of the query has no say. A query without automatic choice gets
  // null, which leaves the decision to others.
  expect(names()).toEqual(["qvsql", "qvsql", null]);
  state.isOnline = true;
  expect(names()).toEqual(["odata", "dataservice", null]);
  const { SysMobileLog } = systemModels;
  // This model is local in any case: the class and a record of it both give "qvsql", although the
  // mode is online and the query fixed.
  for (const scope of [SysMobileLog, SysMobileLog.create()]) expect(dataUtils.getProxyName(fixed, scope)).toBe("qvsql");
});

test("server rows change what differs, add what is new and erase what is gone", () => {
  const records = [
    local({ Id: id("a"), Name: "same", Size: 1, Near: id("b"), Seen: new Date(Date.UTC(2025, 0, 2, 3)) }),
    local({ Id: id("b"), Name: "old", Size: 1, Near: id("a") }),
    local({ Id: id("c"), Name: "gone" }),
  ];
  // The first row equals its record but for letter case and a number sent as text, so it must
  // cause no call. The second changes three columns and carries one that the model doesn't have.
  // The third has an unknown identifier and becomes a new record, while the record "c" has no row
  // and is erased.
  const rows = [
    { Id: id("a").toUpperCase(), Name: "same", Size: "1", Near: id("B"), Seen: "2025-01-02T03:00:00Z" },
    { Id: id("b"), Name: "", Size: 2, Near: "", Unknown: "here" },
    { Id: id("d"), Name: null, Seen: "2025-01-02T03:00:00Z", ModifiedOn: "2025-01-02T03:00:00Z" },
  ];
  // The rows come from the server, but what they update is local, so the calls go to "qvsql" even
  // in online mode.
  state.isOnline = true;
  const outcome: unknown[] = [];
  const success = () => outcome.push("done");
  const failure = (exception: Exception) => outcome.push(exception.getMessage());
  const config = { model: "Place", records, rows, shouldErase: true, isSystemModel: true, success, failure };
  dataUtils.updateModelData(config);
  const written = calls.map(
    ({
      proxy,
      action,
      operation: {
        records: written,
        config: { queryConfig },
      },
    }) => {
      const [record] = written as [BaseModel];
      return [
        `${proxy} ${action}`,
        record.getId(),
        Object.keys(record.modified),
        queryConfig?.isLogged,
        queryConfig?.updateSysColumns,
        queryConfig?.columns.length,
      ];
    },
  );
  // The update names just its 3 changed columns; the create names 5, as many as Place declares.
  expect(written).toEqual([
    ["qvsql update", id("b"), ["Name", "Size", "Near"], false, true, 3],
    ["qvsql create", id("d"), [], false, false, 5],
    ["qvsql destroy", id("c"), [], false, true, 0],
  ]);
  const [changed, added] = calls.map(({ operation }) => operation.records[0]);
  // An empty text is a value for a text column, but means no record for a lookup.
  expect([changed?.get("Name"), changed?.get("Near")]).toEqual(["", null]);
  expect([added?.get("Name"), added?.get("Seen")]).toEqual([null, new Date(Date.UTC(2025, 0, 2, 3))]);
  // Two of three answers are not enough: success comes with the last one.
  for (const call of calls.slice(0, 2)) call.succeed();
  expect(outcome).toEqual([]);
  calls[2]?.succeed();
  expect(outcome).toEqual(["done"]);

  take();
  // One unchanged row with erasing off leaves nothing to do, so success comes without any call.
  dataUtils.updateModelData({ ...config, shouldErase: false, rows: rows.slice(0, 1) });
  // No rows with erasing on removes all three records. Each refusal is reported, which gives "no"
  // three times and no further "done".
  dataUtils.updateModelData({ ...config, rows: [] });
  for (const call of calls) call.fail(Exception.create({ message: "no" }));
  expect(outcome).toEqual(["done", "done", "no", "no", "no"]);
});

test("records are loaded through a store for the occasion", async () => {
  const filters = Filter.create({ property: "Name", value: "x" });
  // The mode is offline here, so "odata" can only come from the proxy type. The limit of -1 stands
  // for all records.
  const loading = dataUtils.load({ modelName: "Place", columns: ["Name"], filters, proxyType: ProxyType.Online });
  const { proxy, operation, succeed } = calls[0] as ProxyCall;
  expect([proxy, operation.limit, operation.filters]).toEqual(["odata", -1, filters]);
  expect(operation.config.queryConfig).toMatchObject({ modelName: "Place", columns: ["Name"], autoSetProxy: false });
  succeed([local({ Name: "x" })]);
  expect((await loading).map((record) => record.proxyType)).toEqual([ProxyType.Online]);
  const found: unknown[] = [];
  dataUtils.loadRecordById({ modelName: "Place", recordId: id("a"), callback: (record) => found.push(record) });
  // A failed load by identifier still calls back, with null, just as for a record that doesn't
  // exist.
  calls[1]?.fail(Exception.create({ message: "no" }));
  expect(found).toEqual([null]);
});

test("local records are erased where they are, whatever becomes of each", () => {
  state.isOnline = true;
  const ended: string[] = [];
  const config = { modelName: "Place", isLogged: false, callback: () => ended.push("ended") };
  dataUtils.eraseRecords(config);
  calls[0]?.succeed([local({}), local({})]);
  expect(calls.map(({ proxy, action }) => `${proxy} ${action}`)).toEqual([
    "qvsql read",
    "qvsql destroy",
    "qvsql destroy",
  ]);
  // A refused erase counts as answered, but the callback waits for the second record.
  calls[1]?.fail("no");
  expect(ended).toEqual([]);
  calls[2]?.succeed();
  dataUtils.eraseRecords(config);
  // This is the second read. When it fails there is nothing to erase, and the callback runs at
  // once.
  calls[3]?.fail(Exception.create({ message: "no" }));
  expect(ended).toEqual(["ended", "ended"]);
});

test("each record is cached once, its lookups behind it, also when they refer to each other", async () => {
  const [rome, pisa] = [local({ Name: "Rome" }), local({ Name: "Pisa" })];
  rome.set("Near", pisa);
  pisa.set("Near", rome);
  const ignoredRecordIds: unknown[] = [];
  const records = [rome, local({ Name: "Bari" })];
  expect(await dataUtils.addToCache({ records, shouldCacheLookups: true, ignoredRecordIds })).toEqual({
    success: true,
  });
  // Rome is followed by its lookup Pisa, whose own lookup Rome is skipped as already seen; then
  // comes Bari.
  expect(state.sqls).toEqual(["insert Rome", "insert Pisa", "insert Bari"]);
  expect(ignoredRecordIds).toHaveLength(3);
  // The record itself gets no statement here, and without caching of lookups the walk stops at
  // Pisa.
  expect(dataUtils.getLookupCachingSqls(rome, false, null)).toEqual(["insert Pisa"]);
  state.failure = Exception.create({ message: "full" });
  // A failure resolves the promise with the exception instead of rejecting it.
  expect(await dataUtils.addToCache({ records })).toEqual({ success: false, exception: state.failure });
});

test("the small rules", () => {
  // Modes are joined as bits, 1 | 4 = 5; without a list the mask is 7, which allows everything.
  expect([dataUtils.getChangeModeByList([1, 4]), dataUtils.getChangeModeByList(undefined)]).toEqual([5, 7]);
  expect(dataUtils.getChangeModeOperations(5)).toEqual({ canCreate: true, canUpdate: false, canDelete: true });
  expect(dataUtils.getChangeModes()).toEqual({ canCreate: true, canUpdate: true, canDelete: true });
  // The unknown type 99 falls back to 1, the value for text.
  expect([ColumnTypes.decimal, 99 as never].map((type) => dataUtils.getDataValueType(type))).toEqual([5, 1]);
  dataUtils.saveProductInfo({ productInfo: "Product (7.10.3.1) CustomerID = 7" });
  expect(currentUserInfo.productInfo).toBe("Product (7.10.3.1) CustomerID = 7");
  expect(dataUtils.useBatchExport()).toBe(false);
  state.manifest = { SyncOptions: { UseBatchExport: true } };
  expect(dataUtils.useBatchExport()).toBe(true);
  serverInfo.initialize("Product (7.10.2)");
  expect(dataUtils.useBatchExport()).toBe(false);
  dataUtils.saveProductInfo({});
  expect(currentUserInfo.productInfo).toBe("");
});
