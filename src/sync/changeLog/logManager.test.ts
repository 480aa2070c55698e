/*
 * Checks against a running server and a device database how local changes are logged, taken back
 * and settled. Most tests change a record through its model, let `LogManager` undo that, and
 * compare the table and the log with what was there before. Both sides start once for all tests
 * and only the log is emptied in between, so records, the manifest and whatever else a test leaves
 * behind are still there for the next one.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { ItemNotFoundException } from "#core/failures/exceptions";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { constants } from "#core/vocabulary/constants";
import { ApplicationMode, ColumnTypes, Proxies } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { HybridDBEngineManager } from "#database/engine/nativeManager";
import { MetadataManagerFactory } from "#database/schema/metadataFactory";
import { MetadataManager } from "#database/schema/metadataManager";
import { ModelMetadata } from "#database/schema/modelMetadata";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { fileCache } from "#remote/files/fileCache";
import { applicationConfig } from "#structure/applicationConfig";
import { promised } from "#toolkit/answer";
import type { Row } from "../../../dev/server/store/model";
import { ann, id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { startBothSides, workIn } from "../../../tests/bothSides";
import { runSql } from "../../../tests/localDevice";
import { settleChanges } from "../export/waitingChanges";
import { ModelDataSaveManager } from "../import/saveManager";
import { fetchRestoredFiles } from "../restoredFiles";
import { LogManager, type LogRecord } from "./logManager";
import { Sending } from "./sentChanges";

let client: Awaited<ReturnType<typeof startBothSides>>;
beforeAll(async () => {
  // Built once, so that every call of `rows` below hands out the same rows instead of new ones
  // with a later `now`.
  const rows = Array.from(smallCompany.rows({ seed: 1, size: "small", now: new Date() }), ([model, rows]) => {
    const isContact = model === "Contact";
    return [model, rows.map((row): Row => (isContact ? { ...row, RecordInactive: false } : row))] as const;
  });
  const copied = ["Contact", "Activity", "Account", "SysImage"];
  client = await startBothSides({ ...smallCompany, rows: () => rows }, "Europe/Berlin", copied);
  workIn(ApplicationMode.Offline);
  currentUserInfo.applicationRevision = 1;
  // `cascade` makes an activity a detail of its contact: it goes when the contact goes, and comes
  // back with it. The stored column is `ContactId`, as the SQL further down shows.
  const lookup = { name: "Contact", type: ColumnTypes.lookup, referenceSchemaName: "Contact", cascade: true };
  const models = { Contact: [], Activity: [lookup] };
  const metadata = new Map(
    Object.entries(models).map(([name, columns]) => [name, ModelMetadata.create({ name, columns })]),
  );
  vi.spyOn(MetadataManagerFactory, "createFromRevision").mockImplementation(({ success }) =>
    success?.(MetadataManager.create({ metadata })),
  );
  applicationConfig.manifest = { SyncOptions: { ModelDataImportConfig: ["Contact", "Activity"] } };
});
afterAll(() => client.close());
beforeEach(() => runSql("DELETE FROM [SysMobileLog]"));

/**
 * Reads the device's table, not the server. The cast hides that the answer is undefined once the
 * record is gone, which some tests expect.
 */
const find = async (modelName: string, recordId: string) =>
  (await dataUtils.load({ modelName, proxy: Proxies.SQLite })).find((row) => row.getId() === recordId) as BaseModel;
/**
 * A change made this way gets its entry in the log; one made with `runSql` gets none.
 */
const write = (record: BaseModel, how: "save" | "erase") =>
  promised((answers) => record[how]({ queryConfig: QueryConfig.create({ modelName: record.modelName }), ...answers }));
const logged = async () => (await dataUtils.load({ modelName: "SysMobileLog" })) as LogRecord[];
/**
 * Takes the first entry that isn't of an activity, so where both are logged it is the contact that
 * is taken back. The log must hold such an entry.
 */
const revert = async () => {
  const logRecord = (await logged()).find((row) => row.get("ModelName") !== "Activity") as LogRecord;
  await promised<void>((answers) => LogManager.create().revert({ logRecord, ...answers }));
};

test("a change that is taken back leaves the record as the server has it, and its files where they are", async () => {
  await runSql("UPDATE [SysImage] SET [Data] = 'ann.png'");
  const image = await find("SysImage", id(301));
  const { Name, ModifiedOn, Data } = image.data;
  image.set("Name", "Changed");
  await write(image, "save");
  // Saving has moved the date as well, so the comparison below shows that the revert brings back
  // more than the column that was set.
  expect(image.get("ModifiedOn")).not.toEqual(ModifiedOn);
  await revert();
  expect((await find("SysImage", id(301))).data).toMatchObject({ Name, ModifiedOn, Data });
  expect(await logged()).toEqual([]);
});

test("an erased record comes back with those that went along with it, but not with what was erased by itself", async () => {
  await write(await find("Activity", id(202)), "erase");
  await write(await find("Contact", ann), "erase");
  // Has no log entry of its own, so this activity counts as gone along with Ann. Activity 202 was
  // erased with an entry, which keeps it away when she returns.
  await runSql(`DELETE FROM [Activity] WHERE [ContactId] = '${ann}' AND [Title] = 'Call'`);
  await revert();
  expect((await find("Contact", ann)).get("Account.Name")).toBe("Alpha");
  const activities = await dataUtils.load({ modelName: "Activity", orderByColumns: ["Title"] });
  expect(activities.map((activity) => activity.get("Title"))).toEqual(["Call", "call back"]);
});

test("an erased record comes back once more when the application ended before it had forgotten the delete", async () => {
  await write(await find("Contact", ann), "erase");
  const [logRecord] = (await logged()) as [LogRecord];
  // `revert` would forget the entry after restoring; calling only this step leaves the log as if
  // the application had ended in between. The second call then meets a record that is already
  // back.
  const restore = () => promised<void>((answers) => LogManager.create().restoreRecord({ logRecord, ...answers }));
  await restore();
  await restore();
  expect((await find("Contact", ann)).get("Name")).toBe("Ann O'Neil");
});

test("a new record goes, and one that the server has no more stays with its change", async () => {
  const record = client.models.Contact?.create({ Id: id(77), Name: "New" }) as BaseModel;
  await write(record, "save");
  // Lets the erasing fail. `revert` forgets the change only after `undo` has succeeded, so the
  // "create" entry must survive; without it the contact would stay here and never be sent.
  await runSql("CREATE TRIGGER [Kept] BEFORE DELETE ON [Contact] BEGIN SELECT RAISE(ABORT, 'kept'); END");
  await expect(revert()).rejects.toThrow();
  expect(await logged()).toHaveLength(1);
  await runSql("DROP TRIGGER [Kept]");
  // What was to be said of its details goes with them.
  const Activity = client.models.Activity as BaseModelClass;
  await write(Activity.create({ Id: id(78), Title: "New", Contact: id(77) }) as BaseModel, "save");
  // Leaves a "create" entry for a record that is no longer in its table. Reverting contact 77
  // erases the contact, and `forgetGoneDetails` then drops that entry, since its action isn't a
  // delete and id 78 isn't present.
  await runSql(`DELETE FROM [Activity] WHERE [Id] = '${id(78)}'`);
  await revert();
  expect([await find("Contact", id(77)), await logged()]).toEqual([undefined, []]);

  await write(record, "save");
  const [logRecord] = (await logged()) as [LogRecord];
  // `undo` would catch this exception and erase the record. Called directly, `restoreRecord`
  // passes it on and touches neither the contact nor its entry.
  const restored = promised<void>((answers) => LogManager.create().restoreRecord({ logRecord, ...answers }));
  await expect(restored).rejects.toBeInstanceOf(ItemNotFoundException);
  const waiting = await promised<LogRecord[]>((answers) =>
    LogManager.loadRecords({ modelName: "Contact", ...answers }),
  );
  expect(waiting.map((row) => [row.get("RecordId"), row.get("Action")])).toEqual([[id(77), "create"]]);
});

test("an erased record that has come back gets its file", async () => {
  const SyncColumns = ["Name", { Name: "Data", ImportBinaryData: true }];
  // Stays set for the tests that follow.
  applicationConfig.manifest = { SyncOptions: { ModelDataImportConfig: [{ Name: "SysImage", SyncColumns }] } };
  // Answers with a path made from the file name, so nothing is downloaded and the path expected
  // below is known.
  vi.spyOn(fileCache, "add").mockImplementation(({ fileName, success }) => success?.(`files/${fileName}`));
  const image = await find("SysImage", id(301));
  await write(image, "erase");
  await revert();
  await fetchRestoredFiles("SysImage", id(301));
  expect((await find("SysImage", id(301))).get("Data")).toBe(`files/${image.get("Name")}`);
});

test("of two pages that hear of the same change at once, one sends it again", async () => {
  vi.spyOn(HybridDBEngineManager, "getConnectionName").mockReturnValue(null);
  const contact = await find("Contact", id(3));
  contact.set("Name", "Mine");
  await write(contact, "save");
  const changes = await logged();
  // The flag is global, so it is reset even when the work fails.
  const inBackground = async (work: () => Promise<unknown>) => {
    constants.RunInSyncService = true;
    await work().finally(() => {
      constants.RunInSyncService = false;
    });
  };
  const [own, others] = [new Sending(), new Sending()];
  const announce = async (sending: Sending) => {
    await sending.begin();
    await sending.announce(changes);
  };
  await announce(own);
  await inBackground(() => announce(others));
  // Bound before the spy takes its place, or the replacement would call itself.
  const findCrossings = own.findCrossings.bind(own);
  // The narrowest moment: `own` has found its crossings but not yet acted on them when the other
  // page settles the same changes. `own` must still answer with contact 3, and the log must end
  // with one entry, neither none nor two.
  vi.spyOn(own, "findCrossings").mockImplementationOnce(async (given) => {
    const found = await findCrossings(given);
    await inBackground(() => settleChanges(changes, others));
    return found;
  });
  expect(await settleChanges(changes, own)).toEqual([id(3)]);
  expect(await logged()).toHaveLength(1);
});

test("details go with the record that the user deletes just before they are written", async () => {
  const [activity] = await dataUtils.load({ modelName: "Activity", proxy: Proxies.SQLite });
  const owner = activity?.getLookupPrimaryColumnValue("Contact");
  const { buildRows } = InsertBuilder;
  // The owner disappears while the rows for the insert are being built, after the activity was
  // read. The entry is written by hand because raw SQL logs nothing; `deletedSinceSql` counts a
  // record as deleted only if it is both logged so and missing from its table. The deletion is
  // started without waiting, as the rows have to be returned at once.
  vi.spyOn(InsertBuilder, "buildRows").mockImplementationOnce((config) => {
    const entry = `INSERT INTO [SysMobileLog] ([Id], [ModelName], [RecordId], [Action]) VALUES ('1', 'Contact', '${owner}', 'delete')`;
    void runSql(`DELETE FROM [Contact] WHERE [Id] = '${owner}'`, entry);
    return buildRows.call(InsertBuilder, config);
  });
  const manager = ModelDataSaveManager.create({ modelName: "Activity", syncColumns: ["Title", "Contact"] });
  await promised<void>((answers) => manager.save({ records: [activity as BaseModel], ...answers }));
  // The save succeeds, yet the activity is gone, although it was in the table before.
  expect(await find("Activity", activity?.getId() as string)).toBeUndefined();
});
