/*
 * Drives the executor through helper and manager down to the plugin calls of a test device, which
 * records them and can be told to answer differently. Most of what is checked lives in static
 * fields, so state set by one test has to be put back before the next. Several tests run a
 * statement first just to have the database open.
 */
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { logger } from "#core/log/logger";
import { asyncOperationsQueueManager } from "#core/operations/asyncOperation";
import { platform } from "#core/platform/platform";
import { applyTexts } from "#core/texts/texts";
import { TestClock } from "../../tests/clock";
import { connectDevice, runSql } from "../../tests/localDevice";
import { DatabaseHelper } from "./engine/databaseHelper";
import { DBEngine } from "./engine/dbEngine";
import { HybridSqlErrorProvider, WebKitSqlErrorProvider } from "./engine/errorCodes";
import { dbExecutor } from "./executor";

let connection: ReturnType<typeof connectDevice>;
beforeEach(() => {
  // A code without a text here falls back to the general message, so the tests check only these
  // two prefixes.
  applyTexts({
    "Sys.Exception.HybridSqlErrorProvider.SQLITE_ERROR": "SQL error",
    "Sys.Exception.WebKitSqlErrorProvider.CONSTRAINT_ERR": "Constraint",
  });
  vi.spyOn(logger, "error").mockReturnValue();
  vi.spyOn(logger, "logException").mockReturnValue();
  connection = connectDevice();
});
afterEach(async () => {
  vi.restoreAllMocks();
  await connection.close();
  // `destroy` leaves the executor refusing calls, and the browser test swaps the error table;
  // either would carry over into later tests.
  Object.assign(dbExecutor, { IsDestroyed: false, ErrorsProvider: HybridSqlErrorProvider });
  platform.isIOS = false;
});

const actions = () => connection.device.calls.map((call) => call.action);

test("a list of statements is one call, and the first statement decides its kind", async () => {
  await runSql("CREATE TABLE t (a)", "INSERT INTO t VALUES (1)", "INSERT INTO t VALUES (2)");
  expect(await runSql("SELECT a FROM t", "pragma table_info (t)")).toEqual([
    [{ a: 1 }, { a: 2 }],
    [expect.objectContaining({ name: "a" })],
  ]);
  const changed = vi.fn();
  dbExecutor.executeSql({ sqls: ["UPDATE t SET a = 3", "DROP TABLE t"], success: changed });
  // An empty list is answered without a call to the device.
  await runSql();
  await expect.poll(() => changed).toHaveBeenCalledOnce();
  // The update touches the rows 1 and 2, hence 2; dropping the table changes no row.
  expect(changed.mock.calls[0]?.[0]).toMatchObject([{ rowsAffected: 2 }, { rowsAffected: 0 }]);
  expect(actions().slice(0, 4)).toEqual(["getDBPath", "openDatabase", "executeBatchChange", "executeBatchSelect"]);
  expect(DBEngine.getDatabasePath()).toBe("client.db");
});

test("a statement that fails takes the whole list with it", async () => {
  await runSql("CREATE TABLE t (a)");
  const failed = runSql("INSERT INTO t VALUES (1)", "INSERT INTO nowhere VALUES (1)");
  // The phone's manager reports to the transaction only, not to the statement, so no failed SQL is
  // collected and `sqlText` stays empty.
  await expect(failed).rejects.toMatchObject({ message: "SQL error: no such table: nowhere", sqlText: "" });
  expect(logger.logException).toHaveBeenCalledOnce();
  // The first insert was valid, yet its row is gone too.
  expect(await runSql("SELECT a FROM t")).toEqual([[]]);
});

test("the browser variant reaches the same engine, tells which statement failed, and never takes a failure for success", async () => {
  await connection.close();
  connection = connectDevice("webkit");
  dbExecutor.ErrorsProvider = WebKitSqlErrorProvider;
  await runSql("CREATE TABLE t (a PRIMARY KEY)");
  const failed = runSql("INSERT INTO t VALUES (1)", "INSERT INTO t VALUES (1)");
  // The repeated key gives the engine's code 19, which the browser's manager turns into 6, the
  // place of CONSTRAINT_ERR. The executor adds the semicolon when it collects the failed
  // statement.
  await expect(failed).rejects.toMatchObject({
    message: expect.stringMatching(/^Constraint: /),
    sqlText: "INSERT INTO t VALUES (1);",
  });
  // Code 0 has no entry among the browser's codes and becomes 1, and this provider takes any code
  // for a failure, so the call must reject.
  connection.device.answer("QVDBEnginePlugin", "executeBatchChange", { failure: { message: "odd", code: 0 } });
  await expect(runSql("INSERT INTO t VALUES (1)")).rejects.toMatchObject({ message: expect.stringContaining("odd") });
});

test("a database that can't be opened is told; one that can is opened once, and waits for others on iOS", async () => {
  platform.isIOS = true;
  // A missing path doesn't stop the opening: the error expected below comes from `openDatabase`.
  connection.device.answer("QVDBEnginePlugin", "getDBPath", { failure: { message: "no path" }, times: 1 });
  connection.device.answer("QVDBEnginePlugin", "openDatabase", { failure: "no room", times: 1 });
  await expect(runSql("SELECT 1")).rejects.toMatchObject({ message: "no room" });
  await runSql("SELECT 1 AS a");
  await runSql("SELECT 2 AS a");
  expect(connection.batches()).toEqual([["PRAGMA busy_timeout = 5000;"], ["SELECT 1 AS a"], ["SELECT 2 AS a"]]);
  await new Promise<void>((success) => DBEngine.closeDatabase({ success }));
  expect(DatabaseHelper.DB).toBeNull();
  // With nothing open, both calls end in the helper, so the device sees one closing in all.
  for (const none of [undefined, null]) DBEngine.closeDatabase(none);
  expect(actions().filter((action) => action === "closeDatabase")).toHaveLength(1);
});

test("the result of a cancelled call is dropped, but never one about the database itself", async () => {
  // With the database open, the calls below can start before the queue is cancelled.
  await runSql("SELECT 1");
  const [success, cancelled] = [vi.fn(), vi.fn()];
  asyncOperationsQueueManager.startQueue("page");
  dbExecutor.executeSql({ sqls: ["SELECT 1"], success, cancelled, asyncQueueId: "page" });
  dbExecutor.executeSql({ sqls: ["SELECT 1"], success, asyncQueueId: "page", isCancelable: false });
  DBEngine.executePragmaStatement({ sql: ["pragma table_info (t)"], success });
  asyncOperationsQueueManager.cancelQueue("page");
  await runSql("SELECT 1");
  expect(success).toHaveBeenCalledTimes(2);
  expect(cancelled).toHaveBeenCalledOnce();
  expect(dbExecutor.TransactionsCount).toBe(0);
});

test("before the page goes, running transactions are waited for and later calls are refused", async () => {
  // Without an open database the next transaction might not be counted yet, and `destroy` would
  // call back at once.
  await runSql("SELECT 1");
  const warn = vi.spyOn(logger, "warn").mockReturnValue();
  const order: string[] = [];
  dbExecutor.executeSql({ sqls: ["SELECT 1"], success: () => order.push("answer") });
  // `destroy` is called back when the last transaction ends, which is after its `success` has run.
  await new Promise<void>((resolve) => dbExecutor.destroy(resolve));
  order.push("end");
  dbExecutor.executeSql({
    sqls: ["SELECT 1", "SELECT 2"],
    success: () => order.push("late"),
    cancelled: () => order.push("refused"),
  });
  // The 3 is the console and file destinations combined.
  expect(warn).toHaveBeenCalledWith("Cannot execute: SELECT 1,SELECT 2 because DBExecutor is destroyed", 3);
  expect(order).toEqual(["answer", "end", "refused"]);
});

test("a transaction that never ends is waited for ten seconds", async () => {
  await runSql("SELECT 1");
  const clock = new TestClock();
  const restore = clock.install();
  // The batch gets no answer, so its transaction stays counted and only the time limit can end the
  // wait.
  connection.device.answer("QVDBEnginePlugin", "executeBatchSelect", { silent: true, times: 1 });
  dbExecutor.executeSql({ sqls: ["SELECT 1"] });
  const end = vi.fn();
  dbExecutor.destroy(end);
  // One millisecond short of `DestroyTimeoutLimit`.
  await clock.advance(9999);
  expect(end).not.toHaveBeenCalled();
  await clock.advance(1);
  expect(end).toHaveBeenCalledOnce();
  // The silent transaction never lowers the count, and `afterEach` doesn't reset it.
  dbExecutor.TransactionsCount = 0;
  restore();
});

test("every code of an engine has its text", () => {
  const native = HybridSqlErrorProvider.getErrorsCollection();
  // 27 primary codes, ROW and DONE, and 32 extended ones make 61. An extended code is the primary
  // one plus 256 times its place: READ is 10 + 256 = 266, DELETE_NOENT 10 + 23 * 256 = 5898.
  // ROLLBACK is 4 + 2 * 256 = 516 because the dash before it uses up place 1.
  expect([native.getCount(), native.get(266), native.get(5898), native.get(516)]).toEqual([
    61,
    "Sys.Exception.HybridSqlErrorProvider.SQLITE_IOERR_READ",
    "Sys.Exception.HybridSqlErrorProvider.SQLITE_IOERR_DELETE_NOENT",
    "Sys.Exception.HybridSqlErrorProvider.SQLITE_ABORT_ROLLBACK",
  ]);
  expect(WebKitSqlErrorProvider.getErrorsCollection().getCount()).toBe(8);
  // The table is built once and then kept, so the same object comes back.
  expect(HybridSqlErrorProvider.getErrorsCollection()).toBe(native);
});
