/*
 * Runs the push token's registration, and the store of merged records, against a test device and a
 * test server that are started once and shared by both tests. The steps of the first test build on
 * each other: the row at the server and the token noted on the device are what the next step
 * starts from. saveToken gives back nothing to wait for, so its effect is polled for, while
 * eraseToken is awaited through its answers.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { ODataSecurityException } from "#core/failures/exceptions";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { builtInModels, systemModels } from "#data/models/systemModels";
import { DuplicatesHistoryStore } from "#data/stores/duplicatesHistoryStore";
import { systemData } from "#database/local/systemData";
import { applicationStructureInitializer } from "#database/schema/systemTables";
import { pushNotification } from "#device/facades/pushNotification";
import { promised } from "#toolkit/answer";
import { company } from "../../../dev/server/company";
import { connectServer } from "../../../tests/businessServer";
import { connectDevice } from "../../../tests/localDevice";
import { pushToken } from "./pushToken";
import "#database/proxy/sqlProxy";
import "#remote/entityData/odataProxy";

let device: ReturnType<typeof connectDevice>;
let server: Awaited<ReturnType<typeof connectServer>>;
beforeAll(async () => {
  device = connectDevice();
  server = await connectServer();
  await applicationStructureInitializer.initSystemTables(Object.values(systemModels));
});
afterAll(async () => {
  await server.close();
  await device.close();
});

const [ann, ben] = company.users.map(({ id }) => id) as [string, string];
/**
 * Asks without a user, so a row that belongs to anybody shows. An empty list may also stand for a
 * failed read.
 */
const rows = () =>
  new Promise<unknown[]>((callback) =>
    pushToken.findToken({
      token: "t1",
      callback: (rows) => callback(rows.map((row) => row.getLookupPrimaryColumnValue("SysAdminUnit"))),
    }),
  );
const requests = () => server.server.controls.log().filter(({ address }) => address.includes("PushNotificationToken"));

test("the server knows by which token it reaches a user, until the user signs out", async () => {
  const erase = () => promised<void>((answers) => pushToken.eraseToken(answers));
  await erase();
  expect(requests()).toEqual([]);
  pushNotification.lastToken = "t1";

  currentUserInfo.userId = ann;
  pushToken.saveToken("t1");
  // This call waits for the first, which adds the row and notes it, then finds token and user
  // noted and stops. Side by side, both could find no row and add one, giving [ann, ann].
  pushToken.saveToken("t1");
  await expect.poll(() => systemData.getValue("PushNotificationToken")).toBe("t1");
  expect(await rows()).toEqual([ann]);

  // Somebody else takes the phone.
  currentUserInfo.userId = ben;
  pushToken.saveToken("t1");
  // The device holds "t1" throughout this step, so only the server's rows can show that the move
  // is done.
  await expect.poll(rows).toEqual([ben]);

  const { length } = requests();
  pushToken.saveToken("t1");
  await systemData.getValue("PushNotificationToken");
  expect(requests()).toHaveLength(length);

  server.server.controls.rights({ model: "PushNotificationToken", read: false });
  // The refused read ends it before the device's note is cleared; the next erase needs that note
  // to find the token.
  await expect(erase()).rejects.toBeInstanceOf(ODataSecurityException);
  server.server.controls.rights({ model: "PushNotificationToken", read: true });
  // The push service hasn't told the token since the page was loaded.
  pushNotification.lastToken = null;
  await erase();
  expect(await rows()).toEqual([]);
  pushToken.saveToken("t1");
  await expect.poll(() => systemData.getValue("PushNotificationToken")).toBe("t1");
  expect(await rows()).toEqual([ben]);

  // What fails is the device's note that the token is gone. That is only logged, and the row at
  // the server is erased all the same.
  const full = { failure: { message: "database or disk is full" }, times: 1 };
  device.device.answer("QVDBEnginePlugin", "executeBatchChange", full);
  await erase();
  expect(await rows()).toEqual([]);
});

test("merged records are known since any time", async () => {
  const [oldId, newId] = ["1", "2"].map((end) => `00000000-0000-4000-8000-00000000000${end}`) as [string, string];
  const { controls } = server.server;
  for (const id of [oldId, newId]) controls.row({ model: "AccountType", id, values: { Name: id } });
  controls.merge({ model: "AccountType", oldId, newId });
  const store = DuplicatesHistoryStore.create();
  const load = () => new Promise<void>((done) => store.load(() => done()));
  await load();
  expect(store.getById(oldId)?.get("NewRecordId")).toBe(newId);
  expect(builtInModels.DuplicatesHistory.Store).toBe(store);
  // A minute from now is later than the merge, so nothing fits, and the load drops the record
  // found before.
  store.since = new Date(Date.now() + 60_000);
  await load();
  expect(store.getCount()).toBe(0);
});
