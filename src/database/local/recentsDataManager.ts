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

const { SysMobileRecents } = systemModels;
const { ModifiedOn } = SystemColumnName;
const newestFirst: OrderColumn = { column: ModifiedOn, orderType: OrderTypes.DESC };

interface VisitConfig extends Answers {
  modelName: string;
  recordId: string;
  /** Whether the record's copy on the device is complete. */
  isValid?: boolean;
}

interface FindConfig<Found> extends Pick<Answers, "cancelled" | "scope"> {
  modelName: string;
  recordId?: string | null;
  callback?: ((found: Found) => void) | null;
}

const queryFor = (columns: string[] = []) =>
  QueryConfig.create({ modelName: SysMobileRecents.getName(), columns, isLogged: false });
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
    const { modelName, recordId, isValid } = config;
    answer(config, async () => {
      const row = SysMobileRecents.create({ ModelName: modelName, RecordId: recordId, IsValid: isValid }) as BaseModel;
      await promised((answers) => row.save({ queryConfig: queryFor(), ...answers }));
      await this.trim(modelName);
      return [];
    });
  }

  private async trim(modelName: string): Promise<void> {
    const queryConfig = queryFor(["Id"]);
    queryConfig.orderByColumns = [newestFirst];
    const newest = {
      modelName: SysMobileRecents.getName(),
      queryConfig,
      top: this.RecordsLimit,
      filters: ofModel(modelName),
    };
    const isOlder = Filter.create({ property: "Id", funcType: FilterFunctions.NotIn, funcArgs: [newest] });
    await this.eraseRows(modelName, isOlder);
  }

  /** Of a record that isn't among them nothing is written. */
  update(config: VisitConfig): void {
    const { modelName, recordId, isValid } = config;
    answer(config, async () => {
      const [row] = await this.readRows(modelName, recordId);
      if (!row) return [];
      row.set(ModifiedOn, new Date(environment.now()));
      if (typeof isValid === "boolean") row.set("IsValid", isValid);
      await promised((answers) => row.save({ queryConfig: queryFor(), ...answers }));
      return [];
    });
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

  /** What can't be read counts as not there: it is in the log. */
  private readRows(modelName: string, recordId?: string | null): Promise<BaseModel[]> {
    const conditions = [ofModel(modelName)];
    if (recordId) conditions.push(Filter.create({ property: "RecordId", value: recordId }));
    const found = dataUtils.load({
      ...{ modelName: SysMobileRecents.getName(), columns: ["RecordId", "IsValid"] },
      ...{ orderByColumns: [newestFirst], filters: Filter.group(conditions) },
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
