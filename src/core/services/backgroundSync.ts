import type { BackgroundSyncMode } from "#core/vocabulary/runtime";
import { service } from "#toolkit/classes/service";

export interface BackgroundSyncService {
  /** A value of `Quovane.BackgroundSyncModes`, once it is known. */
  getMode(): unknown;
  setMode(mode: BackgroundSyncMode): void;
  /** The application's mode may have changed. */
  updateBackgroundMode(): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Sync.BackgroundSyncManager": BackgroundSyncService;
  }
}

export const backgroundSyncService = service("Quovane.Sync.BackgroundSyncManager", {
  getMode: () => null,
  setMode: () => {},
  updateBackgroundMode: () => {},
});
