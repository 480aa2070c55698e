/*
 * Runs whole imports through a client and its server, then reads the local tables to see what came
 * of them. The server's controls shift its clock, change a row, break an answer or hold one back
 * until it is released. Synchronize gives back how the run ended, the columns per model and, in
 * told, what was reported on the way. A model first appears there with its count, then come
 * running totals, then the model with the number of records handed over. Where counting found
 * nothing to bring, the model appears just once, with "none".
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { ann, id } from "../../../dev/server/tests/smallCompany";
import { type Client, ImportingClient } from "./tests/importingClient";

let client: ImportingClient;
beforeEach(async () => {
  client = await ImportingClient.start();
});
afterEach(() => client.close());

/**
 * Entries may be plain names or objects. The run order follows Position, and an entry without one
 * comes last: Account (1), Contact (3), Activity. The two columns with Gone in their names must
 * drop out without failing the import, and the ignored SysImage must not be told of at all.
 */
const modelDataImportConfig = [
  { Name: "Contact", Position: 3, SyncColumns: ["Name", "Gone", "Account", "Account.Gone"] },
  "Activity",
  { Name: "Account", Position: 1 },
  { Name: "SysImage", Ignore: true },
];
/**
 * The quote, the Cyrillic letters, the percent sign and the markup must reach the local table
 * unchanged. The order matters too: index 1 is the contact with id(2).
 */
const contacts = ["Ann O'Neil", "Ben Smith", "Юлия Смирнова", "100% <b>"];
const names = async () => Object.values(await client.read("Contact")).map(({ Name }) => Name);
const importContacts = (config = {}) => client.synchronize("DataImport", { modelNames: ["Contact"], ...config });

/** Changes a contact's name, or deletes the contact, as a user does. */
async function change({ model, QueryConfig }: Client, Id: string, Name: string | null): Promise<void> {
  // The record is marked as existing and committed before the name is set, so that the new name is
  // the one change a save has to write. The row needn't be read first.
  const record = new model.Contact({ Id, Name: "" });
  record.phantom = false;
  record.commit();
  if (Name !== null) record.set("Name", Name);
  const queryConfig = new QueryConfig({ modelName: "Contact", columns: ["Name"] });
  const write = Name === null ? "erase" : "save";
  // Save and erase answer through callbacks. Passing failure on as the rejection makes a refused
  // write fail the test instead of going unnoticed.
  await new Promise((success, failure) => record[write]({ queryConfig, success, failure }));
}

test("the server's rows come as they are, model by model, and later only what has changed", async () => {
  const { controls } = client.server;
  // Every handler refuses. The import must still succeed and write its rows, so handlers of model
  // events have no say in it.
  await client.call(({ ModelEventManager, ModelEvents, model }: Client) => {
    for (const event of Object.values(ModelEvents)) {
      ModelEventManager.addHandler(model.Contact, event, "none", ({ failure }: Client) => failure());
    }
  });
  // The server's clock runs an hour ahead of the device's. The date noted below must lie within
  // ten seconds of the shifted time, which a date taken from the device would miss by far.
  const start = Date.now() + 3_600_000;
  controls.clock({ offset: 3_600_000 });
  expect(await client.synchronize("DataImport", { modelDataImportConfig })).toMatchObject({
    end: "success",
    told: [
      ...[["Account", 2], 2, ["Account", 0]],
      ...[["Contact", 4], 4, ["Contact", 0]],
      ...[["Activity", 3], 3, ["Activity", 0]],
    ],
    columns: { Contact: ["Name", "Account", "Id", "CreatedOn", "ModifiedOn"] },
  });
  expect(await names()).toEqual(contacts);
  expect((await client.read("Contact"))[ann]).toMatchObject({ AccountId: id(101), Age: null });
  expect(await client.read("SysMobileLog")).toEqual({});
  // Three models are noted, but with one distinct date: they all share the moment at which the run
  // began, not the one at which each was finished.
  const dates = Object.values(await client.read("SysMobileSyncDate")).map(({ LastSyncDate }) => String(LastSyncDate));
  expect([dates.length, new Set(dates).size]).toEqual([3, 1]);
  expect(Math.abs(Date.parse(`${dates[0]}`) - start)).toBeLessThan(10_000);

  // Only one row is changed. Account and Activity are reported while the rows are being counted,
  // before any are read, which is why Activity now comes ahead of Contact.
  controls.row({ model: "Contact", id: id(2), values: { Name: "Ben Changed" } });
  expect(await client.synchronize("DataImport", { modelDataImportConfig })).toMatchObject({
    end: "success",
    told: [["Account", "none"], ["Activity", "none"], ["Contact", 1], 1, ["Contact", 0]],
  });
  expect((await names())[1]).toBe("Ben Changed");
});

test("rows that haven't changed come once more when the configuration wants more of them", async () => {
  const importWith = (SyncColumns: string[], more = {}) =>
    client.synchronize("DataImport", { modelDataImportConfig: [{ Name: "Contact", SyncColumns, ...more }] });
  // Lets through Ann alone, so that dropping this filter later widens what the configuration asks
  // for.
  const only = { type: "Quovane.FilterTypes.Group", subfilters: [{ property: "Id", value: ann }] };
  await importWith(["Name"], { SyncFilter: only });
  expect(await names()).toEqual(["Ann O'Neil"]);
  // The added QueryFilter must not count as a change of what is wanted: with the same SyncFilter
  // nothing comes again.
  const converted = { SyncFilter: only, QueryFilter: { items: {} } };
  expect(await importWith(["Name"], converted)).toMatchObject({ told: [["Contact", "none"]] });
  await importWith(["Name"]);
  expect(await names()).toEqual(contacts);
  // A further column makes the unchanged rows come again, as Ann's account shows. Going back to
  // fewer columns asks for nothing new, so the step after it brings none.
  await importWith(["Name", "Account"]);
  expect((await client.read("Contact"))[ann]).toMatchObject({ AccountId: id(101) });
  expect(await importWith(["Name"])).toMatchObject({ told: [["Contact", "none"]] });
  const Name = "SysImage";
  // The object given last replaces both the name and the columns, so the empty list is never used.
  await importWith([], { Name, SyncColumns: ["Data"] });
  // The same column is asked for again, now with its file. That has to count as wanting more, or
  // the unchanged row would be passed over and its file would never come.
  await importWith([], { Name, SyncColumns: [{ Name: "Data", ImportBinaryData: true }] });
  expect((await client.read(Name))[id(301)]?.Data).toMatch(/ann\.png$/);
});

test("rows that haven't changed come once more when the user reads another language", async () => {
  const importIn = async (cultureName: string) => {
    await client.call(({ CurrentUserInfo }: Client, cultureName: string) => {
      Object.assign(CurrentUserInfo, { cultureName });
    }, cultureName);
    const modelDataImportConfig = [{ Name: "Contact", SyncColumns: ["Name"] }];
    return (await client.synchronize("DataImport", { modelDataImportConfig })).told[0];
  };
  expect([await importIn("de-DE"), await importIn("de-DE")]).toEqual([
    ["Contact", 4],
    ["Contact", "none"],
  ]);
  // Earlier versions noted no language.
  await client.run(`UPDATE [SysMobileData] SET [Value] = replace([Value], ',"culture":"de-DE"', '')`);
  // When no language is noted, the rows at hand are taken to be in the current one, so en-GB
  // brings nothing. From then on the language counts again: fr-FR brings all four rows, and a
  // second time none.
  expect([await importIn("en-GB"), await importIn("fr-FR"), await importIn("fr-FR")]).toEqual([
    ["Contact", "none"],
    ["Contact", 4],
    ["Contact", "none"],
  ]);
});

test("a row that is imported anew keeps its details, and what the user typed in columns that aren't imported", async () => {
  const config = { modelDataImportConfig: ["ContactCommunication", { Name: "Contact", SyncColumns: ["Name"] }] };
  // The first round imports the row as Ben with no email. The email is then typed in locally, and
  // the second round brings the row again as Benjamin. Replacing the whole row would set Email
  // back to null, since only the name is imported.
  for (const Name of ["Ben", "Benjamin"]) {
    client.server.controls.row({ model: "Contact", id: id(2), values: { Name } });
    await client.synchronize("DataImport", config);
    const contact = (await client.read("Contact"))[id(2)];
    expect(contact).toMatchObject({ Name, Email: Name === "Ben" ? null : "ben@mine", AccountId: null });
    expect(Object.keys(await client.read("ContactCommunication"))).toEqual([id(401)]);
    await client.run("UPDATE [Contact] SET [Email] = 'ben@mine'");
  }
});

test("what the user has changed stays until the server knows it, even if that came while rows were on their way", async () => {
  const { controls } = client.server;
  await importContacts();
  // Ann is changed before the second import, Ben and the third contact only while its first page
  // is held back. Both kinds of change must outlive the rows that arrive.
  await client.call(change, ann, "Mine");
  controls.rule({ match: { path: "skip=0" }, do: { hold: "page" } });
  // Without ignoring the last date, the unchanged rows wouldn't come and nothing could be
  // overwritten. One page per load makes the rows arrive in two portions, told as 2 and then 4.
  const end = importContacts({ ignoreModelLastSyncDate: true, pagesPerLoad: 1 });
  await controls.held({ name: "page" });
  await client.call(change, id(2), "Mine, too");
  await client.call(change, id(3), null);
  controls.release({ name: "page" });
  // All four rows count as imported although three of them must not be written: the totals tell
  // what the server sent, not what changed locally.
  expect(await end).toMatchObject({ end: "success", told: [["Contact", 4], 2, 4, ["Contact", 0]] });
  expect(await names()).toEqual(["Mine", "Mine, too", "100% <b>"]);
});

test("without the log of the user's changes nothing is written", async () => {
  // Without this table the import can't tell which rows the user has changed. It must fail before
  // it writes a row or a date, rather than overwrite blindly.
  await client.run("ALTER TABLE [SysMobileLog] RENAME TO [Gone]");
  expect(await importContacts()).toMatchObject({ end: "failure" });
  expect([await names(), await client.read("SysMobileSyncDate")]).toEqual([[], {}]);
});

test.each<[string, string, object]>([
  ["the server's time can't be read", "getCurrentTimeInUTC", { status: 500, body: "broken" }],
  ["a count can't be read", "$batch", { status: 500, body: "broken" }],
  ["a page can't be read", "skip=", { status: 500, body: "broken" }],
])("an import fails when %s, and the next one brings all", async (_, path, answer) => {
  // The rule holds for every matching request, so asking again can't get round it.
  client.server.controls.rule({ match: { path, times: "always" }, do: answer });
  expect(await importContacts()).toMatchObject({ end: "failure" });
  // No date may be left behind by a failed import. With one, the next import would ask only for
  // later changes and miss the rows that never came.
  expect(await client.read("SysMobileSyncDate")).toEqual({});
  client.server.controls.reset();
  expect(await importContacts()).toMatchObject({ end: "success" });
  expect(await names()).toEqual(contacts);
});

test("an import that is stopped writes nothing of the rows that come", async () => {
  const { controls } = client.server;
  controls.rule({ match: { path: "skip=0" }, do: { hold: "page" } });
  const end = importContacts();
  await controls.held({ name: "page" });
  // The stop comes while the first page is on its way. The count had been told by then, but the
  // page that arrives afterwards must be thrown away.
  await client.call(({ Sync }: Client) => Sync.DataImportSyncModule.stop());
  controls.release({ name: "page" });
  expect(await end).toMatchObject({ end: "stop", told: [["Contact", 4]] });
  expect([await names(), await client.read("SysMobileSyncDate")]).toEqual([[], {}]);
});

test("an import that ends with the application, at whatever step, is made good by the next", async () => {
  const { calls } = client.device;
  const from = calls.length;
  // An undisturbed import shows how many device calls there are, and the loop then ends the
  // application once at each of them.
  await importContacts();
  const steps = calls.length - from;
  for (let step = 1; step <= steps; step++) {
    // Both tables are emptied so that each round starts like the first import: without its date
    // the model is read in full again.
    await client.run("DELETE FROM [Contact]", "DELETE FROM [SysMobileSyncDate]");
    let count = 0;
    const killed = new Promise<void>((resolve) => {
      // The list of device calls serves as the hook. When the count reaches the step, the client
      // is killed before that call is noted; the entries are still added, so the list keeps
      // working as before.
      vi.spyOn(calls, "push").mockImplementation((...entries) => {
        if (++count === step) {
          client.kill();
          resolve();
        }
        return Array.prototype.push.apply(calls, entries);
      });
    });
    // An import whose application has gone may never settle, so the kill itself can end the wait
    // too.
    await Promise.race([killed, importContacts()]);
    vi.restoreAllMocks();
    await client.restart();
    expect(await importContacts()).toMatchObject({ end: "success" });
    expect(await names()).toEqual(contacts);
  }
});

test("rows get their files, which tell of themselves, and are handed over", async () => {
  const items = [{ Name: "SysImage", SyncColumns: ["Name", { Name: "Data", ImportBinaryData: true }] }];
  const config = { modelDataImportConfig: items, ignoreModelLastSyncDate: true };
  // The last pair holds 1 because records of a model with files are collected and handed over. In
  // the two imports below, which bring no files, it holds 0.
  expect(await client.synchronize("DataImport", config)).toMatchObject({
    end: "success",
    told: [["SysImage", 1], 1, "ann.png", ["SysImage", 1]],
  });
  expect((await client.read("SysImage"))[id(301)]?.Data).toMatch(/ann\.png$/);
  expect(await client.synchronize("DataImport", { ...config, ignoreBinaryData: true })).toMatchObject({
    told: [["SysImage", 1], 1, ["SysImage", 0]],
    columns: { SysImage: ["Name", "Id", "CreatedOn", "ModifiedOn"] },
  });
  // The first column that says anything of files says it for all.
  items[0]?.SyncColumns.unshift({ Name: "ModifiedBy", ImportBinaryData: false });
  // The new first column says no to files, and that outweighs the yes at Data. Data is still among
  // the columns, but no file is told of.
  expect(await client.synchronize("DataImport", config)).toMatchObject({
    told: [["SysImage", 1], 1, ["SysImage", 0]],
    columns: { SysImage: ["ModifiedBy", "Name", "Data", "Id", "CreatedOn", "ModifiedOn"] },
  });
});

test("the full run may leave models out", async () => {
  await client.call((Quovane: Client) => {
    // The handler refuses Contact for the import and every model for the merge. Unknown names no
    // model and has to drop out without an error.
    const getHandler = () => ({
      shouldImportModel: (name: string) => name !== "Contact",
      shouldMergeModel: () => false,
    });
    Quovane.define("Quovane.Sync.AppSyncModule", { extend: "Quovane.Sync.BaseSyncModule", statics: { getHandler } });
  });
  const modelNames = ["Contact", "Unknown", "Account"];
  expect(await client.synchronize("DataImport", { modelNames })).toMatchObject({
    end: "success",
    told: [["Account", 2], 2, ["Account", 0]],
  });
  // With the table emptied, a merge that took place would bring the accounts back. It ends with
  // success and leaves the table empty, because the handler wants no model merged.
  await client.run("DELETE FROM [Account]");
  expect(await client.synchronize("DataMerge", { modelNames })).toMatchObject({ end: "success" });
  expect(await client.read("Account")).toEqual({});
});

const specified = { specifiedFilters: { Contact: { property: "Name", value: "Ben Smith" } } };
// Each case gives its configuration, the number of contacts expected and whether a date is noted.
// A filter for some rows normally prevents the date, because the other rows would then be skipped
// next time. An explicit false for ignoreModelLastSyncDate has it noted all the same.
test.each<[string, object, number, boolean]>([
  ["all rows, and the date is kept", { ignoreModelLastSyncDate: true }, 4, true],
  ["some rows, after which the others are still to come", { ...specified, ignoreModelLastSyncDate: true }, 1, false],
  ["some rows, as if they were all", { ...specified, ignoreModelLastSyncDate: false }, 1, true],
  ["as many rows as are allowed", { modelDataImportLimit: 3 }, 3, true],
  ["rows that nobody counts", { shouldCalculateTotal: false }, 4, true],
  [
    "rows of records that the user may see",
    { modelDataImportConfig: [{ Name: "Contact", SyncByParentObjectWithRights: "Account" }] },
    2,
    true,
  ],
  [
    "rows that the configuration chooses",
    { modelDataImportConfig: [{ Name: "Contact", SyncFilter: { property: "Age", value: 41 } }] },
    1,
    true,
  ],
])("an import may bring %s", async (_, config, count, isDated) => {
  const end = await client.call(
    (Quovane: Client, config: Client) =>
      new Promise((success, failure) => {
        const { Contact } = config.specifiedFilters ?? {};
        // The filter has to be built inside the client: the import uses only instances of its own
        // Filter class and would drop a plain object.
        if (Contact) config.specifiedFilters.Contact = new Quovane.Filter(Contact);
        const answers = { success: () => success("success"), failure };
        Quovane.Sync.DataImportSyncModule.synchronize({
          ...{ modelNames: ["Contact"], pageSize: 2, pagesPerLoad: 2 },
          ...config,
          ...answers,
        });
      }),
    config,
  );
  expect(end).toBe("success");
  expect(await names()).toHaveLength(count);
  expect(Object.keys(await client.read("SysMobileSyncDate"))).toHaveLength(isDated ? 1 : 0);
});

test("the records to which rows refer can come along, as lists show them", async () => {
  // Only contacts are imported, yet their accounts must be in the local table afterwards, with the
  // names that Account.Name brought along.
  const { columns } = await importContacts({
    modelColumns: { Contact: ["Name", "Account"] },
    expandLookups: ["Account"],
  });
  expect(columns).toEqual({ Contact: ["Name", "Account", "Id", "CreatedOn", "ModifiedOn", "Account.Name"] });
  expect(Object.values(await client.read("Account")).map(({ Name }) => Name)).toEqual(["Alpha", "beta & Söhne"]);
});

test("configuration may replace steps of an import, which then ends as any other", async () => {
  await client.call((Quovane: Client) => {
    const statics = {
      // The replacements pass on the item but not the sync, so the base methods must find the
      // running import by themselves. Setting the columns after callBase discards even the system
      // columns, which leaves Name alone.
      initializeSyncColumns(this: Client, item: Client) {
        this.callBase(item);
        item.syncColumns = ["Name"];
      },
      createAdditionalFilters(this: Client, item: Client) {
        // The added filter joins those of the base. Of the four contacts only Ben Smith has this
        // age.
        return [...this.callBase(item), new Quovane.Filter({ property: "Age", value: 41 })];
      },
      saveModelData(this: Client, item: Client, records: Client[], callback: () => void) {
        for (const record of records) record.set("Name", record.get("Name").toUpperCase());
        this.callBase(item, records, callback);
      },
    };
    Quovane.override("Quovane.Sync.DataImportSyncModule", { statics });
  });
  expect(await importContacts()).toMatchObject({ end: "success", columns: { Contact: ["Name"] } });
  expect(await names()).toEqual(["BEN SMITH"]);
  // With no table to write to, the import must end in failure. The last date is ignored so that
  // there are rows to write at all.
  await client.run("DROP TABLE [Contact]");
  expect(await importContacts({ ignoreModelLastSyncDate: true })).toMatchObject({ end: "failure" });
});
