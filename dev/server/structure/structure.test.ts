/*
 * Checks what Structure gives to clients: contents, marks of change, the manifest's script and
 * described models. The tests share one set of models and one configuration, and each builds its
 * own structures from them, with changes or a workplace where needed.
 */
import { expect, test } from "vitest";
import type { Configuration } from "../company/company";
import type { Column, Model } from "../store/model";
import { Models } from "../store/models";
import { Structure, type StructureChanges, unchanged } from "./structure";

/**
 * A lookup is named after its target unless a second name is given.
 */
const to = (name: string, model = name): Column => ({ name, type: "lookup", referenceSchemaName: model });
const model = (name: string, columns: Column[] = []): Model => ({
  name,
  caption: { "en-GB": name, "de-DE": `${name} (de)` },
  columns,
});

/**
 * Contact and Account refer to each other, and Account also to itself, which gives the order a
 * loop to handle. Nothing refers to Unused.
 */
const models = new Models([
  model("Contact", [
    { name: "Name", type: "string", caption: { "en-GB": "Full name" }, isUnique: true },
    to("Account"),
  ]),
  model("Account", [to("PrimaryContact", "Contact"), to("Parent", "Account"), to("Logo", "SysImage")]),
  model("Visit", [to("Deal")]),
  model("Deal", [to("Stage")]),
  model("Stage"),
  model("SysAdminUnit"),
  model("SysImage"),
  model("Unused"),
]);
/**
 * Contact is named in the manifest, but Visit only in the module's text and in a workplace that
 * must be chosen first.
 */
const configuration: Configuration = {
  manifest: [{ Modules: { Contact: { Title: "ContactTitle" } } }],
  workplaces: { Outdoors: { Modules: { Visit: {} } } },
  titles: { ContactTitle: { "en-GB": 'The "contacts"', "de-DE": "Kontakte" } },
  modules: { MobileVisits: 'Quovane.sdk.Details.add("Contact", {model: "Visit"});' },
  generatedPages: { MobileVisitGridPage: { modelName: "Visit", pageType: "Grid" } },
};
const structure = (changes?: StructureChanges, workplace?: string) =>
  new Structure(models, configuration, changes, workplace);

test("the contents name what is configured and what that refers to, with referenced models first", () => {
  const contents = structure().contents();
  // Visit comes from the module's text, Deal and Stage follow over lookups, and the rest is
  // required anyway. Unused is left out.
  expect(contents.models).toEqual(["Account", "Contact", "Deal", "Stage", "SysAdminUnit", "SysImage", "Visit"]);
  // The walk starts at Account, reaches Contact and comes back, so these two close as one group,
  // after SysImage, to which Account refers. Stage precedes Deal for the same reason.
  expect(contents.modelTopologicalOrder).toEqual([
    "SysImage",
    "Account",
    "Contact",
    "Stage",
    "Deal",
    "SysAdminUnit",
    "Visit",
  ]);
  // Account's reference to itself makes no loop of its own, as only groups of two or more count.
  expect(contents.modelLoops).toEqual([["Account", "Contact"]]);
  expect(contents.sourcecode).toEqual(["MobileVisits", "MobileVisitGridPage"]);
  const { sys, models, sourcecode } = contents.attachedMetadata;
  expect(Object.keys({ ...sys, ...models, ...sourcecode })).toEqual([
    "appmanifest",
    ...contents.models,
    ...contents.sourcecode,
  ]);
  // A generated page carries its settings in place of a mark.
  expect(sourcecode.MobileVisitGridPage).toEqual({ autogenerate: true, modelName: "Visit", pageType: "Grid" });
});

test("an item has another mark exactly when it has changed", () => {
  const changed = structure({
    ...unchanged,
    modules: { MobileVisits: 'Quovane.sdk.Details.add("Contact", {model: "Deal"});', More: "" },
  });
  const [before, after] = [structure().contents(), changed.contents()].map((contents) => contents.attachedMetadata);
  expect(after!.sys).toEqual(before!.sys);
  expect(after!.models.Contact).toEqual(before!.models.Contact);
  expect(after!.sourcecode.MobileVisits).not.toEqual(before!.sourcecode.MobileVisits);
  expect(after!.sourcecode).toHaveProperty("More");
  // An empty text is still a module; only null takes one away.
  expect(changed.module("More")).toBe("");
  expect(structure({ ...unchanged, modules: { MobileVisits: null } }).module("MobileVisits")).toBeUndefined();
});

test("the manifest's script hands over the packages, with that of the workplace, and the titles of a culture", () => {
  const run = (culture: string, workplace?: string) => {
    const texts: Record<string, string> = {};
    let packages: unknown;
    const Quovane = { ApplicationConfig: { load: (given: unknown) => (packages = given) } };
    // Runs the script as a client would, with both globals passed as parameters, so the test sees
    // what it assigns and loads.
    new Function("LocalizableStrings", "Quovane", structure(unchanged, workplace).manifest(culture))(texts, Quovane);
    return { texts, packages };
  };
  expect(run("de-DE")).toEqual({ texts: { ContactTitle: "Kontakte" }, packages: configuration.manifest });
  // Without a French title the English one is used, and its quotation marks must survive being
  // written into a script.
  expect(run("fr-FR").texts.ContactTitle).toBe('The "contacts"');
  const { manifest, workplaces } = configuration;
  // The package of the workplace follows the common ones.
  expect(run("de-DE", "Outdoors").packages).toEqual([...manifest, workplaces?.Outdoors]);
});

test("models are described in the words of a culture", () => {
  const described = structure().model("Contact", "de-DE") as any;
  expect(described).toMatchObject({
    name: "Contact",
    caption: "Contact (de)",
    primaryColumnName: "Id",
    isVirtual: false,
  });
  const column = (name: string) => described.columns.find((column: Column) => column.name === name);
  // The comparison is exact, so it also shows that isUnique is dropped. The caption is English
  // because the column has no German one.
  expect(column("Name")).toEqual({ name: "Name", type: "string", caption: "Full name", uid: expect.any(String) });
  expect(column("Account")).toMatchObject({ referenceSchemaName: "Account", referenceColumnName: "Id" });
  // Id and CreatedBy aren't declared above: Models adds them to each model given here.
  expect(column("Id")).toMatchObject({ type: "guid", isRequired: true });
  expect(column("CreatedBy")).toMatchObject({ type: "lookup", referenceSchemaName: "Contact" });
  expect(structure().model("Nothing", "de-DE")).toBeUndefined();
});
