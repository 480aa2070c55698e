import { readSqlDate } from "#core/dates/travel";
import { logger } from "#core/log/logger";
import { GUID_EMPTY } from "#core/values/guid";
import { ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { toAbsoluteUrl } from "#device/files/filePaths";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { decodeText } from "#toolkit/text/decode";
import type { Row } from "../engine/batch";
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
    const path = decodeText(String(value));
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
      case ColumnTypes.string:
      case ColumnTypes.guid:
      case ColumnTypes.lookup:
        break;
      default:
        column.columnType satisfies never;
    }
    return value;
  }

  /**
   * The record to which a lookup refers, made or, where a path has made it already, completed; one whose row isn't in the
   * local database says so. Of a model that isn't defined there is only the identifier.
   */
  getConvertedLookupColumnValue(data: Row, aliases: LookupAliases, column: ColumnConfig, present?: unknown): unknown {
    const id = data[aliases.IdInParent];
    if (!id) return null;
    const model = column.modelName && modelUtils.getClass(column.modelName);
    if (!model) return id;
    const { PrimaryColumnName: key, PrimaryDisplayColumnName: display } = model;
    const joinedId = key && aliases[key];
    const isSync = joinedId && data[joinedId];
    const values: Row = { [key ?? ""]: id };
    if (isSync && display && aliases[display]) values[display] = data[aliases[display]];
    if (!isRecord(present)) {
      const lookup = model.create(values) as BaseModel;
      if (!isSync) lookup.isNotSync = true;
      return lookup;
    }
    const lookup = present as BaseModel;
    // A key that is a lookup itself may hold its record already.
    if (key && lookup.getLookupPrimaryColumnValue(key) === id) delete values[key];
    for (const name of Object.keys(values)) lookup.set(name, values[name]);
    lookup.isNotSync = !isSync;
    return lookup;
  }

  doProcessColumn(data: Row, alias: Alias, column: ColumnConfig, present?: unknown): unknown {
    return typeof alias === "object"
      ? this.getConvertedLookupColumnValue(data, alias, column, present)
      : this.getConvertedSimpleColumnValue(data[alias], column);
  }

  processColumn(data: Row, { path, alias, column }: ReadColumn, record: BaseModel): void {
    record.set(path, this.doProcessColumn(data, alias, column as ColumnConfig, record.get(path)));
  }

  /**
   * Rebuilds the records on the way of a lookup path, and sets the last column in the last of them. A lookup that was asked
   * for and is empty stays so.
   */
  processSubColumn(data: Row, { path, alias }: ReadColumn, columnMap: ColumnMap, record: BaseModel): void {
    const names = modelUtils.getLookupPathColumns(path);
    const last = names.pop() as string;
    let walked = "";
    let current = record;
    for (const name of names) {
      walked = walked ? `${walked}.${name}` : name;
      let next = current.get(name);
      if (!isRecord(next)) {
        const model = classOf(columnOf(current.self, name).modelName);
        const id = data[columnMap.get(`${walked}.${model.PrimaryColumnName}`) as string];
        if (!id && !next && columnMap.has(walked)) return;
        next = model.create({ [model.PrimaryColumnName ?? ""]: id || next || GUID_EMPTY });
        current.set(name, next);
      }
      current = next as BaseModel;
    }
    // Of a record that isn't here the identifier is known all the same.
    if (current.isNotSync && last === current.self.PrimaryColumnName) return;
    current.set(last, this.doProcessColumn(data, alias, columnOf(current.self, last), current.get(last)));
  }

  /** A new record with what the row holds; its user commits it. */
  convert(data: Row, queryConfig: QueryConfig, columnMap: ColumnMap): BaseModel {
    const { model, columns, hasPaths } = planOf(queryConfig, columnMap);
    if (!hasPaths) {
      const values: Row = {};
      for (const { path, alias, column } of columns) {
        values[path] = this.doProcessColumn(data, alias, column as ColumnConfig);
      }
      return model.create(values) as BaseModel;
    }
    const record = model.create() as BaseModel;
    for (const read of columns) {
      if (read.column) this.processColumn(data, read, record);
      else if (modelUtils.isOppositeReferenceColumn(read.path)) {
        logger.warn(`Can't convert value into record column for opposite reference column: ${read.path}`);
      } else this.processSubColumn(data, read, columnMap, record);
    }
    return record;
  }
}

type Alias = string | LookupAliases;

interface ReadColumn {
  readonly path: string;
  readonly alias: Alias;
  /** Only of the model's own columns, not of paths. */
  readonly column?: ColumnConfig;
}

interface Plan {
  readonly model: BaseModelClass;
  readonly columns: readonly ReadColumn[];
  readonly hasPaths: boolean;
}

const plans = new WeakMap<ColumnMap, Plan>();

/** What is the same for all rows of a result. */
function planOf({ modelName, columns }: QueryConfig, columnMap: ColumnMap): Plan {
  const known = plans.get(columnMap);
  if (known?.columns.length === columns.length) return known;
  const model = classOf(modelName);
  const read = columns.map((path): ReadColumn => {
    const alias = columnMap.get(path) ?? "";
    const isPath = modelUtils.isOppositeReferenceColumn(path) || modelUtils.isLookupSubColumn(path);
    return isPath ? { path, alias } : { path, alias, column: columnOf(model, path) };
  });
  const plan = { model, columns: read, hasPaths: read.some(({ column }) => !column) };
  plans.set(columnMap, plan);
  return plan;
}

export const rowConverter = singleton(SqlDataToRecordConverter, "Quovane.Sql.SqlDataToRecordConverter");
