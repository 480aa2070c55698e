import { service } from "#toolkit/classes/service";

/** Gives the device services their implementations for a platform. */
export interface PlatformInitializerService {
  initialize(platform: string): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.PlatformInitializer": PlatformInitializerService;
  }
}

export const platformInitializerService = service("Quovane.PlatformInitializer", { initialize: () => {} });
