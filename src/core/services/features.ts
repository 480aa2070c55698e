import { service } from "#toolkit/classes/service";

/** The server's feature switches. */
export interface FeaturesService {
  isInitialized(): boolean;
  getIsEnabled(code: string, defaultValue?: boolean): boolean;
  /** Asks the native side for the state of a switch. */
  getFeatureState(code: string): Promise<unknown>;
  clear(): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Features": FeaturesService;
  }
}

/** While the switches aren't there, every one is off. */
export const featuresService = service("Quovane.Features", {
  isInitialized: () => false,
  getIsEnabled: () => false,
  getFeatureState: async () => false,
  clear: () => {},
});
