/*
 * Tests queries to the data service: how a config becomes a select, how rows and values are read,
 * which changes are refused, and what happens to answers that can't be used. One server with the
 * data of a small company serves the whole file; its state is recorded at the start and put back
 * before each test. The first tests work on builders and parsers alone, without a request. The
 * later ones go through stores, proxies and executors, and set rules on the server where they need
 * a bad answer.
 */
import { afterAll, beforeAll, beforeEach, expect, test, vi } from "vitest";
import { InvalidParameterException, ServerNotReachableException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { serializer } from "#core/serializing/serializer";
import { ApplicationMode, DataSourceType, DataValueType, Proxies, QueryType } from "#core/vocabulary/enums";
import { FilterGroup } from "#data/dataService/filters";
import { BatchQuery, DeleteQuery, SelectQuery } from "#data/dataService/queries";
import { queryFilterConverter } from "#data/dataService/queryFilterConverter";
import type { BaseModel } from "#data/models/baseModel";
import { ModelCollection } from "#data/queries/modelCollection";
import { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { dataUtils } from "#data/utilities/dataUtils";
import { promised } from "#toolkit/answer";
import { root } from "#toolkit/classes/registry";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import type { Store } from "#toolkit/records/store";
import { ann, id, smallCompany } from "../../../dev/server/tests/smallCompany";
import { connectServer, defineServerModels } from "../../../tests/businessServer";
import { executeQuery } from "./execution";
import { queryExecutorDataParser } from "./queryAnswers";
import { QueryBuilder } from "./queryBuilder";
import { QueryExecutor } from "./queryExecutor";
import { QueryProxy } from "./queryProxy";
import { DataServiceQueryResponse } from "./queryResponse";
import "#remote/requests/serviceResponseParser";
import "./dataProxy";
import "./dataServiceProxy";
import "./webKitQueryExecutor";

let server: Awaited<ReturnType<typeof connectServer>>;
const models = defineServerModels(smallCompany.models);
/**
 * `more` comes last, so a test can add to the config or replace what stands before it.
 */
const columnsOf = (modelName: string, columns: string[], more: Partial<QueryConfig> = {}) =>
  QueryConfig.create({ modelName, columns, ...more });

beforeAll(async () => {
  root.SysSettings = { MobileApplicationMode: ApplicationMode.Online };
  server = await connectServer({ company: smallCompany });
  QueryExecutor.initializeManager("webkit");
  // Taken once the server is connected, so this is the state that each test starts from.
  server.server.controls.snapshot();
});
beforeEach(() => server.server.controls.restore());
afterAll(() => server.close());

test("a select asks for lookups by identifier and name, leaves files out, and reads what decides the order", () => {
  // Each case gives the columns asked for, further settings and the paths expected. A suffix is
  // the order's direction and position: in the last case "CreatedOn" comes first and descending,
  // hence "CreatedOn 2 1", and is selected though nobody asked for it. "Name" follows as "1 2",
  // and "Account" gets an entry of its own, "1 3", beside its two paths. "Photo.Data" shrinks to
  // "Photo.Id" unless binary columns are let in.
  const cases: [columns: string[], more: object, selected: string[]][] = [
    [
      ["Name", "Account", "Account.Owner.Name", "Photo.Data"],
      {},
      ["Name", "Account.Id", "Account.Name", "Account.Owner.Id", "Account.Owner.Name", "Photo.Id"],
    ],
    [["Account.Owner"], { expandLookupColumns: false }, ["Account.Id", "Account.Owner.Id", "Account.Owner.Name"]],
    [["Account"], { expandLookupColumns: false }, ["Account.Id"]],
    [["Photo.Data"], { excludeBinaryColumns: false }, ["Photo.Id", "Photo.Data"]],
    [["[Activity:Contact].Title"], {}, ["[Activity:Contact].Title"]],
    [
      ["Name", "Account"],
      { orderByColumns: [{ column: "CreatedOn", orderType: "desc" }, "Name", "Account"] },
      ["Name 1 2", "Account.Id", "Account.Name", "CreatedOn 2 1", "Account 1 3"],
    ],
  ];
  for (const [columns, more, selected] of cases) {
    const query = QueryBuilder.create({ queryConfig: columnsOf("Contact", columns, more) }).buildSelect();
    // Looks at the serialized form, which is what a server would get, rather than at the query
    // object.
    const { columns: written } = serializer.getSerializableProperty(query, true) as { columns: Record<string, any>[] };
    // Columns that don't take part in the order have no position above 0 and get no suffix.
    const order = ({ orderDirection, orderPosition }: Record<string, any>) =>
      orderPosition > 0 ? ` ${orderDirection} ${orderPosition}` : "";
    expect(written.map((column) => column.expression.columnPath + order(column))).toEqual(selected);
  }
});

test("a row becomes a record whose lookups are records, as far as there are any", () => {
  // Keeps the warning out of the test's output and lets it be counted below.
  const warned = vi.spyOn(logger, "warn").mockImplementation(() => {});
  const columns = ["Account.Owner.Name", "Account", "[Activity:Contact].Title", "Name"];
  // The second row has an empty account identifier, and a name for the account's owner without any
  // identifier.
  const rows = [
    {
      Name: "Ann",
      "Account.Id": id(101),
      "Account.Name": "Alpha",
      "Account.Owner.Id": ann,
      "Account.Owner.Name": "Eva",
    },
    { Name: "", "Account.Id": "", "Account.Owner.Name": "nobody" },
  ];
  const records = DataServiceQueryResponse.createSelectRecords({ rows }, columnsOf("Contact", columns));
  const shown = records.map((record) =>
    ["Name", "Account.Name", "Account.Owner.Name", "Account"].map((path) => record.get(path)),
  );
  // In the second record the empty name is read as null and the account is null, so paths that
  // lead through it give undefined; "nobody" is not taken over.
  expect(shown).toEqual([
    ["Ann", "Alpha", "Eva", expect.objectContaining({ isModel: true })],
    [null, undefined, undefined, null],
  ]);
  // Records that were read count as saved and unchanged.
  expect(records.some(({ dirty, phantom }) => dirty || phantom)).toBe(false);
  // One warning for both rows together, not one for each.
  expect(warned).toHaveBeenCalledOnce();
});

test("values are read by their types", () => {
  const { Date: day, Time, DateTime, Lookup, Text } = DataValueType;
  // A DateTime without a zone is read as UTC. Date and Time keep the figures as written and take
  // them as local: midnight UTC on 1 May becomes local midnight on 1 May, in whatever zone the
  // test runs (month 4 is May). Without a type, a text becomes a date only if the whole of it is
  // one. An empty text is null for dates and lookups, but stays as it is for Text.
  const values: [value: unknown, type: DataValueType | undefined, read: unknown][] = [
    ["2020-05-01T10:00:00", DateTime, new Date("2020-05-01T10:00:00Z")],
    ["2020-05-01T00:00:00Z", day, new Date(2020, 4, 1)],
    ["1970-01-01T06:30:00.000Z", Time, new Date(1970, 0, 1, 6, 30)],
    ["", DateTime, null],
    ["", Lookup, null],
    [ann, Lookup, ann],
    ["", Text, ""],
    ["2020-05-01T10:00:00.000Z", Text, "2020-05-01T10:00:00.000Z"],
    ["2020-05-01T10:00:00.000Z", undefined, new Date("2020-05-01T10:00:00Z")],
    ["since 2020-05-01T10:00:00.000Z", undefined, "since 2020-05-01T10:00:00.000Z"],
  ];
  for (const [value, type, read] of values) expect(queryExecutorDataParser.parseValue(value, type)).toEqual(read);
});

test("a change that would reach every record is refused", async () => {
  const none = queryFilterConverter.convert({ property: "Id", funcType: "in", funcArgs: [] }, "Contact");
  const erase = (filters: unknown) => DeleteQuery.create({ rootSchemaName: "Contact", filters });
  // Neither filter narrows anything down: one is an "in" with no values, the other a group that
  // holds only an empty group.
  const ended = [none, FilterGroup.create({ items: { a: FilterGroup.create({}) } })].map((filters) => erase(filters));
  // The batch shows that such a query is also found inside another. With two data sources for each
  // of the three, six attempts must fail.
  for (const query of [...ended, BatchQuery.create({ queries: ended })]) {
    for (const dataSourceType of [DataSourceType.DataService, DataSourceType.SQLite]) {
      const done = executeQuery(query.type as QueryType, { query, dataSourceType });
      await expect(done).rejects.toBeInstanceOf(InvalidParameterException);
    }
  }
  // The refusal comes before anything is sent.
  expect(server.server.controls.log()).toEqual([]);
});

const names = (records: readonly BaseModel[]) => records.map((record) => record.get("Name"));

test("the older form of a query reads all records of a model, with their lookups", async () => {
  // "esq" is the type under which DataServiceDataProxy is published.
  const read = (proxy: string) => dataUtils.load({ modelName: "Contact", columns: ["Name", "Owner", "Age"], proxy });
  const records = await read("esq");
  // A contact without an owner has a null lookup, so the path to the owner's name gives undefined,
  // while its empty age is null.
  expect(records.map((record) => [record.get("Name"), record.get("Owner.Name"), record.get("Age")])).toEqual([
    ["Ann O'Neil", undefined, null],
    ["Ben Smith", "Ann O'Neil", 41],
    ["Юлия Смирнова", "Ben Smith", 35],
    ["100% <b>", undefined, null],
  ]);
  const [{ body } = { body: "" }] = server.server.controls.log();
  // The lookup is asked for by its two paths, and no column is added that wasn't in the config.
  expect(Object.keys(JSON.parse(body).columns.items)).toEqual(["Name", "Owner.Id", "Owner.Name", "Age"]);
  // The status says success, but the body is no JSON; the load must fail rather than give an empty
  // list.
  server.server.controls.rule({ match: { path: "SelectQuery" }, do: { status: 200, body: "<html>" } });
  await expect(read("esq")).rejects.toMatchObject({ message: "Data service error" });
});

test("a query of one's own is paged and counted by its own filters", async () => {
  // Matches contacts whose age is set, which are two of the four.
  const filters = queryFilterConverter.convert({ property: "Age", value: null, isNot: true }, "Contact");
  const query = SelectQuery.create({ rootSchemaName: "Contact", columns: ["Name", "Id"], filters });
  const createRecordFn = (row: object) => models["Contact"]!.create({ ...row }) as BaseModel;
  // The store must not choose a proxy by itself, as the test gives it one with its own query.
  const store = BaseStore.create({ model: "Contact", pageSize: 1, autoSetProxy: false });
  store.setConfig({ proxy: QueryProxy.create({ query, createRecordFn }) as never });
  const load = (page: number) =>
    new Promise((callback) =>
      store.loadPage(page, {
        // Names and count are taken inside the callback, before the next page replaces what the
        // store holds.
        callback: () => callback([names(store.getRange() as BaseModel[]), store.getTotalCount()]),
      }),
    );
  // The count known after a page is not the real one: it is 2 after the first page and 3 after the
  // second, though two contacts match.
  expect([await load(1), await load(2)]).toEqual([
    [["Ben Smith"], 2],
    [["Юлия Смирнова"], 3],
  ]);
  // Asking for the actual count gives 2, so the query's own filter is used for counting as well.
  const total = await new Promise((success, failure) => store.getActualTotalCount({ success, failure }));
  expect(total).toBe(2);
});

test("several models are read together only when each has its answer", async () => {
  const { Contact, Account } = models;
  // The configs stand in the same order as the models below.
  const queryConfigs = ["Contact", "Account"].map((name) => columnsOf(name, ["Id"]));
  const read = () =>
    promised<KeyedCollection<Store>>((answers) =>
      ModelCollection.load({ proxy: Proxies.DataService, models: [Contact!, Account!], queryConfigs, ...answers }),
    );
  expect((await read()).get("Account")?.getCount()).toBe(2);
  // Answers a batch of two queries with a single result. The load must then fail as a whole,
  // instead of giving one filled store and one empty.
  server.server.controls.rule({
    match: { path: "BatchQuery" },
    do: { status: 200, body: '{"queryResults":[{"rows":[]}]}' },
  });
  await expect(read()).rejects.toBeInstanceOf(ServerNotReachableException);
});

test("a browser has no local queries, and hears of an answer that can't be read", async () => {
  const told = vi.spyOn(console, "log").mockImplementation(() => {});
  const query = SelectQuery.create({ rootSchemaName: "Contact", columns: ["Id"] });
  // Without an argument the property is left out altogether, so the executor's default source is
  // used.
  const select = (dataSourceType?: DataSourceType) =>
    executeQuery(QueryType.Select, { query, ...(dataSourceType && { dataSourceType }) });
  // The elements are evaluated in order, so the calls are counted after the local select has
  // ended: no rows and one message.
  expect([await select(DataSourceType.SQLite), told.mock.calls.length]).toEqual([{ rows: [] }, 1]);
  server.server.controls.rule({ match: { path: "SelectQuery" }, do: { status: 200, body: "<html>" } });
  await expect(select()).rejects.toBeInstanceOf(ServerNotReachableException);
  // The same query works again afterwards, so the bad answer was given just once. Empty objects
  // match any row; what counts is that there are four, with Ann's first.
  expect(await select()).toMatchObject({ rows: [{ Id: ann }, {}, {}, {}] });
});
