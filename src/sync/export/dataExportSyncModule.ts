import { dataUtils } from "#data/utilities/dataUtils";
import { published } from "#toolkit/classes/publish";
import type { LogRecord } from "../changeLog/logManager";
import type { ExportFailure } from "../errorLog/errorLogManager";
import { BaseActionExceptionResolver } from "../refusals/resolvers";
import { BaseSyncModule } from "../runs/baseSyncModule";
import type { SyncRun } from "../runs/syncRun";
import { exportInBatches } from "./batches";
import { ChangeExport, type ExportConfig } from "./changeExport";

/** Sends what was changed on the device to the server. The statics tell of the latest export. */
@published("Quovane.Sync.DataExportSyncModule", {
  also: ["Quovane.DataExportSyncModule"],
  ownStatics: { latestExport: () => null },
})
export class DataExportSyncModule extends BaseSyncModule {
  declare static latestExport: ChangeExport | null;
  /** The most changes that travel together. */
  static maxRequestsPerBatch = 1000;

  /** The changes of the latest export that the server didn't take. */
  static get exportExceptionPool(): readonly ExportFailure[] {
    return this.latestExport?.refused ?? [];
  }

  static get totalLogRecords(): number {
    return this.latestExport?.total ?? 0;
  }

  static get processedLogRecords(): number {
    return this.latestExport?.processed ?? 0;
  }

  static override doSynchronize(_config: ExportConfig, run: SyncRun<ExportConfig>): void {
    const latest = new ChangeExport(run);
    this.latestExport = latest;
    BaseActionExceptionResolver.ExceptionsData = latest.memory;
    const send = (changes: readonly LogRecord[]) =>
      dataUtils.useBatchExport()
        ? exportInBatches(latest, changes, this.maxRequestsPerBatch)
        : latest.exportEach(changes);
    void run.work(() => latest.work(send));
  }
}
