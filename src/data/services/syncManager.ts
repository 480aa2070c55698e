import { service } from "#toolkit/classes/service";

/** Runs the synchronizations of a page. */
export interface SyncManagerService {
  /** Ends all that the page has asked of the server, and what waits for its turn; calls back when nothing is written any more. */
  abandon(callback: () => void): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Sync.SyncManager": SyncManagerService;
  }
}

export const syncManagerService = service("Quovane.Sync.SyncManager", { abandon: (callback) => callback() });
