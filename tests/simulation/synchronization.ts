import type { Client } from "./world";

/** Synchronizes as a user does; answers all ends of that, of which there should be one: "conflicts" is a success, too. */
export async function synchronize(Quovane: Client, syncOptions: object): Promise<unknown> {
  const ends: unknown[] = [];
  await new Promise<void>((resolve) => {
    const describe = (exception: Client): string => {
      const cause = exception.innerException ? `, since ${describe(exception.innerException)}` : "";
      return `${exception.self?.name}: ${exception.message}${cause}`;
    };
    const end = (name: string) => (result: Client) => {
      if (name === "success" && result === true) ends.push("conflicts");
      else ends.push(name === "failure" ? describe(result) : name);
      resolve();
    };
    Quovane.SyncManager.runAppSyncModule({
      syncOptions,
      success: end("success"),
      failure: end("failure"),
      stopSync: end("stop"),
      cancelled: end("cancelled"),
    });
  });
  return ends;
}

/** Sends what the user has done, as pages do after each save where the configuration wants that: nobody waits for it. */
export function exportSoon({ SyncManager }: Client): void {
  SyncManager.runExport({}, { priority: 10 });
}

/** Waits until the page has nothing more to send. */
export async function finishExports({ SyncManager }: Client): Promise<void> {
  SyncManager.reRunSync();
  if (!SyncManager.hasSyncOperations()) return;
  await new Promise<void>((resolve) => {
    const look = () => SyncManager.hasActiveSyncOperations() || resolve();
    for (const end of ["syncfinish", "syncfailed"]) SyncManager.on(end, () => void Promise.resolve().then(look));
  });
}

/** Takes back all that waits, or what was done to one record, as the user does in the log; answers which records it was about. */
export async function takeBack({ DataUtils, Sync }: Client, only?: string): Promise<string[]> {
  const ids: string[] = [];
  for (const logRecord of await DataUtils.load({ modelName: "SysMobileLog" })) {
    const id = logRecord.get("RecordId");
    // The log has one line for each record.
    if (ids.includes(id) || (only && id !== only)) continue;
    ids.push(id);
    await new Promise<void>((success, failure) => Sync.LogManager.create().revert({ logRecord, success, failure }));
  }
  return ids;
}

/** Takes everything off the device but the connection, as the user does who chooses another workplace. */
export async function changeWorkplace(Quovane: Client, workplaceCode: string): Promise<void> {
  const { ApplicationUtils, CurrentUserInfo, MobileSettingsManager } = Quovane;
  const names = ["serverUrl", "login", "password", "workspaceId", "authScheme"];
  const kept = Object.fromEntries(names.map((name) => [name, CurrentUserInfo[name]]));
  await new Promise<void>((success, failure) => ApplicationUtils.clearApplicationData({ success, failure }));
  Object.assign(CurrentUserInfo, kept, { workplaceCode });
  const data = CurrentUserInfo.getData();
  await new Promise<void>((success, failure) => MobileSettingsManager.save({ data, success, failure }));
}
