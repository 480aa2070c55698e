/*
 * Runs the client in a scripted environment and checks what reaches the device's file system and
 * what comes back. Each test starts a client, acts inside it with `run`, and uses `control` to
 * read recorded calls or to prepare an answer.
 */
import { expect, test } from "vitest";
import { type Script, scriptClient } from "../../../tests/contracts/client";

test("on iOS the device's backups leave out every file that the client makes", async () => {
  const client = await scriptClient("native", { userAgent: "Mozilla/5.0 (iPhone; CPU iPhone OS 17_0 like Mac OS X)" });
  await client.run(async () => {
    const { File } = (globalThis as Script).Quovane;
    // `null` counts as having no callbacks, so there is a promise to await.
    await (await File.create({ name: "made.txt" })).makeNonSyncable(null);
    await new Promise((success, failure) => File.makeNonSyncable({ name: "made.txt", success, failure }));
  });
  const calls = await client.control<{ args: unknown[] }[]>("calls", "QVFileSystem", "setMetadata");
  const marked = ["persistent", "/made.txt", { "com.apple.MobileBackup": 1 }];
  // One mark each comes from `create`, the instance method and the static one.
  expect(calls.map(({ args }) => args)).toEqual([marked, marked, marked]);
  await client.close();
});

test("a browser that grants no room fails every request for a file or folder", async () => {
  const client = await scriptClient("browser");
  // The refusal must be in place before the first request for room.
  await client.control("answer", "QVFileSystem", "requestQuota", { failure: { name: "QuotaExceededError" } });
  const codes = await client.run(async () => {
    const { Quovane } = globalThis as Script;
    Quovane.PlatformInitializer.initialize("webkit");
    const code = (type: Script, operation: string) =>
      new Promise((resolve) =>
        type[operation]({ name: "a", failure: ({ innerException }: Script) => resolve(innerException.code) }),
      );
    return [await code(Quovane.File, "create"), await code(Quovane.Directory, "open")];
  });
  // A refusal stores no grant, so the second operation asks again and gets the same code.
  expect(codes).toEqual([10, 10]);
  await client.close();
});
