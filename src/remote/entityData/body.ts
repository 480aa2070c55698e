/*
 * Builds the JSON body with which a record is inserted or updated. `writeEntity` picks the columns
 * to send and `writeColumn` gives each value the form its column type needs: lookups become
 * references by address, decimals become text, and dates are written according to the
 * application's UTC setting. Empty values go out as null, which is how a column gets cleared.
 */
import { writeODataDate } from "#core/dates/travel";
import { isEmptyGuid } from "#core/values/guid";
import { numberToString } from "#core/values/numbers";
import { type ColumnType, ColumnTypes } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModel } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { columnOf } from "#database/sql/models";
import { isDate, isEmpty } from "#toolkit/objects";
import { entityAddress } from "./address";

/** How an entity refers to another. */
export interface Reference {
  readonly __metadata: { readonly uri: string };
}

export type EntityBody = Record<string, unknown>;

export const referTo = (uri: string): Reference => ({ __metadata: { uri } });

/** A record as the server takes it: a new one with all that is set, else what has changed. Files travel by themselves. */
export function writeEntity(record: BaseModel, { columns }: QueryConfig, isNew: boolean): EntityBody {
  const body: EntityBody = {};
  for (const name of columns) {
    // A path such as Account.Code belongs to the record in the lookup, not to this one.
    if (modelUtils.isLookupSubColumn(name)) continue;
    const column = columnOf(record.self, name);
    if (modelUtils.isBinaryColumnConfig(column)) continue;
    const value = record.get(name);
    // A new record sends null where it was set and leaves out only undefined. An existing one
    // sends whatever was modified, even if the value is undefined now, which `writeColumn` turns
    // into null.
    if (isNew ? value !== undefined : record.isModified(name)) body[name] = writeColumn(value, column);
  }
  return body;
}

function writeColumn(value: unknown, { columnType, modelName }: ColumnConfig): unknown {
  switch (columnType) {
    case ColumnTypes.lookup:
      return writeReference(modelName ?? "", value);
    case ColumnTypes.decimal:
      return writeDecimal(value);
    case ColumnTypes.date:
    case ColumnTypes.datetime:
    case ColumnTypes.time:
      return writeMoment(columnType, value);
    case ColumnTypes.string:
    case ColumnTypes.number:
    case ColumnTypes.bool:
    case ColumnTypes.guid:
    case ColumnTypes.image:
    case ColumnTypes.binary:
      break;
    default:
      // Fails to compile once a column type has no case above. At run time an unknown type is
      // written like plain text.
      columnType satisfies never;
  }
  return value ?? null;
}

/** A lookup's value: a record, or its identifier. */
export function writeReference(modelName: string, value: unknown): Reference | null {
  // Account a1 gives the reference AccountCollection(guid'a1'). An empty identifier gives null
  // instead of an address without a key, which would name the whole collection.
  const id = isRecord(value) ? value.getPrimaryColumnValue() : value;
  return isEmpty(id) || isEmptyGuid(id) ? null : referTo(entityAddress(modelName, id));
}

function writeDecimal(value: unknown): unknown {
  // Text passes unchanged. NaN and the infinities have no decimal form and become null.
  if (typeof value !== "number") return value ?? null;
  return Number.isFinite(value) ? numberToString(value) : null;
}

export function writeMoment(type: ColumnType, value: unknown): unknown {
  if (isEmpty(value)) return null;
  // What isn't a date, such as text already written for the server, passes as it is.
  return isDate(value) ? writeODataDate(value, type, applicationUtils.useUTC()) : value;
}
