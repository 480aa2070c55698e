import { type Exception, SqlException } from "#core/failures/exceptions";
import { genGuid } from "#core/values/guid";
import { ColumnTypes, type LogAction, LogActions } from "#core/vocabulary/enums";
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

/** The texts around what is an entry's own; they are the same for all records that are written alike. */
interface Frame extends Pick<LogEntry, "ModelName" | "Action" | "ColumnNames"> {
  readonly moment: Date;
  readonly start: string;
  readonly middle: string;
  readonly end: string;
}

let frame: Frame | undefined;

function frameOf({ ModelName, Action, ColumnNames }: LogEntry, moment: Date): Frame {
  const isKnown =
    frame?.moment === moment &&
    frame.ModelName === ModelName &&
    frame.Action === Action &&
    frame.ColumnNames === ColumnNames;
  if (frame && isKnown) return frame;
  const model = systemModels.SysMobileLog;
  const now = sqlValues.convert(moment, datetime);
  // A change to a record that is no longer there is none: its entry goes without an identifier, which fails it all.
  const [when, end] = Action === LogActions.Update ? ["CASE WHEN changes() > 0 THEN ", " END"] : ["", ""];
  frame = {
    ...{ ModelName, Action, ColumnNames, moment },
    start: `INSERT INTO ${encodeName(model.getName())} (${writtenColumns(model, model.getColumnNames()).names}) VALUES (${when}'`,
    middle: `'${end}, NULL, ${now}, NULL, ${now}, ${sqlValues.convert(ModelName, string)}, `,
    end: `, '${Action}', ${sqlValues.convert(ColumnNames, string)}, ${now}, 0)`,
  };
  return frame;
}

/** The statement that adds nothing where a query finds a record, and else an entry that fails the transaction. */
export function buildPresenceSql(select: string): string {
  return `INSERT INTO ${encodeName(systemModels.SysMobileLog.getName())} ([Id]) SELECT NULL WHERE NOT EXISTS (${select})`;
}

/** Whether a transaction failed for an entry that describes nothing. */
export function isMissingRecord(exception: Exception): boolean {
  return exception instanceof SqlException && exception.message?.includes("SysMobileLog.Id") === true;
}

/**
 * The statement that adds an entry; in the transaction it follows the statement of the write that it describes. There is one
 * for each record written, so its row is put together by hand, in the order of the table.
 */
export function buildLogSql(entry: LogEntry, moment: Date): string {
  const { start, middle, end } = frameOf(entry, moment);
  const id = sqlValues.convert(entry.RecordId, guid);
  const name = sqlValues.convert(entry.RecordPrimaryDisplayValue, string);
  return [start, genGuid(), middle, id, ", ", name, end].join("");
}
