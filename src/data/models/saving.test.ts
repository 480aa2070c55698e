/*
 * Checks which events a write runs, in which order, and through which proxy it goes, with proxies
 * that record requests instead of sending them. A test saves or erases a record, answers the
 * entries of `calls` by hand or at once through `answers.now`, and compares what `heard` has
 * collected. Handlers are registered for the whole file and outlive a test, so one that replaces
 * the "note" handler has to call `listen` again at its end.
 */
import { beforeEach, expect, test, vi } from "vitest";
import { Exception } from "#core/failures/exception";
import { ColumnTypes, type ModelEvent, ModelEvents } from "#core/vocabulary/enums";
import "#structure/applicationConfig";
import { QueryConfig } from "#data/queries/queryConfig";
import { Association } from "#data/stores/association";
import { define } from "#toolkit/classes/define";
import { installProxies } from "../../../tests/dataProxies";
import "#structure/modelConfig";
import type { BaseModel } from "./baseModel";
import { EventManager } from "./eventManager";
import { defineModel } from "./modelFactory";
import { systemModels } from "./systemModels";

const { calls, take, answers } = installProxies();
/**
 * Holds feature codes and the word "online" alike. Both definitions below look into it at each
 * call, so a test can switch something on at any time.
 */
const switches = new Set<string>();
define("Quovane.Features", { singleton: true, getIsEnabled: (code: string) => switches.has(code) });
define("Quovane.ApplicationUtils", { singleton: true, isOnlineMode: () => switches.has("online") });

const columns = ["Id", "Name", "Order"].map((name) => ({ name, columnType: ColumnTypes.string }));
const Order = defineModel({ name: "Order", primaryDisplayColumnName: "Name", columns });
const Line = defineModel({ name: "Line", primaryDisplayColumnName: "Name", columns });
/**
 * Both associations lead to the same model through the same column, so details of one model can
 * come from two stores.
 */
const lines = { ownerModel: Order, associatedModel: Line, primaryKey: "Id", foreignKey: "Order" };
for (const name of ["Lines", "Gifts"]) Order.associations.add(Association.create({ ...lines, name }));

const heard: string[] = [];
/** Notes every event of a model. */
function listen(model: typeof Order) {
  for (const event of Object.values(ModelEvents).filter((value) => typeof value === "string")) {
    // A plain function, because `this` is the record of the event. A second handler under the name
    // "note" takes the place of this one.
    EventManager.addHandler(model, event as ModelEvent, "note", function (this: BaseModel, goOn, { event: name }) {
      heard.push(`${name} ${this.get("Name")}`);
      // Without an answer the write would wait for this handler and never be sent.
      goOn.success();
    });
  }
}
listen(Order);
listen(Line);
// Listens here too, so that silence for a system model means its events were held back, not that
// nobody listened.
listen(systemModels.SysMobileData);

beforeEach(() => {
  switches.clear();
  // Leaves `calls` empty, so that `calls[0]` is the first request of the test itself.
  take();
  heard.length = 0;
  answers.now = undefined;
  // Removed here rather than in the tests that add it, so it is gone even when one of them fails
  // midway.
  EventManager.removeHandler(Order, "Updating", "other");
});

/**
 * The commit makes the record count as stored: saving it is an update, not an insert.
 */
const existing = (model: typeof Order, Name: string) => {
  const record = model.create({ Name }) as BaseModel;
  record.commit();
  return record;
};
const queryFor = (model: typeof Order, more = {}) => QueryConfig.create({ modelName: model.getName(), ...more });

test("a save with details runs the events of the record and of its changed details, before and after", () => {
  const order = existing(Order, "order");
  const changed = existing(Line, "changed");
  const removed = existing(Line, "removed");
  const store = order.getAssociationStore("Lines");
  // Two stored details and one new one: plain data becomes a new record.
  store.add(changed, removed, { Name: "new" });
  changed.set("Name", "changed!");
  store.remove(removed);
  order.set("Name", "order!");
  const queryConfig = queryFor(Order, { attachAssociations: true });
  queryConfig.associationsConfig.add("Lines", queryFor(Line));
  order.save({ queryConfig, success: () => heard.push("done"), afterRequest: () => heard.push("sent") });
  // The proxies commit the details before the handlers after the write run.
  for (const record of store.getRange()) record.commit();
  // The request waits until now, which puts "sent" between the events before and after the write.
  calls[0]?.succeed();
  // The record comes first, then its details in the order of the store. For "Inserting" and
  // "Updating" this gives "Updating order!", "Inserting new", "Updating changed!".
  const events = (insert: string, update: string) => [`${update} order!`, `${insert} new`, `${update} changed!`];
  expect(heard).toEqual([...events("Inserting", "Updating"), "sent", ...events("Inserted", "Updated"), "done"]);
  // The removed detail runs no event of its own, but is listed under the name of its model.
  expect(order.getAssociatedRecords()?.Line?.removedRecords).toEqual([removed]);
});

test("events run outside a save have the details of every association, also of one model", () => {
  const order = existing(Order, "order");
  const queryConfig = queryFor(Order, { isBatch: true });
  for (const name of ["Lines", "Gifts"]) {
    order.getAssociationStore(name).add({ Name: name });
    queryConfig.associationsConfig.add(name, queryFor(Line));
  }
  // No save came before, so the record has no collected details yet.
  EventManager.executeEventHandlers({ records: [order], event: "Updating", queryConfig });
  expect(heard).toEqual(["Updating order", "Inserting Lines", "Inserting Gifts"]);
});

test("all handlers before a write run; the first failure is reported and nothing is written", () => {
  const order = existing(Order, "order");
  // Replaces the listening handler, which is why "Updating order" is missing from `heard` below.
  EventManager.addHandler(Order, "Updating", "note", (goOn) => {
    goOn.failure(new TypeError("first"));
    // The first answer of a handler counts; this later success doesn't let the write through.
    goOn.success();
  });
  EventManager.addHandler(Order, "Updating", "other", () => {
    heard.push("other");
    // Something thrown is a failure as well, but only the first one reaches the caller.
    throw new Error("second");
  });
  const failures: Exception[] = [];
  const failure = (exception: Exception) => failures.push(exception);
  order.save({ queryConfig: queryFor(Order), failure, success: () => expect.unreachable() });
  expect([heard, calls.length, failures.map((exception) => exception.getMessage())]).toEqual([["other"], 0, ["first"]]);
  // The handler gave a TypeError; the caller gets it as an Exception with the same message.
  expect(failures[0]).toBeInstanceOf(Exception);
  listen(Order);
});

test("a handler whose own work is cancelled ends the save: nothing is written, and no other handler runs", () => {
  EventManager.addHandler(Order, "Updating", "note", (goOn) => {
    goOn.cancelled();
    // Comes too late, as the cancellation has already ended the save.
    goOn.success();
  });
  // Must stay silent: unlike a failure, a cancellation stops the handlers that follow.
  EventManager.addHandler(Order, "Updating", "other", () => heard.push("other"));
  const failure = () => expect.unreachable();
  existing(Order, "order").save({ queryConfig: queryFor(Order), failure, cancelled: () => heard.push("cancelled") });
  expect([heard, calls]).toEqual([["cancelled"], []]);
  listen(Order);
});

test("a handler may answer later, and what it reports after the write doesn't undo it", () => {
  const order = existing(Order, "order");
  let goOn: { failure(error?: unknown): void } | undefined;
  EventManager.addHandler(Order, "Updated", "late", (given) => {
    // Keeps the continuation without using it, so the save stays open after its request has
    // succeeded.
    goOn = given;
  });
  const outcome: unknown[] = [];
  const failure = (exception: Exception) => outcome.push(exception instanceof Exception);
  order.save({ queryConfig: queryFor(Order), failure, success: () => outcome.push("success") });
  calls[0]?.succeed();
  expect(outcome).toEqual([]);
  // Even without an error given, `failure` receives an Exception.
  goOn?.failure();
  EventManager.removeHandler(Order, "Updated", "late");
  expect(outcome).toEqual([true]);
});

test("an asynchronous handler that throws before the write has refused it", async () => {
  EventManager.addHandler(Order, "Updating", "late", async () => {
    // Lets `save` return first, so that the refusal arrives later as a rejected promise.
    await null;
    throw "no more today";
  });
  const failure = vi.fn();
  existing(Order, "order").save({ queryConfig: queryFor(Order), failure, success: () => expect.unreachable() });
  // The rejection is handled after the current code, so the test has to wait for it. The thrown
  // string becomes the message.
  await expect.poll(() => failure.mock.calls).toMatchObject([[{ message: "no more today" }]]);
  EventManager.removeHandler(Order, "Updating", "late");
  expect(calls).toEqual([]);
});

test("no events run for system models, when they are suspended, or for another model's query", () => {
  // Each request succeeds at once, so the handlers after the write would have had their chance,
  // too.
  answers.now = (call) => call.succeed();
  const { SysMobileData } = systemModels;
  (SysMobileData.create({ Key: "a" }) as BaseModel).save({ queryConfig: queryFor(SysMobileData) });
  existing(Order, "a").save({ queryConfig: queryFor(Order, { suspendModelEvents: true }) });
  // This query names no model, so it isn't one for Order.
  existing(Order, "a").save({ queryConfig: QueryConfig.create() });
  expect(heard).toEqual([]);
  // Without a configuration `erase` makes a query that names the model, and the events run.
  existing(Order, "gone").erase();
  expect(heard).toEqual(["Deleting gone", "Deleted gone"]);
  expect(calls.map((call) => call.action)).toEqual(["create", "update", "update", "destroy"]);
});

// Each row gives the switches, settings of the query, properties of the record and the expected
// proxy. In the third the data service is on but may not write, so OData takes over. In the last
// two the record's own type wins: 2 gives "qvsql" although online, 1 gives "odata" although
// offline.
test.each([
  [[], {}, {}, "qvsql"],
  [["online"], {}, {}, "odata"],
  [["online", "UseMobileDataService"], {}, {}, "odata"],
  [["online"], { autoSetProxy: false }, {}, "qvsql"],
  [["online"], {}, { proxyType: 2 }, "qvsql"],
  [[], {}, { proxyType: 1 }, "odata"],
])("with %j, the query %j and the record %j a write goes through %s", (on, query, record, proxy) => {
  for (const code of on) switches.add(code);
  const queryConfig = queryFor(Order, query);
  Object.assign(existing(Order, "a"), record).save({ queryConfig });
  expect(calls[0]?.proxy).toBe(proxy);
  // The replaced choice is also written back into the query.
  if (switches.has("UseMobileDataService")) expect(queryConfig.onlineProxy).toBe("odata");
});

test("a failed write tells its reason", () => {
  const reason = Exception.create({ message: "no" });
  const failures: unknown[] = [];
  existing(Order, "a").save({ queryConfig: queryFor(Order), failure: (exception) => failures.push(exception) });
  calls[0]?.fail(reason);
  expect(failures).toEqual([reason]);
  // No "Updated a": the handlers after a write run only when it succeeded.
  expect(heard).toEqual(["Updating a"]);
});

test("a class reads one record, and erases rows without a trace in the log", () => {
  const found: unknown[] = [];
  const queryConfig = queryFor(Order);
  Order.load("AB", { queryConfig, success: (record) => found.push(record), failure: () => found.push("failed") });
  Order.load("AB", { queryConfig, success: (record) => found.push(record), failure: () => found.push("failed") });
  const { operation, proxy } = calls[0] as (typeof calls)[0];
  expect([proxy, operation.limit, operation.params, operation.filters?.value]).toEqual([
    "qvsql",
    1,
    { Id: "AB" },
    "AB",
  ]);
  // Succeeds without having found a record: `success` still runs, with undefined.
  calls[0]?.succeed();
  calls[1]?.fail("x");
  expect(found).toEqual([undefined, "failed"]);
  Order.erase({ queryConfig, success: () => found.push("erased") });
  calls[2]?.succeed();
  // Without filters the operation carries null, which selects all rows.
  expect([queryConfig.isLogged, calls[2]?.operation.filters, found.at(-1)]).toEqual([false, null, "erased"]);
  Order.load("AB", null);
  existing(Order, "a").erase(null);
  // Skips the two loads and the erasure above, to show that null is accepted as a configuration.
  expect(calls.slice(3).map(({ action }) => action)).toEqual(["read", "destroy"]);
});
