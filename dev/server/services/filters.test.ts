/*
 * Checks filters by comparing three readings of the same one: fulfils looks at each row in memory,
 * the entity service gets it as text, and the select query gets it as JSON. Rows and filters both
 * draw on one chooser, and the server is started with the very rows that the scene holds. The
 * lists of ids are compared in order, so both services must also return rows in the order in which
 * they were made.
 */
import { expect, test } from "vitest";
import type { Answer } from "../frame";
import { startServer } from "../servers";
import type { Row, Value } from "../store/model";
import { Models } from "../store/models";
import { Caller } from "../tests/client";
import { chance, fulfils, makeFilter, type Scene, writeJson, writeText } from "../tests/filters";
import { id, smallCompany } from "../tests/smallCompany";

const choose = chance(7);
const count = (length: number) => Array.from({ length }, (_, index) => index);
/**
 * Null stands once and each value twice: four values give nine entries, one of them null.
 */
const some = <T extends Value>(values: readonly T[]): Value => choose([null, ...values, ...values]);

/** Rows with values that are easily mistaken: of other alphabets and letter cases, with signs, around midnight, and empty. */
function makeRows(): Record<string, Row[]> {
  const names = [
    "Ann O'Neil",
    "ann",
    "Юлия",
    "юлия смирнова",
    "100%",
    "a_b",
    "<b>&amp;",
    "Ünal",
    "ünal & Co",
    "x+y",
    "Z",
  ];
  // Accounts get 100 to 111, contacts 200 to 289 and activities 500 to 699. The ranges must not
  // overlap and must keep to three digits, because ids are later compared by their last three.
  const accounts = count(12).map((index) => id(100 + index));
  const contacts = count(90).map((index) => id(200 + index));
  // The hours lie around midnight in the scene's zone, two hours ahead: 21:30 UTC is still 23:30
  // of the same day, 22:30 is already 00:30 of the next.
  const moment = () =>
    `2026-0${choose([1, 5, 9])}-0${choose([1, 2])}T${choose(["21", "22", "23", "00", "12"])}:30:00.000Z`;
  // Contacts may refer to id(999), which no account has, so paths through Account also meet a
  // reference that leads nowhere.
  return {
    Account: accounts.map((Id) => ({
      Id,
      Name: choose(names) as string,
      Amount: some(["12.50", "7", "-3", "100.00", "0.10"]),
      PrimaryContact: some(contacts.slice(0, 9)),
    })),
    Contact: contacts.map((Id) => ({
      Id,
      Name: `${choose(names)} ${choose(names)}`,
      Account: some([...accounts, id(999)]),
      Owner: some(contacts.slice(0, 5)),
      BirthDate: some(["1968-05-01", "2001-12-31", "2001-01-01"]),
      WakesAt: some(["06:30:00", "23:30:00"]),
      Age: some([0, 7, 35, 41]),
      IsActive: some([true, false]),
    })),
    Activity: count(200).map((index) => ({
      Id: id(500 + index),
      Title: choose(names) as string,
      Contact: some(contacts),
      StartDate: some([moment()]),
      Minutes: some([10, 50]),
    })),
  };
}

const rows = makeRows();
const scene: Scene = {
  models: new Models(smallCompany.models),
  rows,
  zone: 2,
  paths: {
    Contact: [
      ...["Id", "Name", "BirthDate", "WakesAt", "Age", "IsActive", "Account.Id", "Owner.Id"],
      ...["Account.Name", "Account.Amount", "Owner.Name", "Account.PrimaryContact.Name"],
    ],
    Activity: ["Title", "StartDate", "Minutes", "Contact.Id", "Contact.Account.Name"],
  },
  referring: {
    Contact: [
      ["Activity", "Contact"],
      ["Contact", "Owner"],
    ],
  },
};

test("a filter finds the same rows through both services as by looking at each row", async () => {
  const users = ["SysAdminUnit", "SysImage"];
  // Signing in needs the users of the small company; its other records are left out, so that the
  // generated rows are all there is to find in the models under test.
  const others = Array.from(smallCompany.rows({ seed: 1, size: "small", now: new Date() })).filter(([model]) =>
    users.includes(model),
  );
  const started = await startServer({ company: { ...smallCompany, rows: () => [...others, ...Object.entries(rows)] } });
  const caller = new Caller(started);
  // Minutes with the sign that getTimezoneOffset uses: -120 is two hours ahead of UTC and must
  // agree with the scene's zone of 2.
  await caller.signIn("ann", -120);
  // Straight to the server, which sees the same as over the network, but sooner.
  const headers = { cookie: caller.cookie, orvcsrf: /ORVCSRF=([\w-]+)/.exec(caller.cookie)?.[1] };
  const read = async (method: string, address: string, query?: object) => {
    const body = Buffer.from(query ? JSON.stringify(query) : "");
    return JSON.parse(String(((await started.server.answer({ method, address, headers, body })) as Answer).body));
  };
  // Gives undefined when an answer has no list, and the expectations then show the whole answer
  // instead, such as an error.
  const ids = (list: { Id: string }[] | undefined) => list?.map(({ Id }) => Number(Id.slice(-3)));
  let telling = 0;
  for (const _ of count(250)) {
    const model = choose(["Contact", "Contact", "Activity"]);
    const filter = makeFilter(scene, choose, model);
    const text = writeText(scene, filter);
    const found = ids(rows[model]!.filter((row) => fulfils(scene, model, row, filter)))!;
    // A filter that finds no row or every row proves little, so only those in between count as
    // telling.
    if (found.length > 0 && found.length < rows[model]!.length) telling++;
    // Text such as "ünal & Co", "x+y" or "100%" would be misread in a query string if it weren't
    // encoded.
    const entities = await read(
      "GET",
      `ServiceModel/EntityDataService.svc/${model}Collection?$select=Id&$filter=${encodeURIComponent(text)}&$top=-1`,
    );
    expect(ids(entities.d?.results) ?? entities, text).toEqual(found);
    const columns = { items: { Id: { expression: { expressionType: 0, columnPath: "Id" } } } };
    const query = { rootSchemaName: model, filters: writeJson(filter), columns };
    const selected = await read("POST", "DataService/json/SyncReply/SelectQuery", query);
    expect(ids(selected.rows) ?? selected, `${text}\n${JSON.stringify(query)}`).toEqual(found);
  }
  // Guards the test itself: of 250 filters more than 120 must split the rows, or agreement would
  // mean too little.
  expect(telling).toBeGreaterThan(120);
  await started.close();
});
