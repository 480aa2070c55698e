import type { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { classOf } from "#database/sql/models";
import type { ImportItem } from "#structure/manifest";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { SentMoment } from "../changeLog/sentChanges";
import type { SyncScheduleManager } from "../dates/scheduleManager";
import type { BaseModelDataLoader, ModelFilters } from "../loading/modelDataLoader";
import type { FileColumn } from "./importedColumns";
import type { Scope } from "./importedScope";
import type { ModelDataSaveManager } from "./saveManager";

/** A model while a run imports or merges its rows. */
@published("Quovane.Sync.DataImportSyncItem", { also: ["Quovane.DataImportSyncItem"] })
export class DataImportSyncItem extends Base {
  modelName = "";
  model!: BaseModelClass;
  dataImportConfig: ImportItem = {};
  syncColumns: string[] = [];
  /** The column whose files are imported. */
  importBinaryDataColumnConfig: FileColumn | null = null;
  filters: ModelFilters | null = null;
  lastSyncDateFilter: Filter | null = null;
  lastSyncDate: Date | null = null;
  /** What the configuration wants of the model; none where somebody else says what is wanted. */
  scope: Scope | null = null;
  dataLoadManager!: BaseModelDataLoader;
  dataSaveManager!: ModelDataSaveManager;
  syncScheduleManager!: SyncScheduleManager;
  /** Before the server was asked for the rows: what the user has saved since counts more. */
  moment: SentMoment | undefined = undefined;
  /**
   * Whether changes of its records were still on their way when it was read. They were left alone, and the server may have got
   * them before this import.
   */
  isOutrun = false;
  recordsImported = 0;
  /** The rows for whoever wants them when the model is done. */
  records: BaseModel[] = [];

  override construct({ modelName }: { modelName: string }): void {
    this.modelName = modelName;
    this.model = classOf(modelName);
  }
}
