import { FileSystemException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { featuresService } from "#core/services/features";
import { findText } from "#core/texts/texts";
import { nameOf, valueNamed } from "#core/vocabulary/enumeration";
import { LogDestination, LogSeverityLevel } from "#core/vocabulary/enums";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base, type ClassOf, further } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { formatText } from "#toolkit/text/format";
import { callHost } from "../plugins/bridge";
import { DeviceEntry, type LookupOptions } from "./deviceEntry";
import { FileErrorCode, type FileSystemType, FileSystemTypes } from "./vocabulary";

/** One file system, as the device opens it. */
export class DeviceFileSystem {
  readonly root = {
    getFile: (path: string, options?: LookupOptions | null) =>
      DeviceEntry.lookup(this.type, "file", path, options ?? {}),
    getDirectory: (path: string, options?: LookupOptions | null) =>
      DeviceEntry.lookup(this.type, "folder", path, options ?? {}),
  };

  constructor(readonly type: FileSystemType) {}
}

/** How often a step has been tried again, and how often it may be. */
export interface Attempts {
  attempts?: number;
  /** Without it the first failure fixes it. */
  maxAttempts?: number;
}

interface Lookup extends Answers<[DeviceEntry]>, Attempts {
  readonly name: string;
  readonly options?: LookupOptions | null;
  readonly getEntryFn: keyof DeviceFileSystem["root"];
}

interface Retry {
  readonly logMessage: string;
  readonly retryFn: () => void;
  /** Reports that the step failed for good. */
  readonly failure: () => void;
  readonly scope?: unknown;
}

type RequestFileSystem = (
  type: FileSystemType,
  size: number,
  success: (fileSystem: DeviceFileSystem) => void,
  failure: (error: unknown) => void,
) => void;

/** Where the client meets the device's file system: it finds entries, says what failed, and decides who tries again. */
@published("Quovane.FileSystemManager")
export class FileSystemManager extends Base {
  static getFileSystemPersistenceByType(type?: unknown): FileSystemType {
    return type === FileSystemTypes.Temporary ? FileSystemTypes.Temporary : FileSystemTypes.Persistent;
  }

  static getRequestFileSystemFn(): RequestFileSystem {
    return (type, _size, success) => success(new DeviceFileSystem(type));
  }

  static getResolveLocalFileSystemURIFn() {
    return (uri: string, success: (entry: DeviceEntry) => void, failure: (error: unknown) => void): void => {
      DeviceEntry.resolve(uri).then(success, failure);
    };
  }

  /** What a writer takes for a text or bytes. */
  static prepareTextForWriting(text: string | BufferSource): BodyInit {
    return text as BodyInit;
  }

  static createFileReader() {
    return {
      read: async (entry: DeviceEntry, isBinary?: boolean): Promise<string | ArrayBuffer> => {
        const content = await entry.read();
        return isBinary ? content.arrayBuffer() : content.text();
      },
    };
  }

  /** Whether an exception, or the one inside it, says that there is no such entry. */
  static isFileNotFoundError(exception: unknown): boolean {
    const known =
      exception instanceof FileSystemException
        ? exception
        : (exception as { innerException?: unknown } | null)?.innerException;
    return known instanceof FileSystemException && known.code === FileErrorCode.NotFoundError;
  }

  /** Makes the exception for an error of the file system, or for the event of a reader or writer that carries one. */
  static createExceptionFromFileError(error: unknown) {
    if (error instanceof FileSystemException) return error;
    const { target } = (error ?? {}) as { target?: { error?: unknown } };
    const { name, code: number } = ((target ? target.error : error) ?? {}) as { name?: string; code?: number };
    const code = name ? valueNamed(FileErrorCode, name) : number;
    const stem = nameOf(FileErrorCode, code)?.replace(/Error$/, "");
    const message = stem && findText(`Sys.Exception.FileSystem.${stem}`);
    return FileSystemException.create({ message, code, data: error });
  }

  static requestFileSystem(config: Lookup & { readonly fileSystemType?: FileSystemType | null }): void {
    answer(config, async () => {
      const { name, options, getEntryFn, maxAttempts, fileSystemType } = config;
      const fileSystem = await new Promise<DeviceFileSystem>((success, failure) =>
        this.getRequestFileSystemFn()(this.getFileSystemPersistenceByType(fileSystemType), 0, success, failure),
      ).catch((error) => {
        throw this.createExceptionFromFileError(error);
      });
      const lookup = { fileSystem, getEntryFn, name, options, attempts: 0, maxAttempts };
      return [await promised<DeviceEntry>((answers) => this.callEntryFn({ ...lookup, ...answers }))];
    });
  }

  /** Looks an entry up in an open file system, with retries. */
  static callEntryFn(config: Lookup & { readonly fileSystem: DeviceFileSystem }): void {
    const { fileSystem, getEntryFn, name, options } = config;
    const logMessage = formatText("Entry function {0} for file {1} was failed", getEntryFn, name);
    answer(config, async () => {
      const tries = { attempts: config.attempts, maxAttempts: config.maxAttempts };
      return [await this.retried(tries, logMessage, () => fileSystem.root[getEntryFn](name, options))];
    });
  }

  /** How often a failed step is tried again when its caller doesn't say. */
  static getMaxAttempts(): number {
    return featuresService().isInitialized() && featuresService().getIsEnabled("UseMobileFileSystemResilienceMode")
      ? 5
      : 0;
  }

  /** Runs a failed step once more, or reports its failure when all tries are used up. */
  static retryOperation({ logMessage, retryFn, failure, scope }: Retry, config: Attempts): void {
    config.maxAttempts ??= this.getMaxAttempts();
    config.attempts ??= 0;
    if (config.attempts >= config.maxAttempts) return failure.call(scope);
    config.attempts++;
    logger.log(LogSeverityLevel.Error, `${logMessage}. Attempts: ${config.attempts}`, LogDestination.File);
    retryFn.call(scope);
  }

  /** The outcome of a step that is tried as often as allowed; it fails with an exception made of the last try's error. */
  static retried<T>(tries: Attempts, logMessage: string, step: () => Promise<T>): Promise<T> {
    return step().catch(
      (error) =>
        new Promise<T>((resolve, reject) => {
          const retryFn = () => resolve(this.retried(tries, logMessage, step));
          const failure = () => reject(this.createExceptionFromFileError(error));
          this.retryOperation({ logMessage, retryFn, failure }, tries);
        }),
    );
  }

  /** Makes an object of the class named around the entry that a local address names. */
  static resolveLocalFileSystemURI<T>(
    config: Answers<[T]> & { readonly uri: string; readonly className: string },
  ): void {
    answer(config, async () => {
      const entry = await new Promise<DeviceEntry>((success, failure) =>
        this.getResolveLocalFileSystemURIFn()(encodeURI(config.uri), success, failure),
      ).catch((error) => {
        throw this.createExceptionFromFileError(error);
      });
      return [Base.create.call(find(config.className) as ClassOf<Base>, further({ fileSystemEntry: entry })) as T];
    });
  }
}

@published("Quovane.HybridFileSystemManager")
export class HybridFileSystemManager extends FileSystemManager {}

/** In a browser the client asks for room once before it opens a file system. */
@published("Quovane.WebKitFileSystemManager")
export class WebKitFileSystemManager extends FileSystemManager {
  static grantedBytes: number | null = null;

  static override getRequestFileSystemFn(): RequestFileSystem {
    const open = super.getRequestFileSystemFn();
    return (type, _size, success, failure) => {
      if (this.grantedBytes) return open(type, this.grantedBytes, success, failure);
      callHost<number>("QVFileSystem", "requestQuota", [1024 ** 3]).then((bytes) => {
        this.grantedBytes = bytes;
        open(type, bytes, success, failure);
      }, failure);
    };
  }

  static override prepareTextForWriting(text: string | BufferSource): BodyInit {
    return new Blob([text as BlobPart], { type: "text/plain" });
  }
}
