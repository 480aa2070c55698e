import { ODataItemNotFoundException, ODataSecurityException } from "#core/failures/exceptions";
import { ColumnTypes, Proxies, SyncSteps } from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import type { BaseStore } from "#data/stores/baseStore";
import { AllRecords } from "#data/stores/paging";
import { runSqls } from "#database/runSqls";
import { sqlValues } from "#database/sql/literals";
import { classOf } from "#database/sql/models";
import { encodeName } from "#database/sql/names";
import { writtenColumns } from "#database/sql/writtenColumns";
import { fileCache } from "#remote/files/fileCache";
import { promised, run as runCallback } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { LogManager, type LogRecord } from "./changeLog/logManager";
import { readRecords } from "./loading/readRecords";
import { BaseSyncModule } from "./runs/baseSyncModule";
import type { SyncConfig, SyncRun } from "./runs/syncRun";

export interface FileProgress {
  /** How many rows are done, this one included. */
  itemsSynchronized: number;
  /** What the row is called. */
  additionalInfo: unknown;
  syncStep: typeof SyncSteps.ImportFile;
}

export interface FileImportConfig extends SyncConfig {
  modelName: string;
  /** The column that gets the path of the local file. */
  binaryColumnName: string;
  binaryColumnConfig?: { UseRecordIdAsFileName?: boolean } | null;
  /** Which local rows are looked at; all, where nothing is said. */
  filters?: Filter | null;
  importingFile?: ((progress: FileProgress) => void) | null;
}

/** Gives the rows of a model their files: those on the device, unless the row has changed since, and the server's. */
@published("Quovane.Sync.BinaryDataImportSyncModule", { also: ["Quovane.BinaryDataImportSyncModule"] })
export class BinaryDataImportSyncModule extends BaseSyncModule {
  static override doSynchronize(config: FileImportConfig, run: SyncRun): void {
    void run.work(async () => {
      const rows = await readRows(config);
      const missing = await takeCachedFiles(rows, config);
      let itemsSynchronized = rows.length - missing.length;
      for (const row of missing) {
        await run.proceed();
        itemsSynchronized++;
        const fileName = fileNameOf(row, config);
        if (!isFileName(fileName)) continue;
        const additionalInfo = row.getPrimaryDisplayColumnValue();
        const progress = { itemsSynchronized, additionalInfo, syncStep: SyncSteps.ImportFile };
        runCallback(config.importingFile, config.scope, [progress]);
        await savePaths([[row, await download(row, fileName, config)]], config);
      }
      return [];
    });
  }
}

/** Leaves out what the user has changed and the server doesn't know yet, maybe the file. */
async function readRows({ modelName, binaryColumnName, filters = null }: FileImportConfig): Promise<BaseModel[]> {
  const model = classOf(modelName);
  const { PrimaryDisplayColumnName: name } = model;
  const columns = [keyOf(model), binaryColumnName, "ModifiedOn", ...(name ? [name] : [])];
  const queryConfig = QueryConfig.create({ modelName, columns, autoSetProxy: false });
  const request = { proxy: Proxies.SQLite, pageSize: AllRecords, useRecordDeactivationFilter: true };
  const rows = await readRecords({ queryConfig, filters, ...request });
  const changes = await promised<LogRecord[]>((answers) => LogManager.loadRecords({ modelName, ...answers }));
  const changed = new Set(changes.map((change) => change.get("RecordId")));
  return rows.filter((row) => !changed.has(row.getPrimaryColumnValue() as string));
}

/** Answers the rows whose files aren't on the device, or are older than the row. */
async function takeCachedFiles(rows: readonly BaseModel[], config: FileImportConfig): Promise<BaseModel[]> {
  if (rows.length === 0) return [];
  const cached = await promised<BaseStore>((answers) => fileCache.loadStore(answers));
  const fileOf = (row: BaseModel) => cached.getById(row.getPrimaryColumnValue()) as BaseModel | null | undefined;
  const isMissing = (row: BaseModel) => {
    const file = fileOf(row);
    return !file || fileCache.isRecordModified(row, file);
  };
  const missing = new Set(rows.filter(isMissing));
  const present = rows.filter((row) => !missing.has(row));
  const paths = present.map((row) => [row, fileOf(row)?.get("Path")] as [BaseModel, unknown]);
  await savePaths(paths, config);
  cached.destroy();
  return [...missing];
}

/** The row's name, or its identifier with the name's extension. */
function fileNameOf(row: BaseModel, { binaryColumnConfig }: FileImportConfig): string {
  const name = String(row.getPrimaryDisplayColumnValue() ?? "");
  if (binaryColumnConfig?.UseRecordIdAsFileName !== true) return name;
  return row.getPrimaryColumnValue() + (/\.[^.]+$/.exec(name)?.[0] ?? "");
}

/** Some rows are links. And what is left of a name without its slashes may be none, or stand for a folder. */
function isFileName(name: string): boolean {
  return !name.includes("://") && !/^\.{0,2}$/.test(name.replaceAll("/", ""));
}

/** Answers the path of the file; none where it is empty, or the server has none for this user. */
async function download(fileRecord: BaseModel, fileName: string, config: FileImportConfig): Promise<unknown> {
  const modifiedOn = fileRecord.get("ModifiedOn") as Date | null;
  const file = { fileRecord, fileColumnName: config.binaryColumnName, fileName, modifiedOn };
  try {
    return await promised((answers) => fileCache.add({ ...file, ...answers }));
  } catch (error) {
    if (error instanceof ODataItemNotFoundException || error instanceof ODataSecurityException) return null;
    throw error;
  }
}

/**
 * Writes the paths in one transaction. The server has no part in this: nothing waits to be sent, and rows keep who changed them
 * last, and when. A row that the user has changed meanwhile keeps the user's file.
 */
async function savePaths(paths: readonly [row: BaseModel, path: unknown][], config: FileImportConfig): Promise<void> {
  const { modelName, binaryColumnName } = config;
  const model = classOf(modelName);
  const [written] = writtenColumns(model, [binaryColumnName]).columns;
  const sqls = paths.map(([row, path]) => {
    const id = sqlValues.convert(row.getPrimaryColumnValue(), ColumnTypes.guid);
    const value = sqlValues.convert(path, written?.type);
    return (
      `UPDATE ${encodeName(modelName)} SET ${written?.name} = ${value} WHERE ${encodeName(keyOf(model))} = ${id}` +
      ` AND NOT EXISTS (SELECT 1 FROM [SysMobileLog] WHERE [RecordId] = ${id})`
    );
  });
  await runSqls(sqls);
}

const keyOf = ({ PrimaryColumnName }: BaseModelClass) => PrimaryColumnName ?? "Id";
