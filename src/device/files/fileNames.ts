import { platform } from "#core/platform/platform";
import { constants } from "#core/vocabulary/constants";
import { enter } from "#toolkit/classes/registry";
import { functionsOf, replaceable } from "#toolkit/classes/replaceable";

/** Names of files: taken from paths, cleaned for the device's file system, and kept short. */
export const fileNames = {
  /** The last extension with its point; an empty text when there is none. */
  getExtension(name: string): string {
    return /\.[^.]+$/.exec(name)?.[0] ?? "";
  },

  /** The name at the end of a path or address, without a query. */
  getNameFromPath(path: string): string {
    const name = path.slice(path.lastIndexOf("/") + 1);
    return name.includes("?") ? name.slice(0, name.lastIndexOf("?")) : name;
  },

  /** A path whose last part is a name that the device takes. */
  normalizeName(path: string): string {
    const start = path.lastIndexOf("/") + 1;
    const name = path.slice(start);
    const clean = platform.isIOS ? name.replace(/[;?:@=&]/g, "") : name.replaceAll('"', "'").replace(/[*\\:<>|?]/g, "");
    return path.slice(0, start) + this.trimName(clean, constants.FileNameSymbolsLimit);
  },

  /** A name of at most so many characters, which keeps its extension. */
  trimName(name: string, limit: number): string {
    if (name.length <= limit) return name;
    const extension = this.getExtension(name);
    const stem = name.slice(0, name.length - extension.length).slice(0, Math.max(0, limit - extension.length));
    // Half of a character is none.
    return stem.replace(/[\uD800-\uDBFF]$/, "") + extension;
  },
};

enter(fileNames, ["Quovane.util.File", "Quovane.FileUtils"]);
const { getNameFromPath, normalizeName, trimName } = functionsOf(
  fileNames,
  "getNameFromPath",
  "normalizeName",
  "trimName",
);
replaceable("Quovane.util", {
  getFileNameFromFilePath: getNameFromPath,
  normalizeFileName: normalizeName,
  limitFileName: trimName,
});
