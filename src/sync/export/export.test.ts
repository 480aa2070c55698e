/*
 * Makes changes on a device, exports them to a test server and compares what both sides hold
 * afterwards. One client is shared by all tests and reset before each, so the order of tests
 * carries nothing over by intent. A test makes changes with client.do, bends the server through
 * controls() with rules, rights or direct edits of rows, and then exports. An export answers with
 * a list: its outcome first, then a pair of kind and identifier for each refused change. What
 * client.waiting() lists afterwards is still to be sent. Most cases run twice, for changes sent
 * singly and for batches.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test } from "vitest";
import type { Rule } from "../../../dev/server/controls/rules";
import { ann, id } from "../../../dev/server/tests/smallCompany";
import { ExportingClient } from "../../../tests/exportingClient";

/**
 * The type of what a function run by client.call gets first, from which it picks what it needs by
 * name. Values of the test come in as a further argument, never by closure; keep to that in new
 * calls.
 */
type Client = any;

let client: ExportingClient;
beforeAll(async () => {
  client = await ExportingClient.start();
});
beforeEach(() => client.reset());
afterAll(() => client.close());

/**
 * A function, not a value: the client exists only once beforeAll has run, and the server is looked
 * up anew at each use.
 */
const controls = () => client.started.server.controls;
const here = () => client.read("here");
const there = () => client.read("at the server");
/** What happens to all requests from now on. */
const always = (deed: Rule["do"]) => controls().rule({ match: { times: "always" }, do: deed });
/** Which records with one of these identifiers the device has, and which the server. */
const present = async (...ids: string[]) =>
  [await here(), await there()].map((records) => ids.filter((id) => id in records));

/** Makes records that the server has, and others erase one of them then. */
async function eraseByOthers(model: string, erased: string, name = "Name"): Promise<void> {
  // The record is made on the device and exported, so that both sides have it before it is erased.
  await client.do({ model, id: erased, values: { [name]: "Old" }, isNew: true });
  // Without this check, a refused creation would look later like a record that others have erased.
  expect(await client.export()).toEqual(["success"]);
  // Null for values erases the row at the server directly. The device isn't told: it keeps its
  // copy and may go on changing it or referring to it.
  controls().row({ model, id: erased, values: null });
}

/** Has the change log name other columns, as if their models had changed since. */
async function rewriteLog({ Sql }: Client, columns: Record<string, string>): Promise<void> {
  // The replacement is textual and the statements run in the order of the entries over the whole
  // log. An entry of Name to "Gone,Name" puts an unknown column beside a known one; Owner to
  // "Gone" leaves the unknown one in its place.
  const sqls = Object.entries(columns).map(
    ([now, then]) => `UPDATE [SysMobileLog] SET [ColumnNames] = replace([ColumnNames], '${now}', '${then}')`,
  );
  // The callbacks become a promise, so that a failing statement fails the test rather than leaving
  // the log as it was.
  await new Promise((success, failure) => Sql.DBExecutor.executeSql({ sqls, success, failure }));
}

/** What the user reads of refused changes. */
const told = (column: string) =>
  client.call(async ({ DataUtils }: Client, column: string) => {
    // No order is asked for, so tests that compare several messages sort them first.
    const rows = await DataUtils.load({ modelName: "SysMobileSyncErrorLog" });
    return rows.map((row: Client) => row.get(column));
  }, column) as Promise<string[]>;

/** Writes a file on the device; answers its address. */
async function writeFile({ File }: Client, text: string): Promise<string> {
  const file = await File.create({ name: `${text}.txt` });
  // Written before the address is given out, so that a record never refers to a file that is still
  // empty.
  await file.write({ text });
  return file.toURL();
}

describe.each([
  ["one by one", false],
  ["in batches", true],
])("changes that are sent %s", (_, isBatch) => {
  // Runs after the outer beforeEach, so the choice is made on a client that has just been reset.
  beforeEach(() => client.choose(isBatch));

  // Each row holds the expected outcome and a function that brings the failure about. The function
  // may return a promise or not, as the test awaits it either way.
  test.each([
    ["NoInternetConnectionException", () => always({ drop: "before" })],
    ["TimeoutException", () => always({ status: 408 })],
    ["ServiceUnavailable", () => always({ status: 503 })],
    ["ServerException", () => always({ status: 429 })],
    [
      "AuthenticationException",
      () => {
        controls().expire();
        // The promise is returned so that the export doesn't begin before the wrong password is
        // set.
        return client.call(({ CurrentUserInfo }: Client) => {
          CurrentUserInfo.password = "wrong";
        });
      },
    ],
  ])("a failure that says nothing of them ends the export: %s", async (name, fail) => {
    // Kept before the failure is brought about, since one of the cases overwrites it on the
    // device. The others just get the same password back.
    const password = client.started.server.passwords.get("ann");
    await client.do({ model: "Account", id: id(102), values: { Name: "Beta" } });
    await fail();
    // The name stands alone: the change isn't listed as refused, because the failure says nothing
    // about it.
    expect(await client.export()).toEqual([name]);
    controls().rules.restore([]);
    await client.call(({ CurrentUserInfo }: Client, password: string) => {
      CurrentUserInfo.password = password;
    }, password);
    // Nothing was changed again in between, so this success with the new name at the server shows
    // that the change had waited in the log.
    expect(await client.export()).toEqual(["success"]);
    expect((await there())[id(102)]).toMatchObject({ Name: "Beta" });
  });

  test("a file follows its record, also when that is there already, and one that is gone costs only itself", async () => {
    const Data = await client.call(writeFile, "photo");
    await client.do(
      { model: "SysImage", id: id(501), values: { Name: "a.txt", Data }, isNew: true },
      { model: "SysImage", id: id(502), values: { Name: "b.txt", Data: `${Data}.gone` }, isNew: true },
    );
    // Counts over the server's log at the moment of the call, hence a function. No file may be
    // sent while its record is refused.
    const puts = () =>
      controls()
        .log()
        .filter(({ method }) => method === "PUT").length;
    controls().rights({ model: "SysImage", write: false });
    expect(await client.export()).toEqual(["success", ["create", id(501)], ["create", id(502)]]);
    expect(puts()).toBe(0);
    controls().rights({ model: "SysImage", write: true });
    // The server takes the request but its answer is lost. The device must then count the record
    // as unsent although it is there, and the next export has to cope with that and still send the
    // file.
    controls().rule({
      match: { method: "POST", path: isBatch ? "$batch" : "SysImage", times: "always" },
      do: { drop: "after" },
    });
    expect(await client.export()).toEqual(["NoInternetConnectionException"]);
    controls().rules.restore([]);
    expect(await client.export()).toEqual(["success"]);
    const { store } = client.started.server;
    expect(String(await store.readFile("SysImage", id(501), "Data"))).toBe("photo");
    // The second image names a file that doesn't exist. Its record still arrives on both sides,
    // and nothing of it stays in the log.
    expect([await present(id(502)), await client.waiting()]).toEqual([[[id(502)], [id(502)]], []]);
  });

  test("what others fill in of a new record, before its lookups follow, is left alone where it is empty here", async () => {
    const values = { Name: "New", Owner: ann };
    await client.do({ model: "Contact", id: id(501), values, isNew: true });
    // The record arrives, its lookups don't.
    controls().rule({ match: { path: isBatch ? "$batch" : "ContactCollection", nth: 2 }, do: { status: 503 } });
    expect(await client.export()).toEqual(["ServiceUnavailable"]);
    // Account is empty on the device. Were the empty value sent along with the lookups that
    // follow, it would wipe out what is filled in here.
    controls().row({ model: "Contact", id: id(501), values: { Account: id(101) } });
    expect(await client.export()).toEqual(["success"]);
    expect((await there())[id(501)]).toMatchObject({ ...values, Account: id(101) });
  });

  test.each([
    ["has a section", "Contact", { Name: "New" }, "Account", true],
    ["is at the server", "Account", { Name: "New" }, "PrimaryContact", false],
  ] as const)(
    "a record that %s loses a reference to one that others have erased",
    async (_, model, values, column, isNew) => {
      // The two models refer to each other, so the erased record is of whichever model the tested
      // column points to.
      const referred = model === "Contact" ? "Account" : "Contact";
      await eraseByOthers(referred, id(501));
      const changed = isNew ? id(502) : id(101);
      await client.do({ model, id: changed, values: { ...values, [column]: id(501) }, isNew });
      // What isn't found may have been merged.
      expect(await client.export({ areMergesRead: false })).toEqual(["success", [expect.any(String), changed]]);
      // While merges haven't been read, the change is refused and the reference stays, as it might
      // still lead to a merged record. The next export gives it up.
      expect((await here())[changed]).toMatchObject({ [column]: id(501) });
      expect(await client.export()).toEqual(["success"]);
      expect([await present(id(501), changed), await client.waiting()]).toEqual([[[changed], [changed]], []]);
      expect((await there())[changed]).toMatchObject({ ...values, [column]: null });
      expect(await here()).toMatchObject(await there());
    },
  );

  test("what was done to a record that others have erased stays with it, and the user is told why", async () => {
    const [contact, number] = [id(501), id(502)];
    await eraseByOthers("Contact", contact);
    // Three ties to the erased contact: a change of itself, a new detail that belongs to it, and a
    // mere reference from an account that exists. The first two must stay on the device; the third
    // loses its reference and goes through.
    await client.do(
      { model: "Contact", id: contact, values: { Name: "Mine" } },
      { model: "ContactCommunication", id: number, values: { Number: "1", Contact: contact }, isNew: true },
      { model: "Account", id: id(101), values: { PrimaryContact: contact } },
    );
    // The state is checked after the third export, so that it must also hold when an export is
    // repeated.
    for (const areMergesRead of [false, true, true]) await client.export({ areMergesRead });
    expect(await present(contact, number)).toEqual([[contact, number], []]);
    expect(await client.waiting()).toEqual([
      ["update", contact],
      ["create", number],
    ]);
    expect((await there())[id(101)]).toMatchObject({ PrimaryContact: null });
    expect((await told("Title")).sort()).toEqual(["Record not found", expect.stringContaining("FOREIGN KEY")]);
  });

  test("a column that its model has no more is left out, and the rest is sent", async () => {
    const change = (number: number, column: string) =>
      client.do({ model: "Account", id: id(number), values: { [column]: column === "Name" ? "Mine" : ann } });
    await change(101, "Name");
    await change(102, "Owner");
    await client.call(rewriteLog, { Name: "Gone,Name", Owner: "Gone" });
    // The change of account 102 now names nothing but the gone column. With that left out no
    // column remains, and an empty list elsewhere means all columns. Sent that way, the device's
    // values would overwrite these two.
    controls().row({ model: "Account", id: id(102), values: { Name: "Theirs", Owner: id(3) } });
    expect(await client.export()).toEqual(["success"]);
    const left = { [id(101)]: { Name: "Mine" }, [id(102)]: { Name: "Theirs", Owner: id(3) } };
    expect([await there(), await client.waiting()]).toMatchObject([left, []]);
  });

  test("changes of a record that others have merged into another reach that one", async () => {
    const contact = (number: number, Name: string, isNew: boolean) =>
      client.do({ model: "Contact", id: id(number), values: { Name }, isNew });
    await contact(511, "One", true);
    await contact(512, "Two", true);
    expect(await client.export()).toEqual(["success"]);
    // Merged at the server alone. The device still has contact 511 and goes on using its
    // identifier.
    controls().merge({ model: "Contact", oldId: id(511), newId: id(512) });
    // Nobody has read of it.
    await client.do({ model: "Activity", id: id(504), values: { Title: "Visit", Contact: id(511) }, isNew: true });
    expect(await client.export({ areMergesRead: false })).toEqual(["success"]);
    await contact(511, "Mine", false);
    expect(await client.export()).toEqual(["success"]);
    expect(await there()).toMatchObject({ [id(512)]: { Name: "Mine" }, [id(504)]: { Contact: id(512) } });
    // The second half repeats both kinds of change, an edit of 511 and a new reference to it, once
    // this store has been loaded.
    await client.call(
      ({ store }: Client) => new Promise<void>((done) => new store.DuplicatesHistoryStore().load(() => done())),
    );
    await contact(511, "Mine, too", false);
    await client.do({ model: "Activity", id: id(503), values: { Title: "Call", Contact: id(511) }, isNew: true });
    expect(await client.export()).toEqual(["success"]);
    expect(await there()).toMatchObject({ [id(512)]: { Name: "Mine, too" }, [id(503)]: { Contact: id(512) } });
  });

  test("what the user makes after others have merged the user's own contact reaches the server", async () => {
    // The device goes on marking records as made by ann, whose contact is now merged into another;
    // the server must end up with that other one.
    controls().merge({ model: "Contact", oldId: ann, newId: id(2) });
    await client.do({ model: "Account", id: id(501), values: { Name: "New" }, isNew: true });
    await client.do({ model: "Activity", id: id(502), values: { Title: "Visit", Contact: id(3) }, isNew: true });
    for (const areMergesRead of [false, true]) expect(await client.export({ areMergesRead })).toEqual(["success"]);
    expect(await there()).toMatchObject({ [id(501)]: { CreatedBy: id(2) }, [id(502)]: { ModifiedBy: id(2) } });
  });

  test("what depends on a refused change waits with it, and the user is told why", async () => {
    await client.do({ model: "Contact", id: id(501), values: { Name: "New", Email: "a@b.c" }, isNew: true });
    // The same address on another contact at the server makes the new contact break a unique
    // index. The activity then fails for lack of its contact.
    controls().row({ model: "Contact", id: ann, values: { Email: "a@b.c" } });
    await client.do({ model: "Activity", id: id(502), values: { Title: "Call", Contact: id(501) }, isNew: true });
    const refused = ["success", ["create", id(501)], ["create", id(502)]];
    expect(await client.export()).toEqual(refused);
    // A new name doesn't cure the address, so the same two are refused. The contact is still
    // listed as created, not as updated.
    await client.do({ model: "Contact", id: id(501), values: { Name: "Newer" } });
    expect(await client.export()).toEqual(refused);
    const kinds = (await told("AdditionalData")).map((data) => JSON.parse(data).exceptionSubtype);
    expect(kinds.sort()).toEqual(["ForeignKeyException", "UniqueIndexException"]);
    // Who reads of it without a connection finds the same.
    await always({ drop: "before" });
    expect(await client.export()).toEqual(["NoInternetConnectionException"]);
    // An export that fails for want of a connection must neither drop the two messages nor add to
    // them.
    expect(await told("Title")).toHaveLength(2);
    controls().rules.restore([]);
    await client.do({ model: "Contact", id: id(501), values: { Email: "d@e.f" } });
    expect(await client.export()).toEqual(["success"]);
    expect((await there())[id(501)]).toEqual((await here())[id(501)]);
    expect(await told("Title")).toEqual([]);
  });

  test("a refused change of one column is told by its record's name, and passed over if what that belongs to is gone", async () => {
    await client.call(({ ApplicationConfig }: Client) => {
      const { ModelDataImportConfig } = ApplicationConfig.manifest.SyncOptions;
      ModelDataImportConfig.push({ Name: "Activity", SyncByParentObjectWithRights: "Contact" });
    });
    await client.do({ model: "Contact", id: id(501), values: { Name: "New" }, isNew: true });
    await client.do({ model: "Activity", id: id(502), values: { Title: "Call", Contact: id(501) }, isNew: true });
    expect(await client.export()).toEqual(["success"]);
    controls().row({ model: "Activity", id: id(502), values: { Contact: null } });
    controls().row({ model: "Contact", id: id(501), values: null });
    controls().rights({ model: "Activity", write: false });
    // Only Minutes changes, so the name in the message can't come from the changed columns. It is
    // there because the display column is read along with them.
    await client.do({ model: "Activity", id: id(502), values: { Minutes: 5 } });
    await client.do({ model: "Contact", id: id(501), values: { Name: "Mine" } });
    expect(await client.export()).toEqual(["success", ["update", id(502)], ["update", id(501)]]);
    controls().rights({ model: "Activity", write: true });
    const [ofDetail] = await told("AdditionalData");
    expect(JSON.parse(ofDetail ?? "")).toMatchObject({ primaryDisplayValue: "Call", isIgnorable: true });
  });

  test("records that are here until the server has them go when nothing of them or their details waits", async () => {
    await client.call(({ ApplicationConfig }: Client) => {
      ApplicationConfig.getModelConfig("Contact").Autoclear = true;
    });
    await client.do(
      { model: "Contact", id: id(501), values: { Name: "One" }, isNew: true },
      { model: "Contact", id: id(502), values: { Name: "Two" }, isNew: true },
      { model: "ContactCommunication", id: id(503), values: { Number: "1", Contact: id(502) }, isNew: true },
    );
    controls().rights({ model: "ContactCommunication", write: false });
    expect(await client.export()).toEqual(["success", ["create", id(503)]]);
    // The device comes first, then the server. Contact 501 has left the device; 502 stays because
    // its refused detail 503 still waits.
    expect(await present(id(501), id(502), id(503))).toEqual([
      [id(502), id(503)],
      [id(501), id(502)],
    ]);
  });
});

test("a batch holds changes of one kind: new records before changed and erased ones, but after what they replace", async () => {
  await client.choose(true);
  await client.call(({ Sync }: Client) => {
    Sync.DataExportSyncModule.maxRequestsPerBatch = 2;
  });
  const account = (number: number, values: object | null, isNew = false) =>
    client.do({ model: "Account", id: id(number), values: values as Record<string, unknown> | null, isNew });
  await account(102, { Name: "Beta" });
  for (const number of [501, 502, 503]) await account(number, { Name: "New", Owner: ann }, true);
  // Activity 202 is erased and made anew under the same identifier, so its deletion has to go
  // before the creation. That of 201 replaces nothing and can go last.
  await client.do(
    { model: "Activity", id: id(201), values: null },
    { model: "Activity", id: id(202), values: null },
    { model: "Activity", id: id(202), values: { Title: "Anew" }, isNew: true },
  );
  expect(await client.export()).toEqual(["success"]);
  const requests = controls()
    .log()
    .filter(({ address }) => address.endsWith("$batch"));
  // Finds the methods at line starts within the body of the batch, which tells what it holds and
  // in which order.
  const kinds = requests.map(({ body }) => body.match(/^(POST|MERGE|DELETE)(?= )/gm)?.join(" "));
  // With two to a batch: the deletion of 202, four creations in two batches, four updates in two,
  // then the deletion of 201. The updates are that of account 102 and the owners of the three new
  // accounts, which follow their records.
  expect(kinds).toEqual(["DELETE", "POST POST", "POST POST", "MERGE MERGE", "MERGE MERGE", "DELETE"]);
  expect(await here()).toEqual(await there());
});

test.each([
  ["refuses as a whole", 413],
  ["doesn't answer in time", 408],
  ["doesn't answer to a gateway in time", 504],
])("a batch that the server %s is sent again change by change", async (_, status) => {
  await client.choose(true);
  const Data = await client.call(writeFile, "photo");
  await client.do(
    { model: "SysImage", id: id(501), values: { Name: "a.txt", Data }, isNew: true },
    { model: "Account", id: id(502), values: { Owner: ann }, isNew: true },
    { model: "Account", id: id(101), values: { Name: "Mine" } },
    { model: "Activity", id: id(201), values: null },
  );
  // Three times, for the batches of new, changed and erased records. Each must fall back to single
  // changes.
  controls().rule({ match: { path: "$batch", times: 3 }, do: { status } });
  // Sent singly, only the account without a name is refused, and it doesn't hold back the others
  // of its batch.
  expect(await client.export()).toEqual(["success", ["create", id(502)]]);
  const { store } = client.started.server;
  expect(String(await store.readFile("SysImage", id(501), "Data"))).toBe("photo");
  expect([await there(), await present(id(201))]).toMatchObject([{ [id(101)]: { Name: "Mine" } }, [[], []]]);
});

test("an export tells how far it is, leaves out what it is told to, and stops before the next change", async () => {
  await client.choose(false);
  const run = (orders: object = {}) =>
    client.call((Quovane: Client, { stopAt, isDeclined }: { stopAt?: number; isDeclined?: boolean }) => {
      const { DataExportSyncModule, Handler } = Quovane.Sync;
      // Set on each run, so that a refusal from an earlier one doesn't last.
      Handler.prototype.shouldExportLogRecord = () => !isDeclined;
      const told: unknown[] = [];
      const tell = (name: string) => (progress: Client) => {
        told.push([name, progress.itemName, progress.itemsSynchronized, progress.itemCount]);
        // Stops from within the callback that ends a change. Without stopAt the comparison never
        // holds.
        if (name === "end" && progress.itemsSynchronized === stopAt) DataExportSyncModule.stop();
      };
      return new Promise((resolve) =>
        DataExportSyncModule.synchronize({
          ...{ synchronizationBegin: tell("begin"), itemSynchronized: tell("end") },
          success: (...results: unknown[]) => resolve([...told, ["success", ...results]]),
          stopSync: () => resolve([...told, ["stop"]]),
        }),
      );
    }, orders);
  // With nothing to export there is no progress, and success is called without arguments;
  // otherwise it gets a list.
  expect(await run()).toEqual([["success"]]);
  await client.do(
    { model: "Account", id: id(102), values: { Name: "Beta" } },
    { model: "Activity", id: id(201), values: null },
  );
  const [first, second] = [
    [
      ["begin", "Account", 0, 2],
      ["end", "Account", 1, 2],
    ],
    [
      ["begin", "Activity", 1, 2],
      ["end", "Activity", 2, 2],
    ],
  ];
  // Declined changes still count in the progress, yet they stay in the log: the next run finds the
  // same two.
  expect(await run({ isDeclined: true })).toEqual([...first, ...second, ["success", []]]);
  expect(await run({ stopAt: 1 })).toEqual([...first, ["stop"]]);
  // The first change was sent before the stop, so the deletion alone is left.
  expect(await client.waiting()).toEqual([["delete", id(201)]]);
});
