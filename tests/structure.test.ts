/*
 * Tells the structure story to clients in Node.js against a server of their own, and checks what
 * bare model names mean to scripts. Server, device and client are made anew for each test. The
 * story reaches whichever client the shared variable holds, so a restart must replace it there.
 */
import { afterEach, beforeEach, expect, test } from "vitest";
import { type StartedServer, startServer } from "../dev/server/servers";
import { callClient, startClient } from "./offlineClient";
import { startOnline } from "./onlineClient";
import { type ScriptContext, testDevice } from "./scriptContext";
import { tellStructureStory } from "./structureStory";

let server: StartedServer;
let device: ReturnType<typeof testDevice>;
let client: ScriptContext;
beforeEach(async () => {
  server = await startServer();
  device = testDevice();
  client = await startOnline(device, server);
});
afterEach(async () => {
  client.kill();
  device.remove();
  await server.close();
});

test("an application whose structure changes and is given up, in Node.js", async () => {
  await tellStructureStory({
    call: (use, ...args) => callClient(client, use, ...args),
    async restart() {
      client.kill();
      client = await startClient(device);
    },
    control: (name, body) => fetch(`${server.address}__dev/${name}`, { method: "POST", body: JSON.stringify(body) }),
  });
  // Looks only at the client of the last restart.
  expect(client.uncaught).toEqual([]);
});

test("a model is there under its bare name, unless that is taken, and scripts may use the name for something else", () => {
  const define = (name: string) => client.run(`Quovane.defineModel({ name: "${name}", columns: [] })`);
  for (const name of ["Deal", "Deal", "Contact", "Event"]) define(name);
  // "Deal" was defined twice and must still lead to its model, while `Event` must remain the class
  // with `preventDefault`.
  const found = client.run("const Contact = 'somebody'; [Deal, Contact, typeof Event.prototype.preventDefault]");
  expect(found).toEqual([client.Quovane.getModelClass("Deal"), "somebody", "function"]);
});
