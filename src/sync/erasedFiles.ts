import { ColumnTypes } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import { leftFiles } from "#database/local/leftFiles";
import { readCurrentModels } from "#database/schema/currentModels";
import type { ModelMetadataMap } from "#database/schema/metadataManager";
import type { ModelColumnMetadata } from "#database/schema/modelMetadata";
import { idSql } from "#database/sql/literals";
import { keySql } from "#database/sql/models";
import { encodeColumnName, encodeName } from "#database/sql/names";
import { isSilence } from "#toolkit/answer";
import { cascadesOf } from "./changeLog/restoring";

const isFile = ({ type }: ModelColumnMetadata) => type === ColumnTypes.binary || type === ColumnTypes.image;

/** For who erases a record: of the files of what goes along with it nobody could say afterwards whose they were. */
export async function noteFilesOfDetails(record: BaseModel): Promise<void> {
  const id = record.getPrimaryColumnValue();
  try {
    const models = await readCurrentModels();
    for (const { modelName, path } of await cascadesOf(record.modelName, ({ isVirtual }) => !isVirtual)) {
      if (!models.get(modelName)?.columns.some(isFile)) continue;
      await leftFiles.noteErasedOf(modelName, detailsSql(models, modelName, path.split("."), id), id);
    }
  } catch (error) {
    // The files only stay.
    if (isSilence(error)) throw error;
  }
}

/** The query of the identifiers of a model's records from which lookups lead to a record. */
function detailsSql(models: ModelMetadataMap, modelName: string, [name = "", ...rest]: string[], id: unknown): string {
  const next = models.get(modelName)?.findColumnByName(name)?.referenceSchemaName ?? "";
  const ids = rest.length > 0 ? detailsSql(models, next, rest, id) : idSql(id);
  return `SELECT ${keySql(modelName)} FROM ${encodeName(modelName)} WHERE ${encodeColumnName(name, true, true)} IN (${ids})`;
}
