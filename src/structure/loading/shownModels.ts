import type { BaseModelClass } from "#data/models/baseModel";
import { modelUtils } from "#data/models/modelUtils";
import { promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { applicationConfig } from "../applicationConfig";
import type { OrderedCollection, OrderedItem } from "../orderedCollection";
import { addOnce, classOf, lookupTarget, type PageConfig } from "./dependencies";
import { inSteps, type LoadConfig, type SchemaLoading } from "./schemaLoading";

export interface PageLoad extends LoadConfig {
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

/** Loads the models that pages show, for whoever can load modules. */
export class ShownModels extends Base {
  declare loadSchemas: SchemaLoading["loadSchemas"];

  loadGridPageModelDependencies(config: PageLoad): void {
    const { modelName = "" } = config.pageConfig;
    inSteps(this, config, async () => {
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
    inSteps(this, config, async () => {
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
    inSteps(this, config, async () => {
      for (let path = lookupColumnPaths.pop(); path !== undefined; path = lookupColumnPaths.pop()) {
        const columnNames = modelUtils.getLookupPathColumns(path);
        await promised<void>((answers) =>
          this.loadLookupSubColumnModels({ model, columnNames, cancellationId, ...answers }),
        );
      }
    });
  }

  loadLookupSubColumnModels(config: LoadConfig & { model: BaseModelClass | undefined; columnNames: string[] }): void {
    inSteps(this, config, async (load) => {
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
    inSteps(this, config, async () => {
      for (let detail = details.pop(); detail; detail = details.pop()) {
        const model = classOf(detail.modelName);
        const targets: Targets = { models: [], paths: [] };
        this.resolveColumnCollectionModelDependencies(model, detail.columns, targets.models, targets.paths);
        await this.loadTargets(model, targets, cancellationId);
      }
    });
  }
}
