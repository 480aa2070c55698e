/*
 * Lets the device's transfer plugin move files, so the page handles addresses and callbacks
 * instead of content. A download gives the plugin the temporary file that `bringFile` provides,
 * and `bringFile` moves it into place after success; an upload passes the path on directly. Plugin
 * failures of both go through `getFileTransferException`, whose result
 * `getStatusCodeFromException` can read later.
 */
import {
  createException,
  FileTransferException,
  FileTransferExceptionCodes,
  NoInternetConnectionException,
} from "#core/failures/exceptions";
import { platform } from "#core/platform/platform";
import { serviceUtils } from "#core/responses/serviceUtils";
import { nameOf } from "#core/vocabulary/enumeration";
import { FileSystemManager } from "#device/files/manager";
import { FileErrorCode } from "#device/files/vocabulary";
import { plugin } from "#device/plugins/bridge";
import { answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { DownloadConfig, FileTransferManager, UploadConfig } from "./fileTransfer";
import { bringFile } from "./incomingFile";

/** What the device's transfer client fails with. */
interface TransferError {
  code?: number;
  http_status?: number;
  body?: unknown;
}

/** The phone moves files by itself: their content doesn't come through the page. */
class HybridFileTransferManager extends Base implements FileTransferManager {
  download(config: DownloadConfig): void {
    const { url, progress, scope } = config;
    const onProgress = (loaded: number, total: number) => {
      // With 50 of 200 bytes loaded this reports 25. A negative total reports nothing, a total of
      // 0 reports 0, and more loaded than the total stays at 100.
      if (total >= 0) run(progress, scope, [total === 0 ? 0 : Math.min(100, Math.round((loaded * 100) / total))]);
    };
    const options = { headers: this.setDefaultHeaders(config), onProgress };
    answer(config, async () => [
      await bringFile(config, (file) =>
        promised<void>(({ success, failure }) =>
          plugin("QVFileTransfer").download?.(url, file.toURL(), success, failure, options),
        ).catch((error) => {
          // Only failures of the plugin are converted; what `bringFile` itself throws, or the
          // config's `accept`, passes unchanged.
          throw this.getFileTransferException(error);
        }),
      ),
    ]);
  }

  upload(config: UploadConfig): void {
    const { url, httpMethod, mimeType } = config;
    // On iOS the path is given in encoded form: "my plan.pdf" becomes "my%20plan.pdf".
    const path = platform.isIOS ? encodeURI(config.path) : config.path;
    const options = { headers: this.setDefaultHeaders(config), httpMethod, mimeType, chunkedMode: false };
    answer(config, async () => {
      await promised<void>(({ success, failure }) =>
        plugin("QVFileTransfer").upload?.(path, url, success, failure, options),
      ).catch((error) => {
        throw this.getFileTransferException(error);
      });
      return [];
    });
  }

  /** The headers of a transfer, which has a connection of its own. */
  setDefaultHeaders({ headers }: { headers?: Record<string, string> }): Record<string, string> {
    // The caller's headers come last, so a "Connection" among them wins.
    return { Connection: "close", ...headers };
  }

  getFileTransferException(error: TransferError) {
    const { code, http_status: statusCode, body } = error;
    // A lost connection gets its own exception type, without code or response.
    if (code === FileTransferExceptionCodes.ConnectionError) return NoInternetConnectionException.create();
    const isMissing = code === FileTransferExceptionCodes.FileNotFound;
    // An `http_status` of 404 gives a response with `statusCode` 404, while 204, 0 or none gives
    // null. A code without a name in the enumeration becomes null, but `rawError` keeps the
    // failure as it came.
    return createException("Quovane.FileTransferException", {
      code: nameOf(FileTransferExceptionCodes, code) ? code : null,
      // Only what the server said: a failure of the device has no answer.
      response: statusCode && statusCode !== 204 ? { body, statusCode } : null,
      innerException: isMissing
        ? FileSystemManager.createExceptionFromFileError({ code: FileErrorCode.NotFoundError })
        : null,
      rawError: error,
    });
  }

  getStatusCodeFromException(exception: unknown): number | null | undefined {
    if (!(exception instanceof FileTransferException)) return serviceUtils.getStatusCodeFromException(exception);
    // Undefined where the transfer failed without a response, so callers must expect more than
    // numbers.
    return (exception.response as { statusCode?: number } | null)?.statusCode;
  }
}

singleton(HybridFileTransferManager, "Quovane.HybridFileTransferManager");
