import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

/** The installed application and what its device can do. */
export interface ApplicationInfoService {
  arePropertiesInitialized(): boolean;
  getProperty(name: string): unknown;
  getVersion(): { value: string } | null;
  /** Asks whether a server answers at an address; `success` gets the address that did. */
  validateUrl(config: { url: string } & Answers<[string]>): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.nativeApi.ApplicationInfo": ApplicationInfoService;
  }
}

export const applicationInfoService = service("Quovane.nativeApi.ApplicationInfo", {
  arePropertiesInitialized: () => false,
  getProperty: () => undefined,
  getVersion: () => null,
  validateUrl: ({ failure }) => failure?.(undefined),
});
