/*
 * Checks what recordPage keeps of column sets, columns and embedded details, and what the queries
 * read because of them. The record has one query, and the rows of a detail have another, found
 * under the detail's name. Many tests change settings in several steps and compare both what is
 * shown and what is read, since a hidden or shared column makes the two differ. The last test
 * covers the texts of a single column.
 */
import { beforeEach, expect, test, vi } from "vitest";
import "#core/startup/sharedMembers";
import { featuresService } from "#core/services/features";
import { applyTexts } from "#core/texts/texts";
import { OrderTypes } from "#core/vocabulary/enums";
import { applicationConfig } from "#structure/applicationConfig";
import type { ColumnSettings } from "#structure/pageSettings";
import { recordPage } from "./recordPage";

beforeEach(() => applicationConfig.clear());

const read = () => applicationConfig.getModelConfig("Contact").recordQueryConfig;
const rowsRead = (name: string) => read().associationsConfig.get(name);
/**
 * Gives undefined for a set that isn't there, and an empty list for one that shows no columns.
 */
const shown = (set: string) =>
  recordPage
    .getColumns("Contact", set)
    ?.getRange()
    .map(({ name }) => name);

test("column sets and columns stand in the order of their positions, which settings can change later", () => {
  // There is no column set yet to take this column, so "Early" must turn up nowhere below.
  recordPage.addColumn("Contact", { name: "Early" });
  recordPage.addColumnSet("Contact", { name: "more", position: 1, title: "More" }, [{ name: "Notes" }]);
  recordPage.addColumnSet("Contact", { name: "main", isPrimary: true }, [{ name: "Name" }, { name: "Phone" }]);
  // Without the name of a set the column goes to the primary one, here to its front because of -1.
  recordPage.addColumn("Contact", { name: "Email", position: -1 });
  recordPage.addColumn("Contact", { name: "Owner" }, "gone");
  // Name moves to 2 and so behind Phone. The unknown name in the order is passed over.
  recordPage.setColumnsOrder("Contact", "main", { Name: 2, gone: 1 });
  expect([shown("main"), shown("gone")]).toEqual([["Email", "Phone", "Name"], undefined]);
  expect(recordPage.getAllColumnConfigs("Contact").map(({ name }) => name)).toEqual([
    "Email",
    "Phone",
    "Name",
    "Notes",
  ]);

  // What a column's own settings say of its place holds again once they are changed.
  recordPage.configureColumn("Contact", "main", "Name", { label: "NameLabel" });
  recordPage.configureColumnSet("Contact", "more", { position: -1, collapsible: true });
  expect([shown("main"), recordPage.getColumns("Contact", "main")?.get("Name")?.columnConfig.label]).toEqual([
    ["Email", "Name", "Phone"],
    "NameLabel",
  ]);
  const [first] = recordPage.getColumnSets("Contact").getRange();
  // Configuring merges: the title given at the start is still there beside the new collapsible,
  // and position -1 brings the set to the front.
  expect(first).toMatchObject({ name: "more", title: "More", collapsible: true });
  expect(recordPage.getColumnSetConfigByColumnName("Phone", "Contact", "Contact")?.name).toBe("main");
});

test("what a record page shows is read with the record, as long as anything needs it", () => {
  recordPage.addColumnSet("Contact", { name: "main", isPrimary: true }, [
    { name: "Name" },
    { name: "File", displayColumn: "FileName" },
    { name: "Latitude", hidden: true },
  ]);
  recordPage.addColumnSet("Contact", { name: "more" }, [{ name: "Name" }, { name: "FileName" }, { name: "Phone" }]);
  recordPage.addQueryConfigColumns("Contact", ["Phone", "Owner"], "main");
  recordPage.setImageConfig("Contact", { column: "Photo", imageDataColumnName: "Data" });
  // FileName is read because File displays it, and Latitude although it is hidden. The image
  // column and its data column are joined to "Photo.Data".
  expect(read().columns).toEqual(["Name", "File", "FileName", "Latitude", "Phone", "Owner", "Photo.Data"]);
  expect(shown("main")).toEqual(["Name", "File"]);

  // All three are still needed by "main": Name as its column, FileName as the display column of
  // File, Phone through addQueryConfigColumns. The query must therefore stay the same.
  for (const name of ["Name", "FileName", "Phone"]) recordPage.removeColumn("Contact", name, "more");
  // Hiding takes File off the page but not out of the query.
  recordPage.configureColumn("Contact", "main", "File", { hidden: true });
  expect([shown("main"), shown("more")]).toEqual([["Name"], []]);
  expect(read().columns).toEqual(["Name", "File", "FileName", "Latitude", "Phone", "Owner", "Photo.Data"]);
  for (const name of ["Name", "Latitude"]) recordPage.removeColumn("Contact", name);
  // This was the last need for Phone, which now leaves the query; Owner was added with it and
  // stays.
  recordPage.removeColumnFromQueryConfig("Contact", "Phone", "main");
  expect(read().columns).toEqual(["File", "FileName", "Owner", "Photo.Data"]);
});

test("a column set that is gone needs its columns no longer, and one given for two models is one for each", () => {
  const set = { name: "main", isPrimary: true };
  const columns = [{ name: "Name" }, { name: "City" }];
  for (const model of ["Account", "Contact"]) recordPage.addColumnSet(model, set, columns);
  // The sets came from shared objects, so this would reach Account as well if they weren't copied
  // for each model.
  recordPage.configureColumn("Contact", "main", "Name", { readOnly: true });
  const [name] = recordPage.getAllColumnConfigs("Account");
  expect([name?.model, name?.columnConfig]).toEqual(["Account", { name: "Name" }]);

  recordPage.addColumnSet("Contact", { name: "more" }, [{ name: "City" }]);
  recordPage.removeColumnSet("Contact", "more");
  // The cast gets columns past the type. They must be ignored: "main" still shows Name and City,
  // and Phone isn't read.
  recordPage.configureColumnSet("Contact", "main", { title: "Main", columns: [{ name: "Phone" }] } as object);
  expect([shown("main"), read().columns]).toEqual([
    ["Name", "City"],
    ["Name", "City"],
  ]);
  recordPage.removeColumn("Contact", "City");
  // City leaves the query, which proves that the removed set "more" had given up its own need for
  // it.
  expect(read().columns).toEqual(["Name"]);
});

test("the rows of a detail are read by a query of their own", () => {
  // Simulates a feature that is switched off. Below, a change of pagingConfig is ignored until the
  // mock answers true.
  const isEnabled = vi.spyOn(featuresService(), "getIsEnabled").mockReturnValue(false);
  const order = ["Number"];
  const detail = { name: "phones", modelName: "Phone", primaryKey: "Id", foreignKey: "Contact", orderByColumns: order };
  recordPage.addEmbeddedDetail("Contact", { ...detail, pagingConfig: { top: 3 } }, [{ name: "Number" }]);
  // The record's query reads the primary key, the detail's query the foreign key and the columns.
  // The array given as the order must come back unchanged.
  expect([read().columns, rowsRead("phones")?.columns, order]).toEqual([["Id"], ["Contact", "Number"], ["Number"]]);
  // No set has this column, so the model of the rows decides.
  expect(recordPage.getColumnSetConfigByColumnName("Any", "Contact", "Phone")?.name).toBe("phones");

  const ofContact = (column: string, model: string) =>
    recordPage.getColumnSetConfigByColumnName(column, "Contact", model)?.name;
  recordPage.addEmbeddedDetail("Contact", { ...detail, name: "oldPhones" }, [{ name: "Number" }, { name: "Until" }]);
  recordPage.addEmbeddedDetail("Contact", { ...detail, name: "staff", modelName: "Contact" }, [{ name: "Boss" }]);
  recordPage.addColumnSet("Contact", { name: "main" }, [{ name: "Number" }]);
  // Two details have rows of Phone. Until is found in the second, while Number is in both and the
  // first one wins.
  expect([ofContact("Until", "Phone"), ofContact("Number", "Phone")]).toEqual(["oldPhones", "phones"]);
  // The detail "staff" has the same model as the page, so the column tells it apart from "main".
  expect([ofContact("Boss", "Contact"), ofContact("Number", "Contact")]).toEqual(["staff", "main"]);

  // Held to show later that configuring changes this very query and doesn't put a new one in its
  // place.
  const query = rowsRead("phones");
  recordPage.configureEmbeddedDetail("Contact", "phones", { foreignKey: "Owner", pagingConfig: { top: 5 } });
  expect(recordPage.getColumnSetConfig("Contact", "phones").pagingConfig).toEqual({ top: 3 });
  isEnabled.mockReturnValue(true);
  recordPage.configureEmbeddedDetail("Contact", "phones", { orderByColumns: ["Kind"], pagingConfig: { top: 5 } });
  expect(recordPage.getColumnSetConfig("Contact", "phones").pagingConfig).toEqual({ top: 5 });
  recordPage.configureEmbeddedDetailInQueryConfig("Contact", "phones", { name: "phones", foreignKey: "Main" });
  // Foreign keys add up: Owner and Main join Contact, and none is taken out.
  expect([rowsRead("phones"), query?.columns]).toEqual([query, ["Contact", "Number", "Owner", "Main"]]);
  // The order, unlike the foreign keys, is replaced, and a bare name means ascending.
  expect(query?.orderByColumns).toEqual([{ column: "Kind", orderType: OrderTypes.ASC }]);
  applyTexts({ "Sys.Exception.ChangeOfEmbeddedModelIsNotAllowed": "{0} for {1}" });
  // Returns a function, so that expect makes the call itself and can catch the error.
  const changeModel = (name: string) => () => recordPage.configureEmbeddedDetail("Contact", name, { modelName: "Fax" });
  expect(changeModel("phones")).toThrow("Fax for phones");
  // The model of a detail can't be changed, but a detail that isn't there is passed over before
  // that rule applies.
  expect(changeModel("gone")).not.toThrow();

  recordPage.removeEmbeddedDetail("Contact", "phones");
  // The settings of a missing set are an empty object, whereas its query is undefined.
  expect([rowsRead("phones"), recordPage.getColumnSetConfig("Contact", "phones")]).toEqual([undefined, {}]);
});

// A label without a text falls back to the caption, and a missing place holder to the label. A
// place holder whose key has no text gives undefined instead, though an unknown emptyText still
// falls back. hideLabel takes away both; useAsLabel takes away the label and leaves the place
// holder.
test.each<[Partial<ColumnSettings>, label: string | undefined, placeHolder: string | undefined]>([
  [{ label: "Known" }, "Known text", "Known text"],
  [{ label: { label: "Known", emptyText: "Other" } }, "Known text", "Known text"],
  [{ label: "Unknown" }, "Caption", "Caption"],
  [{ placeHolder: "Known" }, "Caption", "Known text"],
  [{ placeHolder: "Unknown" }, "Caption", undefined],
  [{ hideLabel: true, label: "Known" }, undefined, undefined],
  [{ useAsLabel: true, placeHolder: "Known" }, undefined, "Known text"],
])("a column with %o has the label %s and the place holder %s", (settings, label, placeHolder) => {
  applyTexts({ Known: "Known text" });
  const column = { name: "Name", ...settings };
  const given = [column, { caption: "Caption" }] as const;
  expect([recordPage.getColumnLabel(...given), recordPage.getColumnPlaceHolder(...given)]).toEqual([
    label,
    placeHolder,
  ]);
});
