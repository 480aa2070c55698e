/*
 * Checks how the settings of a list decide which columns its query reads. Most steps set something
 * through gridPage and then compare the query's columns, whose order shows when a column was added
 * or taken out and added again. lookupGridPage serves as the counterpart that must stay
 * unaffected.
 */
import { beforeEach, expect, test } from "vitest";
import "#core/startup/sharedMembers";
import { applyTexts } from "#core/texts/texts";
import { OrderTypes } from "#core/vocabulary/enums";
import { applicationConfig } from "#structure/applicationConfig";
import { root } from "#toolkit/classes/registry";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { gridPage, lookupGridPage } from "./gridPage";

beforeEach(() => applicationConfig.clear());

const read = () => gridPage.getQueryConfig("Contact").columns;

test("a list reads what its rows show, as long as any of its settings needs it", () => {
  gridPage.setPrimaryColumn("Contact", "Name");
  gridPage.setSubtitleColumns("Contact", ["City", { name: "Account" }]);
  gridPage.setSearchColumns("Contact", ["Name", "Phone"]);
  // City is now needed twice: by the subtitle, and for good under no setting.
  gridPage.addColumns("Contact", "City");
  expect(read()).toEqual(["Name", "City", "Account", "Phone"]);
  gridPage.setPrimaryColumn("Contact", "Title");
  gridPage.setSubtitleColumns("Contact", ["Title"]);
  // Name left the primary column but is still searched, and City is kept by addColumns. Account
  // had the subtitle alone to need it, so it is gone.
  expect(read()).toEqual(["Name", "City", "Phone", "Title"]);
  gridPage.setSearchColumn("Contact", "Phone");
  gridPage.removeColumns("Contact", ["Title", "Owner"]);
  // Setting the search column releases Name and Phone and adds Phone again at the end.
  // removeColumns then takes Title out although two settings still show it; Owner was not there,
  // which does no harm.
  expect(read()).toEqual(["City", "Phone"]);
  expect(lookupGridPage.getQueryConfig("Contact").columns).toEqual([]);
});

test("columns of which a function makes a text are read from then on", () => {
  const convertFunction = () => "text";
  gridPage.setPrimaryColumn("Contact", { columns: ["First", "Last"], convertFunction });
  gridPage.setSecondaryColumn("Contact", { columns: ["Last"] });
  // With a function given, the columns are read but just the function is kept. Without one, the
  // columns themselves are kept.
  expect(gridPage.getConfig("Contact")).toEqual({ primaryColumn: convertFunction, secondaryColumn: ["Last"] });
  gridPage.setPrimaryColumn("Contact", "Name");
  gridPage.setSecondaryColumn("Contact", () => "text");
  // The function kept for the primary column names no columns, so replacing it releases neither
  // First nor Last. Last is released by the secondary column but stays for that reason.
  expect(read()).toEqual(["First", "Last", "Name"]);
  // Name is released here under no setting, so the primary column's need keeps it in the query.
  gridPage.updateQueryConfigColumns("Name", ["Title", { name: "Phone" }], gridPage.getQueryConfig("Contact"));
  expect(read()).toEqual(["First", "Last", "Name", "Title", "Phone"]);
});

test("single columns of a row can be configured, and texts are found by their keys", () => {
  applyTexts({ Known: "Known text" });
  (root.IconsConfiguration as KeyedCollection<string>).add("NoPhoto", "AAAA");
  const columns = ["City", { name: "Account", label: "Firm" }];
  // Both lists get the same array. Configuring copies it first, or the changes below would show up
  // in the lookup list too.
  for (const list of [gridPage, lookupGridPage]) list.setGroupColumns("Contact", columns);
  gridPage.configureGroupColumn("Contact", "City", { isMultiline: true });
  gridPage.configureGroupColumn("Contact", "Account", { isMultiline: true });
  // No subtitle columns are set, so there is nothing to configure and no entry appears.
  gridPage.configureSubtitleColumn("Contact", "City", { isMultiline: true });
  gridPage.setSecondaryColumn("Contact", "Phone", "Known");
  gridPage.setImageColumn("Contact", "Photo.Data", "NoPhoto");
  gridPage.setOrderByColumns("Contact", "Name");
  // City was a plain name and became an object, while Account kept its label, as the settings are
  // merged into it. toEqual disregards keys that are undefined.
  expect(gridPage.getConfig("Contact")).toEqual({
    groupColumns: [
      { name: "City", isMultiline: true },
      { name: "Account", label: "Firm", isMultiline: true },
    ],
    secondaryColumn: "Phone",
    secondaryColumnLabel: "Known text",
    imageColumn: "Photo.Data",
    defaultImage: "data:image/png;base64,AAAA",
  });
  expect(lookupGridPage.getConfig("Contact")).toEqual({ groupColumns: ["City", { name: "Account", label: "Firm" }] });
  expect(gridPage.getQueryConfig("Contact").orderByColumns).toEqual([{ column: "Name", orderType: OrderTypes.ASC }]);
});

test("the panel over a list has further modules, in order", () => {
  // The collection is made when the first module is added. Until then removing and configuring do
  // nothing.
  gridPage.removeAdditionalFilterModule("Contact", "Period");
  gridPage.configureAdditionalFilterModule("Contact", "Period", { position: 1 });
  gridPage.setAdditionalFilterModule("Contact", { name: "Period", position: 1 });
  gridPage.addAdditionalFilterModule("Contact", { name: "Status", position: 2, type: "qvlookupfilter" });
  gridPage.configureAdditionalFilterModule("Contact", "Status", { position: 0 });
  const modules = gridPage.getConfig("Contact").additionalFilterModules?.getCollection().getRange();
  expect(modules).toEqual([
    { name: "Status", position: 0, type: "qvlookupfilter" },
    { name: "Period", position: 1 },
  ]);
});
