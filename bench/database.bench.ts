import { setFlagsFromString } from "node:v8";
import vm from "node:vm";
import type Database from "libsql";
import { afterAll, beforeAll, expect, test } from "vitest";
import type { Environment } from "#toolkit/environment";
import { services } from "../dev/host/services";
import { openDatabase } from "../dev/host/services/database";
import { buildScript } from "../scripts/build.js";
import { declare, descriptions } from "../tests/offlineStory";
import { testDevice } from "../tests/scriptContext";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

const device = testDevice();
/** The statements of each transaction, as the device gets them. */
const batches: string[][] = [];
let client: Client;
let bare: Database.Database;

/**
 * The client as it is built, in this very script context: in one of their own, scripts of Node.js reach their globals
 * slowly. Its calls go straight to the device's services: bridge and call log are no matter of the database.
 */
async function startClient(): Promise<Client> {
  const page = device.connect("Bench", () => undefined);
  const environment: Partial<Environment> = {
    callHost: (success, failure, service, action, args) => {
      if (action.startsWith("executeBatch")) batches.push(args[1] as string[]);
      const work = async () => services[service]?.[action]?.(page, ...args);
      work().then(success, failure);
    },
  };
  const globals = globalThis as { QVEnvironment?: Partial<Environment>; Quovane?: Client };
  globals.QVEnvironment = environment;
  new vm.Script(await buildScript(), { filename: "client.js" }).runInThisContext();
  globals.Quovane.PlatformInitializer.initialize("hybrid");
  return globals.Quovane;
}

beforeAll(async () => {
  client = await startClient();
  await client.ApplicationStructureInitializer.initSystemTables(client.SystemModels);
  const metadata = new Map(descriptions.map((model) => [model.name, new client.Metadata.ModelMetadata(model)]));
  const sqls = client.Metadata.MetadataToSqlGenerator.generate(new client.Metadata.MetadataManager({ metadata }));
  await new Promise((success, failure) => client.DBExecutor.executeSql({ sqls, success, failure }));
  await declare(client, descriptions);
  bare = openDatabase(device.files);
});
afterAll(() => {
  bare.close();
  device.remove();
});

const median = (values: number[]) => [...values].sort((a, b) => a - b)[values.length >> 1] as number;

setFlagsFromString("--expose-gc");
const collectGarbage = vm.runInNewContext("gc") as () => void;

/** What was made before doesn't count: its garbage goes first, for a moment beside whatever comes next. */
async function time(work: () => unknown): Promise<number> {
  collectGarbage();
  await new Promise((resolve) => setTimeout(resolve, 200));
  const started = performance.now();
  await work();
  return performance.now() - started;
}

/**
 * Has the client and the bare engine do the same, in turn; answers the client's time. Bare is the engine in this process,
 * given the finished texts one by one in the same transactions, in the fastest way it has for them: no records, no building
 * of texts, no results that anybody reads.
 */
async function compare(what: string, rounds: number, run: () => Promise<number>, runBare: () => Promise<number>) {
  const times: number[] = [];
  const bareTimes: number[] = [];
  for (let round = 0; round < rounds; round++) {
    batches.splice(0);
    times.push(await run());
    bareTimes.push(await runBare());
  }
  const [own, other] = [median(times), median(bareTimes)];
  console.log(
    `${what}: ${own.toFixed(2)} ms; the bare engine, given the finished texts: ${other.toFixed(2)} ms; ${(own / other).toFixed(2)} times (goal: at most 2)`,
  );
  // The goal is reported, not enforced, since a busy machine may miss it; beyond this something is broken.
  expect(own / other).toBeLessThan(4);
  return own;
}

/** Writes the statements of the last transaction once more, into emptied tables. */
async function writeBare(): Promise<number> {
  const texts = batches.at(-1) ?? [];
  const empty = () => bare.exec("DELETE FROM [Contact]; DELETE FROM [SysMobileLog]");
  empty();
  const elapsed = await time(() => {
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
  const write = (isLogged = true) => {
    const { Contact } = client.model;
    const records = rows.map((row) => new Contact(row));
    const queryConfig = new client.QueryConfig({ modelName: "Contact", isLogged });
    const operation = new client.DataOperation({ action: "create", model: Contact, records, queryConfig });
    const proxy = new client.SqlProxy({ model: Contact });
    return time(() => new Promise((done) => proxy.create(operation, done)));
  };
  const logged = await compare("10,000 records written with the change log", 9, write, writeBare);
  const unlogged: number[] = [];
  for (let round = 0; round < 9; round++) {
    unlogged.push(await write(false));
    bare.exec("DELETE FROM [Contact]");
  }
  const work = median(unlogged);
  console.log(`Of this the work took ${work.toFixed(2)} ms, the change log ${(logged - work).toFixed(2)} ms`);
});

test("applying 10,000 rows of the server", async () => {
  const apply = () =>
    time(() => {
      const { Contact: model } = client.model;
      const queryConfig = new client.QueryConfig({
        modelName: "Contact",
        columns: Object.keys(rows[0] as object),
        insertConflictResolutionStrategy: client.QueryConflictResolutionStrategies.Replace,
      });
      const sqls = rows.map((row) => client.Sql.InsertBuilder.build({ model, queryConfig, record: new model(row) }));
      return new Promise((success, failure) => client.DBExecutor.executeSql({ sqls, success, failure }));
    });
  await compare("10,000 rows of the server applied", 9, apply, writeBare);
});

test("reading pages of 25 from 100,000 records by name, with a lookup", async () => {
  bare.exec("INSERT OR REPLACE INTO [Account] ([Id], [Name]) VALUES ('a', 'Acme')");
  bare.exec(`WITH RECURSIVE [n] ([i]) AS (SELECT 1 UNION ALL SELECT [i] + 1 FROM [n] WHERE [i] < 100000)
    INSERT INTO [Contact] ([Id], [Name], [AccountId]) SELECT [i], 'Name ' || (([i] * 7919) % 100000), 'a' FROM [n]`);
  // On Android the order by language makes the engine sort all records for each page.
  const pages = 20;
  for (const [system, scrolls] of [
    ["Android", 1],
    ["iOS", 20],
  ] as const) {
    client.Platform.isAndroid = system === "Android";
    const read = async () => {
      const list = new client.store.BaseStore({ model: "Contact" });
      const elapsed = await time(async () => {
        for (let count = 0; count < pages * scrolls; count++) {
          const query = { modelName: "Contact", columns: ["Name", "Account"], orderByColumns: ["Name"] };
          await new Promise((callback) =>
            list.loadPage((count % pages) + 1, { queryConfig: new client.QueryConfig(query), callback }),
          );
        }
      });
      return elapsed / (pages * scrolls);
    };
    const readBare = async () => {
      const known = batches.flat().map((text) => text.replaceAll("COLLATE UNICODE", "COLLATE NOCASE"));
      const readPage = (text: string) => {
        bare.exec("BEGIN");
        bare.prepare(text).all();
        bare.exec("COMMIT");
      };
      return (await time(() => known.forEach(readPage))) / known.length;
    };
    await compare(`a page of 25 on ${system}`, 15, read, readBare);
  }
});
