import { decode } from "#core/texts/json";
import { currentUserInfo, type SettingsRecord } from "#core/user/currentUserInfo";
import { constants } from "#core/vocabulary/constants";
import { type PageType, SyncSteps } from "#core/vocabulary/enums";
import { forgetCurrentModels } from "#database/schema/currentModels";
import { ModelMetadata } from "#database/schema/modelMetadata";
import { mobileSettingsManager } from "#database/settings/settingsManager";
import { MobileCodeService } from "#remote/services/mobileCodeService";
import { answer, isSilence, type PromiseAnswers, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { AppDirectoryStructure, type SchemasPaths } from "../appDirectoryStructure";
import { databaseStructureSyncModule } from "../database/structureModule";
import { features } from "../features";
import {
  type AppMetadata,
  type Difference,
  type GeneratedPage,
  isGeneratedPage,
  type Section,
  sections,
} from "./appMetadata";
import { type RevisionBasis, writeBasis } from "./basis";
import { AppMetadataBaseComparer, withoutMissing } from "./comparison";
import { DirectoryManager } from "./directoryManager";
import { FileManager } from "./fileManager";
import { Inspection, markOf } from "./inspection";
import { type ItemType, ItemTypes, placeOf, type RevisionFolders } from "./itemTypes";
import { ModelCodeGenerator } from "./modelCode";
import { type FetchedItem, NetworkManager } from "./networkManager";
import { PageCodeGenerator } from "./pageCode";

/** What the step has come to: the revision that is to be used from now on. */
export interface StructureResult {
  isFirstSync: boolean;
  oldRevision: number | null;
  newRevision: number;
  isMetadataChanged: boolean;
  pathsConfig: SchemasPaths;
  appMetadata: AppMetadata;
}

export interface StructureSyncConfig {
  culture?: string | null;
  /** All texts have to come anew. */
  cultureChanged?: boolean;
  /** A new revision is made in any case: the switches decide what counts in the manifest. */
  featuresChanged?: boolean;
  checkForPredefinedDatabase?: boolean;
  synchronizationBegin?: ((info: { syncStep: number; itemCount: number }) => void) | null;
  itemSynchronized?: ((info: { itemsSynchronized: number }) => void) | null;
  synchronizationEnd?: ((result: StructureResult) => void) | null;
  // biome-ignore lint/suspicious/noExplicitAny: each step documents its failures
  failure?: ((exception: any) => void) | null;
  /** Runs in their place when nobody is answered: the user has to sign in, or the stored revision is given up. */
  cancelled?: (() => void) | null;
  scope?: unknown;
}

/** The files of which an item of each kind consists. */
const filesOf: Record<Section, readonly ItemType[]> = {
  sys: [ItemTypes.Sys],
  models: [ItemTypes.Src, ItemTypes.Metadata],
  sourcecode: [ItemTypes.Src],
};

/**
 * Downloads the application's structure into a revision of its own. What hasn't changed is copied from the revision before,
 * which stays in use until the next start. The settings row tells of the new one last: after a failure it is made anew.
 */
class AppStructureSyncModule extends Base {
  userSyncConfig: StructureSyncConfig = {};
  itemsSynchronized = 0;
  itemCount = 0;
  directoryManager!: DirectoryManager;
  fileManager!: FileManager;
  networkManager!: NetworkManager;
  oldRevision: number | null = null;
  newRevision = 0;
  /** There was no revision before. */
  isFirstSync = false;
  oldAppMetadata: AppMetadata | null = null;
  newAppMetadata!: AppMetadata;
  appMetadataDifference!: Difference;
  pathsConfig!: SchemasPaths;
  private oldPaths: SchemasPaths | null = null;
  private inspection: Inspection | null = null;
  private basis!: RevisionBasis & Required<Pick<RevisionBasis, "texts">>;

  synchronize(config: StructureSyncConfig): void {
    const { synchronizationEnd, failure, cancelled, scope } = config;
    this.userSyncConfig = config;
    this.itemsSynchronized = 0;
    this.itemCount = 0;
    this.networkManager = NetworkManager.create({ culture: config.culture });
    answer<[StructureResult]>({ success: synchronizationEnd, failure, cancelled, scope }, async () => {
      await this.initRevisions();
      await this.compareBasis();
      const isChanged = (await this.processMetadataDifference()) || this.isFirstSync;
      if (!isChanged && !this.userSyncConfig.featuresChanged) return [await this.finishWithoutChanges()];
      await this.saveMetadata(isChanged);
      return [this.finishWithChanges()];
    });
  }

  /** The next revision follows the newest, whether that is in use or waits for the next start. */
  async initRevisions(): Promise<void> {
    const row = await promised<SettingsRecord | null>((answers) => mobileSettingsManager.load(answers));
    const newest = row?.get("NewApplicationRevision") || row?.get("ApplicationRevision");
    this.oldRevision = typeof newest === "number" ? newest : null;
    this.newRevision = this.oldRevision === null ? 0 : this.oldRevision + 1;
    this.isFirstSync = this.oldRevision === null;
    this.directoryManager = DirectoryManager.create({ newRevision: this.newRevision });
    this.fileManager = FileManager.create({
      oldPathsConfig: this.getOldFolders(),
      newPathsConfig: AppDirectoryStructure.getAppStructurePathConfigForRevision(this.newRevision),
    });
  }

  private getOldFolders(): RevisionFolders | null {
    const { oldRevision } = this;
    return oldRevision === null ? null : AppDirectoryStructure.getAppStructurePathConfigForRevision(oldRevision);
  }

  /**
   * A change of language or of switches is told once, and that run may have failed before it came to the structure: so each
   * revision says what it was made for.
   */
  private async compareBasis(): Promise<void> {
    const folders = this.getOldFolders();
    const { culture, cultureChanged, featuresChanged } = this.userSyncConfig;
    this.basis = { culture, switches: features.getEnabledCodes(), texts: {} };
    this.inspection = folders && (await Inspection.begin(folders));
    const known = this.inspection?.basis;
    if (!known) return;
    this.userSyncConfig = {
      ...this.userSyncConfig,
      cultureChanged: cultureChanged || Boolean(culture && known.culture !== culture),
      featuresChanged: featuresChanged || String(known.switches) !== String(this.basis.switches),
    };
  }

  /** Finds out what has to come anew; answers whether anything has. */
  async processMetadataDifference(): Promise<boolean> {
    this.newAppMetadata = await promised<AppMetadata>(({ success, ...endings }) => {
      this.networkManager.setConfig(endings);
      this.networkManager.fetchApplicationStructure({ success });
    });
    const stored = await readOld<AppMetadata>((answers) => this.fileManager.openOldMetadata(answers));
    this.oldPaths = await readOld<SchemasPaths>((answers) => this.fileManager.openOldPathConfig(answers));
    // Its texts are in another language.
    this.oldAppMetadata = this.userSyncConfig.cultureChanged ? null : stored;
    const metadata = { oldMetadata: this.oldAppMetadata, newMetadata: this.newAppMetadata };
    const comparer = AppMetadataBaseComparer.createComparer(metadata);
    const difference = comparer.calculateDifference();
    const isSound = await this.checkOldItems(difference);
    this.appMetadataDifference = withoutMissing(difference, this.newAppMetadata.attachedMetadata ?? {}, isSound);
    return !comparer.areEqual(this.appMetadataDifference) || !this.oldPaths?.schemas;
  }

  /** Finds out which of the unchanged items can be taken over: those that the device still has as they came. */
  private async checkOldItems(difference: Difference): Promise<(section: Section, name: string) => boolean> {
    const sound = new Set<string>();
    const check = async (section: Section, name: string) => {
      if (await this.isSound(section, name)) sound.add(`${section} ${name}`);
    };
    await Promise.all(sections.flatMap((section) => difference[section].unchanged.map((name) => check(section, name))));
    return (section, name) => sound.has(`${section} ${name}`);
  }

  /** A module that is no script may have come so, or may have been damaged: the server says whether it has another. */
  private async isSound(section: Section, name: string): Promise<boolean> {
    for (const type of filesOf[section]) {
      const path = pathOf(name, type);
      const found = await this.inspection?.look(path);
      if (!found) return false;
      this.basis.texts[path] = found.mark;
      if (found.oddText === undefined) continue;
      const isWritten =
        section === "models" || isGeneratedPage(this.newAppMetadata.attachedMetadata?.[section]?.[name]);
      if (isWritten || (await this.hasOther(section, name, found.oddText))) return false;
    }
    return true;
  }

  /** Where nobody answers that, the run goes on with what there is: it may have much to send. */
  private async hasOther(section: Section, name: string, known: string): Promise<boolean> {
    const { culture } = this.userSyncConfig;
    const request = { name, culture, isSystem: section === "sys", known, suppressRequestEvents: true };
    try {
      const text = await promised<string>((answers) =>
        MobileCodeService.getStructureElement({ ...request, ...answers }),
      );
      return markOf(text) !== markOf(known);
    } catch (error) {
      if (isSilence(error)) throw error;
      return false;
    }
  }

  /** Fills the new revision's folder. When only the switches have changed there is nothing to fetch, and no new table. */
  async saveMetadata(isStructureChanged: boolean): Promise<void> {
    await promised<void>((answers) => this.directoryManager.prepareDirectoryStructure(answers));
    await this.copyUnchangedItems();
    await this.createNewAppMetadataFile();
    if (isStructureChanged) {
      await this.createAutogeneratedItems();
      await this.fetchChangedItems();
    }
    await writeBasis(AppDirectoryStructure.getAppStructurePathConfigForRevision(this.newRevision), this.basis);
    this.pathsConfig = await promised<SchemasPaths>((answers) => this.fileManager.finalize(answers));
    if (isStructureChanged) await this.prepareDatabase();
    await this.saveMobileSettings();
  }

  async copyUnchangedItems(): Promise<void> {
    for (const section of sections) {
      for (const type of filesOf[section]) {
        const { unchanged } = this.appMetadataDifference[section];
        const copy = (name: string) => promised<void>((answers) => this.fileManager.copy({ name, type, ...answers }));
        await Promise.all(unchanged.map(copy));
      }
    }
  }

  async createNewAppMetadataFile(): Promise<void> {
    await this.createFile("", ItemTypes.AppMetadata, JSON.stringify(this.newAppMetadata));
  }

  /** Writes the pages that the server has no module for. What is left in the list of new modules is to be fetched. */
  async createAutogeneratedItems(): Promise<void> {
    const { sourcecode } = this.appMetadataDifference;
    const pages = sourcecode.new.filter(isGeneratedPage);
    sourcecode.new = sourcecode.new.filter((item) => !isGeneratedPage(item));
    const write = ({ name = "", modelName, pageType }: GeneratedPage) =>
      this.createFile(
        name,
        ItemTypes.Src,
        PageCodeGenerator.create({ modelName, pageType: pageType as PageType }).generate(),
      );
    await Promise.all(pages.map(write));
  }

  fetchChangedItems(): Promise<void> {
    const { networkManager, userSyncConfig } = this;
    const { synchronizationBegin, itemSynchronized, scope } = userSyncConfig;
    return promised<void>(({ success, failure, cancelled }) => {
      const fetchBegin = (itemCount: number) => {
        this.itemCount = itemCount;
        run(synchronizationBegin, scope, [{ syncStep: SyncSteps.Structure, itemCount }]);
        if (itemCount === 0) success();
      };
      const keep = async (item: FetchedItem) => {
        try {
          await this.onItemFetched(item);
        } catch (error) {
          networkManager.hasErrors = true;
          failure(error);
        }
        if (networkManager.hasErrors) return;
        this.itemsSynchronized++;
        run(itemSynchronized, scope, [{ itemsSynchronized: this.itemsSynchronized }]);
        if (this.itemsSynchronized === this.itemCount) success();
      };
      networkManager.setConfig({ fetchBegin, itemFetched: (item) => void keep(item), failure, cancelled });
      networkManager.fetchItems(this.appMetadataDifference);
    });
  }

  /** From the description of a model its class is written, too. */
  async onItemFetched({ name, type, body }: FetchedItem): Promise<void> {
    await this.createFile(name, type, body);
    if (type !== ItemTypes.Metadata) return;
    const metadata = ModelMetadata.create(decode(body) as object);
    await this.createFile(name, ItemTypes.Src, ModelCodeGenerator.create({ metadata }).generate());
  }

  private createFile(name: string, type: ItemType, text: string): Promise<void> {
    this.basis.texts[pathOf(name, type)] = markOf(text);
    return promised((answers) => this.fileManager.create({ name, type, text, ...answers }));
  }

  prepareDatabase(): Promise<void> {
    const { isFirstSync, oldRevision, newRevision } = this;
    const { checkForPredefinedDatabase } = this.userSyncConfig;
    const revisions = { checkForPredefinedDatabase, isFirstSync, oldRevision, newRevision };
    return promised((answers) => databaseStructureSyncModule.synchronize({ ...revisions, ...answers }));
  }

  /** From here on the new revision is used at the next start. */
  async saveMobileSettings(): Promise<void> {
    const data = {
      ApplicationRevision: this.oldRevision ?? this.newRevision,
      NewApplicationRevision: this.newRevision,
      ...(this.isFirstSync && { BackgroundSyncMode: constants.DefaultBackgroundSyncMode }),
    };
    await promised((answers) => mobileSettingsManager.save({ data, ...answers }));
    forgetCurrentModels();
    currentUserInfo.applicationRevision = data.ApplicationRevision;
    currentUserInfo.newApplicationRevision = data.NewApplicationRevision;
    if (data.BackgroundSyncMode) currentUserInfo.backgroundSyncMode = data.BackgroundSyncMode;
  }

  finishWithChanges(): StructureResult {
    const { isFirstSync, oldRevision, newRevision, pathsConfig, newAppMetadata: appMetadata } = this;
    return { isFirstSync, oldRevision, newRevision, isMetadataChanged: true, pathsConfig, appMetadata };
  }

  /** The revision before stays the newest. */
  async finishWithoutChanges(): Promise<StructureResult> {
    await this.inspection?.keep();
    const revision = this.oldRevision as number;
    return {
      isFirstSync: false,
      oldRevision: revision,
      newRevision: revision,
      isMetadataChanged: false,
      pathsConfig: this.oldPaths as SchemasPaths,
      appMetadata: this.oldAppMetadata ?? this.newAppMetadata,
    };
  }
}

/** Where an item lies below a revision's folder. */
function pathOf(name: string, type: ItemType): string {
  const place = placeOf(name, type, { root: "", src: "/src", metadata: "/metadata" });
  return `${place.syncItemDirectory}/${place.fileName}`;
}

/** Nothing where there is none, or a damaged one: then all is made anew. */
async function readOld<T>(read: (answers: PromiseAnswers<string | undefined>) => void): Promise<T | null> {
  try {
    return decode((await promised(read)) ?? "", true) as T | null;
  } catch (error) {
    if (isSilence(error)) throw error;
    return null;
  }
}

export const appStructureSyncModule = singleton(AppStructureSyncModule, "Quovane.Sync.AppStructureSyncModule");
