import type { Company } from "../dev/server/company/company";
import type { Controls } from "../dev/server/controls/controls";
import { smallCompany } from "../dev/server/tests/smallCompany";
import { SynchronizingClient } from "./synchronizingClient";

// biome-ignore lint/suspicious/noExplicitAny: the client as scripts see it
type Client = any;

const contact = `
Quovane.sdk.GridPage.setPrimaryColumn("Contact", "Name");
Quovane.sdk.RecordPage.addColumnSet("Contact", { name: "main", isPrimary: true }, [{ name: "Name" }, { name: "Account" }]);
Quovane.sdk.RecordPage.addEmbeddedDetail(
  "Contact",
  { name: "Numbers", modelName: "ContactCommunication", primaryKey: "Id", foreignKey: "Contact" },
  [{ name: "Number" }],
);
// It is declared anew when the configuration changes.
const filters = new Quovane.Filter({ property: "Number", value: "+44 1" });
Quovane.sdk.RecordPage.addEmbeddedDetail(
  "Contact",
  { name: "Emergencies", modelName: "ContactCommunication", primaryKey: "Id", foreignKey: "Contact", filters },
  [{ name: "CreatedOn" }],
);
Quovane.sdk.Details.add("Contact", { name: "Activities", model: "Activity", parentColumnName: "Contact" });
Quovane.sdk.RecordPage.addColumnSet("Activity", { name: "main", isPrimary: true }, [{ name: "Title" }, { name: "Minutes" }]);
`;

const names = ["SysImage", "Account", "Contact", "Activity", "ContactCommunication"];

const account = { Name: "Account", ParentColumnName: "Id", MasterColumnName: "Account" };

/** Contacts show their numbers, and are kept with their activities, their account, and all pictures. */
export const hybridCompany: Company = {
  ...smallCompany,
  models: smallCompany.models.map((model) => ({ ...model, useRecordDeactivation: false })),
  configuration: {
    ...smallCompany.configuration,
    modules: { MobileContactModelConfig: contact },
    manifest: [
      {
        Models: {
          ...Object.fromEntries(names.map((name) => [name, {}])),
          Contact: {
            RequiredModels: names,
            ModelExtensions: ["MobileContactModelConfig"],
            CacheConfig: { AssociatedModels: ["Activity", "SysImage", account] },
          },
        },
        SyncOptions: { ModelDataImportConfig: names.map((Name) => ({ Name })) },
      },
    ],
  },
};

const switches = ["UseMobileHybridMode", "UseMobileDataService", "UseDataServiceImport", "UseMobileRecents"];

/** Has the server's clients keep only what their users open. */
export function goHybrid(controls: Controls): void {
  controls.setting({ code: "MobileApplicationMode", value: "623dc2db-31b8-4d3a-bc9a-8b9e8fb66e82" });
  for (const code of switches) controls.feature({ code, state: 1 });
}

/** A client whose records are at the server, but for those that its user has opened: these it keeps, and works with. */
export async function startHybrid(): Promise<SynchronizingClient> {
  const client = await SynchronizingClient.start(hybridCompany);
  goHybrid(client.controls);
  const { end, result } = await client.synchronize();
  if (end !== "success") throw new Error(`The first synchronization ended in ${end}: ${result}`);
  await restartHybrid(client);
  return client;
}

export async function restartHybrid(client: SynchronizingClient): Promise<void> {
  await client.restart();
  await client.call(loadPages);
}

/** What opening the first pages does, after each start once. */
export async function loadPages(Quovane: Client): Promise<void> {
  const { StructureLoader, ApplicationConfig, sdk, model, Association } = Quovane;
  if (!model.Contact || model.Contact.getAssociations().get("Numbers")) return;
  const pageConfig = { modelName: "Contact", modelConfig: ApplicationConfig.getModelConfig("Contact") };
  await new Promise<void>((success) => StructureLoader.loadModuleSchemas({ pageConfig, success }));
  const { modelName, primaryKey, foreignKey, name } = sdk.RecordPage.getColumnSets("Contact").get("Numbers");
  const models = { ownerModel: "Contact", associatedModel: modelName };
  model.Contact.getAssociations().add(new Association({ ...models, primaryKey, foreignKey, name }));
  for (const name of ["Contact", "Account"]) Quovane.ModelCache.getManager(name);
}

/** Opens a record as its page does; answers where it was read, and what it holds. */
export async function open(Quovane: Client, modelName: string, id: string) {
  const { ModelCache, ApplicationConfig, model } = Quovane;
  const manager = ModelCache.getManager(modelName);
  const isKept = await manager.getIsRecordCached(id);
  const queryConfig = ApplicationConfig.getRecordQueryConfig(modelName, true);
  const record = await new Promise<Client>((success, failure) =>
    model[modelName].load(id, { queryConfig, proxyType: isKept ? 2 : null, success, failure }),
  );
  await manager.putRecord(record);
  const numbers = modelName === "Contact" ? record.getAssociationStore("Numbers").getRange() : [];
  return { isKept, name: record.get("Name"), numbers: numbers.map((number: Client) => number.get("Number")) };
}

/** Changes a record as its page does, or makes it. */
export async function save(Quovane: Client, modelName: string, id: string, values: object, isNew = false) {
  const { ModelCache, DataUtils, Filter, QueryConfig, model } = Quovane;
  const manager = ModelCache.getManager(modelName);
  const proxyType = isNew || (await manager.getIsRecordCached(id)) ? 2 : null;
  const filters = new Filter({ property: "Id", value: id });
  const [record] = isNew ? [new model[modelName]({ Id: id })] : await DataUtils.load({ modelName, filters, proxyType });
  for (const [name, value] of Object.entries(values)) record.set(name, value);
  record.phantom = isNew;
  record.setProxyType(proxyType);
  const queryConfig = new QueryConfig({ modelName, columns: Object.keys(record.modified) });
  await new Promise((success, failure) => record.save({ queryConfig, success, failure }));
  record.commit();
  await manager.putRecord(record);
}

/** The names in the list of a model, as its page shows them without a search; null while it asks the server. */
export async function list(Quovane: Client, modelName: string): Promise<string[] | null> {
  const { ModelCache, ApplicationConfig, BaseStore } = Quovane;
  const manager = ModelCache.getManager(modelName);
  if (!(await manager.getIsCached())) return null;
  const queryConfig = manager.getReadQueryConfig(ApplicationConfig.getModelConfig(modelName).gridQueryConfig);
  const store = new BaseStore({ model: modelName, proxyType: 2 });
  await new Promise<void>((callback) => store.load({ queryConfig, callback: () => callback() }));
  return store.getRange().map((record: Client) => record.get("Name"));
}

/** Brings the list up to date as its page does; answers whether records changed, and then what belongs to them. */
export function refresh({ ModelCache }: Client, modelName: string): Promise<unknown> {
  return new Promise((resolve) => {
    const told: unknown[] = [];
    const synchronized = ModelCache.getManager(modelName).synchronizeToCache({
      cancellationId: "list",
      mainModelSynchronized: (hasChanges: boolean) => told.push(hasChanges),
      associatedModelsSynchronized: (hasChanges: boolean) => resolve([...told, hasChanges]),
      failure: (exception: Client) => resolve([...told, exception.self.name]),
    });
    synchronized.catch(() => resolve([...told, "cancelled"]));
  });
}
