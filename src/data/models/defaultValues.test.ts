/*
 * Makes records through `createWithDefaultValues` on small models defined for each test and checks
 * the column values, the two callbacks and the recorded proxy calls. `make` gathers both callbacks
 * in one object, so a test can look at it before and after it answers a pending read. The simple
 * lookup "Type" is served from memory and "Place" through a proxy, which separates the two ways
 * that a lookup default can take. The last test covers the choice of lookups that a page loads.
 */
import { beforeEach, expect, test } from "vitest";
import { Exception } from "#core/failures/exception";
import { applyTexts } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ColumnTypes } from "#core/vocabulary/enums";
import "#structure/applicationConfig";
import { QueryConfig } from "#data/queries/queryConfig";
import { define } from "#toolkit/classes/define";
import { root } from "#toolkit/classes/registry";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { Store } from "#toolkit/records/store";
import { installProxies, type ProxyCall } from "../../../tests/dataProxies";
import "#structure/modelConfig";
import type { BaseModel, BaseModelClass } from "./baseModel";
import type { ColumnConfig } from "./columns";
import { defineModel } from "./modelFactory";
import { modelSettings } from "./modelSettings";
import "./systemModels";

const { calls, take } = installProxies();
const { string, number, bool, datetime, guid, lookup } = ColumnTypes;
/**
 * Filled across the whole file and not emptied between tests, so an expected length counts the
 * loads of earlier tests too.
 */
const lookups: { modelNames: string[] }[] = [];
// Only notes what it is asked to load, which lets a test read the model names and options that
// `loadLookups` passes on.
define("Quovane.LookupCache", { singleton: true, load: (config: { modelNames: string[] }) => lookups.push(config) });

const named = [
  { name: "Id", columnType: guid },
  { name: "Name", columnType: string },
];
const Type = defineModel({ name: "Type", primaryDisplayColumnName: "Name", columns: named });
const Place = defineModel({ name: "Place", primaryDisplayColumnName: "Name", columns: named });

/** A model with one column for each default. */
function modelWith(columns: Record<string, ColumnConfig>): BaseModelClass {
  return defineModel({
    name: "Job",
    columns: [
      { name: "Id", columnType: guid },
      ...Object.entries(columns).map(([name, config]) => ({ name, ...config })),
    ],
  });
}
/**
 * The object is returned at once and filled when a callback runs: it stays empty while a read is
 * pending, and the same object shows the result later.
 */
function make(model: BaseModelClass): { record?: BaseModel; failure?: unknown } {
  const outcome: { record?: BaseModel; failure?: unknown } = {};
  model.createWithDefaultValues(
    (record) => Object.assign(outcome, { record }),
    (failure) => Object.assign(outcome, { failure }),
  );
  return outcome;
}

beforeEach(() => {
  // Tests read `calls[0]` and `calls[1]`, which holds only if no call of an earlier test is left
  // in the list.
  take();
  root.SysSettings = { Limit: "12" };
  // "Type" alone counts as simple. Together with its store below this keeps its defaults off the
  // proxy, while "Place" has to be read.
  root.SysLookup = ["Type"];
  Type.Store = Store.create({ model: Type, data: [{ Id: "a1", Name: "Call" }] });
  applyTexts({ "Sys.Synchronization.NotSync.Label": "<Not loaded>" });
});

// The kinds of default and what they come to: a boolean is true only for "true" in whichever case,
// so "yes" gives false; the setting "Limit" holds the text "12" and gives the number 12; a type of
// "None" gives null although a value is there. Months of a `Date` count from zero, so 11 is
// December.
test.each([
  [bool, "Const", "TRUE", true],
  [bool, "Const", "yes", false],
  [number, "Settings", "Limit", 12],
  [number, "Settings", "Missing", null],
  [string, "Const", "x", "x"],
  [datetime, "Const", "2025-12-24T13:05:00", new Date(2025, 11, 24, 13, 5)],
  [string, "None", "x", null],
  [string, "SystemValue", "CurrentUserContactId", "me"],
  [lookup, "SystemValue", "Nothing", undefined],
] as const)("a column of type %s with the default %s %s begins with %s", (columnType, type, value, expected) => {
  // Must be set before the record is made, as the macro is evaluated while the defaults are being
  // set.
  currentUserInfo.contactId = "me";
  const model = modelWith({ Column: { columnType, modelName: "Type", defValue: { type, value } } });
  expect(make(model).record?.get("Column")).toEqual(expected);
  expect(calls).toHaveLength(0);
});

test("lookup defaults come from memory or are read, each column its own; a missing one has a stand-in", () => {
  const constant = (modelName: string, value: string): ColumnConfig => ({
    columnType: lookup,
    modelName,
    defValue: { type: "Const", value },
  });
  // "A1" is found in memory as "a1", because identifiers are lower-cased before the search. `From`
  // and `To` both refer to "Place" and have to share one query.
  const model = modelWith({ Type: constant("Type", "A1"), From: constant("Place", "F"), To: constant("Place", "T") });
  // Runs as part of making the record, which isn't handed over until `success` is called. "Extra"
  // is no column of the model, so its value can only come from here.
  modelSettings(model).defaultValuesFunc = (config) => {
    const { record, success } = config as { record: BaseModel; success(): void };
    record.set("Extra", "set");
    success();
  };
  const outcome = make(model);
  const { operation, proxy } = calls[0] as ProxyCall;
  expect([proxy, operation.config.models]).toEqual(["qvsql", [Place]]);
  const result = KeyedCollection.create() as KeyedCollection<Store>;
  // Only "t" is answered. The default "f" of `From` therefore has no row and gets a virtual record
  // with the label as its name.
  result.add("Place", Store.create({ model: Place, data: [{ Id: "t", Name: "Rome" }] }));
  operation.config.multipleModelsResult = result;
  expect(outcome.record).toBeUndefined();
  calls[0]?.succeed();
  const shown = ["Type.Name", "From.Name", "From.Id", "To.Name", "Extra"].map((path) => outcome.record?.get(path));
  expect(shown).toEqual(["Call", "<Not loaded>", "f", "Rome", "set"]);
  expect(outcome.record?.get("From")).toMatchObject({ isVirtual: true });

  const failed = make(model);
  const reason = Exception.create({ message: "no" });
  calls[1]?.fail(reason);
  expect(failed).toEqual({ failure: reason });
});

test("a script that throws instead of completing a new record has failed, also after it has waited", async () => {
  const model = modelWith({});
  modelSettings(model).defaultValuesFunc = async () => {
    // Puts the throw after the first return to the caller, so the error arrives as a rejected
    // promise and not as an exception of the call itself.
    await null;
    throw new TypeError("no plan");
  };
  const outcome = make(model);
  await expect.poll(() => outcome).toMatchObject({ failure: { message: "no plan" } });
});

test("a page loads the simple lookups of its columns", () => {
  const model = modelWith({
    Kind: { columnType: lookup, modelName: "Type" },
    Where: { columnType: lookup, modelName: "Place" },
    Next: { columnType: lookup, modelName: "Type" },
  });
  modelSettings(model).businessRulesModelColumns = ["Next"];
  const queryConfig = QueryConfig.create({ modelName: "Job", columns: ["Kind.Name", "Where", "Gone"] });
  // "Kind.Name" counts by its first part, and "Next" comes from the business rules. "Where" is
  // dropped because "Place" isn't simple, "Gone" because there is no such column. Two columns of
  // the same model give its name twice.
  expect(model.getLookupsForModel({ model, queryConfig })).toEqual(["Type", "Type"]);
  expect(model.getLookupsForModel({ model, queryConfig, associationName: "None" })).toEqual([]);
  const ignore = () => {};
  model.loadLookups(ignore, ignore, null, queryConfig, { cancellationId: "page" });
  expect(lookups.at(-1)).toMatchObject({ modelNames: ["Type", "Type"], proxy: "qvsql", cancellationId: "page" });
  model.loadLookups(ignore, ignore, null, null, null);
  expect(lookups).toHaveLength(2);
});
