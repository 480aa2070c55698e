import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import { filesService, type OpenFile } from "#core/services/files";
import type { LogSeverityLevel } from "#core/vocabulary/enums";
import { promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

/** Writes log lines to "log.txt" in the application's folder of logs. */
class FileSystemLogger extends Base {
  FileName = "log.txt";
  /** In bytes; a larger file is cut back to half as many characters before the next line. */
  MaxFileSize = 9 * 1024 * 1024;
  private waiting: string[] = [];
  private isWriting = false;

  log(severityLevel: LogSeverityLevel, message: string): void {
    void this.writeToFile(this.getLogText(severityLevel, message));
  }

  getFilePath(): string {
    return `${logFolder()}/${this.FileName}`;
  }

  getLogText(severityLevel: LogSeverityLevel, message: string): string {
    return `${new Date(environment.now()).toISOString()} [${severityLevel}] ${message}\n\r`;
  }

  /**
   * Appends text, after all that was given before. A failure is told to nobody. What was logged while the file was failing
   * is dropped with it: the file operations log their failures, which would otherwise come back here without end.
   */
  async writeToFile(text: string): Promise<void> {
    this.waiting.push(text);
    if (this.isWriting) return;
    this.isWriting = true;
    try {
      while (this.waiting.length > 0) await this.append(this.waiting.splice(0).join(""));
    } catch {
      this.waiting = [];
    }
    this.isWriting = false;
  }

  private async append(text: string): Promise<void> {
    const file = await this.openOrCreateFile();
    if ((await this.getFileSize(file)) > this.MaxFileSize) await this.shrinkFile(file);
    await this.appendToFile(file, text);
  }

  async openOrCreateFile(callback?: (file: OpenFile) => void): Promise<OpenFile> {
    if (!logFolder()) throw new Error("There is no folder for the log yet");
    const file = await promised<OpenFile>((answers) => filesService().create({ name: this.getFilePath(), ...answers }));
    callback?.(file);
    return file;
  }

  async getFileSize(file: OpenFile, callback?: (size: number) => void): Promise<number> {
    const { size } = await file.fileSystemEntry.getMetadata();
    callback?.(size);
    return size;
  }

  /** Keeps the newest part of the file. */
  async shrinkFile(file: OpenFile, callback?: () => void): Promise<void> {
    const text = await promised<string>((answers) =>
      filesService().readToEnd({ name: this.getFilePath(), ...answers }),
    );
    await file.write({ text: text.slice(-Math.floor(this.MaxFileSize / 2)), shouldTruncate: true });
    callback?.();
  }

  async appendToFile(file: OpenFile, text: string): Promise<void> {
    await file.write({ text, shouldAppend: true });
  }
}

/** None until the application has made its folders. */
const logFolder = () => appDirectoryStructureService().ApplicationLogDirectoryPath;

export const fileSystemLogger = singleton(FileSystemLogger, "Quovane.logging.FileSystemLogger", {
  also: ["Quovane.FileSystemLogger"],
});
