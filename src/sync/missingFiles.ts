import {
  FileSystemException,
  FileTransferException,
  FileTransferExceptionCodes,
  SqlException,
  SqlProxyException,
} from "#core/failures/exceptions";
import { decode } from "#core/texts/json";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { systemData } from "#database/local/systemData";
import { FileErrorCode } from "#device/files/vocabulary";
import { isSilence } from "#toolkit/answer";
import { isObstacle } from "./export/obstacles";

// Files that couldn't be had: the next import asks for them again, whether their records have changed or not.

const key = "MissingFiles";

/** The identifiers of their records, by models. */
type MissingFiles = Record<string, string[] | undefined>;

const read = async () =>
  (decode((await systemData.getValue(key)) ?? "", true) as MissingFiles | null | undefined) ?? {};

export async function readMissingFiles(modelName: string): Promise<readonly string[]> {
  return (await read())[modelName] ?? [];
}

/** Of those that were asked for once more, and of others, these couldn't be had. What is missing since then stays noted. */
export async function noteMissingFiles(
  modelName: string,
  asked: readonly string[],
  missing: readonly string[],
): Promise<void> {
  const known = await read();
  const before = known[modelName] ?? [];
  const ids = [...new Set([...before.filter((id) => !asked.includes(id)), ...missing])];
  if (String(before) === String(ids)) return;
  await systemData.setValue(key, JSON.stringify({ ...known, [modelName]: ids.length > 0 ? ids : undefined }));
}

/** Records of one model have come from the server by themselves: their files are to follow with the next import. */
export async function missFilesOf(records: readonly BaseModel[]): Promise<void> {
  const model = records[0]?.self;
  if (!model?.getColumnNames().some((name) => modelUtils.isBinaryColumn(model, name))) return;
  const ids = records.map((record) => record.getPrimaryColumnValue() as string);
  await noteMissingFiles(model.getName(), [], ids);
}

/** Whether a file's failure is that of all files: no connection, nobody signed in, no space. */
export function concernsAllFiles(error: unknown): boolean {
  if (isSilence(error) || isObstacle(error)) return true;
  if (error instanceof SqlException || error instanceof SqlProxyException) return true;
  if (error instanceof FileTransferException) return error.code === FileTransferExceptionCodes.AbortError;
  const isFull = error instanceof FileSystemException && error.code === FileErrorCode.QuotaExceededError;
  const { innerException } = (error ?? {}) as { innerException?: unknown };
  return isFull || (innerException != null && concernsAllFiles(innerException));
}
