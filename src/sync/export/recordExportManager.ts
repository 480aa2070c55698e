import { LogActions, Proxies, SystemColumnName } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import type { LogRecord } from "../changeLog/logManager";

interface RecordExport extends Answers {
  logRecord: LogRecord;
  record: BaseModel;
}

/** The columns of a change; of one that names none, all of the model. */
export function changedColumns(logRecord: LogRecord, record: BaseModel): string[] {
  const names = logRecord.getLogColumnNames();
  return names.length > 0 ? names : record.self.getColumnNames();
}

/** What the server is to be told of a record. It stamps records by itself, and files travel apart. */
export function exportQuery(logRecord: LogRecord, record: BaseModel): QueryConfig {
  const { CreatedOn, ModifiedOn } = SystemColumnName;
  const isSent = (name: string) =>
    name !== CreatedOn && name !== ModifiedOn && !modelUtils.isBinaryColumn(record.self, name);
  const columns = changedColumns(logRecord, record).filter(isSent);
  return QueryConfig.create({ modelName: record.modelName, columns, autoSetProxy: false, suspendModelEvents: true });
}

/** The server is told of these columns, though for the device nothing in them has changed since. */
export function markChanged(record: BaseModel, columns: readonly string[]): void {
  for (const name of columns) record.markModified(name);
}

/** Sends one change to the server, without the record's files. */
@published("Quovane.Sync.RecordExportManager")
export class RecordExportManager extends Base {
  static export(config: RecordExport): void {
    this.create().export(config);
  }

  export({ logRecord, record, ...answers }: RecordExport): void {
    answer(answers, async () => {
      const action = logRecord.get("Action");
      const queryConfig = exportQuery(logRecord, record);
      markChanged(record, queryConfig.columns);
      record.setProxy(Proxies.OData);
      if (action === LogActions.Delete) {
        queryConfig.isBatch = true;
        await promised((erased) => record.erase({ queryConfig, isCancelable: false, ...erased }));
      } else if (queryConfig.columns.length > 0) {
        record.phantom = action === LogActions.Create;
        await promised((saved) => record.save({ queryConfig, isCancelable: false, ...saved }));
      }
      return [];
    });
  }
}
