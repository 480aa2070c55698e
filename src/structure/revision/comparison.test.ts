/*
 * Compares an old and a new table of contents through `createComparer` and checks which items
 * count as new, modified or unchanged. Version 2 compares the attached marks; any other version
 * takes the name lists and reports everything as new.
 */
import { expect, test } from "vitest";
import type { AppMetadata, Marks } from "./appMetadata";
import { AppMetadataBaseComparer } from "./comparison";

/**
 * With version 2 the three name lists have no effect, which is why "Contact" is never reported in
 * the first table.
 */
const metadata = (attachedMetadata: Marks, version: unknown = 2): AppMetadata => ({
  version,
  sys: ["appmanifest"],
  models: ["Contact"],
  sourcecode: ["Page"],
  attachedMetadata,
});
const page = (pageType: string) => ({ autogenerate: true as const, modelName: "Contact", pageType });
const at = (modifiedOn?: string) => ({ modifiedOn });

// Each row gives the old mark, the new mark, the expected kind and, where it matters, the item's
// name. 12:00 at +02:00 is 10:00 UTC, hence unchanged. Missing moments become NaN, which equals
// nothing, so such an item is modified each time. "constructor" must not find the property that
// every object inherits.
test.each([
  ["nothing was known", undefined, at("2026-01-01T00:00:00Z"), "new"],
  ["another thing of that name was inherited", undefined, ["a"], "new", "constructor"],
  ["the same moment in another zone", at("2026-01-01T10:00:00Z"), at("2026-01-01T12:00:00+02:00"), "unchanged"],
  ["a later moment", at("2026-01-01T10:00:00Z"), at("2026-01-01T11:00:00Z"), "modified"],
  ["no moment on either side", at(), at(), "modified"],
  ["equal lists", ["a", { b: [1] }], ["a", { b: [1] }], "unchanged"],
  ["another order", ["a", "b"], ["b", "a"], "modified"],
  ["a list in place of a moment", at("2026-01-01T10:00:00Z"), ["a"], "modified"],
  ["a page that is generated still, if another way", page("Grid"), page("Edit"), "unchanged"],
  ["a module in place of a generated page", page("Grid"), at("2026-01-01T10:00:00Z"), "new"],
  ["the application's own texts", undefined, ["a"], undefined, "sysstrings"],
])("%s: an item is found to be so", (_, old, current, expected, name = "Item") => {
  // "Gone" is known to the old side alone and is reported nowhere, since the comparison walks the
  // new marks.
  const comparer = AppMetadataBaseComparer.createComparer({
    oldMetadata: metadata({ sourcecode: old && { [name]: old, Gone: ["a"] } }),
    newMetadata: metadata({ sourcecode: { [name]: current } }),
  });
  const none = { new: [], modified: [], unchanged: [] };
  // Without an expected kind the spread adds nothing, and all three lists must be empty.
  const sourcecode = { ...none, ...(expected && { [expected]: [name] }) };
  const difference = comparer.calculateDifference();
  expect(difference).toEqual({ sys: none, models: none, sourcecode });
  expect(comparer.areEqual(difference)).toBe(!expected || expected === "unchanged");
});

test("a page to be generated comes with its name, which the metadata keeps", () => {
  const newMetadata = metadata({ sourcecode: { Page: page("Grid") } });
  const oldMetadata = metadata({ sourcecode: { Page: at("2026-01-01T10:00:00Z") } });
  const comparer = AppMetadataBaseComparer.createComparer({ oldMetadata, newMetadata });
  const expected = { ...page("Grid"), name: "Page" };
  expect(comparer.calculateDifference().sourcecode.new).toEqual([expected]);
  // The name is written into the mark itself, so the metadata passed in changes during the
  // comparison.
  expect(newMetadata.attachedMetadata?.sourcecode?.Page).toEqual(expected);
});

test("of a server that marks nothing, and of one whose version is a text, all is new each time", () => {
  // The text "2" fails the strict check against the number 2. The same object on both sides shows
  // that the old one isn't consulted.
  const all = { ...metadata({}, "2"), models: ["Contact", "sysstrings"] };
  const comparer = AppMetadataBaseComparer.createComparer({ oldMetadata: all, newMetadata: all });
  const difference = comparer.calculateDifference();
  expect(difference.models).toEqual({ new: ["Contact"], modified: [], unchanged: [] });
  expect(comparer.areEqual(difference)).toBeUndefined();
});
