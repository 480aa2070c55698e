import { createServer } from "node:http";
import { setFlagsFromString } from "node:v8";
import vm from "node:vm";
import type { Environment } from "#toolkit/environment";
import { fetchWith } from "../dev/host/cookies";
import type { Device } from "../dev/host/device";
import { services } from "../dev/host/services";
import { company } from "../dev/server/company";
import { listen } from "../dev/server/listen";
import type { StartedServer } from "../dev/server/servers";
import { Models } from "../dev/server/store/models";
import { buildScript } from "../scripts/build.js";
import { declare, type descriptions } from "../tests/offlineStory";
import { bind } from "../tests/onlineClient";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
export type Client = any;

/**
 * The client as it is built, in this very script context: in one of their own, scripts of Node.js reach their globals
 * slowly. Its calls go straight to the device's services: bridge and call log are no matter of these measurements.
 * `onBatch` hears the statements of each transaction, as the device gets them.
 */
export async function startBuiltClient(
  device: Device,
  models: typeof descriptions,
  { fetch, onBatch }: Pick<Partial<Environment>, "fetch"> & { onBatch?: (texts: string[]) => void } = {},
): Promise<Client> {
  const page = device.connect("Bench", () => undefined);
  const callHost: Environment["callHost"] = (success, failure, service, action, args) => {
    if (action.startsWith("executeBatch")) onBatch?.(args[1] as string[]);
    const work = async () => services[service]?.[action]?.(page, ...args);
    work().then(success, failure);
  };
  const globals = globalThis as { QVEnvironment?: Partial<Environment>; Quovane?: Client };
  globals.QVEnvironment = { callHost, ...(fetch && { fetch }) };
  new vm.Script(await buildScript(), { filename: "client.js" }).runInThisContext();
  const client = globals.Quovane;
  client.PlatformInitializer.initialize("hybrid");
  await client.ApplicationStructureInitializer.initSystemTables(client.SystemModels);
  const metadata = new Map(models.map((model) => [model.name, new client.Metadata.ModelMetadata(model)]));
  const sqls = client.Metadata.MetadataToSqlGenerator.generate(new client.Metadata.MetadataManager({ metadata }));
  await new Promise((success, failure) => client.DBExecutor.executeSql({ sqls, success, failure }));
  await declare(client, models);
  client.Features.clear();
  client.ApplicationConfig.load([{}]);
  return client;
}

/** The demo company's models, or those of these names, as the server describes them in the files of a revision. */
export function describeModels(...names: string[]): typeof descriptions {
  return [...new Models(company.models)]
    .filter(({ name }) => names.length === 0 || names.includes(name))
    .map(({ name, primaryDisplayColumnName = "Id", columns }) => ({
      ...{ name, primaryDisplayColumnName, primaryColumnName: "Id", columns: [...columns] },
    }));
}

const manyRows = /^(.*?) (?:SELECT \[new\]\.\*, (.*?) FROM \()?SELECT \* FROM \(VALUES (.*)\) WHERE .*$/s;

/** The rows that the client adds with few statements, in a statement for each. Columns that keep their values are left out. */
export const oneByOne = (texts: readonly string[]): string[] =>
  texts.flatMap((text) => {
    const [, head = "", kept, rows = ""] = manyRows.exec(text) ?? [];
    const written = kept ? head.replace(`, ${kept.replaceAll("[old].", "")})`, ")") : head;
    return rows.split(/(?<=\)),(?=\()/).map((row) => `${written} VALUES ${row}`);
  });

/** What a server has answered to requests for data, kept: who asks once more doesn't wait for its database. */
export class Replay {
  readonly answers = new Map<string, { type: string; text: string }>();
  private readonly server = createServer((request, response) => {
    const { type, text } = this.answers.get(request.url ?? "") ?? {};
    request.resume().on("end", () => response.writeHead(200, { "content-type": type }).end(text));
  });
  address = "";

  async start(): Promise<this> {
    this.address = await listen(this.server);
    return this;
  }

  /** Sends the requests of a device, each to the server once. */
  fetchFor =
    (device: Device): Environment["fetch"] =>
    async (given, request) => {
      const path = new URL(given).pathname + new URL(given).search;
      if (!this.answers.has(path)) {
        const answer = await fetchWith(device.cookies, given, request);
        if (!answer.ok || !/Collection|batch/.test(path)) return answer;
        this.answers.set(path, { type: answer.headers.get("content-type") ?? "", text: await answer.text() });
      }
      return fetch(this.address + path, request);
    };

  /** The same without a client: answers are fetched and parsed, and that is all. */
  readPlainly = async (path: string): Promise<{ d: { results: unknown[] } }> =>
    JSON.parse(await (await fetch(this.address + path)).text());

  close(): void {
    this.server.close();
  }
}

/** Gives a client its server and a user of the demo company, who is signed in when the first request needs it. */
export async function bindTo({ address, server }: StartedServer, client: Client): Promise<void> {
  const login = company.users[0]?.name ?? "";
  const password = server.passwords.get(login);
  await bind(client, { serverUrl: address, workspaceId: "0;Default", login, password });
}

setFlagsFromString("--expose-gc");
const collectGarbage = vm.runInNewContext("gc") as () => void;

/** What was made before doesn't count: its garbage goes first, for a moment beside whatever comes next. */
export async function settle(): Promise<void> {
  collectGarbage();
  await new Promise((resolve) => setTimeout(resolve, 200));
}
