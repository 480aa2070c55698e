import { ItemNotFoundException, RevisionFileException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { Cancellable } from "#core/operations/cancellable";
import { LogDestination, ModelColumnDefaultValueTypes, PageTypes } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils } from "#data/models/modelUtils";
import { type Answers, answer, endSilently, promised, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { mix } from "#toolkit/classes/mixin";
import { singleton } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { ownValue } from "#toolkit/objects";
import type { SchemasPaths } from "../appDirectoryStructure";
import { applicationConfig } from "../applicationConfig";
import type { ModelEntry } from "../manifest";
import type { OrderedCollection, OrderedItem } from "../orderedCollection";
import { PageCodeGenerator } from "../revision/pageCode";
import { revisionManager } from "../revision/revisionManager";
import { addOnce, findPage, lookupTarget, lookupTargets, type PageConfig } from "./dependencies";
import { ScriptRuns } from "./scriptRuns";

interface LoadConfig extends Answers {
  /** Under this key the load can be cancelled. */
  cancellationId?: string | null;
}
interface PageLoad extends LoadConfig {
  pageConfig: PageConfig;
}
interface PathsLoad extends LoadConfig {
  model: BaseModelClass | undefined;
  lookupColumnPaths: string[];
}

/** Where columns lead to: models, and paths such as "Account.Owner.Name" that go through several. */
interface Targets {
  models: string[];
  paths: string[];
}

/** A group of columns of a record page, or a detail. */
interface ColumnSet extends OrderedItem {
  isStandardDetail?: boolean;
  /** The model of a standard detail. */
  model?: string;
  /** The model of an embedded one. */
  modelName?: string;
  columns?: OrderedCollection;
}

const classOf = (modelName: string | undefined) => (modelName ? find<BaseModelClass>(modelName) : undefined);
const entryOf = (modelName: string) =>
  ownValue(applicationConfig.manifest?.Models ?? {}, modelName) as ModelEntry | undefined;

/**
 * Runs the scripts of the current revision, each once and when it is first needed. A file that can't be loaded has the
 * revision given up: then nobody is answered, and the page hears of it from the revision manager.
 */
class StructureLoader extends mix(Base, Cancellable) {
  schemaPaths: SchemasPaths | null = null;
  /** What has run in this page: the names of modules, and the paths of system scripts. */
  structureItemsCache: string[] = [];
  /** The models whose pages have all that they share. */
  modelsCache: string[] = [];
  isInitialized = false;
  private runs = new ScriptRuns();

  /** Takes the scripts of a revision. Those of another one replace them only by force: they run anew. */
  initialize(schemaPaths: SchemasPaths, force = false): void {
    if (this.isInitialized && force !== true) return;
    this.schemaPaths = schemaPaths;
    this.structureItemsCache = [];
    this.runs = new ScriptRuns();
    this.isInitialized = true;
  }

  getUncachedItems(items: readonly string[]): string[] {
    return items.filter((item) => !this.structureItemsCache.includes(item));
  }

  getPathBySchemaName(schemaName: string): string | undefined {
    return ownValue(this.schemaPaths?.schemas ?? {}, schemaName) as string | undefined;
  }

  hasSchema(schemaName: string): boolean {
    return Boolean(this.getPathBySchemaName(schemaName));
  }

  getSchemaPaths(schemaNames: readonly string[]): string[] {
    return schemaNames.flatMap((name) => {
      const path = this.getPathBySchemaName(name);
      if (!path) logger.warn(`Path for schema '${name}' not found.`);
      return path ?? [];
    });
  }

  /** The one way in which modules are loaded: all of a list together, run in its order. */
  loadSchemas(schemaNames: readonly string[], { cancellationId, ...answers }: LoadConfig): void {
    answer(answers, () => {
      const names = this.getUncachedItems(schemaNames);
      const paths = this.getSchemaPaths(names);
      return paths.length > 0 ? this.runSchemas(names, paths, cancellationId) : [];
    });
  }

  private async runSchemas(names: string[], paths: string[], cancellationId: LoadConfig["cancellationId"]) {
    const { files, isCancelled } = await this.runFiles(names, paths, cancellationId);
    if (files.length > 0) {
      logger.error(RevisionFileException.create({ files }), LogDestination.Analytics);
      if (!isCancelled) revisionManager.revertToPrevious();
    }
    return files.length > 0 || isCancelled ? endSilently() : ([] as []);
  }

  /** Runs files as one cancellable operation; answers those that can't be loaded. */
  private async runFiles(items: string[], paths: string[], cancellationId: LoadConfig["cancellationId"]) {
    let isStarted = false;
    const started = () => {
      isStarted = true;
    };
    const operation = this.startCancellableOperation({ cancellationId, started });
    if (!isStarted) endSilently();
    const { runs } = this;
    const files = await runs.run(paths);
    // Another revision may have come meanwhile, whose scripts haven't run.
    if (files.length === 0 && runs === this.runs) addOnce(this.structureItemsCache, items);
    const isCancelled = await new Promise<boolean>((end) =>
      this.finishCancellableOperation({
        cancellationId,
        operation,
        finished: () => end(false),
        cancelled: () => end(true),
      }),
    );
    return { files, isCancelled };
  }

  loadApplicationStructure(config: LoadConfig): void {
    this.loadApplicationScripts(config);
  }

  /** Runs the system's scripts: the manifest above all. The texts come with the application. */
  loadApplicationScripts({ cancellationId, ...answers }: LoadConfig): void {
    answer(answers, () => {
      const { sys = {} } = this.schemaPaths ?? {};
      delete sys.sysstrings;
      const paths = this.getUncachedItems(Object.values(sys));
      return paths.length > 0 ? this.runSystemScripts(paths, cancellationId) : [];
    });
  }

  private async runSystemScripts(paths: string[], cancellationId: LoadConfig["cancellationId"]) {
    const { runs } = this;
    const { files, isCancelled } = await this.runFiles(paths, paths, cancellationId);
    // Without its manifest the application is nothing.
    const { appmanifest } = this.schemaPaths?.sys ?? {};
    if (appmanifest && runs.failureOf(appmanifest)) files.push(appmanifest);
    if (files.length > 0) {
      logger.error(`Application structure files can't be loaded: ${files.join(", ")}`);
      revisionManager.revertToPrevious();
    }
    if (files.length > 0 || isCancelled) endSilently();
    await applicationConfig.updateManifestFile().catch(() => {});
    return [] as [];
  }

  loadModels({ modelNames, ...config }: LoadConfig & { modelNames?: readonly string[] | null }): void {
    this.loadSchemas(modelNames ?? [], config);
  }

  loadCustomSchemas(config: LoadConfig): void {
    this.loadSchemas(applicationConfig.getCustomSchemas(), config);
  }

  loadSyncExtensions(config: LoadConfig): void {
    this.loadSchemas(applicationConfig.manifest?.SyncExtensions ?? [], config);
  }

  /** Loads models and what they refer to, but not what that refers to. */
  loadModelsWithDependencies(config: LoadConfig & { modelNames?: readonly string[] | null }): void {
    const modelNames = config.modelNames ?? [];
    this.inSteps(config, async (load) => {
      await load(modelNames);
      const dependencies: string[] = [];
      for (const name of modelNames) {
        addOnce(dependencies, [...(entryOf(name)?.RequiredModels ?? []), ...lookupTargets(classOf(name))]);
      }
      await load(dependencies);
    });
  }

  /** All in one go: side by side, loads under one key would cancel each other. */
  loadModelExtensions({ models, ...config }: LoadConfig & { models: readonly string[] }): void {
    this.loadSchemas([...new Set(models.flatMap((name) => entryOf(name)?.ModelExtensions ?? []))], config);
  }

  /** Loads a page with the models that it needs and shows; `Quovane.LastLoadedPageData` then tells its classes. */
  loadPage(config: LoadConfig & { pageName: string }): void {
    const { pageName, cancellationId } = config;
    this.inSteps(config, async () => {
      const page = { pageName, pageConfig: this.findModelConfigForPage(pageName), cancellationId };
      await promised<void>((answers) => this.loadModuleSchemas({ ...page, ...answers }));
      await promised<void>((answers) => this.loadPageSchemas({ ...page, ...answers }));
      await promised<void>((answers) => this.doLoadPageSchemas({ ...page, ...answers }));
    });
  }

  findModelConfigForPage(pageName: string): PageConfig {
    return findPage(applicationConfig.manifest?.Models ?? {}, pageName);
  }

  /** Loads what the pages of a model share. */
  loadModuleSchemas(config: PageLoad): void {
    const { pageConfig, cancellationId } = config;
    const { modelName } = pageConfig;
    if (modelName && this.modelsCache.includes(modelName)) {
      run(config.success, config.scope, []);
      return;
    }
    this.inSteps(config, async (load) => {
      const schemas = await promised<string[]>(({ success, cancelled }) =>
        this.resolveModelDependencies(pageConfig, success, cancellationId, cancelled),
      );
      await load(schemas);
      addOnce(this.modelsCache, [modelName]);
    });
  }

  /** Finds the modules that the pages of a model share; the models that it requires are loaded for that. */
  resolveModelDependencies(
    pageConfig: PageConfig,
    success: (schemaNames: string[]) => void,
    cancellationId?: string | null,
    cancelled?: () => void,
  ): void {
    const { modelName, modelConfig = {} } = pageConfig;
    const models = [...(modelConfig.RequiredModels ?? [])];
    addOnce(models, [modelName]);
    const finish = () => {
      this.addModelsForColumnsWithDefaultLookupValues(models);
      if (modelConfig.RequireLookupColumnsModels || applicationUtils.isOnlineMode()) {
        this.addLookupColumnsModels(classOf(modelName), models);
      }
      success(this.doResolveModelDependencies(modelConfig, models));
    };
    if (modelName) this.loadSchemas(models, { cancellationId, success: finish, cancelled });
    else success([]);
  }

  doResolveModelDependencies(modelConfig: NonNullable<PageConfig["modelConfig"]>, models: string[]): string[] {
    const extensions = models.flatMap((name) => entryOf(name)?.ModelExtensions ?? []);
    return [...new Set([...models, ...extensions, ...(modelConfig.PagesExtensions ?? [])])];
  }

  addLookupColumnsModels(model: BaseModelClass | undefined, requiredModels: string[]): void {
    addOnce(requiredModels, lookupTargets(model));
  }

  addModelsForColumnsWithDefaultLookupValues(requiredModels: string[]): void {
    const isWanted = (column: ColumnConfig) => this.isColumnWithDefaultLookupValue(column);
    for (const name of [...requiredModels]) addOnce(requiredModels, lookupTargets(classOf(name), isWanted));
  }

  /** New records are given the record that is the column's default. */
  isColumnWithDefaultLookupValue(columnConfig: ColumnConfig): boolean {
    const { Const, Settings } = ModelColumnDefaultValueTypes;
    const type = columnConfig.defValue?.type;
    return modelUtils.isLookupColumn(columnConfig) && (type === Const || type === Settings);
  }

  /** Runs the page's own module, or one written for it. */
  loadPageSchemas({ pageName, pageConfig, ...config }: PageLoad & { pageName: string }): void {
    this.inSteps(config, async (load) => {
      const path = this.getPathBySchemaName(pageName);
      if (path) {
        await load([pageName]);
        this.runs.restorePage(path);
      } else runGeneratedPage(pageName, pageConfig);
    });
  }

  /** Loads the models that the page shows. */
  doLoadPageSchemas(config: PageLoad): void {
    const { pageType } = config.pageConfig;
    if (pageType === PageTypes.Grid) this.loadGridPageModelDependencies(config);
    else if (pageType === PageTypes.Preview || pageType === PageTypes.Edit)
      this.loadRecordPageModelDependencies(config);
    else run(config.success, config.scope, []);
  }

  loadGridPageModelDependencies(config: PageLoad): void {
    const { modelName = "" } = config.pageConfig;
    this.inSteps(config, async () => {
      const model = classOf(modelName);
      const targets: Targets = { models: [], paths: [] };
      for (const column of applicationConfig.getModelConfig(modelName).gridQueryConfig.columns) {
        this.resolveColumnModelDependencies(model, column, targets.models, targets.paths);
      }
      await this.loadTargets(model, targets, config.cancellationId);
    });
  }

  loadRecordPageModelDependencies(config: PageLoad): void {
    const { pageConfig, cancellationId } = config;
    const { modelName = "" } = pageConfig;
    this.inSteps(config, async () => {
      const model = classOf(modelName);
      const targets: Targets = { models: [], paths: [] };
      const details: ColumnSet[] = [];
      applicationConfig
        .getModelConfig(modelName)
        .columnSets.getCollection()
        .each((set: ColumnSet) => {
          if (set.isStandardDetail) addOnce(targets.models, [set.model]);
          else if (set.modelName) {
            addOnce(targets.models, [set.modelName]);
            details.push(set);
          } else this.resolveColumnCollectionModelDependencies(model, set.columns, targets.models, targets.paths);
        });
      await this.loadTargets(model, targets, cancellationId);
      await promised<void>((answers) => this.loadRecordPageDetailModels({ details, cancellationId, ...answers }));
    });
  }

  /** Adds where the columns lead to, and those that are imported with the model. */
  resolveColumnCollectionModelDependencies(
    model: BaseModelClass | undefined,
    columnCollection: OrderedCollection | undefined,
    modelNames: string[],
    lookupColumnPaths: string[],
  ): void {
    const columns =
      columnCollection
        ?.getCollection()
        .getRange()
        .map(({ name }) => name) ?? [];
    for (const column of [...columns, ...(model ? applicationConfig.getSyncColumns(model.getName()) : [])]) {
      this.resolveColumnModelDependencies(model, column, modelNames, lookupColumnPaths);
    }
  }

  /** Adds the model to which a column refers, or the path that leads through several; a missing column adds nothing. */
  resolveColumnModelDependencies(
    model: BaseModelClass | undefined,
    columnName: string,
    modelNames: string[],
    lookupColumnPaths: string[],
  ): void {
    if (modelUtils.isLookupSubColumn(columnName)) lookupColumnPaths.push(columnName);
    else addOnce(modelNames, [lookupTarget(model, columnName)]);
  }

  private async loadTargets(
    model: BaseModelClass | undefined,
    { models, paths: lookupColumnPaths }: Targets,
    cancellationId: LoadConfig["cancellationId"],
  ): Promise<void> {
    await promised<void>((answers) => this.loadSchemas(models, { cancellationId, ...answers }));
    await promised<void>((answers) =>
      this.loadLookupSubColumnsModels({ model, lookupColumnPaths, cancellationId, ...answers }),
    );
  }

  /** Follows each path, the last first: only when a model is there does it tell where the next column leads to. */
  loadLookupSubColumnsModels(config: PathsLoad): void {
    const { model, lookupColumnPaths, cancellationId } = config;
    this.inSteps(config, async () => {
      for (let path = lookupColumnPaths.pop(); path !== undefined; path = lookupColumnPaths.pop()) {
        const columnNames = modelUtils.getLookupPathColumns(path);
        await promised<void>((answers) =>
          this.loadLookupSubColumnModels({ model, columnNames, cancellationId, ...answers }),
        );
      }
    });
  }

  loadLookupSubColumnModels(config: LoadConfig & { model: BaseModelClass | undefined; columnNames: string[] }): void {
    this.inSteps(config, async (load) => {
      let { model } = config;
      for (const name of config.columnNames) {
        const target = lookupTarget(model, name);
        if (!target) return;
        await load([target]);
        model = classOf(target);
      }
    });
  }

  /** Loads what embedded details show, the last detail first. */
  loadRecordPageDetailModels(config: LoadConfig & { details: ColumnSet[] }): void {
    const { details, cancellationId } = config;
    this.inSteps(config, async () => {
      for (let detail = details.pop(); detail; detail = details.pop()) {
        const model = classOf(detail.modelName);
        const targets: Targets = { models: [], paths: [] };
        this.resolveColumnCollectionModelDependencies(model, detail.columns, targets.models, targets.paths);
        await this.loadTargets(model, targets, cancellationId);
      }
    });
  }

  /** Loads in several steps, all under one key. */
  private inSteps(
    { cancellationId, ...answers }: LoadConfig,
    work: (load: (schemaNames: readonly string[]) => Promise<void>) => Promise<void>,
  ): void {
    const load = (schemaNames: readonly string[]) =>
      promised<void>((answers) => this.loadSchemas(schemaNames, { cancellationId, ...answers }));
    answer(answers, async () => {
      await work(load);
      return [];
    });
  }
}

/** A page that is neither configured nor delivered must not open as the one that was loaded before. */
function runGeneratedPage(pageName: string, { modelName, pageType }: PageConfig): void {
  if (!modelName || !pageType) throw ItemNotFoundException.create({ message: `There is no page "${pageName}"` });
  const thrown = environment.runScript(PageCodeGenerator.create({ modelName, pageType }).generate());
  if (thrown) throw thrown.error;
}

export const structureLoader = singleton(StructureLoader, "Quovane.StructureLoader");
