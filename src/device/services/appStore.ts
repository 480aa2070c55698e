import type { Answers } from "#toolkit/answer";
import { service } from "#toolkit/classes/service";

export interface AppStoreService {
  /** Answers whether there is a newer version. */
  checkForUpdate(config: Answers<[boolean]>): void;
  /** Shows the application's page in the store. */
  openAppStore(): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.nativeApi.AppStore": AppStoreService;
  }
}

export const appStoreService = service("Quovane.nativeApi.AppStore", {
  checkForUpdate: () => {},
  openAppStore: () => {},
});
