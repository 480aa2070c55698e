import { File } from "#device/files/file";
import { fileNames } from "#device/files/fileNames";

/** Fills a file with what comes from elsewhere. When that fails, a file that wasn't there before goes again. */
export async function fillFile<T>(path: string, fill: (file: File) => Promise<T>): Promise<T> {
  const name = fileNames.normalizeName(path);
  const wasThere = await File.exists({ name });
  const file = (await File.create({ name })) as File;
  try {
    return await fill(file);
  } catch (error) {
    if (!wasThere) await file.fileSystemEntry.remove().catch(() => undefined);
    throw error;
  }
}
