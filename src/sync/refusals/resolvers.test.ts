/*
 * Sends refusals through the resolver as an export would, and checks both its answers and what the
 * memory keeps of them. One memory object serves the refusals of a test, so their order matters: a
 * later one can change the answer that an earlier one got. Merges, the server's answers and the
 * restoring of deleted records are set up by the tests that need them.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import {
  type Exception,
  ItemNotFoundException,
  NoInternetConnectionException,
  ODataDbOperationException,
  ODataItemNotFoundException,
  ODataSecurityException,
} from "#core/failures/exceptions";
import type { BaseModel } from "#data/models/baseModel";
import { builtInModels, systemModels } from "#data/models/systemModels";
import { applicationConfig } from "#structure/applicationConfig";
import { Store } from "#toolkit/records/store";
import { defineBusinessModels } from "../../../tests/businessModels";
import { installProxies, type ProxyCall } from "../../../tests/dataProxies";
import { LogManager } from "../changeLog/logManager";
import { isCreateRefused, type RefusalMemory } from "./memory";
import { dataExportExceptionResolver, type Resolution } from "./resolvers";

const models = defineBusinessModels();
const proxies = installProxies();
/**
 * Given to the resolver in place of the static ExceptionsData, so nothing that one test has learnt
 * reaches the next.
 */
let memory: RefusalMemory;
beforeEach(() => {
  memory = {};
  const ModelDataImportConfig = [{ Name: "Activity", SyncByParentObjectWithRights: "Contact" }];
  applicationConfig.manifest = { SyncOptions: { ModelDataImportConfig } };
});
afterEach(() => {
  vi.restoreAllMocks();
  builtInModels.DuplicatesHistory.Store = null;
});

/**
 * A cancelled resolution rejects instead of leaving the test to wait. With areMergesRead true,
 * merges count as known whatever the online mode is.
 */
function resolve(Action: string, record: BaseModel, exception: Exception): Promise<Resolution> {
  const logRecord = systemModels.SysMobileLog.create({ Action, ModelName: record.modelName, RecordId: record.getId() });
  return new Promise((callback, cancelled) =>
    dataExportExceptionResolver.resolve({
      ...{ logRecord, record, exception, memory, areMergesRead: true, callback, cancelled },
    }),
  );
}

// The memory keeps the very additionalData object that "a" was answered with. When contact "c" is
// then not found, its entry becomes true and the flag is set on that object, so the earlier answer
// changes after it was given. "b" comes later and gets the flag when its data is kept.
test("the user doesn't hear of the details of a record that is gone, whichever is refused first", async () => {
  const contact = models.Contact.create({ Id: "c" }) as BaseModel;
  const detail = (Id: string) => models.Activity.create({ Id, Contact: "c" }) as BaseModel;
  const before = await resolve("update", detail("a"), ODataSecurityException.create());
  expect(before.additionalData?.isIgnorable).toBeFalsy();
  expect(await resolve("update", contact, ODataItemNotFoundException.create())).toMatchObject({ isNotActual: true });
  const after = await resolve("update", detail("b"), ODataSecurityException.create());
  expect([before, after].map(({ additionalData }) => additionalData?.isIgnorable)).toEqual([true, true]);
});

test("a record that refers to a merged one is sent again with the one that is left", async () => {
  const { DuplicatesHistory } = builtInModels;
  DuplicatesHistory.Store = Store.create({ model: DuplicatesHistory });
  // The history says "OLD" and the activity refers to "old": the match has to hold in spite of the
  // case.
  DuplicatesHistory.Store.add({ OldRecordId: "OLD", NewRecordId: "new" });
  const record = models.Activity.create({ Id: "a", Contact: "old" }) as BaseModel;
  const exception = ODataDbOperationException.create({ message: 'FOREIGN KEY constraint, table "dbo.Contact"' });
  expect(await resolve("update", record, exception)).toMatchObject({ isIgnorable: true, isResolved: true });
  expect(record.getLookupPrimaryColumnValue("Contact")).toBe("new");
  // Its details aren't gone with it: the user hears why one is refused.
  const old = models.Contact.create({ Id: "old" }) as BaseModel;
  // As a merge is known for "old", its entry isn't set to true, which is what would silence "b".
  expect(await resolve("update", old, ODataItemNotFoundException.create())).toMatchObject({ isResolved: true });
  const detail = models.Activity.create({ Id: "b", Contact: "old" }) as BaseModel;
  const refused = await resolve("update", detail, ODataSecurityException.create());
  expect(refused.additionalData?.isIgnorable).toBeFalsy();
});

test.each<[string, (call: ProxyCall) => void, boolean]>([
  ["has it", (call) => call.succeed([models.Account.create({ Id: "a" })]), true],
  ["doesn't have it", (call) => call.succeed(), false],
  ["can't be asked", (call) => call.fail(NoInternetConnectionException.create()), false],
])("a doubtful key counts as made when the server %s", async (_, now, isIgnorable) => {
  proxies.answers.now = now;
  const record = models.Account.create({ Id: "a" }) as BaseModel;
  const resolution = await resolve("create", record, ODataDbOperationException.create({ message: "23505" }));
  expect(resolution).toMatchObject({ isIgnorable });
  // What refers to a new record that isn't there has to wait for it.
  expect(isCreateRefused(memory, "a")).toBe(!isIgnorable);
});

test("a refused delete is undone here, or stays", async () => {
  const record = models.Account.create({ Id: "a" }) as BaseModel;
  const restore = vi.spyOn(LogManager.prototype, "restoreRecord").mockImplementation(({ success }) => success?.());
  expect((await resolve("delete", record, ODataSecurityException.create())).isIgnorable).toBe(true);
  // Now the restoring itself fails, and exceptionType names that failure, not the refusal by
  // rights.
  restore.mockImplementation(({ failure }) => failure?.(ItemNotFoundException.create()));
  expect(await resolve("delete", record, ODataSecurityException.create())).toEqual({
    isIgnorable: false,
    additionalData: { exceptionType: "Quovane.ItemNotFoundException" },
  });
  // A lost connection says nothing of the record.
  expect(await resolve("delete", record, NoInternetConnectionException.create())).toEqual({ isIgnorable: false });
});
