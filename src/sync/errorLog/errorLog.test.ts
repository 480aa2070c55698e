/*
 * Runs the error log against a local database and checks it from both ends: what writing a refusal
 * leaves in the table, and what the user then reads. Entries are written as an export or a failed
 * run would write them, then read back as rows, messages, conflicts or news. The tests share one
 * device and one set of tables, with the entries erased before each test. The last block needs no
 * stored entries and checks the formatter's wording alone.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import {
  type Exception,
  NoInternetConnectionException,
  ODataSecurityException,
  ServerException,
} from "#core/failures/exceptions";
import { decode } from "#core/texts/json";
import { Filter } from "#data/filters/filter";
import { systemModels } from "#data/models/systemModels";
import { dataUtils } from "#data/utilities/dataUtils";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { promised } from "#toolkit/answer";
import { defineBusinessModels } from "../../../tests/businessModels";
import { connectDevice, runSql } from "../../../tests/localDevice";
import { useTexts } from "../../../tests/texts";
import { ErrorLogManager } from "./errorLogManager";
import { SysMobileLogFormatter } from "./formatter";
import { takeNews } from "./news";
import "#database/proxy/sqlProxy";

const { SysMobileSyncErrorLog, SysMobileLog, SysMobileData } = systemModels;
const { Contact } = defineBusinessModels();
let device: ReturnType<typeof connectDevice>;
beforeAll(async () => {
  useTexts();
  device = connectDevice();
  await applicationStructureInitializer.initSystemTables([SysMobileSyncErrorLog, SysMobileLog, SysMobileData]);
  // The logged change that the refusals below point to by default, through the identifier l and
  // the record c.
  await runSql("INSERT INTO [SysMobileLog] ([Id], [ModelName], [RecordId]) VALUES ('l', 'Contact', 'c')");
});
afterAll(() => device.close());
// News and conflicts are counted over the stored entries, so one left by an earlier test would
// change the numbers.
beforeEach(() => promised<void>((answers) => ErrorLogManager.erase(answers)));

/**
 * A refusal of the change l to record c; the tests vary only the exception and the additional
 * data, unless they override the log record as well.
 */
const refused = (exception: Exception, additionalData?: object) => ({
  ...{ logRecordId: "l", recordId: "c", action: "update", exception, additionalData: additionalData as never },
});
const write = (...dataExportExceptionConfigs: ReturnType<typeof refused>[]) =>
  promised<void>((answers) => ErrorLogManager.writeExportErrorLogs({ dataExportExceptionConfigs, ...answers }));
const conflicts = () => promised((answers) => ErrorLogManager.loadConflictedRecords(answers));

test("an export leaves an entry for each refusal of which the user has to hear", async () => {
  // With no entries the conflicts are an empty object, not null.
  expect([await ErrorLogManager.hasLogs(), await conflicts()]).toEqual([false, {}]);
  const data = { exceptionType: "Quovane.ODataSecurityException", isIgnorable: true };
  await write(
    refused(ODataSecurityException.create({ message: "No right" }), data),
    refused(ServerException.create({ message: "Full" })),
  );
  // Ordering by title makes the result independent of the order of writing: "Full" comes before
  // "No right".
  const rows = await dataUtils.load({ modelName: "SysMobileSyncErrorLog", orderByColumns: ["Title"] });
  // The additional data come back from their stored JSON unchanged, and stay null for the refusal
  // that had none.
  expect(rows.map((row) => [row.get("Title"), decode(row.get("AdditionalData") ?? "", true)])).toEqual([
    ["Full", null],
    ["No right", data],
  ]);
  expect(rows[1]?.get("Text")).toContain("Type: Quovane.ODataSecurityException\r\nMessage: No right\r\n");
  // Record c is listed twice because both entries refer to it: the conflicts aren't freed of
  // duplicates.
  expect([await ErrorLogManager.hasLogs(), await conflicts()]).toEqual([true, { Contact: ["c", "c"] }]);

  await write(refused(NoInternetConnectionException.create()));
  // The filter picks one of the two entries, so exactly one message is expected below.
  const filters = Filter.create({ property: "Title", value: "Full" });
  const messages = await promised<string[]>((answers) => ErrorLogManager.getSyncErrorMessages({ filters, ...answers }));
  expect(messages).toEqual([
    expect.stringMatching(/^Contact\(c\) at .*\d.*\. Error text: Type: Quovane.ServerException/),
  ]);
  // Neither the lost connection nor the reading of messages has cleared the entries written
  // before.
  expect(await ErrorLogManager.hasLogs()).toBe(true);
});

test("a refusal is news once, however often it is written anew; one that nothing tells again stays until it is read", async () => {
  // Adds a change the user made to a record. The default time lies in the past; the tests give
  // 9999 for one that lies ahead of the device's clock.
  const log = (id: string, record: string, time = "2020-01-01") =>
    runSql(
      `INSERT INTO [SysMobileLog] ([Id], [ModelName], [RecordId], [CreatedOn]) VALUES ('${id}', 'Contact', '${record}', '${time}')`,
    );
  // The log record is set after the spread so that it replaces the default l; null stands for a
  // refusal that belongs to no logged change.
  const no = (logRecordId: string | null, data?: object) => ({
    ...refused(ODataSecurityException.create({ message: "No right" }), data),
    logRecordId,
  });
  /** What there is to tell after an export. */
  const news = async (...refusals: ReturnType<typeof no>[]) => {
    // The order follows an export: the former entries are determined first and erased, then the
    // new refusals are written, and only then is the news taken. Written earlier, the new refusals
    // could be counted among the former ones.
    const former = await ErrorLogManager.eraseFormer();
    await ErrorLogManager.eraseEntries(former);
    await write(...(refusals as ReturnType<typeof refused>[]));
    return takeNews();
  };
  await log("a", "x");
  // Two refusals are written but one is news: the one marked as ignorable doesn't count.
  expect(await news(no("a"), no("l", { isIgnorable: true }))).toEqual({ count: 1, undone: 0 });
  // The connection is lost before the server can refuse it again, and what the user has done to it since.
  await log("later", "x", "9999-01-01");
  // Two entries are former ones, but eraseEntries isn't called and nothing is written, as when the
  // export breaks off. The newer change to x alone makes no news.
  expect([await ErrorLogManager.eraseFormer(), await takeNews()]).toEqual([
    [expect.any(String), expect.any(String)],
    { count: 0, undone: 0 },
  ]);
  // The device's clock has been set back since the user did it.
  await log("b", "y", "9999-01-01");
  // Two callers ask at the same time, and the news is told to one of them only: the counts are 1
  // and 0, not 1 and 1.
  expect(await Promise.all([news(no("a"), no("b")), takeNews()])).toEqual([
    { count: 1, undone: 0 },
    { count: 0, undone: 0 },
  ]);
  // What the user does to a refused record may wait behind the refusal.
  await log("c", "x");
  // The same two refusals as in the round before count 1 again; what has been added in between is
  // the change c to record x.
  expect(await news(no("a"), no("b"))).toEqual({ count: 1, undone: 0 });

  // An unread refusal without a log record counts as news and also as undone.
  expect(await news(no(null, { recordId: "z", isUnread: true }))).toEqual({ count: 1, undone: 1 });
  // That refusal is now the only entry. It makes a log but no conflict, since no logged change
  // stands behind it.
  expect([await ErrorLogManager.hasLogs(), await ErrorLogManager.hasConflicts()]).toEqual([true, false]);
  // The refusal of a has been told before, so writing it anew brings no news, yet it is a conflict
  // again.
  expect(await news(no("a"))).toEqual({ count: 0, undone: 0 });
  expect(await ErrorLogManager.hasConflicts()).toBe(true);
  const rows = () => dataUtils.load({ modelName: "SysMobileSyncErrorLog" });
  const seen = await rows();
  // One entry is the refusal of a just written, the other the unread one, which outlived the
  // erasing of former entries in that round.
  expect(seen).toHaveLength(2);
  await ErrorLogManager.markRead(seen);
  // Marking entries as read doesn't remove them; they stay on show until the next export.
  expect(await rows()).toHaveLength(2);
  // The order in the array matters: the empty export has to run before the rows are read. Now that
  // the unread entry has been read, it goes with the other.
  expect([await news(), await rows()]).toEqual([{ count: 0, undone: 0 }, []]);
});

test("what ended a run has an entry of its own, but a lost connection has none", async () => {
  // Both exceptions go the same way, and the single message below shows that only the server's
  // failure was stored.
  for (const exception of [NoInternetConnectionException.create(), ServerException.create({ message: "Full" })]) {
    await promised<void>((answers) => ErrorLogManager.writeErrorLog({ exception, ...answers }));
  }
  const messages = await promised<string[]>((answers) => ErrorLogManager.getSyncErrorMessages(answers));
  // The model and the record are empty in "() at" because the entry belongs to the run, not to a
  // record.
  expect(messages).toEqual([expect.stringMatching(/^\(\) at .* Error text: Type: Quovane.ServerException/)]);
  // Without a record there is nothing to list as conflicted.
  expect(await conflicts()).toEqual({});
});

/**
 * Builds the data of a database refusal; without a subtype the field is there but undefined.
 */
const database = (exceptionSubtype?: string, more = {}) => ({
  ...{ exceptionType: "Quovane.ODataDbOperationException", exceptionSubtype, ...more },
});
const ann = { primaryDisplayValue: "Ann" };
// Each row gives the additional data, the whole title and a part of the text. Data with the name
// Ann show the templates with a name; rows that expect "People: Bob" show the fallback to the
// entry's own name. UniqueIndexException stands for a subtype without a title of its own, and the
// row with null for an entry without any data.
test.each([
  [
    { ...database("ForeignKeyException", { potentialErrorColumns: ["Owner", "Account"] }), ...ann },
    "Failed to save the 'Ann' record in the 'People' section",
    "1) Check the 'Owner', 'Account' lookup columns",
  ],
  [
    database("ForeignKeyException"),
    "Failed to save the record in the 'People' section",
    "1) Check the  lookup columns",
  ],
  [
    database("UniqueIndexException", ann),
    "Failed to save the 'Ann' record in the 'People' section. An error occurred on a database level",
    "Please contact your system administrator.",
  ],
  [
    { exceptionType: "Quovane.ODataSecurityException", ...ann },
    "You don't have sufficient rights to change the record 'Ann' in the 'People' section",
    "Please contact your system administrator to get the right",
  ],
  [{ exceptionType: "Quovane.ODataSecurityException" }, "People: Bob", "Please contact"],
  [
    { exceptionType: "Quovane.ODataItemNotFoundException" },
    "Record in the 'People' section is not found in Pellium",
    "Copy the record in the 'People' section,",
  ],
  [
    { exceptionType: "Quovane.ODataItemNotFoundException", ...ann },
    "The 'Ann' record in the 'People' section is not found in Pellium",
    "Copy the 'Ann' record in the 'People' section,",
  ],
  [
    { exceptionType: "Quovane.ODataDeleteConstraintException" },
    "People: Bob",
    "You cannot delete the record because it is referenced by other records",
  ],
  [null, "People: Bob", "Error: Timeout"],
])("an entry %j tells the user what happened, and what to do", (additionalData, title, start) => {
  // The section in the expected titles is this caption, not the model's name Contact.
  Contact.Caption = "People";
  const formatter = SysMobileLogFormatter.create();
  const entry = { modelName: "Contact", additionalData };
  // Bob is deliberately another name than Ann, so that a title shows which of the two sources it
  // was taken from.
  expect(formatter.getPrimaryColumnText({ ...entry, primaryDisplayValue: "Bob" })).toBe(title);
  expect(formatter.getSecondaryColumnText({ ...entry, title: "Timeout" })).toContain(start);
});
