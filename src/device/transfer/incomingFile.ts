import { File } from "#device/files/file";
import { fileNames } from "#device/files/fileNames";

/**
 * Fills a file with what comes from elsewhere. When that fails, a file that wasn't there before goes again, unless it has
 * been filled by another transfer meanwhile.
 */
export async function fillFile<T>(path: string, fill: (file: File) => Promise<T>): Promise<T> {
  const name = fileNames.normalizeName(path);
  const wasThere = await File.exists({ name });
  const file = (await File.create({ name })) as File;
  try {
    return await fill(file);
  } catch (error) {
    if (!wasThere) await removeEmpty(file).catch(() => undefined);
    throw error;
  }
}

async function removeEmpty({ fileSystemEntry }: File): Promise<void> {
  const { size } = await fileSystemEntry.getMetadata();
  if (size === 0) await fileSystemEntry.remove();
}
