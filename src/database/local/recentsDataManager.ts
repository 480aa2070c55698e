import { compareGuids } from "#core/values/guid";
import { FilterFunctions, OrderTypes, SystemColumnName } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { type OrderColumn, QueryConfig } from "#data/queries/queryConfig";
import { dataUtils } from "#data/utilities/dataUtils";
import { type Answers, answer, isSilence, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { environment } from "#toolkit/environment";
import { runSql } from "../runSqls";
import { sqlValues } from "../sql/literals";

const { SysMobileRecents } = systemModels;
const { CreatedOn, ModifiedOn } = SystemColumnName;
const newestFirst: OrderColumn = { column: ModifiedOn, orderType: OrderTypes.DESC };

interface VisitConfig extends Answers {
  modelName: string;
  recordId: string;
  /** Whether the record's copy on the device is complete. */
  isValid?: boolean;
  /** The query of the identifiers of records that can't go. They don't count either. */
  neededSql?: string;
}

interface FindConfig<Found> extends Pick<Answers, "cancelled" | "scope"> {
  modelName: string;
  recordId?: string | null;
  callback?: ((found: Found) => void) | null;
}

const queryFor = (columns: string[] = []) =>
  QueryConfig.create({ modelName: SysMobileRecents.getName(), columns, isLogged: false });
const rowsOf = (modelName: string) =>
  `FROM [${SysMobileRecents.getName()}] WHERE [ModelName] = ${sqlValues.encodeString(modelName, true)}`;
const ofModel = (modelName: string) => Filter.create({ property: "ModelName", value: modelName });

/** The records of each model that the user has opened last. */
class RecentsDataManager extends Base {
  /** How many are kept of a model. */
  RecordsLimit = 10;

  /** Notes that a record was opened. */
  save(config: VisitConfig & { isRecentRecordExists?: boolean }): void {
    if (config.isRecentRecordExists) this.update(config);
    else this.add(config);
  }

  add(config: VisitConfig): void {
    const { modelName, recordId, isValid, neededSql } = config;
    answer(config, async () => {
      const row = SysMobileRecents.create({ ModelName: modelName, RecordId: recordId, IsValid: isValid }) as BaseModel;
      await this.write(row, await this.readRows(modelName));
      await this.trim(modelName, neededSql);
      return [];
    });
  }

  /** The query of the identifiers of a model's records. */
  getItemsSql(modelName: string): string {
    return `SELECT [RecordId] ${rowsOf(modelName)}`;
  }

  private async trim(modelName: string, neededSql = "SELECT NULL WHERE 0"): Promise<void> {
    const rows = `${rowsOf(modelName)} AND [RecordId] NOT IN (${neededSql})`;
    const newest = `SELECT [Id] ${rows} ORDER BY [${ModifiedOn}] DESC LIMIT ${this.RecordsLimit}`;
    await runSql(`DELETE ${rows} AND [Id] NOT IN (${newest})`);
  }

  /** Of a record that isn't among them nothing is written. */
  update(config: VisitConfig): void {
    const { modelName, recordId, isValid } = config;
    answer(config, async () => {
      const rows = await this.readRows(modelName);
      const row = rows.find((row) => compareGuids(row.get("RecordId"), recordId));
      if (!row) return [];
      if (typeof isValid === "boolean") row.set("IsValid", isValid);
      await this.write(row, rows);
      return [];
    });
  }

  /** What is opened now is the newest, also after the device's clock was ahead. */
  private async write(row: BaseModel, [newest]: readonly BaseModel[]): Promise<void> {
    const latest = (newest?.get(ModifiedOn) as Date | null | undefined)?.getTime() ?? 0;
    const moment = new Date(Math.max(environment.now(), latest + 1));
    if (row.phantom) row.set(CreatedOn, moment);
    row.set(ModifiedOn, moment);
    const queryConfig = queryFor();
    queryConfig.updateSysColumns = false;
    await promised((answers) => row.save({ queryConfig, isCancelable: false, ...answers }));
  }

  erase(config: Answers & { modelName: string; recordIds: readonly string[] }): void {
    const { modelName, recordIds } = config;
    answer(config, async () => {
      const isGone = Filter.create({ property: "RecordId", funcType: FilterFunctions.In, funcArgs: [...recordIds] });
      await this.eraseRows(modelName, isGone);
      return [];
    });
  }

  private eraseRows(modelName: string, filter: Filter): Promise<unknown> {
    const filters = Filter.group([ofModel(modelName), filter]);
    return promised((answers) => SysMobileRecents.erase({ queryConfig: queryFor(), filters, ...answers }));
  }

  /** Answers the identifiers of the records, the last opened first. */
  getItems(config: FindConfig<unknown[]>): void {
    this.find(config, (rows) => rows.map((row) => row.get("RecordId")));
  }

  getRecentRecord(config: FindConfig<BaseModel | undefined>): void {
    this.find(config, ([row]) => row);
  }

  private find<Found>(config: FindConfig<Found>, choose: (rows: BaseModel[]) => Found): void {
    const { modelName, recordId, callback, cancelled, scope } = config;
    const success = (found: Found) => run(callback, scope, [found]);
    answer({ success, cancelled: () => run(cancelled, scope, []) }, async () => [
      choose(await this.readRows(modelName, recordId)),
    ]);
  }

  /** What can't be read counts as not there: it is in the log. Whoever asks decides by it where to read, whatever page closes. */
  private readRows(modelName: string, recordId?: string | null): Promise<BaseModel[]> {
    const conditions = [ofModel(modelName)];
    if (recordId) conditions.push(Filter.create({ property: "RecordId", value: recordId }));
    const found = dataUtils.load({
      ...{ modelName: SysMobileRecents.getName(), columns: ["RecordId", "IsValid", ModifiedOn] },
      ...{ orderByColumns: [newestFirst], filters: Filter.group(conditions), isCancelable: false },
    });
    return found.catch((error) => {
      if (isSilence(error)) throw error;
      return [];
    });
  }

  /** Orders records of any model by their last visit; those without one are left out. */
  getOrderColumnsConfig(): OrderColumn {
    return { ...newestFirst, column: `=[SysMobileRecents:RecordId:Id].${ModifiedOn}` };
  }

  /** Leads from a record to its visits. */
  getRecordRelationColumnPath(): string {
    return "[SysMobileRecents:RecordId].Id";
  }
}

export const recentsDataManager = singleton(RecentsDataManager, "Quovane.core.RecentsDataManager", {
  also: ["Quovane.RecentsDataManager"],
});
