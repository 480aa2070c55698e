import { isEmptyGuid } from "#core/values/guid";
import type { BaseModel } from "#data/models/baseModel";
import { EntityData } from "#remote/entityData/entityData";
import { requestBuilder } from "#remote/entityData/requestBuilder";
import { urlBuilder } from "#remote/entityData/urlBuilder";
import { published } from "#toolkit/classes/publish";
import { BaseFileLoadProvider, type FileDownloadConfig, type FileUploadConfig } from "./fileLoadProvider";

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
    const { fileRecord, fileColumnName, provider, ...sending } = config;
    const { requestUri: url, data } = this.getUploadUrlData(config);
    EntityData.uploadFile({ ...sending, url, path: String(data) });
  }

  override download(config: FileDownloadConfig): void {
    const { fileRecord, fileColumnName, provider, ...sending } = config;
    EntityData.downloadFile({ ...sending, url: config.url || this.getDownloadUrl(config) });
  }
}
