import { goHybrid, loadPages, open, refresh } from "../hybridClient";
import { keyOf, type Name, names, sections } from "./company";
import { User, type UserDeed } from "./work";
import { type Client, killed, type World } from "./world";

const detail = { name: "Numbers", modelName: "ContactCommunication", primaryKey: "Id", foreignKey: "Contact" };
const modules = {
  MobileContactModelConfig: `Quovane.sdk.RecordPage.addEmbeddedDetail("Contact", ${JSON.stringify(detail)}, [{ name: "Number" }]);`,
};
/** All that others change is to be seen in what is kept. */
const kept: Partial<Record<Name, string[]>> = {
  Account: ["Name", "PrimaryContact", "Owner"],
  Contact: ["Name", "Account", "Owner", "Photo", "Email"],
  ContactCommunication: ["Number", "Contact"],
};
const manifest = {
  Models: { Contact: { RequiredModels: names, ModelExtensions: ["MobileContactModelConfig"] } },
  SyncOptions: { ModelDataImportConfig: Object.entries(kept).map(([Name, SyncColumns]) => ({ Name, SyncColumns })) },
};

/** Has the application work with the server's records, and keep those that its user opens. */
export function prepareHybrid({ started: { server } }: World): void {
  server.controls.structure({ modules, manifest: [manifest] });
  goHybrid(server.controls);
}

/** Who works with the records that they have opened, and opens others while nothing is wrong with the network. */
export class HybridUser extends User {
  /** Whether the server can be asked. */
  isOnline = true;

  protected override idsOf(model: Name): string[] {
    const isSection = sections.includes(model);
    if (!isSection && model !== "ContactCommunication") return [];
    const key = keyOf(model);
    const [column, owner] = isSection ? [key, model] : ["ContactId", "Contact"];
    const kept = `SELECT [RecordId] FROM [SysMobileRecents] WHERE [ModelName] = '${owner}'`;
    const rows = this.world.rows(`SELECT [${key}] FROM [${model}] WHERE [${column}] IN (${kept}) ORDER BY [${key}]`);
    return rows.map((row) => String(row[key]));
  }

  override async work(): Promise<unknown> {
    const { chance, isOnline, world } = this;
    if (isOnline) await this.ready();
    if (isOnline && chance.once(2)) {
      const model = chance.pick(sections);
      if (chance.once(4)) return ["refresh", model, await this.attempt(refresh, model)];
      const asker = { userId: "", contactId: null, timeZoneOffset: 0 };
      const { store } = world.started.server;
      const ids = store.select({ model, columns: { Id: { path: "Id" } } }, asker).map(({ Id }) => String(Id));
      const id = chance.pick(ids);
      return ["open", model, id, await this.attempt(openPage, model, id)];
    }
    const done = await super.work();
    const [made] = Array.isArray(done) ? (done as UserDeed[]) : [];
    if (made?.isNew && sections.includes(made.model)) await this.attempt(keepNew, made.model, made.id);
    return done;
  }

  /** Runs the scripts of the pages, once for each start of the application. */
  ready(): Promise<unknown> {
    return this.attempt(loadPages);
  }

  private async attempt(use: unknown, ...args: unknown[]): Promise<unknown> {
    try {
      const answer = await this.world.call(use, ...args);
      return answer === killed ? "killed" : answer;
    } catch (error) {
      return (error as Client)?.self?.name ?? String(error);
    }
  }

  /** Brings all that is kept up to date. */
  async refreshAll(): Promise<unknown> {
    await this.ready();
    const ends: unknown[] = [];
    for (const model of sections) ends.push(await this.attempt(refresh, model));
    return ends;
  }
}

/** What is kept is shown at once, and brought up to date while the user goes on. */
async function openPage(client: Client, modelName: string, id: string): Promise<unknown> {
  const opened = await open(client, modelName, id);
  if (opened.isKept)
    void client.ModelCache.getManager(modelName)
      .synchronizeRecord(id)
      .catch(() => {});
  return opened;
}

/** What a page does with a new record that it has saved. */
async function keepNew({ ModelCache, DataUtils, model }: Client, modelName: string, id: string): Promise<void> {
  const filters = model[modelName].createPrimaryColumnFilter(id);
  const [record] = await DataUtils.load({ modelName, filters, proxyType: 2 });
  if (record) await ModelCache.getManager(modelName).putRecord(record);
}
