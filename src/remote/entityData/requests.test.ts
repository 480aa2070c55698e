/*
 * Checks the requests that requestBuilder makes of records and queries, and what readBatch makes
 * of the answer to a batch. Contact and its Activities serve as record and details: query()
 * configures a plain or a batch query for them, and saved() gives a record with no changes
 * pending. textOf and linesOf turn batch bodies into multipart text, so that comparisons see what
 * would travel and not the objects behind it. Server address and time zone are fixed before the
 * first test, because full addresses and date texts depend on them.
 */
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { applicationUtils } from "#data/application/applicationUtils";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import { HasManyAssociation } from "#toolkit/records/association";
import { defineBusinessModels } from "../../../tests/businessModels";
import { readBatch, writeBatch } from "./multipart";
import { requestBuilder } from "./requestBuilder";
import type { BatchBody } from "./requests";

const { Contact, Activity, Account } = defineBusinessModels();
const keys = { ownerModel: Contact, associatedModel: Activity, primaryKey: "Id", foreignKey: "Contact" };
Contact.getAssociations().add(HasManyAssociation.create({ ...keys, name: "Activities" }));
const ownZone = process.env.TZ;
beforeAll(() => {
  // Dubai is four hours ahead of UTC with no summer time, so the same +04:00 is right for the
  // dates in January and in May.
  process.env.TZ = "Asia/Dubai";
  currentUserInfo.serverUrl = "https://crm.example.com/";
});
afterAll(() => {
  // Assigning undefined to a variable of process.env would store the text "undefined", so a zone
  // that wasn't set has to be deleted.
  if (ownZone === undefined) delete process.env.TZ;
  else process.env.TZ = ownZone;
});

const endpoint = "https://crm.example.com/ServiceModel/EntityDataService.svc/";

const query = (columns: string[], isBatch = false) => {
  const queryConfig = QueryConfig.create({ modelName: "Contact", columns, isBatch });
  if (!isBatch) return queryConfig;
  const details = QueryConfig.create({ modelName: "Activity", columns: ["Id", "Title", "Contact"] });
  queryConfig.associationsConfig.add("Activities", details);
  return queryConfig;
};
const saved = (model: typeof Contact, values: object) => {
  const record = model.create({ ...values }) as BaseModel;
  // After the commit the values count as stored, and only a later set makes the record dirty.
  record.commit();
  return record;
};

/** A request as it travels, its lines without the carriage returns. */
const textOf = (body: unknown) => writeBatch(body as BatchBody, "b").replaceAll("\r\n", "\n");

test("a record goes with what is set of it, each value in the form of its type", () => {
  const record = Contact.create({
    ...{
      Id: "c1",
      Name: "O'Neil",
      Account: Account.create({ Id: "a1" }),
      Owner: null,
      Age: 41,
      Rate: 0.1,
      Active: true,
    },
    ...{ Birth: new Date(2013, 4, 1), Wakes: new Date(2020, 0, 1, 6, 30, 15), Met: new Date(2013, 4, 1, 10) },
    Photo: "photo.png",
  });
  // Account.Name is a column of another record. Neither it nor Photo turns up in the expected
  // data.
  const columns = [...Contact.getColumnNames(), "Account.Name"];
  const bodies = [true, false].map((isUtc) => {
    vi.spyOn(applicationUtils, "useUTC").mockReturnValue(isUtc);
    return requestBuilder.buildRequest({ action: "create", record, queryConfig: query(columns) });
  });
  vi.restoreAllMocks();
  // What both bodies share: a lookup becomes the address of its entity, Rate travels as text while
  // Age stays a number, and a null that was set is sent too.
  const plain = {
    ...{ Id: "c1", Name: "O'Neil", Account: { __metadata: { uri: "AccountCollection(guid'a1')" } }, Owner: null },
    ...{ Age: 41, Rate: "0.1", Active: true },
  };
  // With UTC on, Birth and Wakes keep their clock reading and only get the offset +00:00: midnight
  // in Dubai stays 00:00 and isn't moved to 20:00 of the day before. Wakes also loses its 15
  // seconds there. Met has +04:00 both times.
  expect(bodies).toEqual([
    {
      ...{ requestUri: `${endpoint}ContactCollection`, method: "POST" },
      data: {
        ...{ ...plain, Birth: "2013-05-01T00:00:00+00:00", Wakes: "2020-01-01T06:30:00+00:00" },
        Met: "2013-05-01T10:00:00+04:00",
      },
    },
    {
      ...{ requestUri: `${endpoint}ContactCollection`, method: "POST" },
      data: {
        ...{ ...plain, Birth: "2013-05-01T00:00:00+04:00", Wakes: "2020-01-01T06:30:15+04:00" },
        Met: "2013-05-01T10:00:00+04:00",
      },
    },
  ]);
});

test("an update has what changed, also what was cleared", () => {
  const record = saved(Contact, { Id: "c1", Name: "Ann", Account: "a1", Rate: 5, Photo: "old" });
  for (const column of ["Account", "Rate"]) record.set(column, null);
  record.set("Photo", "new");
  const queryConfig = query(Contact.getColumnNames());
  expect(requestBuilder.buildRequest({ action: "update", record, queryConfig })).toEqual({
    requestUri: `${endpoint}ContactCollection(guid'c1')`,
    method: "MERGE",
    data: { Account: null, Rate: null },
  });
  // An empty Id has to fail while the request is built: without a key the address would be that of
  // the whole collection.
  expect(() => requestBuilder.buildRequest({ action: "destroy", record: saved(Contact, { Id: "" }) })).toThrow();
});

test("a new record and its details are one change set, in which they refer to it", () => {
  const record = Contact.create({ Id: "c1", Name: "Ann" }) as BaseModel;
  // d1 is given as plain values and counts as new; d0 is already committed, so no request may be
  // made of it.
  record.getAssociationStore("Activities").add({ Id: "d1", Title: "Call" }, saved(Activity, { Id: "d0" }));
  const config = { isBatchRequest: true, record, queryConfig: query(["Id", "Name"], true) };
  const request = requestBuilder.buildRequest({ action: "create", ...config });
  expect([request.requestUri, request.method]).toEqual([`${endpoint}$batch`, "POST"]);
  // The outer boundary b encloses one change set with its own boundary 0_b. The contact's part
  // carries Content-ID 1, and the activity names it as $1 in place of an address that doesn't
  // exist yet.
  expect(textOf(request.data)).toBe(`--b
Content-Type: multipart/mixed; boundary=0_b

--0_b
Content-Type: application/http
Content-Transfer-Encoding: binary
Content-ID: 1

POST ContactCollection HTTP/1.1
Accept: application/json;odata=verbose,*/*;q=0.1
Content-Type: application/json;odata=verbose

{"Id":"c1","Name":"Ann"}
--0_b
Content-Type: application/http
Content-Transfer-Encoding: binary

POST ActivityCollection HTTP/1.1
Accept: application/json;odata=verbose,*/*;q=0.1
Content-Type: application/json;odata=verbose

{"Id":"d1","Title":"Call","Contact":{"__metadata":{"uri":"$1"}}}
--0_b--

--b--
`);
});

/** What a batch asks for, a line for each request. */
const linesOf = (body: unknown) =>
  [...textOf(body).matchAll(/^(.*) HTTP\/1.1\n(?:.+\n)*\n(.*)/gm)].map(([, ...line]) => line.join(" ").trim());

test("changed details go after their record, and alone where it hasn't changed", () => {
  const record = saved(Contact, { Id: "c1", Name: "Ann" });
  const store = record.getAssociationStore("Activities");
  const [changed, removed] = ["d1", "d2"].map((Id) => saved(Activity, { Id, Title: "Call" }));
  store.add(changed!, removed!);
  // Nothing is committed between the calls, so each one lists what has piled up since the start:
  // the removal of d2 comes back in the last.
  const update = () => {
    const config = { isBatchRequest: true, record, queryConfig: query(["Id", "Name", "Photo"], true) };
    return requestBuilder.buildRequest({ action: "update", ...config }).data;
  };
  expect(update()).toEqual({ __batchRequests: [] });
  store.remove(removed!);
  expect(linesOf(update())).toEqual(["DELETE ActivityCollection(guid'd2')"]);
  changed!.set("Title", "Mail");
  // The contact exists already, so d3 refers to it by its address and not by $1.
  store.add({ Id: "d3", Contact: "c1" });
  // Photo makes the contact dirty but isn't written to its body, hence the MERGE with {}.
  record.set("Photo", "new.png");
  expect(linesOf(update())).toEqual([
    "MERGE ContactCollection(guid'c1') {}",
    `MERGE ActivityCollection(guid'd1') {"Title":"Mail"}`,
    `POST ActivityCollection {"Id":"d3","Contact":{"__metadata":{"uri":"ContactCollection(guid'c1')"}}}`,
    "DELETE ActivityCollection(guid'd2')",
  ]);
});

test("reads travel together: a record with its details, several models, counts", () => {
  const queryConfig = query(["Id", "Name"], true);
  const read = { action: "read" as const, isBatchRequest: true };
  const withDetails = requestBuilder.buildRequest({ ...read, record: "c1", params: { Id: "c1" }, queryConfig });
  const filters = Filter.create({ property: "Name", value: "Ann" });
  // Filters belong to the queries by position: null leaves the first without one, while top holds
  // for both.
  const several = { multipleModels: true, queryConfigs: [query(["Id"]), query(["Name"])], filters: [null, filters] };
  const count = requestBuilder.buildRequestForCount({ modelName: "Contact", filters, buildShortPath: true });
  expect(
    [
      withDetails,
      requestBuilder.buildRequest({ ...read, ...several, top: 5 }),
      requestBuilder.buildRequest({ isBatchRequest: true, requests: [count] }),
    ].flatMap(({ data }) => linesOf(data)),
  ).toEqual([
    "GET ContactCollection(guid'c1')?$select=Id,Name",
    "GET ActivityCollection?$expand=Contact&$select=Id,Title,Contact/Id,Contact/Name&$filter=Contact/Id eq (guid'c1')&$top=-1",
    "GET ContactCollection?$select=Id&$top=5",
    "GET ContactCollection?$select=Name&$filter=Name eq 'Ann'&$top=5",
    "GET ContactCollection/$count/?$filter=Name eq 'Ann'",
  ]);
  // Params that aren't the key go to the end with name and value encoded; otherwise the & in "c&d"
  // would begin another parameter.
  const [params, single] = [{ "a b": "c&d" }, query(["Id"])];
  expect(requestBuilder.buildRequest({ action: "read", params, queryConfig: single }).requestUri).toBe(
    `${endpoint}ContactCollection?$select=Id&a%20b=c%26d`,
  );
});

test("the answer to a batch is read whole or not at all", () => {
  const http = "Content-Type: application/http\r\n\r\nHTTP/1.1";
  const json = "Content-Type: application/json\r\n\r\n";
  const changes = `--ab\r\n${http} 201 Created\r\n${json}{"d":{"Id":"1"}}\r\n--ab\r\n${http} 204 No Content\r\n\r\n\r\n--ab--\r\n`;
  const text = [
    `--a\r\n${http} 200 OK\r\n${json}{"d":{"results":[]}}`,
    `--a\r\nContent-Type: multipart/mixed; boundary="ab"\r\n\r\n${changes}`,
    `--a\r\n${http} 404 Not Found\r\n${json}{"error":{"code":1}}`,
    `--a\r\n${http} 200 OK\r\nContent-Type: text/plain\r\n\r\n17\r\n--a--`,
  ].join("\r\n");
  // A refused part doesn't spoil the others: it gives a message and its body as raw text. A plain
  // text answer stays a string, here "17".
  expect(readBatch(text, "multipart/mixed; boundary=a").__batchResponses).toMatchObject([
    { data: { results: [] } },
    { __changeResponses: [{ statusCode: 201, data: { Id: "1" } }, { statusCode: 204 }] },
    { message: "404 Not Found", response: { statusCode: 404, body: '{"error":{"code":1}}' } },
    { data: "17" },
  ]);
  // Cutting five characters takes off the closing --a--, which marks the end of the answer. The
  // second text is a web page with no parts at all.
  for (const cut of [text.slice(0, -5), "<html>Welcome to our hotel</html>"]) {
    expect(() => readBatch(cut, "multipart/mixed; boundary=a")).toThrow();
  }
});
