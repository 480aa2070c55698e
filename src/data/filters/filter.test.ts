/*
 * Checks how filters and query configurations are built, changed, copied and turned into text. The
 * filter tests cover reading enumerations from configuration, replacing subfilters by name, and
 * the way through the serializer and back. The query tests cover column lists, sort order and the
 * independence of a clone from its source. Within a test the steps build on one another, so a
 * later expectation depends on the changes made before it.
 */
import { expect, test } from "vitest";
import { serializer } from "#core/serializing/serializer";
import { ValueMacros } from "#core/values/macros";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { Filter } from "./filter";

const name = (value: unknown) => ({ property: "Name", value });

test("configuration writes enumerations as texts and subfilters as records", () => {
  const filter = Filter.from({
    type: "Quovane.FilterTypes.Group",
    logicalOperation: "Any.FilterLogicalOperations.Or",
    subfilters: [
      { property: "Name", compareType: "Quovane.ComparisonTypes.NotEqual", value: "Quovane.ValueMacros.CurrentUser" },
      { property: "Owner", valueIsMacros: true, value: "Quovane.ValueMacros.CurrentUserContact" },
    ],
  });
  // The first part of the text doesn't matter: "Any." resolves just as "Quovane." does, since
  // three parts are what is asked for.
  expect([filter.type, filter.logicalOperation]).toEqual([1, "or"]);
  const [text, macro] = filter.subfilters as [Filter, Filter];
  // Without valueIsMacros the value stays plain text, even though it looks like the name of a
  // macro.
  expect([text.compareType, text.value]).toEqual(["ne", "Quovane.ValueMacros.CurrentUser"]);
  expect(macro.value).toBe(ValueMacros.CurrentUserContact);
  filter.subfilters = [name("a")] as Filter[];
  // Plain records are turned into filters on later assignment too, not just on creation.
  expect(filter.subfilters?.[0]).toBeInstanceOf(Filter);
  text.value = undefined;
  expect(text.value).toBeUndefined();
});

test("a named subfilter takes its namesake's place, however deep that stands", () => {
  const inner = Filter.group([{ ...name("a"), name: "search" }, name("b")]);
  inner.name = "inner";
  const group = Filter.group([inner]);
  group.addFilter({ ...name("c"), name: "search" });
  expect(inner.subfilters).toHaveLength(1);
  // The old "search" stood in inner and is gone; the new one is added to the outer group, behind
  // inner, hence index 1.
  expect(group.findSubfilterByName("search")).toMatchObject({ index: 1, filter: { value: "c" } });
  group.addFilter(name("d"), "inner");
  expect(inner.subfilters?.map(({ value }) => value)).toEqual(["b", "d"]);
  expect([group.deleteFilter("none"), group.deleteFilter("search"), group.isEmpty()]).toEqual([false, true, false]);
  // Emptiness is about subfilters, so a simple filter counts as empty even with the value 1.
  expect([Filter.create(name(1)).isEmpty(), Filter.group([]).isEmpty()]).toEqual([true, true]);
});

test("copies share no filter, and texts bring filters back", () => {
  const record = systemModels.SysMobileServer.create({ Id: "a" });
  const group = Filter.group([name(record), Filter.group([name(null)])]);
  const copy = group.clone();
  copy.subfilters?.pop();
  expect(group.subfilters).toHaveLength(2);
  expect(copy.subfilters?.[0]).not.toBe(group.subfilters?.[0]);

  const read = serializer.deserialize(serializer.serialize(group)) as Filter;
  expect(read).toBeInstanceOf(Filter);
  // The record was written as its identifier, so "a" comes back and not a record.
  expect(read.subfilters?.[0]?.value).toBe("a");
  expect(read.subfilters?.[1]?.subfilters?.[0]).toMatchObject({ property: "Name", value: null });
  expect(Filter.create({ property: "Name" }).getSerializableObject(true)).toMatchObject({ value: undefined });
  expect(JSON.stringify(group.getSerializableObject())).toBe(group.serialize());
});

test("a query configuration's columns and order", () => {
  const query = QueryConfig.create({ modelName: "Contact", columns: null, orderByColumns: ["Name"] });
  query.addColumns("Name", "Owner");
  query.addColumns(["Owner", "Age"]);
  query.addColumn("Age");
  // Five additions give three columns, because repeated names are taken once.
  expect(query.columns).toEqual(["Name", "Owner", "Age"]);
  query.removeColumns("Name", "Age");
  expect(query.columns).toEqual(["Owner"]);
  query.orderByColumns = null as never;
  expect(query.orderByColumns).toEqual([{ column: "Name", orderType: "asc" }]);
  query.orderByColumns = [{ column: "Age", orderType: "desc" }];
  expect(query.orderByColumns).toEqual([{ column: "Age", orderType: "desc" }]);
});

test("a copy of a query configuration leaves its source alone", () => {
  const query = QueryConfig.create({ attachAssociations: true, isBatch: false, columns: ["Name"] });
  query.associationsConfig.add("Calls", QueryConfig.create({ columns: ["Title"] }));
  const copy = query.clone();
  copy.addColumn("Age");
  copy.associationsConfig.get("Calls")?.addColumn("Date");
  expect(query.columns).toEqual(["Name"]);
  expect(query.associationsConfig.get("Calls")?.columns).toEqual(["Title"]);
  // isBatch was given as false, yet the answer is true as long as attachAssociations is set;
  // switching that off below makes it false.
  expect([copy.getIsBatch(), query.getOnlineProxy()]).toEqual([true, "odata"]);
  copy.setConfig({ attachAssociations: false, associationsConfig: null as never });
  // Null for associationsConfig leaves the existing associations in place.
  expect(copy.associationsConfig.getCount()).toBe(1);
  expect(copy.getIsBatch()).toBe(false);
});
