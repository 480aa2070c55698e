/*
 * Tests the controls that make the development server misbehave or change on demand, from single
 * requests to rights, time and structure. One server with the small company serves all tests; they
 * change it through `controls` and look at the outcome mainly through requests of a signed-in
 * `Caller`. The state from after the sign-in is put back before each test, so that counts such as
 * two accounts hold at its start.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from "vitest";
import { startServer } from "../servers";
import { Caller, type Sent } from "../tests/client";
import { ann, id, smallCompany } from "../tests/smallCompany";

const started = await startServer({ company: smallCompany });
const { server } = started;
const { controls } = server;
const caller = new Caller(started);

// The sign-in comes before the snapshot and is thereby part of it. That is why the caller works
// again in the next test, even after one that ended signed out.
beforeAll(async () => {
  await caller.signIn();
  controls.snapshot();
});
beforeEach(() => controls.restore());
afterAll(() => started.close());

const dataService = "0/DataService/json/SyncReply/";
const ask = async (method: string, query: object) => {
  const answer = await caller.send(dataService + method, { body: query });
  return [answer.status, await answer.json()] as const;
};
const column = (columnPath: string) => ({ expression: { expressionType: 0, columnPath } });
/** All rows of a model, each as the values of these columns. */
const read = async (rootSchemaName: string, ...columns: string[]) => {
  const items = Object.fromEntries(columns.map((name) => [name, column(name)]));
  const [, { rows }] = await ask("SelectQuery", { rootSchemaName, columns: { items } });
  return rows.map((row: object) => Object.values(row));
};
/**
 * The number is in the name as well, so that a rule can pick out one insert by its body.
 */
const insert = (number: number) => ({
  rootSchemaName: "Account",
  columnValues: {
    items: {
      Id: { expressionType: 2, parameter: { dataValueType: 0, value: id(number) } },
      Name: { expressionType: 2, parameter: { dataValueType: 1, value: `Account ${number}` } },
    },
  },
});
const countAccounts = async () => (await read("Account", "Id")).length;
const probe = async (sent?: Sent) => {
  const answer = await caller.send("0/Mobile/Services/MobileDataService.ashx", sent);
  return answer.status;
};

test("a rule acts on the requests it is about, and on no others", async () => {
  // Of four requests this rule lets the first pass, acts on the second and third and is then used
  // up; 404 is the server's own answer.
  controls.rule({ match: { path: "functionName=x", nth: 2, times: 2 }, do: { status: 500, body: { a: 1 } } });
  controls.rule({ match: { method: "POST", body: "Account 109" }, do: { status: 408 } });
  const statuses = [];
  for (let count = 0; count < 4; count++) {
    statuses.push((await caller.send("0/Mobile/Services/MobileDataService.ashx?functionName=x")).status);
  }
  expect(statuses).toEqual([404, 500, 500, 404]);
  controls.rule({ match: { path: "MobileDataService" }, do: { delay: 50 } });
  const begin = performance.now();
  expect([await probe(), performance.now() - begin >= 49]).toEqual([200, true]);
  const send = (number: number) => caller.send(`${dataService}InsertQuery`, { body: insert(number) });
  // Without `times` a rule acts once. The last insert of 109 succeeds only because the one
  // answered with 408 was not carried out.
  expect([(await send(108)).status, (await send(109)).status, (await send(109)).status]).toEqual([200, 408, 200]);
});

test("a connection is cut before a request is handled, or when all is written", async () => {
  for (const [drop, accounts] of [
    ["before", 2],
    ["after", 3],
  ] as const) {
    controls.rule({ match: { path: "InsertQuery" }, do: { drop } });
    // The caller sees the same failure both times; only the count tells whether the account was
    // written.
    await expect(ask("InsertQuery", insert(109))).rejects.toThrow("fetch failed");
    expect(await countAccounts(), drop).toBe(accounts);
  }
  // The account from the late cut is there, so repeating its insert breaks the key.
  const [status, { ResponseStatus }] = await ask("InsertQuery", insert(109));
  expect([status, ResponseStatus.Message]).toEqual([
    500,
    expect.stringContaining("Violation of PRIMARY KEY constraint"),
  ]);
  // A cut request is logged with status 0. These five are the requests of this test alone, so
  // `restore` leaves none from earlier tests in the log.
  expect(controls.log().map((request) => request.status)).toEqual([0, 200, 0, 200, 500]);
});

test("a request waits until it is released, and never reaches a server that began anew meanwhile", async () => {
  controls.rule({ match: { path: "InsertQuery", times: "always" }, do: { hold: "insert" } });
  const first = ask("InsertQuery", insert(108));
  // Waits until the insert has arrived; otherwise the count could be 2 merely because it came
  // first.
  await controls.held({ name: "insert" });
  expect(await countAccounts()).toBe(2);
  controls.release({ name: "insert" });
  expect((await first)[0]).toBe(200);
  // The rule still matches, but its name has been released, so later requests pass without
  // waiting.
  expect((await ask("InsertQuery", insert(109)))[0]).toBe(200);

  controls.rule({ match: { path: "DeleteQuery" }, do: { hold: "again" } });
  const late = ask("DeleteQuery", { rootSchemaName: "Activity" });
  await controls.held({ name: "again" });
  // Going back while a request is held cuts its connection, and the two inserts from above are
  // undone too.
  controls.restore();
  await expect(late).rejects.toThrow("fetch failed");
  expect(await countAccounts()).toBe(2);
});

test("sign-ins expire, and the server can be away", async () => {
  controls.unavailable({ on: true });
  expect([await probe(), (await caller.send("0/Mobile/Services/MobileCodeService.ashx")).status]).toEqual([503, 503]);
  controls.unavailable({ on: false });
  for (const status of [401, 403] as const) {
    // Each expiry starts from a valid sign-in, so that the status comes from this round and not
    // from the one before.
    controls.restore();
    controls.expire({ status });
    expect(await probe()).toBe(status);
  }
  await new Caller(started).signIn();
  // `restore` would bring the caller's sign-in back; `reset` leaves it signed out.
  controls.reset();
  expect(await probe()).toBe(401);
});

test("a colleague changes records with a fresh stamp, also while the clock goes back", async () => {
  const stamps = async () => Object.fromEntries(await read("Contact", "Id", "ModifiedOn")) as Record<string, string>;
  // One hour in milliseconds; the check below leaves 100 seconds for the run.
  controls.clock({ offset: 3_600_000 });
  controls.row({ model: "Contact", id: ann, values: { Name: "Anna" } });
  const before = await stamps();
  expect(Date.parse(before[ann]!) - Date.now()).toBeGreaterThan(3_500_000);
  controls.clock({ offset: 0 });
  // There is no contact 9 yet, so this adds one; null in place of values deletes contact 4.
  controls.row({ model: "Contact", id: id(9), values: { Name: "Eva", Account: id(101) } });
  controls.row({ model: "Contact", id: id(4), values: null });
  const after = await stamps();
  expect(Object.keys(after)).toEqual([ann, id(2), id(3), id(9)]);
  // The clock is an hour back again, yet the new stamp is not below the earlier one. Otherwise
  // whoever asks for changes since the last stamp would miss this record.
  expect(after[id(9)]! >= before[ann]!).toBe(true);
  expect((await read("Contact", "Id", "ModifiedBy")).at(-1)).toEqual([id(9), id(2)]);
});

test("a merged record lives on in the other one", async () => {
  // Ann is signed in, so this gives a `CreatedBy` that has to follow the merge as well.
  await ask("InsertQuery", insert(109));
  controls.merge({ model: "Contact", oldId: ann, newId: id(2) });
  expect((await read("Account", "CreatedBy")).at(-1)).toEqual([id(2)]);
  expect(await read("Activity", "Contact")).toEqual([[id(2)], [id(2)], [id(2)]]);
  expect(await read("DuplicatesHistory", "OldRecordId", "NewRecordId", "SchemaTableName")).toEqual([
    [ann, id(2), "Contact"],
  ]);
});

test("rights are taken and given back, each service answering in its own words", async () => {
  controls.rights({ model: "Account", read: false, delete: false });
  // A call changes just the rights it names, so reading stays taken.
  controls.rights({ model: "Account", delete: true });
  const [status, { ResponseStatus }] = await ask("SelectQuery", { rootSchemaName: "Account" });
  expect([status, ResponseStatus.ErrorCode]).toEqual([500, "SecurityException"]);
  // Nobody sees them from other records either.
  const ways = ["Account", "Account.Name", "[Account:PrimaryContact].Name"];
  // The lookup keeps its id, while names read through it or through the reverse path come back
  // empty.
  expect((await read("Contact", ...ways))[0]).toEqual([id(101), "", ""]);
  expect((await ask("InsertQuery", insert(109)))[0]).toBe(200);
  controls.rights({ model: "Account", read: true });
  // Three, so the insert was stored although the accounts could not be read then.
  expect(await countAccounts()).toBe(3);
  expect((await read("Contact", ...ways))[0]).toEqual([id(101), "Alpha", "Alpha"]);
});

test("settings and features get other values", async () => {
  const settings = async () => {
    const answer = await caller.send("0/Mobile/Services/MobileDataService.ashx?functionName=loadSysData");
    const { SysMobileSettings } = (await answer.json()) as { SysMobileSettings: { Code: string; Value: string }[] };
    return Object.fromEntries(SysMobileSettings.map(({ Code, Value }) => [Code, Value]));
  };
  controls.setting({ code: "MobileApplicationMode", value: "623dc2db-31b8-4d3a-bc9a-8b9e8fb66e82" });
  controls.setting({ code: "MobileSectionsWithSearchOnly", value: "Contact;Account" });
  controls.setting({ code: "EnableMobileErrorLog", value: false });
  // Ann's role had another value.
  controls.setting({ code: "RunMobileSyncInService", value: true });
  expect(await settings()).toEqual({
    MobileApplicationMode: "623dc2db-31b8-4d3a-bc9a-8b9e8fb66e82",
    MobileSectionsWithSearchOnly: "Contact;Account",
    EnableMobileErrorLog: "false",
    RunMobileSyncInService: "true",
  });

  controls.feature({ code: "UseMobileRecents", state: 1 });
  controls.feature({ code: "UseMobileRecents", state: 0, unit: "ann" });
  controls.feature({ code: "UseMobileFolders", state: 1, unit: "Sales" });
  controls.feature({ code: "UseMobileSummaries", state: 1, unit: "Support" });
  const states = await read("AdminUnitFeatureState", "Feature.Code", "SysAdminUnit.Name", "FeatureState");
  // Without a unit each of the four users gets a row, and the later call for one user changes only
  // theirs. Sorting makes the comparison independent of the order of rows.
  expect(states.sort()).toEqual([
    ["UseMobileFolders", "Sales", 1],
    ["UseMobileRecents", "ann", 0],
    ["UseMobileRecents", "ben", 1],
    ["UseMobileRecents", "eva", 1],
    ["UseMobileRecents", "ivo", 1],
  ]);
  // Null without a unit removes the rows of users and of the role alike.
  for (const code of ["UseMobileFolders", "UseMobileRecents"]) controls.feature({ code, state: null });
  expect(await read("AdminUnitFeatureState", "FeatureState")).toEqual([]);
});

test("the structure changes with its marks, and records have the columns of new models", async () => {
  const contents = async () =>
    (await (await caller.send("0/Mobile/Services/MobileCodeService.ashx?functionName=getAppMetadata")).json()) as any;
  const before = await contents();
  const contact = smallCompany.models.find(({ name }) => name === "Contact")!;
  controls.structure({
    models: [
      { ...contact, columns: [...contact.columns, { name: "Team", type: "lookup", referenceSchemaName: "Team" }] },
      { name: "Team", caption: { "en-GB": "Team" }, columns: [{ name: "Name", type: "string" }] },
    ],
    modules: { MobileTeams: "// Teams" },
  });
  const { attachedMetadata, models } = await contents();
  // A model in the change replaces the one of the same name or is added; the others stay.
  expect(models).toEqual([...before.models, "Team"].sort());
  // The mark of the changed model differs and that of `Account` does not, so a client can tell
  // what to fetch again.
  expect(attachedMetadata.models.Contact).not.toEqual(before.attachedMetadata.models.Contact);
  expect(attachedMetadata.models.Account).toEqual(before.attachedMetadata.models.Account);
  expect(attachedMetadata.sourcecode).toHaveProperty("MobileTeams");
  controls.row({ model: "Team", id: id(1), values: { Name: "North" } });
  controls.row({ model: "Contact", id: ann, values: { Team: id(1) } });
  expect((await read("Contact", "Team.Name"))[0]).toEqual(["North"]);
  controls.restore();
  expect(await contents()).toEqual(before);
});

test("controls are used over the network too, and what signs in stands in no log", async () => {
  const control = (name: string, body?: object) =>
    fetch(`${started.address}__dev/${name}`, { method: "POST", body: JSON.stringify(body) });
  expect((await control("version", { version: "7.10.2" })).status).toBe(200);
  expect((await control("user", { account: "ann", values: { CultureName: "de-DE" } })).status).toBe(200);
  const info = await caller.send("0/Mobile/Services/MobileCodeService.ashx?functionName=getSystemInfo");
  expect(await info.json()).toMatchObject({
    ProductInfo: { Version: { Major: 7, Minor: 10, Build: 2, Revision: 0 } },
    UserInfo: { CultureName: "de-DE", ContactName: "Ann O'Neil" },
  });
  // Plain objects inherit `constructor`, so a bare lookup by name would find a function there; it
  // has to be refused like an unknown name.
  for (const name of ["constructor", "nothing"]) expect((await control(name)).status).toBe(400);

  const other = new Caller(started);
  await other.signIn();
  await other.send(`${dataService}SelectQuery`, {
    body: { rootSchemaName: "Account" },
    headers: { authorization: "Cookie" },
  });
  const log = await (await control("log")).text();
  const [, token = ""] = /ORVCSRF=([\w-]+)/.exec(other.cookie) ?? [];
  const [, key = ""] = /ORVAUTH=([\w-]+)/.exec(other.cookie) ?? [];
  // If a cookie was not found, `secret && ...` does not give false, so the test fails instead of
  // passing without having looked.
  for (const secret of [server.passwords.get("ann")!, token, key]) expect(secret && log.includes(secret)).toBe(false);
  // The query stands last although the log was asked for after it, so that request is not in the
  // log it returns.
  expect(JSON.parse(log).at(-1)).toMatchObject({
    method: "POST",
    address: "DataService/json/SyncReply/SelectQuery",
    headers: { authorization: "Cookie" },
    body: '{"rootSchemaName":"Account"}',
    status: 200,
  });
});
