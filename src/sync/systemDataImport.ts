/*
 * Fetches the system data from the server and brings the device's tables into line with it. A run
 * loads the required models, asks for the data, checks that it may proceed, and then saves all
 * entries of the answer side by side. `save` sends product information its own way and hands the
 * rows of known models to `replaceRows`. Operations that answer through callbacks are wrapped in
 * `promised`, so a failure or a silent end skips the steps that would follow.
 */
import { Proxies } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { dataUtils } from "#data/utilities/dataUtils";
import type { UpdateModelDataConfig } from "#data/utilities/serverRows";
import { MobileDataService } from "#remote/services/mobileDataService";
import { structureLoader } from "#structure/loading/structureLoader";
import { promised } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { isPlainObject } from "#toolkit/objects";
import { readRecords } from "./loading/readRecords";
import { BaseSyncModule } from "./runs/baseSyncModule";
import type { SyncConfig, SyncRun } from "./runs/syncRun";

export interface SystemDataConfig extends SyncConfig {
  /** The codes of the system settings to bring. */
  sysSettingsImportConfig?: readonly string[] | null;
}

/** Makes the tables by which the application works equal to the server's: its settings, above all. */
@published("Quovane.Sync.SystemDataImportSyncModule", { also: ["Quovane.SystemDataImportSyncModule"] })
export class SystemDataImportSyncModule extends BaseSyncModule {
  static override doSynchronize({ sysSettingsImportConfig }: SystemDataConfig, run: SyncRun): void {
    void run.work(async () => {
      // Models come before the data, since `save` finds their classes by the names in the answer.
      const modelNames = applicationUtils.getRequiredModels();
      await promised<void>((answers) => structureLoader.loadModels({ modelNames, ...answers }));
      const data = await promised((answers) =>
        MobileDataService.loadSysData({ sysSettingsImportConfig, suppressRequestEvents: true, ...answers }),
      );
      // Stands between the request and the first write: if it rejects, no table has been touched.
      await run.proceed();
      // Keys are model names, values their rows. An answer that is no plain object counts as
      // empty, and the run then changes nothing. The first save that fails fails the run, but the
      // other saves are neither halted nor undone.
      await Promise.all(Object.entries(isPlainObject(data) ? data : {}).map(([name, value]) => save(name, value)));
      return [];
    });
  }
}

async function save(name: string, value: unknown): Promise<void> {
  // This entry is no table, so it must not reach the search for a model class.
  if (name === "ProductInfo") {
    await promised((answers) => dataUtils.saveProductInfo({ productInfo: value, ...answers }));
    return;
  }
  // A name without a class on the device is passed over, and the run can still succeed.
  const model = modelUtils.getClass(name);
  if (model) await replaceRows(model, value as UpdateModelDataConfig["rows"]);
}

/** What the server doesn't send any more goes. */
async function replaceRows(model: BaseModelClass, rows: UpdateModelDataConfig["rows"]): Promise<void> {
  // The device's present rows, with all their columns, go along with the server's rows. If the
  // device has "Field service" and "Sales" and the server sends only "Sales", "Field service" is
  // erased.
  const queryConfig = QueryConfig.create({ modelName: model.getName(), columns: model.getColumnNames() });
  const records = await readRecords({ queryConfig, proxy: Proxies.SQLite, pageSize: AllRecords, isCancelable: false });
  const changes = { model, records, rows, shouldErase: true, isSystemModel: true, isCancelable: false };
  await promised<void>((answers) => dataUtils.updateModelData({ ...changes, ...answers }));
}
