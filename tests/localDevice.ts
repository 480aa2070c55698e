/*
 * Lets a test run the client's database code in its own script context against a test device.
 * Connecting replaces the environment's host calls and fetch with ones that go to that device, and
 * only then sets up the database manager. Statements then go through the shared executor, so a
 * test connects before it runs any, and closes at the end to put the environment back.
 */
import { DatabaseHelper } from "#database/engine/databaseHelper";
import type { StatementResult } from "#database/executor";
import { dbExecutor } from "#database/executor";
import { replaceEnvironment } from "#toolkit/environment";
import { fetchWith } from "../dev/host/cookies";
import type { LoggedCall } from "../dev/host/device";
import { testDevice } from "./scriptContext";
import "#database/engine/browserManager";
import "#database/engine/nativeManager";

type Callback = ((value?: unknown) => void) | null | undefined;

/** A device of its own for the tests of one file, with the client in this very script context. */
export function connectDevice(platform: "hybrid" | "webkit" = "hybrid") {
  const device = testDevice();
  // Success and failure callbacks by call id. An entry is taken out when its answer arrives, so a
  // call is answered at most once.
  const waiting = new Map<number, [Callback, Callback]>();
  let count = 0;
  const page = device.connect("Test", (message) => {
    if (!("id" in message)) return;
    const [success, failure] = waiting.get(message.id) ?? [];
    waiting.delete(message.id);
    // Waits for a later turn of the event loop, so that a callback doesn't run inside the device's
    // message handler.
    setImmediate(() => ("failure" in message ? failure?.(message.failure) : success?.(message.value)));
  });
  const restore = replaceEnvironment({
    callHost: (success, failure, service, action, args) => {
      waiting.set(++count, [success, failure]);
      void page.call({ id: count, service, action, args: args as unknown[] });
    },
    fetch: (address, request) => fetchWith(device.cookies, address, request),
  });
  DatabaseHelper.initializeManager(platform);
  return {
    device,
    /** The calls of the database engine that ran statements, each with its texts. */
    batches: () => device.calls.filter(isBatch).map((call) => call.args[1] as string[]),
    forgetCalls: () => device.calls.splice(0),
    async close() {
      // The database closes while the replaced environment and the device are still there to serve
      // the call.
      await new Promise<void>((success) => DatabaseHelper.closeDatabase({ success }));
      restore();
      device.remove();
    },
  };
}

const isBatch = (call: LoggedCall) => call.action.startsWith("executeBatch");

/** Runs statements as one transaction; answers the rows of each. */
export function runSql(...sqls: string[]): Promise<object[][]> {
  return new Promise((resolve, failure) => {
    const success = (results: StatementResult[]) =>
      resolve(results.map(({ rows }) => Array.from({ length: rows.length }, (_, index) => rows.item(index))));
    dbExecutor.executeSql({ sqls, success, failure, disableLog: true });
  });
}
