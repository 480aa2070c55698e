/*
 * Carries out downloads and uploads as page requests that hold the whole content in memory. Both
 * run inside `answer` and go through `request`, which turns the callbacks of the ajax service into
 * a promise and a refused response into an exception. A download then lets `bringFile` put the
 * bytes in place, while an upload first reads the local file.
 */
import { type ServiceResponse, serviceUtils } from "#core/responses/serviceUtils";
import { AjaxResponseTypes, WebRequestTimeouts } from "#core/vocabulary/enums";
import { File } from "#device/files/file";
import { toRelativeUrl } from "#device/files/filePaths";
import { ajaxService, type WebRequest, type WebResponse } from "#device/services/ajax";
import { entityDataService } from "#device/services/entityData";
import { answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { DownloadConfig, FileTransferManager, UploadConfig } from "./fileTransfer";
import { bringFile } from "./incomingFile";

/** A browser moves files as requests of the page. */
class WebKitFileTransferManager extends Base implements FileTransferManager {
  download(config: DownloadConfig): void {
    const { url, headers } = config;
    answer(config, async () => {
      const { responseBytes } = await request({ url, headers, responseType: AjaxResponseTypes.ArrayBuffer });
      // An empty or absent body is answered with null here, before `bringFile` makes a temporary
      // file.
      if (!responseBytes?.byteLength) return [null];
      return [await bringFile(config, async (file) => file.write({ text: responseBytes }))];
    });
  }

  upload(config: UploadConfig): void {
    const { url, httpMethod, mimeType } = config;
    answer(config, async () => {
      const name = toRelativeUrl(config.path);
      const data = await promised<ArrayBuffer>((answers) => File.readToEnd({ name, isBinary: true, ...answers }));
      // Written after the caller's headers, so this type replaces a "Content-Type" among them;
      // without a `mimeType` it is "image/png".
      const headers = { ...config.headers, "Content-Type": mimeType ?? "image/png" };
      await request({ url, method: httpMethod ?? "PUT", headers, data });
      return [];
    });
  }

  getStatusCodeFromException(exception: unknown): number | null {
    return serviceUtils.getStatusCodeFromException(exception);
  }
}

/** A transfer that was begun runs to its end: a file stands behind it. */
async function request(config: Omit<WebRequest, "timeout">): Promise<WebResponse> {
  // The timeout and `isCancelable` come after the spread, so a config can't override them.
  const transfer = { ...config, timeout: WebRequestTimeouts.File, isCancelable: false };
  try {
    return await promised((answers) => ajaxService().request({ ...transfer, ...answers }));
  } catch (response) {
    throw entityDataService().prototype.createExceptionFromResponse(response as ServiceResponse);
  }
}

singleton(WebKitFileTransferManager, "Quovane.WebKitFileTransferManager");
