import { combinePath } from "#core/addresses/serverAddress";
import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import { genGuid } from "#core/values/guid";
import { type Answers, answer, promised } from "#toolkit/answer";
import { replaceable } from "#toolkit/classes/replaceable";
import { Directory } from "./directory";

export const { getDownloadPath, toAbsoluteUrl, toRelativeUrl, createUniqueDownloadFolder } = replaceable(
  "Quovane.util",
  {
    /** The folder of downloads, or a path below it. */
    getDownloadPath(...parts: string[]): string {
      return combinePath(appDirectoryStructureService().ApplicationDownloadDirectoryPath ?? "", ...parts);
    },

    /**
     * The address under which the page reaches a stored path. The root of the device's files changes with installations and
     * updates: an address below an earlier root is put below the current one.
     */
    toAbsoluteUrl<T extends string | null | undefined>(url: T): T | string {
      const { ApplicationFullRootPath: root, ApplicationDataDirectoryPath: data } = appDirectoryStructureService();
      if (url === null || url === undefined || (root && url.startsWith(root))) return url;
      const start = data && /^(filesystem:)?file:\/\//.test(url) ? url.indexOf(`${data}/`) : -1;
      const path = start < 0 ? url : url.slice(start);
      return (root ?? "") + path.replace(/^\//, "");
    },

    /** The path to store for an address. */
    toRelativeUrl(url: string): string {
      return url.replace(appDirectoryStructureService().ApplicationFullRootPath || "", () => "");
    },

    /** Makes a folder of its own for a download. */
    createUniqueDownloadFolder(config: Answers<[string]>): void {
      answer(config, async () => {
        const path = getDownloadPath(genGuid());
        await promised<void>((answers) => Directory.create({ name: path, ...answers }));
        return [path];
      });
    },
  },
);
