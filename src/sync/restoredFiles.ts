import { logger } from "#core/log/logger";
import { Filter } from "#data/filters/filter";
import { primaryColumnOf } from "#data/models/modelUtils";
import { applicationConfig } from "#structure/applicationConfig";
import { isSilence, promised } from "#toolkit/answer";
import { cascadesOf } from "./changeLog/restoring";
import { BinaryDataImportSyncModule, type FileImportConfig } from "./fileImport";
import { findFileColumn } from "./import/importedColumns";

/**
 * Fetches the files of a record that has come back from the server, and of those that came with it. The records are here
 * without them, too: what can't be fetched is only logged.
 */
export async function fetchRestoredFiles(modelName: string, recordId: string): Promise<void> {
  try {
    const cascades = await cascadesOf(modelName, () => true);
    for (const { modelName: name, path } of [{ modelName, path: primaryColumnOf(modelName) }, ...cascades]) {
      const item = applicationConfig.getModelDataImportConfig(name);
      const column = item && typeof item === "object" ? findFileColumn(item) : undefined;
      if (column?.ImportBinaryData !== true) continue;
      const filters = Filter.create({ property: path, value: recordId });
      await promised<void>((answers) => {
        const files: FileImportConfig = {
          modelName: name,
          binaryColumnName: column.Name ?? "",
          binaryColumnConfig: column,
          filters,
          stopSync: answers.cancelled,
          ...answers,
        };
        BinaryDataImportSyncModule.synchronize(files);
      });
    }
  } catch (error) {
    if (isSilence(error)) throw error;
    logger.error(error as Error);
  }
}
