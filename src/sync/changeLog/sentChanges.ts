import { constants } from "#core/vocabulary/constants";
import { ColumnTypes, type LogAction, LogActions } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import type { SavedAtServer } from "#data/services/modelCache";
import { readRows, runSql, runSqls } from "#database/runSqls";
import { idSql, idsSql, sqlValues } from "#database/sql/literals";
import { slices } from "../slices";

// What the user does can reach the server, and leave the change log, while the other page reads records or sends the same. So
// each export notes here what it sends. Whoever asks the server for records reads the moment first: what was sent since then
// counts more than the answer.

/** The number of the latest note at some time. */
export type SentMoment = number & { readonly counts?: "sent" };

const notes = "[SysMobileSentChange]";

/** One note for each record, page and state. Numbers only rise, also when notes have gone. */
const creatingSql = `CREATE TABLE IF NOT EXISTS ${notes} ([Number] INTEGER PRIMARY KEY AUTOINCREMENT, [ModelName] TEXT,
  [RecordId] TEXT, [Page] TEXT, [State] TEXT, [Action] TEXT, UNIQUE ([RecordId], [Page], [State]))`;

const notingSql = `INSERT OR REPLACE INTO ${notes} ([ModelName], [RecordId], [Page], [State], [Action])`;
const isOnItsWay = "[State] = 'on its way'";
/** Nobody has heard whether the server has made a record. What refuses to make it later on doesn't tell that either. */
const isUnheard = "[State] = 'unheard'";
const isSent = "[State] = 'sent'";

/** So many notes are written by one statement. */
const rowsAtOnce = 100;

const settings = { disableLog: true };
const ownPage = () => (constants.RunInSyncService ? "'background'" : "'main'");
const textOf = (value: unknown) => sqlValues.convert(value, ColumnTypes.string);

const makeNotes = () => runSqls([creatingSql], settings);
let areMade = false;

/** Either page may be the first that needs the notes. */
export async function readMoment(): Promise<SentMoment> {
  if (!areMade) await makeNotes();
  areMade = true;
  const read = () => runSql(`SELECT ifnull(max([Number]), 0) AS [Latest] FROM ${notes}`, settings);
  // The server may have sent another database since.
  const { rows } = await read().catch(() => makeNotes().then(read));
  return Number(rows.item(0).Latest);
}

/** The query of the identifiers of records that were sent since; the condition is one that the change log knows, too. */
export const sentSinceSql = (moment: SentMoment, condition: string) =>
  `SELECT [RecordId] FROM ${notes} WHERE [Number] > ${moment} AND ${isSent} AND ${condition}`;

/** Whether the server may have heard of changes that are still in the log, as far as a condition concerns them. */
export async function isAnyOnItsWay(condition: string): Promise<boolean> {
  const waiting = `SELECT [RecordId] FROM [SysMobileLog] WHERE ${condition}`;
  const sql = `SELECT 1 FROM ${notes} WHERE NOT ${isSent} AND ${condition} AND [RecordId] IN (${waiting}) LIMIT 1`;
  return (await runSql(sql, settings)).rows.length > 0;
}

/**
 * The user has taken back what was done to a record, and nothing of it waits any more. Who has some of it on its way finds a note,
 * as if another page had told the server meanwhile, and sends how the record is by then.
 */
export async function forgetTakenBack(modelName: string, recordId: string, isErased: boolean): Promise<void> {
  const action = isErased ? LogActions.Delete : LogActions.Update;
  const id = idSql(recordId);
  await runSqls([
    creatingSql,
    `${notingSql} VALUES (${textOf(modelName)}, ${id}, 'log', 'sent', ${textOf(action)})`,
    `DELETE FROM [SysMobileLog] WHERE [RecordId] = ${id}`,
  ]);
}

/**
 * The server has refused to make a record, and may have made it before without our hearing of it. Once it says that it has none,
 * nobody waits for that any more.
 */
export async function forgetUnheard(recordId: unknown, isAtServer: () => Promise<boolean>): Promise<void> {
  const sql = `SELECT [Number] FROM ${notes} WHERE ${isUnheard} AND [RecordId] = ${idSql(recordId)}`;
  const unheard = (await readRows(sql, settings)).map((note) => note.Number);
  if (unheard.length === 0 || (await isAtServer())) return;
  await runSqls([`DELETE FROM ${notes} WHERE [Number] IN (${unheard.join(", ")})`], settings);
}

/** A page or a script has told the server of these without the change log. */
export async function noteSaved(records: readonly SavedAtServer[]): Promise<void> {
  const rows = records.map(
    ({ modelName, id, action }) => `(${textOf(modelName)}, ${idSql(id)}, 'server', 'sent', ${textOf(action)})`,
  );
  await runSqls(
    [creatingSql, ...slices(rows, rowsAtOnce).map((rows) => `${notingSql} VALUES ${rows.join(", ")}`)],
    settings,
  );
}

type Change = Pick<BaseModel, "get" | "getId">;
const idsOf = (changes: readonly Change[]) => idsSql(changes.map((change) => change.getId()));
const recordsOf = (changes: readonly Change[]) => idsSql([...new Set(changes.map((change) => change.get("RecordId")))]);

/** What the other page does to a record at the same time. */
export interface Crossing {
  readonly isOnItsWay: boolean;
  /** What it has told the server since. */
  readonly sent: LogAction | null;
}

/** What one export notes of its changes, and what it finds of the other page's. */
export class Sending {
  private moment: SentMoment = 0;
  /** Requests of the other page for which a change has stayed in the log. */
  private readonly awaited = new Set<number>();

  /** What this page had on its way has ended, whatever became of it. */
  async begin(): Promise<void> {
    this.moment = await readMoment();
    await runSqls(givingUpSqls(`[Page] = ${ownPage()}`), settings);
  }

  /** From now on the other page's requests count that may cross those to come. */
  async renew(): Promise<void> {
    this.moment = await readMoment();
  }

  /** Stands before the records are read that are to be sent. Answers the changes that the other page hasn't settled meanwhile. */
  async announce<T extends Change>(changes: readonly T[]): Promise<readonly T[]> {
    if (changes.length === 0) return changes;
    const announcing = `${notingSql} SELECT [ModelName], [RecordId], ${ownPage()}, 'on its way', [Action] FROM [SysMobileLog]
      WHERE [Id] IN (${idsOf(changes)}) AND [RecordId] IS NOT NULL ORDER BY [rowid]`;
    const { rowsAffected } = (await runSqls([announcing], settings))[0] ?? {};
    if (rowsAffected === changes.length) return changes;
    const rows = await readRows(`SELECT [Id] FROM [SysMobileLog] WHERE [Id] IN (${idsOf(changes)})`, settings);
    const waiting = new Set(rows.map(({ Id }) => Id));
    return changes.filter((change) => waiting.has(change.getId()));
  }

  /** By records: where the server may have heard of this page and the other one in any order. */
  async findCrossings(changes: readonly Change[]): Promise<ReadonlyMap<unknown, Crossing>> {
    const isOther = `[Page] <> ${ownPage()} AND [RecordId] IN (${recordsOf(changes)})`;
    const rows = await readRows(
      `SELECT [RecordId], [Number], [Action], ${isOnItsWay} AS [isOnItsWay] FROM ${notes}
      WHERE ${isOther} AND (${isOnItsWay} OR [Number] > ${this.moment})`,
      settings,
    );
    const crossings = new Map<unknown, Crossing>();
    for (const { RecordId, Number: number, Action, isOnItsWay } of rows) {
      if (isOnItsWay) this.awaited.add(number);
      const known = crossings.get(RecordId) ?? { isOnItsWay: false, sent: null };
      crossings.set(RecordId, isOnItsWay ? { ...known, isOnItsWay: true } : { ...known, sent: Action });
    }
    return crossings;
  }

  /** The statements that belong into the transaction which takes the changes out of the log, before those that do it. */
  settlingSqls(changes: readonly Change[]): string[] {
    // The other page may have taken them out of the log before.
    const sent = changes.map((change) => {
      const [modelName, action] = ["ModelName", "Action"].map((name) => textOf(change.get(name)));
      return `(${modelName}, ${idSql(change.get("RecordId"))}, ${ownPage()}, 'sent', ${action})`;
    });
    const isOver = `(${isUnheard} OR ${isOnItsWay} AND [Page] = ${ownPage()})`;
    return [
      ...slices(sent, rowsAtOnce).map((rows) => `${notingSql} VALUES ${rows.join(", ")}`),
      `DELETE FROM ${notes} WHERE ${isOver} AND [RecordId] IN (${recordsOf(changes)})`,
    ];
  }

  /**
   * The other page may have heard of its answer at the same moment, and have left the changes of a record as well. Answers the
   * records where it was the first.
   */
  async findLeftByBoth(changes: readonly Change[]): Promise<string[]> {
    const rows = await readRows(
      `SELECT [first].[RecordId] FROM ${notes} AS [first] JOIN ${notes} AS [own] ON [own].[RecordId] = [first].[RecordId]
      WHERE [first].[RecordId] IN (${recordsOf(changes)}) AND [first].[State] = 'sent' AND [own].[State] = 'sent'
      AND [own].[Page] = ${ownPage()} AND [first].[Number] > ${this.moment} AND [first].[Number] < [own].[Number]`,
      settings,
    );
    return rows.map(({ RecordId }) => RecordId);
  }

  /**
   * The server has answered all. For what the other page had on its way a change has stayed in the log, which happens once: that
   * page may never hear of an answer.
   */
  async end(): Promise<void> {
    const ending = `DELETE FROM ${notes} WHERE ${isOnItsWay} AND [Page] = ${ownPage()}`;
    const isAwaited = `[Number] IN (${[...this.awaited].join(", ")})`;
    await runSqls([ending, ...givingUpSqls(`([Number] <= ${this.moment} OR ${isAwaited})`)], settings);
  }
}

/** Nobody waits any more for answers to what was on its way. */
const givingUpSqls = (condition: string) => [
  `UPDATE OR REPLACE ${notes} SET [State] = 'unheard' WHERE ${isOnItsWay} AND [Action] = '${LogActions.Create}' AND ${condition}`,
  `DELETE FROM ${notes} WHERE ${isOnItsWay} AND ${condition}`,
];
