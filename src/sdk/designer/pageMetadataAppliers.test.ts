/*
 * Runs the page appliers on small stored settings and checks what they leave in
 * `applicationConfig`. `settings` wraps the values in a layer with a single insert, so they go
 * through the merging of layers, and the model comes from `entitySchemaName`. Classes and texts
 * that a case depends on are defined inside it.
 */
import { beforeEach, expect, test } from "vitest";
import "#core/startup/sharedMembers";
import { applyTexts } from "#core/texts/texts";
import { applicationConfig } from "#structure/applicationConfig";
import { define } from "#toolkit/classes/define";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { ActionsMetadataApplier } from "./actionsMetadataApplier";
import { GridPageMetadataApplier } from "./gridPageMetadataApplier";
import { RecordPageMetadataApplier } from "./recordPageMetadataApplier";

// The configuration is shared between tests, and what one adds would show up in the next.
beforeEach(() => applicationConfig.clear());

const config = (model = "Contact") => applicationConfig.getModelConfig(model);
/**
 * The insert names no parent, so the item stands at the root, where the applier takes the first
 * one as its metadata.
 */
const settings = (values: object) => [
  { operation: "insert", name: "settings", values: { entitySchemaName: "Contact", ...values } },
];
const row = (columnName: string, row: number) => ({ name: columnName, columnName, row });

test("a row shows a secondary column, or else subtitles and labelled columns", () => {
  const ColumnConfigs: KeyedCollection = KeyedCollection.create();
  ColumnConfigs.add("City", { caption: "Town" });
  define("Contact", { statics: { ColumnConfigs } });
  const subtitleItems = [row("Phone", 1), row("Email", 0)];
  const groupItems = [row("City", 0), row("Owner", 1)];
  GridPageMetadataApplier.applyMetadata(settings({ items: [], subtitleItems, groupItems }));
  // Owner has no caption, so its label is undefined, which `toEqual` treats like a missing one.
  expect(config().gridConfig).toEqual({
    subtitleColumns: ["Email", "Phone"],
    groupColumns: [{ name: "City", label: "Town" }, { name: "Owner" }],
  });
  // Without this the subtitles and groups from above would still be in the config and break the
  // exact comparison.
  applicationConfig.clear();
  const items = [row("Name", 0), row("Title", 0), row("Age", 1), row("Owner", 2)];
  GridPageMetadataApplier.applyMetadata(settings({ items, subtitleItems, groupItems }));
  expect(config().gridConfig).toEqual({ primaryColumn: "Title", secondaryColumn: "Age" });
});

test("a record page gets its column sets and details, each with the rules of its model", () => {
  applyTexts({ DealsTitle: "Deals" });
  define("Quovane.test.Rule", { getRequiredColumns: () => ["Name"] });
  const businessRules = [{ ruleType: "Quovane.test.Rule" }];
  const filter = { masterColumn: "Id", detailColumn: "Contact" };
  const columnSets = [
    { name: "primaryColumnSet", position: 0, items: [{ ...row("Name", 1), hidden: false }, row("Title", 0)] },
    {
      name: "phones",
      position: 2,
      caption: "Phones",
      isDetail: true,
      entitySchemaName: "Phone",
      filter,
      businessRules,
    },
    { name: "more", position: 1, items: [{ ...row("Age", 0), hidden: true }] },
  ];
  // Both get position 9 and a caption such as "DealsTitle", a key for which a text is set above,
  // so that title must come out as "Deals".
  const details = ["Deal", "Task"].map((name) => ({
    name,
    position: 9,
    caption: `${name}sTitle`,
    entitySchemaName: name,
    filter,
  }));
  RecordPageMetadataApplier.applyMetadata(settings({ columnSets, details }));

  const { columnSets: sets, recordQueryConfig, primaryColumnSetName, businessRules: rules } = config();
  const shown = sets
    .getCollection()
    .getRange()
    .map(({ name, columns }) => [
      name,
      ...columns
        .getCollection()
        .getRange()
        .map((column) => column.name),
    ]);
  expect(shown).toEqual([["primaryColumnSet", "Title", "Name"], ["Deal"], ["more"], ["Task"], ["phones"]]);
  // Age is hidden and shows in no set, yet it is queried; so is Id, which the filters name as
  // master column.
  expect([primaryColumnSetName, recordQueryConfig.columns]).toEqual([
    "primaryColumnSet",
    ["Name", "Title", "Id", "Age"],
  ]);
  // The rule is given with the detail `phones`, so it must land on the model Phone and not on
  // Contact.
  expect([rules.getCount(), config("Phone").businessRules.getCount()]).toEqual([0, 1]);
  expect(sets.get("phones")).toMatchObject({
    title: "Phones",
    modelName: "Phone",
    primaryKey: "Id",
    foreignKey: "Contact",
  });
  expect(config().details.get("Deal")).toMatchObject({
    title: "Deals",
    model: "Deal",
    parentColumnName: "Contact",
    masterColumnName: "Id",
  });
});

test("actions are offered on preview pages, under the names of their classes", () => {
  // Neither an empty layer nor settings without `items` may add an action; the comparison of the
  // whole list below would show one.
  ActionsMetadataApplier.applyMetadata([]);
  ActionsMetadataApplier.applyMetadata(settings({}), settings({}).slice(1));
  ActionsMetadataApplier.applyMetadata(
    settings({ items: [{ name: "Quovane.ActionCopy" }, { name: "Own", title: "OwnTitle" }] }),
  );
  // The applier doesn't pass the preview flag and the position itself; they are expected on the
  // stored action all the same.
  const shown = { isVisibleInGrid: false, isVisibleInPreview: true, isDisplayTitle: true, position: 0 };
  expect(config().actions.getCollection().getRange()).toEqual([
    { ...shown, name: "Quovane.ActionCopy", actionClassName: "Quovane.ActionCopy" },
    { ...shown, name: "Own", actionClassName: "Own", title: "OwnTitle" },
  ]);
});
