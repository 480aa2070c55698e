import type { Company } from "../dev/server/company/company";
import type { Controls } from "../dev/server/controls/controls";
import { type StartedServer, startServer } from "../dev/server/servers";
import { smallCompany } from "../dev/server/tests/smallCompany";
import { type Deed, read, work } from "./exportingClient";
import { callClient } from "./offlineClient";
import { bind, startOnline } from "./onlineClient";
import { type ScriptContext, testDevice } from "./scriptContext";
import { begin } from "./structureStory";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

const models = ["SysImage", "Account", "Contact", "Activity", "ContactCommunication"];
/** What the small company's clients import: of contacts they also hear which they may see no more. */
const manifest = {
  Models: Object.fromEntries(models.map((name) => [name, {}])),
  SyncOptions: {
    ModelDataImportConfig: models.map((Name) => ({ Name, IsAdministratedByRights: Name === "Contact" })),
  },
};

/** So that reading at the server finds all records. */
const changed = smallCompany.models.map((model) => ({ ...model, useRecordDeactivation: false }));

/** How a run ended, with what it was asked to tell meanwhile. */
export interface RunEnd {
  end: "success" | "failure" | "stop" | "cancelled" | "never";
  /** The name of the exception, or whether there are conflicts. */
  result: unknown;
  told: unknown[];
}

/** A client on a device of its own that gets its structure and its records from a server, and works offline between its runs. */
export class SynchronizingClient {
  private constructor(
    private readonly started: StartedServer,
    readonly device: ReturnType<typeof testDevice>,
    public context: ScriptContext,
  ) {}

  static async start(company?: Company): Promise<SynchronizingClient> {
    const started = await startServer({ company: company ?? smallCompany });
    if (!company) started.server.controls.structure({ models: changed, manifest: [manifest] });
    const device = testDevice();
    const client = new SynchronizingClient(started, device, await startOnline(device, started));
    await client.call(begin);
    return client;
  }

  get controls(): Controls {
    return this.started.server.controls;
  }

  /** Runs a function that uses nothing but its arguments in the client's script context. */
  // biome-ignore lint/suspicious/noExplicitAny: each function answers data of its own
  call(use: unknown, ...args: unknown[]): Promise<any> {
    return callClient(this.context, use, ...args);
  }

  synchronize(config: object = {}): Promise<RunEnd> {
    return this.call(synchronize, config);
  }

  /** Kills the client as a phone does, and starts it anew with the newest structure that it has. */
  async restart(): Promise<void> {
    this.context.kill();
    this.context = await startOnline(this.device, this.started);
    await this.call(begin);
    await this.call(useNewest);
  }

  /** Somebody else types their name and password. */
  async signIn(login: string): Promise<void> {
    const { address: serverUrl } = this.started;
    await this.call(bind, { serverUrl, login, password: this.started.server.passwords.get(login) });
  }

  /** Works as the user does without a connection. */
  do(...deeds: Deed[]): Promise<unknown> {
    return this.call(work, deeds);
  }

  /** The records with their values, by identifiers: but for files, and what the server stamps. */
  async read(where: "here" | "at the server"): Promise<Record<string, Record<string, unknown>>> {
    const found: object[] = [];
    for (const name of models) found.push(await this.call(read, name, where === "here" ? "qvsql" : "odata"));
    return Object.assign({}, ...found);
  }

  async close(): Promise<void> {
    this.context.kill();
    this.device.remove();
    await this.started.close();
  }
}

/** The page's start: the revision that was waiting is the one in use from now on. */
export async function useNewest(Quovane: Client): Promise<void> {
  const { CurrentUserInfo, StructureLoader, Sync } = Quovane;
  const ask = (object: Client, operation: string, config = {}) =>
    new Promise<Client>((success, failure) => object[operation]({ ...config, success, failure }));
  Quovane.ServerInfo.initialize(CurrentUserInfo.productInfo);
  const revision = CurrentUserInfo.getCurrentRevision();
  if (revision === null) return;
  Object.assign(CurrentUserInfo, { applicationRevision: revision, newApplicationRevision: null });
  await ask(Quovane.MobileSettingsManager, "save", { data: CurrentUserInfo.getData() });
  const { pathsConfig, appMetadata } = await ask(Sync.AppStructureLoader, "load", { revision });
  StructureLoader.initialize(pathsConfig);
  await ask(StructureLoader, "loadApplicationStructure");
  await ask(StructureLoader, "loadModels", { modelNames: appMetadata.models });
  await ask(Quovane.ApplicationUtils, "initializeSystemData");
}

function synchronize(Quovane: Client, config: Client): Promise<RunEnd> {
  const told: unknown[] = [];
  const tell =
    (name: string) =>
    ({ syncStep, itemName, itemCount, itemsSynchronized }: Client = {}) =>
      told.push([name, syncStep, itemName, itemCount, itemsSynchronized].filter((value) => value !== undefined));
  return new Promise((resolve) => {
    const end = (end: RunEnd["end"], result?: unknown) => resolve({ end, result, told });
    Quovane.Sync.AppSyncModule.synchronize({
      ...config,
      startSync: tell("start"),
      prepareSynchronizationStep: tell("prepare"),
      synchronizationBegin: tell("begin"),
      itemSynchronized: tell("item"),
      importingFile: tell("file"),
      synchronizationStepCompleted: tell("completed"),
      success: (hasConflicts: boolean) => end("success", hasConflicts),
      failure: (exception: Client) => end("failure", exception.self.name),
      stopSync: () => end("stop"),
      cancelled: () => end("cancelled"),
    });
  });
}
