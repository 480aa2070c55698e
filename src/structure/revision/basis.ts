import { File } from "#device/files/file";
import { isSilence, promised } from "#toolkit/answer";
import { AppDirectoryStructure } from "../appDirectoryStructure";
import type { RevisionFolders } from "./itemTypes";
import { readJson } from "./structureReader";

/** What a revision was made for, besides the server's list: other texts, or other switches, need another revision. */
export interface RevisionBasis {
  culture?: string | null | undefined;
  /** The codes of the switches that were on. */
  switches: string[];
  /** The marks of the texts that were written, by the paths of their files below the revision's folder. Earlier versions noted none. */
  texts?: Record<string, string>;
}

/** By this a text is known again. Reading leaves out what stands before some. */
export function markOf(text: string): string {
  const content = text.trim();
  let sum = 0;
  for (let place = 0; place < content.length; place++) sum = (Math.imul(sum, 31) + content.charCodeAt(place)) | 0;
  return `${content.length} ${sum}`;
}

/** Nothing where there is no such file. */
export async function readText(name: string): Promise<string | null> {
  try {
    return await promised<string>((answers) => File.readToEnd({ name, ...answers }));
  } catch (error) {
    if (isSilence(error)) throw error;
    return null;
  }
}

/** Whether a revision has lost something of what was written, as far as it tells. */
export async function isDamaged(revision: number): Promise<boolean> {
  const folders = AppDirectoryStructure.getAppStructurePathConfigForRevision(revision);
  const { texts = {} } = (await readBasis(folders)) ?? {};
  const isOther = async ([path, mark]: [string, string]) => {
    const text = await readText(folders.root + path);
    return text === null || markOf(text) !== mark;
  };
  return (await Promise.all(Object.entries(texts).map(isOther))).includes(true);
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
