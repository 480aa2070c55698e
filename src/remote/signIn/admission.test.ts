import { existsSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { afterEach, beforeEach, expect, test } from "vitest";
import { password } from "../../../dev/server/servers";
import { id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { signInAs } from "../../../tests/signInAs";
import { SynchronizingClient } from "../../../tests/synchronizingClient";

let client: SynchronizingClient;
beforeEach(async () => {
  client = await SynchronizingClient.start();
  await client.synchronize();
});
afterEach(() => client.close());

/** Types a name and a password on the page, and answers the question that may follow; tells what came of it. */
const type = (name: string, answer: "yes" | "no" = "yes") => client.call(signInAs, { name, password }, answer);

/** What the device has stored of its user, and how many records. */
const stored = () =>
  client.call(async ({ DBExecutor }: any) => {
    const read = async (sql: string) => {
      const [{ rows }] = await new Promise<any>((success) => DBExecutor.executeSql({ sqls: [sql], success }));
      return rows.item(0);
    };
    return {
      ...(await read("SELECT [Login], [ApplicationRevision], [LastSyncDate] FROM [SysMobileApplicationSettings]")),
      ...(await read("SELECT COUNT(*) AS contacts FROM [Contact]")),
      ...(await read("SELECT COUNT(*) AS waiting FROM [SysMobileLog]")),
    };
  });

test("a slip in the name or the password changes nothing on the device, and the same user may write the name otherwise", async () => {
  const before = await stored();
  expect(await type("anne")).toEqual(["AuthenticationException"]);
  client.device.settings.connection = "none";
  expect(await type("ben")).toEqual(["NoInternetConnectionException"]);
  client.device.settings.connection = "wifi";
  expect(await stored()).toEqual(before);
  expect(await type("Ann")).toEqual(["success"]);
  expect(await stored()).toEqual({ ...before, Login: "Ann" });
});

test("another user takes the device over only with leave to drop what waits there; nothing is sent in the wrong name", async () => {
  const before = await stored();
  const file = join(client.device.files, "Pellium700", "Downloads", "offer.txt");
  writeFileSync(file, "An offer");
  await client.do({ model: "Contact", id: id(2), values: { Name: "by Ann" } });
  for (const body of ["<html>Sign in to the network", { error: "Too many requests" }]) {
    client.controls.rule({ match: { path: "getSystemInfo" }, do: { status: 200, body } });
    expect(await type("ben")).toEqual(["ServerNotReachableException"]);
  }
  expect(await type("ben", "no")).toEqual(["asked", "cancelled"]);
  expect(await stored()).toEqual({ ...before, waiting: 1 });
  expect(existsSync(file)).toBe(true);
  const failure = { message: "database is locked" };
  client.device.answer("QVDBEnginePlugin", "executeBatchChange", { failure, times: 1 });
  expect(await type("ben")).toEqual(["asked", "SqlException"]);
  const isSignedIn = ({ AuthService }: any) => new Promise((success) => AuthService.getIsAuthorized({ success }));
  expect([await stored(), await client.call(isSignedIn)]).toEqual([{ ...before, waiting: 1 }, false]);

  await client.call(({ CallerId }: any) => {
    CallerId.isSupported = () => true;
    CallerId.Manager = { updateAddressBook: ({ data, success }: any) => success(Object.assign(CallerId, { data })) };
  });
  expect(await type("ben")).toEqual(["asked", "LoginPage.html#autosync", "cancelled"]);
  expect(await client.call(({ CallerId }: any) => CallerId.data)).toEqual({});
  expect(await stored()).toEqual({ ...before, Login: "ben", LastSyncDate: null, contacts: 0, waiting: 0 });
  expect(existsSync(file)).toBe(false);
  expect((await client.synchronize()).end).toBe("success");
  expect((await client.read("here"))[id(2)]).toEqual((await client.read("at the server"))[id(2)]);
});

/** The server tells who its users are, or leaves that out. */
function nameUsers(isNamed: boolean): void {
  for (const { name, id } of smallCompany.users) {
    client.controls.user({ account: name, values: { UserId: isNamed ? id : null } });
  }
}

test("where the server names no users, the names that they type decide; once it does, nobody's work is lost", async () => {
  nameUsers(false);
  await client.do({ model: "Contact", id: id(2), values: { Name: "by Ann" } });
  expect(await type("ANN")).toEqual(["success"]);
  expect(await type("ben", "no")).toEqual(["asked", "cancelled"]);
  await client.call(({ DBExecutor }: any) => {
    const sqls = ["DELETE FROM [SysMobileData] WHERE [Key] = 'ChangesOf'"];
    return new Promise((success) => DBExecutor.executeSql({ sqls, success: () => success(null) }));
  });
  expect(await type("ben", "no")).toEqual(["asked", "cancelled"]);
  expect(await type("ben")).toEqual(["asked", "LoginPage.html#autosync", "cancelled"]);
  expect((await client.synchronize()).end).toBe("success");
  const name = async () => (await client.read("at the server"))[id(2)]?.["Name"];
  expect(await name()).not.toBe("by Ann");
  await client.do({ model: "Contact", id: id(2), values: { Name: "by Ben" } });
  nameUsers(true);
  expect(await client.synchronize()).toMatchObject({ end: "success", result: false });
  expect(await name()).toBe("by Ben");
});

test("where nothing is typed, nobody has signed in if the server names its user no longer", async () => {
  const signIn = () =>
    client.call((Quovane: any) => {
      const open = ({ authorized }: any) => authorized();
      const logout = ({ unauthorized }: any) => unauthorized();
      Object.assign(Quovane.ExternalLoginPage, { open, logout, close: () => {} });
      Quovane.LoginManager.initialize({ type: "Federated" });
      return new Promise((resolve) => {
        const failure = (exception: any) => resolve(exception.self.name);
        Quovane.LoginManager.login({ success: () => resolve("success"), failure });
      });
    });
  expect([await signIn(), (await client.synchronize()).end]).toEqual(["success", "success"]);
  nameUsers(false);
  expect(await client.synchronize()).toMatchObject({ end: "failure", result: "AuthenticationException" });
  expect(await signIn()).toBe("AuthenticationException");
});
