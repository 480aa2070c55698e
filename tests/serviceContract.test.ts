/*
 * Runs each clause of the service contract in a real script context, once per platform variant,
 * against one local business server. The server listens before any client starts, since the
 * clauses get its address as an argument.
 */
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, describe, expect, test } from "vitest";
import { businessServer } from "../dev/server/server";
import { ScriptContext, testDevice } from "./scriptContext";
import { serviceContract } from "./serviceContract";

const server = createServer((request, response) =>
  businessServer("contract").serve(request.url ?? "", request, response),
);
let address: string;

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
});
afterAll(() => void server.close());

describe.each(["hybrid", "webkit"])("as the variant %s", (platform) => {
  const device = testDevice();
  let client: ScriptContext;

  beforeAll(async () => {
    const page = `http://127.0.0.1/${device.name}/MobileMainPage.html?platform=${platform}`;
    client = await ScriptContext.start(device, { environment: { address: page } });
    // Resolves when the launcher calls `ready`, so no clause runs before the client is up.
    await client.run(`new Promise((ready) => {
      Quovane.PlatformInitializer.initialize("${platform}");
      Quovane.core.ApplicationLauncherFn(ready);
    })`);
  });
  afterAll(() => device.remove());

  test.each(serviceContract)("$name", async ({ use, expected, inBrowser = expected }) => {
    // The function travels as source text and is compiled in the context, so it can't reach
    // variables or imports from outside itself.
    const answer = await client.run(`(${use})(Quovane, ${JSON.stringify(address)})`);
    expect(JSON.parse(JSON.stringify(answer))).toEqual(platform === "webkit" ? inBrowser : expected);
  });
});
