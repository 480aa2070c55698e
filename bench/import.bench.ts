import { createServer } from "node:http";
import { setFlagsFromString } from "node:v8";
import vm from "node:vm";
import { expect, test } from "vitest";
import type { Environment } from "#toolkit/environment";
import { fetchWith } from "../dev/host/cookies";
import { services } from "../dev/host/services";
import { openDatabase } from "../dev/host/services/database";
import { company } from "../dev/server/company";
import { startServer } from "../dev/server/servers";
import { Models } from "../dev/server/store/models";
import { buildScript } from "../scripts/build.js";
import { listen } from "../tests/listen";
import { declare } from "../tests/offlineStory";
import { bind } from "../tests/onlineClient";
import { testDevice } from "../tests/scriptContext";
import { crowd } from "./crowd";
import { median } from "./quantiles";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

const count = 10_000;
const rounds = 9;

setFlagsFromString("--expose-gc");
const collectGarbage = vm.runInNewContext("gc") as () => void;

/** The client as it is built, in this very script context, as in the measurements of the database. */
async function startClient(environment: Partial<Environment>): Promise<Client> {
  const globals = globalThis as { QVEnvironment?: Partial<Environment>; Quovane?: Client };
  globals.QVEnvironment = environment;
  new vm.Script(await buildScript(), { filename: "client.js" }).runInThisContext();
  const client = globals.Quovane;
  client.PlatformInitializer.initialize("hybrid");
  await client.ApplicationStructureInitializer.initSystemTables(client.SystemModels);
  const models = [...new Models(company.models)]
    .filter(({ name }) => ["Account", "Contact", "Activity"].includes(name))
    .map(({ name, primaryDisplayColumnName = "Id", columns }) => ({
      ...{ name, primaryDisplayColumnName, primaryColumnName: "Id", columns: [...columns] },
    }));
  const metadata = new Map(models.map((model) => [model.name, new client.Metadata.ModelMetadata(model)]));
  const sqls = client.Metadata.MetadataToSqlGenerator.generate(new client.Metadata.MetadataManager({ metadata }));
  await new Promise((success, failure) => client.DBExecutor.executeSql({ sqls, success, failure }));
  await declare(client, models);
  client.Features.clear();
  client.ApplicationConfig.load([{}]);
  return client;
}

test("importing 10,000 contacts with two lookups", async () => {
  const device = testDevice();
  const page = device.connect("Bench", () => undefined);
  const started = await startServer({ company: crowd(count) });

  /** What the server answers, kept: from here on nobody waits for its database. */
  const answers = new Map<string, { type: string; text: string }>();
  const replaying = createServer((request, response) => {
    const { type, text } = answers.get(request.url ?? "") ?? {};
    request.resume().on("end", () => response.writeHead(200, { "content-type": type }).end(text));
  });
  const address = await listen(replaying);
  /** The statements of each transaction, as the device gets them. */
  let batches: string[][] | null = [];
  const client = await startClient({
    fetch: async (given, request) => {
      const path = new URL(given).pathname + new URL(given).search;
      if (!answers.has(path)) {
        const answer = await fetchWith(device.cookies, given, request);
        if (!/Collection|batch/.test(path)) return answer;
        answers.set(path, { type: answer.headers.get("content-type") ?? "", text: await answer.text() });
      }
      return fetch(address + path, request);
    },
    callHost: (success, failure, service, action, args) => {
      const texts = args[1] as string[];
      if (action === "executeBatchChange" && texts[0]?.includes("INTO [Contact]")) batches?.push(texts);
      const work = async () => services[service]?.[action]?.(page, ...args);
      work().then(success, failure);
    },
  });
  const login = company.users[0]?.name ?? "";
  const password = started.server.passwords.get(login);
  await bind(client, { serverUrl: started.address, workspaceId: "0;Default", login, password });

  const importAll = () =>
    new Promise((success, failure) =>
      client.Sync.DataImportSyncModule.synchronize({
        ...{ modelNames: ["Contact"], pageSize: 100, pagesPerLoad: 5, ignoreModelLastSyncDate: true },
        modelDataImportConfig: [{ Name: "Contact", SyncColumns: ["Name", "Account", "Owner", "BirthDate", "Email"] }],
        ...{ success, failure },
      }),
    );
  await importAll();
  /** The same rows in a statement for each. */
  const texts = batches.map((batch) =>
    batch.flatMap((text) => {
      const [, head, rows = ""] = /^(.*?) SELECT \* FROM \(VALUES (.*)\) WHERE .*$/s.exec(text) ?? [];
      return rows.split(/(?<=\)),(?=\()/).map((row) => `${head} VALUES ${row}`);
    }),
  );
  batches = null;
  expect(texts.flat()).toHaveLength(count);
  const bare = openDatabase(device.files);
  const doPlainly = async () => {
    const paths = [...answers.keys()].filter((path) => path.includes("ContactCollection?"));
    for (const batch of texts) {
      const pages = paths.splice(0, 5).map(async (path) => JSON.parse(await (await fetch(address + path)).text()));
      await Promise.all(pages);
      bare.exec("BEGIN IMMEDIATE");
      for (const text of batch) bare.exec(text);
      bare.exec("COMMIT");
    }
  };

  const times: Record<"own" | "plain", number[]> = { own: [], plain: [] };
  for (let round = -3; round < rounds; round++) {
    for (const [name, work] of [
      ["own", importAll],
      ["plain", doPlainly],
    ] as const) {
      bare.exec("DELETE FROM [Contact]");
      // What was made before doesn't count: its garbage goes first, for a moment beside whatever comes next.
      collectGarbage();
      await new Promise((resolve) => setTimeout(resolve, 200));
      const started = performance.now();
      await work();
      if (round >= 0) times[name].push(performance.now() - started);
      expect(bare.prepare("SELECT count(*) AS [count] FROM [Contact]").get()).toMatchObject({ count });
    }
  }
  const [own, plain] = [median(times.own), median(times.plain)];
  console.log(
    `10,000 contacts with two lookups imported: ${own.toFixed(0)} ms; fetched, parsed and written plainly: ${plain.toFixed(0)} ms; ` +
      `${(own / plain).toFixed(2)} times (goal: at most 2)`,
  );
  expect(own / plain).toBeLessThan(4);
  bare.close();
  device.remove();
  replaying.close();
  await started.close();
});
