import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { BaseModelCacheManager } from "./baseManager";
import { modelCache } from "./modelCache";

/** Says which details of one record are on the device. They are kept with the record, by its own manager. */
@published("Quovane.core.AssociateModelCacheManager", { also: ["Quovane.AssociateModelCacheManager"] })
export class AssociateModelCacheManager extends options(BaseModelCacheManager, {
  parentModelName: "",
  parentRecordId: null as unknown,
}) {
  getParentManager(): BaseModelCacheManager | null {
    return modelCache.getManager(this.parentModelName);
  }

  override async getIsCached(): Promise<boolean> {
    const parent = this.getParentManager();
    if (!(await parent?.getIsRecordCached(this.parentRecordId))) return false;
    return parent?.getIsAssociatedModelCached(this.modelName, this.parentRecordId) ?? false;
  }

  override async getIsRecordCached(recordId: unknown): Promise<boolean> {
    return (await this.getIsCached()) && super.getIsRecordCached(recordId);
  }

  override shouldPutToCache(): boolean {
    return false;
  }
}
