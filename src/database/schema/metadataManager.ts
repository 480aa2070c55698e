/*
 * Holds model descriptions in a map by name and hands out that very map, not a copy: whoever
 * changes it changes it for all holders of the manager.
 */
import { Base } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { ModelMetadata } from "./modelMetadata";

export type ModelMetadataMap = Map<string, ModelMetadata>;

/** The descriptions of all models of one revision, by name. */
@published("Quovane.Metadata.MetadataManager")
export class MetadataManager extends options(Base, { metadata: option<ModelMetadataMap>(new Map()) }) {
  getMetadataForAllModels(): ModelMetadataMap {
    return this.metadata;
  }
}
