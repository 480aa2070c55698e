import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { deepCopy, isPlainObject } from "#toolkit/objects";
import { features } from "./features";
import type { ImportItem, Manifest } from "./manifest";
import { findByName, mergeValues, removeFrom, removeItems } from "./manifestMerge";

/** Makes one configuration of the server's packages, each laid over those before it. The packages stay as they are. */
@published("Quovane.ManifestMerger")
export class ManifestMerger extends Base {
  /** A copy of its own, which the merge uses up. */
  manifests: Manifest[] = [];

  override construct({ manifests = [] }: { manifests?: readonly Manifest[] | null }): void {
    this.manifests = deepCopy([...(manifests ?? [])]);
  }

  merge(): Manifest {
    const [first = {}, ...later] = this.manifests.map((manifest) => this.applyFeatures(manifest));
    return later.reduce((merged, { Remove, ...manifest }) => {
      this.remove(merged, Remove);
      return this.mergeProperties(merged, manifest) as Manifest;
    }, first);
  }

  /** Merges the parts whose feature switches are on into their package. */
  applyFeatures({ Features, ...manifest }: Manifest): Manifest {
    let result = manifest;
    for (const [code, part] of Object.entries(Features ?? {})) {
      if (!isPlainObject(part) || !features.getIsEnabled(code)) continue;
      const { Features: _nested, ...content } = part;
      result = this.mergeProperties(result, content) as Manifest;
    }
    return result;
  }

  findObjectInArrayByName(list: readonly unknown[], name: unknown): { foundObject: unknown; foundIndex: number } {
    return findByName(list, name);
  }

  mergeProperties(target: unknown, source: unknown): unknown {
    return mergeValues(target, source);
  }

  remove(manifestPart: object, propertyValue: unknown, propertyName?: string): void {
    removeFrom(manifestPart, propertyValue, propertyName);
  }

  removeObjectFromArray(manifestPart: object, targetArray: readonly unknown[], propertyName: string): void {
    removeItems(manifestPart as Record<string, unknown>, targetArray, propertyName);
  }

  /** What the packages with an import list of their own say about synchronization. */
  mergeConfigs(): Manifest {
    const manifests = this.manifests
      .filter(({ SyncOptions }) => Array.isArray(SyncOptions?.ModelDataImportConfig))
      .map(({ Remove, Features, SyncOptions }) => ({ Remove, Features, SyncOptions }));
    return ManifestMerger.create({ manifests }).merge();
  }

  /** The server's filter of each imported model. */
  mergeQueryFilters(): Record<string, unknown> {
    return this.getQueryFiltersFromManifest(this.mergeConfigs());
  }

  getQueryFiltersFromManifest(manifest: Manifest): Record<string, unknown> {
    return Object.fromEntries(importItems(manifest).map(({ Name, QueryFilter }) => [Name, QueryFilter]));
  }

  /** The filters of the models that the first import brings. */
  mergeRequiredDataFilters(): Record<string, unknown> {
    const items = importItems(this.mergeConfigs()).filter(({ RequiredDataFilter }) => RequiredDataFilter);
    return Object.fromEntries(items.map(({ Name, RequiredDataFilter }) => [Name, RequiredDataFilter]));
  }
}

/** The entries of a configuration's import list that are more than a model's name. */
export function importItems({ SyncOptions }: Manifest): ImportItem[] {
  const items: unknown = SyncOptions?.ModelDataImportConfig;
  return Array.isArray(items) ? items.filter((item) => isPlainObject(item)) : [];
}
