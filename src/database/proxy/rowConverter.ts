import { readSqlDate } from "#core/dates/travel";
import { logger } from "#core/log/logger";
import { GUID_EMPTY } from "#core/values/guid";
import { ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { toAbsoluteUrl } from "#device/files/filePaths";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { Row } from "../engine/batch";
import { isModelRecord } from "../sql/literals";
import { classOf, columnOf } from "../sql/models";
import type { ColumnMap, LookupAliases } from "../sql/selectBuilder";

/** Turns rows of the local database into records. */
class SqlDataToRecordConverter extends Base {
  /** Dates and times are what the clock showed, date-times are moments. */
  convertDateValue(
    value: unknown,
    type: typeof ColumnTypes.date | typeof ColumnTypes.time = ColumnTypes.date,
  ): Date | null {
    return value ? readSqlDate(String(value), type) : null;
  }

  convertDateTimeValue(value: unknown): Date | null {
    return value ? readSqlDate(String(value), ColumnTypes.datetime) : null;
  }

  convertNumericValue(value: unknown): number | null {
    const number = Number.parseFloat(String(value));
    return Number.isNaN(number) ? null : number;
  }

  /** The address of a file on the web, or its place on the device. */
  convertBinaryValue(value: unknown): unknown {
    if (!value) return value;
    const path = decode(String(value));
    return /^https?:/i.test(path) ? path : toAbsoluteUrl(path);
  }

  convertBoolValue(value: unknown): boolean {
    return value !== 0 && value !== "0" && Boolean(value);
  }

  getConvertedSimpleColumnValue(value: unknown, column: ColumnConfig): unknown {
    switch (column.columnType) {
      case ColumnTypes.date:
      case ColumnTypes.time:
        return this.convertDateValue(value, column.columnType);
      case ColumnTypes.datetime:
        return this.convertDateTimeValue(value);
      case ColumnTypes.number:
      case ColumnTypes.decimal:
        return this.convertNumericValue(value);
      case ColumnTypes.bool:
        return this.convertBoolValue(value);
      case ColumnTypes.image:
      case ColumnTypes.binary:
        return this.convertBinaryValue(value);
      default:
        return value;
    }
  }

  /**
   * The record to which a lookup refers; one whose row isn't in the local database says so. Of a model that isn't defined
   * there is only the identifier.
   */
  getConvertedLookupColumnValue(
    data: Row,
    aliases: LookupAliases,
    column: ColumnConfig,
    record: BaseModel,
    name: string,
  ): unknown {
    const id = data[aliases.IdInParent];
    if (!id) return null;
    const model = column.modelName && modelUtils.getClass(column.modelName);
    if (!model) return id;
    const { PrimaryColumnName: key, PrimaryDisplayColumnName: display } = model;
    const present = record.get(name);
    const lookup = isModelRecord(present) ? (present as BaseModel) : newRecord(model, id);
    lookup.set(key ?? "", id);
    const joinedId = key && aliases[key];
    if (!joinedId || !data[joinedId]) lookup.isNotSync = true;
    else if (display && aliases[display]) lookup.set(display, data[aliases[display]]);
    return lookup;
  }

  doProcessColumn(
    data: Row,
    alias: string | LookupAliases,
    column: ColumnConfig,
    record: BaseModel,
    name: string,
  ): void {
    const value =
      typeof alias === "object"
        ? this.getConvertedLookupColumnValue(data, alias, column, record, name)
        : this.getConvertedSimpleColumnValue(data[alias], column);
    record.set(name, value);
  }

  processColumn(data: Row, path: string, columnMap: ColumnMap, record: BaseModel): void {
    this.doProcessColumn(data, aliasOf(columnMap, path), columnOf(record.self, path), record, path);
  }

  /** Rebuilds the records on the way of a lookup path, and sets the last column in the last of them. */
  processSubColumn(data: Row, path: string, columnMap: ColumnMap, record: BaseModel): void {
    const names = modelUtils.getLookupPathColumns(path);
    const last = names.pop() as string;
    let walked = "";
    let current = record;
    for (const name of names) {
      walked = walked ? `${walked}.${name}` : name;
      let next = current.get(name);
      if (!isModelRecord(next)) {
        const model = classOf(columnOf(current.self, name).modelName);
        const alias = aliasOf(columnMap, `${walked}.${model.PrimaryColumnName}`);
        next = newRecord(model, data[alias as string] || GUID_EMPTY);
        current.set(name, next);
      }
      current = next as BaseModel;
    }
    this.doProcessColumn(data, aliasOf(columnMap, path), columnOf(current.self, last), current, last);
  }

  /** A new record with what the row holds; its user commits it. */
  convert(data: Row, queryConfig: QueryConfig, columnMap: ColumnMap): BaseModel {
    const model = classOf(queryConfig.modelName);
    const keyAlias = columnMap.get(model.PrimaryColumnName ?? "");
    const record = newRecord(model, typeof keyAlias === "string" ? data[keyAlias] : undefined);
    for (const path of queryConfig.columns) {
      if (modelUtils.isOppositeReferenceColumn(path)) {
        logger.warn(`Can't convert value into record column for opposite reference column: ${path}`);
      } else if (modelUtils.isLookupSubColumn(path)) this.processSubColumn(data, path, columnMap, record);
      else this.processColumn(data, path, columnMap, record);
    }
    return record;
  }
}

export const rowConverter = singleton(SqlDataToRecordConverter, "Quovane.Sql.SqlDataToRecordConverter");

/** Knowing the identifier saves a record from making one. */
function newRecord(model: BaseModelClass, id: unknown): BaseModel {
  return model.create(id ? { [model.PrimaryColumnName ?? ""]: id } : {}) as BaseModel;
}

function aliasOf(columnMap: ColumnMap, path: string): string | LookupAliases {
  return columnMap.get(path) ?? "";
}

/** What was stored without encoding reads as it is. */
function decode(text: string): string {
  try {
    return decodeURIComponent(text);
  } catch {
    return text;
  }
}
