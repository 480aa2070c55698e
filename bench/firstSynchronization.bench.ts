/*
 * Times a client's first synchronization against a demo company enlarged to 100,000 contacts, then
 * counts the contacts in the device's database to make sure that they arrived.
 */
import { expect, test } from "vitest";
import { openDatabase } from "../dev/host/services/database";
import { company } from "../dev/server/company";
import { SynchronizingClient } from "../tests/synchronizingClient";
import { crowd } from "./crowd";

const count = 100_000;

test("a first synchronization with 100,000 contacts", async () => {
  const [ann] = company.users;
  const users = Array.from(company.rows({ seed: 1, size: "small", now: new Date() })).find(
    ([model]) => model === "SysAdminUnit",
  );
  // The contact belonging to the first user's account becomes the owner of the added contacts;
  // without such a row the owner is null.
  const Owner = users?.[1].find(({ Id }) => Id === ann?.id)?.["Contact"] ?? null;
  const client = await SynchronizingClient.start(crowd(count, { Owner, Photo: null }));
  // The server has its records already.
  client.controls.snapshot();
  const started = performance.now();
  expect(await client.synchronize()).toMatchObject({ end: "success" });
  const time = (performance.now() - started) / 1000;
  const requests = client.controls.requests.read().length;
  const database = openDatabase(client.device.files);
  const { contacts } = database.prepare("SELECT count(*) AS contacts FROM [Contact]").get() as { contacts: number };
  database.close();
  console.log(
    `100,000 contacts synchronized the first time: ${time.toFixed(0)} s with ${requests} requests (goal: 40 s)`,
  );
  await client.close();
  // More than 98,000 must have arrived.
  expect(contacts).toBeGreaterThan(count * 0.98);
  expect(time).toBeLessThan(80);
});
