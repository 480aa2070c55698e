/*
 * Checks the callbacks of opening files against a scripted native client: a missing file reports
 * its failure, a plain open reports the return once, and an explicit open also passes on the data
 * of the device. The steps share one `heard` list, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { type Client, type Script, scriptClient } from "../../../tests/contracts/client";

let client: Client;
beforeAll(async () => {
  client = await scriptClient("native");
});
afterAll(() => client.close());

test("a file opens in another application, and its opener hears once that the user is back", async () => {
  await client.run(async () => {
    const { Quovane } = globalThis as Script;
    Quovane.PlatformInitializer.initialize("hybrid");
    Quovane.ApplicationEventObserver.init();
    await Quovane.File.create({ name: "plan.pdf" });
    const heard: unknown[] = [];
    const open = (config: object) =>
      new Promise<void>((done) =>
        Quovane.FileIntent.open({
          ...config,
          close: (...data: unknown[]) => heard.push(["closed", ...data]),
          success: () => done(),
          // A failure resolves the promise too; it is told apart only by what it leaves in
          // `heard`.
          failure: (exception: Script) => done(void heard.push(exception.errorInfo)),
        }),
      );
    Object.assign(globalThis, { heard, open });
    await open({ path: "missing.pdf" });
  });
  // The failed open must have left no callback behind: this return adds nothing to `heard`.
  for (const name of ["pause", "resume"]) await client.control("event", name);
  await client.run(async () => {
    const { open } = globalThis as Script;
    await open({ path: "plan.pdf" });
    await open({ path: "plan.pdf", packageName: "reader", className: "Main" });
  });
  const heard = () => client.run(() => (globalThis as Script).heard);
  // Two returns give one "closed", because the first resume takes the callback away.
  for (const name of ["pause", "resume", "pause", "resume"]) await client.control("event", name);
  await client.control("emit", "QVFileIntent", "setCloseCallback", "page 3");
  await expect.poll(heard).toEqual(["The file does not exist", ["closed"], ["closed", "page 3"]]);
});
