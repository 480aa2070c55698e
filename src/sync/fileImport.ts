import { type Exception, ODataItemNotFoundException, ODataSecurityException } from "#core/failures/exceptions";
import { FilterFunctions, FilterLogicalOperations, Proxies, SyncSteps } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { QueryConfig } from "#data/queries/queryConfig";
import type { BaseStore } from "#data/stores/baseStore";
import { AllRecords } from "#data/stores/paging";
import { runSqls } from "#database/runSqls";
import { idSql, sqlValues } from "#database/sql/literals";
import { classOf } from "#database/sql/models";
import { encodeName } from "#database/sql/names";
import { writtenColumns } from "#database/sql/writtenColumns";
import { cleanFileName, fileCache } from "#remote/files/fileCache";
import { promised, run as runCallback } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { classNameOf } from "#toolkit/classes/registry";
import { changedSinceSql, readChangedSince } from "./changeLog/neededRecords";
import { readMoment, type SentMoment } from "./changeLog/sentChanges";
import { ErrorLogManager } from "./errorLog/errorLogManager";
import { readRecords } from "./loading/readRecords";
import { concernsAllFiles, noteMissingFiles, readMissingFiles } from "./missingFiles";
import type { RefusalData } from "./refusals/judgement";
import { BaseSyncModule } from "./runs/baseSyncModule";
import { type SyncConfig, type SyncRun, toException } from "./runs/syncRun";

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
  /** Which local rows are looked at, beside those whose files couldn't be had before; all, where nothing is said. */
  filters?: Filter | null;
  /** No rows have changed: only files that couldn't be had before are asked for. */
  isRepeated?: boolean;
  importingFile?: ((progress: FileProgress) => void) | null;
  /** When the server was asked for the rows; now, unless told otherwise. */
  moment?: SentMoment | undefined;
}

/**
 * Gives the rows of a model their files: those on the device, unless the row has changed since, and the server's. One that can't
 * be had costs only itself: the user reads of it, and a later import asks for it again.
 */
@published("Quovane.Sync.BinaryDataImportSyncModule", { also: ["Quovane.BinaryDataImportSyncModule"] })
export class BinaryDataImportSyncModule extends BaseSyncModule {
  static override doSynchronize(config: FileImportConfig, run: SyncRun): void {
    void run.work(async () => {
      const moment = config.moment ?? (await readMoment());
      const known = await readMissingFiles(config.modelName);
      if (config.isRepeated && known.length === 0) return [];
      const rows = await readUnchanged(config, known, moment);
      const missing = await takeCachedFiles(rows, config, moment);
      const failed: string[] = [];
      let itemsSynchronized = rows.length - missing.length;
      for (const row of missing) {
        await run.proceed();
        itemsSynchronized++;
        const fileName = fileNameOf(row, config);
        if (!isFileName(fileName)) continue;
        const additionalInfo = row.getPrimaryDisplayColumnValue();
        const progress = { itemsSynchronized, additionalInfo, syncStep: SyncSteps.ImportFile };
        runCallback(config.importingFile, config.scope, [progress]);
        try {
          await savePaths([[row, await download(row, fileName, config)]], config, moment);
        } catch (error) {
          if (concernsAllFiles(error)) throw error;
          failed.push(idOf(row));
          await tellFailure(row, toException(error));
        }
      }
      await noteMissingFiles(config.modelName, known, failed);
      return [];
    });
  }
}

/** Leaves out what the user has changed since, maybe the file: these rows aren't the server's. */
async function readUnchanged(
  { modelName, binaryColumnName, isRepeated, filters: given = null }: FileImportConfig,
  known: readonly string[],
  moment: SentMoment,
): Promise<BaseModel[]> {
  const model = classOf(modelName);
  const missing = Filter.create({ property: keyOf(model), funcType: FilterFunctions.In, funcArgs: [...known] });
  const both = given && known.length > 0 ? Filter.group([given, missing], FilterLogicalOperations.Or) : given;
  const filters = isRepeated ? missing : both;
  const { PrimaryDisplayColumnName: name } = model;
  const columns = [keyOf(model), binaryColumnName, "ModifiedOn", ...(name ? [name] : [])];
  const queryConfig = QueryConfig.create({ modelName, columns, autoSetProxy: false });
  const request = { proxy: Proxies.SQLite, pageSize: AllRecords, useRecordDeactivationFilter: true };
  const rows = await readRecords({ queryConfig, filters, ...request });
  const changed = await readChangedSince(modelName, moment);
  return rows.filter((row) => !changed.has(idOf(row)));
}

/** Answers the rows whose files aren't on the device, or are older than the row. */
async function takeCachedFiles(
  rows: readonly BaseModel[],
  config: FileImportConfig,
  moment: SentMoment,
): Promise<BaseModel[]> {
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
  await savePaths(paths, config, moment);
  cached.destroy();
  return [...missing];
}

/** The row's name, or its identifier with the name's extension. */
function fileNameOf(row: BaseModel, { binaryColumnConfig }: FileImportConfig): string {
  const name = String(row.getPrimaryDisplayColumnValue() ?? "");
  if (binaryColumnConfig?.UseRecordIdAsFileName !== true) return name;
  return row.getPrimaryColumnValue() + (/\.[^.]+$/.exec(name)?.[0] ?? "");
}

/** Some rows are links. And what is left of a name may be none, or stand for a folder. */
function isFileName(name: string): boolean {
  return !name.includes("://") && !/^\.{0,2}$/.test(cleanFileName(name));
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

/** Tells the user which file is missing, and why. */
function tellFailure(row: BaseModel, exception: Exception): Promise<void> {
  const data: RefusalData = {
    exceptionType: classNameOf(exception),
    primaryDisplayValue: row.getPrimaryDisplayColumnValue(),
    modelName: row.modelName,
    recordId: idOf(row),
  };
  return promised<void>((answers) =>
    ErrorLogManager.writeErrorLog({ exception, additionalData: JSON.stringify(data), ...answers }),
  );
}

/**
 * Writes the paths in one transaction. The server has no part in this: nothing waits to be sent, and rows keep who changed them
 * last, and when. A row that the user has changed meanwhile keeps the user's file.
 */
async function savePaths(
  paths: readonly [row: BaseModel, path: unknown][],
  config: FileImportConfig,
  moment: SentMoment,
): Promise<void> {
  const { modelName, binaryColumnName } = config;
  const model = classOf(modelName);
  const [written] = writtenColumns(model, [binaryColumnName]).columns;
  const changed = changedSinceSql(modelName, moment);
  const sqls = paths.map(([row, path]) => {
    const id = idSql(row.getPrimaryColumnValue());
    const value = sqlValues.convert(path, written?.type);
    return (
      `UPDATE ${encodeName(modelName)} SET ${written?.name} = ${value} WHERE ${encodeName(keyOf(model))} = ${id}` +
      ` AND ${id} NOT IN (${changed})`
    );
  });
  await runSqls(sqls);
}

const idOf = (row: BaseModel) => row.getPrimaryColumnValue() as string;
const keyOf = ({ PrimaryColumnName }: BaseModelClass) => PrimaryColumnName ?? "Id";
