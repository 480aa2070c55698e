import { service } from "#toolkit/classes/service";

export interface BackgroundSyncService {
  /** A value of `Quovane.BackgroundSyncModes`, once it is known. */
  getMode(): unknown;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Sync.BackgroundSyncManager": BackgroundSyncService;
  }
}

export const backgroundSync = service("Quovane.Sync.BackgroundSyncManager", { getMode: () => null });
