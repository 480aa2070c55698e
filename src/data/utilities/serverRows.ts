import { isMomentType } from "#core/dates/formats";
import { parseDateValue } from "#core/dates/isoDates";
import type { Exception } from "#core/failures/exception";
import { isGuid } from "#core/values/guid";
import { ProxyType, SystemColumnName } from "#core/vocabulary/enums";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { modelUtils } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { isDate } from "#toolkit/objects";

const { CreatedBy, CreatedOn, ModifiedBy, ModifiedOn } = SystemColumnName;

type Row = Record<string, unknown>;

/** A record to write, with what of it. */
export interface Change {
  record: BaseModel;
  queryConfig: QueryConfig;
  isCancelable?: boolean | undefined;
}

export interface RowsConfig {
  model: BaseModelClass;
  /** By key, as `getRecords` and `getRows` give them. */
  records: Map<string, BaseModel>;
  rows: Map<string, Row>;
  isSystemModel?: boolean | undefined;
  isCancelable?: boolean | undefined;
}

export interface UpdateModelDataConfig extends Omit<RowsConfig, "model" | "records" | "rows"> {
  model: BaseModelClass | string;
  /** The local records. */
  records: readonly BaseModel[];
  /** The rows as the server has them. */
  rows: readonly Row[];
  /** Whether local records that the server doesn't have are erased. */
  shouldErase?: boolean;
  success?: (() => void) | null;
  /** Called for each write that fails. */
  failure?: ((exception: Exception) => void) | null;
  /** Called for each write that was cancelled. */
  cancelled?: (() => void) | null;
  scope?: unknown;
}

interface WritesConfig {
  changes: readonly Change[];
  success: () => void;
  failure: (exception: Exception) => void;
  cancelled: () => void;
}

/** Makes the local records of a model equal to rows of the server. */
export class ServerRows extends Base {
  updateModelData(config: UpdateModelDataConfig): void {
    const { isSystemModel, isCancelable, scope } = config;
    const model = typeof config.model === "string" ? modelUtils.getClass(config.model) : config.model;
    if (!model) throw new TypeError(`There is no model "${config.model}"`);
    const key = model.PrimaryColumnName ?? "Id";
    const records = this.getRecords(config.records, key);
    const rows = this.getRows(config.rows, key);
    const all = { model, records, rows, isSystemModel, isCancelable };
    const modified = this.processNewRows(all);
    const removed = config.shouldErase ? this.processNewRowsForErase(all) : [];
    // Online, too: the server has these rows already.
    for (const { record } of [...modified, ...removed]) record.setProxyType(ProxyType.Offline);
    let left = modified.length + removed.length;
    const finish = () => run(config.success, scope, []);
    if (left === 0) {
      finish();
      return;
    }
    const success = () => {
      if (--left === 0) finish();
    };
    const failure = (exception: Exception) => run(config.failure, scope, [exception]);
    const answers = { success, failure, cancelled: () => run(config.cancelled, scope, []) };
    this.modifyRecords({ changes: modified, ...answers });
    this.removeRecords({ changes: removed, ...answers });
  }

  getRecords(records: readonly BaseModel[], keyColumnName: string): Map<string, BaseModel> {
    return new Map(records.map((record) => [keyText(record.get(keyColumnName)), record]));
  }

  getRows(rows: readonly Row[], keyColumnName: string): Map<string, Row> {
    return new Map(rows.map((row) => [keyText(row[keyColumnName]), row]));
  }

  /** What has to be written for the rows: new ones whole, of the others the columns that differ. */
  processNewRows(config: RowsConfig): Change[] {
    return [...config.rows].flatMap(([key, row]) => {
      const record = config.records.get(key);
      const change = record
        ? this.getModifyingRecordForExistingRecord({ ...config, record, row })
        : this.getModifyingRecordForNonExistingRecord({ ...config, row });
      return change ?? [];
    });
  }

  /** The local records that have no row. */
  processNewRowsForErase({ model, records, rows, isSystemModel, isCancelable }: RowsConfig): Change[] {
    const gone = [...records].filter(([key]) => !rows.has(key));
    return gone.map(([, record]) => {
      const queryConfig = QueryConfig.create({ modelName: model.getName(), isBatch: true, isLogged: !isSystemModel });
      return { record, queryConfig, isCancelable };
    });
  }

  getModifyingRecordForExistingRecord(config: RowsConfig & { record: BaseModel; row: Row }): Change | null {
    const { model, record, row } = config;
    const key = model.PrimaryColumnName ?? "Id";
    const columns = Object.keys(row).filter((name) => {
      if (!model.hasColumn(name)) return false;
      const value = rowValue(model, name, row[name]);
      const convert = model.getConverter(name);
      return textOf(record.get(name)) !== textOf(convert ? convert(value, record) : value);
    });
    if (columns.length === 0) return null;
    const modifying = model.create({ [key]: row[key] }) as BaseModel;
    modifying.commit();
    for (const name of columns) {
      const value = rowValue(model, name, row[name]);
      // Filters find a lookup without a record by its having no value.
      const empty = modelUtils.isLookupModelColumn(model, name) ? null : "";
      modifying.set(name, textOf(value) === "" ? empty : value);
    }
    for (const name of columns) modifying.markModified(name);
    return { record: modifying, queryConfig: queryFor(config, columns), isCancelable: config.isCancelable };
  }

  getModifyingRecordForNonExistingRecord(config: RowsConfig & { row: Row }): Change {
    const { model, row } = config;
    const values = Object.entries(row).map(([name, value]) => [name, rowValue(model, name, value)]);
    const record = model.create(Object.fromEntries(values)) as BaseModel;
    return { record, queryConfig: queryFor(config, model.getColumnNames()), isCancelable: config.isCancelable };
  }

  modifyRecords({ changes, ...answers }: WritesConfig): void {
    for (const { record, ...config } of changes) record.save({ ...config, ...answers });
  }

  removeRecords({ changes, ...answers }: WritesConfig): void {
    for (const { record, ...config } of changes) record.erase({ ...config, ...answers });
  }
}

function queryFor({ model, row, isSystemModel }: RowsConfig & { row: Row }, columns: string[]): QueryConfig {
  return QueryConfig.create({
    modelName: model.getName(),
    columns,
    isLogged: !isSystemModel,
    suspendModelEvents: true,
    // Who changed the row on the server, and when, isn't replaced by who synchronizes it.
    updateSysColumns: ![CreatedBy, CreatedOn, ModifiedBy, ModifiedOn].some((name) => name in row),
  });
}

/** Keys that are GUIDs are the same in any case. */
function keyText(key: unknown): string {
  const text = textOf(key);
  return isGuid(text) ? text.toLowerCase() : text;
}

/** Both sides of a comparison as text; whatever is empty reads as the empty text. */
function textOf(value: unknown): string {
  if (value === null || value === undefined) return "";
  if (isDate(value)) return String(value.getTime());
  return String(isRecord(value) ? value.getPrimaryColumnValue() : value);
}

/** A row's value as a record takes it: the server writes dates as ISO texts. */
function rowValue(model: BaseModelClass, name: string, value: unknown): unknown {
  const type = model.ColumnConfigs.get(name)?.columnType;
  return isMomentType(type) && typeof value === "string" ? (parseDateValue(value) ?? value) : value;
}
