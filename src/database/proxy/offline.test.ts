/*
 * Runs the SQL proxy against a connected test device and compares the statements sent, the rows
 * stored and the records read back. Most tests go through `operate`, which gives an operation to a
 * new proxy and hands it back once answered, also when it failed; so they look at `successful` and
 * `error` instead of catching. Others start from records, stores or a proxy of their own.
 * Connection, clock, business models and their tables are set up once and shared. Before each test
 * the noted calls are forgotten, and after it mocks are undone and four tables emptied; rows
 * elsewhere are the test's own concern.
 */
import { afterAll, afterEach, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { asyncOperationsQueueManager } from "#core/operations/asyncOperation";
import { applyTexts } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { ColumnTypes, type FilterFunction, FilterFunctions } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { defineModel } from "#data/models/modelFactory";
import { systemModels } from "#data/models/systemModels";
import { DataOperation, type DataOperationConfig } from "#data/proxies/dataOperation";
import { ModelCollection } from "#data/queries/modelCollection";
import { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { dataUtils } from "#data/utilities/dataUtils";
import { isSilence, type PromiseAnswers, promised } from "#toolkit/answer";
import { HasManyAssociation } from "#toolkit/records/association";
import type { Operation } from "#toolkit/records/operation";
import { createProxy } from "#toolkit/records/proxy";
import { defineBusinessModels } from "../../../tests/businessModels";
import { TestClock } from "../../../tests/clock";
import { connectDevice, runSql } from "../../../tests/localDevice";
import { metadataToSqlGenerator } from "../schema/generator";
import { MetadataManagerFactory } from "../schema/metadataFactory";
import { applicationStructureInitializer } from "../schema/systemTables";
import { InsertBuilder } from "../sql/insertBuilder";
import { SqlProxy } from "./sqlProxy";

let models: ReturnType<typeof defineBusinessModels>;
let connection: ReturnType<typeof connectDevice>;
const clock = new TestClock();
let stopClock: () => void;
/**
 * The text of the moment at which the installed clock stands. No test here moves the clock, so
 * every stamp in the expected statements is the same.
 */
const now = "2026-01-15 09:30:00.000Z";

beforeAll(async () => {
  // The proxy hides the cause of a failure behind one of these two messages, and the tests tell by
  // them whether a record was missing or something else went wrong.
  applyTexts({
    "Sys.Exception.SqlProxyException.GeneralMessage": "SQL exception occurred",
    "Sys.Exception.RecordNotFoundException": "Record not found",
  });
  models = defineBusinessModels();
  const { Contact, Activity } = models;
  const config = { ownerModel: Contact, associatedModel: Activity, primaryKey: "Id", foreignKey: "Contact" };
  // Ties activities to a contact by their `Contact` column. The tests that save or read details go
  // through this association by its name, "Activities".
  Contact.getAssociations().add(HasManyAssociation.create({ ...config, name: "Activities" }));
  connection = connectDevice();
  stopClock = clock.install();
  await applicationStructureInitializer.initSystemTables(Object.values(systemModels));
  await runSql(...metadataToSqlGenerator.generate(MetadataManagerFactory.createFromModels(Object.values(models))));
  // The capital letter is deliberate input: identifiers are written in lower case, so the
  // statements below carry 'c0'.
  currentUserInfo.contactId = "C0";
  currentUserInfo.contactName = "Me";
});
beforeEach(() => connection.forgetCalls());
// Only these tables are emptied. A test that writes to another one either clears it or uses a
// model of its own.
afterEach(async () => {
  vi.restoreAllMocks();
  const tables = ["Contact", "Account", "Activity", "SysMobileLog"];
  await runSql(...tables.map((table) => `DELETE FROM [${table}]`));
});
afterAll(async () => {
  stopClock();
  await connection.close();
});

type Action = "read" | "create" | "update" | "destroy" | "getTotalCount";

/** Has a proxy of its own do one operation. */
function operate(action: Action, model: BaseModelClass, config: DataOperationConfig): Promise<DataOperation> {
  // The cast only satisfies the type checker; the real action is passed on. As `config` is spread
  // last, it can replace the model, which the test of several models uses to set it to null.
  const operation = DataOperation.create({ action: action as "read", model, ...config });
  // Resolves on failure too, since the callback comes with the finished operation whatever its
  // outcome.
  return new Promise((resolve) => {
    createProxy("qvsql", model)[action as "read"](operation, () => resolve(operation));
  });
}
const query = (config: object) => QueryConfig.create({ ...config });

test("a page that closes ends all that still waits for its records, and runs every finally", async () => {
  await runSql("SELECT 1");
  const { Contact } = models;
  const queryConfig = () => query({ modelName: "Contact" });
  const save = (name: string, answers: PromiseAnswers<unknown>) =>
    Contact.create({ Name: name }).save({ queryConfig: queryConfig(), ...answers });
  // Seven ways to start work, some by callbacks and some by promises. Each is handed the answers
  // of a promise, so that all can be judged alike.
  const ways: ((answers: PromiseAnswers<unknown>) => void)[] = [
    (answers) => Contact.load("i", answers),
    (answers) => BaseStore.create({ model: Contact }).load({ ...answers, callback: answers.success }),
    (answers) => BaseStore.create({ model: Contact }).getActualTotalCount(answers),
    (answers) => ModelCollection.load({ models: [Contact], queryConfigs: [queryConfig()], ...answers }),
    (answers) => dataUtils.load({ modelName: "Contact" }).then(answers.success, answers.failure),
    (answers) => save("saved", answers),
    (answers) => Contact.erase({ queryConfig: queryConfig(), ...answers }),
  ];
  // The queue must be open before the work starts, for the work to belong to it. It is cancelled
  // in the same run of code, before an answer that comes later could settle anything.
  const page = asyncOperationsQueueManager.startQueue();
  const released = vi.fn();
  const wait = (start: (typeof ways)[number]) => promised(start).finally(released);
  const ends = Promise.allSettled(ways.map(wait));
  asyncOperationsQueueManager.cancelQueue(page);
  // A fulfilled promise has no `reason`, so it yields false here and fails the comparison instead
  // of being overlooked.
  const reasons = (await ends).map((end) => isSilence("reason" in end && end.reason));
  expect([reasons, released.mock.calls.length]).toEqual([ways.map(() => true), ways.length]);
});

describe("writing", () => {
  test("a new record, its stamps and its entry in the change log are one transaction", async () => {
    const record = models.Contact.create({ Id: "I", Name: "Ann" });
    const queryConfig = query({ modelName: "Contact", columns: ["Name", "Account"] });
    const operation = await operate("create", models.Contact, { records: [record], queryConfig });
    // The proxy doesn't commit the record it wrote: it is still new afterwards, and the answered
    // operation holds no records. Tests that go on with such a record call `commit` themselves.
    expect([operation.successful, operation.records, record.phantom]).toEqual([true, [], true]);
    const [[insert, log]] = connection.batches() as [[string, string]];
    // The empty `Account` is written as NULL because the query names it, yet the log's list of
    // columns leaves it out. The key and the four stamps are added without being asked for, and
    // "I" becomes 'i'.
    expect(insert).toBe(
      `INSERT INTO [Contact] ([Name], [AccountId], [Id], [ModifiedById], [ModifiedOn], [CreatedById], [CreatedOn]) VALUES ('Ann', NULL, 'i', 'c0', '${now}', 'c0', '${now}')`,
    );
    // The entry's own identifier is random, so it is replaced before the texts are compared.
    // Everything else in the entry must match exactly.
    expect(log.replace(/VALUES \('[\da-f-]{36}'/, "VALUES ('new'")).toBe(
      `INSERT INTO [SysMobileLog] ([Id], [CreatedById], [CreatedOn], [ModifiedById], [ModifiedOn], [ModelName], [RecordId], [RecordPrimaryDisplayValue], [Action], [ColumnNames], [ActionDateTime], [IsSplit]) VALUES ('new', NULL, '${now}', NULL, '${now}', 'Contact', 'i', 'Ann', 'create', 'Name,Id,ModifiedBy,ModifiedOn,CreatedBy,CreatedOn', '${now}', 0)`,
    );
  });

  test("a new record is active, unless it says otherwise: lists show it", async () => {
    const records = [{ Name: "new" }, { Name: "gone", RecordInactive: true }].map((row) => models.Deal.create(row));
    // Once with a list of columns that doesn't mention the inactive flag, once without a list. In
    // both cases the store must show the first record and hide the second.
    for (const columns of [["Name"], []]) {
      const queryConfig = query({ modelName: "Deal", columns });
      await operate("create", models.Deal, { records, queryConfig });
      const shown = await new Promise((resolve) => BaseStore.create({ model: "Deal" }).load({ callback: resolve }));
      expect((shown as BaseModel[]).map((record) => record.get("Name"))).toEqual(["new"]);
      // Both passes insert the same two records, and this table isn't among those emptied after
      // each test.
      await runSql("DELETE FROM [Deal]");
    }
  });

  test("who waits for the request alone hears before the answer, with the records", async () => {
    const record = models.Contact.create({ Name: "Ann" }) as BaseModel;
    const heard: unknown[] = [];
    await new Promise<void>((answered, failure) => {
      // The list is copied at this moment, because a finished create leaves its operation without
      // records and the check would then see an empty one.
      const afterRequest = (operation: DataOperation) => heard.push([...operation.records]);
      const success = () => answered(void heard.push("answered"));
      record.save({ queryConfig: query({ modelName: "Contact" }), afterRequest, success, failure });
    });
    expect(heard).toEqual([[record], "answered"]);
  });

  test("an update writes what changed, and nothing when nothing did", async () => {
    // The row is put in by SQL and the record committed below, so record and table agree and there
    // is nothing to update yet.
    await runSql("INSERT INTO [Contact] ([Id], [Age]) VALUES ('i', 5)");
    connection.forgetCalls();
    const record = models.Contact.create({ Id: "i", Name: "Ann", Age: 5 });
    record.commit();
    const queryConfig = query({ modelName: "Contact" });
    await operate("update", models.Contact, { records: [record], queryConfig });
    expect(connection.batches()).toEqual([]);
    record.set("Name", "Bea");
    // A filter given with a record narrows the update and doesn't replace the key: both conditions
    // end up in the WHERE, joined by AND.
    const filters = Filter.create({ property: "Age", value: 5 });
    await operate("update", models.Contact, { records: [record], queryConfig, filters });
    expect(connection.batches()).toEqual([
      [
        `UPDATE [Contact] SET [Name] = 'Bea', [ModifiedById] = 'c0', [ModifiedOn] = '${now}' WHERE ([Contact].[Age] = 5 AND [Contact].[Id] = 'i')`,
        expect.stringContaining("'update', 'Name,ModifiedBy,ModifiedOn'"),
      ],
    ]);
  });

  test("a change to a record that was erased meanwhile fails whole, and logs nothing", async () => {
    vi.spyOn(logger, "logException").mockReturnValue();
    const record = models.Contact.create({ Id: "i", Name: "Ann" });
    await operate("create", models.Contact, { records: [record] });
    record.commit();
    // Another instance with the same identifier erases the row, so `record` still takes itself for
    // a stored one.
    await operate("destroy", models.Contact, { records: [models.Contact.create({ Id: "i" })] });
    record.getAssociationStore("Activities").add({ Title: "Call", Contact: "i" });
    const associationsConfig = query({}).associationsConfig;
    associationsConfig.add("Activities", query({ modelName: "Activity" }));
    const queryConfig = query({ modelName: "Contact", isBatch: true, associationsConfig });
    // With what the record itself says, and without: its new detail would belong to nothing.
    for (const name of ["Bea", "Ann"]) {
      // With "Bea" the update meets no row, `changes()` is 0 and the log entry gets no identifier,
      // which fails the transaction. Setting "Ann" again restores the committed value, so the
      // record has nothing to update and the missing row must be noticed without that.
      record.set("Name", name);
      const { successful, error } = await operate("update", models.Contact, { records: [record], queryConfig });
      expect([successful, error]).toEqual([false, expect.objectContaining({ message: "Record not found" })]);
      // Just the entries of the earlier create and delete are there. Both failed attempts were
      // undone as a whole, the new activity included.
      const rows = await runSql("SELECT [Action] FROM [SysMobileLog]", "SELECT [Id] FROM [Activity]");
      expect(rows).toEqual([[{ Action: "create" }, { Action: "delete" }], []]);
    }
    // The failure comes from the log entry. With logging off there is none, so the same save
    // succeeds although the contact's row is still gone.
    queryConfig.isLogged = false;
    expect(await operate("update", models.Contact, { records: [record], queryConfig })).toMatchObject({
      successful: true,
    });
  });

  test("erased records are logged one by one; rows erased by a filter, and system records, are not", async () => {
    const records = ["a", "b"].map((Id) => models.Contact.create({ Id }));
    // Neither record has a row in the table, and both are logged all the same: only the entry of
    // an update depends on whether a row was changed.
    await operate("destroy", models.Contact, { records });
    // Erasing by a filter names no records, so there are no identifiers from which entries could
    // be made.
    const filters = Filter.create({ property: "Name", value: "x" });
    await operate("destroy", models.Contact, { filters });
    await operate("create", systemModels.SysMobileData, { records: [systemModels.SysMobileData.create({ Key: "k" })] });
    expect(connection.batches()).toEqual([
      [
        "DELETE FROM [Contact] WHERE ([Contact].[Id] = 'a')",
        expect.stringContaining("'a', NULL, 'delete', '',"),
        "DELETE FROM [Contact] WHERE ([Contact].[Id] = 'b')",
        expect.stringContaining("'b', NULL, 'delete', '',"),
      ],
      ["DELETE FROM [Contact] WHERE [Contact].[Name] = 'x'"],
      [expect.stringMatching(/^INSERT INTO \[SysMobileData\] \(\[Id\], \[Key\], \[Value\]\) VALUES/)],
    ]);
  });

  test("an empty list of records erases nothing; without a list the table is emptied", async () => {
    await operate("destroy", models.Contact, { records: [] });
    await operate("destroy", models.Contact, {});
    // One batch for two calls: the empty list sent nothing. Were it treated like a missing list,
    // erasing a selection of no records would empty the table.
    expect(connection.batches()).toEqual([["DELETE FROM [Contact]"]]);
  });

  test("whoever hears that a write was sent finds its records, and can't make it answer twice", async () => {
    const record = models.Contact.create({ Id: "i" });
    const proxy = createProxy("qvsql", models.Contact);
    const operation = DataOperation.create({ action: "create", model: models.Contact, records: [record] });
    const answer = vi.fn();
    // The expectation sits inside the listener. If it failed, its own error would be thrown in
    // place of "listener", and the check below would notice.
    proxy.on("afterrequest", ({ records }) => {
      expect(records).toEqual([record]);
      throw new Error("listener");
    });
    // The error leaves `create` at once, but the write is already on its way. Its answer still
    // arrives later, and only once, with the operation successful.
    expect(() => proxy.create(operation, answer)).toThrow("listener");
    await expect.poll(() => answer).toHaveBeenCalled();
    expect([answer.mock.calls.length, operation.successful]).toEqual([1, true]);
  });

  test("a record without a key is refused, not written to every row", async () => {
    vi.spyOn(logger, "error").mockReturnValue();
    const record = models.Contact.create({ Id: "i", Name: "Ann" });
    record.commit();
    // The key is removed after the commit, so the record counts as stored but has nothing left to
    // tell its row from others.
    record.set("Id", null);
    for (const action of ["update", "destroy"] as const) {
      const { successful, error } = await operate(action, models.Contact, { records: [record] });
      expect([successful, error]).toEqual([false, expect.objectContaining({ message: "SQL exception occurred" })]);
    }
    // The refusal comes before anything is sent, so neither action reaches the device.
    expect(connection.batches()).toEqual([]);
  });

  test("a record is saved with its details; these alone are committed", async () => {
    const record = models.Contact.create({ Id: "i", Name: "Ann" });
    const store = record.getAssociationStore("Activities");
    const [kept, gone] = store.add({ Id: "1", Title: "Call", Contact: "i" }, { Id: "2", Title: "Mail", Contact: "i" });
    const associationsConfig = query({}).associationsConfig;
    // The details have a query of their own. With logging off there, the batch holds a single log
    // entry, that of the contact.
    associationsConfig.add(
      "Activities",
      query({ modelName: "Activity", columns: ["Title", "Contact"], isLogged: false }),
    );
    const queryConfig = query({ modelName: "Contact", columns: ["Name"], isBatch: true, associationsConfig });
    await operate("create", models.Contact, { records: [record], queryConfig });
    // The details are committed once the write succeeds, while the record itself is left to
    // whoever asked for the save.
    expect([record.phantom, kept?.phantom, gone?.phantom]).toEqual([true, false, false]);
    // A log entry comes straight after the write it describes, because `changes()` in an update's
    // entry speaks of the statement just before it. The details follow.
    expect(connection.batches()[0]?.map((sql) => /INTO \[(\w+)/.exec(sql)?.[1])).toEqual([
      "Contact",
      "SysMobileLog",
      "Activity",
      "Activity",
    ]);

    record.commit();
    // One change of each kind: a changed record, a changed detail, a removed one and a new one.
    record.set("Age", 3);
    kept?.set("Title", "Talk");
    store.remove(gone!);
    store.add({ Id: "3", Title: "New", Contact: "i" });
    connection.forgetCalls();
    await operate("update", models.Contact, { records: [record], queryConfig });
    // New details are written first, then changed ones, then removed ones. The update writes `Age`
    // although the query names only `Name`: for an update the changes of the record decide.
    expect(connection.batches()[0]?.map((sql) => sql.slice(0, 24))).toEqual([
      "UPDATE [Contact] SET [Ag",
      "INSERT INTO [SysMobileLo",
      "INSERT INTO [Activity] (",
      "UPDATE [Activity] SET [T",
      "DELETE FROM [Activity] W",
    ]);
    // The removal has been carried out, so the store forgets it; otherwise the next save would
    // send the delete again.
    expect(store.getRemovedRecords()).toEqual([]);

    const params = { Id: "i" };
    const { records } = await operate("read", models.Contact, {
      queryConfig,
      params,
      limit: 1,
      filters: models.Contact.createPrimaryColumnFilter("i"),
    });
    // The same query also fetches the details into the store of the record that was read. They
    // arrive as stored records without changes, and the removed one is missing.
    const details = records[0]?.getAssociationStore("Activities").getRange() ?? [];
    expect(details.map((detail) => [detail.get("Title"), detail.phantom, detail.dirty])).toEqual([
      ["Talk", false, false],
      ["New", false, false],
    ]);
  });

  test("what changes while a save is on its way is left for the next one, in the record and in its details", async () => {
    const record = models.Contact.create({ Id: "i", Name: "Ann" }) as BaseModel;
    const store = record.getAssociationStore("Activities");
    const [first, second] = store.add(...["1", "2"].map((Id) => ({ Id, Title: "a", Contact: "i" }))) as [any, any];
    // Commits after the answer, as a caller would. That commit may cover only what was sent, not
    // what changed in between.
    const save = () => {
      const associationsConfig = query({}).associationsConfig;
      associationsConfig.add("Activities", query({ modelName: "Activity" }));
      const queryConfig = query({ modelName: "Contact", isBatch: true, associationsConfig });
      const saved = new Promise((success, failure) => record.save({ queryConfig, success, failure }));
      return saved.then(() => record.commitWithAssociations());
    };
    const columns = (changed: BaseModel) => Object.keys(changed.modified);

    let saving = save();
    // From here to the `await` the save is still running, so these changes are not part of it and
    // have to survive its commit.
    record.set("Age", 5);
    record.set("Name", "Bea");
    first.set("Title", "b");
    store.remove(second);
    store.add({ Id: "3", Title: "a", Contact: "i" });
    await saving;
    expect([columns(record), columns(first), store.getNewRecords().length]).toEqual([["Age", "Name"], ["Title"], 1]);
    // Goes back to the last saved state, not to the state before the save: the name is "Ann"
    // again, and `Age` has no value as it never had one.
    record.reject();
    expect([record.get("Name"), record.get("Age")]).toEqual(["Ann", undefined]);

    record.set("Name", "Bea");
    vi.spyOn(logger, "logException").mockReturnValue();
    // The device refuses one batch, the next one sent. A failed save must leave everything it
    // carried to be sent again.
    connection.device.answer("QVDBEnginePlugin", "executeBatchChange", { failure: "full", times: 1 });
    saving = save();
    record.set("Age", 6);
    await expect(saving).rejects.toBeDefined();
    // `second` is still marked as removed, since its delete never took effect, and `Age`, set
    // during the failed save, has joined the changes.
    expect([columns(record).slice(-1), store.getRemovedRecords()]).toEqual([["Age"], [second]]);
    saving = save();
    // The name changes to "Cem" and back to "Bea", the value being saved, so nothing of the record
    // remains to write. The removal of `first` does remain.
    record.set("Name", "Cem");
    store.remove(first);
    record.set("Name", "Bea");
    await saving;
    expect([record.dirty, record.isDirtyWithAssociations()]).toEqual([false, true]);
    // Only now is the delete of `first` sent, which leaves activity 3 as the single detail.
    await save();
    expect(record.isDirtyWithAssociations()).toBe(false);
    expect(await runSql("SELECT [Name], [Age] FROM [Contact]", "SELECT [Id], [Title] FROM [Activity]")).toEqual([
      [{ Name: "Bea", Age: 6 }],
      [{ Id: "3", Title: "a" }],
    ]);
  });

  test("copies of referenced records are kept first, each once", async () => {
    const acme = models.Account.create({ Id: "a", Name: "Acme" });
    const record = models.Contact.create({ Id: "i", Account: acme, Owner: models.Contact.create({ Id: "o" }) });
    // `Account` is listed twice and must still be copied once. `Owner` has an identifier but no
    // name, and gets no copy.
    const queryConfig = query({
      modelName: "Contact",
      columns: ["Account", "Account", "Owner"],
      updateSysColumns: false,
      isLogged: false,
    });
    await operate("create", models.Contact, { records: [record], queryConfig, shouldInsertLookups: true });
    // An account that is already stored keeps its row, as OR IGNORE skips an insert whose key
    // exists. Together with the contact's own insert this makes two statements.
    expect(connection.batches()[0]?.[0]).toBe("INSERT OR IGNORE INTO [Account] ([Id], [Name]) VALUES ('a', 'Acme')");
    expect(connection.batches()[0]).toHaveLength(2);
    // Nobody reads the name of a record's picture.
    const pictured = defineModel({
      name: "Pictured",
      primaryImageColumnName: "Picture",
      columns: ["Picture", "Owner"].map((name) => ({ name, columnType: ColumnTypes.lookup, modelName: "Contact" })),
    });
    const nameless = { Picture: models.Contact.create({ Id: "p" }), Owner: models.Contact.create({ Id: "o" }) };
    // Both lookups lack a name. The picture is copied anyway, with NULL in its place, because it
    // is the model's primary image column; the owner is left out.
    const sqls = InsertBuilder.buildCachingSqlForLookups(pictured.create(nameless) as BaseModel, ["Picture", "Owner"]);
    expect(sqls).toEqual([expect.stringContaining("('p', NULL")]);
  });
});

describe("reading", () => {
  test.each(["UTC", "Europe/Berlin", "America/Sao_Paulo", "Pacific/Apia"])(
    "values come back as they were written, in %s too",
    async (zone) => {
      vi.stubEnv("TZ", zone);
      // The dates are awkward ones. Midnight of 4 November 2018 was skipped in São Paulo, and 2:30
      // on 31 March 2024 in Berlin. 0:30 UTC on 27 October 2024 is 2:30 in Berlin, an hour that
      // happens twice that night, so the local time alone wouldn't identify it.
      const values = {
        Name: "O'Hara",
        Age: 12,
        Rate: 12.5,
        Birth: new Date(2018, 10, 4),
        Wakes: new Date(2024, 2, 31, 2, 30),
        Met: new Date(Date.UTC(2024, 9, 27, 0, 30)),
        Active: true,
        Photo: "https://server/ä 1.png",
      };
      const record = models.Contact.create({ Id: "i", ...values });
      await operate("create", models.Contact, { records: [record] });
      const { records } = await operate("read", models.Contact, {});
      const [read] = records as [BaseModel];
      expect(Object.fromEntries(Object.keys(values).map((name) => [name, read.get(name)]))).toEqual({
        ...values,
        // Where a clock change skips midnight, the day begins an hour later.
        Birth: record.get("Birth"),
      });
      // What comes from the database is neither new nor changed, and a lookup that was never set
      // reads as null.
      expect([read.phantom, read.dirty, read.get("Account")]).toEqual([false, false, null]);
      // Restoring mocks leaves stubbed environment variables as they are, so the zone is reset
      // here.
      vi.unstubAllEnvs();
    },
  );

  test.each(["UTC", "Europe/Kyiv", "America/New_York", "Africa/Casablanca", "Australia/Lord_Howe"])(
    "a date-time is found under the user's day, month and year, in %s too",
    async (zone) => {
      vi.stubEnv("TZ", zone);
      // The last and the first half hour of many days, and the hours around the changes of clocks.
      const midnights = Array.from({ length: 60 }, (_, index) => new Date(1971 + index, index % 12, 1 + (index % 28)));
      // The changes of 2024 in Kyiv (31 March, 1:00 UTC), in New York (3 November, 6:00 UTC) and
      // on Lord Howe (6 April, 15:00 UTC, where it is already the 7th).
      const changes = [Date.UTC(2024, 2, 31, 1), Date.UTC(2024, 10, 3, 6), Date.UTC(2024, 3, 6, 15)];
      // Half an hour to either side, in milliseconds. Midnight of 1 January 1971 gives 23:30 on 31
      // December 1970 and 0:30 on 1 January, which differ in day, month and year at once.
      const moments = [...midnights, ...changes].flatMap((time) =>
        [-1, 1].map((side) => new Date(Number(time) + side * 1_800_000)),
      );
      // Padding makes the keys sort as texts in the order of the moments, "002" before "010". The
      // comparison below is sensitive to order.
      const records = moments.map((Met, index) => models.Contact.create({ Id: `${index}`.padStart(3, "0"), Met }));
      await operate("create", models.Contact, { records });
      // JavaScript's own local parts are the measure for the filters. Its months count from zero
      // and those of the filter from one, hence the added 1.
      const parts = [
        [FilterFunctions.Year, (date: Date) => date.getFullYear()],
        [FilterFunctions.Month, (date: Date) => date.getMonth() + 1],
        [FilterFunctions.Day, (date: Date) => date.getDate()],
      ] as const;
      for (const [funcType, partOf] of parts) {
        for (const value of new Set(moments.map(partOf))) {
          const filters = Filter.create({ property: "Met", funcType, value });
          const found = (await operate("read", models.Contact, { filters })).records.map((record) => record.get("Met"));
          expect(found).toEqual(moments.filter((moment) => partOf(moment) === value));
        }
      }
      vi.unstubAllEnvs();
    },
  );

  test("texts with zero characters come back whole, and are found and ordered as they are", async () => {
    // The names differ only behind a zero character or in the characters next to it, so a text cut
    // off there would be taken for another: "a\0" and "a\0c" would both turn into "a". The last
    // one is a long run of nothing else.
    const names = ["a", "a\0", "a\0\x01\0b", "a\0c", "a\x01\x01", "a\x01\x02'", "\0".repeat(2000)];
    const records = names.map((Name, index) => models.Contact.create({ Id: `${index}`, Name }));
    await operate("create", models.Contact, { records });
    const read = async (filters: Filter | null = null) => {
      const queryConfig = query({ modelName: "Contact", columns: ["Name"], orderByColumns: ["Name"] });
      const { records } = await operate("read", models.Contact, { filters, queryConfig });
      return records.map((record) => record.get("Name"));
    };
    // JavaScript's sort compares code units, so a text comes right after its own beginning: "a",
    // then "a\0". The database has to give the same order.
    expect(await read()).toEqual([...names].sort());
    for (const value of names) {
      expect(await read(Filter.create({ property: "Name", value }))).toEqual([value]);
      // The prefix "a\0" must find three names and not the six that begin with "a".
      const found = await read(Filter.create({ property: "Name", value, funcType: FilterFunctions.StartsWith }));
      expect(found).toEqual(names.filter((name) => name.startsWith(value)).sort());
    }
  });

  test("a search finds texts whatever the case of their letters, in every alphabet", async () => {
    const names = ["Юлия Смирнова", "Jörg Maß", "Aaron Ash", "Αλέκος", "Ж*", "Жа", "100% Sure", "100 Sure"];
    await operate("create", models.Contact, { records: names.map((Name) => models.Contact.create({ Name })) });
    const { SubStringOf, StartsWith, EndsWith, Like } = FilterFunctions;
    // The functions treat the signs differently. `SubStringOf` takes % as a wildcard, so "100% s"
    // also finds "100 Sure", but * as itself. `StartsWith` takes both % and _ literally, and in
    // `Like` the _ stands for one character. SQLite's own LIKE ignores case for ASCII letters
    // only, so the other alphabets need more than that.
    const searches: [FilterFunction, string, string[]][] = [
      [SubStringOf, "юлия", ["Юлия Смирнова"]],
      [SubStringOf, "JÖRG", ["Jörg Maß"]],
      [SubStringOf, "ж*", ["Ж*"]],
      [SubStringOf, "j%ß", ["Jörg Maß"]],
      [SubStringOf, "100% s", ["100 Sure", "100% Sure"]],
      [EndsWith, "ΈΚΟΣ", ["Αλέκος"]],
      [Like, "ж_", ["Ж*", "Жа"]],
      [StartsWith, "aaron ash", ["Aaron Ash"]],
      [StartsWith, "ЮЛИЯ с", ["Юлия Смирнова"]],
      [StartsWith, "100% s", ["100% Sure"]],
      [StartsWith, "ж_а", []],
    ];
    for (const [funcType, value, found] of searches) {
      const filters = Filter.create({ property: "Name", funcType, value });
      const queryConfig = query({ modelName: "Contact", columns: ["Name"], orderByColumns: ["Name"] });
      const { records } = await operate("read", models.Contact, { filters, queryConfig });
      // The searched text is compared along with the names, so a failure shows which search it
      // was.
      expect([value, records.map((record) => record.get("Name"))]).toEqual([value, found]);
    }
  });

  test("pages are read with their lookups, and promise one more record while they are full", async () => {
    // The contacts go in backwards, so the order of the pages must come from the query. The fourth
    // refers to an account that isn't stored.
    await runSql(
      "INSERT INTO [Account] ([Id], [Name], [Code]) VALUES ('a', 'Acme', 'A1')",
      ...["c", "b", "a"].map(
        (id) => `INSERT INTO [Contact] ([Id], [Name], [AccountId]) VALUES ('${id}', '${id}', 'a')`,
      ),
      "INSERT INTO [Contact] ([Id], [Name], [AccountId]) VALUES ('d', 'd', 'missing')",
    );
    const read = async (page: number) => {
      const queryConfig = query({
        modelName: "Contact",
        columns: ["Name", "Account", "Account.Code"],
        orderByColumns: ["Name"],
      });
      return operate("read", models.Contact, { queryConfig, page, start: (page - 1) * 2, limit: 2 });
    };
    const [first, second, third] = [await read(1), await read(2), await read(3)];
    // A full page can't know whether more follows, so its total is what was read so far plus one:
    // 0 + 2 + 1 = 3, then 2 + 2 + 1 = 5, although there are four. The empty third page settles it
    // at 4.
    expect([first, second, third].map(({ resultSet }) => [resultSet?.count, resultSet?.total])).toEqual([
      [2, 3],
      [2, 5],
      [0, 4],
    ]);
    const account = first.records[0]?.get("Account") as BaseModel;
    expect([account.getPrimaryDisplayColumnValue(), account.get("Code"), account.isNotSync]).toEqual([
      "Acme",
      "A1",
      false,
    ]);
    // The reference survives without its row: the lookup keeps the identifier and says by
    // `isNotSync` that the record isn't on the device.
    const missing = second.records[1]?.get("Account") as BaseModel;
    expect([missing.getId(), missing.isNotSync]).toEqual(["missing", true]);
    expect(connection.batches().at(-1)).toEqual([expect.stringContaining("LIMIT 2 OFFSET 4")]);

    const filters = Filter.create({ property: "Name", funcType: FilterFunctions.In, funcArgs: ["a", "b"] });
    const queryConfig = query({ modelName: "Contact", columns: ["Name"], orderByColumns: ["Name"] });
    const count = await operate("getTotalCount", models.Contact, { filters, queryConfig });
    // Counting must leave the caller's query as it was, since the same one may be used for reading
    // afterwards.
    expect([count.resultSet?.total, queryConfig.columns]).toEqual([2, ["Name"]]);
  });

  test("a lookup may refer to a model without a table, and may give the record its name", async () => {
    const [id, refer] = [{ columnType: ColumnTypes.guid }, { columnType: ColumnTypes.lookup }];
    // A virtual model gets no table, so a query that reads through it has nothing to join.
    defineModel({ name: "Unit", isVirtual: true, primaryDisplayColumnName: "Id", columns: [{ name: "Id", ...id }] });
    const Seat = defineModel({
      name: "Seat",
      primaryDisplayColumnName: "Contact",
      columns: [
        { name: "Id", ...id },
        { name: "Contact", ...refer, modelName: "Contact" },
        { name: "Unit", ...refer, modelName: "Unit" },
      ],
    });
    await runSql(...metadataToSqlGenerator.generate(MetadataManagerFactory.createFromModels([Seat])));
    const records = [Seat.create({ Contact: models.Contact.create({ Name: "Ann" }), Unit: "u" })];
    await operate("create", Seat, { records });
    // The display column of a seat is a lookup, so the log takes the name of the contact and not
    // its identifier.
    expect((await runSql("SELECT [RecordPrimaryDisplayValue] AS [name] FROM [SysMobileLog]"))[0]).toEqual([
      { name: "Ann" },
    ]);
    const queryConfig = query({ modelName: "Seat", columns: ["Unit", "Unit.Id"] });
    // Through a model without a table the path leads to no value, so a search for null finds the
    // seat, while its own reference still reads as "u".
    const filters = Filter.create({ property: "Unit.Id", value: null });
    const [read] = (await operate("read", Seat, { queryConfig, filters })).records;
    const unit = read?.get("Unit") as BaseModel;
    expect([unit.getId(), unit.isNotSync]).toEqual(["u", true]);
  });

  test("a row's values keep apart, however alike the models are called", async () => {
    const refer = (name: string, modelName: string) => ({ name, columnType: ColumnTypes.lookup, modelName });
    const columns = [
      { name: "Id", columnType: ColumnTypes.guid },
      { name: "Name", columnType: ColumnTypes.string },
    ];
    // Run together, the model `Task` and its column `State` read like the model `TaskState`, and
    // `Task1` looks like a numbered `Task`. Values kept under such joined names could end up in
    // the wrong place.
    const named = ["Task1", "TaskState"].map((name) =>
      defineModel({ name, primaryDisplayColumnName: "Name", columns }),
    );
    const lookups = [refer("State", "TaskState"), refer("Parent", "Task"), refer("Next", "Task1")];
    const Task = defineModel({ name: "Task", primaryDisplayColumnName: "Name", columns: [...columns, ...lookups] });
    await runSql(...metadataToSqlGenerator.generate(MetadataManagerFactory.createFromModels([Task, ...named])));
    // The task is its own parent, so its table is read twice in one query, and its state refers to
    // a row that doesn't exist.
    await runSql(
      "INSERT INTO [Task1] ([Id], [Name]) VALUES ('n', 'Next')",
      "INSERT INTO [Task] ([Id], [Name], [StateId], [ParentId], [NextId]) VALUES ('t', 'Top', 'gone', 't', 'n')",
    );
    const queryConfig = query({ modelName: "Task", columns: ["Parent", "Next", "State", "State.Id"] });
    const [read] = (await operate("read", Task, { queryConfig })).records as [BaseModel];
    // Each path has to give its own value. `State.Id` is known from the reference alone, though
    // there is no state to read.
    expect(["Parent.Name", "Next.Name", "State.Id"].map((path) => read.get(path))).toEqual(["Top", "Next", "gone"]);
    expect((read.get("State") as BaseModel).isNotSync).toBe(true);
  });

  test("a record that is known by the one to which it refers keeps that, in whatever order it is read", async () => {
    const refer = (name: string) => ({ name, columnType: ColumnTypes.lookup, modelName: name });
    // The key of a card is itself a lookup: a card is identified by its contact, and its
    // identifier is the contact's.
    const Card = defineModel({ name: "Card", primaryColumnName: "Contact", columns: [refer("Contact")] });
    const columns = [{ name: "Id", columnType: ColumnTypes.guid }, refer("Card")];
    const Visit = defineModel({ name: "Visit", columns });
    // The second visit refers to a card without a row, so there is no contact behind it either.
    await runSql(
      ...metadataToSqlGenerator.generate(MetadataManagerFactory.createFromModels([Card, Visit])),
      "INSERT INTO [Contact] ([Id], [Name]) VALUES ('a', 'Ann')",
      "INSERT INTO [Card] ([ContactId]) VALUES ('a')",
      "INSERT INTO [Visit] ([Id], [CardId]) VALUES ('1', 'a'), ('2', 'gone')",
    );
    // The deeper path stands before `Card` on purpose. Filling in the card afterwards must not
    // replace the contact, with its name, by a bare reference.
    const queryConfig = query({ modelName: "Visit", columns: ["Card.Contact", "Card", "Card.Contact.Name"] });
    const { records } = await operate("read", Visit, { queryConfig });
    const contacts = records.map((record) => (record as BaseModel).get("Card.Contact") as BaseModel);
    // For the missing card the contact is still known by its identifier, as that is the card's
    // key; only the name is null.
    expect(contacts.map((contact) => [contact.getId(), contact.get("Name")])).toEqual([
      ["a", "Ann"],
      ["gone", null],
    ]);
  });

  test("a table that the configuration adds may have any name that its model has", async () => {
    const columns = [
      { name: "Id", columnType: ColumnTypes.guid },
      { name: "Name", columnType: ColumnTypes.string },
    ];
    // One name contains a dot and the other is a keyword of SQL, so neither works in a statement
    // unless it is quoted.
    for (const name of ["Usr.Visit", "Order"]) {
      await applicationStructureInitializer.initSystemTables([defineModel({ name, columns: columns.slice(0, 1) })]);
      const model = defineModel({ name, columns });
      // The table already exists with `Id` alone. The second run has to add the column `Name`, or
      // the insert below would fail.
      await applicationStructureInitializer.initSystemTables([model]);
      await operate("create", model, { records: [model.create({ Name: "First" })] });
      const { records } = await operate("read", model, {});
      expect(records.map((record) => record.get("Name"))).toEqual(["First"]);
    }
  });

  test("several models are read at once, each into a store", async () => {
    await runSql("INSERT INTO [Account] ([Id], [Name]) VALUES ('a', 'Acme')");
    // The first query names no model. It belongs to `Account` by its position, as the models and
    // their queries are matched in order.
    const queryConfigs = [{}, { modelName: "Contact" }].map((config) => query({ ...config, columns: ["Name"] }));
    const read = { multipleModels: true, models: [models.Account, models.Contact], queryConfigs };
    const { config } = await operate("read", models.Account, { ...read, model: null });
    // The results are found by the name of the model. A model without rows still gets its store,
    // with a count of 0.
    const counts = ["Account", "Contact"].map((name) => config.multipleModelsResult?.get(name)?.getCount());
    expect(counts).toEqual([1, 0]);
  });

  test("a proxy that takes the transaction over hears its outcome before the caller", async () => {
    const heard: string[] = [];
    class Watching extends SqlProxy {
      override transaction(...[operation, sqls, finish, callback, scope]: Parameters<SqlProxy["transaction"]>) {
        // Stands in for the caller's callback: it notes the outcome first, then passes it on with
        // the scope that the caller gave.
        const hear = (answered: Operation) => {
          heard.push("proxy");
          callback?.call(scope, answered);
        };
        super.transaction(operation, sqls, finish, hear, scope);
      }
    }
    const operation = DataOperation.create({ model: models.Account });
    await new Promise((resolve) => Watching.create().read(operation, () => resolve(heard.push("caller"))));
    expect(heard).toEqual(["proxy", "caller"]);
  });

  test("an operation keeps what is its own when the same proxy starts another one", async () => {
    await runSql(
      "INSERT INTO [Account] ([Id], [Name]) VALUES ('a', 'Acme')",
      "INSERT INTO [Contact] ([Id], [Name]) VALUES ('c', 'Ann')",
    );
    const proxy = createProxy("qvsql", models.Account);
    // Both reads start on one proxy before either is answered. Were the query or model of an
    // operation kept on the proxy, the second would overwrite the first. The proxy was made for
    // `Account`, yet the second operation reads contacts, so the operation's own model counts.
    const names = [models.Account, models.Contact].map((model) => {
      const operation = DataOperation.create({
        model,
        queryConfig: query({ modelName: model.getName(), columns: ["Name"] }),
      });
      return new Promise((resolve) => proxy.read(operation, () => resolve(operation.records[0]?.get("Name"))));
    });
    expect(await Promise.all(names)).toEqual(["Acme", "Ann"]);
  });
});
