/*
 * Looks files up by path and makes, opens, renames, reads, writes, marks or removes them. The
 * static operations find an entry through the inherited `lookUp`; those that hand out a file wrap
 * the entry with `around`, and the instance methods then work on that entry. Device steps run
 * inside `orFail`, which turns an error into one logged exception. Reads and writes are also
 * retried within it, so it sees just the last error. Results leave through the config's callbacks,
 * and some operations give a promise where callbacks are lacking.
 */
import { createException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { platform } from "#core/platform/platform";
import { type TextKey, text } from "#core/texts/texts";
import { LogSeverityLevel } from "#core/vocabulary/enums";
import { type Answers, answer, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { answerOrPromise, type CopyToConfig, EntryBase, type EntryConfig } from "./fileSystemEntry";
import type { Attempts } from "./manager";

/**
 * `write` takes `maxAttempts` from here and counts from zero itself, so a given `attempts` has no
 * effect.
 */
interface WriteConfig extends Answers, Attempts {
  text?: string | BufferSource | null;
  shouldTruncate?: boolean;
  /** Adds behind the last byte; without it the file then holds exactly the text. */
  shouldAppend?: boolean;
}

/** A file of the device. What fails is logged and handed on as a `FileException`. */
@published("Quovane.core.File", { also: ["Quovane.File"] })
export class File extends EntryBase {
  static open(config: EntryConfig<[File]>): void {
    answer(config, async () => {
      const find = () => this.lookUp("getFile", config, { create: false });
      return [this.around(await this.orFail(config.name, "Sys.Exception.FileOpen", find))];
    });
  }

  /** Makes a file, or opens the one that is there with its content. */
  static create(config: EntryConfig<[File]>): Promise<File | undefined> {
    return answerOrPromise(config, async () => {
      const make = () => this.lookUp("getFile", config, { create: true, exclusive: false });
      const file = this.around(await this.orFail(config.name, "Sys.Exception.FileCreate", make));
      // This runs outside the step above, so a failed mark on iOS rejects with the write message,
      // although the file has been made by then.
      await file.makeNonSyncable();
      return file;
    });
  }

  static remove(config: EntryConfig): void {
    answer(config, async () => {
      // Lookup and removal form one step, so a missing file is reported with the remove message
      // too.
      const remove = async () => (await this.lookUp("getFile", config)).remove();
      await this.orFail(config.name, "Sys.Exception.FileRemove", remove);
      return [];
    });
  }

  static exists(config: EntryConfig<[boolean]>): Promise<boolean | undefined> {
    // `isThere` turns "not found" into `false` before `orFail` sees it, so a missing file is not
    // logged; other errors are.
    return answerOrPromise(config, () =>
      this.orFail(config.name, "Sys.Exception.FileOpen", () => this.isThere("getFile", config)),
    );
  }

  /** Gives a file another name in the same folder. */
  static rename(
    config: Answers & Pick<EntryConfig, "fileSystemType"> & { sourceFilePath: string; destinationFileName: string },
  ): void {
    const { sourceFilePath: name, destinationFileName, fileSystemType } = config;
    answer(config, async () => {
      const find = () => this.lookUp("getFile", { name, fileSystemType });
      const entry = await this.orFail(name, "Sys.Exception.FileRename", find);
      // The folder comes from the entry's own path, not the given one: "/docs/a.txt" gives
      // "/docs", and "/a.txt" gives an empty path.
      const folderPath = entry.fullPath.slice(0, entry.fullPath.lastIndexOf("/"));
      const folder = await this.openFolder({ name: folderPath, fileSystemType });
      await this.orFail(name, "Sys.Exception.FileRename", () => entry.moveTo(folder, destinationFileName));
      return [];
    });
  }

  /** Reads a whole file as text, or as bytes when asked to. */
  static readToEnd<Content = string>(config: EntryConfig<[Content]> & { isBinary?: boolean }): void {
    const manager = this.FileSystemManager;
    answer(config, async () => {
      const content = await this.orFail(config.name, "Sys.Exception.FileRead", async () => {
        const entry = await this.lookUp("getFile", config);
        const read = () => manager.createFileReader().read(entry, config.isBinary);
        // The empty object holds the count for this read alone. The first failure sets its limit
        // to 5 or 0, so the read runs at most six times, on the same entry.
        return manager.retried({}, "File read operation was failed", read);
      });
      // The cast checks nothing: with `isBinary` the content is an `ArrayBuffer`, and the caller
      // must name that type.
      return [content as Content];
    });
  }

  override copyTo(config: CopyToConfig<this>): void {
    const { source, destination } = config;
    // Both paths end up as the data of a failed copy's exception, unless the caller brings data of
    // its own.
    const exceptionData = config.exceptionData ?? { sourceFile: source, destinationFile: destination };
    super.copyTo({ ...config, exceptionData });
  }

  /** Keeps a file out of the device's backups, on systems that would take it. */
  static makeNonSyncable(config: EntryConfig): void {
    answer(config, async () => {
      // Other systems get their answer before any lookup, so a missing file goes unnoticed there.
      if (!platform.isIOS) return [];
      const file = await promised<File>((answers) => this.open({ name: config.name, ...answers }));
      // Passing no callbacks makes this call return a promise to wait for; the name makes an
      // exception show the path that was asked for.
      await file.makeNonSyncable({ name: config.name });
      return [];
    });
  }

  makeNonSyncable(given?: (Answers & { name?: string }) | null): Promise<void> | undefined {
    const config = given ?? {};
    const mark = async () => {
      if (!platform.isIOS) return;
      const entry = this.fileSystemEntry;
      const set = () => entry.setMetadata({ "com.apple.MobileBackup": 1 });
      await this.fileClass.orFail(config.name ?? this.name, "Sys.Exception.FileWrite", set);
    };
    return promiseWithoutCallbacks(config, mark);
  }

  /** Writes a text or bytes. */
  write(config: WriteConfig): Promise<void> | undefined {
    const { shouldTruncate, shouldAppend, maxAttempts } = config;
    const data = config.text;
    const manager = this.fileClass.FileSystemManager;
    const write = async () => {
      // Bytes of length zero don't count as empty here and are written like others.
      const isEmpty = data === null || data === undefined || data === "";
      // Without `shouldTruncate`, an empty text leaves the file untouched; with it, the empty text
      // is written and clears the file.
      if (isEmpty && !shouldTruncate) return;
      const content = isEmpty ? "" : manager.prepareTextForWriting(data);
      // Truncating wins when both flags are set.
      await this.fileSystemEntry.write(content, shouldAppend && !shouldTruncate);
    };
    // With `maxAttempts` 2 the write runs up to three times: the count goes from 0 to 1 to 2, and
    // the third failure is final.
    return promiseWithoutCallbacks(config, () =>
      this.fileClass.orFail(this.name, "Sys.Exception.FileWrite", () =>
        manager.retried({ maxAttempts }, "File write operation was failed", write),
      ),
    );
  }

  private get fileClass(): typeof File {
    return this.self as unknown as typeof File;
  }

  /** Runs a step; what fails in it is logged. */
  static async orFail<T>(name: string, message: TextKey, work: () => Promise<T>): Promise<T> {
    try {
      // Without `await` a rejection would pass by the `catch`, neither logged nor wrapped.
      return await work();
    } catch (error) {
      const innerException = this.FileSystemManager.createExceptionFromFileError(error);
      const exception = createException("Quovane.FileException", { message: text(message), name, innerException });
      logger.logException(LogSeverityLevel.Error, exception);
      throw exception;
    }
  }
}

/** Answers through the callbacks, or through a promise when there are none. */
function promiseWithoutCallbacks(config: Answers, work: () => Promise<void>): Promise<void> | undefined {
  // One callback is enough to get `undefined` back, so awaiting the call then waits for nothing.
  // `answerOrPromise` differs: there the promise stands in for the missing callback.
  if (!config.success && !config.failure) return work();
  answer(config, async () => {
    await work();
    return [];
  });
}
