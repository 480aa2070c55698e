/*
 * Runs a client on a test device against a server with the records of a small company, so that
 * tests can change records offline, export them and compare both sides. Starting installs the
 * models and takes a snapshot of the server, to which every reset returns before it fills the
 * device again. A test then does deeds, exports them, and looks at the records on either side and
 * at the changes that still wait. The plain functions further down run inside the client through
 * call and get its Quovane object as their first argument.
 */
import type { Device } from "../dev/host/device";
import { type StartedServer, startServer } from "../dev/server/servers";
import { Models } from "../dev/server/store/models";
import { ann, smallCompany } from "../dev/server/tests/smallCompany";
import { callClient } from "./offlineClient";
import { declare, type descriptions, install } from "./offlineStory";
import { startOnline } from "./onlineClient";
import { type ScriptContext, testDevice } from "./scriptContext";
import { begin } from "./structureStory";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

/** What a user does to a record on the device. Without values it is erased. */
export interface Deed {
  model: string;
  id: string;
  /**
   * An empty object isn't null: it leads to a save without columns, not to erasing.
   */
  values: Record<string, unknown> | null;
  isNew?: boolean;
}

/**
 * The order matters: records are copied to the device in it, and an export gets it as
 * modelTopologicalOrder. Account and Contact refer to each other, so no order suits both, and
 * export names them as a loop.
 */
const names = ["SysImage", "Account", "Contact", "Activity", "ContactCommunication"];
/**
 * Takes the descriptions from the server's own models, so both sides agree on columns. A lookup
 * also gets the column it refers to, and a cascade that is false where the model names none.
 */
const models = Array.from(new Models(smallCompany.models))
  .filter(({ name }) => names.includes(name))
  .map(({ name, primaryDisplayColumnName, columns }) => ({
    ...{ name, primaryColumnName: "Id", primaryDisplayColumnName },
    columns: columns.map((column) => ({
      ...{ name: column.name, type: column.type, referenceSchemaName: column.referenceSchemaName },
      ...(column.type === "lookup" && { referenceColumnName: "Id", cascade: column.cascade === true }),
    })),
  })) as unknown as typeof descriptions;

/** A client that works offline with the records of a small company, and exports what it does. */
export class ExportingClient {
  /**
   * Private because a client can only be started asynchronously: start is the way to get an
   * instance.
   */
  private constructor(
    readonly started: StartedServer,
    readonly device: Device & { remove(): void },
    private client: ScriptContext,
  ) {}

  static async start(): Promise<ExportingClient> {
    const started = await startServer({ company: smallCompany });
    const device = testDevice();
    const exporting = new ExportingClient(started, device, await startOnline(device, started));
    await exporting.call(install, models);
    await exporting.declare();
    // Has to come before the first reset, which restores this snapshot.
    started.server.controls.snapshot();
    await exporting.reset();
    return exporting;
  }

  /** Begins anew: the server has its first records, and so has the device. */
  async reset(): Promise<void> {
    this.started.server.controls.restore();
    // SysMobileLog is emptied as well, or changes left from an earlier test would be exported with
    // the next ones.
    await this.call(clear, [...names, "SysMobileLog"]);
    // One model after the other, and after the server was restored, because the records are read
    // from there.
    for (const name of names) await this.call(copy, name);
  }

  call(use: unknown, ...args: unknown[]): Promise<unknown> {
    return callClient(this.client, use, ...args);
  }

  /** Kills the client as a phone does, and starts it anew. */
  async restart(): Promise<void> {
    // The new client gets the same device, so what was stored there is still to be found. What
    // lived only in the script context is gone, hence the call of declare below.
    this.client.kill();
    this.client = await startOnline(this.device, this.started);
    await this.declare();
  }

  private async declare(): Promise<void> {
    await this.call(begin);
    // This is the imported function, not the method around it.
    await this.call(declare, models);
    const known = { contactId: ann, applicationRevision: 1 };
    // Without void the changed object itself would be the answer of the call.
    await this.call(({ CurrentUserInfo }: Client, known: object) => void Object.assign(CurrentUserInfo, known), known);
  }

  async close(): Promise<void> {
    // The client goes first, since it uses both the device and the server.
    this.client.kill();
    this.device.remove();
    await this.started.close();
  }

  /** Sends changes one by one, or many with one request. */
  choose(UseBatchExport: boolean): Promise<unknown> {
    const SyncOptions = { UseBatchExport, ModelDataImportConfig: names };
    return this.call(configure, { SyncOptions, Modules: { Contact: { Model: "Contact", Title: "Contacts" } } });
  }

  do(...deeds: Deed[]): Promise<unknown> {
    return this.call(work, deeds);
  }

  /** Answers how the export ended, and the refused changes. */
  export(config: object = {}): Promise<unknown> {
    // The given config is spread last, so a test can replace any of these settings.
    return this.call(synchronize, {
      areMergesRead: true,
      appMetadata: { modelTopologicalOrder: names, modelLoops: [["Account", "Contact"]] },
      ...config,
    });
  }

  /** The records with their values, by identifiers: but for files, and what the server stamps. */
  async read(where: "here" | "at the server"): Promise<Record<string, Record<string, unknown>>> {
    const proxy = where === "here" ? "qvsql" : "odata";
    const found = await Promise.all(names.map((name) => this.call(read, name, proxy)));
    // Records of all models end up in one object, so identifiers must differ between models, or a
    // later record would hide an earlier one.
    return Object.assign({}, ...found);
  }

  /** The changes that still wait: what was done to which record. */
  waiting(): Promise<unknown> {
    return this.call(async ({ DataUtils }: Client) => {
      const rows = await DataUtils.load({ modelName: "SysMobileLog" });
      return rows.map((row: Client) => [row.get("Action"), row.get("RecordId")]);
    });
  }
}

function configure({ ApplicationConfig, ServerInfo }: Client, manifest: object): void {
  ApplicationConfig.load([manifest]);
  ServerInfo.initialize("Product (7.14.2)");
}

async function clear({ Sql }: Client, tables: string[]): Promise<void> {
  const sqls = ["PRAGMA defer_foreign_keys = ON", ...tables.map((name) => `DELETE FROM [${name}]`)];
  await new Promise((success, failure) => Sql.DBExecutor.executeSql({ sqls, success, failure }));
}

/** Brings the server's records to the device. */
async function copy(Quovane: Client, modelName: string): Promise<void> {
  for (const record of await Quovane.DataUtils.load({ modelName, proxy: "odata" })) {
    // Marks the record as new to the device, though it was loaded: save has to insert it.
    record.phantom = true;
    record.setProxy("qvsql");
    // Copying isn't something a user did, so it must leave no change waiting and keep the system
    // columns as the server sent them.
    const settings = { autoSetProxy: false, updateSysColumns: false, isLogged: false };
    const queryConfig = new Quovane.QueryConfig({ modelName, ...settings });
    await new Promise((success, failure) => record.save({ queryConfig, success, failure }));
  }
}

export async function work(Quovane: Client, deeds: Deed[]): Promise<void> {
  // Each deed is finished before the next begins, so a later one may build on a record that an
  // earlier one made.
  for (const { model: modelName, id, values, isNew = false } of deeds) {
    // A new record gets its values right here. For an existing one only the identifier is given,
    // and the values follow through set, so that they count as changes: { Name: "x" } becomes a
    // set of Name and a save with the columns ["Name"].
    const record = new Quovane.model[modelName]({ Id: id, ...(isNew && values) });
    record.phantom = isNew;
    if (!isNew) for (const [name, value] of Object.entries(values ?? {})) record.set(name, value);
    const columns = Object.keys(values ?? {});
    const queryConfig = new Quovane.QueryConfig({ modelName, columns, autoSetProxy: false });
    record.setProxy("qvsql");
    await new Promise((success, failure) => record[values ? "save" : "erase"]({ queryConfig, success, failure }));
  }
}

function synchronize(Quovane: Client, config: object): Promise<unknown> {
  // Resolves for every ending and never rejects, so a test can compare endings as values. Two
  // refused changes give "success" followed by two pairs of action and identifier; a failure gives
  // the name of its class.
  return new Promise((resolve) =>
    Quovane.Sync.DataExportSyncModule.synchronize({
      ...config,
      success: (refused: Client[] = []) =>
        resolve(["success", ...refused.map(({ action, recordId }) => [action, recordId])]),
      failure: (exception: Client) => resolve([exception.self.name]),
      stopSync: () => resolve(["stop"]),
      cancelled: () => resolve(["cancelled"]),
    }),
  );
}

export async function read(Quovane: Client, modelName: string, proxy: string) {
  const model = Quovane.model[modelName];
  const left = /^(ModifiedOn|CreatedOn|Data|RecordInactive)$/;
  const columns = model.getColumnNames().filter((name: string) => !left.test(name));
  // The data service knows no difference between no text and an empty one.
  const show = (value: Client) => (value === "" ? null : (value?.getPrimaryColumnValue?.() ?? value ?? null));
  // Lookups are shown by their primary value, and undefined or empty text as null, so that both
  // sides can be compared. Values such as 0 and false stay as they are.
  const valuesOf = (record: Client) =>
    Object.fromEntries(columns.map((name: string) => [name, show(record.get(name))]));
  // Load gets a copy of the columns, because valuesOf still needs the list unchanged afterwards.
  const records = await Quovane.DataUtils.load({ modelName, columns: [...columns], proxy });
  return Object.fromEntries(records.map((record: Client) => [record.get("Id"), valuesOf(record)]));
}
