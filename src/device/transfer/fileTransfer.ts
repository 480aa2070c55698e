import { objectFacade } from "#device/facades/facade";
import { toRelativeUrl } from "#device/files/filePaths";
import type { Answers } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";

interface TransferConfig {
  /** The address on the server. */
  url: string;
  headers?: Record<string, string>;
}

export interface DownloadConfig extends TransferConfig, Answers<[path: string | null, relativePath?: string | null]> {
  /** The local path that the file gets. */
  name: string;
  /** Hears how many percent have come. */
  progress?: (percent: number) => void;
  /** Gets the beginning of what has come. When it fails, so does the download, and an earlier copy stays. */
  accept?: (start: string) => Promise<void>;
}

export interface UploadConfig extends TransferConfig, Answers {
  /** The local file: a stored path or a local address. */
  path: string;
  httpMethod?: string;
  mimeType?: string;
}

export interface FileTransferManager {
  /** An empty file on the server is a success without a path, and leaves no file. */
  download(config: DownloadConfig): void;
  upload(config: UploadConfig): void;
  getStatusCodeFromException(exception: unknown): number | null | undefined;
}

/** Moves files between the server and the device. */
class FileTransfer extends objectFacade<FileTransferManager>({
  calls: ["download", "upload", "getStatusCodeFromException"],
}) {
  override download(config: DownloadConfig): void {
    const { success, scope } = config;
    super.download({ ...config, success: (path) => success?.call(scope, path, path && toRelativeUrl(path)) });
  }
}

export const fileTransfer = singleton(FileTransfer, "Quovane.nativeApi.FileTransfer", {
  also: ["Quovane.FileTransfer"],
});
