/*
 * Drives a client with a local database against a test server, to check which copies of opened
 * records the device keeps and how they meet changes from users, scripts and the server. A client
 * and its device controls are made anew before each test; the tests then open, save, refresh or
 * cut the connection, and compare what the client answers with rows read from the device and from
 * the server. Functions given to client.call get the application's namespace first, and their ids
 * and values as arguments instead of from the test's scope. In them, proxyType 1 stands for the
 * server and 2 for the device. Where two things have to overlap, a rule holds a request or its
 * answer until the test releases it.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { Controls } from "../../../dev/host/controls";
import { id } from "../../../dev/server/tests/smallCompany";
import {
  hybridCompany,
  list,
  loadPages,
  open,
  refresh,
  restartHybrid,
  save,
  startHybrid,
} from "../../../tests/hybridClient";
import type { SynchronizingClient } from "../../../tests/synchronizingClient";

let client: SynchronizingClient;
let phone: Controls;
// The controls are built from the device of the client that was just started, so the order
// matters, and a test that kept them from an earlier client would look into the wrong database.
beforeEach(async () => {
  client = await startHybrid();
  phone = new Controls(client.device);
});
afterEach(() => client.close());

const rows = (sql: string) => phone.database(sql);
/**
 * Oldest change first. IsValid is 0 while something that belongs to the record is still to come,
 * and 1 once the copy is complete.
 */
const recents = () => rows("SELECT [RecordId], [IsValid] FROM [SysMobileRecents] ORDER BY [ModifiedOn]");

/** Which activities of a contact are to be found on the device; null where they aren't kept. */
const activities = (contactId: string) =>
  client.call(async ({ ModelCache, DataUtils, Filter }: any, recordId: string) => {
    // The manager is asked first because an empty list alone is ambiguous: a contact that was made
    // on the device has [] since it surely has no activities, while one that was never opened has
    // null.
    const manager = ModelCache.getManager("Activity", { modelName: "Contact", recordId });
    if (!(await manager.getIsCached())) return null;
    const filters = new Filter({ property: "Contact", value: recordId });
    const found = await DataUtils.load({ modelName: "Activity", filters, proxyType: 2 });
    // Sorted, so that the order of the rows doesn't matter. Capitals come before small letters,
    // hence "Visit" before "call back" in a later test.
    return found.map((row: any) => row.get("Title")).sort();
  }, contactId);

test("what the user has opened is there without a connection, and what is saved there is sent with the next one", async () => {
  // Without any kept record the list is null, not empty; the same answer is expected again once
  // the last kept one has gone.
  expect(await client.call(list, "Contact")).toBeNull();
  expect(await client.call(open, "Contact", id(1))).toMatchObject({ isKept: false, name: "Ann O'Neil" });
  expect(await client.call(open, "Contact", id(2))).toEqual({ isKept: false, name: "Ben Smith", numbers: ["+44 1"] });
  phone.connection("none");
  // After the restart nothing in memory can answer any more, so what is opened next without a
  // connection has to come from the database.
  await restartHybrid(client);
  expect(await client.call(open, "Contact", id(2))).toEqual({ isKept: true, name: "Ben Smith", numbers: ["+44 1"] });
  expect(await activities(id(1))).toEqual(["Call", "Visit"]);
  expect(await activities(id(3))).toBeNull();

  await client.call(save, "Contact", id(1), { Name: "Anna" });
  await client.call(save, "Contact", id(11), { Name: "Cy" }, true);
  // The latest comes first: the contact made last, then the one renamed before it, then the one
  // that was merely opened.
  expect(await client.call(list, "Contact")).toEqual(["Cy", "Anna", "Ben Smith"]);
  expect(await activities(id(11))).toEqual([]);
  // A refresh without a connection doesn't reject; the name of the exception takes the place of
  // the usual two flags.
  expect(await client.call(refresh, "Contact")).toEqual(["NoInternetConnectionException"]);
  phone.connection("wifi");
  const sent = { [id(1)]: { Name: "Anna" }, [id(11)]: { Name: "Cy" } };
  // Nothing here starts the sending: the return of the connection has to do so by itself, which is
  // why the server is polled.
  await expect.poll(() => client.read("at the server")).toMatchObject(sent);
  expect(client.context.uncaught).toEqual([]);
});

test("what was made or changed without a connection stays in sight until it is sent, however much it is", async () => {
  for (const number of [1, 2]) await client.call(open, "Contact", id(number));
  phone.connection("none");
  const [number] = rows(`SELECT [Id] FROM [ContactCommunication] WHERE [ContactId] = '${id(2)}'`) as [{ Id: string }];
  // Changes a detail and not the contact itself, so what waits for this contact is found only by
  // way of its numbers.
  await client.do({ model: "ContactCommunication", id: number.Id, values: { Number: "+44 2" } });
  const made = Array.from({ length: 11 }, (_, place) => `New ${place + 11}`);
  // The names run from "New 11" to "New 21", and slice(4) takes the number back out of them: "New
  // 11" gives "11" and so id(11).
  for (const name of made) await client.call(save, "Contact", id(Number(name.slice(4))), { Name: name }, true);
  // Thirteen entries: the eleven made here, newest first, and the two opened before. That is more
  // than the ten that remain at the end, as long as changes wait. Note that reverse() turns the
  // array itself round.
  expect(await client.call(list, "Contact")).toEqual([...made.reverse(), "Ben Smith", "Ann O'Neil"]);
  phone.connection("wifi");
  const isWaiting = () => rows("SELECT 1 FROM [SysMobileLog]").length > 0;
  await expect.poll(isWaiting).toBe(false);
  // Once the log is empty the limit holds again: one more opened contact would make fourteen, and
  // the list has ten.
  await client.call(open, "Contact", id(3));
  expect(await client.call(list, "Contact")).toHaveLength(10);
});

/** Saves a new contact at the server with two numbers, and then on the device without the second; answers whether anything is left to save. */
async function saveAgain({ ApplicationConfig, model }: any, Id: string): Promise<[end: string, isLeft: boolean]> {
  const contact = new model.Contact({ Id, Name: "Cy" });
  const numbers = contact.getAssociationStore("Numbers");
  numbers.add({ Number: "1", Contact: Id }, { Number: "2", Contact: Id });
  const saveAt = (proxyType: number, isMaybeSent: boolean) => {
    const queryConfig = ApplicationConfig.getRecordQueryConfig("Contact", true);
    contact.setProxyType(proxyType);
    // A failure resolves, too, since the first save is meant to fail and its outcome is part of
    // what the test compares.
    return new Promise<string>((resolve) =>
      contact.save({ queryConfig, isMaybeSent, success: () => resolve("saved"), failure: () => resolve("failed") }),
    );
  };
  const end = await saveAt(1, false);
  // Places count from 0, so this takes away number "2". If the first save did reach the server,
  // the row is there by now, and the device has to remember that it must go.
  numbers.removeAt(1);
  // This save is told that the one before may have arrived. Without that, a row the server never
  // confirmed would look as if it had never existed, and its removal wouldn't need to be sent.
  await saveAt(2, true);
  contact.commitWithAssociations();
  return [end, contact.isDirtyWithAssociations()];
}

test.each(["before", "after"] as const)(
  "a detail that is removed after nobody has heard of its save doesn't stay at the server: cut %s it was made",
  async (drop) => {
    // The rule applies "always", so that repeated attempts are cut as well. Cut before, the server
    // has no numbers; cut after, it has both while the device has heard of neither. The end has to
    // be the same.
    client.controls.rule({ match: { body: "ContactCommunication", times: "always" }, do: { drop } });
    expect(await client.call(saveAgain, id(11))).toEqual(["failed", false]);
    // The rules go before the synchronization, which would otherwise be cut in the same way.
    client.controls.rules.restore([]);
    expect(await client.synchronize()).toMatchObject({ end: "success", result: false });
    const numbers = Object.values(await client.read("at the server")).filter(({ Contact }) => Contact === id(11));
    expect(numbers.map((row) => row["Number"])).toEqual(["1"]);
  },
);

test("a new name stays, though another record comes to refer to its contact as a list had it before", async () => {
  for (const number of [3, 4]) await client.call(open, "Contact", id(number));
  await client.call(choose, id(4), { Id: id(3), Name: "Old" });
  const names = "SELECT [Name], [OwnerId] FROM [Contact] ORDER BY [Id]";
  // In the order of the ids the first row is contact 3, which has kept its name instead of taking
  // "Old", and the second is contact 4 with its new owner.
  expect(rows(names)).toMatchObject([{ Name: "Юлия Смирнова" }, { OwnerId: id(3) }]);
  phone.connection("none");
  await client.call(save, "Contact", id(3), { Name: "Mine" });
  // With the list of opened records gone, being listed there can't be what protects the name; what
  // is left is the change that waits for a connection.
  phone.database("DELETE FROM [SysMobileRecents]");
  await client.call(choose, id(4), { Id: id(3), Name: "Older" });
  expect(rows(names)).toMatchObject([{ Name: "Mine" }, { OwnerId: id(3) }]);
});

/** Chooses another contact's owner. */
async function choose({ DataUtils, Filter, QueryConfig, model }: any, value: string, owner: object): Promise<void> {
  const filters = new Filter({ property: "Id", value });
  const [record] = await DataUtils.load({ modelName: "Contact", filters, proxyType: 2 });
  record.set("Owner", new model.Contact(owner));
  record.setProxyType(2);
  // Only the column Owner is saved, so whatever happens to the name of the owner's own row comes
  // from the reference and not from an edit of that contact.
  const queryConfig = new QueryConfig({ modelName: "Contact", columns: ["Owner"] });
  await new Promise((success, failure) => record.save({ queryConfig, success, failure }));
}

test("whoever reads a kept record, or what is kept with it, needs no connection; of other records the names are there", async () => {
  await client.call(open, "Contact", id(2));
  phone.connection("none");
  const read = (modelName: string, column: string, property: string, number: number, purpose?: string) =>
    client.call(
      async ({ DataUtils, Filter }: any, { column, filter, ...query }: any) => {
        const filters = Filter.group([filter]);
        // An exception becomes the name of its class. That isn't an array, so a failed read can be
        // told from one that found no rows.
        const rows = await DataUtils.load({ ...query, columns: [column], filters }).catch(
          (exception: any) => exception.self.name,
        );
        if (!Array.isArray(rows)) return rows;
        // A column that wasn't loaded is reported as "unknown", which keeps it apart from a value
        // that is known to be null.
        return rows.map((row: any) => (row.isColumnValueLoaded(column) ? row.get(column) : "unknown"));
      },
      { modelName, column, filter: { property, value: id(number) }, purpose },
    );
  const lost = "NoInternetConnectionException";
  expect(await read("Contact", "Name", "Id", 2)).toEqual(["Ben Smith"]);
  expect(await read("Activity", "Title", "Contact", 2)).toEqual(["call back"]);
  expect(await read("ContactCommunication", "Number", "Contact", 2)).toEqual(["+44 1"]);
  expect(await read("ContactCommunication", "Number", "Contact", 1)).toBe(lost);
  // The device has only the contacts that came to it, so a local answer could leave out others
  // with this owner. The read therefore goes to the server and fails, although contact 2 itself is
  // kept.
  expect(await read("Contact", "Name", "Owner", 2)).toBe(lost);
  // The record is the same as in the first read, but this column isn't among those kept of it.
  expect(await read("Contact", "Age", "Id", 2)).toBe(lost);
  expect(await read("Account", "Name", "Id", 102)).toBe(lost);
  // The account is known by little more than its name. With the purpose "offer" that is enough,
  // and a column such as Amount then comes back as not loaded instead of making the read fail.
  expect(await read("Account", "Name", "Id", 102, "offer")).toEqual(["beta & Söhne"]);
  expect(await read("Account", "Amount", "Id", 102, "offer")).toEqual(["unknown"]);
});

test("what is kept becomes what the server has, except where the user's changes wait", async () => {
  await client.call(open, "Contact", id(4));
  // It has no account; pictures belong to no contact.
  const belonging = ["Account", "SysImage"].map((name) => rows(`SELECT [Name] FROM [${name}]`));
  expect(belonging).toEqual([[], [{ Name: "ann.png" }]]);
  for (const number of [2, 3, 1]) await client.call(open, "Contact", id(number));
  // The first flag tells whether contacts have changed and the second whether anything kept with
  // them has. Right after a refresh there is nothing new, so a second one has to answer false
  // twice.
  expect(await client.call(refresh, "Contact")).toEqual([true, true]);
  expect(await client.call(refresh, "Contact")).toEqual([false, false]);

  // Without the right to write, the new name can't be taken by the server, so it goes on waiting
  // even though the connection is there.
  client.controls.rights({ model: "Contact", write: false });
  await client.call(save, "Contact", id(4), { Name: "Mine" });
  await client.call(({ ModelCache }: any) => ModelCache.getManager("Contact").synchronizeFromCache());
  client.controls.row({ model: "Contact", id: id(2), values: { Name: "Benjamin" } });
  // Both contacts go at the server. Contact 3 has to leave the device, whereas contact 4 stays for
  // the change that waits.
  for (const number of [3, 4]) client.controls.row({ model: "Contact", id: id(number), values: null });
  client.controls.row({ model: "Activity", id: id(202), values: null });
  // The listener has to be there before the refresh begins, or the imports would start unnoticed.
  const started = await client.call(watchQueue);
  expect(started).toEqual([]);
  expect(await client.call(refresh, "Contact")).toEqual([true, true]);
  expect(await client.call(list, "Contact")).toEqual(["Mine", "Ann O'Neil", "Benjamin"]);
  expect(await activities(id(1))).toEqual(["Call"]);
  const [main, others] = (await client.call(({ started }: any) => started)) as [number, string[]][];
  // Two imports are expected: the contacts first with priority 10, then what belongs to them with
  // priority 5.
  expect([main, others?.[0]]).toEqual([[10, ["Contact"]], 5]);
  expect(others?.[1].sort()).toEqual(["Account", "Activity", "ContactCommunication", "SysImage"]);
});

/** Notes the imports as they begin. */
function watchQueue(Quovane: any): unknown[] {
  // Kept at the namespace, where a later client.call can read what has been noted since.
  Quovane.started = [];
  Quovane.SyncManager.on("syncstart", (_queue: any, { priority, syncConfig }: any) =>
    Quovane.started.push([priority, syncConfig.modelNames]),
  );
  return Quovane.started;
}

test("a copy is valid once all that belongs to the record is there, too; what is erased isn't kept", async () => {
  client.controls.row({ model: "Activity", id: id(204), values: { Title: "Plan", Contact: id(4) } });
  client.controls.row({ model: "Contact", id: id(4), values: { Account: id(101) } });
  // Without "always" the rule is used up by one request. The first opening fails at the
  // activities, after the contact itself has come; the second succeeds with no change to the
  // rules.
  client.controls.rule({ match: { path: "SelectQuery", body: `"Activity"` }, do: { status: 500 } });
  await expect(client.call(open, "Contact", id(4))).rejects.toBeDefined();
  expect(recents()).toEqual([{ RecordId: id(4), IsValid: 0 }]);
  // The contact's row is there already, but its activities aren't, and an empty list would wrongly
  // say that it has none.
  expect(await activities(id(4))).toBeNull();
  await client.call(open, "Contact", id(4));
  expect(recents()).toEqual([{ RecordId: id(4), IsValid: 1 }]);
  expect([await activities(id(4)), rows("SELECT [Name] FROM [Account]")]).toEqual([["Plan"], [{ Name: "Alpha" }]]);

  client.controls.row({ model: "Activity", id: id(204), values: null });
  await client.call(erase, id(4));
  expect([recents(), await client.call(list, "Contact")]).toEqual([[], null]);
  await expect.poll(() => client.read("at the server")).not.toHaveProperty(id(4));
  // The numbers in the array only make two calls. Both open the same contact at once, and this
  // must leave a single entry in the list of opened records.
  await Promise.all([1, 2].map(() => client.call(open, "Contact", id(3))));
  expect(recents()).toEqual([{ RecordId: id(3), IsValid: 1 }]);
  client.controls.row({ model: "Contact", id: id(3), values: null });
  await client.call(refresh, "Contact");
  expect([recents(), await client.call(list, "Contact")]).toEqual([[], null]);
  // Nothing is left to be sent, and nobody waits for that.
  await client.call(({ ModelCache }: any) => ModelCache.getManager("Contact").synchronizeFromCache());
});

test("a record that went while no page was open isn't taken for kept", async () => {
  await client.call(open, "Contact", id(3));
  phone.connection("none");
  await client.call(save, "Contact", id(3), { Name: "Mine" });
  client.controls.row({ model: "Contact", id: id(3), values: null });
  // The pages are loaded only further down, so the export and the taking back of the change happen
  // while nothing of them is there to notice that the contact goes.
  await client.restart();
  phone.connection("wifi");
  await client.call(({ SyncManager }: any) => new Promise((success) => SyncManager.runExport({ success })));
  // The server no longer has the contact, yet its row stays as long as the user's change does.
  // Once the change is taken back, nothing holds the row any longer.
  expect(rows("SELECT [Name] FROM [Contact]")).toEqual([{ Name: "Mine" }]);
  await client.call(revert);
  expect(rows("SELECT [Id] FROM [Contact]")).toEqual([]);
  await client.call(loadPages);
  expect(await client.call(refresh, "Contact")).toEqual([true, false]);
  expect([recents(), await client.call(list, "Contact")]).toEqual([[], null]);
});

test("what others have deleted of a record since it was kept before doesn't come back with it", async () => {
  const isAskedWhatHasGone = () =>
    client.controls.log().some(({ address, body }) => address.includes("BatchQuery") && body.includes(`"Activity"`));
  await client.call(open, "Contact", id(2));
  // At the first opening the device has no earlier rows of the contact, so there is nothing to ask
  // about.
  expect(isAskedWhatHasGone()).toBe(false);
  // The contact no longer counts as kept, but its rows remain. That is the state in which deleted
  // rows could pass for current ones when it is opened again.
  phone.database("DELETE FROM [SysMobileRecents]");
  client.controls.row({ model: "ContactCommunication", id: id(401), values: null });
  client.controls.row({ model: "Activity", id: id(203), values: null });
  for (const isKept of [false, true]) {
    // The first round takes the contact to the device anew, the second reads that copy. Neither
    // may show the number that was deleted.
    expect(await client.call(open, "Contact", id(2))).toMatchObject({ isKept, numbers: [] });
  }
  expect(isAskedWhatHasGone()).toBe(true);
  expect(await activities(id(2))).toEqual([]);
  // What has come meanwhile stays, though the page has read the record before.
  phone.database("UPDATE [SysMobileRecents] SET [IsValid] = 0");
  await client.call(readKept, id(2));
  client.controls.row({ model: "ContactCommunication", id: id(402), values: { Number: "+44 2", Contact: id(2) } });
  await client.call(refresh, "Contact");
  // The visited record was read when it had no numbers. If its details were taken for the whole
  // truth, "+44 2", which the refresh has just brought, would be erased here.
  await client.call(({ ModelCache, visited }: any) => ModelCache.getManager("Contact").putRecord(visited));
  expect(await client.call(open, "Contact", id(2))).toMatchObject({ isKept: true, numbers: ["+44 2"] });
});

test("what the user has opened stays when the record to which it belonged comes to the device without it", async () => {
  for (const [model, number] of [
    ["Activity", 203],
    ["ContactCommunication", 401],
  ] as const) {
    await client.call(open, model, id(number));
    // On the device the row belongs to contact 2, at the server to contact 3. Opening contact 2
    // therefore brings an answer without it, and the row would be erased as a leftover if it
    // weren't among the opened records.
    phone.database(`UPDATE [${model}] SET [ContactId] = '${id(2)}'`);
    client.controls.row({ model, id: id(number), values: { Contact: id(3) } });
  }
  await client.call(open, "Contact", id(2));
  expect(rows("SELECT [Id] FROM [Activity] UNION SELECT [Id] FROM [ContactCommunication]")).toHaveLength(2);
});

test("a record is kept, too, where a detail of its page is chosen by what its rows refer to", async () => {
  await client.call(({ sdk, Filter }: any) => {
    const filters = new Filter({ property: "Contact.Name", value: "Ben Smith" });
    // The condition follows the reference to the contact, so the rows of the numbers alone can't
    // decide it. That the second opening finds a kept copy shows that storing the first one didn't
    // fail over this.
    sdk.RecordPage.getColumnSets("Contact").get("Numbers").filters = filters;
  });
  for (const isKept of [false, true]) expect(await client.call(open, "Contact", id(2))).toMatchObject({ isKept });
});

test("a kept record is brought up to date with one request, which takes nothing from what the user saves meanwhile", async () => {
  const { controls } = client;
  const update = (number: number) =>
    client.call(
      ({ ModelCache }: any, id: string) => ModelCache.getManager("Contact").synchronizeRecord(id),
      id(number),
    );
  const change = (values: Record<string, string>) => controls.row({ model: "Contact", id: id(2), values });
  // Leaves out contacts of which the device has no more than a name because others refer to them;
  // those have no ModifiedOn.
  const known = () => rows("SELECT [Name], [AccountId] FROM [Contact] WHERE [ModifiedOn] IS NOT NULL");
  await client.call(open, "Contact", id(2));
  change({ Name: "Benjamin" });
  const asked = controls.log().length;
  expect([await update(2), known()]).toMatchObject([true, [{ Name: "Benjamin" }]]);
  expect(controls.log().slice(asked)).toHaveLength(1);
  expect(await update(2)).toBe(false);
  controls.row({ model: "Activity", id: id(203), values: { Title: "called" } });
  const updateDetail = ({ ModelCache }: any, recordId: string, activityId: string) =>
    ModelCache.getManager("Activity", { modelName: "Contact", recordId }).synchronizeRecord(activityId);
  expect(await client.call(updateDetail, id(2), id(203))).toBe(true);
  expect(await activities(id(2))).toEqual(["called"]);
  // What waits is sent first, and what is saved while the server answers before it is asked once more.
  controls.rule({ match: { path: "BatchQuery" }, do: { holdAnswer: "record" } });
  phone.connection("none");
  await client.do({ model: "Contact", id: id(2), values: { Name: "Mine" } });
  // Without a connection the answer is false instead of an exception, and since no request is
  // made, the rule that holds the answer is still there for the next attempt.
  expect(await update(2)).toBe(false);
  change({ Account: id(101) });
  phone.connection("wifi");
  // Not awaited yet: the next save has to fall between the server's answer and its arrival at the
  // device.
  const updated = update(2);
  await controls.held({ name: "record" });
  await client.call(save, "Contact", id(2), { Name: "Later" });
  controls.release({ name: "record" });
  // Both sides are joined: the name is the user's last one, the account is what was set at the
  // server meanwhile.
  expect([await updated, known()]).toEqual([true, [{ Name: "Later", AccountId: id(101) }]]);
  expect(await client.read("at the server")).toMatchObject({ [id(2)]: { Name: "Later", Account: id(101) } });
  // An answer that an import has overtaken is asked for once more.
  controls.rule({ match: { path: "BatchQuery" }, do: { holdAnswer: "old" } });
  const overtaken = update(2);
  await controls.held({ name: "old" });
  // The held answer still has the name from before. The refresh brings the newer one first, so
  // storing the held answer as it is would turn the name back.
  change({ Name: "Latest" });
  await client.call(refresh, "Contact");
  controls.release({ name: "old" });
  await overtaken;
  expect(known()).toMatchObject([{ Name: "Latest" }]);
  // What others have deleted goes, unless something of it waits.
  await client.call(open, "Contact", id(3));
  controls.row({ model: "Contact", id: id(3), values: null });
  expect([await update(3), known(), recents()]).toMatchObject([true, [{ Name: "Latest" }], [{ RecordId: id(2) }]]);
});

async function readKept(Quovane: any, id: string): Promise<void> {
  const queryConfig = Quovane.ApplicationConfig.getRecordQueryConfig("Contact", true);
  Quovane.visited = await new Promise((success, failure) =>
    Quovane.model.Contact.load(id, { queryConfig, proxyType: 2, success, failure }),
  );
}

test("a new configuration that comes while the application runs takes nothing from what is kept", async () => {
  for (const number of [1, 2]) await client.call(open, "Contact", id(number));
  await client.call(refresh, "Contact");
  const { modules, manifest } = hybridCompany.configuration;
  client.controls.structure({ modules, manifest: [...manifest, { SyncOptions: {} }] });
  expect(await client.synchronize()).toMatchObject({ end: "success" });
  client.controls.row({ model: "Contact", id: id(2), values: { Name: "Benjamin" } });
  expect(await client.call(refresh, "Contact")).toEqual([true, false]);
  const contacts = rows("SELECT [Name], [AccountId] FROM [Contact] ORDER BY [Id]");
  // The accounts are what could get lost here: a copy that was written anew with the columns of
  // the synchronization alone would no longer have them.
  expect(contacts).toMatchObject([{ AccountId: id(101) }, { Name: "Benjamin", AccountId: id(102) }]);
  await client.call(save, "Contact", id(2), { Name: "Mine" });
  await expect.poll(() => client.read("at the server")).toMatchObject({ [id(2)]: { Name: "Mine" } });
  await client.call(erase, id(1));
  expect(recents()).toEqual([{ RecordId: id(2), IsValid: 1 }]);
});

/** Takes back the only change that waits. */
async function revert({ DataUtils, Sync }: any): Promise<void> {
  // Takes the first entry of the log, so exactly one change should be waiting when this is called.
  const [logRecord] = await DataUtils.load({ modelName: "SysMobileLog" });
  await new Promise<void>((success, failure) => Sync.LogManager.create().revert({ logRecord, success, failure }));
}

async function erase({ DataUtils, Filter }: any, value: string): Promise<void> {
  const [record] = await DataUtils.load({
    modelName: "Contact",
    filters: new Filter({ property: "Id", value }),
    proxyType: 2,
  });
  // The record is erased on the device and the server hears of it by synchronization. The contact
  // has to be on the device, as otherwise there is no record to set this on.
  record.setProxyType(2);
  await new Promise((success, failure) => record.erase({ success, failure }));
}

test("what is on its way to the device when it is wiped doesn't come any more", async () => {
  await client.call(open, "Contact", id(1));
  client.controls.row({ model: "Contact", id: id(1), values: { Name: "Anna" } });
  client.controls.rule({ match: { path: "SelectQuery" }, do: { hold: "contacts" } });
  const refreshed = client.call(refresh, "Contact");
  await client.controls.held({ name: "contacts" });
  await client.call(({ ApplicationUtils }: any) => {
    return new Promise<void>((success, failure) => ApplicationUtils.clearApplicationData({ success, failure }));
  });
  client.controls.release({ name: "contacts" });
  expect(await refreshed).toEqual(["cancelled"]);
  // The date of the synchronization counts as much as the rows: neither may be written by an
  // answer that arrives after the wipe.
  expect(rows("SELECT [Id] FROM [Contact] UNION ALL SELECT [Id] FROM [SysMobileSyncDate]")).toEqual([]);
});

test("what is typed while a record is taken to the device isn't in its copy, and what is saved by then is", async () => {
  const keep = (number: number, saved: string | null) => client.call(typeBeforeKept, id(number), "Typed", saved);
  await keep(1, null);
  await keep(2, "by the same page");
  await keep(3, "by somebody else");
  expect(rows("SELECT [Name] FROM [Contact] ORDER BY [Id]")).toEqual(
    ["Ann O'Neil", "Typed", "Typed"].map((Name) => ({ Name })),
  );
});

/** Types in a record that was read from the server just now, and may save it there before it is taken to the device. */
async function typeBeforeKept(Quovane: any, id: string, name: string, saved: string | null): Promise<void> {
  const { ModelCache, ApplicationConfig, QueryConfig, model } = Quovane;
  const manager = ModelCache.getManager("Contact");
  const queryConfig = ApplicationConfig.getRecordQueryConfig("Contact", true);
  const load = () =>
    new Promise<any>((success, failure) => model.Contact.load(id, { queryConfig, purpose: "show", success, failure }));
  await manager.getIsRecordCached(id);
  const record = await load();
  // For somebody else's save the contact is loaded a second time, so the page's own record never
  // learns of the new name; the copy must have it nevertheless.
  const changed = saved === "by somebody else" ? await load() : record;
  if (saved) {
    changed.set("Name", name);
    const changes = new QueryConfig({ modelName: "Contact", columns: ["Name"] });
    await new Promise((success, failure) => changed.save({ queryConfig: changes, success, failure }));
  }
  // Not awaited before the next line, so that the typing falls into the time in which the record
  // is being taken over. With nothing saved, the copy must still have the server's name.
  const kept = manager.putRecord(record);
  record.set("Name", name);
  await kept;
}

test("what a script tells the server is found in the device's copies, too: changed, made and erased, with its details", async () => {
  await client.call(open, "Contact", id(2));
  const [number] = rows("SELECT [Id] FROM [ContactCommunication]") as [{ Id: string }];
  await client.call(tellServer, "Contact", id(2), { Name: "Benjamin" }, { "+44 1": "+44 2" });
  expect(await client.call(open, "Contact", id(2))).toEqual({ isKept: true, name: "Benjamin", numbers: ["+44 2"] });
  // A null removes the number, and a key that matches no number, here "new", adds one.
  await client.call(tellServer, "Contact", id(2), {}, { "+44 2": null, new: "+44 3" });
  expect(await client.call(open, "Contact", id(2))).toMatchObject({ numbers: ["+44 3"] });
  await client.call(tellServer, "Activity", id(299), { Title: "Visit", Contact: id(2) });
  expect(await activities(id(2))).toEqual(["Visit", "call back"]);
  await client.call(tellServer, "Activity", id(203), null);
  expect(await activities(id(2))).toEqual(["Visit"]);
  const atServer = await client.read("at the server");
  expect(atServer).toMatchObject({ [id(2)]: { Name: "Benjamin" }, [id(299)]: { Title: "Visit" } });
  expect([id(203), number.Id].filter((id) => id in atServer)).toEqual([]);
  // The script's changes went straight to the server, so none of them may be queued on the device
  // to be sent again.
  expect(rows("SELECT 1 FROM [SysMobileLog]")).toEqual([]);
  // The server may have completed what was made there. While nobody can ask, it is opened as it is known.
  const isEnough = () =>
    client.call(
      ({ ModelCache }: any, recordId: string, activityId: string) =>
        ModelCache.getManager("Activity", { modelName: "Contact", recordId }).getIsRecordCached(activityId),
      ...[id(2), id(299)],
    );
  expect(await isEnough()).toBe(false);
  phone.connection("none");
  expect(await isEnough()).toBe(true);
});

test("of a script that tells the server of a record, and a user who changes it, the later has the last word", async () => {
  const { controls } = client;
  const type = (Name: string) => client.do({ model: "Contact", id: id(2), values: { Name } });
  const told = (Name: string) => client.call(tellServer, "Contact", id(2), { Name });
  const known = async () => {
    const { name } = await client.call(open, "Contact", id(2));
    // The name is read from the device before the synchronization and from the server after it, so
    // a change that still waits shows up in the second value if it wins there.
    await client.synchronize();
    return [name, (await client.read("at the server"))[id(2)]?.Name];
  };
  const tellWhile = async (Name: string, work: () => unknown) => {
    controls.rule({ match: { body: Name }, do: { hold: "script" } });
    const telling = told(Name);
    await controls.rules.held("script");
    await work();
    controls.rules.release("script");
    await telling;
  };
  // The contact comes to the device and is changed by the user while the script's request is held.
  // When that request is answered, its older name must not replace the later one.
  await tellWhile("First", () => client.call(open, "Contact", id(2)).then(() => type("Later")));
  expect(await known()).toEqual(["Later", "Later"]);
  await tellWhile("Scripted", () => type("Typed"));
  expect(await known()).toEqual(["Typed", "Typed"]);
  // What has come to the device meanwhile was read before.
  phone.database("UPDATE [Contact] SET [Name] = NULL");
  await tellWhile("Told", () => phone.database("UPDATE [Contact] SET [Name] = 'Read'"));
  expect(await known()).toEqual(["Told", "Told"]);
  await type("typed");
  // Here the order is the other way round: the user's change already waits when the script speaks.
  // The script is later, so the waiting name must not be sent over it.
  await told("Tidied");
  expect(await known()).toEqual(["Tidied", "Tidied"]);
});

test("what the server is told while records are on their way to the device isn't undone there by them", async () => {
  const { controls } = client;
  const tellDuring = async (work: (...given: any[]) => unknown, modelName: string, number: number, values: object) => {
    const match = { path: "SelectQuery", body: `"${modelName}"` };
    // The answer is held and not the request, so it was made before the script's change and has
    // the old values when it arrives.
    controls.rule({ match, do: { holdAnswer: "records" } });
    const working = client.call(work, "Contact", id(2));
    await controls.rules.held("records");
    await client.call(tellServer, modelName, id(number), values);
    controls.rules.release("records");
    await working;
  };
  await tellDuring(open, "Activity", 203, { Title: "Told" });
  expect(await activities(id(2))).toEqual(["Told"]);
  await tellDuring(refresh, "Contact", 2, { Name: "Told" });
  expect(await client.call(open, "Contact", id(2))).toMatchObject({ isKept: true, name: "Told" });
  // Of this one the device has had only the name.
  phone.database(`INSERT INTO [Contact] ([Id], [Name]) VALUES ('${id(1)}', 'Ann O''Neil')`);
  await client.call(tellWhileStored, id(1));
  await client.call(open, "Contact", id(1));
  const kept = () => rows(`SELECT [Name], [AccountId] FROM [Contact] WHERE [Id] = '${id(1)}'`);
  await expect.poll(kept).toEqual([{ Name: "Told", AccountId: id(101) }]);
});

/** Has the server answer a change of a contact just before that is written on the device. */
function tellWhileStored({ ModelCache, ModelCacheStore, QueryConfig, model }: any, id: string): void {
  const manager = ModelCache.getManager("Contact");
  const { whenStored } = manager;
  const { saveWithAssociations } = ModelCacheStore;
  ModelCacheStore.saveWithAssociations = async (config: any) => {
    const isAnswered = new Promise<void>((resolve) => {
      // Being called shows that the server has answered the change. The promise is resolved before
      // the original method runs, so the storing goes on without waiting for that method to end.
      manager.whenStored = (id: string) => {
        resolve();
        return whenStored.call(manager, id);
      };
    });
    const record = new model.Contact({ Id: id });
    // Marks the record as one that exists already, so that the save changes the contact instead of
    // making it.
    record.phantom = false;
    record.set("Name", "Told");
    record.save({ queryConfig: new QueryConfig({ modelName: "Contact", columns: ["Name"] }) });
    await isAnswered;
    // The original needs the store as its this, because it calls save and eraseOtherDetails on it.
    return saveWithAssociations.call(ModelCacheStore, config);
  };
}

test("what is kept of a record for its own page and for another one's doesn't take the place of each other", async () => {
  const [activity, contact] = [id(201), id(1)];
  const known = () => rows(`SELECT [ContactId], [Minutes], [StartDate] FROM [Activity] WHERE [Id] = '${activity}'`);
  await client.call(open, "Contact", contact);
  // The server has no such value, so it serves as a mark: if it disappears, a copy has overwritten
  // a column that it didn't bring.
  phone.database("UPDATE [Activity] SET [StartDate] = 'known to others'");
  await client.call(open, "Activity", activity);
  expect(known()).toEqual([{ ContactId: contact, Minutes: 10, StartDate: "known to others" }]);
  client.controls.row({ model: "Activity", id: activity, values: { Minutes: 20 } });
  await client.call(refresh, "Contact");
  expect(known()).toEqual([{ ContactId: contact, Minutes: 20, StartDate: "known to others" }]);
  // An emptied value has to arrive as well, and mustn't be mistaken for a column that wasn't part
  // of the answer.
  client.controls.row({ model: "Activity", id: activity, values: { Minutes: null } });
  await client.call(refresh, "Activity");
  expect(known()).toMatchObject([{ Minutes: null }]);
});

/** Changes a record at the server with its numbers, makes it or, without values, erases it. */
async function tellServer(Quovane: any, modelName: string, id: string, values: any, numbers: any = {}): Promise<void> {
  const { ApplicationConfig, QueryConfig, model } = Quovane;
  const queryConfig = ApplicationConfig.getRecordQueryConfig(modelName, true);
  const found = await new Promise<any>((success, failure) =>
    model[modelName].load(id, { queryConfig, proxyType: 1, success, failure }),
  );
  // What the server doesn't have is made under the given id, so the same call serves for changing
  // and for making.
  const record = found ?? new model[modelName]({ Id: id });
  for (const [name, value] of Object.entries(values ?? {})) record.set(name, value);
  const details = modelName === "Contact" ? record.getAssociationStore("Numbers") : null;
  // The keys are present numbers and the values what becomes of them: { "+44 1": "+44 2" } changes
  // the row. Other models than Contact have no details here, so numbers may be given only for a
  // contact.
  for (const [old, text] of Object.entries(numbers)) {
    const row = details.getRange().find((row: any) => row.get("Number") === old);
    if (!row) details.add(new model.ContactCommunication({ Number: text, Contact: id }));
    else if (text) row.set("Number", text);
    else details.remove(row);
  }
  // A copy is extended, since the configuration of the page may be shared and others would then
  // read the added columns, too.
  const written = queryConfig.clone();
  written.addColumns(Object.keys(values ?? {}));
  written.attachAssociations = true;
  await new Promise((success, failure) =>
    record[values ? "save" : "erase"]({
      queryConfig: values ? written : new QueryConfig({ modelName }),
      success,
      failure,
    }),
  );
}
