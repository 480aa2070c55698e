import { FilterFunctions, OrderTypes, Proxies } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { AllRecords } from "#data/stores/paging";
import { dbExecutor } from "#database/executor";
import { DeleteBuilder } from "#database/sql/deleteBuilder";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { promised } from "#toolkit/answer";
import { LogManager, type LogRecord } from "../changeLog/logManager";
import { readRecords } from "../loading/readRecords";

/** What of the application's structure decides in which order changes are sent. */
export interface ExportOrder {
  modelTopologicalOrder?: readonly string[] | null;
  modelLoops?: readonly (readonly string[])[] | null;
}

const { SysMobileLog: model } = systemModels;
const modelName = model.getName();

/** Puts the change log in the order in which the server is to hear of it; what is logged from now on waits for the next time. */
export async function takeChanges(order: ExportOrder | null | undefined): Promise<LogRecord[]> {
  const logRecords = await readLog();
  const { modelTopologicalOrder: topologicalOrder, modelLoops: loops } = order ?? {};
  const ids = logRecords.map((row) => row.getId() as string);
  const organized = LogManager.create({ logRecords, topologicalOrder, loops }).organize();
  const queryConfig = QueryConfig.create({ modelName, columns: model.getColumnNames(), isLogged: false });
  await write([...erasingSqls(ids), ...organized.map((record) => InsertBuilder.build({ model, queryConfig, record }))]);
  return organized;
}

async function readLog(): Promise<LogRecord[]> {
  const queryConfig = QueryConfig.create({
    ...{ modelName, columns: model.getColumnNames(), autoSetProxy: false, expandLookupColumns: false },
    orderByColumns: [{ column: "ActionDateTime", orderType: OrderTypes.ASC }],
  });
  const request = { queryConfig, proxy: Proxies.SQLite, pageSize: AllRecords, isCancelable: false };
  return (await readRecords(request)) as LogRecord[];
}

/** The server has these changes, or never will. */
export function forgetChanges(logRecords: readonly LogRecord[]): Promise<void> {
  return write(erasingSqls(logRecords.map((row) => row.getId() as string)));
}

/** Whether the server hasn't been told yet that there is such a record. */
export async function isCreateWaiting(recordId: string): Promise<boolean> {
  const filters = Filter.group([
    Filter.create({ property: "RecordId", value: recordId }),
    Filter.create({ property: "Action", value: "create" }),
  ]);
  const queryConfig = QueryConfig.create({ modelName, columns: ["Id"], autoSetProxy: false });
  return (
    (await readRecords({ queryConfig, filters, proxy: Proxies.SQLite, pageSize: 1, isCancelable: false })).length > 0
  );
}

/** A statement has a greatest length. */
const idsPerStatement = 5000;

function erasingSqls(ids: readonly string[]): string[] {
  const sqls: string[] = [];
  for (let start = 0; start < ids.length; start += idsPerStatement) {
    const funcArgs = ids.slice(start, start + idsPerStatement);
    const filter = Filter.create({ property: "Id", funcType: FilterFunctions.In, funcArgs });
    sqls.push(DeleteBuilder.build({ model, filter }));
  }
  return sqls;
}

async function write(sqls: readonly string[]): Promise<void> {
  if (sqls.length > 0) await promised((answers) => dbExecutor.executeSql({ sqls, isCancelable: false, ...answers }));
}
