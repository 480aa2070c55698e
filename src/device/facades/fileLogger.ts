import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import { Directory } from "#device/files/directory";
import type { FileSystemEntry } from "#device/files/fileSystemEntry";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { objectFacade } from "./facade";

export interface LogLine {
  severityLevel: number;
  message: string;
  /** Another file than the application's log. */
  fileName?: string;
}

interface FileLoggerManager {
  log(line: LogLine): void;
  getDefaultFileLogPath(config: Answers<[string]>): void;
}

/** The log in a file, with its folder. */
class FileLogger extends objectFacade<FileLoggerManager>({ calls: ["log", "getDefaultFileLogPath"] }) {
  override log(line: LogLine): void {
    super.log({ ...line, fileName: typeof line.fileName === "string" ? line.fileName : "" });
  }

  /** The addresses of all files of the log folder. */
  getLogFilesUrl(config: Answers<[string[]]>): void {
    answer(config, async () => [(await this.getEntries()).map((entry) => entry.toURL())]);
  }

  /** Removes what it can. */
  clearLog(config?: { callback?: () => void; scope?: unknown } | null): void {
    const removals = this.getEntries().then((entries) =>
      Promise.allSettled(entries.map((entry) => entry.fileSystemEntry.remove())),
    );
    const done = () => run(config?.callback, config?.scope, []);
    removals.then(done, done);
  }

  /** None before start-up has made the folder: without its name these would be the device's other files. */
  private async getEntries(): Promise<FileSystemEntry[]> {
    const name = appDirectoryStructureService().ApplicationLogDirectoryPath;
    return name ? promised((answers) => Directory.getEntries({ name, ...answers })) : [];
  }
}

export const fileLogger = singleton(FileLogger, "Quovane.nativeApi.FileLogger", { also: ["Quovane.FileLogger"] });
