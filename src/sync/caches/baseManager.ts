import { ComparisonTypes, FilterLogicalOperations, ProxyType, SystemColumnName } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { modelUtils, primaryColumnOf } from "#data/models/modelUtils";
import { isDeviceAlone } from "#data/proxies/deviceOrServer";
import { QueryConfig } from "#data/queries/queryConfig";
import type { ModelCacheManager } from "#data/services/modelCache";
import { dataUtils } from "#data/utilities/dataUtils";
import { Base } from "#toolkit/classes/base";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { isEmpty } from "#toolkit/objects";
import { updateCopy } from "./recordUpdate";

const { CreatedOn, ModifiedOn } = SystemColumnName;

/** Says which records of a model are on the device: of this class itself, only those that happen to be there. */
@published("Quovane.core.BaseModelCacheManager", { also: ["Quovane.BaseModelCacheManager"] })
export class BaseModelCacheManager extends options(Base, { modelName: "" }) implements ModelCacheManager {
  getModel(): BaseModelClass {
    return modelUtils.getClass(this.modelName) as BaseModelClass;
  }

  async getIsCached(): Promise<boolean> {
    return false;
  }

  /**
   * Of a record that was only seen in a lookup, the device doesn't know when it was made or changed. Of one that the user has made
   * at the server, what the device knows will do while that can't be asked.
   */
  async getIsRecordCached(recordId: unknown): Promise<boolean> {
    const known = isDeviceAlone() ? [ModifiedOn, CreatedOn] : [ModifiedOn];
    const isKnown = known.map((property) => ({ property, compareType: ComparisonTypes.NotEqual, value: null }));
    const filters = Filter.group([
      { property: primaryColumnOf(this.modelName), value: recordId },
      Filter.group(isKnown, FilterLogicalOperations.Or),
    ]);
    const columns = [primaryColumnOf(this.modelName)];
    const { modelName } = this;
    return (await dataUtils.load({ modelName, columns, filters, proxyType: ProxyType.Offline })).length > 0;
  }

  /** What a filter would find at the server, the device can't know. */
  async getIsCachedWithFilters(filters?: unknown): Promise<boolean> {
    return isEmpty(filters);
  }

  async getIsAssociatedModelCached(_associatedModelName: string, _parentRecordId?: unknown): Promise<boolean> {
    return false;
  }

  async putRecord(_record: BaseModel): Promise<void> {}

  /** Brings the copy of a record up to date; answers whether others have changed it. */
  async synchronizeRecord(recordId: unknown): Promise<boolean> {
    return updateCopy(this.getModel(), recordId);
  }

  shouldPutToCache(): boolean {
    return true;
  }

  getReadQueryConfig(queryConfig?: QueryConfig | null): QueryConfig {
    return queryConfig ? queryConfig.clone() : QueryConfig.create({ modelName: this.modelName });
  }

  getReadQueryFilters(): unknown {
    return null;
  }
}
