/*
 * Produces a MetadataManager in one of two ways. For a revision it reads the list of model names,
 * or the folder's file names where the list can't be read, then loads one JSON file per name into
 * the instance's map and answers through the callbacks of the config. For existing classes it
 * derives the descriptions from their column configs, at once and without files. Names from a
 * revision are checked before they reach a path or a later statement.
 */
import { appDirectoryStructureService } from "#core/services/appDirectoryStructure";
import { busyMaskService } from "#core/services/busyMask";
import type { BaseModelClass } from "#data/models/baseModel";
import { revisionManagerService } from "#database/services/revisionManager";
import { Directory } from "#device/files/directory";
import { File } from "#device/files/file";
import type { FileSystemEntry } from "#device/files/fileSystemEntry";
import { type Answers, answer, endSilently, promised } from "#toolkit/answer";
import { Base, further } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { checkName } from "../sql/names";
import { MetadataManager, type ModelMetadataMap } from "./metadataManager";
import { ModelColumnMetadata, ModelMetadata } from "./modelMetadata";

export interface RevisionConfig extends Answers<[MetadataManager]> {
  revision: number;
}

/** Gathers the descriptions of models: from the files of a revision, or from classes that exist already. */
@published("Quovane.Metadata.MetadataManagerFactory")
export class MetadataManagerFactory extends Base {
  metadata: ModelMetadataMap = new Map();
  totalMetadataFiles = 0;
  loadedMetadataFiles = 0;

  /**
   * Each call reads into an instance it creates, so that two readings don't share the map and the
   * counters.
   */
  static createFromRevision(config: RevisionConfig): void {
    this.create(further({ ...config })).createFromRevision(config);
  }

  /** A revision without its models is broken: the application goes back to the one before, and nobody is answered. */
  createFromRevision(config: RevisionConfig): void {
    const list = appDirectoryStructureService().getAppMetadataFilePathForRevision(config.revision);
    const { metadata: folder } = appDirectoryStructureService().getAppStructurePathConfigForRevision(config.revision);
    answer(config, async () => {
      const listed = await readNames(list);
      const names = listed ?? (await listFiles(folder));
      // A readable list that is empty is a valid answer of no models. Only when the list is
      // unreadable or has no models entry, and the folder yields no file either, does the revision
      // count as broken.
      if (!listed && names.length === 0) {
        busyMaskService().hide();
        revisionManagerService().revertToPrevious();
        endSilently();
      }
      this.totalMetadataFiles = names.length;
      // The files are read side by side, and the first failure fails the whole reading. Models
      // enter the map as their files arrive, so its order need not be that of the list.
      await Promise.all(names.map((name) => this.loadModel(name, folder)));
      return [MetadataManager.create({ metadata: this.metadata })];
    });
  }

  private async loadModel(name: string, folder: string): Promise<void> {
    // The name is checked before it becomes part of the path: "../appmetadata" is refused without
    // a read outside the folder.
    const description = await readJson<Record<string, unknown>>(`${folder}/${checkName(name)}`);
    const model = ModelMetadata.create(description);
    for (const { name, referenceSchemaName, referenceColumnName } of model.columns) {
      for (const given of [name, referenceSchemaName, referenceColumnName]) if (given) checkName(given);
    }
    // The key is the name from the list or the folder, not the one inside the file: a file B that
    // says "Other" is still found under B.
    this.metadata.set(name, model);
    this.loadedMetadataFiles++;
  }

  static createFromModels(models: readonly BaseModelClass[]): MetadataManager {
    const metadata: ModelMetadataMap = new Map();
    for (const model of models) metadata.set(model.getName(), this.createModelMetadataFromModel(model));
    return MetadataManager.create({ metadata });
  }

  /**
   * Only names, types and references are taken over; flags such as isIndexed and cascade keep
   * their default of false.
   */
  static createModelMetadataFromModel(model: BaseModelClass): ModelMetadata {
    const metadata = ModelMetadata.create({ name: model.getName() });
    const columns: ModelColumnMetadata[] = [];
    model.ColumnConfigs.eachKey((key, { columnType, modelName }) => {
      const name = String(key);
      // A column that is both primary and display column is recorded as primary only.
      if (name === model.PrimaryColumnName) metadata.primaryColumnName = name;
      else if (name === model.PrimaryDisplayColumnName) metadata.primaryDisplayColumnName = name;
      // Where no class is found for the lookup's model, both references stay null.
      const lookup = modelName ? find<BaseModelClass>(modelName) : undefined;
      columns.push(
        ModelColumnMetadata.create({
          name,
          type: columnType,
          referenceSchemaName: lookup?.getName() ?? null,
          referenceColumnName: lookup?.PrimaryColumnName ?? null,
        }),
      );
    });
    metadata.columns = columns;
    return metadata;
  }
}

async function readNames(list: string): Promise<string[] | undefined> {
  try {
    // Awaited inside the try, so that a failed read, broken JSON and a bare null all end as
    // undefined.
    return (await readJson<{ models?: string[] }>(list)).models;
  } catch {
    return undefined;
  }
}

/** The models have a file each, by which they are known where their list is damaged. */
async function listFiles(name: string): Promise<string[]> {
  try {
    const entries = await promised<FileSystemEntry[]>((answers) => Directory.getEntries({ name, ...answers }));
    // Copies carry percent-encoded names.
    return entries.map((entry) => decodeURI(entry.name));
  } catch {
    // A folder that can't be read, or a name that can't be decoded, counts like an empty folder.
    return [];
  }
}

/** Reads a file of JSON; one that holds something else counts as unreadable. */
async function readJson<T>(name: string): Promise<T> {
  return JSON.parse(await promised<string>((answers) => File.readToEnd({ name, ...answers })));
}
