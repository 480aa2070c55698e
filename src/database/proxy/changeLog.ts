import { genGuid } from "#core/values/guid";
import { ColumnTypes, type LogAction } from "#core/vocabulary/enums";
import { systemModels } from "#data/models/systemModels";
import { sqlValues } from "../sql/literals";
import { encodeName } from "../sql/names";
import { writtenColumns } from "../sql/writtenColumns";

/** What happened to a record, as the change log keeps it for the server. */
export interface LogEntry {
  ModelName: string;
  RecordId: unknown;
  RecordPrimaryDisplayValue: unknown;
  Action: LogAction;
  /** The written columns, joined by commas. */
  ColumnNames: string;
}

const { string, guid, datetime } = ColumnTypes;
let head: string | undefined;

/**
 * The statement that adds an entry; it belongs into the transaction of the write that it describes. There is one for each
 * record written, so its row is put together by hand, in the order of the table.
 */
export function buildLogSql(entry: LogEntry, moment: Date): string {
  const model = systemModels.SysMobileLog;
  head ??= `INSERT INTO ${encodeName(model.getName())} (${writtenColumns(model, model.getColumnNames()).names}) VALUES (`;
  const now = sqlValues.convert(moment, datetime);
  const values = [
    `${head}'${genGuid()}'`,
    "NULL",
    now,
    "NULL",
    now,
    sqlValues.convert(entry.ModelName, string),
    sqlValues.convert(entry.RecordId, guid),
    sqlValues.convert(entry.RecordPrimaryDisplayValue, string),
    `'${entry.Action}'`,
    sqlValues.convert(entry.ColumnNames, string),
    now,
    "0)",
  ];
  return values.join(", ");
}
