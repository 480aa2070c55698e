import type { appMetadata } from "./company";
import type { Client } from "./world";

/** One synchronization; answers how it ended, once for each time that it did. */
export async function synchronize(Quovane: Client, order: typeof appMetadata): Promise<unknown> {
  const { Sync, store, DBExecutor, ApplicationConfig } = Quovane;
  const ends: unknown[] = [];
  const step = (module: string, config: object) =>
    new Promise<boolean>((next) => {
      const end = (name: string) => (result?: Client) => {
        ends.push([module, name, name === "failure" ? `${result?.self?.name}: ${result?.message}` : undefined]);
        next(name === "success");
      };
      const answers = {
        success: end("success"),
        failure: end("failure"),
        stopSync: end("stop"),
        cancelled: end("cancelled"),
      };
      Sync[`Data${module}SyncModule`].synchronize({ ...config, ...answers });
    });
  const merges = new store.DuplicatesHistoryStore();
  const areMergesRead = await new Promise((done) =>
    merges.load((_records: unknown, _operation: unknown, isLoaded: boolean) => done(isLoaded)),
  );
  const pages = { pageSize: 3, pagesPerLoad: 2 };
  const modelNames = ApplicationConfig.manifest.SyncOptions.ModelDataImportConfig.filter(
    (item: Client) => item.IsAdministratedByRights,
  ).map((item: Client) => item.Name);
  const isDone =
    (await step("Export", { areMergesRead, appMetadata: order })) &&
    (await step("Import", pages)) &&
    (await step("Merge", { modelNames }));
  if (!isDone) return ends;
  const sqls = merges.getRange().map((merge: Client) => {
    const id = merge.get("OldRecordId").toLowerCase();
    return `DELETE FROM [${merge.get("SchemaTableName")}] WHERE [Id] = '${id}' AND [Id] NOT IN (SELECT [RecordId] FROM [SysMobileLog] WHERE [RecordId] IS NOT NULL)`;
  });
  if (sqls.length > 0) await new Promise((success, failure) => DBExecutor.executeSql({ sqls, success, failure }));
  return ends;
}
