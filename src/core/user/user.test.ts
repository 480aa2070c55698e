/*
 * Tests what is kept about the user and the server, and the technical report made from it. The
 * secret store and the settings manager are small objects that the tests enter in the registry, so
 * writes and loads can be observed and steered. The user info is one shared object, cleared before
 * each test, though developer mode outlasts that.
 */
import { beforeEach, expect, test } from "vitest";
import { Exception } from "#core/failures/exception";
import { enter, root } from "#toolkit/classes/registry";
import { currentUserInfo, type SettingsRecord } from "./currentUserInfo";
import { serverInfo } from "./serverInfo";
import { systemInfo, type TechDataConfig } from "./systemInfo";

const entries: Record<string, unknown> = {};
// Writes land in the one `entries` object, which therefore shows the latest value under each name.
enter({ write: (name: string, value: unknown) => Object.assign(entries, { [name]: value }) }, [
  "Quovane.core.SecretStore",
]);

/**
 * A column that isn't given reads undefined, and only the listed ones count as modified.
 */
const recordOf = (values: Record<string, unknown>, modified: string[] = []): SettingsRecord => ({
  get: (column) => values[column],
  isModified: (column) => modified.includes(column),
});

beforeEach(() => currentUserInfo.clear());

test("passwords that are set go to the protected storage, those of a record come from there, and no save has any", () => {
  currentUserInfo.saveFromRecord(recordOf({ Login: "ann", Password: "p", IsDevMode: true }));
  currentUserInfo.clientCertificatePassword = "c";
  // The record's password can be read but isn't written to the storage, whereas the one set
  // directly is.
  expect([currentUserInfo.password, entries]).toEqual(["p", { Password: null, ClientCertificatePassword: "c" }]);
  const data = currentUserInfo.getData();
  // Changes whenever a column is added to the saved data or taken from it.
  expect(Object.keys(data)).toHaveLength(28);
  // Looks through names and values at once, as both are in the JSON.
  expect(JSON.stringify(data)).not.toContain("Password");
  // A record without a password leaves the one already held.
  currentUserInfo.saveFromRecord(recordOf({ Login: "ann" }));
  expect(currentUserInfo.password).toBe("p");
  currentUserInfo.clearUserData();
  expect([currentUserInfo.password, entries]).toEqual([null, { Password: null, ClientCertificatePassword: null }]);
});

test("clearing keeps developer mode, and clearing the user keeps the server", () => {
  Object.assign(currentUserInfo, { serverUrl: "http://x", workspaceId: "1;Main", login: "ann", isDevMode: true });
  currentUserInfo.clearUserData();
  const { serverUrl, workspaceId, login, isDevMode } = currentUserInfo;
  expect([serverUrl, workspaceId, login, isDevMode]).toEqual(["http://x", "1;Main", null, true]);
  currentUserInfo.clear();
  expect([currentUserInfo.serverUrl, currentUserInfo.workspaceId, currentUserInfo.isDevMode]).toEqual(["", null, true]);
});

test("only the modified columns are taken over when asked", () => {
  currentUserInfo.accountId = "a";
  // The last argument limits the copy to modified columns, so the "b" of `AccountId` is passed
  // over.
  currentUserInfo.saveFromRecord(recordOf({ ContactId: "c", AccountId: "b" }, ["ContactId"]), true);
  expect([currentUserInfo.contactId, currentUserInfo.accountId]).toEqual(["c", "a"]);
  Object.assign(currentUserInfo, { applicationRevision: 4, newApplicationRevision: 5 });
  expect(currentUserInfo.getCurrentRevision()).toBe(5);
  // Without that argument the whole record counts: missing columns reset their fields, including
  // the developer mode that the test before left on.
  currentUserInfo.saveFromRecord(recordOf({ ServerUrl: null }));
  expect([currentUserInfo.serverUrl, currentUserInfo.isDevMode, currentUserInfo.login]).toEqual(["", false, null]);
});

test("the workspace's number comes from its path", () => {
  const after = (stored: string | null, path: string) => {
    currentUserInfo.workspaceId = stored;
    currentUserInfo.setWorkspaceIdByPath(path);
    return currentUserInfo.workspaceId;
  };
  // Another number in the path drops the stored name, the same number keeps it, an empty path
  // changes nothing, and a path without a number leaves only the separator.
  expect([after("0;Default", "/12"), after("12;Main", "/12"), after("0;Default", ""), after(null, "/a/")]).toEqual([
    "12;",
    "12;Main",
    "0;Default",
    ";",
  ]);
});

test("product information is JSON or an older plain text", () => {
  const read = (text: string) => {
    serverInfo.initialize(text);
    return [serverInfo.ProductName, serverInfo.CustomerId, serverInfo.Version?.value];
  };
  const json = (Major: number) =>
    JSON.stringify({ ProductName: "Pellium", Version: { Major, Minor: 18, Build: 1, Revision: 2 } });
  expect(read(json(7))).toEqual(["Pellium", "", "7.18.1.2"]);
  // A major version of 0 reads as 100.
  expect(read(json(0))).toEqual(["Pellium", "", "100.18.1.2"]);
  // The product name runs up to the bracket and keeps the space before it.
  expect(read("Pellium (7.8.0.1234) CustomerID = 77")).toEqual(["Pellium ", "77", "7.8.0.1234"]);
  // Read last, so it also shows that nothing of the earlier texts lingers.
  expect(read("")).toEqual(["", "", ""]);
});

/**
 * Resolves with what the callback receives; the promise of `getTechData` itself isn't awaited.
 */
const techData = (config: TechDataConfig) => new Promise((callback) => systemInfo.getTechData({ ...config, callback }));

test("technical data as lines and as a record", async () => {
  root.SysSettings = { RunMobileSyncInService: "true" };
  serverInfo.initialize(
    JSON.stringify({
      ProductName: "Pellium",
      ProductEdition: "Sales",
      Version: { Major: 7, Minor: 18, Build: 1, Revision: 2 },
    }),
  );
  const row = recordOf({ ServerUrl: "HTTP://Host", ContactId: "c", ProductInfo: "raw" });
  // Kept in a variable because its `load` is exchanged below for one that fails.
  const manager = { load: ({ success }: any) => success(row) };
  enter(manager, ["Quovane.MobileSettingsManager"]);
  // Compares the whole text, which fixes the order of the lines as well as "null" for missing
  // columns.
  expect(await techData({})).toBe(
    "Platform: Browser\nResolution: 0x0\nSyncInService: true\nBackgroundSyncMode: null\nServerUrl: HTTP://Host\n" +
      "ContactId: c\nCultureName: null\nApplicationRevision: null\nWorkplaceCode: null\nProductInfo: raw\n",
  );
  expect(await techData({ returnAsObject: true, addExtraData: true })).toMatchObject({
    IsDevMode: false,
    ServerUrl: "http://host",
    ProductInfo: "pellium sales",
    ProductMajorVersion: "7.18",
    ProductVersion: "7.18.1.2",
  });
  manager.load = ({ failure }: any) => failure(Exception.create({ message: "No row today" }));
  // The two breaks in a row are the empty line before the exception.
  expect(await techData({})).toMatch(/BackgroundSyncMode: null\n\n[\s\S]*No row today/);
  expect(await techData({ returnAsObject: true })).toMatchObject({
    innerException: expect.stringContaining("No row today"),
  });
});
