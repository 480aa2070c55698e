import { FilterFunctions } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import type { Row } from "#database/executor";
import { rowConverter } from "#database/proxy/rowConverter";
import { readRows } from "#database/runSqls";
import { classOf, columnOf } from "#database/sql/models";
import { type ColumnMap, type LookupAliases, SelectBuilder } from "#database/sql/selectBuilder";
import type { LogRecord } from "../changeLog/logManager";

/**
 * Reads the records of changes as they are on the device by now, with one query for each model. What is gone from the device
 * isn't found.
 */
export async function readRecordsOf(
  changes: readonly LogRecord[],
): Promise<(change: LogRecord) => BaseModel | undefined> {
  const byModel = new Map<string, LogRecord[]>();
  for (const change of changes) {
    const modelName = change.get("ModelName") as string;
    const known = byModel.get(modelName);
    if (known) known.push(change);
    else byModel.set(modelName, [change]);
  }
  const records = new Map<string, Map<string, BaseModel>>();
  for (const [modelName, group] of byModel) records.set(modelName, await readGroup(modelName, group));
  return (change) =>
    records.get(change.get("ModelName") as string)?.get((change.get("RecordId") as string).toLowerCase());
}

/** By their identifiers in small letters. */
async function readGroup(modelName: string, changes: readonly LogRecord[]): Promise<Map<string, BaseModel>> {
  const model = classOf(modelName);
  const queryConfig = QueryConfig.create({
    modelName,
    columns: neededColumns(model, changes),
    expandLookupColumns: false,
  });
  const funcArgs = [...new Set(changes.map((change) => change.get("RecordId")))];
  const filter = Filter.create({ property: model.PrimaryColumnName, funcType: FilterFunctions.In, funcArgs });
  const columnMap: ColumnMap = new Map();
  const rows = await readRows(SelectBuilder.build({ model, queryConfig, filter, columnMap }));
  const columns = Array.from(columnMap, ([name, alias]) => ({ name, read: readerOf(columnOf(model, name), alias) }));
  const records = new Map<string, BaseModel>();
  for (const row of rows) {
    const values: Record<string, unknown> = {};
    for (const { name, read } of columns) values[name] = read(row);
    const record = model.create(values) as BaseModel;
    record.commit();
    records.set(String(record.getPrimaryColumnValue()).toLowerCase(), record);
  }
  return records;
}

function readerOf(column: ColumnConfig, alias: string | LookupAliases): (row: Row) => unknown {
  if (typeof alias === "string") return (row) => rowConverter.getConvertedSimpleColumnValue(row[alias], column);
  // Most refer to the same few, such as who has changed them: a record for each reference would take longer than all else.
  const known = new Map<unknown, unknown>();
  return (row) => {
    const id = row[alias.IdInParent];
    if (!known.has(id)) known.set(id, rowConverter.getConvertedLookupColumnValue(row, alias, column));
    return known.get(id);
  };
}

/** What has changed; and the names and references by which a refusal is understood. */
function neededColumns(model: BaseModelClass, changes: readonly LogRecord[]): string[] {
  const columns = model.getColumnNames();
  // Most have changed in the same columns.
  const kinds = new Map(changes.map((change) => [change.get("ColumnNames"), change]));
  const changed = Array.from(kinds.values(), (change) => change.getLogColumnNames());
  // A change that names no column is one of all.
  if (changed.some((names) => names.length === 0)) return columns;
  const needed = new Set([model.PrimaryColumnName, model.PrimaryDisplayColumnName, ...changed.flat()]);
  return columns.filter((name) => needed.has(name) || modelUtils.isLookupColumn(model.ColumnConfigs.get(name)));
}
