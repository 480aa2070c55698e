import { Exception } from "#core/failures/exception";
import { ItemNotFoundException } from "#core/failures/exceptions";
import { text } from "#core/texts/texts";
import { LogActions, QueryConflictResolutionStrategies } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { modelUtils, primaryColumnOf } from "#data/models/modelUtils";
import { QueryConfig } from "#data/queries/queryConfig";
import { runSqls } from "#database/runSqls";
import { readCurrentModels } from "#database/schema/currentModels";
import type { ModelMetadata } from "#database/schema/modelMetadata";
import { InsertBuilder } from "#database/sql/insertBuilder";
import { keySql } from "#database/sql/models";
import { encodeName } from "#database/sql/names";
import { UpdateBuilder } from "#database/sql/updateBuilder";
import { applicationConfig } from "#structure/applicationConfig";
import { forgetNewerColumns } from "../import/importedScope";
import { missFilesOf } from "../missingFiles";
import { readAtServer } from "../serverRecords";
import { changedRecordsSql, isWaiting } from "./neededRecords";
import type { Change } from "./organizer";

/**
 * Makes a record here what it is at the server. One that was erased comes back, with the records that went along with it;
 * all of it is written in one transaction. One that was made anew since is left alone, unless all is to be as at the server.
 */
export async function restoreFromServer(change: Change, isWhole = false): Promise<void> {
  const { ModelName, RecordId, Action } = change;
  const [record] = await readAtServer(ModelName, primaryColumnOf(ModelName), RecordId);
  if (!record) throw ItemNotFoundException.create({ message: text("Sys.SyncLogPage.RecordNotFoundMessage") });
  await missFilesOf([record]);
  if (Action !== LogActions.Delete && !(isWhole && Action === LogActions.Create)) {
    await runSqls(updatingSqls(record, change));
    return;
  }
  if (!isWhole) await refuseAnew(RecordId);
  const details = await readDetails(record, RecordId);
  for (const records of details.values()) await missFilesOf(records);
  for (const model of new Set([record, ...[...details.values()].flat()].map(({ self }) => self)))
    await forgetNewerColumns(model);
  await runSqls([
    // An earlier try may have brought the record back already, and the user may have changed it since.
    ...(isWhole ? updatingSqls(record, { ColumnNames: [], RecordId }) : [insertingSql(record)]),
    ...Array.from(details, ([modelName, records]) => [...records.map(insertingSql), erasingAgainSql(modelName)]).flat(),
  ]);
  // The user may have been faster: then theirs is the one that is there.
  if (!isWhole) await refuseAnew(RecordId);
}

/** Whatever the user did then is to reach the server, and so the end of the old record has to wait for it. */
async function refuseAnew(recordId: string): Promise<void> {
  if (await isWaiting(recordId, LogActions.Create))
    throw Exception.create({ message: "The record was made anew meanwhile" });
}

/** The records that were erased along with one, by their models. */
async function readDetails(record: BaseModel, recordId: string): Promise<Map<string, BaseModel[]>> {
  const details = new Map<string, BaseModel[]>();
  for (const { modelName, path } of await cascadesOf(record.modelName, isImported)) {
    const records = await readAtServer(modelName, path, recordId);
    details.set(modelName, [...(details.get(modelName) ?? []), ...records]);
  }
  return details;
}

/** What the user has erased by itself stays erased, though the server hasn't heard of it yet; what they made anew stays, too. */
function erasingAgainSql(modelName: string): string {
  const isAnew = `SELECT 1 FROM [SysMobileLog] AS [later] WHERE [later].[RecordId] = [SysMobileLog].[RecordId]
    AND [later].[Action] = '${LogActions.Create}' AND [later].[rowid] > [SysMobileLog].[rowid]`;
  const erased = `${changedRecordsSql(modelName)} AND [Action] = '${LogActions.Delete}' AND NOT EXISTS (${isAnew})`;
  return `DELETE FROM ${encodeName(modelName)} WHERE ${keySql(modelName)} IN (${erased})`;
}

/** Adds a record unless it is there. */
function insertingSql(record: BaseModel): string {
  const model = record.self;
  const queryConfig = QueryConfig.create({
    modelName: model.getName(),
    columns: model.getColumnNames(),
    insertConflictResolutionStrategy: QueryConflictResolutionStrategies.Ignore,
  });
  return InsertBuilder.build({ model, queryConfig, record });
}

/**
 * Files that the change left alone are still those of the server, and stay where they are. The record may have been erased
 * since.
 */
function updatingSqls(
  record: BaseModel,
  { ColumnNames, RecordId }: Pick<Change, "ColumnNames" | "RecordId">,
): string[] {
  const model = record.self;
  const isKept = (name: string) =>
    modelUtils.isBinaryColumn(model, name) && ColumnNames.length > 0 && !ColumnNames.includes(name);
  const columns = model.getColumnNames().filter((name) => !isKept(name));
  const queryConfig = QueryConfig.create({ modelName: model.getName(), columns });
  return [
    insertingSql(record),
    UpdateBuilder.build({ model, queryConfig, record, filter: model.createPrimaryColumnFilter(RecordId) }),
  ];
}

interface Cascade {
  readonly modelName: string;
  /** Leads from a record of the model to the one with which it goes. */
  readonly path: string;
}

/** The records that are erased along with one of the model, as far as they are of models that count. */
export async function cascadesOf(modelName: string, counts: (model: ModelMetadata) => boolean): Promise<Cascade[]> {
  const models = await readCurrentModels();
  return cascadesBelow([modelName], "", [...models.values()].filter(counts));
}

function cascadesBelow(parents: readonly string[], above: string, models: readonly ModelMetadata[]): Cascade[] {
  return models
    .filter(({ name }) => !parents.includes(name))
    .flatMap(({ name, columns }) =>
      columns
        .filter((column) => column.cascade && column.referenceSchemaName === parents[0])
        .flatMap((column) => {
          const path = column.name + above;
          return [{ modelName: name, path }, ...cascadesBelow([name, ...parents], `.${path}`, models)];
        }),
    );
}

function isImported({ name, isVirtual }: ModelMetadata): boolean {
  const item = applicationConfig.getModelDataImportConfig(name);
  return !isVirtual && item !== null && !(typeof item === "object" && item.Ignore);
}
