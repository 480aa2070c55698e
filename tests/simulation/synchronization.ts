import type { Client } from "./world";

/** Synchronizes as a user does; answers all ends of that, of which there should be one. */
export async function synchronize(Quovane: Client, syncOptions: object): Promise<unknown> {
  const ends: unknown[] = [];
  await new Promise<void>((resolve) => {
    const end = (name: string) => (result: Client) => {
      ends.push(name === "failure" ? `${result?.self?.name}: ${result?.message}` : name);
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
