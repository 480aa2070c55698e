import { searchFilterName } from "#controls/fields/lookupEdit";
import type { Select } from "#controls/fields/select";
import { logger } from "#core/log/logger";
import { ComparisonTypes, FilterLogicalOperations, FilterOperations, FilterTypes } from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { type EvaluatedColumn, evaluateColumns, type Values } from "#pages/defaults/evaluatedColumns";
import { isSilence } from "#toolkit/answer";
import { isEmpty } from "#toolkit/objects";

/** The columns that have to equal one value. What the user searches for is no such condition. */
function columnsOf(filter: Filter | null): EvaluatedColumn[] {
  if (!filter || filter.isNot || filter.name === searchFilterName) return [];
  const { type, operation, compareType, funcType, property, value, macrosParams } = filter;
  if (type === FilterTypes.Group) {
    const isEachWanted = filter.logicalOperation === FilterLogicalOperations.And;
    return isEachWanted ? (filter.subfilters ?? []).flatMap(columnsOf) : [];
  }
  const isPlain = operation === FilterOperations.General && compareType === ComparisonTypes.Equal && !funcType;
  if (!isPlain || !property || isEmpty(value)) return [];
  return [{ column: property, value: filter.valueIsMacros ? { isMacros: true, value, param: macrosParams } : value }];
}

/**
 * Finds the values without which a lookup wouldn't offer a new record, such as the account of an activity whose contact it
 * becomes. Of what the given records refer to more is known than the identifiers in the conditions.
 */
export function findWantedValues(lookup: Select, records: readonly (BaseModel | null)[]): [Values] | Promise<[Values]> {
  const model = lookup.store.getModel() as BaseModelClass;
  const known = records.flatMap((record) => Object.values(record?.data ?? {})).filter(isRecord) as BaseModel[];
  const columns: EvaluatedColumn[] = [];
  for (const { column, value } of columnsOf(lookup.storeFilters)) {
    const config = model.ColumnConfigs.get(column);
    if (!config || column === model.PrimaryColumnName) continue;
    const isWanted = (record: BaseModel) => record.modelName === config.modelName && record.getId() === value;
    columns.push({ column, value: known.find(isWanted) ?? value });
  }
  const values = evaluateColumns(model, columns);
  if (!(values instanceof Promise)) return [values];
  const goWithout = (error: unknown): [Values] => {
    if (isSilence(error)) throw error;
    // The user can choose them on the page.
    logger.error(error as Error);
    return [{}];
  };
  return values.then((found) => [found], goWithout);
}
