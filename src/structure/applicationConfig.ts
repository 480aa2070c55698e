import { featureUtils } from "#core/application/featureUtils";
import { SortedCollection } from "#core/collections/sortedCollection";
import { logger } from "#core/log/logger";
import { serializer } from "#core/serializing/serializer";
import type { NamedModel } from "#core/services/applicationConfig";
import { findText } from "#core/texts/texts";
import { currentUserInfo } from "#core/user/currentUserInfo";
import { LogDestination } from "#core/vocabulary/enums";
import { queryFilterConverter } from "#data/dataService/queryFilterConverter";
import type { FilterConfig } from "#data/filters/filter";
import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import type { QueryConfig } from "#data/queries/queryConfig";
import { File } from "#device/files/file";
import { promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { compareValues, KeyedCollection } from "#toolkit/collections/keyedCollection";
import { ownValue } from "#toolkit/objects";
import { AppDirectoryStructure } from "./appDirectoryStructure";
import type { structureLoader } from "./loading/structureLoader";
import type { CacheConfig, ImportItem, Manifest, ModelEntry, ModuleEntry } from "./manifest";
import { findByName, nameOf } from "./manifestMerge";
import { importItems, ManifestMerger } from "./manifestMerger";
import { ModelConfig } from "./modelConfig";
import type { StandardDetailSettings } from "./pageSettings";

/** A group of the main menu with its sections. */
export interface ModuleGroup {
  menuConfig: { Position?: number };
  modules: ModuleEntry[];
}

/** An entry of the main menu or of the settings page. */
export interface MenuAction {
  name: string;
  /** Of the component that shows it on the settings page. */
  id?: string;
  position?: number;
  caption?: string;
  iconCls?: string;
  markerValue?: string;
  actionClassName?: string;
  actionClassConfig?: object;
}

/** The records of another model that a record page shows and reads with its record. */
export interface AssociationConfig {
  queryConfig: QueryConfig;
  modelName?: string;
  parentColumnName?: string;
  masterColumnName?: string;
  name?: string;
  filters?: unknown;
}

const byPosition = (a: { Position?: number }, b: { Position?: number }) => compareValues(a.Position, b.Position);

/** Fills in what the server leaves out: the names of pages, and texts in place of their keys. */
function complete(manifest: Manifest): Manifest {
  for (const [modelName, entry] of Object.entries(manifest.Models ?? {})) addPageNames(modelName, entry);
  for (const entry of Object.values(manifest.Modules ?? {})) translateTitle(entry);
  return manifest;
}

/** A page that is null stays so: the model has none. */
function addPageNames(modelName: string, entry: ModelEntry): void {
  for (const type of ["Grid", "Preview", "Edit"] as const) {
    if (!Object.hasOwn(entry, type)) entry[type] = `Mobile${modelName}${type}Page`;
  }
}

function translateTitle(entry: ModuleEntry): void {
  entry.Title = findText(String(entry.Title));
}

/** All that the server has configured: it is made anew with each `load`, and everybody asks here. */
class ApplicationConfig extends Base {
  models = KeyedCollection.create() as KeyedCollection<ModelConfig>;
  moduleGroups = KeyedCollection.create() as KeyedCollection<ModuleGroup>;
  /** The sections that are not hidden. */
  modules: ModuleEntry[] = [];
  /** The packages as the server gave them. */
  manifests: readonly Manifest[] | null = null;
  /** What they make together. */
  manifest: Manifest | null = null;
  queryFilters: Record<string, unknown> | null = null;
  requiredDataFilters: Record<string, unknown> | null = null;
  /** These two are there before the configuration, and outlive it. */
  readonly menuActions = SortedCollection.create() as SortedCollection<MenuAction>;
  readonly settingsActions = SortedCollection.create() as SortedCollection<MenuAction>;

  load(manifests: readonly Manifest[]): void {
    this.clear();
    // The native side has merged them.
    const isMerged = featureUtils.useNativeMetadataSync() || featureUtils.useNativeFullSynchronization();
    const manifest = isMerged ? (manifests[0] ?? {}) : this.mergeManifests(manifests);
    this.manifests = manifests;
    this.manifest = this.generateManifest(manifest);
  }

  clear(): void {
    this.models.clear();
    this.moduleGroups.clear();
    this.modules = [];
    this.manifest = null;
    this.manifests = null;
    this.queryFilters = null;
    this.requiredDataFilters = null;
  }

  mergeManifests(manifests: readonly Manifest[]): Manifest {
    return ManifestMerger.create({ manifests }).merge();
  }

  generateManifest(manifest: Manifest): Manifest {
    this.initializeModels(manifest);
    this.initializeModuleGroups(manifest);
    this.initializeModules(manifest);
    return manifest;
  }

  initializeModels({ Models = {} }: Manifest): void {
    for (const [modelName, entry] of Object.entries(Models)) {
      addPageNames(modelName, entry);
      this.models.add(modelName, Object.assign(ModelConfig.create({ modelName }), entry));
    }
  }

  initializeModuleGroups({ ModuleGroups = {} }: Manifest): void {
    for (const [name, menuConfig] of Object.entries(ModuleGroups)) {
      this.moduleGroups.add(name, { menuConfig, modules: [] });
    }
    this.moduleGroups.sort((a, b) => byPosition(a.menuConfig, b.menuConfig));
  }

  initializeModules({ Modules = {} }: Manifest): void {
    for (const entry of Object.values(Modules)) {
      translateTitle(entry);
      if (entry.Hidden) continue;
      this.moduleGroups.get(entry.Group ?? "")?.modules.push(entry);
      this.modules.push(entry);
    }
    this.moduleGroups.each(({ modules }) => void modules.sort(byPosition));
  }

  getModelName(model: NamedModel): string {
    return typeof model === "string" ? model : model.getName();
  }

  /** The configuration of a model; one that isn't configured gets an empty one. */
  getModelConfig(model: NamedModel): ModelConfig {
    const modelName = this.getModelName(model);
    return this.models.get(modelName) ?? this.models.add(modelName, ModelConfig.create({ modelName }));
  }

  getCacheConfig(modelName: string): CacheConfig | undefined {
    return this.getModelConfig(modelName).CacheConfig;
  }

  getDetailConfigByModel(model: NamedModel, detailModelName: string): StandardDetailSettings | undefined {
    const details = this.getModelConfig(model).details.getCollection();
    return details.findBy((detail) => detail.model === detailModelName);
  }

  /** What a record page reads, to be changed by who asks; with the imported columns when they are wanted. */
  getRecordQueryConfig(modelName: string, appendSyncColumns = false): QueryConfig {
    const query = this.getModelConfig(modelName).recordQueryConfig.clone();
    if (appendSyncColumns) {
      this.appendModelDataImportConfigColumns(query);
      this.appendDetailColumns(query);
    }
    return query;
  }

  /** Adds what lists and business rules read, and what is imported, as far as the model has it. */
  appendModelDataImportConfigColumns(queryConfig: QueryConfig): void {
    const { gridQueryConfig, businessRulesModelColumns } = this.getModelConfig(queryConfig.modelName ?? "");
    const model = find<BaseModelClass>(queryConfig.modelName ?? "");
    const isThere = (path: string) =>
      !model || modelUtils.isOppositeReferenceColumn(path) || model.hasColumn(path.split(".")[0] ?? "");
    const imported = this.getSyncColumns(queryConfig.modelName ?? "");
    const wanted = [...gridQueryConfig.columns, ...businessRulesModelColumns, ...imported];
    queryConfig.addColumns(wanted.filter(isThere));
  }

  /** A row may stand in several details of one model: each reads all that is kept of it. */
  private appendDetailColumns({ associationsConfig }: QueryConfig): void {
    const queries = associationsConfig.getRange();
    for (const query of queries) this.appendModelDataImportConfigColumns(query);
    for (const query of queries) {
      const others = queries.filter(({ modelName }) => modelName === query.modelName);
      query.addColumns(...others.map(({ columns }) => columns));
    }
  }

  /** The details of a record page. The queries are the model's own: the imported columns stay in them. */
  getAssociationsConfigs(modelName: string, appendSyncColumns = false): AssociationConfig[] {
    const { recordQueryConfig, columnSets } = this.getModelConfig(modelName);
    if (appendSyncColumns) this.appendDetailColumns(recordQueryConfig);
    const associations: AssociationConfig[] = [];
    recordQueryConfig.associationsConfig.eachKey((key, queryConfig) => {
      const detail = columnSets.get(String(key));
      if (!detail) return;
      const { modelName, foreignKey: parentColumnName, primaryKey: masterColumnName, name, filters } = detail;
      associations.push({ queryConfig, modelName, parentColumnName, masterColumnName, name, filters });
    });
    return associations;
  }

  /** By the names of their models: of several with one model the last. */
  getModelAssociationsConfigs(modelName: string, appendSyncColumns = false): Record<string, AssociationConfig> {
    const associations = this.getAssociationsConfigs(modelName, appendSyncColumns);
    return Object.fromEntries(associations.map((association) => [String(association.modelName), association]));
  }

  /** A section, hidden or not. */
  getModuleConfig(name: string): ModuleEntry | undefined {
    return ownValue(this.manifest?.Modules ?? {}, name) as ModuleEntry | undefined;
  }

  isModule(name: string): boolean {
    return this.modules.some(({ Model }) => Model === name);
  }

  getModuleConfigByModel(model: NamedModel): ModuleEntry | null {
    const modelName = this.getModelName(model);
    return this.modules.find(({ Model }) => Model === modelName) ?? null;
  }

  getModuleGroupsConfig(): KeyedCollection<ModuleGroup> {
    return this.moduleGroups;
  }

  hasPreviewPage(modelName: string): boolean {
    return this.getModuleConfig(modelName) !== undefined;
  }

  checkIfModuleAvailable(moduleName: string): boolean {
    const entry = this.getModuleConfig(moduleName);
    return entry !== undefined && !entry.Hidden;
  }

  getCustomSchemas(): string[] {
    return this.manifest?.CustomSchemas ?? [];
  }

  getSettings(): Record<string, unknown> {
    return this.manifest?.Settings ?? {};
  }

  getSettingsByName(name: string): unknown {
    return ownValue(this.getSettings(), name);
  }

  getOfflineModels(): string[] {
    return this.manifest?.OfflineModels ?? [];
  }

  isHybridModeDisabled(): boolean | null {
    if (this.manifest) return Boolean(this.manifest.DisableHybridMode);
    logger.warn("Can't determine if HybridMode is disabled, because manifest is not initialized!");
    return null;
  }

  getTabletViewMode(): string | false | undefined {
    if (this.manifest) return this.manifest.TabletViewMode;
    logger.warn("Can't get property, because manifest is not initialized");
    return false;
  }

  /** How a model is imported: its name alone stands for an import with all defaults. */
  getModelDataImportConfig(modelName: string): string | ImportItem | null {
    const items = this.manifest?.SyncOptions?.ModelDataImportConfig ?? [];
    return findByName(items, modelName).foundObject as string | ImportItem | null;
  }

  getSyncColumns(modelName: string): string[] {
    const item = this.getModelDataImportConfig(modelName);
    const columns = typeof item === "object" ? item?.SyncColumns : null;
    return Array.isArray(columns) ? columns.map((column) => nameOf(column) as string) : [];
  }

  /** The models that the first import brings. */
  getRequiredDataModels(): string[] {
    const items = importItems(this.manifest ?? {}).filter(({ RequiredDataFilter }) => RequiredDataFilter);
    return items.map(({ Name }) => Name as string);
  }

  getRequiredDataFilter(modelName: string): unknown {
    this.requiredDataFilters ??= ManifestMerger.create({ manifests: this.manifests }).mergeRequiredDataFilters();
    return ownValue(this.requiredDataFilters, modelName);
  }

  /** The server's condition on the records of an imported model. */
  getQueryFilter(modelName: string): unknown {
    if (!this.queryFilters) {
      const manifests = this.manifests ?? [];
      this.convertSyncFiltersToQueryFilters(this.getConfigsWithSyncFilter(manifests));
      this.queryFilters = ManifestMerger.create({ manifests }).mergeQueryFilters();
    }
    return ownValue(this.queryFilters, modelName);
  }

  /** The import items that have only the older form of a condition. */
  getConfigsWithSyncFilter(manifests: readonly Manifest[]): ImportItem[] {
    const items = manifests
      .flatMap(importItems)
      .filter(({ SyncFilter, QueryFilter }) => SyncFilter && !Array.isArray(SyncFilter) && !QueryFilter);
    for (const { Name } of items) {
      const advice = `Please use 'QueryFilter' instead [For model: ${Name}]`;
      logger.warn(`Manifest property 'SyncFilter' is deprecated. ${advice}`, LogDestination.Console);
    }
    return items;
  }

  /** Gives the items the newer form, in place. Their models, and those to which the conditions lead, must be loaded. */
  convertSyncFiltersToQueryFilters(items: readonly ImportItem[]): void {
    for (const item of items) {
      const filter = item.SyncFilter as FilterConfig;
      const isEmpty = Object.keys(filter).length === 0;
      const converted = isEmpty ? null : queryFilterConverter.convert(filter, item.Name ?? "");
      item.QueryFilter = serializer.getSerializableProperty(converted, true);
    }
  }

  /** Writes the configuration of the newest revision into its folder, unless it is there. */
  async updateManifestFile(): Promise<void> {
    const name = AppDirectoryStructure.getAppManifestFilePathForRevision(currentUserInfo.getCurrentRevision() ?? 0);
    const exists = await File.exists({ name }).catch(() => false);
    if (!exists) await this.saveManifestToFile(name);
  }

  /** What is loaded stays as it is. */
  async saveManifestToFile(filePath: string): Promise<void> {
    const manifests = this.manifests ?? [];
    const items = this.getConfigsWithSyncFilter(manifests);
    const modelNames = [...new Set(items.map(({ Name }) => Name ?? ""))];
    const loader = find<typeof structureLoader>("Quovane.StructureLoader") as typeof structureLoader;
    await promised<void>((answers) => loader.loadModelsWithDependencies({ modelNames, ...answers }));
    this.convertSyncFiltersToQueryFilters(items);
    const content = this.mergeManifests(manifests);
    // A package that is the configuration itself has been completed: the texts in it are no keys any more.
    if (this.manifest !== manifests[0]) complete(content);
    // It gets its name when it is complete: nobody writes it again.
    const sourceFilePath = `${filePath}.part`;
    const file = await File.create({ name: sourceFilePath });
    await file?.write({ text: JSON.stringify(content) });
    const destinationFileName = filePath.slice(filePath.lastIndexOf("/") + 1);
    await promised<void>((answers) => File.rename({ sourceFilePath, destinationFileName, ...answers }));
  }
}

export const applicationConfig = singleton(ApplicationConfig, "Quovane.ApplicationConfig");
