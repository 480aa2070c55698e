import { service } from "#toolkit/classes/service";

/** Keeps records of an online application on the device, too. */
export const modelCache = service<{ isEnabled(): boolean; isEnabledForModel(modelName: string): boolean }>(
  "Quovane.core.ModelCache",
  { isEnabled: () => false, isEnabledForModel: () => false },
);
