import type Database from "libsql";
import { afterAll, beforeAll, expect, test } from "vitest";
import { openDatabase } from "../dev/host/services/database";
import { descriptions } from "../tests/offlineStory";
import { testDevice } from "../tests/scriptContext";
import { type Client, oneByOne, settle, startBuiltClient } from "./builtClient";
import { median } from "./quantiles";

const device = testDevice();
/** The statements of each transaction, as the device gets them. */
const batches: string[][] = [];
let client: Client;
let bare: Database.Database;

beforeAll(async () => {
  client = await startBuiltClient(device, descriptions, { onBatch: (texts) => batches.push(texts) });
  bare = openDatabase(device.files);
});
afterAll(() => {
  bare.close();
  device.remove();
});

async function time(work: () => unknown): Promise<number> {
  const started = performance.now();
  await work();
  return performance.now() - started;
}

async function timeAlone(work: () => unknown): Promise<number> {
  await settle();
  return time(work);
}

interface Times {
  own: number;
  engine: number;
}

/**
 * Has the client and the bare engine do the same, in turn; answers their times. Bare is the engine in this process, given
 * the finished texts one by one in the same transactions, in the fastest way it has for them: no records, no building of
 * texts, no results that anybody reads.
 */
async function compare(rounds: number, measure: () => Promise<Times>): Promise<Times> {
  const times: Times[] = [];
  // The first rounds don't count: the client's code is compiled in them.
  for (let round = -3; round < rounds; round++) {
    batches.splice(0);
    const measured = await measure();
    if (round >= 0) times.push(measured);
  }
  return { own: median(times.map(({ own }) => own)), engine: median(times.map(({ engine }) => engine)) };
}

function report(what: string, { own, engine }: Times): void {
  const ratio = own / engine;
  console.log(
    `${what}: ${own.toFixed(2)} ms; the bare engine, given the finished texts: ${engine.toFixed(2)} ms; ${ratio.toFixed(2)} times (goal: at most 2)`,
  );
  // The goal is reported, not enforced, since a busy machine may miss it; beyond this something is broken.
  expect(ratio).toBeLessThan(4);
}

/** Writes the statements of the last transaction that made records once more, or other ones for the same, into emptied tables. */
async function writeBare(textsOf = (texts: readonly string[]) => texts): Promise<number> {
  const texts = textsOf(batches.findLast(([first]) => first?.startsWith("INSERT")) ?? []);
  const empty = () => bare.exec("DELETE FROM [Contact]; DELETE FROM [SysMobileLog]");
  empty();
  const elapsed = await timeAlone(() => {
    bare.exec("BEGIN IMMEDIATE");
    for (const text of texts) bare.exec(text);
    bare.exec("COMMIT");
  });
  empty();
  return elapsed;
}

const rows = Array.from({ length: 10_000 }, (_, index) => ({
  Id: `${index}`.padStart(8, "0"),
  Name: `Name ${index}`,
  Account: "a",
  BirthDate: new Date(1990, 0, 1),
  Rating: index,
}));

test("writing 10,000 records with the change log", async () => {
  const write = (isLogged: boolean) => {
    const { Contact } = client.model;
    const records = rows.map((row) => new Contact(row));
    const queryConfig = new client.QueryConfig({ modelName: "Contact", isLogged });
    const operation = new client.DataOperation({ action: "create", model: Contact, records, queryConfig });
    const proxy = new client.SqlProxy({ model: Contact });
    return timeAlone(() => new Promise((done) => proxy.create(operation, done)));
  };
  const measure = (isLogged: boolean) => async () => ({ own: await write(isLogged), engine: await writeBare() });
  const logged = await compare(9, measure(true));
  report("10,000 records written with the change log", logged);
  const work = await compare(9, measure(false));
  const log = { own: logged.own - work.own, engine: logged.engine - work.engine };
  console.log(
    `Of this the work took ${work.own.toFixed(2)} ms (engine: ${work.engine.toFixed(2)}), the change log ${log.own.toFixed(2)} ms (engine: ${log.engine.toFixed(2)})`,
  );
});

test("applying 10,000 rows of the server", async () => {
  const apply = () =>
    timeAlone(() => {
      const { Contact } = client.model;
      const syncColumns = Object.keys(rows[0] as object);
      const manager = new client.Sync.ModelDataSaveManager({ modelName: "Contact", syncColumns });
      const records = rows.map((row) => new Contact(row));
      return new Promise((success, failure) => manager.save({ records, success, failure }));
    });
  const times = await compare(9, async () => ({ own: await apply(), engine: await writeBare(oneByOne) }));
  report("10,000 rows of the server applied", times);
});

test("reading pages of 25 from 100,000 records by name, with a lookup", async () => {
  bare.exec("INSERT OR REPLACE INTO [Account] ([Id], [Name]) VALUES ('a', 'Acme')");
  bare.exec(`WITH RECURSIVE [n] ([i]) AS (SELECT 1 UNION ALL SELECT [i] + 1 FROM [n] WHERE [i] < 100000)
    INSERT INTO [Contact] ([Id], [Name], [AccountId]) SELECT [i], 'Name ' || (([i] * 7919) % 100000), 'a' FROM [n]`);
  const list = new client.store.BaseStore({ model: "Contact" });
  const read = (page: number) => {
    const query = { modelName: "Contact", columns: ["Name", "Account"], orderByColumns: ["Name"] };
    return new Promise((callback) => list.loadPage(page, { queryConfig: new client.QueryConfig(query), callback }));
  };
  const readBare = (text: string) => {
    bare.exec("BEGIN");
    bare.prepare(text).all();
    bare.exec("COMMIT");
  };
  // On Android the order by language makes the engine sort all records for each page.
  for (const [system, count] of [
    ["Android", 20],
    ["iOS", 400],
  ] as const) {
    client.Platform.isAndroid = system === "Android";
    // In turn page by page: in a loop of its own the engine would find all it needs in the processor's caches.
    const times = await compare(15, async () => {
      const sum = { own: 0, engine: 0 };
      await settle();
      for (let index = 0; index < count; index++) {
        sum.own += await time(() => read((index % 20) + 1));
        const text = batches.at(-1)?.[0]?.replaceAll("COLLATE UNICODE", "COLLATE NOCASE") ?? "";
        sum.engine += await time(() => readBare(text));
      }
      return { own: sum.own / count, engine: sum.engine / count };
    });
    report(`a page of 25 on ${system}`, times);
  }
});
