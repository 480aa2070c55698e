import { decode } from "#core/texts/json";
import { Directory } from "#device/files/directory";
import { File } from "#device/files/file";
import type { FileSystemEntry } from "#device/files/fileSystemEntry";
import { isScript } from "#remote/services/mobileCodeService";
import { isSilence, promised } from "#toolkit/answer";
import { environment } from "#toolkit/environment";
import { AppDirectoryStructure, scriptExtension } from "../appDirectoryStructure";
import { type RevisionBasis, readBasis, writeBasis } from "./basis";
import type { RevisionFolders } from "./itemTypes";

/** A phone that loses its power may lose what was written so lately, and tell the same of the file as before. */
const settlingTime = 60_000;

/** By this a text is known again. Reading leaves out what stands before some. */
export function markOf(text: string): string {
  const content = text.trim();
  let sum = 0;
  for (let place = 0; place < content.length; place++) sum = (Math.imul(sum, 31) + content.charCodeAt(place)) | 0;
  return `${content.length} ${sum}`;
}

/**
 * Finds out which files of a revision are still as they were written. Reading all takes long: one that was found so keeps its
 * size and time noted, and is read again when it has others.
 */
export class Inspection {
  private readonly texts: Record<string, string> = {};
  private readonly files: Record<string, string> = {};

  private constructor(
    private readonly folders: RevisionFolders,
    readonly basis: RevisionBasis | null,
    private readonly present: ReadonlyMap<string, FileState>,
  ) {}

  static async begin(folders: RevisionFolders): Promise<Inspection> {
    return new Inspection(folders, await readBasis(folders), await readStates(folders));
  }

  /**
   * Looks at a file below the revision's folder. Nothing is answered for one that is lost, or has another text than was written;
   * the text comes with the mark only where it can be neither script nor data.
   */
  async look(path: string): Promise<{ mark: string; oddText?: string } | null> {
    const state = this.present.get(path);
    if (!state) return null;
    const known = this.basis?.texts?.[path];
    const isRead = !known || this.basis?.files?.[path] !== state.stamp;
    const text = isRead ? await readText(this.folders.root + path) : "";
    if (text === null) return null;
    const mark = isRead ? markOf(text) : known;
    if (known && known !== mark) return null;
    this.texts[path] = mark;
    if (isRead && !(path.endsWith(scriptExtension) ? isScript(text) : decode(text, true)))
      return { mark, oddText: text };
    if (environment.now() - state.writtenOn >= settlingTime) this.files[path] = state.stamp;
    return { mark };
  }

  /** The files that were written. Earlier versions noted none: then those of models, which are never empty as modules may be. */
  listWritten(): string[] {
    if (this.basis?.texts) return Object.keys(this.basis.texts);
    const models = [...this.present.keys()].filter((path) => path.startsWith("/metadata/"));
    return models.flatMap((path) => [path, `${path.replace("metadata", "src")}${scriptExtension}`]);
  }

  /** Notes what was found, for the next inspection. */
  async keep(): Promise<void> {
    const { basis, texts, files } = this;
    if (!basis || Object.entries(files).every(([path, stamp]) => basis.files?.[path] === stamp)) return;
    await writeBasis(this.folders, { ...basis, texts: { ...basis.texts, ...texts }, files });
  }
}

/** Whether a revision has lost something of what was written. One of an earlier version tells only what can't be right. */
export async function isDamaged(revision: number): Promise<boolean> {
  const inspection = await Inspection.begin(AppDirectoryStructure.getAppStructurePathConfigForRevision(revision));
  const { basis } = inspection;
  if (!basis) return false;
  const found = await Promise.all(inspection.listWritten().map((path) => inspection.look(path)));
  if (found.some((file) => !file || (!basis.texts && file.oddText !== undefined))) return true;
  await inspection.keep();
  return false;
}

interface FileState {
  stamp: string;
  writtenOn: number;
}

/** All files that can be found, by their paths below the revision's folder. */
async function readStates({ root, src, metadata }: RevisionFolders): Promise<ReadonlyMap<string, FileState>> {
  const states = new Map<string, FileState>();
  const read = async (folder: string) => {
    const entries = await promised<FileSystemEntry[]>((answers) => Directory.getEntries({ name: folder, ...answers }));
    const readState = async ({ name, fileSystemEntry: entry }: FileSystemEntry) => {
      const { size, modificationTime: writtenOn } = await entry.getMetadata();
      // Copies carry percent-encoded names.
      const path = `${folder.slice(root.length)}/${decodeURI(name)}`;
      states.set(path, { stamp: `${size} ${writtenOn}`, writtenOn });
    };
    await Promise.allSettled(entries.filter(({ fileSystemEntry }) => fileSystemEntry.isFile).map(readState));
  };
  await Promise.allSettled([root, src, metadata].map(read));
  return states;
}

/** Nothing where there is no such file. */
async function readText(name: string): Promise<string | null> {
  try {
    return await promised<string>((answers) => File.readToEnd({ name, ...answers }));
  } catch (error) {
    if (isSilence(error)) throw error;
    return null;
  }
}
