/*
 * Runs the same work with records through the client's proxies in each mode and expects the same
 * outcome: saving, reading, paging, counting, files and several models at once. Later tests look
 * at single modes, at the requests the server received, at answers that lack something, and at
 * sessions and clocks. All share one client and one server, whose data isn't put back between
 * tests. Tests of the first block therefore erase what they create, and some expected counts
 * depend on that.
 */
import { afterAll, beforeAll, beforeEach, describe, expect, test, vi } from "vitest";
import { isWebUrl } from "#core/addresses/serverAddress";
import { Exception, ServerNotReachableException } from "#core/failures/exceptions";
import { ApplicationMode, DataValueType, Proxies } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import { Filter, type FilterConfig } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { ModelCollection } from "#data/queries/modelCollection";
import { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { dataUtils } from "#data/utilities/dataUtils";
import { systemData } from "#database/local/systemData";
import { fileTransfer } from "#device/transfer/fileTransfer";
import { DataServiceProxy } from "#remote/dataService/dataServiceProxy";
import { NativeDataService } from "#remote/dataService/nativeDataService";
import { promised } from "#toolkit/answer";
import { classNameOf } from "#toolkit/classes/registry";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { environment, replaceEnvironment } from "#toolkit/environment";
import { isDate } from "#toolkit/objects";
import { HasManyAssociation } from "#toolkit/records/association";
import type { Store } from "#toolkit/records/store";
import type { Model, Row } from "../../../dev/server/store/model";
import { ann, id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { sides, startBothSides, workIn } from "../../../tests/bothSides";
import { sessionClock } from "../signIn/sessionClock";
import { urlBuilder } from "./urlBuilder";

let client: Awaited<ReturnType<typeof startBothSides>>;
/** Local files by their paths. */
const files = new Map<string, string>();

/** Contacts are active, and no lookup leads nowhere. */
const rows = Array.from(smallCompany.rows({ seed: 1, size: "small", now: new Date() }), ([model, rows]) => {
  // Account id(199) is the one that leads nowhere, so it becomes null, as does an account that is
  // missing. With that, the modes have the same rows to start from.
  const complete = (row: Row): Row =>
    model === "Contact"
      ? { ...row, Account: row.Account === id(199) ? null : (row.Account ?? null), RecordInactive: false }
      : row;
  return [model, rows.map(complete)] as const;
});

const caption = { "en-GB": "Deal" };
/** What clients know by another name than "Id". */
const deals: Model[] = [
  { name: "Deal", caption, primaryColumnName: "Code", columns: [{ name: "Name", type: "string" }] },
  { name: "Step", caption, columns: [{ name: "Deal", type: "lookup", referenceSchemaName: "Deal" }] },
];
/**
 * The rows use "Id" although the model calls its primary column "Code", so reading a deal shows
 * whether the names are matched.
 */
const dealRows = [
  ["Deal", [{ Id: id(801), Name: "Wagons" }]],
  ["Step", [{ Id: id(811), Deal: id(801) }]],
] as const;

beforeAll(async () => {
  const company = { ...smallCompany, models: [...smallCompany.models, ...deals], rows: () => [...rows, ...dealRows] };
  // A zone away from UTC that also changes its clocks: 300 minutes behind in winter and 240 in
  // summer. Dates that were shifted on their way would show.
  client = await startBothSides(company, "America/New_York", [
    "SysImage",
    "Account",
    "Contact",
    "Activity",
    "Deal",
    "Step",
  ]);
  const { Contact, Activity, Deal, Step } = client.models as Models;
  const ofDeal = { ownerModel: Deal, associatedModel: Step, primaryKey: "Code", foreignKey: "Deal", name: "Steps" };
  // Queries name these associations, "Steps" and "Activities", so they have to exist before a test
  // asks for details.
  Deal.getAssociations().add(HasManyAssociation.create(ofDeal));
  const keys = { ownerModel: Contact, associatedModel: Activity, primaryKey: "Id", foreignKey: "Contact" };
  Contact.getAssociations().add(HasManyAssociation.create({ ...keys, name: "Activities" }));
  // Stands for the device's file transfer: a path is looked up in the map above and its content is
  // sent with fetch. A path that isn't there fails, which one test uses on purpose.
  fileTransfer.Manager = {
    upload: ({ path, url, httpMethod, success, failure }) => {
      const body = files.get(path);
      if (body) void environment.fetch(url, { method: httpMethod, body }).then(() => success?.());
      else failure?.(Exception.create({ message: "There is no such file" }));
    },
    download: () => {},
    getStatusCodeFromException: () => null,
  };
});
afterAll(() => client.close());

type Models = Record<"Contact" | "Activity" | "Account" | "Deal" | "Step", BaseModelClass>;

/**
 * Doesn't commit. A test that goes on with the same record has to do that itself.
 */
const save = (record: BaseModel, queryConfig: QueryConfig) =>
  promised((answers) => record.save({ queryConfig, ...answers }));

const withDetails = (columns?: string[]) => {
  const queryConfig = QueryConfig.create({ modelName: "Contact", columns: columns ?? null, attachAssociations: true });
  queryConfig.associationsConfig.add("Activities", QueryConfig.create({ modelName: "Activity" }));
  return queryConfig;
};

/** What a record holds, as plain data: lookups by their names, dates as clocks here show them. */
const plain = (record: BaseModel, ...paths: string[]) =>
  paths.map((path) => {
    const value = record.get(path);
    // Cuts the weekday, the seconds and the zone: "Wed May 01 1968 00:00:00 GMT-0400" becomes "May
    // 01 1968 00:00".
    if (isDate(value)) return value.toString().slice(4, 21);
    // A lookup holds a record, so its display name is compared; a missing value and null both
    // count as null.
    return (value as BaseModel | null)?.isModel ? (value as BaseModel).getPrimaryDisplayColumnValue() : (value ?? null);
  });

const find = async (modelName: string, filter?: FilterConfig | null, column = "Name") => {
  const filters = filter ? Filter.create(filter) : null;
  // Ordered by identifier, so the expected lists can be written down in a fixed order.
  const records = await dataUtils.load({ modelName, columns: [column], filters, orderByColumns: ["Id"] });
  return records.map((record) => record.get(column));
};

describe.each(sides)("%s", (_, mode) => {
  beforeEach(() => workIn(mode));

  test("a record is created with its details, changed and deleted", async () => {
    const { Contact, Account } = client.models as Models;
    // Made here to be pointed at and never saved. The amount 12.5 that is expected below can thus
    // only come from the server's or database's own row.
    const account = Account.create({ Id: id(101), Name: "Alpha" }) as BaseModel;
    const contact = Contact.create({
      ...{ Id: id(500), Name: "Cem <b> & 'Co'", Account: account, Owner: ann, Age: 41, IsActive: true },
      ...{ BirthDate: new Date(1968, 4, 1), WakesAt: new Date(2020, 0, 1, 6, 30) },
    }) as BaseModel;
    const details = contact.getAssociationStore("Activities");
    // Late in the evening on purpose: 23:30 in New York is 03:30 of the next day in UTC, so a lost
    // offset would change the day as well.
    details.add({ Title: "Call", Contact: id(500), StartDate: new Date(2026, 6, 1, 23, 30), Minutes: 5 });
    details.add({ Title: "Mail", Contact: id(500) });
    await save(contact, withDetails());
    contact.commitWithAssociations();

    const load = (queryConfig: QueryConfig) =>
      promised<BaseModel>((answers) => Contact.load(id(500), { queryConfig, ...answers }));
    const columns = ["Name", "Account", "Age", "IsActive", "BirthDate", "Account.Amount"];
    // Goes through three lookups before it reaches a name: the owner, its account, and that
    // account's primary contact.
    const path = "Owner.Account.PrimaryContact.Name";
    const saved = await load(withDetails(["WakesAt", "Owner", ...columns, path]));
    expect(plain(saved, ...columns, "Owner", path)).toEqual([
      ...["Cem <b> & 'Co'", "Alpha", 41, true, "May 01 1968 00:00", 12.5, "Ann O'Neil", "Ann O'Neil"],
    ]);
    // Only the time of day is compared, since the day isn't what this column is about.
    expect(plain(saved, "WakesAt")[0]).toMatch(/06:30$/);
    const list = saved.getAssociationStore("Activities");
    const shown = () =>
      list.getRange().map((detail) => plain(detail as BaseModel, "Title", "StartDate", "Minutes", "Contact"));
    // Later lines rely on this order: index 0 is "Call" and index 1 is "Mail".
    list.sort("Title");
    expect(shown()).toEqual([
      ["Call", "Jul 01 2026 23:30", 5, "Cem <b> & 'Co'"],
      ["Mail", null, null, "Cem <b> & 'Co'"],
    ]);

    // One save with every kind of change: a value, a lookup set to null, a changed detail, a
    // removed one and a new one. The age isn't touched and must still be 41 afterwards.
    saved.set("Name", "Cem");
    saved.set("Account", null);
    list.getAt(0)!.set("Minutes", 7);
    list.remove(list.getAt(1)!);
    list.add({ Title: "Visit", Contact: id(500), Minutes: null });
    await save(saved, withDetails());
    const changed = await load(withDetails());
    expect(plain(changed, "Name", "Account", "Age")).toEqual(["Cem", null, 41]);
    const left = changed.getAssociationStore("Activities").getRange() as BaseModel[];
    expect(left.map((detail) => plain(detail, "Title", "Minutes")).sort()).toEqual([
      ["Call", 7],
      ["Visit", null],
    ]);

    // Details go before their record, and nothing is left behind for the tests that follow.
    for (const detail of left) await promised((answers) => detail.erase({ ...answers }));
    await promised((answers) => changed.erase({ ...answers }));
    expect(await find("Contact", { property: "Id", value: id(500) })).toEqual([]);
  });

  test("a record is read with its details, whatever its model calls identifiers", async () => {
    const { Deal } = client.models as Models;
    const queryConfig = QueryConfig.create({ modelName: "Deal", attachAssociations: true });
    queryConfig.associationsConfig.add("Steps", QueryConfig.create({ modelName: "Step" }));
    const deal = await promised<BaseModel>((answers) => Deal.load(id(801), { queryConfig, ...answers }));
    const steps = deal.getAssociationStore("Steps").getRange() as BaseModel[];
    // getId() must give the value the server keeps as "Id", and the step must be found by it
    // through its "Deal" column.
    expect([deal.getId(), deal.get("Name"), steps.map((step) => step.getId())]).toEqual([id(801), "Wagons", [id(811)]]);
  });

  test("several new records are all written, or none", async () => {
    const write = (...rows: Record<string, unknown>[]) => {
      const store = BaseStore.create({ model: "Account" });
      for (const row of rows) store.add(row);
      // The store is filled first and then gets the proxy that fits the current mode.
      store.setProxyByOnlineMode();
      return promised<void>((answers) => store.save(answers));
    };
    const isNew = { property: "Name", funcType: "startswith" as const, value: "New" };
    // The second row takes id(101), which "Alpha" already has. The first row is fine by itself,
    // but must not stay when the second fails.
    await expect(write({ Id: id(701), Name: "New 1" }, { Id: id(101), Name: "New 2" })).rejects.toBeDefined();
    expect(await find("Account", isNew)).toEqual([]);
    // Uses id(701) again, which works only if the failed attempt left nothing.
    await write({ Id: id(701), Name: "New 1" }, { Id: id(702), Name: "New 2" });
    expect(await find("Account", isNew)).toEqual(["New 1", "New 2"]);
    for (const record of await dataUtils.load({ modelName: "Account", filters: Filter.create(isNew) })) {
      await promised((answers) => record.erase({ ...answers }));
    }
  });

  test("a file follows its record, and comes back from where it is", async () => {
    // The upload test further down sends this entry too, as "PUT a portrait".
    files.set("photo.png", "a portrait");
    const image = client.models.SysImage!.create({ Id: id(600), Name: "portrait", Data: "photo.png" }) as BaseModel;
    await save(image, QueryConfig.create({ modelName: "SysImage" }));
    const [read] = await dataUtils.load({
      modelName: "SysImage",
      columns: ["Name", "Data"],
      filters: Filter.create({ property: "Id", value: id(600) }),
    });
    // Where the column holds a path, that is used; where it comes back empty, the address of the
    // file at the server is built. The next line reads the content from wherever that leads.
    const path = String(read!.get("Data") ?? urlBuilder.buildUrlForBinaryColumn("SysImage", id(600), "Data"));
    const content = isWebUrl(path) ? await (await environment.fetch(path)).text() : files.get(path);
    expect([read!.get("Name"), content]).toEqual(["portrait", "a portrait"]);
    await promised((answers) => read!.erase({ ...answers }));
  });

  test("lists come page by page, counted, and several models at once", async () => {
    // Four contacts at three a page: the first page is full, the second has one, and both report a
    // total of 4.
    const store = BaseStore.create({ model: "Contact", pageSize: 3 });
    const pages: unknown[] = [];
    for (const page of [1, 2]) {
      // Accounts go down by their names, "beta & Söhne" before "Alpha", and contacts without one
      // come last. Those two are then ordered by their own names.
      const orderByColumns = [{ column: "Account", orderType: "desc" as const }, "Name"];
      const queryConfig = QueryConfig.create({ modelName: "Contact", columns: ["Name", "Account"], orderByColumns });
      await new Promise((callback) => store.loadPage(page, { queryConfig, callback: () => callback(null) } as object));
      pages.push([
        store.getRange().map((record) => plain(record as BaseModel, "Name", "Account")),
        store.getTotalCount(),
      ]);
    }
    expect(pages).toEqual([
      [
        [
          ["Ben Smith", "beta & Söhne"],
          ["Ann O'Neil", "Alpha"],
          ["100% <b>", null],
        ],
        4,
      ],
      [[["Юлия Смирнова", null]], 4],
    ]);
    const count = (filters: Filter | null) =>
      promised<number>((answers) =>
        store.getActualTotalCount({ filters, queryConfig: QueryConfig.create({ modelName: "Contact" }), ...answers }),
      );
    // The comparison is strict: a contact aged exactly 36 wouldn't count.
    expect([await count(null), await count(Filter.create({ property: "Age", value: 36, compareType: "gt" }))]).toEqual([
      4, 1,
    ]);
    // Models, queries and filters belong together by position: accounts have no filter and give 2,
    // activities are filtered by "Call" and give 1.
    const names = ["Account", "Activity"];
    const found = await promised<KeyedCollection<Store>>((answers) =>
      ModelCollection.load({
        models: names.map((name) => client.models[name] as BaseModelClass),
        queryConfigs: names.map((modelName) => QueryConfig.create({ modelName })),
        filters: [null, Filter.create({ property: "Title", value: "Call" })],
        ...answers,
      }),
    );
    expect(names.map((name) => found.get(name)?.getCount())).toEqual([2, 1]);
  });
});

test.each([
  [ApplicationMode.Online, 'MERGE {"Name":"drawing"}', 'MERGE {"Name":"sketch"}'],
  [Proxies.DataService, expect.stringMatching(/^POST .*"drawing"/), expect.stringMatching(/^POST .*"sketch"/)],
])(
  "at the server a file goes after its record, and alone when only the file is new: %s",
  async (mode, drawing, sketch) => {
    workIn(mode);
    const { controls } = client.server.server;
    const sent = () => {
      // Leaves out reads. The data service reads with POST as well, so there they are told apart
      // by "Select" in the address.
      const requests = controls.log().filter(({ method, address }) => method !== "GET" && !address.includes("Select"));
      // Emptied on each call, so the next one returns just what was sent in between.
      controls.requests.clear();
      return requests.map(({ method, body }) => `${method} ${body}`.trim());
    };
    const SysImage = client.models["SysImage"] as BaseModelClass;
    // Gives undefined after success and the message after a failure, so both fit into one expected
    // list. It commits only after success.
    const saveImage = (record: BaseModel) =>
      save(record, QueryConfig.create({ modelName: "SysImage" })).then(
        () => void record.commit(),
        (exception) => exception.message,
      );
    // The test runs once per mode, and the first run puts this file into the map.
    files.delete("missing.png");
    const image = SysImage.create({ Name: "portrait", Data: "missing.png" }) as BaseModel;
    sent();
    // The record itself has arrived, so it is no longer new, but its file hasn't, so it is still
    // dirty. Losing either would create the record twice or forget the file.
    expect([await saveImage(image), image.phantom, image.dirty]).toEqual(["There is no such file", false, true]);
    files.set("missing.png", "found");
    // Two saves are in this list: the POST is from the failed one, and the second save sent
    // nothing but the file.
    expect([await saveImage(image), ...sent()]).toEqual([undefined, expect.stringMatching(/^POST/), "PUT found"]);
    image.set("Name", "drawing");
    image.set("Data", "photo.png");
    expect([await saveImage(image), ...sent()]).toEqual([undefined, drawing, "PUT a portrait"]);
    // A fresh object, whose file column nobody has touched. Renaming it must not send the file
    // again.
    const read = await promised<BaseModel>((answers) => SysImage.load(image.getPrimaryColumnValue(), answers));
    read.set("Name", "sketch");
    expect([await saveImage(read), ...sent()]).toEqual([undefined, sketch]);
  },
);

describe("an answer that lacks what was asked for is none", () => {
  const { Online } = ApplicationMode;
  const known = { Id: id(1), Name: "Ann" };
  // One part of a batch answer, written by hand: the headers of the part, an empty line, a status
  // line, another empty line, and the data under "d".
  const part = (d: unknown) =>
    `--b\r\nContent-Type: application/http\r\n\r\nHTTP/1.1 200 OK\r\n\r\n${JSON.stringify({ d })}\r\n`;
  const batch = (...parts: unknown[]) => `${parts.map(part).join("")}--b--`;
  // Lists as entity data has them, under "results"; the next line has those of the data service,
  // under "rows". An empty list is a whole answer, unlike a list that is null or missing.
  const [list, none] = [{ results: [known] }, { results: [] }];
  const [rows, noRows] = [{ rows: [known] }, { rows: [] }];

  const readRecord = (queryConfig: QueryConfig) =>
    new Promise((success, fail) =>
      (client.models as Models).Contact.load(id(1), {
        ...{ queryConfig, success },
        // The error is taken from the operation, since the first argument here is the record.
        failure: (_record, operation) => fail(operation.getError()),
      }),
    );
  const reads = {
    "a list": () => dataUtils.load({ modelName: "Contact", columns: ["Name"] }),
    "a record": () => readRecord(QueryConfig.create({ modelName: "Contact", columns: ["Name"] })),
    "a record with details": () => readRecord(withDetails(["Name"])),
    "two models": () => {
      const names = ["Contact", "Account"] as const;
      const queryConfigs = names.map((modelName) => QueryConfig.create({ modelName, columns: ["Name"] }));
      const models = names.map((name) => (client.models as Models)[name]);
      return promised((answers) => ModelCollection.load({ models, queryConfigs, ...answers }));
    },
  };

  // Each row gives bodies that must be accepted and bodies that must be refused. Refused are, for
  // example, a batch with one part where two were asked for, and a list in which { Name: "Ben" }
  // lacks its identifier.
  test.each<[mode: string, read: keyof typeof reads, whole: unknown[], wrong: unknown[]]>([
    [Online, "a list", [{ d: list }, { d: none }], [{ d: { results: null } }, { d: {} }, { d: null }]],
    [Online, "a list", [], [{ d: { results: [known, { Name: "Ben" }] } }, { d: { results: [null] } }]],
    [Online, "a record", [{ d: known }], [{ d: { Name: "Ann" } }, { d: {} }, { d: { results: null } }]],
    [Online, "a record with details", [batch(known, none)], [batch(known, {}), batch(known), batch({}, none)]],
    [Online, "two models", [batch(list, none)], [batch(list, null), batch(list)]],
    [Proxies.DataService, "a list", [rows, noRows], [{}, { rows: null }, { rows: [known, { Name: "Ben" }] }]],
    [
      Proxies.DataService,
      "a record with details",
      [{ queryResults: [rows, noRows] }],
      [{ queryResults: [] }, { queryResults: [rows] }, { queryResults: [rows, {}] }],
    ],
    [Proxies.DataService, "two models", [{ queryResults: [rows, noRows] }], [{ queryResults: [rows] }]],
  ])("in the mode %s, for %s", async (mode, read, whole, wrong) => {
    workIn(mode);
    const headers = { "content-type": "multipart/mixed; boundary=b" };
    const outcomes: string[] = [];
    for (const body of [...whole, ...wrong]) {
      const path = mode === Online ? "EntityData" : "SyncReply";
      const { controls } = client.server.server;
      // Holds for every request, so a client that tries again gets the same body and can't succeed
      // by repeating.
      controls.rule({ match: { path, times: "always" }, do: { status: 200, headers, body } });
      outcomes.push(await reads[read]().then(() => "whole", classNameOf));
      // Also needed after the last body, or the rule would answer the requests of later tests.
      controls.rules.restore([]);
    }
    // An incomplete answer must look like an unreachable server, not like an empty result:
    // otherwise the user would be shown that there are no records.
    expect(outcomes).toEqual([
      ...whole.map(() => "whole"),
      ...wrong.map(() => classNameOf(ServerNotReachableException)),
    ]);
  });
});

test("a script may change what the data service is told to write, with details or without", async () => {
  workIn(Proxies.DataService);
  // Taken before the spy is put in place; afterwards the prototype would give the replacement, and
  // calling it would never end.
  const { createInsertQuery } = DataServiceProxy.prototype;
  const replaced = vi.spyOn(DataServiceProxy.prototype, "createInsertQuery").mockImplementation(function (
    this: DataServiceProxy,
    ...given
  ) {
    // Called with the proxy as "this", because the original is a method of it. The query it
    // returns is then changed before it is sent.
    const query = createInsertQuery.apply(this, given);
    query.setParameterValue("Age", 99, DataValueType.Integer);
    return query;
  });
  const { Contact } = client.models as Models;
  // A record with details and one without may be written in different ways, and both have to pass
  // through the replaced method.
  const queries = [withDetails(), QueryConfig.create({ modelName: "Contact" })];
  for (const queryConfig of queries) await save(Contact.create({ Name: "Scripted" }) as BaseModel, queryConfig);
  replaced.mockRestore();
  expect(await find("Contact", { property: "Name", value: "Scripted" }, "Age")).toEqual([99, 99]);
});

test("what the phone asks the server for comes after a new sign-in, too", async () => {
  workIn(Proxies.DataService);
  NativeDataService.initializeManager("hybrid");
  const { controls } = client.server.server;
  controls.setting({ code: "Answer", value: 42 });
  // Ends the session, so the next request meets a server that doesn't know the client any more.
  // The test does so twice, for a system setting and for a list of records.
  controls.expire({});
  const setting = promised((answers) => NativeDataService.querySysSettings({ code: "Answer", ...answers }));
  expect(await setting).toEqual({ id: expect.any(String), value: 42 });
  controls.expire({});
  expect(await find("Account")).toEqual(["Alpha", "beta & Söhne"]);
});

test("who wants a column written that the model has no more hears of it", async () => {
  workIn(ApplicationMode.Online);
  const account = (client.models as Models).Account.create({ Id: id(101) }) as BaseModel;
  // Makes an update out of a record that was never loaded, with the unknown column as its one
  // change.
  account.phantom = false;
  account.markModified("Gone");
  const queryConfig = QueryConfig.create({ modelName: "Account", columns: ["Gone"] });
  // Settles on failure only. If the save went through without a word, the test would run out of
  // time instead of passing.
  const failure = await new Promise((failure) => account.save({ queryConfig, failure }));
  expect(failure).toMatchObject({ message: expect.stringContaining("Gone") });
});

test("without UTC a moment is read as it was saved, on both sides of a clock change", async () => {
  workIn(ApplicationMode.Online);
  const isUtc = vi.spyOn(applicationUtils, "useUTC").mockReturnValue(false);
  // January and July, 23:30 local time, so one moment lies in winter time and the other in summer
  // time, whatever the session's offset is.
  const moments = [0, 6].map((month) => new Date(2026, month, 1, 23, 30));
  const records = moments.map((StartDate, index) =>
    client.models["Activity"]?.create({ Id: id(600 + index), Title: "Clocks", StartDate }),
  ) as BaseModel[];
  let now = 0;
  const restore = replaceEnvironment({ now: () => now });
  // Sign-in and use lie on different sides of a clock change. Who signs in in January has the
  // offset 300 and keeps it in July, although the clock then says 240; the second row is the
  // reverse.
  for (const [signedIn, later, offset] of [
    [Date.UTC(2027, 0), Date.UTC(2027, 6), "300"],
    [Date.UTC(2027, 6), Date.UTC(2028, 0), "240"],
  ] as const) {
    now = signedIn;
    await client.server.signIn();
    // The offset is stored in the background after the sign-in, so the test waits for it before it
    // moves the clock.
    await expect.poll(() => systemData.getValue("SessionClock")).toBe(offset);
    now = later;
    // Creates the records in the first round and updates them in the second, so both ways of
    // writing are covered.
    for (const record of records) await save(record, QueryConfig.create({ modelName: "Activity" }));
    const found = await find("Activity", { property: "Title", value: "Clocks" }, "StartDate");
    expect(found).toEqual(moments);
    // What was read is saved once more.
    for (const [index, record] of records.entries()) {
      record.commit();
      record.set("StartDate", found[index]);
      // The value equals the one the record already has, so it is marked to make sure that it is
      // written again.
      record.markModified("StartDate");
    }
  }
  // Another page signs in, then this one again.
  await systemData.setValue("SessionClock", "300");
  // The data isn't looked at: any read makes this page take over the stored offset.
  await find("Account");
  expect(sessionClock.getOffset()).toBe(300);
  // Now this page's own sign-in is the latest. The next read must keep 240 and not fall back to
  // the 300 that was stored before.
  sessionClock.note(240);
  await find("Account");
  expect(sessionClock.getOffset()).toBe(240);
  restore();
  isUtc.mockRestore();
});
