/*
 * Checks the starting state of a `ModelConfig`, the order of its event handlers, and the sorting
 * of `OrderedCollection`, which holds its details, actions and column sets.
 */
import { expect, test } from "vitest";
import { ModelEvents } from "#core/vocabulary/enums";
import { ModelConfig } from "./modelConfig";
import { OrderedCollection, type OrderedItem } from "./orderedCollection";

test("a model's configuration begins empty, with queries of its own", () => {
  const config = ModelConfig.create({ modelName: "Contact" });
  const { recordQueryConfig, gridQueryConfig, lookupGridQueryConfig } = config;
  for (const query of [recordQueryConfig, gridQueryConfig, lookupGridQueryConfig])
    expect(query.modelName).toBe("Contact");
  // The record query is created with `attachAssociations`, the grid's without it.
  expect([recordQueryConfig.getIsBatch(), gridQueryConfig.getIsBatch()]).toEqual([true, false]);
  expect([config.columnSets.getCount(), config.businessRulesModelColumns]).toEqual([0, []]);
});

test("a handler keeps its place when it is replaced, and loses it when it is removed", () => {
  const config = ModelConfig.create({ modelName: "Contact" });
  const event = ModelEvents.BeforeInsert;
  const names = () => Object.keys(config.getModelEventHandlers(event) ?? {});
  // No handler of this event exists yet; removing one must pass quietly.
  config.removeModelEventHandler(event, "none");
  for (const name of ["global", "export", "global"]) config.addModelEventHandler(event, name, () => name);
  expect(names()).toEqual(["global", "export"]);
  config.removeModelEventHandler(event, "global");
  config.addModelEventHandler(event, "global", () => {});
  expect(names()).toEqual(["export", "global"]);
});

test("items stand in the order of their positions", () => {
  const items = OrderedCollection.create();
  // A position that isn't a number becomes 0, so "b" comes before "c" at 1 and "a" at 2.
  for (const [name, position] of Object.entries({ a: 2, b: "x", c: 1 })) items.add({ name, position });
  const names = () =>
    items
      .getCollection()
      .getRange()
      .map(({ name }) => name);
  expect(names()).toEqual(["b", "c", "a"]);
  items.setOrder({ b: 3, gone: 1 });
  // An undefined position also ends as 0: "a" is now 0, "c" 1 and "b" 3.
  items.configure("a", { position: undefined });
  items.configure("gone", { position: 5 });
  expect(names()).toEqual(["a", "c", "b"]);
  // Both collections hold the same object, so 0.5 set through `other` moves "b" in `items` too,
  // without resetting its `isSorted`.
  const other = OrderedCollection.create();
  other.add(items.get("b") as OrderedItem);
  other.setOrder({ b: 0.5 });
  expect(names()).toEqual(["a", "b", "c"]);
  items.setOrder({ c: -1 });
  expect(names()).toEqual(["c", "a", "b"]);
  // Equal positions fall back to the order of adding, not to the last sorted order.
  items.setOrder({ a: 0, b: 0, c: 0 });
  expect(names()).toEqual(["a", "b", "c"]);
});
