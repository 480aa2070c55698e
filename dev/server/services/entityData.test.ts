/*
 * Exercises the OData service over HTTP against one server with a small company. Before each test
 * the records are restored and the default user signs in, so tests may change both freely. `ask`
 * and `find` send single requests and reduce the answers to what is compared, while `batch`,
 * `changeSet` and `post` do the same for multipart requests. Rows are known by the last digits of
 * their identifiers, and refusals by status and code.
 */
import { afterAll, beforeEach, expect, test } from "vitest";
import { startServer } from "../servers";
import { emptyId } from "../store/values";
import { Caller, type Sent } from "../tests/client";
import { ann, id, smallCompany } from "../tests/smallCompany";

const started = await startServer({ company: smallCompany });
const caller = new Caller(started);

// The records must be back in place before the sign-in, and the sign-in undoes what a test did by
// signing in as somebody else.
beforeEach(async () => {
  started.server.begin();
  await caller.signIn();
});
afterAll(() => started.close());

const endpoint = "0/ServiceModel/EntityDataService.svc/";
const utc = { useutc: "true" };
const contact = `ContactCollection(guid'${ann}')`;

/** What the service answers: its status, and the body as far as it is JSON. */
async function ask(address: string, sent: Sent = {}): Promise<[number, any]> {
  // The caller's headers come last, so that a test can override `useutc`.
  const answer = await caller.send(endpoint + address, { ...sent, headers: { ...utc, ...sent.headers } });
  const text = await answer.text();
  // Counts and empty bodies are no JSON objects and stay texts.
  return [answer.status, text.startsWith("{") ? JSON.parse(text) : text];
}

/** The last digits of the rows' identifiers. */
async function find(address: string): Promise<unknown> {
  const [status, body] = await ask(address);
  // An identifier ending in "003" becomes 3. A refusal becomes a pair such as [400, 4], which no
  // list of found rows is mistaken for in these cases.
  return status === 200 ? body.d.results.map(({ Id }: any) => Number(Id.slice(-3))) : [status, body.error.code];
}

test("entities have the members that are asked for, each as its type is written", async () => {
  const select =
    "Name,Age,IsActive,BirthDate,WakesAt,CreatedOn,AccountId,Account/Name,Account/Amount,Account/Owner/Name";
  const [, one] = await ask(`${contact}?$expand=Account/Owner&$select=${select}`);
  // The birth date is 610 days before 1970, which is midnight UTC of 1 May 1968. The empty owner
  // is still written as an entity, with the empty identifier and a null name.
  expect(one.d).toEqual({
    __metadata: { uri: contact, type: "Contact" },
    Name: "Ann O'Neil",
    Age: null,
    IsActive: true,
    BirthDate: "/Date(-52704000000)/",
    WakesAt: null,
    CreatedOn: expect.stringMatching(/^\/Date\(\d+\)\/$/),
    AccountId: id(101),
    Account: {
      __metadata: { uri: `AccountCollection(guid'${id(101)}')` },
      Id: id(101),
      Name: "Alpha",
      Amount: "12.50",
      Owner: {
        __metadata: { uri: `ContactCollection(guid'${emptyId}')` },
        Id: emptyId,
        Name: null,
      },
    },
  });
  const [, list] = await ask("ContactCollection?$top=1");
  const columns = started.server.store.models.get("Contact").columns;
  // Without `$select` all columns come, lookups under their name with "Id" behind it.
  const names = columns.map(({ name, type }) => (type === "lookup" ? `${name}Id` : name));
  expect(Object.keys(list.d.results[0]).sort()).toEqual(["__metadata", ...names].sort());
  expect(await ask("ContactCollection/$count/?$filter=Age eq null")).toEqual([200, "2"]);
});

test("filters select what they say, or are refused", async () => {
  // The expected numbers are the rows that match. The user's clock is two hours ahead of UTC, so
  // 22:00 on 30 April 1968 finds a birthday on 1 May, just as midnight of that day does. The
  // refused cases include leftover text, unknown columns, paths without their variable and values
  // of the wrong type.
  const cases: [model: string, filter: string, expected: unknown][] = [
    ["Contact", "(startswith(Name,'юлия') or startswith(Name,'Юлия'))", [3]],
    ["Contact", "Name eq 'Ann O''Neil'", [1]],
    ["Contact", "substringof('100%25 %3C',Name)", [4]],
    ["Contact", "endswith(toupper,Name)", [400, 4]],
    ["Contact", "toupper(Name) eq 'BEN SMITH'", [2]],
    ["Contact", "Age ge 35 and Age lt 41 or IsActive eq true", [1, 3]],
    ["Contact", "Age gt 1 and (IsActive eq false or Age eq 35)", [2, 3]],
    ["Contact", "not(Age eq 35 and Owner/Id ne null)", [1, 2, 4]],
    ["Contact", `Owner/Id eq (guid'${ann.toUpperCase()}')`, [2]],
    ["Contact", `OwnerId eq guid'${ann}'`, [2]],
    ["Contact", "Account/Id eq null", [4]],
    ["Contact", "Account/CreatedOn ne null", [1, 2]],
    ["Contact", "Account/Owner/Name eq 'Ben Smith'", [2]],
    ["Contact", "BirthDate eq datetime'1968-05-01T00%3A00%3A00'", [1]],
    ["Contact", "BirthDate eq datetime'1968-04-30T22:00:00'", [1]],
    ["Contact", "BirthDate eq datetime'1968-05-01T00:00:00+02:00'", [1]],
    ["Contact", "WakesAt lt datetime'2026-05-01T07:00:00+02:00'", [2]],
    ["Contact", "ActivityCollectionByContact/any(x: x/Title eq 'call' and year(x/StartDate) eq 2026)", [1]],
    ["Contact", "not(ActivityCollectionByContact/any(x: substringof('call',x/Title)))", [3, 4]],
    ["Contact", "ActivityCollectionByContact/any(x: Title eq 'Call')", [400, 4]],
    ["Contact", "ContactCollectionByAccount/any(x: x/Name ne null)", [400, 4]],
    ["Activity", "day(StartDate) eq 2", [201]],
    ["Activity", "StartDate ge datetime'2026-05-04T08:00:00'", [202, 203]],
    ["Account", "Amount gt 7.5", [101]],
    ["Contact", "", [400, 4]],
    ["Contact", "Nothing eq 1", [400, 4]],
    ["Contact", "Name eq 'a' or", [400, 4]],
    ["Contact", "Name eq 'a') or (1 eq 1", [400, 4]],
    ["Contact", "Name eq 'open", [400, 4]],
    ["Contact", "Name", [400, 4]],
    ["Contact", "Age eq 'old'", [400, 4]],
    ["Contact", "StartDate eq 1", [400, 4]],
    ["Nothing", "Id ne null", [400, 4]],
  ];
  for (const [model, filter, expected] of cases) {
    // Soft expectations let the remaining cases run after a failure, and the filter as message
    // tells which one failed.
    expect.soft(await find(`${model}Collection?$select=Id&$filter=${filter}`), filter).toEqual(expected);
  }
});

test("pages come by Id or by the order that is asked for", async () => {
  // A token for the second record leaves the third and fourth. Options that the service doesn't
  // know are passed over, but a malformed order or number is refused.
  const cases: [options: string, expected: unknown][] = [
    ["$top=-1", [1, 2, 3, 4]],
    ["$skip=0&$top=2", [1, 2]],
    [`$skiptoken=guid'${id(2)}'&$top=100`, [3, 4]],
    ["$orderby=Name desc&$skip=1&$top=2", [2, 1]],
    ["$orderby=Account/Name desc,Name asc&$top=2&unknown=1", [2, 1]],
    ["$orderby=Name up", [400, 4]],
    ["$top=many", [400, 4]],
  ];
  for (const [options, expected] of cases) {
    expect.soft(await find(`ContactCollection?$select=Id&${options}`), options).toEqual(expected);
  }
});

test("a record is created, changed and deleted, and a create that comes again is refused", async () => {
  const body = {
    Id: id(9),
    Name: "New",
    Age: null,
    Account: { __metadata: { uri: `AccountCollection(guid'${id(101)}')` } },
    BirthDate: "1999-12-31T00:00:00+03:00",
    WakesAt: "2013-05-01T10:30:00+00:00",
  };
  // The day and the time are kept as written: the birth date stays 31 December although its moment
  // is still the 30th in UTC, and 10:30 comes back as 37800000 milliseconds after midnight.
  const [status, { d }] = await ask("ContactCollection", { body });
  expect([status, d.Id, d.AccountId, d.BirthDate, d.WakesAt]).toEqual([
    201,
    id(9),
    id(101),
    "/Date(946598400000)/",
    "/Date(37800000)/",
  ]);
  // The same identifier again fails in the database itself, hence code 2 with status 500 and the
  // database's own words.
  const [again, { error }] = await ask("ContactCollection", { body });
  expect([again, error.code, error.message.value]).toEqual([500, 2, expect.stringContaining("PRIMARY KEY")]);

  const address = `ContactCollection(guid'${id(9)}')`;
  // Applied in this order to the one record. An empty body changes nothing and still succeeds; an
  // emptied required column, an unknown column and a lookup to another model's record are refused.
  const changes: [string, unknown, number][] = [
    [address, { Account: null, Owner: { __metadata: { uri: contact } } }, 204],
    [address, "", 204],
    [address, { Name: "" }, 400],
    [address, { Nothing: 1 }, 400],
    [address, { Owner: { __metadata: { uri: `AccountCollection(guid'${id(101)}')` } } }, 400],
    [`ContactCollection(guid'${id(77)}')`, { Name: "x" }, 404],
  ];
  for (const [address, body, expected] of changes) {
    expect.soft((await ask(address, { method: "MERGE", body: body as object }))[0]).toBe(expected);
  }
  const [, changed] = await ask(`${address}?$select=Name,AccountId,OwnerId`);
  // The refused changes left no trace: the name is still the first one. A lookup set to null reads
  // as the empty identifier.
  expect(changed.d).toMatchObject({ Name: "New", AccountId: emptyId, OwnerId: ann });
  const remove = () => ask(address, { method: "DELETE" });
  // The calls run from left to right, so the second delete and the read behind it meet a record
  // that is already gone.
  expect([(await remove())[0], (await remove())[0], (await ask(address))[1].error.code]).toEqual([204, 404, 1]);
});

test("decimals are texts, however clients write them", async () => {
  const address = `AccountCollection(guid'${id(101)}')`;
  // Numbers come back as texts, and an exponent is written out: "1e-7" is told as "0.0000001".
  for (const [sent, told] of [
    ["12.50", "12.50"],
    [3, "3"],
    ["1e-7", "0.0000001"],
  ]) {
    await ask(address, { method: "MERGE", body: { Amount: sent } });
    expect((await ask(address))[1].d.Amount).toBe(told);
  }
});

test("moments are told in UTC, or as the clock on the user's wall shows them", async () => {
  const address = `ActivityCollection(guid'${id(202)}')?$select=StartDate`;
  const moment = Date.parse("2026-05-04T08:00:00Z");
  expect((await ask(address))[1].d.StartDate).toBe(`/Date(${moment})/`);
  // An empty `useutc` asks for the wall clock, which moves 08:00 UTC to 10:00.
  const local = (await ask(address, { headers: { useutc: "" } }))[1].d.StartDate;
  expect(local).toBe(`/Date(${moment + 2 * 3600_000})/`);
  // The part behind "?" only selects columns for reading and is cut off for the change. Unlike a
  // plain date or time, a moment is converted: 10:00 at +03:00 is 07:00 UTC.
  await ask(address.split("?")[0]!, { method: "MERGE", body: { StartDate: "2013-05-01T10:00:00+03:00" } });
  expect((await ask(address))[1].d.StartDate).toBe(`/Date(${Date.parse("2013-05-01T07:00:00Z")})/`);
});

test("refusals carry a body, by which they differ from an expired sign-in", async () => {
  await caller.signIn("ben");
  const account = `AccountCollection(guid'${id(101)}')`;
  // Ben signs in but may not delete accounts, so the service itself refuses, with code 5 in the
  // body.
  const [status, { error }] = await ask(account, { method: "DELETE" });
  expect([status, error.code]).toEqual([403, 5]);
  // A wrong token is turned away before any service is asked: the same status 403, but an empty
  // body.
  const bare = await caller.send(endpoint + account, { method: "DELETE", headers: { orvcsrf: "wrong" } });
  expect([bare.status, await bare.text()]).toEqual([403, ""]);
  await caller.signIn("ivo");
  // Ivo may not even read contacts.
  expect((await ask(contact))[0]).toBe(403);
});

test("files and pictures come and go as they are", async () => {
  const image = `SysImageCollection(guid'${id(301)}')/Data`;
  // Bytes are compared by their number only, next to status and content type.
  const get = async (address: string) => {
    const answer = await caller.send(address);
    return [answer.status, answer.headers.get("content-type"), (await answer.arrayBuffer()).byteLength];
  };
  expect(await get(`${endpoint}${image}?ForceUseSession=true&X-Quovane-Mobile=true`)).toEqual([200, "image/png", 8]);
  // The same picture by another address, which names model, column and identifier.
  expect(await get(`img/entity/hash/SysImage/Data/${id(301)}`)).toEqual([200, "image/png", 8]);
  expect(await get(`img/entity/hash/Contact/Photo/${ann}`)).toEqual([200, "image/png", 8]);
  // This contact has no photo, and here that is a 404.
  expect((await get(`img/entity/hash/Contact/Photo/${id(2)}`))[0]).toBe(404);
  // A binary column doesn't take a text that names a file; its bytes come by PUT.
  const named = await ask(image.replace("/Data", ""), { method: "MERGE", body: { Data: "file:../server.db" } });
  expect(named[0]).toBe(400);
  const headers = { orvcsrf: "", "content-type": "application/octet-stream" };
  const put = await caller.send(endpoint + image, { method: "PUT", headers, body: Buffer.from("<html>") });
  // The six bytes of "<html>" replace the picture and are told as a plain stream of bytes.
  expect([put.status, await get(endpoint + image)]).toEqual([204, [200, "application/octet-stream", 6]]);
});

/** A batch as clients write it, and its answer: the status and body of each part, those of a change set in a list. */
async function batch(content: string, headers: Record<string, string> = {}): Promise<unknown[]> {
  const type = "multipart/mixed; boundary=batch_1";
  // Multipart lines end in CRLF, so the templates below can be written with plain line breaks.
  const body = content.trim().replaceAll("\n", "\r\n");
  const answer = await caller.send(`${endpoint}$batch`, {
    body,
    headers: { ...utc, "content-type": type, ...headers },
  });
  const text = await answer.text();
  expect([answer.status, answer.headers.get("content-type")]).toEqual([202, "multipart/mixed; boundary=answers"]);
  // What stands before the first boundary and behind the closing one is no part, hence the slice.
  const parts = text.split(/--answers(?:--)?\r\n/).slice(1, -1);
  const read = (part: string) => {
    // Takes the status from the inner HTTP line and the content from behind the first blank line;
    // a 204 leaves the content empty.
    const [, status, content = ""] = /^HTTP\/1\.1 (\d+).*?\r\n\r\n(.*?)\r\n$/ms.exec(part) ?? [];
    return [Number(status), content.startsWith("{") ? JSON.parse(content) : content];
  };
  return parts.map((part) => {
    // A part with a boundary of its own answers a whole change set and becomes a list; one without
    // is a single answer.
    const [, boundary] = /^Content-Type: multipart\/mixed; boundary=(\w+)/.exec(part) ?? [];
    return boundary
      ? part
          .split(new RegExp(`--${boundary}(?:--)?\\r\\n`))
          .slice(1, -1)
          .map(read)
      : read(part);
  });
}

/**
 * Each part brings its own remaining headers, the blank line and the request, so a part must begin
 * with a line break or with a header such as Content-ID.
 */
const changeSet = (parts: readonly string[]) => `
--batch_1
Content-Type: multipart/mixed; boundary=set_1

${parts.map((part) => `--set_1\nContent-Type: application/http\nContent-Transfer-Encoding: binary\n${part}\n`).join("")}--set_1--
--batch_1--`;

/**
 * The leading line break closes the headers of the part, and the empty line before the JSON closes
 * those of the request.
 */
const post = (model: string, values: object) =>
  `\nPOST ${model}Collection HTTP/1.1\nContent-Type: application/json;odata=verbose\n\n${JSON.stringify(values)}`;

test("a batch reads what its parts ask for, with blanks in their addresses", async () => {
  // A full address with unescaped blanks, while the other two parts use addresses relative to the
  // service.
  const address = `${started.address}${endpoint}ContactCollection/$count/?$filter=Name eq 'Ben Smith'`;
  const get = (address: string) => `--batch_1\nContent-Type: application/http\n\nGET ${address} HTTP/1.1\n\n\n`;
  const answers = await batch(
    `${get(`${contact}?$select=Name`)}${get(address)}${get("ContactCollection?$filter=x")}--batch_1--`,
  );
  // Parts outside a change set stand alone: the unreadable filter gets its 400 and the others are
  // answered.
  expect(answers).toEqual([
    [200, { d: { __metadata: { uri: contact, type: "Contact" }, Name: "Ann O'Neil" } }],
    [200, "1"],
    [400, { error: expect.objectContaining({ code: 4 }) }],
  ]);
  expect(await batch("--batch_1--")).toEqual([]);
});

test("a change set saves a record with its details, or nothing", async () => {
  const parent = `Content-ID: 1\n${post("Contact", { Id: id(9), Name: "Ann" })}`;
  // "$1" refers to the contact that the part with Content-ID 1 makes, before the client has any
  // address for it.
  const detail = post("ContactCommunication", { Id: id(19), Contact: { __metadata: { uri: "$1" } }, Number: "+44" });
  const [created] = await batch(changeSet([parent, detail]));
  expect(created).toMatchObject([
    [201, { d: { Id: id(9) } }],
    [201, { d: { ContactId: id(9) } }],
  ]);
  const change = `\nMERGE ContactCollection(guid'${id(9)}') HTTP/1.1\n\n{"Name":"Anna"}`;
  const [refused] = await batch(changeSet([change, post("Contact", { Id: id(8) })]));
  // A refused set has one answer instead of a list, with the reason of the part that failed.
  expect(refused).toMatchObject([400, { error: { code: 3, message: { value: "Name is required" } } }]);
  // The name is still "Ann", so the change made before the failing part was taken back with it.
  expect((await ask(`ContactCollection(guid'${id(9)}')`))[1].d.Name).toBe("Ann");
  const removal = `\nDELETE ContactCollection(guid'${id(9)}') HTTP/1.1\n`;
  // Three levels: the batch has one answer, a change set, which has one part.
  expect(await batch(changeSet([removal]))).toEqual([[[204, ""]]]);
});

test("an export keeps the good changes and names the others by their place", async () => {
  // The second lacks its name and the fourth has an identifier that is already taken; the other
  // two are good.
  const parts = [
    { Id: id(7), Name: "Good" },
    { Id: id(8) },
    { Id: id(9), Name: "Good, too" },
    { Id: ann, Name: "Ann" },
  ];
  const posts = parts.map((values) => post("Contact", values));
  const [answer] = (await batch(changeSet(posts), { continueiferror: "true" })) as [number, any][];
  const [status, { error }] = answer!;
  const type = "Quovane.Core.Entities.Services.ServiceContext+AggregateErrorsException";
  expect([status, error.code, error.innererror.type]).toEqual([500, 2, type]);
  // The list of errors is JSON within a text of the JSON answer, and so needs parsing a second
  // time.
  const { errors } = JSON.parse(error.innererror.message);
  // Places count from 0: 1 is the missing name with code 3, and 3 the repeated identifier with
  // code 2.
  expect(errors.map(({ position, error }: any) => [position, error.code])).toEqual([
    [1, 3],
    [3, 2],
  ]);
  // Records 7 and 9 were kept although 8, between them, was refused.
  expect(await find("ContactCollection?$select=Id")).toEqual([1, 2, 3, 4, 7, 9]);
});
