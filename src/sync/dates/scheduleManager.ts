import { Proxies, QueryConflictResolutionStrategies, SystemColumnName } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { systemModels } from "#data/models/systemModels";
import type { RecordNamed } from "#data/models/typedRecords";
import { QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { MobileDataService } from "#remote/services/mobileDataService";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";

type DateRecord = RecordNamed<"SysMobileSyncDate">;

const { SysMobileSyncDate } = systemModels;
const columns = ["ModelName", "LastSyncDate", "Key"];
const hour = 3_600_000;

/** By how much the server's clock is ahead of the device's, with the time that the question took. */
let lead = Number.POSITIVE_INFINITY;

/**
 * The server's time when an import starts: what changes from then on belongs to the next. It is the server's own word, asked
 * anew each time, since the device's clock may have been set meanwhile.
 */
export async function readImportStart(): Promise<Date> {
  const askedOn = environment.now();
  const time = await promised<Date>((answers) => MobileDataService.getCurrentTimeInUTC(answers));
  lead = Number(time) - askedOn;
  return time;
}

const newQuery = () =>
  QueryConfig.create({
    modelName: SysMobileSyncDate.getName(),
    columns: [...columns],
    insertConflictResolutionStrategy: QueryConflictResolutionStrategies.Replace,
  });

/** Knows since when the changes of a model are to be read. Importers that read it for themselves have keys of their own. */
@published("Quovane.Sync.SyncScheduleManager")
export class SyncScheduleManager extends options(Base, {
  modelName: "",
  key: option<string | null, string | null | undefined>(null),
  /** What counts as the last synchronization once the import has ended. */
  serverDate: option<Date | null>(null),
}) {
  static QueryConfig = newQuery();

  syncDateRecord: DateRecord | null = null;
  syncStartedOn = 0;

  static getQueryConfig(): QueryConfig {
    return newQuery();
  }

  protected applyKey(key: string | null | undefined): string | null {
    return key || null;
  }

  /** There is one row for each model and key; while there is none, a new one is kept that isn't saved. */
  loadLastSyncDateRecord(config: Answers<[DateRecord]>): void {
    answer(config, async () => {
      const read = [...columns, SystemColumnName.ModifiedOn];
      const request = { modelName: "SysMobileSyncDate" as const, columns: read, filters: this.getFilter() };
      const [found] = await dataUtils.load({
        ...request,
        proxy: Proxies.SQLite,
        isCancelable: false,
        autoDestroy: true,
      });
      this.syncDateRecord = found ?? this.createRecord();
      return [this.syncDateRecord];
    });
  }

  private createRecord(): DateRecord {
    return SysMobileSyncDate.create({ ModelName: this.modelName, Key: this.key }) as DateRecord;
  }

  private async getRecord(): Promise<DateRecord> {
    return this.syncDateRecord ?? promised<DateRecord>((answers) => this.loadLastSyncDateRecord(answers));
  }

  getLastSyncDate(config: Answers<[Date | null]>): void {
    answer(config, async () => [this.findStart(await this.getRecord())]);
  }

  /**
   * The server's clock may have been further ahead at the last synchronization than it is now, and what was changed since bears
   * earlier dates. Its date was written when that had ended: how long it took nobody knows.
   */
  private findStart(record: DateRecord): Date | null {
    const [last, writtenOn] = [record.get("LastSyncDate"), record.get("ModifiedOn")];
    if (!last || !writtenOn) return last ?? null;
    const fallen = Number(last) - Number(writtenOn) - lead;
    return fallen > 0 ? new Date(Number(last) - fallen - hour) : last;
  }

  updateLastSyncDateRecord(config: Answers): void {
    answer(config, async () => {
      const record = await this.getRecord();
      await promised<void>((answers) => this.saveLastSyncDate(record, answers));
      return [];
    });
  }

  saveLastSyncDate(record: DateRecord, config: Answers): void {
    answer(config, async () => {
      record.set("LastSyncDate", this.serverDate);
      record.set("ModelName", this.modelName);
      record.set("Key", this.key);
      record.setProxy(Proxies.SQLite);
      const queryConfig = SyncScheduleManager.getQueryConfig();
      await promised((answers) => record.save({ queryConfig, isCancelable: false, ...answers }));
      record.commit();
      return [];
    });
  }

  getFilter(): Filter {
    const { modelName, key } = this;
    return Filter.group([
      Filter.create({ property: "ModelName", value: modelName }),
      Filter.create({ property: "Key", value: key }),
    ]);
  }

  start(): void {
    this.syncStartedOn = environment.now();
  }

  /** Milliseconds since the start. */
  stop(): number {
    return environment.now() - this.syncStartedOn;
  }
}
