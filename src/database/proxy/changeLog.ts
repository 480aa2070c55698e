import type { LogAction } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { environment } from "#toolkit/environment";
import { InsertBuilder } from "../sql/insertBuilder";

/** What happened to a record, as the change log keeps it for the server. */
export interface LogEntry {
  ModelName: string;
  RecordId: unknown;
  RecordPrimaryDisplayValue: unknown;
  Action: LogAction;
  /** The written columns, joined by commas. */
  ColumnNames: string;
}

/** The statement that adds an entry; it belongs into the transaction of the write that it describes. */
export function buildLogSql(entry: LogEntry): string {
  const model = systemModels.SysMobileLog;
  const record = model.create({ ...entry, ActionDateTime: new Date(environment.now()), IsSplit: false }) as BaseModel;
  const queryConfig = QueryConfig.create({ modelName: model.getName(), columns: model.getColumnNames() });
  return InsertBuilder.build({ model, queryConfig, record });
}
