import { platform } from "#core/platform/platform";
import { ColumnTypes } from "#core/vocabulary/enums";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { DBExecutor } from "../executor";
import { encodeColumnName, encodeName } from "../sql/names";

/** What was asked for since the start. */
const asked = new Set<string>();

/**
 * Has the database keep the records of a model in the order of a query. Else it would sort all of them for each page that a
 * long list reads.
 */
export function keepOrder({ modelName, orderByColumns }: QueryConfig): void {
  const model = modelName ? modelUtils.getClass(modelName) : undefined;
  const name = orderByColumns[0]?.column ?? "";
  const column = model?.ColumnConfigs.get(name);
  if (!modelName || !column || modelUtils.isLookupColumn(column) || column.columnType === ColumnTypes.decimal) return;
  const index = `QVOrder${modelName}${name}`;
  // Where texts have no order of their own, the index that finds a record by its name does.
  if (asked.has(index) || (!platform.isAndroid && name === model?.PrimaryDisplayColumnName)) return;
  asked.add(index);
  const kept = `${encodeColumnName(name, column, true)}${platform.isAndroid ? " COLLATE UNICODE" : ""}`;
  const sql = `CREATE INDEX IF NOT EXISTS ${encodeName(index)} ON ${encodeName(modelName)}(${kept})`;
  // Without it the list is only slower.
  DBExecutor.executeSql({ sqls: [sql], isCancelable: false, disableLog: true, failure: () => {} });
}
