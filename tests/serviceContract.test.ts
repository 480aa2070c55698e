import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, expect, test } from "vitest";
import { businessServer } from "../dev/server/server";
import { ScriptContext, testDevice } from "./scriptContext";
import { serviceContract } from "./serviceContract";

const device = testDevice();
const server = createServer((request, response) =>
  businessServer("contract").serve(request.url ?? "", request, response),
);
let client: ScriptContext;
let address: string;

beforeAll(async () => {
  await new Promise<void>((resolve) => server.listen(0, "127.0.0.1", resolve));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}/`;
  client = await ScriptContext.start(device);
  await client.run(`new Promise((ready) => {
    Quovane.PlatformInitializer.initialize("hybrid");
    Quovane.core.ApplicationLauncherFn(ready);
  })`);
});
afterAll(() => {
  device.remove();
  server.close();
});

test.each(serviceContract)("$name", async ({ use, expected }) => {
  const answer = await client.run(`(${use})(Quovane, ${JSON.stringify(address)})`);
  expect(JSON.parse(JSON.stringify(answer))).toEqual(expected);
});
