/*
 * Finds the local path of a record's file, at once when the column already holds a local address,
 * else through `fileCache` under a busy mask that shows the progress. Either way the record is
 * handed back beside the path.
 */
import { isLocalUrl } from "#core/addresses/serverAddress";
import { busyMaskService } from "#core/services/busyMask";
import { text } from "#core/texts/texts";
import type { BaseModel } from "#data/models/baseModel";
import { type Answers, answer, promised } from "#toolkit/answer";
import { replaceable } from "#toolkit/classes/replaceable";
import { fileCache } from "./fileCache";

export interface RecordFileRequest extends Answers<[path: string | null | undefined, record: BaseModel]> {
  record: BaseModel;
  /** The column that holds the file. */
  dataColumnName: string;
  fileName: string;
}

export const { downloadRecordFile } = replaceable("Quovane.util", {
  /** Answers where a record's file is on the device, and fetches it before when it has to. */
  downloadRecordFile(config: RecordFileRequest): void {
    const { record, dataColumnName: fileColumnName, fileName } = config;
    const address = record.get(fileColumnName);
    answer(config, () => (typeof address === "string" && isLocalUrl(address) ? [address, record] : download()));

    async function download(): Promise<[string | null | undefined, BaseModel]> {
      busyMaskService().show();
      const progress = (percent: number) =>
        busyMaskService().setMessage(text("Sys.DownloadProgress.Template", percent));
      const addIfNotExist = { fileName, fileColumnName, progress };
      // `optimizedMode` is left out, so a file that the cache knows is fetched again if its record
      // has changed since.
      const get = { fileRecord: record, addIfNotExist };
      try {
        return [await promised((answers) => fileCache.get({ ...get, ...answers })), record];
      } finally {
        // Runs after a failure too; otherwise the mask would stay up.
        busyMaskService().hide();
      }
    }
  },
});
