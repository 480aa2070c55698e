/*
 * Exercises records, lists and stores through their public calls, with vitest. The record tests
 * edit one Person and read its change marks, before and after a commit or while a write is open.
 * The list tests go further and compare order, lookups and events. The store tests read through
 * Pages, a proxy that queues each read until the test answers it, so a test decides when an answer
 * arrives and in what order. Records, lists and stores are made anew in each test, so no state
 * passes between them.
 */
import { expect, test, vi } from "vitest";
import { options } from "../classes/options";
import { published } from "../classes/publish";
import { HasManyAssociation } from "./association";
import { RecordsWrite } from "./changes";
import type { Operation } from "./operation";
import { DataProxy, type OperationCallback } from "./proxy";
import { RecordModel } from "./record";
import { RecordList } from "./recordList";
import { Store } from "./store";

class Person extends options(RecordModel, {
  idProperty: "id",
  fields: ["id", "name", { name: "age", type: "integer" }, { name: "tag", defaultValue: "none" }, "born"],
}) {}

const names = (list: RecordList) => list.getRange().map((record) => record.get("name"));

test("a column never set and one set to nothing are two things", () => {
  // The text "42.7" becomes the integer 42, and the tag left out gets its default. The null name
  // counts as given, so it stays null.
  const person = Person.create({ id: 1, name: null, age: "42.7" });
  expect(person.data).toEqual({ id: 1, name: null, age: 42, tag: "none" });
  expect(person.get("born")).toBeUndefined();
  person.commit();
  person.set("born", null);
  person.set("name", undefined);
  // Compared as entries because toEqual passes over object keys whose value is undefined; as an
  // object, the mark on born could be lost unnoticed.
  expect(Object.entries(person.modified)).toEqual([
    ["born", undefined],
    ["name", null],
  ]);
  const copy = person.clone();
  expect([copy.get("born"), copy.get("name")]).toEqual([null, undefined]);
  person.reject();
  expect([person.get("born"), person.get("name")]).toEqual([undefined, null]);
});

test("a column back at its committed value has no mark, unless it was marked by hand", () => {
  const person = Person.create({ id: 1, name: "Ann", born: new Date(5) });
  person.commit();
  // Another Date object with the same time: isEqual compares getTime, so set returns before it
  // tracks anything.
  person.set("born", new Date(5));
  expect(person.dirty).toBe(false);
  person.set("name", "Eve");
  person.set("name", "Ann");
  expect(person.dirty).toBe(false);

  person.markModified("name");
  // Writing into modified directly counts as a mark by hand too, since the getter hands out the
  // very values that isModified and dirty look at.
  person.modified.born = new Date(5);
  for (const name of ["Eve", "Ann"]) person.set("name", name);
  for (const time of [6, 5]) person.set("born", new Date(time));
  expect(Object.keys(person.modified)).toEqual(["name", "born"]);
  expect(person.isModified("age")).toBe(false);
  person.commit();
  expect(person.dirty).toBe(false);
});

test("a column back at its committed value counts as changed while another one is on its way", () => {
  const person = Person.create({ id: 1, name: "Ann", tag: "new" });
  person.commit();
  person.set("name", "Eve");
  const write = new RecordsWrite();
  person.beginWrite(write);
  // The write was begun with tag at "new", so going to "old" and back leaves no difference from
  // either the commit or the write.
  for (const tag of ["old", "new"]) person.set("tag", tag);
  expect([person.isUnsent("name"), person.isModified("tag")]).toEqual([false, false]);
  // "Ann" is the committed value, but the write carries "Eve". Once that is saved, "Ann" will be a
  // change, so track marks the column again although its value is back.
  person.set("name", "Ann");
  expect([person.isUnsent("name"), Object.keys(person.modified)]).toEqual([true, ["name"]]);
  write.state = "arrived";
  // Commits only what the write held when it was begun. "Eve" becomes the committed value, and the
  // later step back to "Ann" remains as the one change.
  person.commit();
  expect(person.modified).toEqual({ name: "Eve" });
});

test("stores hear once of an edit, with the columns that changed, also when all values are replaced", () => {
  const list = RecordList.create({ model: Person, data: [{ id: 1, name: "Ann", age: 1 }] });
  const person = list.first() as RecordModel;
  person.commit();
  const heard: unknown[] = [];
  list.on("updaterecord", (_list, record, columns) => heard.push([record.getId(), columns]));
  person.beginEdit();
  person.set("name", "Eve");
  person.set("age", 2);
  person.endEdit();
  person.commit();
  // Swaps the whole data object inside an edit, so endEdit finds the changed columns by comparing
  // old and new values. Nothing is tracked, which is why the record isn't dirty afterwards.
  person.replaceValues({ ...person.data, name: "Zoe" });
  // Not a declared field: owners hear of it, but it gets no change mark.
  person.set("elsewhere", 3);
  expect(heard).toEqual([
    [1, ["name", "age"]],
    [1, ["name"]],
    [1, ["elsewhere"]],
  ]);
  expect(person.dirty).toBe(false);
  expect(person.get("elsewhere")).toBe(3);
});

test("a list keeps each identifier once, in its order and groups, and finds records", () => {
  const list = RecordList.create({ model: Person, sorters: "name", grouper: { property: "age", direction: "DESC" } });
  list.add({ id: 1, name: "Eve", age: 1 }, { id: 2, name: "Ann", age: 1 }, { id: 3, name: "Zoe", age: 2 });
  expect(names(list)).toEqual(["Zoe", "Ann", "Eve"]);
  expect(list.getGroups().map((group) => [group.name, group.records.length])).toEqual([
    ["2", 1],
    ["1", 2],
  ]);
  // Identifier 2 is held, so this record takes the other's place and the count stays 3.
  list.add([{ id: 2, name: "Anna", age: 1 }]);
  expect(list.getCount()).toBe(3);
  expect(list.getById(2)?.get("name")).toBe("Anna");
  expect(list.find("name", "ann")).toBe(1);
  expect(list.find("name", "ann", 0, false, false, true)).toBe(-1);
  expect(list.findRecord("name", "nna", 0, true)?.getId()).toBe(2);
  // The change of identifier makes the list build its lookup anew; without that, 20 would find
  // nothing and 2 would still find Anna.
  list.getById(2)?.set("id", 20);
  expect([list.getById(2), list.getById(20)?.get("name")]).toEqual([undefined, "Anna"]);
  // Zoe's place has changed, too.
  list.first()?.set("age", 0);
  const seen: unknown[] = [];
  list.on("refresh", () => seen.push(names(list)));
  // Sorting Bob in also moves Zoe, whose age is now 0, behind the others. Since a record other
  // than the added one has moved, refresh fires besides addrecords.
  list.add({ id: 4, name: "Bob", age: 1 });
  // Only replaces Bob, so nothing counts as added; that alone makes the list fire refresh.
  list.add({ id: 4, name: "Rob", age: 1 });
  expect(seen).toEqual([
    ["Anna", "Bob", "Eve", "Zoe"],
    ["Anna", "Eve", "Rob", "Zoe"],
  ]);
});

test("rejecting the changes of a list brings every record back as it was", () => {
  const list = RecordList.create({ model: Person, data: [1, 2, 3].map((id) => ({ id, name: `p${id}` })) });
  list.each((record) => record.commit());
  const [first, second, third] = list.getRange() as [RecordModel, RecordModel, RecordModel];
  first.set("name", "changed");
  second.set("name", "gone");
  list.remove([second, third]);
  list.add({ id: 4, name: "new" });
  const changes = () => [list.getNewRecords(), list.getUpdatedRecords(), list.getRemovedRecords()].map((l) => l.length);
  expect(changes()).toEqual([1, 1, 2]);
  list.rejectChanges();
  // Removed records return last one first, each at the end: p3, then p2. Their former places
  // aren't restored.
  expect(names(list)).toEqual(["p1", "p3", "p2"]);
  expect(changes()).toEqual([0, 0, 0]);
});

test("the details of a record stand in a store of the association's name", () => {
  const Owner = published("Owner")(class extends options(RecordModel, { fields: ["id"] }) {});
  const Pet = published("Pet")(class extends options(RecordModel, { fields: ["id", "owner"] }) {});
  for (const name of ["pets", "save"]) {
    Owner.associations.add(
      HasManyAssociation.create({
        name,
        ownerModel: Owner,
        associatedModel: Pet,
        primaryKey: "id",
        foreignKey: "owner",
      }),
    );
  }
  // Associations belong to the model they were added to; the associated model gets none.
  expect(Pet.associations.getCount()).toBe(0);
  const owner = Owner.create({ id: 7 }) as any;
  owner.pets().add({ id: 1, owner: 7 });
  expect(owner.getAssociationStore("pets")).toBe(owner.pets());
  expect(owner.getAssociatedData()).toMatchObject({ pets: [{ id: 1, owner: 7 }] });
  // A detail can't take the place of what records do.
  expect(owner.save).toBe(RecordModel.prototype.save);
});

class Pages extends DataProxy {
  waiting: { operation: Operation; answer(): void }[] = [];
  rows = Array.from({ length: 7 }, (_, id) => ({ id, name: `p${id}` }));

  override read(operation: Operation, callback: OperationCallback, scope: unknown) {
    const { start = 0, limit = -1 } = operation;
    // The rows are picked when the read is asked for, not when it is answered, so replacing rows
    // later leaves queued reads as they were.
    const rows = limit < 0 ? this.rows : this.rows.slice(start, start + limit);
    const answer = () => {
      operation.records = rows.map((row) => Person.create(row));
      // The total depends on the start, so a test can tell which read set it: page 3 of size 3
      // starts at 6 and gives 106.
      operation.resultSet = { records: operation.records, total: 100 + start };
      operation.setSuccessful();
      callback.call(scope, operation);
    };
    this.waiting.push({ operation, answer });
  }

  answer(place = 0) {
    this.waiting.splice(place, 1)[0]?.answer();
  }
}

test("a store shows a page, adds the next, and tells what it read", () => {
  const proxy = Pages.create();
  const store = Store.create({ model: Person, proxy, pageSize: 3, clearOnPageLoad: false });
  const heard: unknown[] = [];
  store.on("load", (_store, records, successful) => heard.push([records.length, successful]));
  store.load((records, operation, successful) => heard.push([records.length, operation.page, successful]));
  expect(store.isLoading()).toBe(true);
  proxy.answer();
  store.nextPage();
  // Asks for page 3 although page 2 is unanswered, because loadPage raises currentPage at once.
  // Start 6 leaves one row of the seven.
  store.nextPage();
  proxy.answer();
  proxy.answer();
  expect(names(store)).toEqual(["p0", "p1", "p2", "p3", "p4", "p5", "p6"]);
  expect([store.getTotalCount(), store.currentPage, store.isLoading()]).toEqual([106, 3, false]);
  expect(heard).toEqual([
    [3, true],
    [3, 1, true],
    [3, true],
    [1, true],
  ]);
});

test.each([
  ["failed", (...[operation, callback, scope]: Parameters<Pages["read"]>) => callback.call(scope, operation)],
  ["was cancelled", (operation: Operation) => operation.setCancelled()],
])("a page whose load %s is still the next one", (_, end) => {
  const proxy = Pages.create();
  const store = Store.create({ model: Person, proxy, pageSize: 3, clearOnPageLoad: false });
  store.load();
  proxy.answer();
  const { read } = proxy;
  proxy.read = end;
  store.nextPage();
  expect(store.isLoading()).toBe(false);
  proxy.read = read;
  // The load that brought nothing set currentPage back to 1, the last page that came, so this asks
  // for page 2 again.
  store.nextPage();
  proxy.answer();
  expect(names(store)).toEqual(["p0", "p1", "p2", "p3", "p4", "p5"]);
});

test("an emptied store stays empty until it is loaded anew, from its first page on", () => {
  const proxy = Pages.create();
  const store = Store.create({ model: Person, proxy, pageSize: 3, clearOnPageLoad: false });
  store.load();
  proxy.answer();
  store.nextPage();
  store.clearData();
  // Answers the second load, but clearData wants only loads from the third on, so its rows are
  // dropped.
  proxy.answer();
  expect([store.getCount(), store.getTotalCount()]).toEqual([0, 0]);
  store.load();
  proxy.answer();
  expect(names(store)).toEqual(["p0", "p1", "p2"]);
});

test("once the first page is read anew, older answers are neither shown nor told", () => {
  class Watched extends Store {
    protected override onProxyLoad(operation: Operation) {
      super.onProxyLoad(operation);
    }
  }
  const proxy = Pages.create();
  const store = Watched.create({ model: Person, proxy, pageSize: 3 });
  store.load();
  store.loadPage(2, { addRecords: true });
  proxy.rows = [{ id: 9, name: "new" }];
  const answered: number[] = [];
  const told: boolean[] = [];
  store.on("load", (_store, _records, successful) => told.push(successful));
  store.loadPage(1, { callback: (records) => answered.push(records.length) });
  proxy.answer();
  expect([names(store), told]).toEqual([[], []]);
  // Place 1 is the third load, since the first has left the queue and the second still waits at
  // place 0.
  proxy.answer(1);
  // The older ones may have been cancelled, and then are never answered.
  expect(store.isLoading()).toBe(false);
  proxy.answer();
  expect([names(store), told]).toEqual([["new"], [true]]);
  expect([store.getTotalCount(), answered]).toEqual([100, [1]]);
});

test("listeners may cancel a load, or keep the records that are shown", () => {
  const proxy = Pages.create();
  const store = Store.create({
    model: Person,
    proxy,
    pageSize: 1,
    filterFn: (record: RecordModel) => record.getId() !== 1,
  });
  store.load();
  proxy.answer();
  // Page 3 brings identifier 2 while 0 is held, so this answers false and p0 stays. It must listen
  // only once: the next page is filtered down to no records, and read[0] would be undefined.
  store.on("beforerefresh", (_store, read, held) => read[0].getId() === held[0].getId(), null, { single: true });
  store.loadPage(3);
  proxy.answer();
  expect(names(store)).toEqual(["p0"]);
  store.loadPage(2);
  proxy.answer();
  expect(names(store)).toEqual([]);
  store.on("beforeload", () => false);
  const cancelled = vi.fn();
  store.load({ callback: () => expect.unreachable(), cancelled });
  // No read reached the proxy, and cancelled ran once with the store as its scope, which load
  // fills in when none is given.
  expect([proxy.waiting, cancelled.mock.contexts]).toEqual([[], [store]]);
  expect(store.isLoading()).toBe(false);
});
