/*
 * Decides which class keeps a model's records on the device and hands out one shared manager for
 * each key, made when it is first asked for. A class name comes from a registration or else from a
 * default, subject to the configuration. The manager made from it is stored in items, and so is
 * the answer that there is none; registered names live apart and survive clear. Mode and
 * configuration therefore count at the first request, and a stored answer stays as it is until it
 * is removed.
 */
import { featureUtils } from "#core/application/featureUtils";
import type { SavedAtServer } from "#data/services/modelCache";
import { applicationConfig } from "#structure/applicationConfig";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { noteSaved } from "../changeLog/sentChanges";
import type { BaseModelCacheManager } from "./baseManager";
import { modelCacheUtils } from "./cacheUtils";
import { RecentDataCacheManager } from "./recentDataManager";
import { SynchronizableCacheManager } from "./synchronizableManager";

/** The record whose details are meant. */
export interface ParentConfig {
  modelName: string;
  recordId: unknown;
}

/** Knows for each model of an online application, and for the details of each record, who keeps it on the device. */
class ModelCache extends Base {
  /** Null where nobody does: who has asked once gets the same answer from then on. */
  items = KeyedCollection.create() as KeyedCollection<BaseModelCacheManager | null>;
  /**
   * Keyed as getManagerKey writes it, without a record: a name registered for Call under Contact
   * holds whichever Contact the calls belong to.
   */
  classNames = KeyedCollection.create() as KeyedCollection<string>;
  DefaultRecentDataCacheManagerClass = "Quovane.RecentDataCacheManager";
  /**
   * This module doesn't import the class, it has just the name: what publishes it has to be loaded
   * before details are first asked for.
   */
  DefaultAssociateModelCacheManagerClass = "Quovane.AssociateModelCacheManager";

  isEnabled(): boolean {
    return featureUtils.isHybridMode();
  }

  isEnabledForModel(modelName: string, parentModelName?: string | null): boolean {
    return this.isEnabled() && this.findClassName(modelName, parentModelName) !== null;
  }

  private findClassName(modelName: string, parentModelName?: string | null): string | null {
    return parentModelName
      ? this.getAssociatedModelManagerClass(modelName, parentModelName)
      : this.getManagerClassName(modelName);
  }

  isRecentManager(manager: unknown): boolean {
    return manager instanceof RecentDataCacheManager;
  }

  /**
   * A model without a cache configuration counts as enabled; Disable has to be exactly true to
   * turn it off.
   */
  areRecentEnabled(modelName: string): boolean {
    return featureUtils.useRecents() && applicationConfig.getCacheConfig(modelName)?.Disable !== true;
  }

  getManagerClassName(modelName: string): string | null {
    const registered = this.getRegisteredManagerClassName(modelName);
    // A registered name wins even where Disable is true, so a disabled model can still be kept by
    // a class of its own.
    return registered ?? (this.areRecentEnabled(modelName) ? this.DefaultRecentDataCacheManagerClass : null);
  }

  /** Details are kept only with their records. */
  getAssociatedModelManagerClass(modelName: string, parentModelName?: string | null): string | null {
    if (parentModelName && !this.getManagerClassName(parentModelName)) return null;
    const registered = this.getRegisteredManagerClassName(modelName, parentModelName);
    return registered ?? this.DefaultAssociateModelCacheManagerClass;
  }

  registerManagerClassName(modelName: string, className: string, parentModelName?: string | null): void {
    const key = this.getManagerKey(modelName, parentModelName);
    // Without a parent this is also the manager's key in items, so a stored manager or null goes
    // and the next getManager chooses anew.
    this.removeItem(key);
    this.classNames.add(key, className);
  }

  unregisterManagerClassName(modelName: string, parentModelName?: string | null): void {
    const key = this.getManagerKey(modelName, parentModelName);
    this.removeItem(key);
    this.classNames.removeAtKey(key);
  }

  getRegisteredManagerClassName(modelName: string, parentModelName?: string | null): string | null {
    return this.classNames.get(this.getManagerKey(modelName, parentModelName)) ?? null;
  }

  getManager(modelName: string, parentConfig?: ParentConfig | null): BaseModelCacheManager | null {
    const key = this.getManagerInstanceKey(modelName, parentConfig);
    // Asks for the key, not the value: a stored null is an answer, too, and would otherwise be
    // worked out again at each call.
    if (!this.hasItem(key)) {
      const isKept = this.isEnabledForModel(modelName, parentConfig?.modelName);
      this.addItem(key, isKept ? this.createManager(modelName, parentConfig) : null);
    }
    const manager = this.getItem(key) ?? null;
    // A manager can outlive the configuration it was made under, and a new one needs its handlers
    // added; while nothing has changed this returns at once.
    if (manager instanceof SynchronizableCacheManager) manager.followConfiguration();
    return manager;
  }

  getKeptColumns(modelName: string, owner?: { modelName: string; column: string }): readonly string[] | null {
    return owner ? modelCacheUtils.getDetailColumns(owner, modelName) : modelCacheUtils.getColumns(modelName);
  }

  noteSaved(records: readonly SavedAtServer[]): Promise<void> {
    return noteSaved(records);
  }

  createManager(modelName: string, parentConfig?: ParentConfig | null): BaseModelCacheManager | null {
    const className = this.findClassName(modelName, parentConfig?.modelName);
    if (!className) return null;
    const parent = parentConfig && { parentModelName: parentConfig.modelName, parentRecordId: parentConfig.recordId };
    return this.createInstance(className, { modelName, ...parent });
  }

  createInstance(className: string, config: object): BaseModelCacheManager {
    return createByName(className, config);
  }

  getManagerKey(modelName: string, parentModelName?: string | null): string {
    return parentModelName ? `${modelName}_${parentModelName}` : modelName;
  }

  /**
   * Contact alone gives "Contact", Call for Contact 1 gives "Call_Contact_1". The identifier
   * becomes text, so 1 and "1" share a manager.
   */
  getManagerInstanceKey(modelName: string, parentConfig?: ParentConfig | null): string {
    if (!parentConfig) return modelName;
    return `${this.getManagerKey(modelName, parentConfig.modelName)}_${parentConfig.recordId}`;
  }

  getItem(key: string): BaseModelCacheManager | null | undefined {
    return this.items.get(key);
  }

  hasItem(key: string): boolean {
    return this.items.containsKey(key);
  }

  addItem(key: string, manager: BaseModelCacheManager | null): void {
    this.items.add(key, manager);
  }

  removeItem(key: string): void {
    this.items.removeAtKey(key);
  }

  clear(): void {
    this.items.clear();
  }
}

export const modelCache = singleton(ModelCache, "Quovane.core.ModelCache", { also: ["Quovane.ModelCache"] });
