/*
 * Declares the service that makes the application's folders and tells where they are, together
 * with its defaults. By default the paths are null, and making the folders reports success at once
 * without creating anything.
 */
import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** Where the application keeps its files; the paths are known as soon as start-up has made the folders. */
export interface AppDirectoryStructureService {
  /**
   * Null until the folders are known, so check it before building a file path from it.
   */
  ApplicationDataDirectoryPath: string | null;
  ApplicationStructureDirectoryPath: string | null;
  ApplicationDownloadDirectoryPath: string | null;
  ApplicationLogDirectoryPath: string | null;
  /** The address of the file system's root. */
  ApplicationFullRootPath: string | null;
  createAppDirectoryStructure(config: Answers): void;
  getAppMetadataFilePathForRevision(revision: number): string;
  getAppStructurePathConfigForRevision(revision: number): { metadata: string };
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.AppDirectoryStructure": AppDirectoryStructureService;
  }
}

export const appDirectoryStructureService = service("Quovane.AppDirectoryStructure", {
  ApplicationDataDirectoryPath: null,
  ApplicationStructureDirectoryPath: null,
  ApplicationDownloadDirectoryPath: null,
  ApplicationLogDirectoryPath: null,
  ApplicationFullRootPath: null,
  createAppDirectoryStructure: ({ success }) => success?.(),
  // Relative, with the revision as the folder: revision 3 gives rev_3/appmetadata here and
  // rev_3/metadata below, two different files.
  getAppMetadataFilePathForRevision: (revision) => `rev_${revision}/appmetadata`,
  getAppStructurePathConfigForRevision: (revision) => ({ metadata: `rev_${revision}/metadata` }),
});
