import { Base, further } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { encodeColumnName } from "../sql/names";
import type { MetadataManager } from "./metadataManager";
import type { ModelColumnMetadata, ModelMetadata } from "./modelMetadata";

export interface Difference {
  newModelsMetadata: ModelMetadata[];
  /** The columns that known models gained; none when there is nothing older to compare with. */
  newColumnsMetadata?: Map<string, ModelColumnMetadata[]>;
}

/** What a revision adds to an older one. Only additions count: tables are never narrowed or retyped. */
@published("Quovane.Metadata.MetadataDifferencePackage")
export class MetadataDifferencePackage extends Base implements Difference {
  newModelsMetadata: ModelMetadata[] = [];
  newColumnsMetadata?: Map<string, ModelColumnMetadata[]>;

  override construct(config: Record<string, unknown>): void {
    super.construct(config);
    Object.assign(this, config);
  }

  /** Compares two revisions; without a newer one all of the one given is new. */
  // biome-ignore lint/suspicious/noExplicitAny: as every `create`, but of two revisions
  static override create(older: any, newer?: MetadataManager): any {
    return super.create(further(this.getDifferenceConfig(older, newer)));
  }

  static getDifferenceConfig(older: MetadataManager, newer?: MetadataManager): Difference {
    const before = older.getMetadataForAllModels();
    if (!newer) return { newModelsMetadata: [...before.values()] };
    const newModelsMetadata: ModelMetadata[] = [];
    const newColumnsMetadata = new Map<string, ModelColumnMetadata[]>();
    for (const [name, model] of newer.getMetadataForAllModels()) {
      const known = before.get(name);
      // A virtual model has no table yet.
      if (!known || (known.isVirtual && !model.isVirtual)) newModelsMetadata.push(model);
      else {
        const columns = this.getNewColumns(known, model);
        if (columns.length > 0) newColumnsMetadata.set(name, columns);
      }
    }
    return { newModelsMetadata, newColumnsMetadata };
  }

  /**
   * Tables know their columns by the stored names, whatever their case. A column that became a lookup, or is none any more,
   * is stored under another name.
   */
  static getNewColumns(older: ModelMetadata, newer: ModelMetadata): ModelColumnMetadata[] {
    const storedName = ({ name, type }: ModelColumnMetadata) => encodeColumnName(name, type).toLowerCase();
    const known = new Set(older.columns.map(storedName));
    return newer.columns.filter((column) => !known.has(storedName(column)));
  }
}
