import { SystemColumnName } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { applicationConfig } from "#structure/applicationConfig";
import { promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { ModelDataSaveManager } from "../import/saveManager";

export interface KeptRecords {
  modelName: string;
  records: readonly BaseModel[];
  useAllColumns?: boolean;
  columns?: readonly string[] | null;
  /** Whether the records to which lookups refer are kept as well. */
  shouldInsertLookups?: boolean;
  /** When the server was asked for them. */
  moment?: number | undefined;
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
    const { modelName, records, useAllColumns, shouldInsertLookups, moment } = config;
    if (records.length === 0) return;
    const associations = applicationConfig.getAssociationsConfigs(modelName);
    const { columns, associationsConfig } = applicationConfig.getRecordQueryConfig(modelName, true);
    const saveDetails = ({ modelName = "", name = "" }: (typeof associations)[number]) => {
      const holders = records.filter((record) => record.associations.get(name));
      const details = holders.flatMap((record) => record.getAssociationStore(name).getRange() as BaseModel[]);
      const { columns } = associationsConfig.get(name) ?? {};
      return this.save({ modelName, records: details, useAllColumns, columns, shouldInsertLookups, moment });
    };
    await Promise.all([this.save({ columns, ...config }), ...associations.map(saveDetails)]);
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
