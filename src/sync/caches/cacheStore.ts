import { FilterFunctions, ProxyType, SystemColumnName } from "#core/vocabulary/enums";
import { Filter, type FilterConfig } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import { dataUtils } from "#data/utilities/dataUtils";
import { recentsDataManager } from "#database/local/recentsDataManager";
import { runSqls } from "#database/runSqls";
import { DeleteBuilder } from "#database/sql/deleteBuilder";
import { classOf } from "#database/sql/models";
import { encodeName } from "#database/sql/names";
import { type AssociationConfig, applicationConfig } from "#structure/applicationConfig";
import { promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { neededRecordsSql } from "../changeLog/neededRecords";
import type { SentMoment } from "../changeLog/sentChanges";
import { ModelDataSaveManager } from "../import/saveManager";

export interface KeptRecords {
  modelName: string;
  records: readonly BaseModel[];
  useAllColumns?: boolean;
  columns?: readonly string[] | null;
  /** Whether the records to which lookups refer are kept as well. */
  shouldInsertLookups?: boolean;
  /** Whether the server has no other details of them than they hold. */
  hasAllDetails?: boolean;
  /** When the server was asked for them. */
  moment?: SentMoment | undefined;
}

/** Writes records of the server into the local database as synchronization does: what the user has changed stays. */
class ModelCacheStore extends Base {
  async save({ modelName, records, useAllColumns, columns, shouldInsertLookups, moment }: KeptRecords): Promise<void> {
    if (records.length === 0) return;
    const manager = ModelDataSaveManager.create({
      ...{ modelName, useAllColumns: useAllColumns === true && !columns },
      syncColumns: [...(columns ?? []), ...(useAllColumns ? foundColumns(records) : [])],
      shouldInsertLookups: shouldInsertLookups === true,
    });
    await promised<void>((answers) => manager.save({ records, moment, ...answers, success: () => answers.success() }));
  }

  /** Saves them with the details that they hold, all as the model's page reads them. */
  async saveWithAssociations(config: KeptRecords): Promise<void> {
    const { modelName, records, useAllColumns, shouldInsertLookups, hasAllDetails, moment } = config;
    if (records.length === 0) return;
    const associations = applicationConfig.getAssociationsConfigs(modelName);
    const { columns, associationsConfig } = applicationConfig.getRecordQueryConfig(modelName, true);
    const saveDetails = ({ modelName = "", name = "" }: (typeof associations)[number]) => {
      const holders = records.filter((record) => record.associations.get(name));
      const rows = holders.flatMap((record) => record.getAssociationStore(name).getRange() as BaseModel[]);
      // What the user hasn't completed yet isn't the server's.
      const details = rows.filter(({ phantom }) => !phantom);
      const { columns } = associationsConfig.get(name) ?? {};
      return this.save({ modelName, records: details, useAllColumns, columns, shouldInsertLookups, moment });
    };
    await Promise.all([this.save({ columns, ...config }), ...associations.map(saveDetails)]);
    if (!hasAllDetails) return;
    const { columnSets } = applicationConfig.getModelConfig(modelName);
    // Of many details only the first were read.
    const whole = associations.filter(({ name = "" }) => !columnSets.get(name)?.pagingConfig);
    for (const association of whole) await this.eraseOtherDetails(association, records, moment);
  }

  /** What else an earlier copy of the records had is gone at the server, but for what the user has done since it was asked. */
  private async eraseOtherDetails(
    { modelName = "", name = "", parentColumnName = "", filters }: AssociationConfig,
    records: readonly BaseModel[],
    moment: SentMoment | undefined,
  ): Promise<void> {
    const model = classOf(modelName);
    const property = model.PrimaryColumnName ?? "Id";
    const findOthers = async (record: BaseModel) => {
      const details = record.getAssociatedData()[name];
      if (!details) return [];
      const isDetail = Filter.create({ property: parentColumnName, value: record.getId() });
      const filter = filters ? Filter.group([isDetail, filters as FilterConfig]) : isDetail;
      const query = { modelName, columns: [property], filters: filter, proxyType: ProxyType.Offline };
      const present = await dataUtils.load({ ...query, isCancelable: false });
      const answered = new Set(details.map((row) => row[property]));
      return present.map((row) => row.getId()).filter((id) => !answered.has(id));
    };
    const funcArgs = (await Promise.all(records.map(findOthers))).flat();
    if (funcArgs.length === 0) return;
    const filter = Filter.create({ property, funcType: FilterFunctions.In, funcArgs });
    // What the user has opened is kept for its own page, too: it may only belong to another record by now.
    const needed = `${await neededRecordsSql(modelName, moment)} UNION ALL ${recentsDataManager.getItemsSql(modelName)}`;
    await runSqls([`${DeleteBuilder.build({ model, filter })} AND ${encodeName(property)} NOT IN (${needed})`]);
  }
}

/** Those in which any of the records has a value, and those that say that the device knows more of them than a name. */
function foundColumns([first, ...others]: readonly BaseModel[]): string[] {
  const { CreatedOn, ModifiedOn } = SystemColumnName;
  const isFound = (name: string) => [first, ...others].some((record) => record?.get(name) !== undefined);
  return (first?.self.getColumnNames() ?? []).filter(
    (name) => name === CreatedOn || name === ModifiedOn || isFound(name),
  );
}

export const modelCacheStore = singleton(ModelCacheStore, "Quovane.core.ModelCacheStore", {
  also: ["Quovane.ModelCacheStore"],
});
