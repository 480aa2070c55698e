import { service } from "#toolkit/classes/service";

/** Knows which records of one model are kept; the pages that show them ask it. */
export interface ModelCacheManager {
  getIsCached(): Promise<boolean>;
}

/** Keeps records of an online application on the device, too. */
export interface ModelCacheService {
  isEnabled(): boolean;
  isEnabledForModel(modelName: string): boolean;
  /** None for a model that isn't kept. The details of a record have a manager for each record. */
  getManager(modelName: string, parent?: { modelName: string; recordId: unknown }): ModelCacheManager | null;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.core.ModelCache": ModelCacheService;
  }
}

export const modelCache = service("Quovane.core.ModelCache", {
  isEnabled: () => false,
  isEnabledForModel: () => false,
  getManager: () => null,
});
