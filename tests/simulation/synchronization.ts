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
    Quovane.Sync.AppSyncModule.synchronize({
      syncOptions,
      success: end("success"),
      failure: end("failure"),
      stopSync: end("stop"),
      cancelled: end("cancelled"),
    });
  });
  return ends;
}

/** Takes back all that waits, as the user does in the log; answers which records it was about. */
export async function takeBack({ DataUtils, Sync }: Client): Promise<string[]> {
  const ids: string[] = [];
  for (const logRecord of await DataUtils.load({ modelName: "SysMobileLog" })) {
    ids.push(logRecord.get("RecordId"));
    await new Promise<void>((success, failure) => Sync.LogManager.create().revert({ logRecord, success, failure }));
  }
  return ids;
}
