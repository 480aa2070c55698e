/*
 * Feeds layers of operations to `MetadataApplier.applyDiff` and checks the tree that comes out,
 * together with what was logged on the way. The table of cases compares a short outline of the
 * tree; the tests after it look at aliases and at the older parameter name. The spies on the
 * logger are shared, so their calls are cleared after each test.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { applyTexts } from "#core/texts/texts";
import { MetadataApplier } from "./metadataApplier";
import type { Item } from "./metadataUtils";
import type { Operation } from "./operation";

/**
 * A faulty operation is logged and not thrown out of `applyDiff`, so the spy's calls are where the
 * tests find it.
 */
const errors = vi.spyOn(logger, "logException").mockImplementation(() => {});
const warnings = vi.spyOn(logger, "warn").mockImplementation(() => {});

beforeEach(() => {
  applyTexts({
    "Sys.Exception.MetadataApplier.LoopDependency": "loop {0}",
    "Sys.Exception.MetadataApplier.RequiredParameterNotFound": "no {0}",
    "Sys.Exception.MetadataApplier.ItemWithItemsPropertyMergeException": "{0} holds {1}",
    "Sys.Exception.MetadataApplier.NotContainerItemInsertException": "{0} holds nothing",
    "Sys.MetadataApplier.ParameterNameObsolete": "{0} is {1}",
    "Sys.MetadataApplier.PropertyInParameterObsolete": "{0} without {1}",
  });
});
// Forgets the calls but keeps the silent replacements, which are set once for the whole module.
afterEach(() => vi.clearAllMocks());

/**
 * `more` comes last and can replace any default. The empty `items` list lets the new item take
 * others in; with `values: {}` it couldn't.
 */
const insert = (name: string, parentName?: string, more: Operation = {}): Operation => ({
  operation: "insert",
  name,
  parentName,
  propertyName: "items",
  values: { items: [] },
  ...more,
});
/**
 * Has no `values`, so the moved item keeps its own content; with them it would get those instead.
 */
const move = (name: string, parentName?: string, more: Operation = {}): Operation => ({
  operation: "move",
  name,
  parentName,
  propertyName: "items",
  ...more,
});
const remove = (name: string, properties?: string[]): Operation => ({ operation: "remove", name, properties });
const merge = (name: string, values: Operation["values"]): Operation => ({ operation: "merge", name, values });
/**
 * The kind is written after the spread, or "move" would stay. The default `{}` matters, since a
 * set without `values` fails the check for required parameters.
 */
const set = (name: string, parentName?: string, values: Operation["values"] = {}): Operation => ({
  ...move(name, parentName, { values }),
  operation: "set",
});

/** "Page(Name Phone=1)": items with what they hold, and other properties behind "=". */
function outline(items: readonly Item[]): string {
  // An empty `items` list isn't written, so "Name" stands for an item with or without one. A Page
  // whose `kind` holds Grid with `wide: 1` gives "Page=Grid=1".
  const write = ({ name, items: below, ...values }: Item): string => {
    const value = Object.values(values).map((held) => `=${(held as Item)?.name ? write(held as Item) : held}`);
    return name + value.join("") + (Array.isArray(below) && below.length > 0 ? `(${outline(below)})` : "");
  };
  return items.map(write).join(" ");
}

const page = [insert("Page"), insert("Main", "Page"), insert("Name", "Main"), insert("Phone", "Main")];

// Cases without a fourth entry expect no errors. In the second case, Name is taken out of Main
// before Email goes in at 0 and Name at 1, so Phone ends up last; its merged row shows as "=0".
test.each<[about: string, layers: Operation[][], result: string, errors?: string[]]>([
  ["nothing", [[], []], ""],
  [
    "changed, moved and new items take the places that they name",
    [page, [merge("Phone", { row: 0 }), move("Name", "Main", { index: 1 }), insert("Email", "Main", { index: 0 })]],
    "Page(Main(Email Name Phone=0))",
  ],
  ["parents may come later than what they hold", [[...page].reverse()], "Page(Main(Phone Name))"],
  [
    "items keep what was put into them until their parent came",
    [
      [
        insert("Inner", "Parent"),
        insert("Deep", "Inner"),
        insert("Parent", undefined, { name: "", values: { name: "Parent", items: [] } }),
      ],
    ],
    "Parent(Inner(Deep))",
  ],
  ["an item whose parent never comes stays at the root", [[insert("Name", "Gone"), insert("Page")]], "Page Name"],
  [
    "what holds others moves with them, but for those that move elsewhere",
    [page, [insert("Other", "Page"), move("Main", "Other"), move("Phone", "Page", { index: 0 })]],
    "Page(Phone Other(Main(Name)))",
  ],
  ["an item can't move into what it holds itself", [page, [move("Main", "Name")]], "Page Main(Name Phone)"],
  ["what is removed isn't moved", [page, [move("Name", "Page"), remove("Name")]], "Page(Main(Phone))"],
  [
    "an item can't move in the layer that brings it",
    [page, [insert("New", "Main"), move("New", "Page")]],
    "Page(Main(Name Phone New))",
  ],
  [
    "a new item takes the place of the old one, under the parent that is named",
    [page, [set("Name", "Main", { row: 1 }), set("Phone"), set("Email", "Page")]],
    "Page(Main(Name=1) Email) Phone",
  ],
  [
    "a property may hold a single item, which can be replaced and removed",
    [
      [insert("Page", undefined, { values: { view: { name: "Old" }, kind: { name: "Grid" } } })],
      [insert("New", "Page", { propertyName: "view", values: {} }), set("Grid", "Page", { wide: 1 })],
      [remove("New")],
    ],
    "Page=Grid=1",
  ],
  [
    "properties are removed alone",
    [[...page, insert("Row", "Main", { values: { row: 1 } })], [remove("Row", ["row"])]],
    "Page(Main(Name Phone Row))",
  ],
  [
    "a layer with a fault isn't applied, the next one is",
    [page, [remove("Name"), set("Phone"), { operation: "merge", name: "Main" }], [remove("Phone")]],
    "Page(Main(Name))",
    ["no values"],
  ],
  [
    "an operation needs a kind, and no item holds itself",
    [page, [{ name: "Name" }], [insert("A", "A")]],
    "Page(Main(Name Phone))",
    ["no operation", "loop A"],
  ],
  [
    "what was done before a fault stays",
    [
      page,
      [merge("Name", { row: 1 }), insert("A", "Name", { propertyName: "none" }), remove("Name", ["row"])],
      [remove("Phone")],
    ],
    "Page(Main(Name=1))",
    ["Name holds nothing"],
  ],
  [
    "what holds items isn't merged, an empty list is replaced",
    [page, [merge("Name", { items: 5 }), merge("Main", { row: 1, items: [] })]],
    "Page(Main(Name Phone))",
    ["Main holds items"],
  ],
])("%s", (_, layers, result, expected = []) => {
  // The layers are compared with a copy from before the run, since `applyDiff` must leave its
  // input as it was.
  const before = structuredClone(layers);
  expect(outline(MetadataApplier.applyDiff(layers))).toBe(result);
  expect(errors.mock.calls.map(([, error]) => (error as Error).message)).toEqual(expected);
  expect(layers).toEqual(before);
});

test("changes of an older item mean the one that took its place, but for what that excludes", () => {
  const alias = { name: "Old", excludeProperties: ["row"], excludeOperations: ["remove"] };
  // In the second layer the removal of Old is dropped, its merge changes the width of New to 2 but
  // leaves row at 1, and `label` still goes, as cutting properties isn't held back. Then `row: 3`
  // gets in because that merge names New itself, and the move without a parent puts New at the
  // root.
  const items = MetadataApplier.applyDiff([
    [insert("Page"), insert("New", "Page", { alias, values: { row: 1, width: 1, label: "a" } })],
    [remove("Old"), merge("Old", { row: 2, width: 2 }), remove("Old", ["label"])],
    [move("Old"), merge("New", { row: 3 })],
    [merge("New", { width: 4 })],
  ]);
  expect(items).toEqual([
    { name: "Page", items: [] },
    { name: "New", row: 3, width: 4 },
  ]);
  expect([errors, warnings].map(({ mock }) => mock.calls.length)).toEqual([0, 0]);
});

test("an older name of a parameter is understood, with a warning", () => {
  // Both names are given here, and `nameTo` wins over `parentName`: Name lands in Page, not in
  // Main.
  const items = MetadataApplier.applyDiff([page, [move("Name", "Main", { nameTo: "Page" })]]);
  expect(outline(items)).toBe("Page(Main(Phone) Name)");
  expect(warnings.mock.calls).toEqual([["nameTo is parentName"]]);
});
