import { service } from "#toolkit/classes/service";

/** The server's feature switches. */
export interface Features {
  isInitialized(): boolean;
  getIsEnabled(code: string, defaultValue?: boolean): boolean;
  /** Asks the native side for the state of a switch. */
  getFeatureState(code: string): Promise<unknown>;
  clear(): void;
}

/** While the switches aren't there, every one is off. */
export const features = service<Features>("Quovane.Features", {
  isInitialized: () => false,
  getIsEnabled: () => false,
  getFeatureState: async () => false,
  clear: () => {},
});
