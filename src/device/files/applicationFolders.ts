import { service } from "#toolkit/classes/service";

/** Where the application keeps its files; known as soon as start-up has made the folders. */
export const applicationFolders = service<{
  ApplicationDataDirectoryPath: string | null;
  ApplicationDownloadDirectoryPath: string | null;
  ApplicationLogDirectoryPath: string | null;
  /** The address of the file system's root. */
  ApplicationFullRootPath: string | null;
}>("Quovane.AppDirectoryStructure", {
  ApplicationDataDirectoryPath: null,
  ApplicationDownloadDirectoryPath: null,
  ApplicationLogDirectoryPath: null,
  ApplicationFullRootPath: null,
});
