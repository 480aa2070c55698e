/*
 * Drives the code service and the data service over requests to a single server that holds
 * `smallCompany`. Three callers sign in before the first test and keep their sessions, so what a
 * query may do depends on who sends it. `get` and `getJson` ask by query string as `caller`, while
 * `ask` posts a query as whichever caller it is given. The tests share the server's records and
 * clock: contacts added by the select test are not removed, and a shifted clock has to be set
 * back.
 */
import { afterAll, beforeAll, expect, test } from "vitest";
import { startServer } from "../servers";
import { Caller } from "../tests/client";
import { ann, id, smallCompany } from "../tests/smallCompany";

/**
 * The server has to be up before the callers are made, since each is built from `started`.
 */
const started = await startServer({ company: smallCompany });
const { controls } = started.server;
const [caller, ben, ivo] = [new Caller(started), new Caller(started), new Caller(started)];

beforeAll(async () => {
  await caller.signIn();
  // Ben and ivo are needed for the refusals in the last test: ben may not delete accounts, ivo may
  // not read contacts.
  await ben.signIn("ben", 0);
  await ivo.signIn("ivo");
});
afterAll(() => started.close());

/**
 * The query is pasted in unescaped, so further parameters can follow the function's name, as in
 * "loadSysData&settingsNames=VisitRadius%2CNothing"; special characters must come already encoded.
 */
const get = async (service: "Code" | "Data", query: string) => {
  const answer = await caller.send(`0/Mobile/Services/Mobile${service}Service.ashx?functionName=${query}`);
  return { status: answer.status, text: await answer.text() };
};
/**
 * Drops the status, so an answer that isn't JSON fails here, in the parser.
 */
const getJson = async (...args: Parameters<typeof get>) => JSON.parse((await get(...args)).text);

test("clients read what the application consists of, and each part of it", async () => {
  const day = expect.stringMatching(/^\d{4}-\d\d-\d\dT[\d:.]+Z$/);
  const mark = [expect.any(String), "1"];
  // `toEqual` compares lists in order. Account and Contact form a loop, yet both still need a
  // place in `modelTopologicalOrder`.
  expect(await getJson("Code", "getAppMetadata")).toEqual({
    version: 2,
    sys: ["appmanifest"],
    models: ["Account", "Contact", "SysAdminUnit", "SysImage"],
    sourcecode: ["MobileContactModelConfig", "MobileContactGridPage"],
    attachedMetadata: {
      sys: { appmanifest: { modifiedOn: day } },
      models: { Account: mark, Contact: mark, SysAdminUnit: mark, SysImage: mark },
      sourcecode: {
        MobileContactModelConfig: { modifiedOn: day },
        MobileContactGridPage: { autogenerate: true, modelName: "Contact", pageType: "Grid" },
      },
    },
    modelTopologicalOrder: ["SysImage", "Account", "Contact", "SysAdminUnit"],
    modelLoops: [["Account", "Contact"]],
  });

  // The name goes in unescaped too: "schema&schemaName=Nothing" becomes the name "schema" and a
  // second parameter beside it.
  const element = (name: string) => get("Code", `getStructureElement&culture=de-DE&name=${name}&workplaceCode=Sales`);
  // Without the "m" flag, `^` is the start of the whole text, so the translated strings have to
  // come before the rest of the manifest.
  expect((await element("appmanifest")).text).toMatch(/^LocalizableStrings\["ContactSectionTitle"\] = "Kontakte";\n/);
  const { modules } = smallCompany.configuration;
  expect(await element("schema&schemaName=MobileContactModelConfig")).toEqual({
    status: 200,
    text: modules.MobileContactModelConfig,
  });
  // The first is a known element that asks for an unknown schema, the second an unknown element.
  for (const missing of ["schema&schemaName=Nothing", "nothing"]) expect((await element(missing)).status).toBe(404);

  // An empty culture and one that is left out both have to fall back to the English caption.
  for (const [culture, caption] of [
    ["&culture=de-DE", "Geändert am"],
    ["&culture=", "Modified on"],
    ["", "Modified on"],
  ]) {
    const { columns } = await getJson("Code", `getModelMetadata&name=Contact${culture}`);
    expect(columns.find(({ name }: { name: string }) => name === "ModifiedOn")).toMatchObject({
      type: "datetime",
      caption,
    });
  }
  expect((await get("Code", "getModelMetadata&name=Nothing")).status).toBe(404);
  expect(await getJson("Code", "getWebAppSettings")).toEqual({ DisableODataSystemTablesAccess: false });
});

test("clients read who they work for, by which settings, and what time it is", async () => {
  const ProductInfo = {
    ProductName: "Quovane",
    ProductEdition: "Development",
    CustomerId: "1",
    Version: { Major: 7, Minor: 14, Build: 2, Revision: 0 },
  };
  // `UtcOffset` is in hours and has the opposite sign of the session's offset in minutes: -120
  // gives -(-120) / 60 = 2.
  expect(await getJson("Code", "getSystemInfo")).toEqual({
    ProductInfo,
    UserInfo: {
      UserId: id(901),
      ContactId: ann,
      ContactName: "Ann O'Neil",
      AccountId: id(101),
      AccountName: "Alpha",
      CultureName: "en-GB",
      UtcOffset: 2,
      DateTimeFormat: "",
      DateFormat: "",
      TimeFormat: "",
      ShortMonthDayFormat: "",
      ShortYearMonthFormat: "",
    },
  });
  // `settings` turns each value into text, hence "false" and not false. Codes without a stored
  // value are left out of the answer, not sent empty.
  const settings = [
    { Id: id(941), Code: "MobileApplicationMode", Value: "180ffa44-10f5-42e7-8762-76c1c095283b" },
    { Id: id(942), Code: "RunMobileSyncInService", Value: "false" },
  ];
  const SysMobileWorkplace = [
    { Id: id(931), Name: "Sales", Code: "Sales" },
    { Id: id(932), Name: "Field service", Code: "Field" },
  ];
  expect(await getJson("Data", "loadSysData")).toEqual({
    ProductInfo,
    SysMobileSettings: settings,
    SysMobileWorkplace,
  });
  // "%2C" is an encoded comma, so two codes are asked for. They add to the ones sent unasked, and
  // the unknown one is passed over silently.
  const { SysMobileSettings } = await getJson("Data", "loadSysData&settingsNames=VisitRadius%2CNothing");
  expect(SysMobileSettings).toEqual([...settings, { Id: id(943), Code: "VisitRadius", Value: "200" }]);

  // One day in milliseconds: 24 * 60 * 60 * 1000.
  controls.clock({ offset: 86_400_000 });
  const { text } = await get("Data", "getCurrentTimeInUTC");
  // Set back before the expectations, so that a failing one can't leave the clock a day ahead for
  // later tests.
  controls.clock({ offset: 0 });
  expect(text).toMatch(/^\d{4}-\d\d-\d\dT\d\d:\d\d:\d\d\.\d{3}Z$/);
  // Ten seconds of play allow for the time that the request takes.
  expect(Math.abs(Date.parse(text) - Date.now() - 86_400_000)).toBeLessThan(10_000);
});

/**
 * The body may be a string so that a case can send broken JSON, such as "{".
 */
const ask = async (who: Caller, method: string, body: object | string) => {
  const answer = await who.send(`0/DataService/json/SyncReply/${method}`, { body });
  return [answer.status, await answer.json()] as any;
};
const column = (columnPath: string) => ({ expressionType: 0, columnPath });
const parameter = (dataValueType: number, value: unknown) => ({
  expressionType: 2,
  parameter: { dataValueType, value },
});
const plain = { isEnabled: true, trimDateTimeParameterToDate: false };
const group = { isEnabled: true, filterType: 6, rootSchemaName: "Contact" };

test("the data service answers a client's select", async () => {
  // By default a column takes no part in the order; `Name` alone gets a direction and a position.
  const selected = (path: string, orderDirection = 0, orderPosition = -1) => ({
    alias: null,
    caption: null,
    orderDirection,
    orderPosition,
    isVisible: true,
    expression: column(path),
  });
  // Added in the reverse of the expected order: "Smiley" sorts before "Smith, Ann", as "l" comes
  // before "t".
  controls.row({ model: "Contact", id: id(12), values: { Name: "Smith, Ann", Account: id(101) } });
  controls.row({ model: "Contact", id: id(11), values: { Name: "Smiley" } });
  // Both rows have to pass the inner group, each by another branch: 12 has account 101 from the
  // list, 11 has no account. That works only if the group's conditions are alternatives. The
  // lower-case "smi" also has to find "Smi".
  const select = {
    rootSchemaName: "Contact",
    type: 0,
    filters: {
      ...group,
      logicalOperation: 0,
      items: {
        item0: {
          filterType: 1,
          comparisonType: 9,
          ...plain,
          leftExpression: column("Name"),
          rightExpression: parameter(1, "smi"),
        },
        item1: {
          ...group,
          logicalOperation: 1,
          items: {
            item0: {
              filterType: 4,
              comparisonType: 3,
              ...plain,
              leftExpression: column("Account"),
              rightExpressions: [parameter(10, id(101)), parameter(10, id(102))],
            },
            item1: { filterType: 2, comparisonType: 1, isNull: true, ...plain, leftExpression: column("Account") },
          },
        },
        item2: {
          filterType: 1,
          comparisonType: 8,
          ...plain,
          leftExpression: column("ModifiedOn"),
          rightExpression: parameter(7, '"2026-05-01T00:00:00.000Z"'),
        },
      },
    },
    columns: {
      items: {
        Id: selected("Id"),
        Name: selected("Name", 1, 1),
        "Account.Id": selected("Account.Id"),
        "Account.Name": selected("Account.Name"),
      },
    },
    rowCount: 25,
    rowsOffset: 0,
    isDistinct: null,
    key: "5f0c",
    useLocalization: true,
    isPageable: true,
  };
  // A contact without an account answers "" for the columns behind the lookup, not null.
  const answer = {
    rows: [
      { Id: id(11), Name: "Smiley", "Account.Id": "", "Account.Name": "" },
      { Id: id(12), Name: "Smith, Ann", "Account.Id": id(101), "Account.Name": "Alpha" },
    ],
    rowConfig: {
      Id: { dataValueType: 0 },
      Name: { dataValueType: 1 },
      "Account.Id": { dataValueType: 0 },
      "Account.Name": { dataValueType: 1 },
    },
  };
  expect(await ask(caller, "SelectQuery", select)).toEqual([200, answer]);
  // In a batch each item carries its type, since the address no longer tells it. The same item
  // twice has to give the same result twice.
  const item = { __type: "Quovane.Nui.ServiceModel.DataContract.SelectQuery", ...select };
  expect(await ask(caller, "BatchQuery", { items: [item, item] })).toEqual([200, { queryResults: [answer, answer] }]);
});

test("a refusal of the data service says why, and is no expired sign-in", async () => {
  const account = {
    filterType: 1,
    comparisonType: 3,
    leftExpression: column("Id"),
    rightExpression: parameter(0, id(101)),
  };
  const remove = { rootSchemaName: "Account", type: 3, filters: { ...group, items: { allFilters: account } } };
  // Ben and `caller` send the same delete: missing rights stop the first, rows that refer to
  // account 101 stop the second.
  const cases: [Caller, string, object | string, string, string][] = [
    [ben, "DeleteQuery", remove, "SecurityException", "Account"],
    [ivo, "SelectQuery", { rootSchemaName: "Contact" }, "SecurityException", "Contact"],
    [caller, "DeleteQuery", remove, "SqlException", "The DELETE statement conflicted with the REFERENCE constraint"],
    [caller, "SelectQuery", "{", "InvalidQueryException", "JSON"],
  ];
  for (const [who, method, query, ErrorCode, message] of cases) {
    const ResponseStatus = { ErrorCode, Message: expect.stringContaining(message) };
    expect(await ask(who, method, query)).toEqual([500, { ResponseStatus }]);
  }
});
