import { SystemColumnName } from "#core/vocabulary/enums";
import { systemModels } from "#data/models/systemModels";
import { ddlEngine } from "#database/schema/ddlEngine";
import { MetadataDifferencePackage } from "#database/schema/difference";
import { metadataToSqlGenerator } from "#database/schema/generator";
import { MetadataManager } from "#database/schema/metadataManager";
import { ModelMetadata } from "#database/schema/modelMetadata";
import { checkName, encodeColumnName, encodeName } from "#database/sql/names";

const { RecordInactive } = SystemColumnName;

/** What the local database has, whatever an earlier update was meant to bring. */
export interface DatabaseState {
  /** The columns of each table, all names in lower case: the database knows no difference. */
  readonly tables: ReadonlyMap<string, ReadonlySet<string>>;
  /** The models with records that the server hasn't got yet. */
  readonly waiting: ReadonlySet<string>;
}

/** Whether a revision accounts for a model's table. */
const hasTable = (revision: MetadataManager | null, name: string) =>
  revision?.getMetadataForAllModels().get(name)?.isVirtual === false;

/**
 * The models as their tables really are: those that can stay, with the columns that they have. A table that no revision
 * accounts for is made anew, unless its records wait for the export.
 */
export function standingModels(
  older: MetadataManager | null,
  newer: MetadataManager,
  { tables, waiting }: DatabaseState,
): MetadataManager {
  const known = older?.getMetadataForAllModels() ?? new Map<string, ModelMetadata>();
  const models = newer.getMetadataForAllModels();
  const metadata = new Map([...known].filter(([name]) => !models.has(name)));
  for (const [name, model] of models) {
    const table = tables.get(name.toLowerCase());
    const before = known.get(name);
    if (!table || (!hasTable(older, name) && !waiting.has(name))) continue;
    const columns = [...(before?.columns ?? []), ...model.columns].filter((column) =>
      table.has(encodeColumnName(column.name, column.type).toLowerCase()),
    );
    metadata.set(name, ModelMetadata.create({ name, columns }));
  }
  return MetadataManager.create({ metadata });
}

/**
 * The statements that bring the database to a revision. What is new in a model has to be imported for all records: the next
 * import begins from the start. A column may have stood in the table since an earlier revision that was given up; rows that
 * came without it aren't to disappear from lists.
 */
export function updateStatements(
  older: MetadataManager | null,
  newer: MetadataManager,
  state: DatabaseState,
): string[] {
  const standing = standingModels(older, newer, state);
  const changed = changedModels(older ?? MetadataManager.create({ metadata: new Map() }), newer);
  const shown = changed.filter((name) => {
    const columns = standing.getMetadataForAllModels().get(name)?.columns ?? [];
    return columns.some((column) => column.name === RecordInactive);
  });
  const dates = encodeName(systemModels.SysMobileSyncDate.getName());
  return [
    ...[...newer.getMetadataForAllModels().values()]
      .filter(({ name }) => !hasTable(older, name))
      .flatMap((model) => clearingSqls(model, standing.getMetadataForAllModels().get(model.name))),
    ...metadataToSqlGenerator.generate(standing, newer),
    ...shown.map((name) => `UPDATE ${encodeName(name)} SET [${RecordInactive}] = 0 WHERE [${RecordInactive}] IS NULL`),
    ...[...new Set([...changedModels(standing, newer), ...changed])].map(
      (name) => `DELETE FROM ${dates} WHERE [ModelName] = '${checkName(name)}'`,
    ),
  ];
}

/**
 * Of a table that stays only for what waits, all else goes, as if it had been made anew: nobody has kept it up to date. What
 * belongs to its records stays, and gets its trigger again afterwards.
 */
function clearingSqls({ name, primaryColumnName: key }: ModelMetadata, standing?: ModelMetadata): string[] {
  if (!key || !standing?.columns.some((column) => column.name === key)) return [];
  const waiting = `SELECT [RecordId] FROM [SysMobileLog] WHERE [ModelName] = '${checkName(name)}' AND [RecordId] IS NOT NULL`;
  return [
    ddlEngine.generateDropTriggerForCascadeDeleteSQL(name, true),
    `DELETE FROM ${encodeName(name)} WHERE ${encodeName(key)} NOT IN (${waiting})`,
  ];
}

/** The models that are new, and those with new columns. */
function changedModels(older: MetadataManager, newer: MetadataManager): string[] {
  const { newModelsMetadata, newColumnsMetadata } = MetadataDifferencePackage.getDifferenceConfig(older, newer);
  return [...newModelsMetadata.map(({ name }) => name), ...(newColumnsMetadata?.keys() ?? [])];
}
