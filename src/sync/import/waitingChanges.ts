import { currentUserInfo } from "#core/user/currentUserInfo";
import { ColumnTypes } from "#core/vocabulary/enums";
import type { CascadeConfig } from "#database/schema/ddlEngine";
import { metadataToSqlGenerator } from "#database/schema/generator";
import { MetadataManagerFactory } from "#database/schema/metadataFactory";
import type { MetadataManager } from "#database/schema/metadataManager";
import { sqlValues } from "#database/sql/literals";
import { encodeColumnName, encodeName } from "#database/sql/names";
import { promised } from "#toolkit/answer";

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
  const revision = currentUserInfo.getCurrentRevision();
  if (revision === null) return changedRecordsSql(modelName);
  const metadata = await promised<MetadataManager>((answers) =>
    MetadataManagerFactory.createFromRevision({ revision, ...answers }),
  );
  const details = metadataToSqlGenerator.prepareCascadeTriggerConfigs(metadata.getMetadataForAllModels());
  return neededSql(modelName, details, []);
}

type Details = ReadonlyMap<string, readonly CascadeConfig[]>;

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
