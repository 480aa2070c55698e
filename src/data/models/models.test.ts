import { beforeEach, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";
import { define } from "#toolkit/classes/define";
import { find, root } from "#toolkit/classes/registry";
import { Store } from "#toolkit/records/store";
import { BaseModel, type BaseModelClass } from "./baseModel";
import { defineModel } from "./modelFactory";
import { modelUtils } from "./modelUtils";
import { builtInModels, systemModels } from "./systemModels";

const { string, number, lookup, date, guid, bool, decimal, datetime, time } = ColumnTypes;
const column = (name: string, columnType: ColumnType, modelName?: string) => ({
  name,
  columnType,
  ...(modelName && { modelName }),
});

const Town = defineModel({
  name: "Town",
  primaryDisplayColumnName: "Name",
  columns: [column("Id", guid), column("Name", string), column("Photo", ColumnTypes.image)],
});
const Visit = defineModel({
  name: "Visit",
  also: "Quovane.model.Visit",
  primaryDisplayColumnName: "Title",
  columns: [
    column("Id", guid),
    column("Title", string),
    column("Town", lookup, "Town"),
    column("Count", number),
    column("Rate", decimal),
    column("Done", bool),
    column("Day", date),
    column("At", datetime),
    column("Wakes", time),
  ],
});

beforeEach(() => {
  Object.assign(currentUserInfo, { dateFormat: "d.m.Y", dateTimeFormat: "d.m.Y H:i" });
});

test.each([
  ["Count", "12.9", 12],
  ["Count", "", null],
  ["Count", 1e-7, 0],
  ["Count", "x1", Number.NaN],
  ["Rate", "1,5", 1.5],
  ["Rate", "1,234.5", 1.234],
  ["Rate", undefined, null],
  ["Done", "false", true],
  ["Done", 0, false],
  ["Done", null, false],
  ["Id", "ABC", "abc"],
  ["Town", "ABC", "abc"],
  ["Town", null, null],
  ["Title", undefined, undefined],
  ["Day", "24.12.2025", new Date(2025, 11, 24)],
  ["Day", new Date(2025, 11, 24, 13, 5), new Date(2025, 11, 24)],
  ["Day", new Date(1901, 11, 31), null],
  ["Day", "24/12/2025", undefined],
  ["Day", null, undefined],
  ["At", "24.12.2025 13:05", new Date(2025, 11, 24, 13, 5)],
  ["At", new Date(1900, 0, 1), null],
  ["At", new Date(Number.NaN), undefined],
  ["Wakes", new Date(1899, 11, 31, 7), new Date(1899, 11, 31, 7)],
  ["Wakes", 7, undefined],
])("the column %s takes %s and keeps %s", (name, given, kept) => {
  const record = Visit.create();
  record.set(name, given);
  expect(record.get(name)).toEqual(kept);
  expect(record.isColumnValueLoaded(name)).toBe(kept !== undefined);
});

test("a new record has a GUID of its own, and of its columns only what it was given", () => {
  const record = Visit.create({ Title: "x", Count: null });
  expect(record.getPrimaryColumnValue()).toMatch(/^[\da-f]{8}(-[\da-f]{4}){3}-[\da-f]{12}$/);
  expect(Object.keys(record.data)).toEqual(["Title", "Count", "Id"]);
  expect(builtInModels.SysBackgroundSyncModeModel.create().getId()).toBeUndefined();
});

test("a lookup record stays the same object, and paths lead through it", () => {
  const town = Town.create({ Name: "Rome" });
  town.data.Id = "ABC";
  const visit = Visit.create({ Town: town });
  visit.commit();
  expect(visit.get("Town")).toBe(town);
  expect([town.getId(), visit.getLookupPrimaryColumnValue("Town"), visit.get("Town.Name")]).toEqual([
    "abc",
    "abc",
    "Rome",
  ]);
  expect(town.isModified("Id")).toBe(false);
  visit.set("Town", Town.create({ Id: "abc", Name: "Rome" }));
  expect(visit.dirty).toBe(false);
  visit.set("Town", null);
  expect(visit.get("Town.Name")).toBeUndefined();
  expect(visit.get(Visit.PrimaryImageColumnName)).toBeUndefined();
  expect(Object.keys(visit.modified)).toEqual(["Town"]);
});

test("a change is announced when it is one to the user", () => {
  const visit = Visit.create({ Title: null, Town: Town.create({ Id: "a", Name: "Rome" }) });
  const heard: unknown[] = [];
  visit.on("columnchanged", (_record, ...change) => heard.push(change.slice(0, 4)));
  visit.set("Title", "", true);
  visit.set("Town", Town.create({ Id: "a", Name: "Rome" }), true);
  visit.set("Title", "silent");
  visit.set("Title", "told", { from: "test" });
  expect(heard).toEqual([["Title", "silent", "told", { from: "test" }]]);
});

test("every model has statics of its own, and scripts define models like ours", () => {
  const Scripted = define("Scripted", {
    extend: "Quovane.model.BaseModel",
    statics: { PrimaryColumnName: "Id", UseRecordDeactivation: true },
    options: { idProperty: "Id", fields: ["Id", "Count"] },
  }) as unknown as BaseModelClass;
  Scripted.addSystemColumns();
  Scripted.ColumnConfigs.add("Count", { columnType: number });
  Scripted.initFields();
  expect(Scripted.create({ Count: "7x" }).get("Count")).toBe(7);
  const Derived = define("Derived", { extend: "Scripted" }) as unknown as BaseModelClass;
  expect([Derived.ColumnConfigs.getCount(), Derived.PrimaryColumnName, Derived.IsVirtual]).toEqual([0, null, false]);
  expect([Derived.UseRecordDeactivation, BaseModel.UseRecordDeactivation]).toEqual([true, false]);
  expect(BaseModel.ColumnConfigs.getCount()).toBe(0);
  expect(find("Quovane.model.Visit")).toBe(Visit);
  expect(Visit.create().modelName).toBe("Visit");
});

test("simple lookups are found in memory", () => {
  root.SysLookup = ["Town"];
  Town.Store = Store.create({ model: Town, data: [{ Id: "a", Name: "Rome" }] });
  expect([Town.isSimple(), Visit.isSimple()]).toEqual([true, false]);
  expect(Visit.getSimpleLookupRecord("a", "Town")?.get("Name")).toBe("Rome");
  root.SysLookup = [];
});

test("the system's tables stand in their order, with their own keys", () => {
  const listed = root.SystemModels as BaseModelClass[];
  expect(listed).toHaveLength(19);
  expect(listed.filter((model) => !model.IsSystem).map((model) => model.getName())).toEqual([
    "SysAdminUnit",
    "Feature",
    "AdminUnitFeatureState",
  ]);
  expect([systemModels.SysMobileFeature, systemModels.SysMobileProfileData].map((m) => m.PrimaryColumnName)).toEqual([
    "Code",
    "Key",
  ]);
  const { SysMobileSyncErrorLog, SysMobileLog } = systemModels;
  const columns: unknown[] = [];
  SysMobileSyncErrorLog.ColumnConfigs.eachKey((name) => columns.push(name));
  expect(columns.slice(0, 3)).toEqual(["Id", "SysMobileLog", "Title"]);
  expect(SysMobileSyncErrorLog.getColumnNames().slice(0, 2)).toEqual(["Id", "CreatedBy"]);
  const row = SysMobileLog.create({ ColumnNames: ["Name", "Owner"] });
  expect([row.get("ColumnNames"), row.getLogColumnNames()]).toEqual(["Name,Owner", ["Name", "Owner"]]);
  row.set("ColumnNames", "");
  expect(row.getLogColumnNames()).toEqual([]);
  expect(builtInModels.SysDemoSite.getColumnNames()).toEqual(["Id", "Url", "UserName", "Password"]);
});

test("the compiler knows the columns of the system's models", () => {
  const row = systemModels.SysMobileApplicationSettings.create({ Login: "ann", ApplicationRevision: 7 });
  const login: string | null | undefined = row.get("Login");
  const revision: number | null | undefined = row.get("ApplicationRevision");
  expect([login, revision]).toEqual(["ann", 7]);
  // @ts-expect-error There is no such column.
  expect(row.get("Logni")).toBeUndefined();
  // @ts-expect-error It holds a text.
  row.set("Login", 5);
});

test.each([
  ["Title", { columnPath: "Title", column: { columnType: string } }],
  ["Town.Name", { column: { columnType: string }, isLookupSubColumn: true, lookupModel: Town }],
  ["Nowhere.Name", { column: undefined }],
  [
    "[Visit:Town].Title",
    { columnPath: "Title", referenceConfig: { model: Visit, columnName: "Town", joinType: "LeftOuter" } },
  ],
  ["=[Visit:Town:Id].Title", { referenceConfig: { parentColumnName: "Id", joinType: "Inner" } }],
  [
    "<>[Visit:Town].Town.Name",
    { columnPath: "Town.Name", lookupModel: Town, referenceConfig: { joinType: "FullOuter" } },
  ],
  ["=>[Visit:Town].Title", { referenceConfig: { joinType: "LeftOuter" } }],
])("the path %s leads to its column", (path, expected) => {
  expect(modelUtils.getColumnConfig(Visit, path)).toMatchObject(expected);
});

test("paths are taken apart and put together", () => {
  expect(modelUtils.convertColumnsToLookupPath()).toBeNull();
  expect(modelUtils.convertColumnsToLookupPath(["Account", "Name"])).toBe("Account.Name");
  expect(modelUtils.getRecordPrimaryColumnFromLookupPath("Account.Owner.Photo")).toBe("Account.Owner.Id");
  expect(modelUtils.isBinaryColumnPath(Visit, "Town.Photo")).toBe(true);
  expect(
    modelUtils.getLookupPathConfig(Visit, "Town.Name").map(({ columnConfig }) => columnConfig?.columnType),
  ).toEqual([lookup, string]);
  const warn = vi.spyOn(logger, "warn").mockImplementation(() => {});
  expect(modelUtils.getClass("Nothing")).toBeUndefined();
  expect(warn).toHaveBeenCalledWith('Model "Nothing" is not defined');
});
