/*
 * Lays small made-up packages over one another with `ManifestMerger` and compares the whole
 * result, so a stray key fails a test as much as a wrong value. Feature switches come from a set
 * that stands in for the real lookup; a test turns a switch on by adding its code before it
 * merges. The first table covers how two values join, the later tests cover removal, feature parts
 * and the filter tables built from import lists.
 */
import { afterEach, expect, test } from "vitest";
import { override } from "#toolkit/classes/define";
import type { Manifest } from "./manifest";
import { ManifestMerger } from "./manifestMerger";

const switches = new Set<string>();
// `applyFeatures` asks `getIsEnabled` for each code, so this lookup decides which parts count. The
// set is emptied after each test, or a switch left on would change the next one.
override("Quovane.Features", { getIsEnabled: (code: string) => switches.has(code) });
afterEach(() => switches.clear());

const merge = (...manifests: object[]) => ManifestMerger.create({ manifests: manifests as Manifest[] }).merge();

// Each row holds a title, the earlier value, the later value and the expected one. Later entries
// are matched against the earlier list as it stood: with x in the old "A", then y and z in two new
// ones, z is merged with the original and y is lost. For the same reason two new "A" both stay.
// `NoMergeProperties` itself doesn't show in the result.
test.each<[string, unknown, unknown, unknown]>([
  ["names join, each once", ["A", "B"], ["B", "C"], ["A", "B", "C"]],
  ["numbers join, each once", [1, 2], [2, 3], [1, 2, 3]],
  ["records without a name are always new", [{ a: 1 }], [{ a: 1 }], [{ a: 1 }, { a: 1 }]],
  [
    "records of one name merge",
    [{ Name: "A", x: 1, y: [1] }],
    [{ Name: "A", y: [2] }],
    [{ Name: "A", x: 1, y: [1, 2] }],
  ],
  ["a name replaces a record", [{ Name: "A", x: 1 }, "B"], ["A"], ["A", "B"]],
  ["a record replaces a name", ["A", "B"], [{ Name: "A", x: 1 }], [{ Name: "A", x: 1 }, "B"]],
  [
    "of two later ones the last counts",
    [{ Name: "A", x: 1 }],
    [
      { Name: "A", y: 1 },
      { Name: "A", z: 1 },
    ],
    [{ Name: "A", x: 1, z: 1 }],
  ],
  ["a new name is looked for before the merge", ["B"], ["A", "A"], ["B", "A", "A"]],
  [
    "records merge key by key",
    { a: { b: 1 }, c: 0 },
    { a: { d: null }, c: { e: 1 } },
    { a: { b: 1, d: null }, c: { e: 1 } },
  ],
  [
    "what a record names replaces",
    { a: { b: 1 }, c: [1] },
    { a: { d: 1 }, c: [2], NoMergeProperties: ["a"] },
    { a: { d: 1 }, c: [1, 2] },
  ],
  ["names that every object has are names", { a: 1 }, { constructor: { b: 1 } }, { a: 1, constructor: { b: 1 } }],
])("%s", (_name, earlier, later, merged) => {
  // The values sit one level down, under `Settings`, because `merge` takes whole packages and
  // treats `Remove` and `Features` at their top level apart.
  expect(merge({ Settings: { value: earlier } }, { Settings: { value: later } })).toEqual({
    Settings: { value: merged },
  });
});

// "Deal" is removed and then added, so its old `Position` of 5 is gone; a plain merge would have
// kept it. Of the two "Contact" entries just the first loses "Notes" and its filter. In
// `Settings`, `on` goes although it is named with null, `off` stays false although it is named
// with true, and the unknown `gone` is passed over. A `Remove` that is a text changes nothing.
test("a package takes out of those before it what it names, and may add it anew", () => {
  const items = (...ModelDataImportConfig: unknown[]) => ({ SyncOptions: { ModelDataImportConfig } });
  const contact = { Name: "Contact", SyncColumns: ["Name", "Notes"], QueryFilter: {} };
  const earlier = {
    ...items("City", contact, { ...contact }, { Name: "Deal", Position: 5 }),
    CustomSchemas: ["A", "B"],
    Settings: { off: false, on: true, deep: { a: 1, b: 2 } },
    Remove: { Settings: true },
  };
  const Remove = {
    ...items("City", "Deal", { Name: "Contact", SyncColumns: ["Notes"], QueryFilter: true }),
    CustomSchemas: ["A"],
    Settings: { off: true, on: null, deep: { a: true }, gone: { a: true } },
  };
  const merged = merge(earlier, { Remove, ...items({ Name: "Deal", Ignore: true }) }, { Remove: "everything" });
  expect(merged).toEqual({
    ...items({ Name: "Contact", SyncColumns: ["Name"] }, contact, { Name: "Deal", Ignore: true }),
    CustomSchemas: ["B"],
    Settings: { off: false, deep: { b: 2 } },
    // There was nothing before the first package.
    Remove: { Settings: true },
  });
  // The merger works on a deep copy, so the packages passed in keep all four entries and both
  // columns. `contact` also stands in the expected result above, which a change to it would
  // distort.
  expect([earlier.SyncOptions.ModelDataImportConfig.length, contact.SyncColumns]).toEqual([4, ["Name", "Notes"]]);
});

test("parts of a package count while their switches are on, the later ones over the earlier", () => {
  const Features = {
    one: { Settings: { a: 1, list: ["x"] }, Features: { two: { Settings: { nested: true } } } },
    two: { Settings: { a: 2 }, Remove: { OfflineModels: ["City"] } },
    three: { Settings: { c: 3 }, NoMergeProperties: ["Settings"] },
  };
  // The same packages serve all three runs, which works because each merger copies them.
  const packages = [{ OfflineModels: ["City", "Deal"] }, { Settings: { a: 0, list: ["y"] }, Features }];
  const results = [[], ["one", "two"], ["one", "three"]].map((codes) => {
    // `afterEach` runs once the whole test is over, so the switches of the previous run must be
    // cleared here.
    switches.clear();
    for (const code of codes) switches.add(code);
    return merge(...packages);
  });
  // With "one" and "two", `a` goes from 0 to 1 to 2, and the `Remove` of "two" takes "City" from
  // the package before. `nested` is absent even though "two" is on, since features within a part
  // are dropped. With "three", `Settings` is replaced whole.
  expect(results).toEqual([
    { OfflineModels: ["City", "Deal"], Settings: { a: 0, list: ["y"] } },
    { OfflineModels: ["Deal"], Settings: { a: 2, list: ["y", "x"] } },
    { OfflineModels: ["City", "Deal"], Settings: { c: 3 } },
  ]);
});

test("the tables of filters leave out packages without an import list", () => {
  const filter = (value: number) => ({ QueryFilter: { value }, RequiredDataFilter: value > 1 ? { value } : null });
  const importing = (...ModelDataImportConfig: unknown[]) => ({ SyncOptions: { ModelDataImportConfig } });
  const manifests = [
    importing("City", { Name: "Contact", ...filter(1) }, { Name: "Deal", ...filter(2) }),
    { Remove: importing("Deal"), Features: { on: importing({ Name: "Order", ...filter(3) }) } },
    { ...importing({ Name: "Visit" }), Features: { on: importing({ Name: "Task", ...filter(4) }) } },
  ] as Manifest[];
  switches.add("on");
  const merger = () => ManifestMerger.create({ manifests });
  // The second package has no list outside `Remove` and `Features`, so it is left out before
  // merging: "Deal" stays and "Order" never appears, even with the switch on. "City" is a bare
  // name and has no entry. `toEqual` would also accept a missing `Visit`.
  expect(merger().mergeQueryFilters()).toEqual({
    Contact: { value: 1 },
    Deal: { value: 2 },
    Visit: undefined,
    Task: { value: 4 },
  });
  expect(merger().mergeRequiredDataFilters()).toEqual({ Deal: { value: 2 }, Task: { value: 4 } });
  // With its one package left out, the merge starts from an empty object and finds no items.
  expect(ManifestMerger.create({ manifests: manifests.slice(1, 2) }).mergeQueryFilters()).toEqual({});
});
