/*
 * Moves files through the server's entity data and tells success only after looking for signs that
 * somebody else answered. An upload is sent first, and then `expectServer` asks for the record. A
 * download shows the start of what comes to `accept`, which may stop it, and it is then fetched a
 * second time. What one try has learned for the next is kept in the call itself, so transfers
 * don't affect each other.
 */
import { ServerNotReachableException } from "#core/failures/exceptions";
import { isEmptyGuid } from "#core/values/guid";
import type { BaseModel } from "#data/models/baseModel";
import { EntityData } from "#remote/entityData/entityData";
import { requestBuilder } from "#remote/entityData/requestBuilder";
import { urlBuilder } from "#remote/entityData/urlBuilder";
import { isPage } from "#remote/services/ask";
import { answer, isSilence, promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { BaseFileLoadProvider, type FileDownloadConfig, type FileUploadConfig } from "./fileLoadProvider";
import { expectServer } from "./serverPresence";

/** Files have addresses in the server's entity data, each below the record that holds it. */
@published("Quovane.core.ODataFileLoadProvider", { also: ["Quovane.ODataFileLoadProvider"] })
export class ODataFileLoadProvider extends BaseFileLoadProvider {
  getDownloadUrl({ fileRecord, fileColumnName = "" }: FileDownloadConfig): string {
    const id = fileRecord?.getPrimaryColumnValue();
    if (!fileRecord || !id || isEmptyGuid(id)) return "";
    return urlBuilder.buildUrlForBinaryColumn(fileRecord.modelName, id, fileColumnName);
  }

  getUploadUrlData({ fileRecord, fileColumnName = "" }: FileUploadConfig) {
    return requestBuilder.buildRequestForFileUpload({ record: fileRecord as BaseModel, column: fileColumnName });
  }

  override upload(config: FileUploadConfig): void {
    const { fileRecord, fileColumnName, provider, success, failure, callback, cancelled, scope, ...sending } = config;
    const { requestUri: url, data } = this.getUploadUrlData(config);
    answer({ success, failure, callback, cancelled, scope }, async () => {
      await promised<void>((answers) => EntityData.uploadFile({ ...sending, url, path: String(data), ...answers }));
      // Has to come before the return: when it throws, the caller hears a failure although the
      // sending went through.
      await expectServer(url);
      return [];
    });
  }

  /** What may be somebody else's word is the file itself if it comes again while the server can be asked. */
  override download(config: FileDownloadConfig): void {
    const { fileRecord, fileColumnName, provider, success, failure, callback, cancelled, scope, ...sending } = config;
    const url = config.url || this.getDownloadUrl(config);
    const doubted: string[] = [];
    // Returning lets the file through, throwing stops it. A file that starts with `{"a"` is
    // stopped at first, and accepted when the second try brings the same start.
    const accept = async (start: string) => {
      if (!isDoubtful(start) || doubted.includes(start)) return;
      await expectServer(url);
      // Noted only once the server has answered, so an entry also means that a second try is
      // worthwhile.
      doubted.push(start);
      throw ServerNotReachableException.create();
    };
    const fetch = () =>
      promised<Paths>(({ success, ...answers }) =>
        EntityData.downloadFile({ accept, ...sending, ...answers, url, success: (...paths) => success(paths) }),
      );
    answer({ success, failure, callback, cancelled, scope }, () =>
      fetch().catch((error) => {
        // With nothing noted, the failure had another cause or the server couldn't be asked. The
        // second fetch has no such handler, so there are two tries at most.
        if (isSilence(error) || doubted.length === 0) throw error;
        return fetch();
      }),
    );
  }
}

type Paths = [path: string | null, relativePath?: string | null];

/** A network's own page, or a gateway's word that there are too many requests, begins so, as few files do. */
const isDoubtful = (start: string) => isPage(start) || /^\s*\{\s*"/.test(start);
