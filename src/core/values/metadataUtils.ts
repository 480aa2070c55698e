import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isEmpty, isPlainObject } from "#toolkit/objects";

/** The walk over items joins later, with the pages. */
class MetadataUtils extends Base {
  /** Whether a value configures an item: a record with a name. */
  isItemConfig(config: unknown): boolean {
    return isPlainObject(config) && !isEmpty(config.name);
  }
}

export const metadataUtils = singleton(MetadataUtils, "Quovane.util.Metadata", { also: ["Quovane.MetadataUtils"] });
