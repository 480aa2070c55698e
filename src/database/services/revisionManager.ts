import { service } from "#toolkit/classes/service";

export interface RevisionManagerService {
  /** Gives up a broken revision of the application's structure. */
  revertToPrevious(): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.RevisionManager": RevisionManagerService;
  }
}

export const revisionManagerService = service("Quovane.RevisionManager", { revertToPrevious: () => {} });
