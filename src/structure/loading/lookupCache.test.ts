/*
 * Checks which lookups reach a query, when callers are answered and what a failure leaves behind.
 * The module loader and the collection query are replaced by mocks that answer within the call,
 * the query from `rows`. Each query's configuration lands in `asked`, on which the tests base
 * their counts. The cache is one object shared by the tests, so it is cleared before each.
 */
import { beforeEach, expect, test, vi } from "vitest";
import "../../belowScreen";
import { ColumnTypes, Proxies } from "#core/vocabulary/enums";
import { defineModel } from "#data/models/modelFactory";
import { ModelCollection, type ModelCollectionConfig } from "#data/queries/modelCollection";
import { Analytics } from "#device/facades/analytics";
import { promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { Store } from "#toolkit/records/store";
import { lookupCache } from "./lookupCache";
import { structureLoader } from "./structureLoader";

const columns = [
  { name: "Id", columnType: ColumnTypes.guid },
  { name: "Name", columnType: ColumnTypes.string },
];
const [Kind, State] = ["Kind", "State"].map((name) => defineModel({ name, columns }));
/**
 * State has a store without records, which tells "read and empty" from "not read".
 */
const rows: Record<string, object[]> = { Kind: [{ Id: "1", Name: "Call" }], State: [] };
const tracked = vi.spyOn(Analytics, "trackEvent").mockImplementation(() => {});
vi.spyOn(structureLoader, "loadModels").mockImplementation(({ success }) => success?.());
let asked: ModelCollectionConfig[];
let isBroken = false;
vi.spyOn(ModelCollection, "load").mockImplementation((config) => {
  asked.push(config);
  // A broken query leaves by the failure callback alone, but it still counts in `asked`.
  if (isBroken) return config.failure?.("broken" as never);
  const result = KeyedCollection.create() as KeyedCollection<Store>;
  for (const model of config.models) {
    result.add(model.getName(), Store.create({ model, data: rows[model.getName()] as never }));
  }
  return config.success?.(result);
});

beforeEach(() => {
  asked = [];
  // Contact is missing here, so the tests can use it as a model that isn't a simple lookup.
  root.SysLookup = ["Kind", "State"];
  lookupCache.clear();
  tracked.mockClear();
});

const load = (modelNames: string | string[], proxy: string = Proxies.SQLite) =>
  promised<void>((answers) => lookupCache.load({ modelNames, proxy, ...answers }));

test("each simple lookup is read once, whole, and found in its model's store", async () => {
  await load("Kind");
  // Kind is cached by now, State is doubled and Contact is no simple lookup: of four names one is
  // left to read.
  await load(["Kind", "State", "State", "Contact"]);
  const query = asked.map(({ models, queryConfigs, top }) => [
    models.map((model) => model.getName()),
    queryConfigs[0]?.columns,
    top,
  ]);
  expect(query).toEqual([
    [["Kind"], ["Id", "Name"], -1],
    [["State"], ["Id", "Name"], -1],
  ]);
  expect([Kind?.Store?.getById("1")?.get("Name"), State?.Store?.getCount()]).toEqual(["Call", 0]);
  // A table that is empty on the device may be one that wasn't synchronized.
  expect(tracked.mock.calls.map(([{ properties }]) => properties)).toEqual([{ modelNames: ["State"] }]);
});

test("who needs nothing read is answered within the call, also in the short form", () => {
  const done = vi.fn();
  // Nothing is awaited before the check, so an answer that came later would fail it.
  lookupCache.load("Contact", done);
  expect([done.mock.calls.length, asked.length]).toEqual([1, 0]);
});

test("what couldn't be read is read the next time", async () => {
  isBroken = true;
  await expect(load("Kind")).rejects.toBe("broken");
  // `beforeEach` doesn't reset this flag, so the test has to do it.
  isBroken = false;
  await load("Kind", Proxies.OData);
  // Two queries, the failed one and its repetition, but one name: a failure adds nothing to the
  // cache.
  expect([asked.length, lookupCache.cache]).toEqual([2, ["Kind"]]);
});
