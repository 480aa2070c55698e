/*
 * Plays fixed courses of events with a client and its server in one process, where each step is
 * written down instead of drawn by chance. A deed goes through the client and then into the
 * history; runs of the synchronization follow, and the verdict compares the world with that
 * history. To place something at an exact moment, a story takes over the network's single watch,
 * which sees each request before the server does and may also act after the server has answered.
 * The world and the history are shared by all helpers and replaced before each story.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test } from "vitest";
import { openDatabase } from "../../dev/host/services/database";
import type { Model } from "../../dev/server/store/model";
import { id } from "../../dev/server/tests/smallCompany";
import { loadPages, open, refresh } from "../hybridClient";
import { company, type Name } from "./company";
import { History } from "./history";
import { prepareHybrid } from "./hybrid";
import { exportSoon, finishExports, synchronize, takeBack } from "./synchronization";
import { findFaults } from "./verdict";
import { write } from "./work";
import { Beginning, type Client, type World } from "./world";

// What simulations have found, each as short as it can be told.

let beginning: Beginning;
/**
 * Helpers read this when they are called and keep no copy, since it is replaced before each story,
 * and once more for those about records that are kept.
 */
let world: World;
let history: History;
beforeAll(async () => {
  beginning = await Beginning.make();
});
// The history is made together with the world, so that the deeds of one story are not looked for
// in the next one.
beforeEach(async () => {
  world = await beginning.start("story", false);
  history = new History(beginning.started.server);
});
afterEach(() => world.close());
afterAll(() => beginning.remove());

/** Does what the user does: without values the record is deleted. */
async function work(model: Name, number: number, values: Record<string, string | null> | null, isNew = false) {
  const done = await world.call(write, [{ model, id: id(number), values, isNew }]);
  // A deed is added only when the client has answered that it is written. If the call is rejected,
  // the history expects nothing of it.
  for (const deed of done as Parameters<History["add"]>[0][]) history.add(deed);
}

/** Sooner or later nothing is in the way any more. */
async function expectAgreement(): Promise<void> {
  // How these two runs end is not looked at, since a conflict may still be told or a record may
  // still have to come back. Only the third run has to end with nothing but success.
  for (let left = 2; left > 0; left--) await world.call(synchronize, {});
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  expect(await findFaults(world, history)).toEqual([]);
}

test("what was deleted and made anew reaches the server, though the clock was set back in between", async () => {
  await work("Activity", 201, null);
  world.skew = -3_600_000;
  await work("Activity", 201, { Title: "Anew" }, true);
  await expectAgreement();
});

/** Has something happen when the first request of the kind comes. */
function once(path: string, happen: () => Promise<unknown>): void {
  // The watch takes itself away before it lets anything happen, for two reasons: requests that
  // come meanwhile must not set it off again, and what happens may call this function for a later
  // request, whose watch would otherwise be overwritten. The request itself is halted until all is
  // done and reaches the server only then, unharmed.
  world.network.watch = async ({ address }) => {
    if (!decodeURIComponent(address).includes(path)) return undefined;
    world.network.watch = async () => undefined;
    await happen();
  };
}

test("details of a record that the user deletes while they are imported go with it", async () => {
  const { controls } = beginning.started.server;
  const detail = { model: "ContactCommunication", id: id(402) };
  controls.row({ ...detail, values: { Number: "1", Contact: id(3) } });
  // The contact is deleted on the device while the request for its numbers is still halted. The
  // server doesn't know of that yet, so its answer can bring number 402 for a contact that is no
  // longer here.
  once("ContactCommunicationCollection?", () => work("Contact", 3, null));
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  await expectAgreement();
});

test("what the user did before their own contact was merged reaches the server", async () => {
  await work("Activity", 250, { Title: "New" }, true);
  beginning.started.server.controls.merge({ model: "Contact", oldId: id(1), newId: id(4) });
  await expectAgreement();
  // Agreement alone would not show a leftover entry as clearly: the log has to be empty, so the
  // activity was really sent and doesn't wait because of the merge.
  expect(world.rows("SELECT * FROM [SysMobileLog]")).toEqual([]);
});

test("a new record that has to wait follows the one to which it refers when that is merged", async () => {
  const { controls } = beginning.started.server;
  await work("Activity", 250, { Title: "New", Contact: id(3) }, true);
  // Without the right to write, the activity is still waiting when the merges come to the device.
  // Otherwise it could be sent first, and nothing on the device would have to follow.
  controls.rights({ model: "Activity", write: false });
  // The merges form a chain: 3 goes into 1, and 1 into 4. The activity was written with contact 3,
  // so following one step would leave it with 1, while the last line expects 4.
  controls.merge({ model: "Contact", oldId: id(3), newId: id(1) });
  controls.merge({ model: "Contact", oldId: id(1), newId: id(4) });
  expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  controls.rights({ model: "Activity", write: true });
  await expectAgreement();
  expect(world.rows(`SELECT [ContactId] FROM [Activity] WHERE [Key] = '${id(250)}'`)).toEqual([{ ContactId: id(4) }]);
});

test("a record that the user has deleted and made anew keeps its details, though others have merged the old one", async () => {
  await work("Contact", 3, null);
  await work("Contact", 3, { Name: "Anew" }, true);
  // The number belongs to the second contact 3, which shares nothing but its identifier with the
  // one that the server merges below. It must not move to contact 1 with the old one's details.
  await work("ContactCommunication", 450, { Number: "1", Contact: id(3) }, true);
  beginning.started.server.controls.merge({ model: "Contact", oldId: id(3), newId: id(1) });
  await expectAgreement();
});

test("a record that the user makes anew during an export stays, though the server knows nothing of the old one", async () => {
  // This server is told of each change by itself.
  beginning.started.server.controls.version({ version: "7.10.2" });
  await work("Account", 150, { Name: "New" }, true);
  await work("Contact", 10_250, { Name: "New", Owner: id(2) }, true);
  await work("Activity", 251, { Title: "New" }, true);
  // The order is what matters: contact 10250 waits as new, is deleted when the first account
  // request comes, and is made anew under the same identifier when the first activity request
  // comes. The second watch is set only after the delete has been written.
  once("AccountCollection", async () => {
    await work("Contact", 10_250, null);
    once("ActivityCollection", () => work("Contact", 10_250, { Name: "Anew", Owner: id(2) }, true));
  });
  await expectAgreement();
});

test("a record that the user makes anew and deletes again, while its delete is refused, is asked for again", async () => {
  await work("Account", 101, null);
  // The delete of 101 is already in the halted batch when the account is made anew. The next
  // request that names the accounts finds it deleted a second time, so the answer to the first
  // delete no longer fits what the device holds.
  once("$batch", async () => {
    await work("Account", 101, { Name: "Anew" }, true);
    once("AccountCollection", () => work("Account", 101, null));
  });
  await expectAgreement();
});

test("a record that the user makes anew stays, though a contact comes back that the user may not delete", async () => {
  const { controls } = beginning.started.server;
  const number = { model: "ContactCommunication", id: id(402) };
  controls.row({ ...number, values: { Number: "1", Contact: id(4) } });
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  controls.rights({ model: "*", delete: false });
  await work("Contact", 3, null);
  await work("ContactCommunication", 402, null);
  // While the batch is halted, number 402 gets a successor with the same identifier but the text
  // "2". The server's row has "1", so the text tells below which of the two has stayed.
  once("$batch", () => work("ContactCommunication", 402, { Number: "2", Contact: id(4) }, true));
  expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  controls.rights({ model: "*", delete: true });
  await expectAgreement();
  expect(world.rows(`SELECT [Number] FROM [ContactCommunication] WHERE [Key] = '${id(402)}'`)).toEqual([
    { Number: "2" },
  ]);
});

/** What the log tells: of which record, by its name, and why. */
const told = () =>
  world.rows(`SELECT [RecordPrimaryDisplayValue] AS [name], [Title] AS [why] FROM [SysMobileSyncErrorLog]
    LEFT JOIN [SysMobileLog] ON [SysMobileLog].[Id] = [SysMobileLogId] ORDER BY [name]`);

test("what was done to a record that others have deleted stays with it until the user takes it back", async () => {
  const { controls } = beginning.started.server;
  await work("Contact", 3, { Name: "Mine" });
  await work("ContactCommunication", 450, { Number: "1", Contact: id(3) }, true);
  await work("ContactFile", 650, { Name: "Offer", Contact: id(3), Data: "An offer" }, true);
  await work("Account", 101, { PrimaryContact: id(3) });
  controls.row({ model: "Contact", id: id(3), values: null });
  // The second run must end like the first: nothing may be dropped just because the user has been
  // told once.
  for (let left = 2; left > 0; left--) expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  expect(await findFaults(world, history)).toEqual([]);
  // Three of the four deeds are told, in the order of their names: the number "1", the contact
  // "Mine" and the file "Offer". The account that was to get the deleted contact as its primary
  // one is not among them.
  expect(told().map(({ name }) => name)).toEqual(["1", "Mine", "Offer"]);
  // The client answers with the identifiers of what it has taken back, and the history has to hear
  // of them, or the two would differ about what the user still wants.
  history.takeBack((await world.call(takeBack)) as string[]);
  await expectAgreement();
});

/** What an account is, and what it is with one more column. */
const account = company.models.findLast(({ name }) => name === "Account") as Model;
/**
 * This is a copy with one more column at the end. The account itself stays as it was, so that it
 * can be given to the server later to take the column away again.
 */
const larger = { ...account, columns: [...account.columns, { name: "Later", type: "string" as const }] };

test("a column that goes while a change of it waits is left out, and the rest is sent", async () => {
  const { controls } = beginning.started.server;
  controls.structure({ models: [larger] });
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  // The application uses a new structure only from its next start on, so the new column can't be
  // written before this.
  await world.restart();
  await work("Account", 101, { Name: "Mine", Later: "Mine, too" });
  // Account 101 has a change that remains when the column goes, but 102 has none: leaving the
  // column out leaves nothing of this change to send, and that must not get in the way either.
  await work("Account", 102, { Later: "Mine, too" });
  controls.structure({ models: [account] });
  await expectAgreement();
  // Agreement is asked for twice, since the running application still works with the column until
  // it starts again with the structure that lacks it.
  await world.restart();
  await expectAgreement();
});

test("changes of a model that is gone wait until it is back, and the user is told", async () => {
  const { controls } = beginning.started.server;
  // One deed of each kind waits: a change, a delete and a new record. They have to outlast the
  // time without the model in the same way.
  await work("Activity", 201, { Title: "Mine" });
  await work("Activity", 202, null);
  await work("Activity", 10_250, { Title: "New", Contact: id(2) }, true);
  controls.structure({ without: ["Activity"] });
  for (let left = 2; left > 0; left--) {
    expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
    // The names are sorted and the list must have exactly three entries. "Mine" is the changed
    // activity and "New" the new one, which leaves "Visit" for the deleted 202.
    expect(told()).toMatchObject([{ name: "Mine" }, { name: "New" }, { name: "Visit" }]);
    await world.restart();
  }
  // Only the new record is taken back. The change of 201 and the delete of 202 stay in the log and
  // have to reach the server once the model is there again.
  history.takeBack((await world.call(takeBack, id(10_250))) as string[]);
  controls.structure({ without: [] });
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  // The run before has brought the structure with the activities, but the application works with
  // it only after this start.
  await world.restart();
  await expectAgreement();
});

test("when a model is back, what belonged to a record that the user has deleted meanwhile is gone, too", async () => {
  const { controls } = beginning.started.server;
  controls.row({ model: "ContactCommunication", id: id(402), values: { Number: "1", Contact: id(3) } });
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  // This number can't be sent while its model is gone, which is why the next run ends with
  // conflicts. It belongs to contact 4, so the delete of contact 3 must leave it alone.
  await work("ContactCommunication", 450, { Number: "2", Contact: id(4) }, true);
  controls.structure({ without: ["ContactCommunication"] });
  expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  await world.restart();
  // The application has been started without the model of the numbers, so at this moment it
  // doesn't know that 402 belongs to the contact. That has to be made up for when the model is
  // back.
  await work("Contact", 3, null);
  controls.structure({ without: [] });
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  await world.restart();
  await expectAgreement();
});

test("the user hears of a delete that was refused and taken back", async () => {
  const { controls } = beginning.started.server;
  controls.rights({ model: "Account", delete: false });
  await work("Account", 101, null);
  await work("Account", 102, null);
  expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  expect(world.rows("SELECT [AdditionalData] FROM [SysMobileSyncErrorLog]")).toHaveLength(2);
  // The right to delete is not given back. The last run can end with success only if neither
  // delete is still waiting to be sent.
  await expectAgreement();
});

test("the user hears of each delete that was taken back, though the page ended after the first", async () => {
  beginning.started.server.controls.rights({ model: "Activity", delete: false });
  for (const number of [201, 202]) await work("Activity", number, null);
  // The first request about activities only sets the second watch and passes; the page ends at the
  // next one. So it can hear about one delete at most before it is gone.
  once("ActivityCollection", async () => once("ActivityCollection", async () => world.kill()));
  // The answer is not looked at, as the page doesn't live to the end of this run. What counts is
  // what the next start finds in the database.
  await world.call(synchronize, {});
  await world.restart();
  expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  expect(world.rows("SELECT * FROM [SysMobileSyncErrorLog]")).toHaveLength(2);
});

test("a refused change that the user takes back before the export has ended is told no more", async () => {
  // This server is told of each change by itself.
  beginning.started.server.controls.version({ version: "7.10.2" });
  beginning.started.server.controls.rights({ model: "Account", write: false });
  await work("Account", 101, { Name: "Mine" });
  await work("Activity", 201, { Title: "Mine" });
  // When the activity is sent, the account's change has already been refused in the same run.
  // Since the user takes back 101 just then, the run has to end with success instead of conflicts,
  // and the log of errors stays empty.
  once("ActivityCollection", async () => history.takeBack((await world.call(takeBack, id(101))) as string[]));
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  expect(told()).toEqual([]);
});

test("a change that has come to refer to a new record asks nobody, and follows it", async () => {
  // This server is told of each change by itself.
  beginning.started.server.controls.version({ version: "7.10.2" });
  await work("Activity", 201, { Title: "Mine" });
  await work("Contact", 3, { Account: id(102) });
  // The contact's change waits behind the activity and first refers to account 102. While the
  // activity is halted it comes to refer to 150, which was made later than the change itself. If
  // the contact were sent first, the server would be given an account that it doesn't know.
  once("ActivityCollection", async () => {
    await work("Account", 150, { Name: "New" }, true);
    await work("Contact", 3, { Account: id(150) });
  });
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  await expectAgreement();
});

test("changes that wait are sent when the records are at the server from now on", async () => {
  const { controls } = beginning.started.server;
  await work("Account", 101, { Name: "Mine" });
  await work("Account", 102, null);
  controls.rights({ model: "Account", delete: false });
  // This is the value that the simulation uses for the mode "online"; the one near the end of the
  // story is its "offline".
  controls.setting({ code: "MobileApplicationMode", value: "623dc2db-31b8-4d3a-bc9a-8b9e8fb66e82" });
  // The first run is refused the delete of 102 and tells of it; the second has nothing left to
  // send. The log is empty after both, since in this mode nothing may stay waiting on the device,
  // but the entry for the user remains and is not doubled.
  for (const end of ["conflicts", "success"]) {
    expect(await world.call(synchronize, {})).toEqual([end]);
    expect(world.rows("SELECT * FROM [SysMobileLog]")).toEqual([]);
    // The user hasn't read yet that the account is back.
    expect(world.rows("SELECT * FROM [SysMobileSyncErrorLog]")).toHaveLength(1);
  }
  controls.setting({ code: "MobileApplicationMode", value: "180ffa44-10f5-42e7-8762-76c1c095283b" });
  await expectAgreement();
});

test("a file that the server can't give costs only itself, and comes later though its record hasn't changed", async () => {
  const file = () => world.rows(`SELECT [Data] FROM [ContactFile] WHERE [Key] = '${id(650)}'`)[0]?.Data;
  const values = { Name: "Offer", Contact: id(2), Data: Buffer.from("An offer") };
  beginning.started.server.controls.row({ model: "ContactFile", id: id(650), values });
  // Only requests for the contents of files fail, each with status 500 and without reaching the
  // server. The records themselves arrive, so the run still ends with success.
  world.network.watch = async ({ address }) => (address.includes("/Data?") ? "broken" : undefined);
  for (let left = 2; left > 0; left--) {
    expect(await world.call(synchronize, {})).toEqual(["success"]);
    world.clock.time += 60_000;
    // Until the file has come, the column holds a text that names the collection. Afterwards it
    // holds one with the file's own name, "Offer", which the last line looks for.
    expect(file()).toContain("ContactFileCollection");
    // There is one entry after the first run and still one after the second: the repeated failure
    // of the same file doesn't add another.
    expect(world.rows("SELECT * FROM [SysMobileSyncErrorLog]")).toHaveLength(1);
  }
  world.network.watch = async () => undefined;
  await expectAgreement();
  expect(file()).toContain("Offer");
});

test("a record comes back with its file, whether the user can't delete it or may see it again", async () => {
  const { controls } = beginning.started.server;
  const file = () => world.rows(`SELECT [Data] FROM [ContactFile] WHERE [Key] = '${id(601)}'`)[0]?.Data;
  const before = file();
  controls.rights({ model: "ContactFile", delete: false });
  await work("ContactFile", 601, null);
  expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  expect(file()).toBe(before);
  // As if the server hadn't shown it.
  await world.call(async ({ Sql }: Client) => {
    // Both tables are emptied directly, not by the helper for deeds, so the history holds no
    // delete. The record and its file therefore have to be fetched again, though nothing has
    // changed at the server.
    const sqls = ["DELETE FROM [ContactFile]", "DELETE FROM [SysMobileFileCache]"];
    await new Promise((success, failure) => Sql.DBExecutor.executeSql({ sqls, success, failure }));
  });
  await expectAgreement();
  expect(file()).toBe(before);
});

test("files go and come again when a network that wants its users to sign in has answered for the server", async () => {
  const values = { Name: "Theirs", Contact: id(2), Data: Buffer.from("Their offer") };
  beginning.started.server.controls.row({ model: "ContactFile", id: id(650), values });
  await work("ContactFile", 651, { Name: "Mine", Contact: id(2), Data: "My offer" }, true);
  // First the upload of the user's file 651 meets the foreign page, then the download of file 650.
  // Each pass begins with a network that works.
  for (const method of ["PUT", "GET"]) {
    let isAway = false;
    world.network.watch = async (incoming) => {
      // Once the first matching request has come, the flag stays set, and every later request of
      // the run gets the foreign page, too. That answer has status 200, so the client can't go by
      // the status to see that it isn't its server.
      isAway ||= incoming.method === method && incoming.address.includes("/Data");
      return isAway ? { status: 200, headers: { "content-type": "text/html" }, body: "<html>Sign in" } : undefined;
    };
    expect(await world.call(synchronize, {})).toEqual([expect.stringContaining("ServerNotReachableException")]);
  }
  world.network.watch = async () => undefined;
  await expectAgreement();
});

test("what others write into a new column comes, though the run that brought the column was stopped", async () => {
  const { controls } = beginning.started.server;
  controls.structure({ models: [larger] });
  // The page is told to stop while its request for a model's metadata is halted, so the run ends
  // in the middle of bringing the new structure.
  once("getModelMetadata", () => world.call(({ Sync }: Client) => Sync.AppSyncModule.stop()));
  expect(await world.call(synchronize, {})).toEqual(["stop"]);
  // This is written only after the stopped run. A later run that took the column for already dealt
  // with would leave it empty.
  controls.row({ model: "Account", id: id(101), values: { Later: "Theirs" } });
  await expectAgreement();
  expect(world.rows(`SELECT [Later] FROM [Account] WHERE [Key] = '${id(101)}'`)).toEqual([{ Later: "Theirs" }]);
});

test("a record that was deleted and made anew is what the server has, once the user takes that back", async () => {
  const { controls } = beginning.started.server;
  controls.rights({ model: "Account", delete: false });
  await work("Account", 101, null);
  // Two deeds now wait for the same identifier. Taking back only the second would leave no
  // account, and taking back only the first would leave "Anew"; the server's "Alpha" is right only
  // when both are gone.
  await work("Account", 101, { Name: "Anew" }, true);
  expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  history.takeBack((await world.call(takeBack)) as string[]);
  await expectAgreement();
  expect(world.rows(`SELECT [Name] FROM [Account] WHERE [Key] = '${id(101)}'`)).toEqual([{ Name: "Alpha" }]);
});

// The last value of each case is the title that has to be there in the end. Where it is undefined,
// no row may be left, and the same value also makes the deed a new record: 201 goes back to
// "Call", while 250 disappears.
test.each([
  ["a change", 201, "Call"],
  ["a new record", 250, undefined],
])("%s that the user takes back while it is sent doesn't come back from the server", async (_name, number, left) => {
  await work("Activity", number, { Title: "Mine" }, left === undefined);
  // The user takes the deed back while the batch that contains it is halted on its way, so the
  // client has to reckon with a change that it no longer wants.
  once("$batch", async () => history.takeBack((await world.call(takeBack)) as string[]));
  await world.call(exportSoon);
  await world.call(finishExports);
  await expectAgreement();
  expect(world.rows(`SELECT [Title] FROM [Activity] WHERE [Key] = '${id(number)}'`)[0]?.Title).toBe(left);
});

test("a new record that the server has got since the user opened the log stays when it is taken back", async () => {
  await work("Activity", 250, { Title: "Mine" }, true);
  await world.call(async (client: Client) => {
    // The entry is read before the run and kept in the client, as a page would that shows the log.
    // After the run it describes something that no longer waits.
    [client.shown] = await client.DataUtils.load({ modelName: "SysMobileLog" });
  });
  // Each request takes a second of the world's clock, so the steps of the run don't all happen at
  // the same time.
  world.network.watch = async () => {
    world.clock.time += 1000;
    return undefined;
  };
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  // The old entry is given to the client as it was read. The server has the activity by now, so
  // reverting must not remove it, and the history is not told of any taking back.
  await world.call(
    ({ Sync, shown: logRecord }: Client) =>
      new Promise<void>((success, failure) => Sync.LogManager.create().revert({ logRecord, success, failure })),
  );
  await expectAgreement();
});

test("a new record is as the server has it, though nobody heard that it was made, and then the user may make none", async () => {
  const { controls } = beginning.started.server;
  await work("Activity", 250, { Title: "Mine" }, true);
  world.clock.time += 60_000;
  // The server carries out the batch, but the page only sees a lost connection. So activity 250
  // exists at the server while its entry still waits on the device, and the next attempt to send
  // it is refused.
  world.network.watch = async ({ address }) => (decodeURIComponent(address).includes("$batch") ? "unheard" : undefined);
  expect(await world.call(synchronize, {})).toEqual([expect.stringContaining("NoInternetConnectionException")]);
  world.network.watch = async () => undefined;
  controls.rights({ model: "Activity", write: false });
  world.clock.time += 60_000;
  expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  controls.rights({ model: "Activity", write: true });
  await expectAgreement();
});

test("what others write is read once, though a new record is refused that was cut off on its first way", async () => {
  const { controls } = beginning.started.server;
  const readDate = () =>
    world.call(async ({ DataUtils }: Client) => {
      const dates = await DataUtils.load({ modelName: "SysMobileSyncDate" });
      return Number(dates.find((date: Client) => date.get("ModelName") === "Activity").get("LastSyncDate"));
    });
  const before = await readDate();
  await work("Activity", 250, { Title: "Mine" }, true);
  controls.rights({ model: "Activity", write: false });
  // Here the batch is cut off before the server sees it, so unlike in the story before, the server
  // has no activity 250 when the next run is refused.
  world.network.watch = async ({ address }) => (decodeURIComponent(address).includes("$batch") ? "lost" : undefined);
  expect(await world.call(synchronize, {})).toEqual([expect.stringContaining("NoInternetConnectionException")]);
  world.network.watch = async () => undefined;
  world.clock.time += 60_000;
  controls.row({ model: "Activity", id: id(201), values: { Title: "Theirs" } });
  expect(await world.call(synchronize, {})).toEqual(["conflicts"]);
  // The date has to move on although a new activity still waits. If it stayed, each further run
  // would read the others' change of 201 again.
  expect(await readDate()).toBeGreaterThan(Number(before));
  controls.rights({ model: "Activity", write: true });
  await expectAgreement();
});

test("on an iPhone, too, a batch is sent once when it isn't answered in time, and then change by change", async () => {
  await world.call(({ Platform }: Client) => {
    Platform.isIOS = true;
  });
  await work("Activity", 250, { Title: "Mine" }, true);
  let batches = 0;
  // Only batches that carry the new activity are counted. Each is carried out by the server, but
  // its answer never comes, so the client must give up waiting by itself. If it then sent a batch
  // again, the count would be 2.
  world.network.watch = async ({ address, body }) => {
    if (!decodeURIComponent(address).includes("$batch") || !body.includes("Mine")) return undefined;
    batches++;
    return "late";
  };
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  expect(batches).toBe(1);
  world.network.watch = async () => undefined;
  await expectAgreement();
});

/** Starts the page in the background, which does one run. */
async function synchronizeInBackground(): Promise<unknown> {
  await world.startClient("SyncServicePage");
  const ends = await world.callIn("SyncServicePage", synchronize, {});
  // The page doesn't outlive its run, so each call begins with a fresh page that has nothing in
  // its memory from the run before.
  world.kill("SyncServicePage");
  return ends;
}

/** Something happens while the server's answer is on its way to the page in the background. */
function whileAnswered(path: string, happen: () => Promise<unknown>): void {
  // Unlike with the helper for a first request, what happens is handed back to the network, which
  // calls it after the server has answered. The page therefore receives an answer that is already
  // out of date. Requests of the main page pass, or its own saves would set this off. Files come
  // without a page and can still match.
  world.network.watch = async ({ address }, page) => {
    if (page === "MobileMainPage" || !decodeURIComponent(address).includes(path)) return undefined;
    world.network.watch = async () => undefined;
    return happen;
  };
}

describe("where saves are sent at once, a run in the background undoes none", () => {
  // When this has ended, the main page has also finished sending. Inside a halted run that means
  // that the server knows the deed before the other page gets its older answer.
  const save = async (...deed: Parameters<typeof work>) => {
    await work(...deed);
    await world.call(exportSoon);
    await world.call(finishExports);
  };

  // The path picks the request whose answer is overtaken, and all that follows it is handed on as
  // the deed. The path with "$select=Id&" matches only a request that reads nothing but
  // identifiers.
  test.each<[name: string, path: string, ...deed: Parameters<typeof work>]>([
    ["a delete, while activities arrive", "ActivityCollection?", "Activity", 201, null],
    ["a text, while contacts arrive", "ContactCollection?", "Contact", 3, { Name: "Mine" }],
    [
      "a new record, while the merge reads identifiers",
      "ContactCollection?$select=Id&",
      "Contact",
      50,
      { Name: "Mine" },
      true,
    ],
    ["a contact, while one of its numbers arrives", "ContactCommunicationCollection?", "Contact", 3, null],
    ["a file, while another one arrives for it", "/Data?", "ContactFile", 601, { Name: "Mine", Data: "Mine" }],
  ])("%s", async (_name, path, ...deed) => {
    const { controls } = beginning.started.server;
    // Others change a column that the user's deed leaves alone: in the second case their address
    // and the user's name must both be there in the end. The rows below likewise give each import
    // something to fetch.
    controls.row({ model: "Contact", id: id(3), values: { Email: "theirs@example.com" } });
    controls.row({ model: "Activity", id: id(201), values: { Title: "Theirs" } });
    controls.row({ model: "ContactCommunication", id: id(402), values: { Number: "1", Contact: id(3) } });
    controls.row({ model: "ContactFile", id: id(601), values: { Data: Buffer.from("Theirs") } });
    whileAnswered(path, () => save(...deed));
    expect(await synchronizeInBackground()).toEqual(["success"]);
    // The verdict follows directly, without another run, which could repair what this one has
    // spoiled.
    expect(await findFaults(world, history)).toEqual([]);
    expect(world.rows("SELECT * FROM [SysMobileLog]")).toEqual([]);
  });

  test("what others wrote before comes, though a save is confirmed only while files arrive", async () => {
    const { controls } = beginning.started.server;
    controls.row({ model: "ContactFile", id: id(601), values: { Contact: id(4) } });
    const another = { Name: "Theirs", Data: Buffer.from("Theirs"), Contact: id(4) };
    // The new file has contents that the device lacks, so the run in the background has to ask for
    // them. That request is the moment at which the save is confirmed.
    controls.row({ model: "ContactFile", id: id(602), values: another });
    const saveUnconfirmed = async () => {
      await work("ContactFile", 601, { Name: "Mine" });
      // The held answer is released first, and then the main page is given time to deal with it.
      // The request for the file goes on only after that, so the confirmation falls into the
      // middle of the run.
      const confirm = async (confirmed: () => void) => {
        confirmed();
        await world.call(finishExports);
      };
      // This ends as soon as the server has carried out the save, while the main page still waits
      // for the answer. Setting the watch for the file here also replaces the one that held the
      // answer, which would otherwise hold each later request as well.
      await new Promise<void>((arrived) => {
        world.network.watch = async () => () =>
          new Promise<void>((confirmed) => {
            once("/Data?", () => confirm(confirmed));
            arrived();
          });
        void world.call(exportSoon);
      });
      // The request for the time is still halted during all this and is served afterwards. The
      // background run thus asks five seconds after the save on the world's clock, though the
      // device has no confirmation of it yet.
      world.clock.time += 5000;
    };
    // First for the merges, then for the import.
    once("getCurrentTimeInUTC", async () => once("getCurrentTimeInUTC", saveUnconfirmed));
    expect(await synchronizeInBackground()).toEqual(["success"]);
    await expectAgreement();
  });

  test("nor leaves a record without its file that comes back while others arrive, since the user may not delete it", async () => {
    const { controls } = beginning.started.server;
    const file = () => world.rows(`SELECT [Data] FROM [ContactFile] WHERE [Key] = '${id(601)}'`)[0]?.Data;
    const before = file();
    const another = { Name: "Theirs", Data: Buffer.from("Theirs"), Contact: id(4) };
    controls.row({ model: "ContactFile", id: id(602), values: another });
    controls.rights({ model: "ContactFile", delete: false });
    // While a file arrives in the background, the main page sends its delete of 601 and is
    // refused, so that record has to come back in the middle of the run. The watch works once, and
    // the second run is undisturbed.
    whileAnswered("/Data?", () => save("ContactFile", 601, null));
    for (let left = 2; left > 0; left--) expect(await synchronizeInBackground()).toEqual(["success"]);
    expect(file()).toBe(before);
  });

  test("nor brings back what is here only until the server has it", async () => {
    const { controls } = beginning.started.server;
    await world.call(({ ApplicationConfig }: Client) => {
      // This is set in the main page, the one that saves, before it makes the activity.
      ApplicationConfig.getModelConfig("Activity").Autoclear = true;
    });
    controls.row({ model: "Activity", id: id(201), values: { Title: "Theirs" } });
    whileAnswered("ActivityCollection?", () => save("Activity", 250, { Title: "Mine" }, true));
    expect(await synchronizeInBackground()).toEqual(["success"]);
    // The activity has been sent and has therefore left the device. The run in the background
    // received an older answer and must not put it back, so the table is read directly.
    expect(world.rows(`SELECT * FROM [Activity] WHERE [Key] = '${id(250)}'`)).toEqual([]);
  });

  test("nor leaves a new column empty where the main page, which doesn't know it yet, may not delete", async () => {
    const { controls } = beginning.started.server;
    controls.structure({ models: [larger] });
    controls.row({ model: "Account", id: id(101), values: { Later: "Theirs" } });
    controls.rights({ model: "Account", delete: false });
    world.clock.time += 60_000;
    expect(await synchronizeInBackground()).toEqual(["success"]);
    // The main page was not started again after the background run had brought the column. Its
    // delete is refused, and it restores the account without knowing "Later", yet the others' text
    // has to be there after the next start.
    await save("Account", 101, null);
    await world.restart();
    await expectAgreement();
  });

  test("nor a delete that follows a refused one, of which both pages hear, and the user once", async () => {
    const { controls } = beginning.started.server;
    controls.rights({ model: "Activity", write: false, delete: false });
    await work("Activity", 201, null);
    await work("Activity", 202, { Title: "Mine" });
    world.network.watch = async ({ address }, page) => {
      if (page !== "MobileMainPage" || !address.includes("$batch")) return undefined;
      world.network.watch = async () => undefined;
      // The server has already refused both deeds for the main page, which doesn't know it yet.
      // Meanwhile the other page sends the same two and hears the same, and then the user deletes
      // 201 once more. Only then does the main page get its answer.
      return async () => {
        expect(await synchronizeInBackground()).toEqual(["conflicts"]);
        await work("Activity", 201, null);
      };
    };
    await world.call(exportSoon);
    await world.call(finishExports);
    // There are two entries, one for each record, and not four, although both pages were refused
    // both deeds.
    expect(world.rows("SELECT * FROM [SysMobileSyncErrorLog]")).toHaveLength(2);
    controls.rights({ model: "Activity", write: true, delete: true });
    await expectAgreement();
  });

  test("a change waits once for a page that has ended", async () => {
    await work("Contact", 3, { Name: "Mine" });
    // The main page's batch is halted while the other page starts a run; that page is ended as
    // soon as its own batch sets out. The inner watch has to be set before that run begins.
    once("$batch", async () => {
      once("$batch", async () => world.kill("SyncServicePage"));
      await synchronizeInBackground();
    });
    // In the first pass both watches go off and the change still waits, so one entry is left. In
    // the second pass nothing is in the way, and the log is empty: the ended page holds the change
    // up only once.
    for (const left of [1, 0]) {
      await world.call(exportSoon);
      await world.call(finishExports);
      expect(world.rows("SELECT * FROM [SysMobileLog]")).toHaveLength(left);
    }
  });

  test("a later text, though the request with the one before comes last", async () => {
    await work("Contact", 3, { Name: "Mine 1" });
    world.network.watch = async ({ address }, page) => {
      if (page !== "MobileMainPage" || !decodeURIComponent(address).includes("$batch")) return undefined;
      world.network.watch = async () => undefined;
      // The batch with "Mine 1" is halted here until the other page has brought "Mine 2" to the
      // server. It arrives last, but must not replace the later text.
      await work("Contact", 3, { Name: "Mine 2" });
      await world.call(exportSoon);
      expect(await synchronizeInBackground()).toEqual(["success"]);
      return undefined;
    };
    await world.call(exportSoon);
    await world.call(finishExports);
    await expectAgreement();
  });

  /** The main page's request comes to the server only when the other page's has been there, and that page hears of it last. */
  function overtake(meanwhile: () => Promise<unknown>): Promise<unknown> {
    // The promise belongs to the run in the background and settles with its end. That run begins
    // only when the main page sends a batch, so a caller has to start an export before waiting for
    // it.
    return new Promise((ended, failed) => {
      world.network.watch = async ({ address }, page) => {
        if (page !== "MobileMainPage" || !address.includes("$batch")) return undefined;
        await meanwhile();
        await new Promise<void>((served) => {
          world.network.watch = async ({ address }, page) => {
            if (page !== "SyncServicePage" || !address.includes("$batch")) return undefined;
            world.network.watch = async () => undefined;
            return async () => {
              // The main page's request is let go before its exports are waited for. The other way
              // round both would wait for each other, as the exports can't end while that request
              // is halted.
              served();
              await world.call(finishExports);
            };
          };
          // This is not awaited here, because the run can't end before the main page's request has
          // been served, and that request is waiting for this promise. A failure is passed on to
          // the caller.
          synchronizeInBackground().then(ended, failed);
        });
        return undefined;
      };
    });
  }

  test.each([
    ["a delete", false],
    ["a record that was deleted and made anew", true],
  ])("%s, though the request that makes the old one comes later", async (_name, isAnew) => {
    await work("Contact", 50, { Name: "Mine" }, true);
    const background = overtake(async () => {
      await work("Contact", 50, null);
      if (isAnew) await work("Contact", 50, { Name: "Anew" }, true);
    });
    // The create of contact 50 is in this batch, which is halted while the delete, and in the
    // second case the new contact, go ahead of it.
    await world.call(exportSoon);
    await world.call(finishExports);
    expect(await background).toEqual(["success"]);
    await expectAgreement();
  });

  test("a delete, and what was changed in a detail before asks nobody any more", async () => {
    const { controls } = beginning.started.server;
    controls.row({ model: "ContactCommunication", id: id(402), values: { Number: "1", Contact: id(3) } });
    expect(await world.call(synchronize, {})).toEqual(["success"]);
    await work("ContactCommunication", 402, { Number: "2" });
    const background = overtake(() => work("Contact", 3, null));
    await world.call(exportSoon);
    await world.call(finishExports);
    expect(await background).toEqual(["success"]);
    // The change of number 402 reaches the server after the contact has been deleted. Since the
    // user no longer has the number, the late change must not be told as an error.
    expect(world.rows("SELECT * FROM [SysMobileSyncErrorLog]")).toEqual([]);
    await expectAgreement();
  });
});

test("a new record that is deleted while the other page begins to send it ends at the server, too", async () => {
  await work("Activity", 250, { Title: "Mine" }, true);
  await work("Activity", 250, null);
  // The moment is chosen by the client's own statement: just before entries are removed from the
  // log, the other page seems to have begun with the create. The callback takes itself away first,
  // so this happens only once.
  world.onHostCall = ({ args }) => {
    if (!JSON.stringify(args).includes("DELETE FROM [SysMobileLog]")) return;
    world.onHostCall = () => {};
    // A connection of its own to the device's file stands for the other page, which shares the
    // database but not the memory. The row at the server below is what that page's request would
    // have brought there.
    const database = openDatabase(world.device.files);
    database.exec("UPDATE [SysMobileLog] SET [IsSplit] = 1 WHERE [Action] = 'create'");
    database.close();
    beginning.started.server.controls.row({ model: "Activity", id: id(250), values: { Title: "Mine" } });
  };
  await expectAgreement();
});

describe("of the records that are kept", () => {
  beforeEach(async () => {
    // The world from the outer preparation is closed and replaced by an empty one, because the
    // device must not have the company's records before the manifest says which ones it may keep.
    world.close();
    world = await beginning.start("story", true);
    history = new History(beginning.started.server);
    prepareHybrid(world);
    const { controls } = beginning.started.server;
    controls.row({ model: "ContactCommunication", id: id(402), values: { Number: "1", Contact: id(3) } });
    expect(await world.call(synchronize, {})).toEqual(["success"]);
    // The first run brings the manifest and its modules, and the application uses them from this
    // start on. Contact 3 is opened last, which makes it a record that is kept.
    await world.restart();
    await world.call(loadPages);
    await world.call(open, "Contact", id(3));
  });

  /** Something happens with each request for the numbers of contacts: first for their rows, then for what is left of them. */
  function withNumbers(...happen: (() => Promise<unknown>)[]): void {
    // The requests are told apart by their body, not by their address. Each matching one takes the
    // next function, which runs after the server has answered; when none is left, requests simply
    // pass.
    world.network.watch = async ({ body }) =>
      String(body).includes('"rootSchemaName":"ContactCommunication"') ? happen.shift() : undefined;
  }

  test("a new one stays that is sent while the server says which it has", async () => {
    // Number 450 is made after the server has read its rows, so the first answer lacks it. It is
    // sent completely while the second answer is on its way, which lacks it as well. By then
    // nothing waits for it in the log that could protect it.
    withNumbers(
      () => work("ContactCommunication", 450, { Number: "1", Contact: id(3) }, true),
      () => world.call(finishExports),
    );
    await world.call(refresh, "Contact");
    expect(world.rows(`SELECT [Number] FROM [ContactCommunication] WHERE [Key] = '${id(450)}'`)).toEqual([
      { Number: "1" },
    ]);
  });

  test("one that is deleted doesn't come back as a bare name", async () => {
    // The server's answer still contains numbers of contact 3 when the user deletes the contact.
    // Putting them away must not create a row for the contact to which they refer.
    withNumbers(() => work("Contact", 3, null));
    await world.call(refresh, "Contact");
    await world.call(finishExports);
    expect(world.rows(`SELECT * FROM [Contact] WHERE [Id] = '${id(3)}'`)).toEqual([]);
  });

  test.each([
    ["itself", 3],
    ["who refers to it", 4],
  ])("one that is deleted doesn't come back with a contact that was just read: %s", async (_name, opened) => {
    const { controls } = beginning.started.server;
    controls.row({ model: "Contact", id: id(4), values: { Owner: id(3) } });
    // This ends when the first request of the delete has set out and is halted. Only then is the
    // contact opened, so that its request is the second one and meets the inner watch.
    await new Promise<void>((isOnItsWay) => {
      world.network.watch = () =>
        new Promise((isRead) => {
          // The server has read the contact for the page while 3 still existed. Then the delete is
          // let go and carried out completely, and only after that does the page receive what was
          // read.
          world.network.watch = async () => {
            world.network.watch = async () => undefined;
            return () => {
              // The server keeps whom another one needs.
              controls.row({ model: "Contact", id: id(4), values: { Owner: null } });
              isRead(undefined);
              return world.call(finishExports);
            };
          };
          isOnItsWay();
        });
      // The deed is not awaited, because its request is released only by the opening that follows
      // below.
      void work("Contact", 3, null);
    });
    await world.call(open, "Contact", id(opened));
    expect(world.rows(`SELECT * FROM [Contact] WHERE [Id] = '${id(3)}'`)).toEqual([]);
    // An entry among the recent records would be enough to have the deleted contact fetched or
    // shown as kept, so it must be gone together with the row.
    expect(world.rows(`SELECT * FROM [SysMobileRecents] WHERE [RecordId] = '${id(3)}'`)).toEqual([]);
  });
});
