/*
 * Checks details, section filters, actions and menus through the settings that they leave behind.
 * The tests write by way of the singletons and read back from collections under the shared
 * applicationConfig. Model settings are cleared before each test, while the menus outlast that
 * clearing, as the last test shows.
 */
import { beforeEach, expect, test } from "vitest";
import "#core/startup/sharedMembers";
import { applyTexts } from "#core/texts/texts";
import { ChangeModes } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { applicationConfig } from "#structure/applicationConfig";
import { root } from "#toolkit/classes/registry";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { actions } from "./actions";
import { details } from "./details";
import { menus } from "./menus";
import { recordPage } from "./recordPage";
import { section } from "./section";

beforeEach(() => applicationConfig.clear());

test("a detail stands among the model's details and among the column sets, and changes in both", () => {
  applyTexts({ DealsTitle: "Deals" });
  const given = { name: "Deals", title: "DealsTitle", model: "Deal", parentColumnName: "Contact" };
  // One object serves two models. This works because details.add copies it before changing the
  // title and the filter.
  for (const model of ["Account", "Contact"]) details.add(model, given);
  const parentFilter = Filter.create({ property: "Owner" });
  details.add("Contact", { name: "Tasks", title: "Unknown", parentColumnName: "Contact", parentFilter });
  const [deals, tasks] = details.get("Contact").getRange();
  expect(deals).toMatchObject({ title: "Deals", isStandardDetail: true, parentFilter: { property: "Contact" } });
  // A title whose key has no text becomes undefined instead of showing the key. The given
  // parentFilter wins over one made from parentColumnName.
  expect([tasks?.title, tasks?.parentFilter]).toEqual([undefined, parentFilter]);

  details.setOrder("Contact", { Deals: 2, Tasks: 1 });
  details.configure("Contact", "Deals", { showForVisibleModule: true });
  details.setChangeModes("Contact", "Deals", [ChangeModes.Create, ChangeModes.Delete]);
  details.setChangeModes("Contact", "Tasks", []);
  // No detail has this name, so the call must pass without an error.
  details.setChangeModes("Contact", "Gone", []);
  const sets = () => recordPage.getColumnSets("Contact").getRange();
  expect(sets()).toEqual(details.get("Contact").getRange());
  // The order was set on the details alone, yet the column sets follow, since both collections
  // hold the same records. Tasks at 1 comes before Deals at 2. An empty list of modes gives 0,
  // Create with Delete gives 5.
  expect(sets()).toMatchObject([{ changeMode: 0 }, { title: "Deals", showForVisibleModule: true, changeMode: 5 }]);
  details.remove("Contact", "Deals");
  expect(sets()).toEqual([tasks]);
});

test("conditions of a section or a detail add up, and are taken out by name", () => {
  const filter = (name: string) => Filter.create({ name, property: name });
  // Reads the top level alone, so a condition inside a group doesn't appear here.
  const names = () => section.getConfig("Contact").filter?.subfilters?.map((subfilter) => subfilter.name);
  // Nothing has been added yet; removing must cope with that.
  section.removeFilter("Contact", "Own");
  section.addFilter("Contact", filter("Own"));
  section.addFilter("Contact", filter("Open"));
  section.addFilter("Contact", Filter.create({ name: "Group", type: 1 }));
  section.addFilter("Contact", filter("Late"), "Group");
  // A second "Own" replaces the first and goes to the end, hence Open, Group, Own.
  section.addFilter("Contact", filter("Own"));
  expect(names()).toEqual(["Open", "Group", "Own"]);
  expect(section.getConfig("Contact").filter?.findSubfilterByName("Late")).not.toBeNull();
  section.removeFilter("Contact", "Own");
  expect(names()).toEqual(["Open", "Group"]);
  // Without a name the whole filter goes.
  section.removeFilter("Contact");
  expect(section.getConfig("Contact").filter).toBeUndefined();
  section.addFilter("Contact", Filter.create({ name: "Group", type: 1 }));
  section.addFilter("Contact", filter("Late"), "Group");
  // A single condition is itself the section's filter, without a wrapper. Here that is Group, so
  // the names read are those of its own subfilters.
  expect(names()).toEqual(["Late"]);

  details.add("Contact", { name: "Tasks" });
  for (const name of ["Tasks", "Gone"]) details.addFilter("Contact", name, filter("Open"));
  expect(details.get("Contact").get("Tasks")?.filters?.property).toBe("Open");
  details.removeFilter("Contact", "Tasks", "Open");
  // Taking out the last condition leaves undefined, not an empty group.
  expect(details.get("Contact").get("Tasks")?.filters).toBeUndefined();
});

test("preview pages offer an action unless it says otherwise, whatever is configured later", () => {
  (root.IconsConfiguration as KeyedCollection<string>).add("Phone", "AAAA");
  actions.add("Contact", { name: "Call", position: 2, icon: { ImageId: "Phone" } });
  actions.add("Contact", { name: "Hide", position: 1, isVisibleInPreview: false });
  // Configuring must not bring back the default of true that adding fills in for
  // isVisibleInPreview.
  actions.configure("Contact", "Hide", { title: "Hide it" });
  expect(actions.get("Contact").getRange()).toEqual([
    { name: "Hide", position: 1, isVisibleInPreview: false, title: "Hide it" },
    {
      name: "Call",
      position: 2,
      isVisibleInPreview: true,
      icon: "data:image/png;base64,AAAA",
      iconCls: "x-icon-custom",
    },
  ]);
});

test("menus keep their actions in order, beyond the configuration of a revision", () => {
  // These references are taken before the clearing and still serve after it, so the collections
  // must be emptied or kept in place, not replaced.
  const { menuActions, settingsActions } = applicationConfig;
  // Added out of order on purpose: help at 5 has to come out before logout at 999.
  for (const [name, position] of Object.entries({ logout: 999, help: 5, old: 1 }))
    menus.addMenuAction({ name, position });
  menus.removeMenuAction("old");
  menus.addSettingsAction({ name: "about" });
  applicationConfig.clear();
  expect([menuActions, settingsActions].map((menu) => menu.getRange().map(({ name }) => name))).toEqual([
    ["help", "logout"],
    ["about"],
  ]);
  menus.removeSettingsAction("about");
  expect(settingsActions.getCount()).toBe(0);
});
