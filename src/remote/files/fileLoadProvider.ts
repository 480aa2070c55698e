import type { BaseModel } from "#data/models/baseModel";
import type { FileDownload, FileUpload } from "#remote/entityData/entityData";
import type { Answers } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { abstractCall } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";

export type FileLoadProviderClass = typeof BaseFileLoadProvider;

interface LoadConfig {
  /** The record that has the file, and the column that holds it. */
  fileRecord?: BaseModel | null;
  fileColumnName?: string;
  /** Moves this file in place of the usual one. */
  provider?: FileLoadProviderClass | null;
}

/** The column's value is the path of the local file. */
export type FileUploadConfig = LoadConfig & Answers & Omit<FileUpload, "path" | "url">;
/** An address stands in for the record. */
export type FileDownloadConfig = LoadConfig & Omit<FileDownload, "url"> & { url?: string | null };

/** Moves the files of records between device and server. Each transfer has an object of its own. */
@published("Quovane.core.BaseFileLoadProvider", { also: ["Quovane.BaseFileLoadProvider"] })
export class BaseFileLoadProvider extends Base {
  static upload(config: FileUploadConfig): void {
    this.create().upload(config);
  }

  static download(config: FileDownloadConfig): void {
    this.create().download(config);
  }

  upload(_config: FileUploadConfig): void {
    abstractCall(this, "upload");
  }

  download(_config: FileDownloadConfig): void {
    abstractCall(this, "download");
  }
}
