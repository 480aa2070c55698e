/*
 * Uploads the files of one record and decides which failures matter to the caller. One upload is
 * started for each file and their failures are gathered in a list; a file that can't be sent from
 * here is logged and swallowed on the way, so it never reaches that list.
 */
import { findParentModelByModelName } from "#core/application/manifestChoices";
import {
  DataExportException,
  Exception,
  FileTransferException,
  FileTransferExceptionCodes,
} from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import type { BaseModel } from "#data/models/baseModel";
import { convertGuid, isRecord } from "#data/models/converters";
import { fileLoader } from "#remote/files/fileLoader";
import { BaseOnlineProxy, type BinaryData, isOnDevice } from "#remote/proxies/baseOnlineProxy";
import { isSilence, promised } from "#toolkit/answer";
import { formatText } from "#toolkit/text/format";
import { isObstacle } from "./obstacles";

/**
 * Sends the files that a record holds in these columns, all at once. What isn't on the device costs only itself; of other
 * failures one is thrown when all have ended.
 */
export async function sendFiles(record: BaseModel, columns: readonly string[]): Promise<void> {
  const files = BaseOnlineProxy.getBinaryDataConfigFromRecord(record, columns) ?? [];
  const failures: unknown[] = [];
  // Each failure is caught here, so Promise.all doesn't reject at the first one and no upload is
  // still running when the function ends.
  await Promise.all(files.map((file) => send(file).catch((error) => failures.push(error))));
  const endsExport = (error: unknown) => isSilence(error) || isObstacle(error);
  // The list is in order of failing, but silence or an obstacle goes first: of a refused upload
  // and a later lost connection, the lost connection is thrown.
  if (failures.length > 0) throw failures.find(endsExport) ?? failures[0];
}

async function send(file: BinaryData): Promise<void> {
  const { record: fileRecord, column: fileColumnName } = file;
  const passOver = (innerException: Exception) =>
    logger.error(DataExportException.create({ record: fileRecord, innerException, message: parentOf(fileRecord) }));
  if (!isOnDevice(file)) {
    const message = formatText("File path ({0}) is already web url", fileRecord.get(fileColumnName));
    passOver(Exception.create({ message }));
    return;
  }
  try {
    await promised<void>((answers) =>
      fileLoader.upload({ fileRecord, fileColumnName, isCancelable: false, ...answers }),
    );
  } catch (error) {
    // Other codes of the same exception are thrown on to the caller.
    const isMissing = error instanceof FileTransferException && error.code === FileTransferExceptionCodes.FileNotFound;
    if (!isMissing) throw error;
    passOver(error);
  }
}

/** Names the record whose rights this one shares, if there is one. */
function parentOf(record: BaseModel): string | null {
  // Whatever the function's name says, its answer serves as a column name of this record.
  const column = findParentModelByModelName(record.modelName);
  const parent = column ? record.get(column) : null;
  if (!parent) return null;
  // A bare identifier has no display value, so the name stays empty and the id alone tells which
  // parent it is.
  const name = isRecord(parent) ? (parent as BaseModel).getPrimaryDisplayColumnValue() : "";
  return formatText("Parent record name: {0}; Parent record id: {1};", name, convertGuid(parent));
}
