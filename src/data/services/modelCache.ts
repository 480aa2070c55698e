import { service } from "#toolkit/classes/service";

/** Keeps records of an online application on the device, too. */
export interface ModelCacheService {
  isEnabled(): boolean;
  isEnabledForModel(modelName: string): boolean;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.core.ModelCache": ModelCacheService;
  }
}

export const modelCache = service("Quovane.core.ModelCache", {
  isEnabled: () => false,
  isEnabledForModel: () => false,
});
