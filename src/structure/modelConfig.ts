import type { ModelEvent } from "#core/vocabulary/enums";
import type { ModelEventHandler, ModelSettings } from "#data/models/modelSettings";
import { QueryConfig } from "#data/queries/queryConfig";
import { Base } from "#toolkit/classes/base";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import type { ModelEntry } from "./manifest";
import { OrderedCollection } from "./orderedCollection";
import type {
  ActionSettings,
  BusinessRule,
  ColumnSet,
  GridSettings,
  ImageSettings,
  ModuleSettings,
  StandardDetailSettings,
} from "./pageSettings";

/** All that is configured for one model; every key of the model's manifest entry joins it. */
@published("Quovane.ModelConfig")
export class ModelConfig extends Base implements ModelSettings {
  /** Lists of related records on the record pages. */
  details = OrderedCollection.create() as OrderedCollection<StandardDetailSettings>;
  actions = OrderedCollection.create() as OrderedCollection<ActionSettings>;
  moduleConfig: ModuleSettings = {};
  businessRules = KeyedCollection.create() as KeyedCollection<BusinessRule>;
  /** The groups of columns, and the details, of the record pages. */
  columnSets = OrderedCollection.create() as OrderedCollection<ColumnSet>;
  /** What a record page reads: the record with its embedded details. */
  recordQueryConfig!: QueryConfig;
  gridConfig: GridSettings = {};
  gridQueryConfig!: QueryConfig;
  lookupGridConfig: GridSettings = {};
  lookupGridQueryConfig!: QueryConfig;
  previewConfig: Record<string, unknown> = {};
  requiredModelColumns: string[] = [];
  /** Read with every record, since business rules need them. */
  businessRulesModelColumns: string[] = [];
  modelName = "";
  defaultValuesFunc: ModelSettings["defaultValuesFunc"] = null;
  /** By event, then by the handler's name. */
  modelListeners: Record<string, Record<string, ModelEventHandler>> = {};
  getAlternativePrimaryDisplayColumnValueFunc: ModelSettings["getAlternativePrimaryDisplayColumnValueFunc"] = null;
  primaryColumnSetName: string | null = null;
  imageConfig: ImageSettings | null = null;
  /** From here on what the manifest says. First the names of the model's pages; null: it has none. */
  declare Grid?: ModelEntry["Grid"];
  declare Preview?: ModelEntry["Preview"];
  declare Edit?: ModelEntry["Edit"];
  declare RequiredModels?: ModelEntry["RequiredModels"];
  declare CacheConfig?: ModelEntry["CacheConfig"];
  [manifestKey: string]: unknown;

  /** Takes the model's name; scripts give it alone. */
  override construct(config: string | { modelName?: string }): void {
    const modelName = String(typeof config === "string" ? config : config.modelName);
    this.modelName = modelName;
    this.recordQueryConfig = QueryConfig.create({ modelName, attachAssociations: true });
    this.gridQueryConfig = QueryConfig.create({ modelName });
    this.lookupGridQueryConfig = QueryConfig.create({ modelName });
  }

  getModelEventHandlers(event: ModelEvent): Record<string, ModelEventHandler> | undefined {
    return this.modelListeners[event];
  }

  /** A handler of the same name is replaced in its place. */
  addModelEventHandler(event: ModelEvent, name: string, handler: ModelEventHandler): void {
    this.modelListeners[event] ??= {};
    this.modelListeners[event][name] = handler;
  }

  removeModelEventHandler(event: ModelEvent, name: string): void {
    delete this.modelListeners[event]?.[name];
  }
}
