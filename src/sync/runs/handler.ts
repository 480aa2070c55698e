import type { BaseModel } from "#data/models/baseModel";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import type { AppSyncModule } from "../fullRun/appSyncModule";

/** Narrows what a synchronization moves: configuration gives the full run an heir that says no. */
@published("Quovane.Sync.Handler", { also: ["Quovane.SyncHandler"] })
export class Handler extends Base {
  /** The options of the run that goes on. */
  syncOptions: unknown = null;

  shouldImportModel(_modelName: string): boolean {
    return true;
  }

  shouldMergeModel(_modelName: string): boolean {
    return true;
  }

  shouldExportLogRecord(_logRecord: BaseModel): boolean {
    return true;
  }
}

/** What the configuration has given the full run; its parts ask it as well when they run by themselves. */
export const handlerOfRuns = (): Handler =>
  find<typeof AppSyncModule>("Quovane.Sync.AppSyncModule")?.getHandler() ?? Handler.create();
