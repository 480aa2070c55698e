import { ItemNotFoundException } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import { ModelColumnDefaultValueTypes, PageTypes } from "#core/vocabulary/enums";
import { applicationUtils } from "#data/application/applicationUtils";
import type { BaseModelClass } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import { modelUtils } from "#data/models/modelUtils";
import { answer, endSilently, isSilence, promised, run } from "#toolkit/answer";
import { mix } from "#toolkit/classes/mixin";
import { singleton } from "#toolkit/classes/publish";
import { root } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { ownValue } from "#toolkit/objects";
import type { SchemasPaths } from "../appDirectoryStructure";
import { applicationConfig } from "../applicationConfig";
import type { ModelEntry } from "../manifest";
import { PageCodeGenerator } from "../revision/pageCode";
import { revisionManager } from "../revision/revisionManager";
import { addOnce, classOf, findPage, lookupTargets, type PageConfig } from "./dependencies";
import { inSteps, type LoadConfig, SchemaLoading } from "./schemaLoading";
import { type PageLoad, ShownModels } from "./shownModels";

const entryOf = (modelName: string) =>
  ownValue(applicationConfig.manifest?.Models ?? {}, modelName) as ModelEntry | undefined;

/**
 * Runs the scripts of the current revision, each once and when it is first needed. A file that can't be loaded has the
 * revision given up: then nobody is answered, and the page hears of it from the revision manager.
 */
class StructureLoader extends mix(SchemaLoading, ShownModels) {
  /** The models whose pages have all that they share. */
  modelsCache: string[] = [];

  /** With other scripts comes another configuration, which doesn't know yet what modules say of the models' pages. */
  override initialize(schemaPaths: SchemasPaths, force = false): void {
    if (force === true) this.modelsCache = [];
    super.initialize(schemaPaths, force);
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
    await applicationConfig.updateManifestFile().catch((error) => {
      // A module that it needs can't be loaded.
      if (isSilence(error)) throw error;
    });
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
    inSteps(this, config, async (load) => {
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
  loadPage({ pageName, ...config }: LoadConfig & { pageName: string }): void {
    const { cancellationId } = config;
    const classes = new PageClasses(config);
    inSteps(this, classes.answers, async () => {
      const page = { pageName, pageConfig: this.findModelConfigForPage(pageName), cancellationId };
      await promised<void>((answers) => this.loadModuleSchemas({ ...page, ...answers }));
      await promised<void>((answers) => {
        const success = () => {
          classes.note();
          answers.success();
        };
        this.loadPageSchemas({ ...page, ...answers, success });
      });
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
    const { runs } = this;
    inSteps(this, config, async (load) => {
      const schemas = await promised<string[]>(({ success, cancelled }) =>
        this.resolveModelDependencies(pageConfig, success, cancellationId, cancelled),
      );
      await load(schemas);
      if (runs === this.runs) addOnce(this.modelsCache, [modelName]);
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
    const classes = new PageClasses(config);
    inSteps(this, classes.answers, async (load) => {
      const path = this.getPathBySchemaName(pageName);
      if (path) {
        await load([pageName]);
        this.runs.restorePage(path);
      } else runGeneratedPage(pageName, pageConfig);
      classes.note();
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
}

/** The classes of one page. Until its loader hears that all is there, the scripts of other pages may have named theirs. */
class PageClasses {
  private classes: unknown;
  readonly answers: LoadConfig;

  constructor(config: LoadConfig) {
    const success = () => {
      root.LastLoadedPageData = this.classes;
      run(config.success, config.scope, []);
    };
    this.answers = { ...config, success };
  }

  /** Right after the page's own script has run. */
  note(): void {
    this.classes = root.LastLoadedPageData;
  }
}

/** A page that is neither configured nor delivered must not open as the one that was loaded before. */
function runGeneratedPage(pageName: string, { modelName, pageType }: PageConfig): void {
  if (!modelName || !pageType) throw ItemNotFoundException.create({ message: `There is no page "${pageName}"` });
  const thrown = environment.runScript(PageCodeGenerator.create({ modelName, pageType }).generate());
  if (thrown) throw thrown.error;
}

export const structureLoader = singleton(StructureLoader, "Quovane.StructureLoader");
