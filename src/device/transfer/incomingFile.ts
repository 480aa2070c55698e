import { genGuid } from "#core/values/guid";
import type { DeviceEntry } from "#device/files/deviceEntry";
import { File } from "#device/files/file";
import { fileNames } from "#device/files/fileNames";
import { FileSystemTypes } from "#device/files/vocabulary";
import { promised } from "#toolkit/answer";
import type { DownloadConfig } from "./fileTransfer";

/**
 * Brings a file from elsewhere to a path. It is filled among the temporary files and moved when it is complete: whatever
 * ends this, the end of the page too, no part of it is found under the path, and an earlier copy stays. Answers the full
 * path, or null when the file is empty: then there is none.
 */
export async function bringFile(
  { name: path, accept }: Pick<DownloadConfig, "name" | "accept">,
  fill: (file: File) => Promise<unknown>,
): Promise<string | null> {
  const name = fileNames.normalizeName(path);
  const start = name.lastIndexOf("/") + 1;
  const orFail = <T>(work: () => Promise<T>) => File.orFail(name, "Sys.Exception.FileCreate", work);
  const folder = await orFail(() => File.lookUp("getDirectory", { name: name.slice(0, start) }));
  const part = (await File.create({ name: genGuid(), fileSystemType: FileSystemTypes.Temporary })) as File;
  const { fileSystemEntry } = part;
  try {
    await fill(part);
    const { size } = await orFail(() => fileSystemEntry.getMetadata());
    if (size > 0) {
      await accept?.(await readStart(fileSystemEntry));
      const entry = await orFail(() => fileSystemEntry.moveTo(folder, name.slice(start)));
      await File.around(entry).makeNonSyncable();
      return entry.fullPath;
    }
    if (await File.exists({ name })) await promised<void>((answers) => File.remove({ name, ...answers }));
  } catch (error) {
    await fileSystemEntry.remove().catch(() => undefined);
    throw error;
  }
  await fileSystemEntry.remove();
  return null;
}

/** A file may be larger than the memory: so many characters show what it is. */
const startLength = 10_000;

/** The same each time: pieces come as large as they happen to be. */
async function readStart(entry: DeviceEntry): Promise<string> {
  const reader = (await entry.read()).body?.getReader();
  const decoder = new TextDecoder();
  let start = "";
  while (start.length < startLength) {
    const piece = await reader?.read();
    if (!piece?.value) break;
    start += decoder.decode(piece.value, { stream: true });
  }
  await reader?.cancel();
  return start.slice(0, startLength);
}
