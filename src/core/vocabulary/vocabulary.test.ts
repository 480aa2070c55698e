/*
 * Checks the published tables and constants from both sides, through the module exports and
 * through the global names that scripts use, and the lookup functions between names and values.
 * The last test overwrites shared constants and does not restore them, so a test added after it
 * would see the changed values.
 */
import { describe, expect, test } from "vitest";
import { root } from "#toolkit/classes/registry";
import { constants } from "./constants";
import { ChangeModes, ConnectionTypes, hasMember, nameOf, ViewModes, valueAt, valueNamed } from "./enums";

/**
 * Typed as any because the dotted paths are created at run time and TypeScript knows nothing of
 * them.
 */
const Quovane = root as any;

describe("enumerations", () => {
  test("a table answers to all its names and never changes", () => {
    expect(Quovane.core.enums.ConnectionType).toBe(ConnectionTypes);
    expect(Quovane.ConnectionTypes).toBe(ConnectionTypes);
    expect(Quovane.Sync.SyncSteps).toBe(Quovane.core.enums.SyncSteps);
    expect(Quovane.ListPullRefreshStates).toBe(Quovane.PullRefreshState);
    expect(() => {
      Quovane.ColumnTypes.string = 5;
    }).toThrow();
  });

  test("the first name of a value wins, and only members are found", () => {
    // Both Unknown and Other are 2, and the first is returned. The text "2" finds nothing, as
    // values are compared without conversion.
    expect([nameOf(ConnectionTypes, 2), nameOf(ViewModes, "DualPage"), nameOf(ConnectionTypes, "2")]).toEqual([
      "Unknown",
      "DualPage",
      undefined,
    ]);
    expect([valueNamed(ChangeModes, "Update"), valueNamed(ChangeModes, "constructor")]).toEqual([2, undefined]);
    // Every plain object inherits toString, so a bare "in" check would wrongly answer true.
    expect(hasMember(ChangeModes, "toString")).toBe(false);
  });

  // A path has three parts: a first one that may be any word, a table and a member. Too few or too
  // many parts, or an inherited name such as constructor, give undefined instead of an exception.
  test.each([
    ["Quovane.FilterFunctions.StartsWith", "startswith"],
    ["Anything.FilterFunctions.NotIn", "notIn"],
    ["Quovane.FilterFunctions.constructor", undefined],
    ["Quovane.constructor.name", undefined],
    ["Quovane.core.enums.FilterFunction.In", undefined],
    ["FilterFunctions.In", undefined],
  ])("the text %s stands for %s", (path, value) => {
    expect(valueAt(path)).toBe(value);
  });
});

// One write goes through each of the two global names, and both must show in the module's own
// object.
test("a constant is one value under both names, and scripts may replace it", () => {
  Quovane.core.constants.FoldersDataClassName = "Own.Folders";
  Quovane.MaxZIndex = "2000";
  expect([constants.FoldersDataClassName, constants.MaxZIndex, Quovane.core.constants.MaxZIndex]).toEqual([
    "Own.Folders",
    "2000",
    "2000",
  ]);
  expect([Quovane.ExpressionType, Quovane.DefaultBackgroundSyncMode]).toEqual([1, 3]);
});
