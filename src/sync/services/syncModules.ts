import { service } from "#toolkit/classes/service";
import { Handler } from "../runs/handler";
import type { SyncConfig } from "../runs/syncRun";

/** A part of synchronization that runs by itself. */
export interface SyncModule {
  synchronize(config: SyncConfig): void;
  stop(): void;
}

export interface FullRun extends SyncModule {
  /** Says what the run leaves out. */
  getHandler(): Pick<Handler, "shouldImportModel" | "shouldMergeModel" | "shouldExportLogRecord">;
  getIsRunning(): boolean;
  /** Adds a part of configuration's own to all full runs. */
  addSyncModule(name: string, module: Pick<SyncModule, "synchronize">): void;
  removeSyncModule(name: string): void;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.Sync.AppSyncModule": FullRun;
    "Quovane.Sync.DataExportSyncModule": SyncModule;
    "Quovane.Sync.DataImportSyncModule": SyncModule;
  }
}

const missing: SyncModule = {
  synchronize: ({ cancelled, scope }) => cancelled?.call(scope),
  stop: () => {},
};

/** The full run; stopping it stops all others as well. */
export const appSyncModuleService = service("Quovane.Sync.AppSyncModule", {
  ...missing,
  getHandler: () => Handler.create(),
  getIsRunning: () => false,
  addSyncModule: () => {},
  removeSyncModule: () => {},
});
export const dataExportSyncModuleService = service("Quovane.Sync.DataExportSyncModule", missing);
export const dataImportSyncModuleService = service("Quovane.Sync.DataImportSyncModule", missing);
