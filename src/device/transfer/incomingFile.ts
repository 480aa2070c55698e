import { File } from "#device/files/file";
import { fileNames } from "#device/files/fileNames";

/**
 * Fills a file with what comes from elsewhere. When that fails, a copy that was there before stays, also one that another
 * transfer brought meanwhile; a file that is still empty goes again.
 */
export async function fillFile<T>(path: string, fill: (file: File) => Promise<T>): Promise<T> {
  const file = (await File.create({ name: fileNames.normalizeName(path) })) as File;
  try {
    return await fill(file);
  } catch (error) {
    await removeEmpty(file).catch(() => undefined);
    throw error;
  }
}

async function removeEmpty({ fileSystemEntry }: File): Promise<void> {
  const { size } = await fileSystemEntry.getMetadata();
  if (size === 0) await fileSystemEntry.remove();
}
