import { enumeration, type OneOf } from "#core/vocabulary/enums";
import { checkName } from "#database/sql/names";
import { AppDirectoryStructure, type SchemasPaths, scriptExtension } from "../appDirectoryStructure";

/** The kinds of files in a revision. */
export const ItemTypes = enumeration(["Quovane.Sync.ItemTypes"], { Sys: 0, Src: 1, Metadata: 2, AppMetadata: 3 });
export type ItemType = OneOf<typeof ItemTypes>;

/** The folders of a revision. */
export interface RevisionFolders {
  root: string;
  src: string;
  metadata: string;
}

export interface ItemPlace {
  syncItemDirectory: string;
  fileName: string;
  /** The part of the list of scripts that names the item. */
  pathsConfigSection?: keyof SchemasPaths;
}

/** Where an item lies in a revision. Names come from the server: none leads out of its folder. */
export function placeOf(name: string, type: ItemType, { root, src, metadata }: RevisionFolders): ItemPlace {
  if (type === ItemTypes.AppMetadata) {
    return { syncItemDirectory: root, fileName: AppDirectoryStructure.AppMetadataFileName };
  }
  const fileName = checkName(name);
  if (type === ItemTypes.Metadata) return { syncItemDirectory: metadata, fileName };
  return type === ItemTypes.Sys
    ? { syncItemDirectory: root, fileName: fileName + scriptExtension, pathsConfigSection: "sys" }
    : { syncItemDirectory: src, fileName: fileName + scriptExtension, pathsConfigSection: "schemas" };
}
