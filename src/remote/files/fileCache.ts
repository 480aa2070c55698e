import { combinePath } from "#core/addresses/serverAddress";
import { NoInternetConnectionException } from "#core/failures/exceptions";
import { type ProxyType, QueryConflictResolutionStrategies } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { isDeviceAlone } from "#data/proxies/deviceOrServer";
import { QueryConfig } from "#data/queries/queryConfig";
import { BaseStore } from "#data/stores/baseStore";
import { AllRecords } from "#data/stores/paging";
import { dataUtils } from "#data/utilities/dataUtils";
import { leftFiles } from "#database/local/leftFiles";
import { classOf } from "#database/sql/models";
import { Connection } from "#device/facades/connection";
import { Directory } from "#device/files/directory";
import { File } from "#device/files/file";
import { getDownloadPath, toAbsoluteUrl, toRelativeUrl } from "#device/files/filePaths";
import { type Answers, answer, isSilence, type PromiseAnswers, promised, run } from "#toolkit/answer";
import { enter } from "#toolkit/classes/registry";
import type { Operation } from "#toolkit/records/operation";
import { fileLoader } from "./fileLoader";
import { ODataFileLoadProvider } from "./odataFileLoadProvider";

const { SysMobileFileCache } = systemModels;
const modelName = SysMobileFileCache.getName();
const { Replace } = QueryConflictResolutionStrategies;

/** A record with a file; or, in an older form, its identifier alone. */
interface FileOwner {
  fileRecord?: BaseModel | null;
  id?: string;
  cancellationId?: string | null;
}

export interface AddFileConfig extends FileOwner, Answers<[path: string | null | undefined]> {
  /** Where the file is, when there is no record. */
  url?: string | null;
  fileColumnName?: string;
  fileName: string;
  /** The record's latest change before the file was asked for, by the server's clock; else the device's counts. */
  modifiedOn?: Date | null;
  /** Hears how many percent have come. */
  progress?: ((percent: number) => void) | null;
}

export interface GetFileConfig extends FileOwner, Answers<[path: string | null | undefined, fromMemory?: boolean]> {
  modelName?: string;
  /** Trusts what is on the device, however old it is. */
  optimizedMode?: boolean;
  /** How to fetch the file where it is missing or too old. */
  addIfNotExist?: Pick<AddFileConfig, "fileColumnName" | "fileName" | "progress"> & { binaryColumnValue?: string };
  /** The record's latest change, as far as it is known before the file is fetched. */
  modifiedOn?: Date | null;
  /** Hears that the file is missing or too old, and not to be fetched. */
  notFound?: (() => void) | null;
  proxyType?: ProxyType | null;
}

interface LoadFileRecordConfig extends Answers<[record: BaseModel | undefined]> {
  id: unknown;
  modelName: string;
  proxyType?: ProxyType | null | undefined;
  cancellationId?: string | null | undefined;
}

/** The path of a file, and whether it was known without a look; null where there is none and none is to be fetched. */
type Found = [path?: string | null, fromMemory?: boolean] | null;

const idOf = ({ fileRecord, id }: FileOwner) => fileRecord?.getPrimaryColumnValue() ?? id;
const byId = (id: unknown) => Filter.create({ property: "Id", value: id });
const queryFor = () => QueryConfig.create({ modelName, isLogged: false, insertConflictResolutionStrategy: Replace });

/** The phone, or its user, may have removed a file. An older path may begin with a root that the device's files had then. */
const isThere = (path: string) => File.exists({ name: toRelativeUrl(toAbsoluteUrl(path)) }).catch(() => true);

/** Where files are, by the identifiers of their records. */
const paths = new Map<unknown, string>();

/** What of a record's name can name a file. */
export const cleanFileName = (name: string) => name.replace(/[/\p{Cc}]/gu, "");

/** The files of records that are on the device. One is fetched anew only when its record has changed since. */
export const fileCache = {
  get(config: GetFileConfig): void {
    const { fileRecord, optimizedMode, cancellationId, addIfNotExist } = config;
    const { success, notFound, failure, cancelled, scope } = config;
    const id = idOf(config);
    const known = optimizedMode && paths.get(id);
    const tell = (found: Found) => (found ? run(success, scope, found) : run(notFound, scope, []));
    answer<[Found]>({ success: tell, failure, cancelled, scope }, () => (known ? [[known, true]] : find()));

    async function find(): Promise<[Found]> {
      const [row] = await dataUtils.load({ modelName, filters: byId(id), cancellationId });
      let current = fileRecord;
      if (row) {
        const path = row.get("Path") as string;
        paths.set(id, path);
        if (!optimizedMode) current = await readOwner();
        if (optimizedMode || (!fileCache.isRecordModified(current, row) && (await isThere(path)))) return [[path]];
      }
      if (!addIfNotExist) return [null];
      // The device's clock may be ahead: a later change would seem older than the file.
      const modifiedOn = current?.get("ModifiedOn") as Date | null | undefined;
      const add = (answers: PromiseAnswers<string | null | undefined>) =>
        fileCache.addIfNotExist(id, !fileRecord, cancellationId, { ...config, modifiedOn, ...answers });
      return [[await promised(add)]];
    }

    /** What the device keeps without its server is opened as it is known there. */
    async function readOwner(): Promise<BaseModel | null | undefined> {
      const owner = { id, modelName: fileRecord?.modelName ?? config.modelName ?? "", cancellationId };
      const { proxyType } = config;
      try {
        return await promised((answers) => fileCache.loadFileRecord({ ...owner, proxyType, ...answers }));
      } catch (error) {
        if (isSilence(error) || !isDeviceAlone()) throw error;
        return fileRecord;
      }
    }
  },

  /** Fetches a file when there is a connection. `isCompatible`: there is an address in place of the record. */
  addIfNotExist(
    id: unknown,
    isCompatible: boolean,
    cancellationId: string | null | undefined,
    { fileRecord, addIfNotExist, modifiedOn, ...answers }: GetFileConfig,
  ): void {
    const { binaryColumnValue: url, ...file } = addIfNotExist as NonNullable<typeof addIfNotExist>;
    const { success, failure, cancelled, scope } = answers;
    const owner = isCompatible ? { id: String(id), url } : { fileRecord };
    Connection.isConnected((isConnected) => {
      const add = { ...file, ...owner, modifiedOn, cancellationId, success, failure, cancelled, scope };
      if (isConnected) fileCache.add(add);
      else run(failure, scope, [NoInternetConnectionException.create()]);
    });
  },

  /** Fetches a file and answers its path; an empty one isn't kept, and has none. */
  add(config: AddFileConfig): void {
    const { fileRecord, url, fileColumnName, fileName, modifiedOn, cancellationId, progress, scope } = config;
    const id = idOf(config);
    answer(config, async () => {
      const folder = getDownloadPath(String(id));
      await promised<void>((answers) => Directory.create({ name: folder, ...answers }));
      const source = fileRecord ? { fileRecord, fileColumnName } : { provider: ODataFileLoadProvider, url };
      const path = await promised<string | null | undefined>(({ success, ...answers }) =>
        fileLoader.download({
          ...{ ...source, ...answers, cancellationId, isCancelable: true },
          name: fileCache.getDownloadFilePath(folder, fileName),
          progress: (percent) => run(progress, scope, [percent]),
          success: (_, relativePath) => success(relativePath),
        }),
      );
      if (path) {
        await leftFiles.noteFormer(id, path);
        await promised<void>((answers) => fileCache.save({ id, path, modifiedOn, cancellationId, ...answers }));
        paths.set(id, path);
      } else {
        // What was there before went with it.
        paths.delete(id);
        await promised((answers) =>
          SysMobileFileCache.erase({ queryConfig: queryFor(), filters: byId(id), ...answers }),
        );
      }
      return [path];
    });
  },

  save(config: Answers & Pick<AddFileConfig, "modifiedOn" | "cancellationId"> & { id: unknown; path: string }): void {
    const { id, path, modifiedOn, cancellationId } = config;
    answer(config, async () => {
      const row = SysMobileFileCache.create({ Id: id, Path: path, ModifiedOn: modifiedOn }) as BaseModel;
      const queryConfig = queryFor();
      queryConfig.updateSysColumns = !modifiedOn;
      await promised((answers) => row.save({ queryConfig, cancellationId, ...answers }));
      return [];
    });
  },

  loadStore(config: Answers<[BaseStore]>): void {
    answer(config, async () => {
      const store = BaseStore.create({ model: SysMobileFileCache, pageSize: AllRecords });
      await promised<void>(({ success, failure, cancelled }) =>
        store.load({
          cancelled,
          callback: (_records, operation, isLoaded) => (isLoaded ? success() : failure(operation.getError())),
        }),
      );
      return [store];
    });
  },

  /** Reads the record as it is now, on the device or at the server. */
  loadFileRecord({ id, modelName, proxyType, cancellationId, ...answers }: LoadFileRecordConfig): void {
    const { success, failure, cancelled, scope } = answers;
    classOf(modelName).load(id, {
      ...{ queryConfig: QueryConfig.create({ modelName }), proxyType, cancellationId, cancelled, scope },
      success,
      failure: (_: unknown, operation: Operation) => run(failure, scope, [operation.getError()]),
    });
  },

  /** Of these records, those whose files are missing or too old. */
  getNotCachedRecords(config: Answers<[BaseModel[]]> & { records: readonly BaseModel[] }): void {
    answer(config, async () => {
      const store = await promised<BaseStore>((answers) => fileCache.loadStore(answers));
      const isMissing = (record: BaseModel) => {
        const row = store.getById(record.getPrimaryColumnValue());
        return !row || fileCache.isRecordModified(record, row as BaseModel);
      };
      return [config.records.filter(isMissing)];
    });
  },

  /** Whether the record was changed after its file was stored. */
  isRecordModified(fileRecord: BaseModel | null | undefined, cacheRecord: BaseModel): boolean {
    const [changed, stored] = [fileRecord, cacheRecord].map((record) => record?.get("ModifiedOn") as Date | undefined);
    return Boolean(changed && stored && changed > stored);
  },

  getDownloadFilePath: (folder: string, fileName: string): string => combinePath(folder, cleanFileName(fileName)),

  addPathToCache(id: unknown, path: string): void {
    paths.set(id, path);
  },

  getCachedPath: (id: unknown): string | undefined => paths.get(id),
};

enter(fileCache, ["Quovane.FileCache"]);
