import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";

/** The walk over items joins later, with the pages. */
class MetadataUtils extends Base {
  /** Whether a value configures an item: a record with a name. */
  isItemConfig(config: unknown): boolean {
    if (!isPlainObject(config)) return false;
    const { name } = config;
    return Array.isArray(name) ? name.length > 0 : name !== null && name !== undefined && name !== "";
  }
}

export const metadataUtils = singleton(MetadataUtils, "Quovane.util.Metadata", { also: ["Quovane.MetadataUtils"] });
