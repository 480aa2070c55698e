import { File } from "#device/files/file";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { AppDirectoryStructure, type SchemasPaths } from "../appDirectoryStructure";
import { type ItemPlace, type ItemType, placeOf, type RevisionFolders } from "./itemTypes";

interface ItemConfig extends Answers {
  name: string;
  type: ItemType;
}

/** Brings files into a new revision, and keeps the list of its scripts. */
@published("Quovane.Sync.FileManager")
export class FileManager extends options(Base, {
  /** The folders of the revision before; none before the first. */
  oldPathsConfig: option<RevisionFolders | null>(null),
  newPathsConfig: option<RevisionFolders>(null as unknown as RevisionFolders),
  failure: option<Answers["failure"]>(null),
  scope: option<unknown>(null),
}) {
  private readonly pathsConfig: SchemasPaths = { sys: {}, schemas: {} };

  openOldMetadata(config: Answers<[string | undefined]>): void {
    this.readOld(AppDirectoryStructure.AppMetadataFileName, config);
  }

  openOldPathConfig(config: Answers<[string | undefined]>): void {
    this.readOld(AppDirectoryStructure.StructureItemsPathsFileName, config);
  }

  private readOld(fileName: string, config: Answers<[string | undefined]>): void {
    const { oldPathsConfig } = this;
    answer(this.answersTo(config), async () => {
      if (!oldPathsConfig) return [undefined];
      return [
        await promised<string>((answers) => File.readToEnd({ name: `${oldPathsConfig.root}/${fileName}`, ...answers })),
      ];
    });
  }

  create({ name, type, text, ...config }: ItemConfig & { text: string }): void {
    answer(this.answersTo(config), async () => {
      await write(this.enter(name, type), text);
      return [];
    });
  }

  /** Takes a file over from the revision before. */
  copy({ name, type, ...config }: ItemConfig): void {
    answer(this.answersTo(config), async () => {
      const place = this.getPathConfigForItemType(name, type, this.oldPathsConfig as RevisionFolders);
      const destination = this.enter(name, type);
      await promised((answers) => File.copy({ source: pathOf(place), destination, ...answers }));
      return [];
    });
  }

  /** Writes the list of scripts: by that the revision is complete. */
  finalize(config: Answers<[SchemasPaths]>): void {
    answer(this.answersTo(config), async () => {
      const { root } = this.newPathsConfig;
      await write(`${root}/${AppDirectoryStructure.StructureItemsPathsFileName}`, JSON.stringify(this.pathsConfig));
      return [this.pathsConfig];
    });
  }

  getPathConfigForItemType(name: string, type: ItemType, pathsConfig: RevisionFolders): ItemPlace {
    return placeOf(name, type, pathsConfig);
  }

  /** Answers the item's path in the new revision. */
  private enter(name: string, type: ItemType): string {
    const place = this.getPathConfigForItemType(name, type, this.newPathsConfig);
    const path = pathOf(place);
    if (place.pathsConfigSection) this.pathsConfig[place.pathsConfigSection][name] = path;
    return path;
  }

  private answersTo<Results extends unknown[]>(config: Answers<Results>): Answers<Results> {
    return { failure: this.failure, scope: this.scope, ...config };
  }
}

const pathOf = ({ syncItemDirectory, fileName }: ItemPlace) => `${syncItemDirectory}/${fileName}`;

async function write(name: string, text: string): Promise<void> {
  const file = await File.create({ name });
  await file?.write({ text });
}
