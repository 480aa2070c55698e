/*
 * Checks how loaded packages become the configuration that the application asks: menu, models,
 * page queries and conditions on imported records. The tests all work on the one
 * `applicationConfig` object, which is emptied before each of them, and `load` then fills it from
 * small manifests. Warnings are caught rather than logged, since their number and their texts are
 * part of what is checked. The later tests change objects that the configuration hands out, to
 * show which are copies and which are its own.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { applyTexts } from "#core/texts/texts";
import { ColumnTypes } from "#core/vocabulary/enums";
import { defineModel } from "#data/models/modelFactory";
import { manifest as packages } from "../../dev/server/company/configuration/manifest";
import { applicationConfig } from "./applicationConfig";
import type { Manifest } from "./manifest";

// Converting a condition on `Size` needs a model with that column. "Task", "Visit" and "Order" go
// without one, as their conditions never reach the converter.
for (const name of ["City", "Deal"]) defineModel({ name, columns: [{ name: "Size", columnType: ColumnTypes.number }] });
defineModel({
  name: "Contact",
  columns: ["Name", "C", "D", "R"].map((name) => ({ name, columnType: ColumnTypes.string })),
});

const warnings = vi.spyOn(logger, "warn").mockImplementation(() => {});
beforeEach(() => {
  // Leaves `menuActions` and `settingsActions` alone, so an action added in one test is still
  // there in the next.
  applicationConfig.clear();
  warnings.mockClear();
});

const load = (...manifests: object[]) => applicationConfig.load(manifests as Manifest[]);

test("the company's packages become its menu, its models and their pages", () => {
  // Has to come before `load`, which replaces the keys in the titles with texts as it goes through
  // the sections.
  applyTexts({ ContactSectionTitle: "People" });
  // Loading writes titles and page names into entries, so the packages are copied to keep the
  // imported object as it is.
  load(...structuredClone(packages));
  const groups = applicationConfig.getModuleGroupsConfig();
  expect(groups.getRange().map(({ modules }) => modules.map(({ Model }) => Model))).toEqual([
    ["Activity", "Contact", "Account", "Deal", "Product"],
    [],
  ]);
  const contact = { Title: "People", Position: 1, IconV2: { ImageId: "ContactSection" } };
  expect(applicationConfig.getModuleConfigByModel("Contact")).toMatchObject(contact);
  expect(applicationConfig.getModuleConfig("Deal")?.Title).toBeUndefined();
  expect(applicationConfig.getModelConfig("Contact")).toMatchObject({ Preview: "MobileContactPreviewPage" });
  // A page given as null is kept, meaning that there is none; only one that isn't mentioned gets a
  // name.
  expect(applicationConfig.getModelConfig("Visit")).toMatchObject({ Preview: null, Edit: "MobileVisitEditPage" });
  expect(applicationConfig.getSettings()).toEqual({ visitRadius: 200 });
  expect(applicationConfig.getSyncColumns("ContactFile")).toEqual(["Name", "Contact", "Data"]);
  expect(applicationConfig.getSyncColumns("Product")).toEqual([]);
  expect(applicationConfig.getRequiredDataModels()).toEqual(["Deal"]);
  expect(applicationConfig.getRequiredDataFilter("Deal")).toMatchObject({ rootSchemaName: "Deal" });
});

test("a hidden section is found by its name alone, and the first of two for one model counts", () => {
  const Modules = {
    Plan: { Group: "main", Model: "Task", Position: 2 },
    Task: { Group: "main", Model: "Task", Position: 1 },
    Visit: { Group: "main", Model: "Visit", Hidden: true },
    Lost: { Group: "none", Model: "Lost" },
  };
  load({ ModuleGroups: { more: { Position: 2 }, main: { Position: 1 } }, Modules });
  // "constructor" is a property that any plain object inherits, so it shows that only a manifest's
  // own entries are found.
  const names = ["Task", "Visit", "Lost", "constructor"];
  const of = (question: "isModule" | "hasPreviewPage" | "checkIfModuleAvailable") =>
    names.filter((name) => applicationConfig[question](name));
  // "Lost" names a group that doesn't exist: it is in no menu group but still counts as a section.
  expect(of("isModule")).toEqual(["Task", "Lost"]);
  expect(of("hasPreviewPage")).toEqual(["Task", "Visit", "Lost"]);
  expect(of("checkIfModuleAvailable")).toEqual(["Task", "Lost"]);
  // Only the sections inside the groups are sorted. The flat list keeps the order of the manifest,
  // where "Plan" comes before "Task", so position 2 is found.
  expect([
    applicationConfig.getModuleConfigByModel("Task")?.Position,
    applicationConfig.getModuleConfigByModel("Visit"),
  ]).toEqual([2, null]);
  const [main, more] = applicationConfig.moduleGroups.getRange();
  expect([main?.modules.map(({ Position }) => Position), more?.modules]).toEqual([[1, 2], []]);
});

test("a model that nobody configured has an empty configuration, until the next one is loaded", () => {
  expect([applicationConfig.isHybridModeDisabled(), applicationConfig.getTabletViewMode()]).toEqual([null, false]);
  // The two warnings come from the two questions above; asking for the offline models gives an
  // empty list without one.
  expect([applicationConfig.getOfflineModels(), warnings.mock.calls.length]).toEqual([[], 2]);
  const config = applicationConfig.getModelConfig("City");
  config.gridConfig.gridTitle = "Cities";
  applicationConfig.menuActions.add("Help", { name: "Help" });
  // The first question stored the empty configuration, so the change to `gridTitle` is seen by
  // whoever asks next, whether by name or by model.
  expect(applicationConfig.getModelConfig({ getName: () => "City" })).toBe(config);
  expect(config.Grid).toBeUndefined();
  load({ DisableHybridMode: true, TabletViewMode: "SinglePage" });
  // Loading drops the models, including those made on demand, so the title set above is gone.
  expect(applicationConfig.getModelConfig("City").gridConfig).toEqual({});
  expect([applicationConfig.isHybridModeDisabled(), applicationConfig.getTabletViewMode()]).toEqual([
    true,
    "SinglePage",
  ]);
  expect(applicationConfig.menuActions.getCount()).toBe(1);
});

test("a record's query gets the columns of lists, rules and import in a copy; its details keep theirs", () => {
  load({
    // The model may be newer, and have no column of such a name any more.
    SyncOptions: {
      ModelDataImportConfig: [{ Name: "Contact", SyncColumns: ["Name", "Gone", { Name: "D" }] }, "Phone"],
    },
  });
  const { recordQueryConfig, gridQueryConfig, columnSets, businessRulesModelColumns } =
    applicationConfig.getModelConfig("Contact");
  recordQueryConfig.addColumns("A", "Name");
  gridQueryConfig.addColumns("Name", "Gone", "C");
  businessRulesModelColumns.push("R");
  columnSets.add({
    name: "phones",
    modelName: "Phone",
    foreignKey: "Contact",
    primaryKey: "Id",
    filters: "some",
  } as never);
  // Cloned while the list's query is still empty; "Number" is added to the original afterwards and
  // can reach `phones` only by being appended.
  const phones = applicationConfig.getModelConfig("Phone").gridQueryConfig.clone();
  recordQueryConfig.associationsConfig.add("phones", phones);
  applicationConfig.getModelConfig("Phone").gridQueryConfig.addColumns("Number");

  // The page's own "A" and "Name" come first, then "C" from the list, "R" from the rules and "D"
  // from the import. "Gone" is dropped, as the model has no such column, while "A" stays because
  // only added columns are tested. "Phone" isn't defined as a model, so its columns pass untested.
  const query = applicationConfig.getRecordQueryConfig("Contact", true);
  expect([query.columns, query.associationsConfig.get("phones")?.columns]).toEqual([
    ["A", "Name", "C", "R", "D"],
    ["Number"],
  ]);
  // The columns went into a clone, and the queries of the details were cloned along with it.
  expect([recordQueryConfig.columns, phones.columns]).toEqual([["A", "Name"], []]);
  const Phone = {
    modelName: "Phone",
    parentColumnName: "Contact",
    masterColumnName: "Id",
    name: "phones",
    filters: "some",
  };
  expect(applicationConfig.getModelAssociationsConfigs("Contact", true)).toEqual({
    Phone: { ...Phone, queryConfig: phones },
  });
  // Asking for the associations, unlike asking for the query, adds the columns to the model's own
  // detail queries.
  expect(phones.columns).toEqual(["Number"]);

  // A row may stand in both, and is kept once.
  columnSets.add({ name: "former", modelName: "Phone", foreignKey: "Former" } as never);
  // The clone has "Number" and gets "Until". Both details read "Phone", so each ends up with the
  // columns of both.
  const former = phones.clone();
  former.addColumns("Until");
  recordQueryConfig.associationsConfig.add("former", former);
  const details = applicationConfig.getAssociationsConfigs("Contact", true);
  expect(details.map(({ name, queryConfig }) => [name, queryConfig.columns])).toEqual([
    ["phones", ["Number", "Until"]],
    ["former", ["Number", "Until"]],
  ]);
  // Both details have the same key here, and the later one replaces the earlier.
  expect(applicationConfig.getModelAssociationsConfigs("Contact").Phone?.name).toBe("former");
});

test("conditions in the older form are converted when somebody asks for them, and again after a failure", () => {
  const size = (value: number) => ({ property: "Size", value });
  const broken = { ...size(2), compareType: "wrong" };
  const items: object[] = [
    { Name: "City", SyncFilter: size(1) },
    { Name: "Task", SyncFilter: {} },
    { Name: "Visit", SyncFilter: ["function () {", "}"] },
    { Name: "Order", SyncFilter: size(3), QueryFilter: "own" },
    { Name: "Deal", SyncFilter: broken },
  ];
  load({ SyncOptions: { ModelDataImportConfig: items } });
  const filterOf = (name: string) => applicationConfig.getQueryFilter(name);
  // All conditions are converted at the first question, so the faulty one of "Deal" makes even the
  // question about "City" fail. No result is stored then, and the next question starts again.
  expect(() => filterOf("City")).toThrow();
  // Takes effect without another `load`, because the configuration keeps the very packages that it
  // was given.
  broken.compareType = "gt";
  const converted = (comparisonType: number, value: number) =>
    expect.objectContaining({
      comparisonType,
      rightExpression: { expressionType: 2, parameter: { dataValueType: 4, value } },
    });
  // The empty condition of "Task" becomes null, the one of "Visit" is an array and is left out,
  // and "Order" keeps the newer form that it already had.
  expect(["City", "Task", "Visit", "Order", "Deal", "constructor"].map(filterOf)).toEqual([
    converted(3, 1),
    null,
    undefined,
    "own",
    converted(7, 2),
    undefined,
  ]);
  const told = warnings.mock.calls.map(([text]) => /model: (\w+)/.exec(String(text))?.[1]);
  // "City" was converted before the failure and isn't picked again. "Task" is, since its null
  // counts as no newer condition, and so is "Deal", which had failed.
  expect(told.filter(Boolean)).toEqual(["City", "Task", "Deal", "Task", "Deal"]);
});
