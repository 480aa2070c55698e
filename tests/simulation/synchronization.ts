import type { Client } from "./world";

/** Synchronizes as a user does; answers all ends of that, of which there should be one. */
export async function synchronize(Quovane: Client, syncOptions: object): Promise<unknown> {
  const ends: unknown[] = [];
  await new Promise<void>((resolve) => {
    const describe = (exception: Client): string => {
      const cause = exception.innerException ? `, since ${describe(exception.innerException)}` : "";
      return `${exception.self?.name}: ${exception.message}${cause}`;
    };
    const end = (name: string) => (result: Client) => {
      ends.push(name === "failure" ? describe(result) : name);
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
