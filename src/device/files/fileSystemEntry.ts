import { DirectoryException, type Exception, NotImplementedException } from "#core/failures/exceptions";
import { type TextKey, text } from "#core/texts/texts";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { type Bare, Base, type ClassOf, further } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { classNameOf, createByName } from "#toolkit/classes/registry";
import type { DeviceEntry, LookupOptions } from "./deviceEntry";
import { type Attempts, FileSystemManager } from "./manager";
import type { FileSystemType } from "./vocabulary";

/** Names an entry by its path from the root of a file system, the persistent one unless it says otherwise. */
export interface EntryConfig<Results extends unknown[] = []> extends Answers<Results> {
  name: string;
  fileSystemType?: FileSystemType | null;
}

export interface CopyToConfig<T> extends Answers<[T]> {
  /** The path of the copy; its name is percent-encoded. */
  destination: string;
  destinationFileSystemType?: FileSystemType | null;
  source?: string;
  /** The path, else that of `source`, and the text key that a failure's exception gets. */
  name?: string;
  exceptionMessage?: TextKey;
  exceptionData?: unknown;
}

export interface CopyConfig<T> extends CopyToConfig<T> {
  source: string;
  sourceFileSystemType?: FileSystemType | null;
}

/** Answers through the callbacks that are given, and through the promise in place of those that aren't. */
export async function answerOrPromise<T>(config: Answers<[T]>, work: () => Promise<T>): Promise<T | undefined> {
  const { success, failure, scope } = config;
  try {
    const result = await work();
    if (!success) return result;
    run(success, scope, [result]);
  } catch (error) {
    if (!failure) throw error;
    run(failure, scope, [error]);
  }
}

/** A file or folder of the device that was looked up, listed or made. */
@published("Quovane.FileSystemEntry")
export class FileSystemEntry extends options(Base, {
  fileSystemEntry: null as unknown as DeviceEntry,
  name: "",
  /** From the root of the file system, beginning with "/". */
  fullPath: "",
}) {
  /** The class of the exception for a copy that failed. */
  static ExceptionType = "Quovane.FileException";
  /** The platform's way to its file system; start-up sets it for files and for folders. */
  static FileSystemManager: typeof FileSystemManager = FileSystemManager;
  static copyMessage: TextKey = "Sys.Exception.FileCopy";

  updateFileSystemEntry({ name, fullPath }: DeviceEntry): void {
    this.name = name;
    this.fullPath = fullPath;
  }

  toURL(): string {
    return this.fileSystemEntry.toURL();
  }

  /** Makes the object for an entry; `create` makes the entry itself. */
  static around<T>(this: ClassOf<T>, entry: DeviceEntry): T {
    return Base.create.call(this as ClassOf<Base>, further({ fileSystemEntry: entry })) as T;
  }

  static requestFileSystem(config: Parameters<typeof FileSystemManager.requestFileSystem>[0]): void {
    this.FileSystemManager.requestFileSystem(config);
  }

  /** Finds an entry of the device; it fails with a `FileSystemException`. */
  static lookUp(
    kind: "getFile" | "getDirectory",
    { name, fileSystemType }: Pick<EntryConfig, "name" | "fileSystemType">,
    options?: LookupOptions,
    tries?: Attempts,
  ): Promise<DeviceEntry> {
    return promised((answers) =>
      this.requestFileSystem({ name, fileSystemType, getEntryFn: kind, options, ...tries, ...answers }),
    );
  }

  /** Finds a folder; it fails with a `DirectoryException`, which nobody logs. */
  static async openFolder(config: Pick<EntryConfig, "name" | "fileSystemType">): Promise<DeviceEntry> {
    try {
      return await this.lookUp("getDirectory", config, { create: false });
    } catch (error) {
      const message = text("Sys.Exception.DirectoryOpen");
      throw DirectoryException.create({ message, name: config.name, innerException: error as Exception });
    }
  }

  /** Whether there is an entry of this kind; what else goes wrong is a failure. */
  static async isThere(kind: "getFile" | "getDirectory", config: EntryConfig<[boolean]>): Promise<boolean> {
    try {
      const entry = await this.lookUp(kind, config, undefined, { maxAttempts: 0 });
      return kind === "getDirectory" || entry.isFile;
    } catch (error) {
      if (this.FileSystemManager.isFileNotFoundError(error)) return false;
      throw error;
    }
  }

  static resolveLocalFileSystemURI<T>(config: Answers<[T]> & { uri: string }): void {
    this.FileSystemManager.resolveLocalFileSystemURI({ ...config, className: classNameOf(this) });
  }

  /** Copies what lies at a path to another one. */
  static copy<T extends FileSystemEntry>(config: CopyConfig<T>): void {
    const { source, sourceFileSystemType } = config;
    answer(config, async () => {
      const { open } = this as unknown as { open(config: EntryConfig<[T]>): void };
      const from = { name: source, fileSystemType: sourceFileSystemType };
      const entry = await promised<T>((answers) => open.call(this, { ...from, ...answers }));
      return [await promised<T>((answers) => entry.copyTo({ ...config, callback: null, scope: null, ...answers }))];
    });
  }

  /** Copies the entry to another path. */
  copyTo(config: CopyToConfig<this>): void {
    const { destination, destinationFileSystemType } = config;
    const slash = destination.lastIndexOf("/");
    const folderPath = destination.slice(0, Math.max(slash, 0));
    answer(config, async () => {
      const folder = await this.kind.openFolder({ name: folderPath, fileSystemType: destinationFileSystemType });
      try {
        const copy = await this.fileSystemEntry.copyTo(folder, encodeURI(destination.slice(slash + 1)));
        return [this.kind.around(copy) as this];
      } catch (error) {
        throw this.createExceptionFromFileSystemError(config, error);
      }
    });
  }

  createExceptionFromFileSystemError(config: CopyToConfig<this>, error: unknown) {
    return createByName(this.kind.ExceptionType, {
      message: text(config.exceptionMessage ?? this.kind.copyMessage),
      name: config.name ?? config.source,
      data: config.exceptionData,
      innerException: FileSystemManager.createExceptionFromFileError(error),
    });
  }

  /** The class with the statics that start-up and scripts may have set. */
  protected get kind(): typeof FileSystemEntry {
    return this.self as unknown as typeof FileSystemEntry;
  }

  /** The end of every operation that a kind of entry must bring itself. */
  static callFailureWithNotImplementedException(config: Answers, methodName: string): void {
    const exception = NotImplementedException.create({ methodName, className: classNameOf(this) });
    run(config.failure, config.scope, [exception]);
  }
}

/** What files and folders derive from: here `create` is free for making an entry of the device. */
export const EntryBase = FileSystemEntry as unknown as Omit<typeof FileSystemEntry, "create" | "prototype"> &
  (new (
    bare: Bare,
  ) => FileSystemEntry);

for (const name of ["open", "create", "remove", "exists"]) {
  const value = function (this: typeof FileSystemEntry, config: Answers) {
    this.callFailureWithNotImplementedException(config, name);
  };
  Object.defineProperty(FileSystemEntry, name, { value, writable: true, configurable: true });
}
