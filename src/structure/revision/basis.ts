import { File } from "#device/files/file";
import { isSilence } from "#toolkit/answer";
import type { RevisionFolders } from "./itemTypes";
import { readJson } from "./structureReader";

/** What a revision was made for, besides the server's list: other texts, or other switches, need another revision. */
export interface RevisionBasis {
  culture?: string | null | undefined;
  /** The codes of the switches that were on. */
  switches: string[];
  /** The marks of the texts that were written, by the paths of their files below the revision's folder. Earlier versions noted none. */
  texts?: Record<string, string>;
  /** By the same paths: size and time of each file whose text was found to be that. */
  files?: Record<string, string>;
}

const fileOf = ({ root }: Pick<RevisionFolders, "root">) => `${root}/_basis.json`;

/** Answers nothing for a revision that doesn't say. */
export async function readBasis(folders: RevisionFolders): Promise<RevisionBasis | null> {
  try {
    return await readJson<RevisionBasis>(fileOf(folders));
  } catch (error) {
    if (isSilence(error)) throw error;
    return null;
  }
}

export async function writeBasis(folders: Pick<RevisionFolders, "root">, basis: RevisionBasis): Promise<void> {
  const file = await File.create({ name: fileOf(folders) });
  await file?.write({ text: JSON.stringify(basis) });
}
