import { expect, test } from "vitest";
import { startServer } from "../dev/server/servers";
import { callClient, startClient } from "./offlineClient";
import { startOnline } from "./onlineClient";
import { testDevice } from "./scriptContext";
import { tellStructureStory } from "./structureStory";

test("an application's structure is downloaded, changes under its user's hands and is given up, in Node.js", async () => {
  const server = await startServer();
  const device = testDevice();
  let client = await startOnline(device, server);
  await tellStructureStory({
    call: (use, ...args) => callClient(client, use, ...args),
    async restart() {
      client.kill();
      client = await startClient(device);
    },
    control: (name, body) => fetch(`${server.address}__dev/${name}`, { method: "POST", body: JSON.stringify(body) }),
  });
  expect(client.uncaught).toEqual([]);
  client.kill();
  device.remove();
  await server.close();
});
