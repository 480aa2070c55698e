import { genGuid } from "#core/values/guid";
import { FilterFunctions, type LogAction, LogActions, QueryConflictResolutionStrategies } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { findDescribed, systemModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { rowConverter } from "#database/proxy/rowConverter";
import { readRows, runSqls } from "#database/runSqls";
import { DeleteBuilder } from "#database/sql/deleteBuilder";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { idSql, idsSql } from "#database/sql/literals";
import { type ColumnMap, SelectBuilder } from "#database/sql/selectBuilder";
import { UpdateBuilder } from "#database/sql/updateBuilder";
import { isEmpty } from "#toolkit/objects";
import { LogManager, type LogRecord } from "../changeLog/logManager";
import { presentSql } from "../changeLog/neededRecords";
import type { Sending } from "../changeLog/sentChanges";
import { slices } from "../slices";
import { readRecordsOf } from "./changedRecords";

/** What of the application's structure decides in which order changes are sent. */
export interface ExportOrder {
  /** The models that there are. */
  models?: readonly string[] | null;
  modelTopologicalOrder?: readonly string[] | null;
  modelLoops?: readonly (readonly string[])[] | null;
}

const { SysMobileLog: model } = systemModels;
const modelName = model.getName();

const columns = [
  "Id",
  "ModelName",
  "RecordId",
  "RecordPrimaryDisplayValue",
  "Action",
  "ColumnNames",
  "ActionDateTime",
  "IsSplit",
];
/** What of a change can become another when it is divided. */
const divisible = ["ColumnNames", "IsSplit"];

/**
 * Answers the changes in the order in which the server is to hear of them. The change log tells the same afterwards: some are
 * divided, and some were overtaken. What is logged from now on waits for the next time. Where records are given, only theirs
 * are meant.
 */
export async function takeChanges(
  order: ExportOrder | null | undefined,
  recordIds?: readonly string[],
): Promise<LogRecord[]> {
  const logRecords = await readLog(recordIds);
  const { modelTopologicalOrder: topologicalOrder, modelLoops: loops } = order ?? {};
  const before = new Map(logRecords.map((record) => [record.getId() as string, contentOf(record)]));
  const current = logRecords.filter(keepKnownColumns);
  const divided = LogManager.create({ logRecords: current, topologicalOrder, loops }).organize();
  const organized = await withoutEmpty(divided, (record) => !before.has(record.getId() as string));
  const sqls = organized.flatMap((record) => {
    const id = record.getId() as string;
    const content = before.get(id);
    before.delete(id);
    if (content === contentOf(record)) return [];
    if (content === undefined)
      return [InsertBuilder.build({ model, queryConfig: queryFor(model.getColumnNames()), record })];
    const filter = model.createPrimaryColumnFilter(id);
    return [UpdateBuilder.build({ model, queryConfig: queryFor(divisible), record, filter })];
  });
  const overtaken = logRecords.filter((record) => before.has(record.getId() as string));
  await runSqls([...overtakingSqls(overtaken), ...sqls]);
  return organized;
}

/**
 * What was made and deleted here alone concerns nobody, unless the other page has begun to send it meanwhile: then the next
 * export tells the server of its end.
 */
function overtakingSqls(changes: readonly LogRecord[]): string[] {
  const isNew = (change: LogRecord) => change.get("Action") === LogActions.Create && change.get("IsSplit") !== true;
  const made = changes.filter(isNew).map((change) => change.getId());
  const sqls = erasingSqls(changes.map((change) => change.getId() as string));
  if (made.length === 0) return sqls;
  const taken = `SELECT [RecordId] FROM [SysMobileLog] WHERE [IsSplit] = 1 AND [Id] IN (${idsSql(made)})`;
  return sqls.map((sql) => `${sql} AND [RecordId] NOT IN (${taken})`);
}

/** Takes out of a change the columns that its model has no more; answers whether anything is left to be told. */
function keepKnownColumns(change: LogRecord): boolean {
  const model = findDescribed(change.get("ModelName") as string);
  const names = change.getLogColumnNames();
  const known = model ? names.filter((name) => model.hasColumn(name)) : names;
  if (known.length === names.length) return true;
  change.set("ColumnNames", known as unknown as string);
  // A change that names no column is one of all, which is right for a new record alone.
  return known.length > 0 || change.get("Action") === LogActions.Create;
}

/** So many records are looked at together. */
const recordsAtOnce = 1000;

/**
 * The lookups of a new record follow in a piece of their own, which may reach the server much later than the record. What is
 * empty here somebody may have filled there by then, so pieces tell only of what isn't.
 */
async function withoutEmpty(changes: LogRecord[], isPiece: (change: LogRecord) => boolean): Promise<LogRecord[]> {
  const pieces = changes.filter(isPiece);
  const empty = new Set<LogRecord>();
  for (const group of slices(pieces, recordsAtOnce)) {
    const recordOf = await readRecordsOf(group);
    for (const piece of group) {
      const record = recordOf(piece);
      if (!record) continue;
      const filled = piece.getLogColumnNames().filter((name) => !isEmpty(record.get(name)));
      if (filled.length === 0) empty.add(piece);
      else piece.set("ColumnNames", filled as unknown as string);
    }
  }
  return changes.filter((change) => !empty.has(change));
}

const queryFor = (columns: readonly string[]) =>
  QueryConfig.create({
    modelName,
    columns: [...columns],
    isLogged: false,
    autoSetProxy: false,
    expandLookupColumns: false,
  });

const contentOf = (record: LogRecord) => `${record.get("IsSplit") === true} ${record.get("ColumnNames") || ""}`;

/** The changes in the order in which they were logged. Their times may tell another one: somebody can set the device's clock. */
async function readLog(recordIds?: readonly string[]): Promise<LogRecord[]> {
  const queryConfig = queryFor(columns);
  const columnMap: ColumnMap = new Map();
  const filter = recordIds ? isOneOf("RecordId", recordIds) : null;
  const rows = await readRows(`${SelectBuilder.build({ model, queryConfig, filter, columnMap })} ORDER BY [rowid]`);
  return rows.map((row) => {
    const record = rowConverter.convert(row, queryConfig, columnMap) as LogRecord;
    record.commit();
    return record;
  });
}

/** The server has these changes, or never will. Other statements may belong to that, which come first. */
export function forgetChanges(logRecords: readonly LogRecord[], before: readonly string[] = []) {
  return runSqls([...before, ...erasingSqls(logRecords.map((row) => row.getId() as string))]);
}

/** Which of these changes still wait for the server. */
export async function findLogged(ids: readonly string[]): Promise<ReadonlySet<string>> {
  const rows = await readRows(`SELECT [Id] FROM [SysMobileLog] WHERE [Id] IN (${idsSql(ids)})`);
  return new Set(rows.map(({ Id }) => Id));
}

export async function isLogged(logRecord: LogRecord): Promise<boolean> {
  return (await findLogged([logRecord.getId() as string])).size > 0;
}

/** A statement has a greatest length. */
const idsPerStatement = 5000;

const erasingSqls = (ids: readonly string[]) =>
  slices(ids, idsPerStatement).map((group) => DeleteBuilder.build({ model, filter: isOneOf("Id", group) }));

const isOneOf = (property: string, ids: readonly string[]) =>
  Filter.create({ property, funcType: FilterFunctions.In, funcArgs: [...ids] });

/**
 * The server has these changes, and they leave the log. One that a request of the other page may overtake stays until the next
 * export. Answers the records of which the other page has told the server meanwhile: whatever was heard last, the log says once
 * more how they are.
 */
export async function settleChanges(logRecords: readonly LogRecord[], sending: Sending): Promise<readonly string[]> {
  if (logRecords.length === 0) return [];
  const crossings = await sending.findCrossings(logRecords);
  const crossingOf = (change: LogRecord) => crossings.get(change.get("RecordId"));
  // The server makes a record only once.
  const stays = (change: LogRecord) =>
    crossingOf(change)?.isOnItsWay === true && change.get("Action") !== LogActions.Create;
  const crossed = logRecords.filter((change) => crossingOf(change)?.sent);
  const [left, settled] = [logRecords.filter(stays), logRecords.filter((change) => !stays(change))];
  await runSqls([
    ...sending.settlingSqls(logRecords),
    ...erasingSqls(settled.map((change) => change.getId() as string)),
    ...crossed.flatMap((change) => repeatingSqls(change, crossingOf(change)?.sent === LogActions.Delete)),
  ]);
  // Who hears of its answer last sends them again, or the two would meet for ever.
  const isLast = (change: LogRecord) => crossingOf(change)?.isOnItsWay === false;
  const records = crossed.filter(isLast).map((change) => change.get("RecordId") as string);
  return left.length > 0 ? [...records, ...(await sending.findLeftByBoth(left))] : records;
}

/** Puts into the log again what is so by now: the columns of a change, or that there is such a record, or none. */
function repeatingSqls(change: LogRecord, isErasedElsewhere: boolean): string[] {
  const { Create, Update, Delete } = LogActions;
  const action = change.get("Action");
  if (action === Update) return [loggingSql(change, "1")];
  // Whichever came last, the server knows the same.
  if ((action === Delete) === isErasedElsewhere) return [];
  const id = idSql(change.get("RecordId"));
  const isHere = `${id} IN (${presentSql(change.get("ModelName") as string)})`;
  const log = (Action: LogAction, condition: string) => {
    const repeated = change.clone();
    repeated.set("Id", genGuid());
    repeated.set("Action", Action);
    repeated.set("ColumnNames", "");
    repeated.set("IsSplit", true);
    return loggingSql(repeated, condition);
  };
  return [log(Create, isHere), log(Delete, `NOT ${isHere}`)];
}

function loggingSql(record: LogRecord, condition: string): string {
  const queryConfig = queryFor(model.getColumnNames());
  queryConfig.insertConflictResolutionStrategy = QueryConflictResolutionStrategies.Ignore;
  return InsertBuilder.buildRows({ model, queryConfig, records: [record], condition: () => condition });
}
