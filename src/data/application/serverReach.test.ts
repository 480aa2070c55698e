/*
 * Notes a status or an exception with `serverReach`, then asks at once and after the pause whether
 * the server counts as lost. The cases share one module state, but each `note` overwrites it.
 */
import { afterAll, expect, test } from "vitest";
import { ServerNotReachableException, TimeoutException } from "#core/failures/exceptions";
import { TestClock } from "../../../tests/clock";
import { serverReach } from "./serverReach";

const clock = new TestClock();
afterAll(clock.install());

test.each([
  ["a lost connection", 0, undefined, true],
  ["a server that has too much to do", 429, undefined, true],
  ["a network that wants its users to sign in", 511, undefined, true],
  ["a network's own page", null, ServerNotReachableException.create(), true],
  ["no answer in time", undefined, TimeoutException.create(), true],
  ["a refusal", 500, undefined, false],
  ["a success", undefined, undefined, false],
])("after %s the server counts as lost, for a minute: %s, %s", async (_, status, exception, isLost) => {
  serverReach.note(status, exception);
  expect(serverReach.isLost()).toBe(isLost);
  // At 61 000 ms the difference is no longer below the pause of 60 000, so a noted failure has
  // lapsed.
  await clock.advance(61_000);
  expect(serverReach.isLost()).toBe(false);
});
