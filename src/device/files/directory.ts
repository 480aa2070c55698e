import { DirectoryException, DirectoryNotFoundException } from "#core/failures/exceptions";
import { type TextKey, text } from "#core/texts/texts";
import { answer } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { File } from "./file";
import { answerOrPromise, EntryBase, type EntryConfig, type FileSystemEntry } from "./fileSystemEntry";

/** A folder of the device. Its failures are handed on and not logged. */
@published("Quovane.Directory")
export class Directory extends EntryBase {
  static override ExceptionType = "Quovane.DirectoryException";
  static override copyMessage: TextKey = "Sys.Exception.DirectoryCopy";

  static open(config: EntryConfig<[Directory]>): void {
    answer(config, async () => [this.around(await this.openFolder(config))]);
  }

  /** Makes one level; a folder that is there already is left as it is. */
  static create(config: EntryConfig): void {
    answer(config, async () => {
      const options = { create: true, exclusive: false };
      await this.orFail(config, "Sys.Exception.DirectoryCreate", () => this.lookUp("getDirectory", config, options));
      return [];
    });
  }

  /** Removes a folder with all that is in it; a missing one gives an exception of its own. */
  static remove(config: EntryConfig): void {
    answer(config, async () => {
      await this.orFail(config, "Sys.Exception.DirectoryRemove", async () => {
        const folder = await this.lookUp("getDirectory", config, undefined, { maxAttempts: 0 });
        const remove = () => folder.removeRecursively();
        await this.FileSystemManager.retried({}, "Directory remove operation was failed", remove);
      });
      return [];
    });
  }

  static exists(config: EntryConfig<[boolean]>): Promise<boolean | undefined> {
    return answerOrPromise(config, () =>
      this.orFail(config, "Sys.Exception.DirectoryLookup", () => this.isThere("getDirectory", config)),
    );
  }

  /** The files and folders that lie directly in a folder. */
  static getEntries(config: EntryConfig<[FileSystemEntry[]]>): void {
    answer(config, async () => {
      const entries = await this.orFail(config, "Sys.Exception.DirectoryRetrieve", async () =>
        (await this.lookUp("getDirectory", config)).getEntries(),
      );
      return [entries.map((entry) => (entry.isDirectory ? this.around(entry) : File.around(entry)))];
    });
  }

  private static async orFail<T>({ name }: { name: string }, message: TextKey, work: () => Promise<T>): Promise<T> {
    try {
      return await work();
    } catch (error) {
      const isMissing =
        message === "Sys.Exception.DirectoryRemove" && this.FileSystemManager.isFileNotFoundError(error);
      const innerException = this.FileSystemManager.createExceptionFromFileError(error);
      const Class = isMissing ? DirectoryNotFoundException : DirectoryException;
      throw Class.create({ message: text(message), name, innerException });
    }
  }
}
