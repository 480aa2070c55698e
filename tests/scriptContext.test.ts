/*
 * Two contexts start on one device, each with its own globals, and both open its database; one
 * writes and is killed, the other reads what is left.
 */
import { afterEach, expect, test } from "vitest";
import { ScriptContext, testDevice } from "./scriptContext";

const device = testDevice();
afterEach(() => device.remove());

test("contexts run side by side on one device, and what a killed one had open is gone", async () => {
  const [main, background] = [await ScriptContext.start(device), await ScriptContext.start(device)];
  expect(main.Quovane.Evented).not.toBe(background.Quovane.Evented);
  const ask = (context: ScriptContext, action: string, texts?: string[]) =>
    new Promise((resolve, reject) => {
      const args = texts ? [null, texts] : [null];
      context.run("QVEnvironment").callHost(resolve, reject, "QVDBEnginePlugin", action, args);
    });
  for (const context of [main, background]) await ask(context, "openDatabase");
  await ask(main, "executeBatchChange", ["CREATE TABLE t (a)", "INSERT INTO t VALUES (1)"]);
  // The first insert is valid, but the second names a missing table and fails the batch, so row 2
  // must be gone too: the select below finds only 1.
  const failing = ask(main, "executeBatchChange", ["INSERT INTO t VALUES (2)", "INSERT INTO nowhere VALUES (1)"]);
  await expect(failing).rejects.toMatchObject({ message: expect.stringContaining("nowhere") });
  main.kill();
  const rows = (await ask(background, "executeBatchSelect", ["SELECT a FROM t"])) as object;
  expect(JSON.stringify(rows)).toBe('[{"rows":[{"a":1}]}]');
  // The rows are an array, so two steps up its prototypes lead to the context's own
  // `Object.prototype`, not this file's.
  expect(background.run("Object.prototype")).toBe(Object.getPrototypeOf(rows && Object.getPrototypeOf(rows)));
});
