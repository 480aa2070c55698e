import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";

/** Something with a name in a tree of settings. Its properties may hold one further item or a list of them. */
export interface Item {
  name: string;
  [property: string]: unknown;
}

export interface Visit {
  item: unknown;
  /** What holds the item, and under which name. */
  parent: Record<string, unknown>;
  propertyName: string;
  /** False once the walk was stopped below the item. */
  childIterationResult: boolean;
}

/** The items that a property holds. */
export function itemsIn(value: unknown): readonly unknown[] {
  if (metadataUtils.isItemConfig(value)) return [value];
  return Array.isArray(value) && metadataUtils.isItemConfig(value[0]) ? value : [];
}

/** Walks through trees of settings. */
class MetadataUtils extends Base {
  isItemConfig(value: unknown): value is Item {
    return isPlainObject(value) && typeof value.name === "string" && value.name !== "";
  }

  /** Visits what stands below an item, children before what holds them. After a false answer only the holders follow. */
  iterateItems(item: Record<string, unknown>, iterator: (visit: Visit) => unknown, scope?: unknown): boolean {
    for (const [propertyName, value] of Object.entries(item)) {
      for (const child of itemsIn(value)) {
        const childIterationResult = !isPlainObject(child) || this.iterateItems(child, iterator, scope);
        const answer = iterator.call(scope, { item: child, parent: item, propertyName, childIterationResult });
        if (answer === false || !childIterationResult) return false;
      }
    }
    return true;
  }
}

export const metadataUtils = singleton(MetadataUtils, "Quovane.util.Metadata", { also: ["Quovane.MetadataUtils"] });
