import type { BaseModel } from "#data/models/baseModel";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";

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
