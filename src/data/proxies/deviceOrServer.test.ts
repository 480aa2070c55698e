/*
 * Runs reads against stubbed services and recorded proxies, and checks which proxy each read
 * reaches. The stubs decide what the device keeps, and the shared `state` holds the connection and
 * the cancellation feature, so a test switches these before it reads. Requests then go through the
 * real loading code, and `take` hands over the calls recorded since it was last asked. Because
 * state and recorded calls are shared, reads within a test run one after another, and both are
 * reset before each test.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { cancellableOperationManager } from "#core/operations/cancellableOperationManager";
import { ColumnTypes, ProxyType } from "#core/vocabulary/enums";
import { Filter, type FilterConfig } from "#data/filters/filter";
import { defineModel } from "#data/models/modelFactory";
import { systemModels } from "#data/models/systemModels";
import { isRecordOnDevice } from "#data/proxies/deviceOrServer";
import { proxyChoice } from "#data/proxies/proxyChoice";
import { ModelCollection } from "#data/queries/modelCollection";
import { QueryConfig } from "#data/queries/queryConfig";
import type { ModelCacheManager } from "#data/services/modelCache";
import { BaseStore } from "#data/stores/baseStore";
import type { DataRequest } from "#data/utilities/dataLoading";
import { dataUtils } from "#data/utilities/dataUtils";
import { Connection } from "#device/facades/connection";
import { promised } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { installProxies } from "../../../tests/dataProxies";

const { take, answers } = installProxies();
const state = { isConnected: true, hasCancellation: false };
/**
 * The single id "kept" stands for all that the device has; it serves as a record's id and as the
 * id of the owner of details.
 */
const isKept = (id: unknown) => Promise.resolve(id === "kept");
define("Quovane.ApplicationUtils", { singleton: true, isOnlineMode: () => true });
define("Quovane.Features", {
  singleton: true,
  isInitialized: () => true,
  // All features but cancellation are on, UseMobileDataService among them: that is why the online
  // proxy is the data service and not OData.
  getIsEnabled: (code: string) => code !== "UseMobileQueryCancellation" || state.hasCancellation,
});
// Reads `state` at each call, so a test can drop the connection between two loads of the same
// store.
vi.spyOn(Connection, "isOnline").mockImplementation(() => state.isConnected);
// People are kept with their calls, of which the device knows the numbers.
define("Quovane.core.ModelCache", {
  singleton: true,
  isEnabled: () => true,
  // Null means that no such details are kept, as for calls linked by `By`. An empty list still
  // leaves the primary column known, since `areKnown` adds it.
  getKeptColumns: (modelName: string, owner?: { column: string }) =>
    owner ? (owner.column === "Who" ? ["Who", "Number"] : null) : modelName === "Person" ? ["Name", "Town"] : [],
  getManager: (_: string, owner?: { recordId: unknown }) => ({
    getIsRecordCached: isKept,
    // Details count as kept whole when their owner is the kept record; without an owner the answer
    // is false.
    getIsCached: () => isKept(owner?.recordId),
  }),
});

const { guid, string, lookup } = ColumnTypes;
/**
 * A column that is given a model name becomes a lookup to it; of the others, `Id` is a guid and
 * the rest are strings.
 */
const model = (name: string, columns: Record<string, string>) =>
  defineModel({
    name,
    primaryDisplayColumnName: "Name",
    columns: Object.entries({ Id: "", Name: "", ...columns }).map(([column, modelName]) => {
      if (modelName) return { name: column, columnType: lookup, modelName };
      return { name: column, columnType: column === "Id" ? guid : string };
    }),
  });
const Person = model("Person", { Town: "Town", Age: "" });
const Call = model("Call", { Who: "Person", By: "Person", Number: "" });
// Reached by its name through Person's lookup. `Town.Name` is its display column and so known on
// the device, whereas `Town.Mayor` is not.
model("Town", { Mayor: "Person" });

beforeEach(() => {
  take();
  answers.now = (call) => call.succeed([]);
  Object.assign(state, { isConnected: true, hasCancellation: false });
});

const [device, server] = ["qvsql", "dataservice"];
const person = (columns: string[], filters: FilterConfig) => ({ modelName: "Person", columns, filters });
const calls = (...filters: FilterConfig[]) => {
  return { modelName: "Call", columns: ["Number"], filters: { type: 1, subfilters: filters } };
};
const own = { property: "Id", value: "kept" };
const who = { property: "Who", value: "kept" };

// Each row holds a label, a request, and the proxy expected with and without a connection. Only
// the "offer" row changes sides: `Age` isn't kept, so `lookForAll` gives null, and the device
// stands in with gaps once it is alone. The other rows that go to the server stay there even when
// it can't be reached, as an empty answer would be misleading.
test.each<[string, object, string | undefined, string | undefined]>([
  ["a kept record", person(["Name", "Town.Name"], own), device, device],
  ["what isn't kept of it", person(["Age"], own), server, server],
  ["what its lookups refer to", person(["Town.Mayor"], own), server, server],
  ["all of it", person([], own), server, server],
  ["another record", person(["Name"], { property: "Id", value: "other" }), server, server],
  [
    "what is known of another one",
    { ...person(["Age"], { property: "Id", value: "other" }), purpose: "offer" },
    server,
    device,
  ],
  ["all records", { modelName: "Person", columns: ["Name"] }, server, server],
  ["a kept record's details", calls(who, { property: "Number", value: "1" }), device, device],
  ["those with another condition", calls(who, { property: "Name", value: "1" }), server, server],
  ["details of another kind", calls({ property: "By", value: "kept" }), server, server],
  ["those of any of several", calls({ type: 1, logicalOperation: 1, subfilters: [who, who] }), server, server],
  ["all but a record's details", calls({ ...who, isNot: true }), server, server],
  ["a kept record from the server", { ...person(["Name"], own), proxyType: ProxyType.Online }, server, server],
])("%s", async (_what, { filters, ...request }: { filters?: FilterConfig }, connected, alone) => {
  const read = async (isConnected: boolean) => {
    state.isConnected = isConnected;
    // Copies the filter, because `own` and `who` are shared between rows and each row is read
    // twice.
    await dataUtils.load({ ...request, filters: filters ? Filter.create({ ...filters }) : null } as DataRequest);
    return take().map(({ proxy }) => proxy);
  };
  // The inner arrays also prove that each read makes exactly one call.
  expect([await read(true), await read(false)]).toEqual([[connected], [alone]]);
});

test("a single record and several models are read where they are kept, too", async () => {
  const queryConfig = QueryConfig.create({ modelName: "Person", columns: ["Name"] });
  await promised((answers) => Person.load("kept", { queryConfig, ...answers }));
  const load = (...ids: string[]) =>
    promised((answers) =>
      ModelCollection.load({
        models: ids.map(() => Person),
        queryConfigs: ids.map(() => queryConfig),
        filters: ids.map((id) => Person.createPrimaryColumnFilter(id)),
        ...answers,
      }),
    );
  // One call serves the whole collection, so every model in it must be kept: "kept" with "other"
  // finds true and false, and both go to the server.
  await load("kept", "kept");
  await load("kept", "other");
  expect(take().map(({ proxy }) => proxy)).toEqual([device, device, server]);
});

test("a detail that its own model keeps is read on the device while the server can't know what the user has changed", async () => {
  const read = async (isWaiting: boolean, isConnected = true) => {
    state.isConnected = isConnected;
    // While a change waits, the log query finds an entry, which is how `waitsForServer` learns of
    // it.
    answers.now = (call) => call.succeed(isWaiting ? [systemModels.SysMobileLog.create()] : []);
    const detail = { modelName: "Person", isDetail: true };
    // The page's own manager keeps nothing, so a positive answer can only come from the manager of
    // the detail's model.
    const manager = { getIsRecordCached: async () => false } as unknown as ModelCacheManager;
    return Promise.all(["kept", "other"].map((recordId) => isRecordOnDevice({ ...detail, recordId }, manager)));
  };
  // Connected with nothing waiting, the detail's model isn't consulted. A waiting change or a lost
  // connection each suffice to consult it, and then only "kept" is found.
  expect([await read(false), await read(true), await read(false, false)]).toEqual([
    [false, false],
    [true, false],
    [true, false],
  ]);
});

test("a store of choices follows the connection, unless it has a proxy of its own", () => {
  const stores = [{}, { purpose: "offer" }, { purpose: "offer", proxyType: ProxyType.Online }] as const;
  const made = stores.map((settings) => BaseStore.create({ model: Call, ...settings }));
  const read = (isConnected: boolean) => {
    state.isConnected = isConnected;
    // These loads have no filters, so `askDevice` answers within the call and the proxies can be
    // taken without waiting.
    for (const store of made) store.load();
    return take().map(({ proxy }) => proxy);
  };
  // The same stores are loaded three times: the choice is made anew at each load, and the second
  // store returns to the server with the connection.
  expect([read(true), read(false), read(true)]).toEqual([
    [server, server, server],
    [server, device, server],
    [server, server, server],
  ]);
});

test("where a script has said which proxy a model has, that one is asked, connected or not", () => {
  // "odata" isn't the online proxy in force here, so `isServerMeant` is false and the device never
  // stands in, even for an "offer".
  const chosen = vi.spyOn(proxyChoice(), "getProxyName").mockReturnValue("odata");
  const store = BaseStore.create({ model: Call, purpose: "offer" });
  for (state.isConnected of [true, false]) store.load();
  // Restored before the expectation, so that a failing one doesn't leave the replaced rule to
  // later tests.
  chosen.mockRestore();
  expect(take().map(({ proxy }) => proxy)).toEqual(["odata", "odata"]);
});

test("who cancels a read before it is known where gets no answer", async () => {
  state.hasCancellation = true;
  const cancelled = new Promise<void>((cancelled) =>
    dataUtils.loadRecords({
      ...person(["Name"], own),
      filters: Filter.create({ ...own }),
      cancellationId: "page",
      success: () => expect.unreachable(),
      cancelled: () => cancelled(),
    }),
  );
  // Has to follow in the same turn, while the look at the kept records is still pending; after an
  // await the read could already have begun.
  cancellableOperationManager.cancel("page");
  await cancelled;
  // Neither proxy was asked: the cancelled look never went on to the read.
  expect(take()).toEqual([]);
});
