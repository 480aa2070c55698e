import { ColumnTypes, LogActions } from "#core/vocabulary/enums";
import { runSql } from "#database/runSqls";
import { readCurrentModels } from "#database/schema/currentModels";
import type { CascadeConfig } from "#database/schema/ddlEngine";
import { metadataToSqlGenerator } from "#database/schema/generator";
import { sqlValues } from "#database/sql/literals";
import { encodeColumnName, encodeName } from "#database/sql/names";

/** The query of the identifiers of those records of a model that the user has changed, and the server doesn't know so yet. */
export function changedRecordsSql(modelName: string): string {
  const name = sqlValues.convert(modelName, ColumnTypes.string);
  return `SELECT [RecordId] FROM [SysMobileLog] WHERE [ModelName] = ${name} AND [RecordId] IS NOT NULL`;
}

/**
 * The query of all identifiers of a model's records that can't go yet: something waits for the server that the user did to
 * them, or to the details that would go along.
 */
export async function neededRecordsSql(modelName: string): Promise<string> {
  return neededSql(modelName, await readDetails(), []);
}

/** Whether the server hasn't been told yet that there is such a record, or that there is none any more. */
export async function isWaiting(recordId: string, action: (typeof LogActions)["Create" | "Delete"]): Promise<boolean> {
  const id = sqlValues.convert(recordId, ColumnTypes.string);
  const sql = `SELECT 1 FROM [SysMobileLog] WHERE [RecordId] = ${id} AND [Action] = '${action}' LIMIT 1`;
  return (await runSql(sql)).rows.length > 0;
}

/** Whether the server hasn't heard yet of all that the user has done. */
export async function isAnythingWaiting(): Promise<boolean> {
  return (await runSql("SELECT 1 FROM [SysMobileLog] LIMIT 1")).rows.length > 0;
}

/** A lookup to the record with which those of a model go. */
export interface Owner {
  /** The stored name in brackets. */
  readonly column: string;
  /** The query of the identifiers of those that the user has deleted, which the server doesn't know yet. */
  readonly deletedSql: string;
}

/** Which records own those of a model; nobody needs to know as long as the user has deleted none. */
export async function ownersOf(modelName: string): Promise<Owner[]> {
  const anyDeleted = `SELECT 1 FROM [SysMobileLog] WHERE [Action] = '${LogActions.Delete}' LIMIT 1`;
  const { rows } = await runSql(anyDeleted, { disableLog: true });
  if (rows.length === 0) return [];
  return Array.from(await readDetails(), ([owner, details]) =>
    details
      .filter(({ model }) => model === modelName)
      .map(({ column }) => ({
        column: encodeColumnName(column, true, true),
        deletedSql: `${changedRecordsSql(owner)} AND [Action] = '${LogActions.Delete}' AND [RecordId] NOT IN (SELECT [Id] FROM ${encodeName(owner)})`,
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
function neededSql(modelName: string, details: Details, above: readonly string[]): string {
  const own = changedRecordsSql(modelName);
  if (above.includes(modelName)) return own;
  const masters = (details.get(modelName) ?? []).map(({ model, column }) => {
    const master = encodeColumnName(column, true, true);
    const needed = neededSql(model, details, [...above, modelName]);
    return `SELECT ${master} FROM ${encodeName(model)} WHERE [Id] IN (${needed}) AND ${master} IS NOT NULL`;
  });
  return [own, ...masters].join(" UNION ");
}
