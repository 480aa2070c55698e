/*
 * Sets up a real client and server for import tests and hands the tests a small handle on both.
 * Functions given to `call` run in the client's script context, so the helpers at the end of the
 * code take the client's global object as their first argument and reach everything through it.
 * Starting creates the tables, declares the models and sets a revision, in that order. The device
 * and the server outlive a restart; only the script context is replaced.
 */
import { type StartedServer, startServer } from "../../../../dev/server/servers";
import { Models } from "../../../../dev/server/store/models";
import { smallCompany } from "../../../../dev/server/tests/smallCompany";
import { callClient } from "../../../../tests/offlineClient";
import { declare, install } from "../../../../tests/offlineStory";
import { startOnline } from "../../../../tests/onlineClient";
import { type ScriptContext, testDevice } from "../../../../tests/scriptContext";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
export type Client = any;

const names = ["SysImage", "Account", "Contact", "Activity", "ContactCommunication"];
/**
 * The order is that of the company's models, not that of `names`. Columns are reduced to plain
 * values, and each reference points to an `Id`.
 */
const models = [...new Models(smallCompany.models)]
  .filter(({ name }) => names.includes(name))
  .map(({ name, primaryDisplayColumnName = "Id", columns }) => ({
    ...{ name, primaryColumnName: "Id", primaryDisplayColumnName },
    columns: columns.map(({ name, type, referenceSchemaName, cascade = false }) => ({
      ...{ name, type, referenceSchemaName, cascade, referenceColumnName: "Id" },
    })),
  }));

/** The client with the tables of its models, still empty, beside a server of a few records. */
export class ImportingClient {
  private constructor(
    readonly server: StartedServer["server"],
    readonly device: ReturnType<typeof testDevice>,
    private readonly started: StartedServer,
    private client: ScriptContext,
  ) {}

  static async start(): Promise<ImportingClient> {
    const started = await startServer({ company: smallCompany });
    const device = testDevice();
    const importing = new ImportingClient(started.server, device, started, await startOnline(device, started));
    await importing.call(install, models);
    await importing.call(declare, models);
    await importing.call(useRevision);
    return importing;
  }

  /** Runs a function that uses nothing but its arguments in the client's script context. */
  // biome-ignore lint/suspicious/noExplicitAny: each function answers data of its own
  call(use: unknown, ...args: unknown[]): Promise<any> {
    return callClient(this.client, use, ...args);
  }

  kill(): void {
    this.client.kill();
  }

  /**
   * The new context runs on the same device and server, so `install` isn't repeated. What
   * `declare` and `useRevision` set up went with the old context and has to be made again.
   */
  async restart(): Promise<void> {
    this.kill();
    this.client = await startOnline(this.device, this.started);
    await this.call(declare, models);
    await this.call(useRevision);
  }

  /** Runs a module of synchronization; answers how that ended, and what it told meanwhile. */
  synchronize(
    module: "DataImport" | "DataMerge",
    config: object,
  ): Promise<{ end: string; told: unknown[]; columns: object }> {
    // `config` comes last, so a test can replace the small defaults, with which a load is 2 pages
    // of 2 rows.
    return this.call(synchronize, `${module}SyncModule`, { pageSize: 2, pagesPerLoad: 2, ...config });
  }

  /** The rows of a table, by their identifiers. */
  async read(table: string): Promise<Record<string, Record<string, unknown>>> {
    const rows: { Id: string }[] = await this.call(select, `SELECT * FROM [${table}] ORDER BY [Id]`);
    return Object.fromEntries(rows.map((row) => [row.Id, row]));
  }

  async run(...sqls: string[]): Promise<void> {
    await this.call(execute, sqls);
  }

  /**
   * The client ends before the device and the server that it uses.
   */
  async close(): Promise<void> {
    this.kill();
    this.device.remove();
    await this.started.close();
  }
}

function useRevision(Quovane: Client): void {
  Quovane.CurrentUserInfo.applicationRevision = 1;
  Quovane.Features.clear();
  const SyncOptions = { ModelDataImportConfig: ["Contact"] };
  Quovane.ApplicationConfig.load([{ SyncOptions }]);
}

/**
 * Every way to end resolves the promise, a failure too, so a test compares `end` instead of
 * catching an error. `told` keeps the order in which the callbacks came.
 */
function synchronize(Quovane: Client, name: string, config: object) {
  return new Promise((resolve) => {
    const told: unknown[] = [];
    const end = (end: string) => (result?: Client) => {
      // An end without statistics gives empty `columns`.
      const statistics = Object.entries<Client>(result?.statistics?.modelData ?? {});
      const columns = Object.fromEntries(statistics.map(([name, { columns }]) => [name, columns]));
      resolve({ end, told, columns });
    };
    Quovane.Sync[name].synchronize({
      ...config,
      synchronizationBegin: ({ itemName, itemCount }: Client) => told.push([itemName, itemCount]),
      itemSynchronized: ({ itemsSynchronized }: Client) => told.push(itemsSynchronized),
      importingFile: ({ additionalInfo }: Client) => told.push(additionalInfo),
      // A call without records is told as "none", which keeps it apart from an empty list, told as
      // 0.
      modelImported: (modelName: string, records?: unknown[]) => told.push([modelName, records?.length ?? "none"]),
      success: end("success"),
      failure: end("failure"),
      stopSync: end("stop"),
    });
  });
}

async function select({ DBExecutor }: Client, sql: string): Promise<unknown[]> {
  // One statement is sent, so the first result is the only one wanted.
  const [{ rows }] = await new Promise<Client>((success, failure) =>
    DBExecutor.executeSql({ sqls: [sql], success, failure }),
  );
  // The rows are reached through `length` and `item`, so they are copied into a plain array.
  return Array.from({ length: rows.length }, (_, index) => rows.item(index));
}

/**
 * A failing statement rejects, and so fails the test that ran it.
 */
async function execute({ DBExecutor }: Client, sqls: string[]): Promise<void> {
  await new Promise((success, failure) => DBExecutor.executeSql({ sqls, success, failure }));
}
