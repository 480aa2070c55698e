/*
 * Hands the callers of the address book to the QVCallerId plugin and asks whether caller
 * identification is switched on.
 */
import type { Caller } from "#device/facades/callerId";
import { callPlugin } from "#device/plugins/bridge";
import { type Answers, answer } from "#toolkit/answer";
import { define } from "#toolkit/classes/define";
import { pluginException } from "./pluginCall";

async function call<T>(method: string, ...args: unknown[]): Promise<T> {
  try {
    return await callPlugin<T>("QVCallerId", method, ...args);
  } catch {
    // The native reason is left out, with null in its place; the exception tells just which method
    // failed.
    throw pluginException("CallerId", method, null);
  }
}

define("Quovane.HybridCallerIdManager", {
  singleton: true,

  updateAddressBook({ data, ...answers }: Answers & { data?: readonly Caller[] | object }): void {
    answer(answers, async () => {
      await call("updateAddressBook", data);
      return [];
    });
  },

  isCallerIdEnabled(config: Answers<[boolean]>): void {
    answer(config, async () => [await call<boolean>("isCallerIdEnabled")]);
  },
});
