import { ComparisonTypes, FilterLogicalOperations, FilterOperations, FilterTypes } from "#core/vocabulary/enums";
import { isRecord } from "#data/models/converters";
import { isEmpty } from "#toolkit/objects";
import type { Filter } from "./filter";

/** A column, and the identifier that it has to hold. */
export interface Identity {
  readonly column: string;
  readonly id: unknown;
}

/** The conditions that have to be met one and all. */
function conditionsOf(filter: Filter): readonly Filter[] {
  const isJoined = filter.type === FilterTypes.Group && filter.logicalOperation === FilterLogicalOperations.And;
  return isJoined && !filter.isNot ? (filter.subfilters ?? []).flatMap(conditionsOf) : [filter];
}

/** The columns of which a filter wants just one value each. */
export function findIdentities(filters: Filter): Identity[] {
  return conditionsOf(filters)
    .filter(
      ({ type, operation, compareType, funcType, isNot, value, valueIsMacros }) =>
        type === FilterTypes.Simple &&
        operation === FilterOperations.General &&
        compareType === ComparisonTypes.Equal &&
        !(funcType || isNot || valueIsMacros || isEmpty(value)),
    )
    .map(({ property, value }) => ({
      column: property ?? "",
      id: isRecord(value) ? value.getPrimaryColumnValue() : value,
    }));
}

/** The columns on which a filter depends; null where it also depends on other rows, or means others on the device. */
export function findFilteredColumns(filter: Filter): string[] | null {
  if (filter.operation !== FilterOperations.General || filter.disableForLocalData) return null;
  if (filter.type === FilterTypes.Simple) return [filter.property ?? ""];
  const columns = (filter.subfilters ?? []).map(findFilteredColumns);
  return columns.every((each) => each !== null) ? columns.flat() : null;
}
