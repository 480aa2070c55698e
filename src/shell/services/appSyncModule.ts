/*
 * Ties the name of the full synchronization to its type, and gives service an object that says
 * none is running.
 */
import { service } from "#toolkit/classes/service";

/** The full synchronization. */
export interface AppSyncModuleService {
  getIsRunning(): boolean;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Sync.AppSyncModule": AppSyncModuleService;
  }
}

export const appSyncModuleService = service("Quovane.Sync.AppSyncModule", { getIsRunning: () => false });
