import { ColumnTypes, LogActions } from "#core/vocabulary/enums";
import { readRows } from "#database/runSqls";
import { readCurrentModels } from "#database/schema/currentModels";
import type { CascadeConfig } from "#database/schema/ddlEngine";
import { metadataToSqlGenerator } from "#database/schema/generator";
import { sqlValues } from "#database/sql/literals";
import { keySql } from "#database/sql/models";
import { encodeColumnName, encodeName } from "#database/sql/names";
import { isAnyOnItsWay, type SentMoment, sentSinceSql } from "./sentChanges";

const isOf = (modelName: string) => `[ModelName] = ${sqlValues.convert(modelName, ColumnTypes.string)}`;
const isDeleted = `[Action] = '${LogActions.Delete}'`;

/** The query of the identifiers of all records of a model that are here. */
export const presentSql = (modelName: string) => `SELECT ${keySql(modelName)} FROM ${encodeName(modelName)}`;

/** The query of the identifiers of those records of a model that the user has changed, and the server doesn't know so yet. */
export function changedRecordsSql(modelName: string): string {
  return `SELECT [RecordId] FROM [SysMobileLog] WHERE ${isOf(modelName)} AND [RecordId] IS NOT NULL`;
}

/** The same for whoever has asked the server at a moment: it didn't know either what it was told since. */
export function changedSinceSql(modelName: string, moment?: SentMoment): string {
  const waiting = changedRecordsSql(modelName);
  if (moment === undefined) return waiting;
  // What was changed at the server, and has no copy yet, comes as it was, and is then read once more.
  const isHere = `([Page] <> 'server' OR ${isDeleted} OR [RecordId] IN (${presentSql(modelName)}))`;
  return `${waiting} UNION ALL ${sentSinceSql(moment, `${isOf(modelName)} AND ${isHere}`)}`;
}

export async function readChangedSince(modelName: string, moment: SentMoment): Promise<ReadonlySet<string>> {
  return new Set(await readIds(changedSinceSql(modelName, moment)));
}

async function readIds(sql: string): Promise<string[]> {
  return (await readRows(sql, { disableLog: true })).map(({ RecordId }) => RecordId);
}

/** Those that the user has deleted, and not made anew. */
export function deletedSinceSql(modelName: string, moment?: SentMoment): string {
  const waiting = `${changedRecordsSql(modelName)} AND ${isDeleted}`;
  const isBoth = `${isOf(modelName)} AND ${isDeleted}`;
  const deleted = moment === undefined ? waiting : `${waiting} UNION ALL ${sentSinceSql(moment, isBoth)}`;
  return `SELECT [RecordId] FROM (${deleted}) WHERE [RecordId] NOT IN (${presentSql(modelName)})`;
}

/**
 * The query of all identifiers of a model's records that can't go yet: something waits for the server that the user did to
 * them, or to the details that would go along. Who goes by what the server has answered says when it was asked.
 */
export async function neededRecordsSql(modelName: string, moment?: SentMoment): Promise<string> {
  return neededSql(modelName, await readDetails(), [], moment);
}

/** Whether the server hasn't been told yet that there is such a record, or that there is none any more. */
export async function isWaiting(recordId: string, action: (typeof LogActions)["Create" | "Delete"]): Promise<boolean> {
  const id = sqlValues.convert(recordId, ColumnTypes.string);
  const sql = `SELECT 1 FROM [SysMobileLog] WHERE [RecordId] = ${id} AND [Action] = '${action}' LIMIT 1`;
  return (await readRows(sql)).length > 0;
}

/** Which of a model's records that are still here the server has got from the device since a moment. */
export function readSentSince(modelName: string, moment: SentMoment): Promise<string[]> {
  const isHere = `[RecordId] IN (${presentSql(modelName)})`;
  return readIds(`SELECT DISTINCT [RecordId] FROM (${sentSinceSql(moment, `${isOf(modelName)} AND ${isHere}`)})`);
}

/** Whether the server may know changes of a model that are still to be sent. */
export const isAnythingOnItsWay = (modelName: string) => isAnyOnItsWay(isOf(modelName));

/** Whether the server hasn't heard yet of all that the user has done. */
export async function isAnythingWaiting(): Promise<boolean> {
  return (await readRows("SELECT 1 FROM [SysMobileLog] LIMIT 1")).length > 0;
}

/** A lookup to the record with which those of a model go. */
export interface Owner {
  /** The stored name in brackets. */
  readonly column: string;
  /** The query of the identifiers of those that the user has deleted, which the server doesn't know yet. */
  readonly deletedSql: string;
}

/** Which records own those of a model; nobody needs to know as long as the user has deleted none. */
export async function ownersOf(modelName: string, moment?: SentMoment): Promise<Owner[]> {
  const waiting = `SELECT [RecordId] FROM [SysMobileLog] WHERE ${isDeleted}`;
  const deleted = moment === undefined ? waiting : `${waiting} UNION ALL ${sentSinceSql(moment, isDeleted)}`;
  const rows = await readRows(`SELECT 1 FROM (${deleted}) LIMIT 1`, { disableLog: true });
  if (rows.length === 0) return [];
  return Array.from(await readDetails(), ([owner, details]) =>
    details
      .filter(({ model }) => model === modelName)
      .map(({ column }) => ({
        column: encodeColumnName(column, true, true),
        deletedSql: deletedSinceSql(owner, moment),
      })),
  ).flat();
}

/** The lookups to the records with which those of a model go. */
export async function ownerColumnsOf(modelName: string): Promise<string[]> {
  const details = [...(await readDetails()).values()].flat();
  return details.filter(({ model }) => model === modelName).map(({ column }) => column);
}

/** By models: what goes along with their records. */
type Details = ReadonlyMap<string, readonly CascadeConfig[]>;

/** Of the models that were asked for last. */
let known: { readonly models: object; readonly details: Details } | undefined;

async function readDetails(): Promise<Details> {
  const models = await readCurrentModels();
  if (known?.models !== models) {
    known = { models, details: metadataToSqlGenerator.prepareCascadeTriggerConfigs(models) };
  }
  return known.details;
}

/** The database erases no further when it comes to a model again. */
function neededSql(modelName: string, details: Details, above: readonly string[], moment?: SentMoment): string {
  const own = changedSinceSql(modelName, moment);
  if (above.includes(modelName)) return own;
  const masters = (details.get(modelName) ?? []).map(({ model, column }) => {
    const master = encodeColumnName(column, true, true);
    const needed = neededSql(model, details, [...above, modelName], moment);
    return `SELECT ${master} FROM ${encodeName(model)} WHERE ${keySql(model)} IN (${needed}) AND ${master} IS NOT NULL`;
  });
  return [own, ...masters].join(" UNION ");
}
