import { decode } from "#core/texts/json";
import type { SettingsRecord } from "#core/user/currentUserInfo";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { File } from "#device/files/file";
import { type Answers, answer, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { AppDirectoryStructure, type ChecksumInfo, type SchemasPaths } from "../appDirectoryStructure";
import type { AppMetadata } from "./appMetadata";

export interface StoredStructure {
  appMetadata: AppMetadata;
  pathsConfig: SchemasPaths;
}

interface LoadConfig extends Answers<[StoredStructure]> {
  /** The one in use, unless given. */
  revision?: number | null;
  force?: boolean;
}

/** Reads what a stored revision consists of, and remembers it until it is forced to read again. */
class AppStructureLoader extends Base {
  revision: number | null = null;
  metadata: AppMetadata | null = null;
  paths: SchemasPaths | null = null;

  load(config: LoadConfig): void {
    const { revision, force, ...answers } = config;
    this.initialConfig = { ...config };
    const { metadata: appMetadata, paths: pathsConfig } = this;
    if (appMetadata && pathsConfig && !force) {
      run(config.success, config.scope, [{ appMetadata, pathsConfig }]);
      return;
    }
    this.clearCache();
    answer(answers, async () => {
      const found = typeof revision === "number" ? revision : await readCurrentRevision();
      const appMetadata = await this.readAppMetadata(found);
      const pathsConfig = await this.readStructureItemsPath(found);
      Object.assign(this, { revision: found, metadata: appMetadata, paths: pathsConfig });
      return [{ appMetadata, pathsConfig }];
    });
  }

  clearCache(): void {
    this.revision = null;
    this.metadata = null;
    this.paths = null;
  }

  /** Of a revision that the native side has made only the names are known. */
  async readAppMetadata(revision: number): Promise<AppMetadata> {
    const isNative = await promised<boolean>((answers) =>
      AppDirectoryStructure.isChecksumInfoFileExist({ revision, ...answers }),
    );
    if (!isNative) return readJson(AppDirectoryStructure.getAppMetadataFilePathForRevision(revision));
    const { SourceCodes, Models } = await readJson<ChecksumInfo>(
      AppDirectoryStructure.getChecksumInfoFilePath(revision),
    );
    const namesOf = (items: ChecksumInfo["Models"]) => items.map(({ Key }) => Key);
    return { sys: ["appmanifest"], sourcecode: namesOf(SourceCodes), models: namesOf(Models) };
  }

  readStructureItemsPath(revision: number): Promise<SchemasPaths> {
    return promised((answers) => AppDirectoryStructure.getSchemasPaths({ revision, ...answers }));
  }
}

/** A revision that waits for the next start isn't in use yet. */
async function readCurrentRevision(): Promise<number> {
  const row = await promised<SettingsRecord | null>((answers) => mobileSettingsManager.load(answers));
  return row?.get("ApplicationRevision") as number;
}

export async function readJson<T>(name: string): Promise<T> {
  return decode(await promised<string>((answers) => File.readToEnd({ name, ...answers }))) as T;
}

export const appStructureLoader = singleton(AppStructureLoader, "Quovane.Sync.AppStructureLoader");
