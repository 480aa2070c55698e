import { afterAll, afterEach, beforeAll, beforeEach, expect, test } from "vitest";
import { id } from "../../dev/server/tests/smallCompany";
import type { Name } from "./company";
import { History } from "./history";
import { synchronize } from "./synchronization";
import { findFaults } from "./verdict";
import { write } from "./work";
import { Beginning, type World } from "./world";

// What simulations have found, each as short as it can be told.

let beginning: Beginning;
let world: World;
let history: History;
beforeAll(async () => {
  beginning = await Beginning.make();
});
beforeEach(async () => {
  world = await beginning.start("story", false);
  history = new History(beginning.started.server);
});
afterEach(() => world.close());
afterAll(() => beginning.remove());

/** Does what the user does: without values the record is deleted. */
async function work(model: Name, number: number, values: Record<string, string | null> | null, isNew = false) {
  const done = await world.call(write, [{ model, id: id(number), values, isNew }]);
  for (const deed of done as Parameters<History["add"]>[0][]) history.add(deed);
}

async function expectAgreement(): Promise<void> {
  for (let left = 2; left > 0; left--) expect(await world.call(synchronize, {})).toEqual(["success"]);
  expect(await findFaults(world, history)).toEqual([]);
}

test("what was deleted and made anew reaches the server, though the clock was set back in between", async () => {
  await work("Activity", 201, null);
  world.skew = -3_600_000;
  await work("Activity", 201, { Title: "Anew" }, true);
  await expectAgreement();
});

/** Has something happen when the first request of the kind comes. */
function once(path: string, happen: () => Promise<unknown>): void {
  world.network.watch = async ({ address }) => {
    if (!decodeURIComponent(address).includes(path)) return undefined;
    world.network.watch = async () => undefined;
    await happen();
  };
}

test("details of a record that the user deletes while they are imported go with it", async () => {
  const { controls } = beginning.started.server;
  const detail = { model: "ContactCommunication", id: id(402) };
  controls.row({ ...detail, values: { Number: "1", Contact: id(3) } });
  once("ContactCommunicationCollection?", () => work("Contact", 3, null));
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  await expectAgreement();
});

test("what the user did before their own contact was merged reaches the server", async () => {
  await work("Activity", 250, { Title: "New" }, true);
  beginning.started.server.controls.merge({ model: "Contact", oldId: id(1), newId: id(4) });
  await expectAgreement();
  expect(world.rows("SELECT * FROM [SysMobileLog]")).toEqual([]);
});

test("a new record that has to wait follows the one to which it refers when that is merged", async () => {
  const { controls } = beginning.started.server;
  await work("Activity", 250, { Title: "New", Contact: id(3) }, true);
  controls.rights({ model: "Activity", write: false });
  controls.merge({ model: "Contact", oldId: id(3), newId: id(1) });
  controls.merge({ model: "Contact", oldId: id(1), newId: id(4) });
  expect(await world.call(synchronize, {})).toEqual(["success"]);
  controls.rights({ model: "Activity", write: true });
  await expectAgreement();
  expect(world.rows(`SELECT [ContactId] FROM [Activity] WHERE [Id] = '${id(250)}'`)).toEqual([{ ContactId: id(4) }]);
});

test("a record that the user has deleted and made anew keeps its details, though others have merged the old one", async () => {
  await work("Contact", 3, null);
  await work("Contact", 3, { Name: "Anew" }, true);
  await work("ContactCommunication", 450, { Number: "1", Contact: id(3) }, true);
  beginning.started.server.controls.merge({ model: "Contact", oldId: id(3), newId: id(1) });
  await expectAgreement();
});

test("a record that the user makes anew during an export stays, though the server knows nothing of the old one", async () => {
  // This server is told of each change by itself.
  beginning.started.server.controls.version({ version: "7.10.2" });
  await work("Account", 150, { Name: "New" }, true);
  await work("Contact", 10_250, { Name: "New", Owner: id(2) }, true);
  await work("Activity", 251, { Title: "New" }, true);
  once("AccountCollection", async () => {
    await work("Contact", 10_250, null);
    once("ActivityCollection", () => work("Contact", 10_250, { Name: "Anew", Owner: id(2) }, true));
  });
  await expectAgreement();
});

test("a record that the user makes anew and deletes again, while its delete is refused, is asked for again", async () => {
  await work("Account", 101, null);
  once("$batch", async () => {
    await work("Account", 101, { Name: "Anew" }, true);
    once("AccountCollection", () => work("Account", 101, null));
  });
  await expectAgreement();
});
