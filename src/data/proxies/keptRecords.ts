import type { Filter } from "#data/filters/filter";
import { findFilteredColumns, findIdentities } from "#data/filters/wantedRecords";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { modelCacheService } from "#data/services/modelCache";
import { proxyChoice } from "./proxyChoice";

/** Records that somebody wants to read. */
export interface Wanted {
  model: BaseModelClass;
  queryConfig?: QueryConfig | null | undefined;
  filters?: Filter | null | undefined;
}

/**
 * Looks whether the device keeps all that is wanted: a record, or the details that are kept whole with one. Null where it surely
 * doesn't.
 */
export function lookForAll({ model, queryConfig, filters }: Wanted): Promise<boolean> | null {
  const choice = proxyChoice();
  if (model.isSimple()) return Promise.resolve(choice.getSimpleLookupProxy(queryConfig) === choice.getOfflineProxy());
  const filtered = filters ? findFilteredColumns(filters) : null;
  // A query without columns wants all of them.
  if (!filters || !filtered || !queryConfig?.columns.length || !areDetailsKnown(model, queryConfig)) return null;
  const cache = modelCacheService();
  const modelName = model.getName();
  const isKnown = (kept: readonly string[] | null) => areKnown(model, [...queryConfig.columns, ...filtered], kept);
  for (const { column, id: recordId } of findIdentities(filters)) {
    if (column === model.PrimaryColumnName) {
      if (!isKnown(cache.getKeptColumns(modelName))) return null;
      return cache.getManager(modelName)?.getIsRecordCached(recordId) ?? null;
    }
    const owner = model.ColumnConfigs.get(column)?.modelName;
    if (owner && isKnown(cache.getKeptColumns(modelName, { modelName: owner, column }))) {
      return cache.getManager(modelName, { modelName: owner, recordId })?.getIsCached() ?? null;
    }
  }
  return null;
}

/** The same for the details that a query brings along. */
function areDetailsKnown(owner: BaseModelClass, { associationsConfig }: QueryConfig): boolean {
  const known: boolean[] = [];
  associationsConfig.eachKey((name, { columns }) => {
    const association = owner.getAssociations().get(String(name));
    if (!association) return;
    const detail = association.getAssociatedModel() as BaseModelClass;
    const link = { modelName: owner.getName(), column: association.foreignKey };
    known.push(areKnown(detail, columns, modelCacheService().getKeptColumns(detail.getName(), link)));
  });
  return known.every(Boolean);
}

/** Of the records to which lookups refer, the device may have only the names. */
function areKnown(model: BaseModelClass, columns: readonly string[], kept: readonly string[] | null): boolean {
  if (!kept) return false;
  const known = [model.PrimaryColumnName, ...kept];
  return columns.every((path) => {
    const [column = "", referred, ...further] = modelUtils.getLookupPathColumns(path);
    if (referred === undefined || !known.includes(column)) return known.includes(column);
    const lookup = modelUtils.getClass(model.ColumnConfigs.get(column)?.modelName ?? "");
    const isName = referred === lookup?.PrimaryColumnName || referred === lookup?.PrimaryDisplayColumnName;
    return further.length === 0 && (isName || lookup?.isSimple() === true);
  });
}
