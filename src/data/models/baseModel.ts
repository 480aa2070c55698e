/*
 * Gives models the static functions that complete a new record and that load the lookups a model
 * needs. A new record first gets the defaults that can be set at once, then the lookup records
 * that must be read, and last whatever the model's own function adds. Results come back through
 * success and failure callbacks, run with the caller's scope. Loading lookups is a separate path:
 * it gathers model names from the model and its associations and hands them to the lookup cache.
 */
import type { Exception } from "#core/failures/exception";
import type { ColumnType } from "#core/vocabulary/enums";
import { proxyChoice } from "#data/proxies/proxyChoice";
import { ModelCollection, type ModelCollectionConfig } from "#data/queries/modelCollection";
import type { QueryConfig } from "#data/queries/queryConfig";
import { lookupCacheService } from "#data/services/lookupCache";
import { callScript, run } from "#toolkit/answer";
import { published } from "#toolkit/classes/publish";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import type { DefaultValueConfig } from "./columns";
import {
  createMissingRecord,
  evaluateDefaultValue,
  getDefaultValue,
  type LookupDefaults,
  oneQueryForEachModel,
  setDefaultValues,
} from "./defaultValues";
import { modelSettings } from "./modelSettings";
import { modelUtils } from "./modelUtils";
import { SavedRecord } from "./savedRecord";

export type BaseModelClass = typeof BaseModel;

export interface CustomDefaultsConfig {
  model: BaseModelClass;
  record: BaseModel;
  success: (record: BaseModel) => void;
  failure: (exception: Exception) => void;
  scope?: unknown;
}

/** The base of all models, and the type of all their records. */
@published("Quovane.model.BaseModel", {
  also: ["Quovane.BaseModel"],
  ownStatics: {
    // A function and not a value: each call makes a new collection, so columns added to one don't
    // turn up in another.
    ColumnConfigs: () => KeyedCollection.create(),
    PrimaryColumnName: () => null,
    PrimaryDisplayColumnName: () => null,
    PrimaryImageColumnName: () => null,
    IsVirtual: () => false,
    Caption: () => undefined,
    Store: () => null,
  },
})
export class BaseModel extends SavedRecord {
  override get self(): BaseModelClass {
    return this.constructor as BaseModelClass;
  }

  static getDefaultValue(config: DefaultValueConfig, columnType: ColumnType): unknown {
    return getDefaultValue(this, config, columnType);
  }

  static evaluateDefaultValue(value: string, columnType: ColumnType): unknown {
    return evaluateDefaultValue(value, columnType);
  }

  /** Sets the default values of a new record and answers which lookup records have to be read for the rest. */
  static getLookupsDefaultValueConfig(record: BaseModel): LookupDefaults {
    return setDefaultValues(record);
  }

  /** Makes a new record with all its default values, the model's own function last. */
  static createWithDefaultValues(
    success: (record: BaseModel) => void,
    failure: (exception: Exception) => void,
    scope?: unknown,
    config?: Partial<ModelCollectionConfig> | null,
  ): void {
    const record = this.create() as BaseModel;
    const lookups = this.getLookupsDefaultValueConfig(record);
    const finish = () => this.executeCustomDefValuesFunction({ model: this, record, success, failure, scope });
    // With nothing to read, the last step starts at once, so success may run before this method
    // returns.
    if (lookups.models.length === 0) {
      finish();
      return;
    }
    const { models, columnNames, filters } = lookups;
    // The caller's config stands after the proxy and may replace it, but before success and
    // failure, which therefore can't be overridden.
    ModelCollection.load({
      ...oneQueryForEachModel(lookups),
      proxy: proxyChoice().getSimpleLookupProxy(),
      ...config,
      success: (result) => {
        // The three lists belong together by position: the column columnNames[1] gets the record
        // of models[1] whose identifier is the value of filters[1]. A record that wasn't found is
        // replaced by one made for the same identifier.
        for (const [place, name] of columnNames.entries()) {
          const [model, id] = [models[place] as BaseModelClass, filters[place]?.value];
          record.set(name, result.get(model.getName())?.getById(id) ?? createMissingRecord(model, id));
        }
        // Comes after the loop, so that the model's own function finds the lookup columns filled.
        finish();
      },
      failure: (exception) => run(failure, scope, [exception]),
    });
  }

  /** Runs the function with which the model's configuration completes a new record. */
  static executeCustomDefValuesFunction(config: CustomDefaultsConfig): void {
    const { model, record, success, failure, scope } = config;
    const answers = {
      success: () => run(success, scope, [record]),
      failure: (exception: Exception) => run(failure, scope, [exception]),
      // A cancelled script runs neither success nor failure.
      cancelled: () => {},
    };
    const complete = modelSettings(model).defaultValuesFunc;
    // The function gets the config with its callbacks replaced by those from callScript. Its
    // success needs no argument, as the record is passed on above; it completes that record in
    // place.
    if (complete) callScript(answers, (answers) => complete.call(model, { ...config, ...answers }));
    else answers.success();
  }

  /** The simple lookups to which the columns of a query refer, or those of one of its associations, or all columns. */
  static getLookupsForModel(config: {
    model: BaseModelClass;
    queryConfig?: QueryConfig | null;
    associationName?: string | null;
  }): string[] {
    const { model, queryConfig, associationName } = config;
    let columns = model.getColumnNames();
    if (queryConfig) {
      const query = associationName ? queryConfig.associationsConfig.get(associationName) : queryConfig;
      // An association that the query doesn't name needs no lookups. Without a query, the column
      // names of the whole model are used instead.
      if (!query) return [];
      // The set removes repeated column paths, not repeated models: two columns that refer to the
      // same lookup model still give its name twice.
      columns = [...new Set([...query.columns, ...(modelSettings(model).businessRulesModelColumns ?? [])])];
    }
    return columns.flatMap((path) => {
      // The first column of a path decides; what follows it is not examined here. An unknown
      // column gives no name.
      const column = model.ColumnConfigs.get(modelUtils.getLookupPathColumns(path)[0] ?? "");
      const isNeeded = modelUtils.isLookupColumn(column) && this.isSimpleLookup(column?.modelName ?? "");
      return isNeeded ? [column?.modelName as string] : [];
    });
  }

  /** Loads the simple lookups of the model and of its details into memory. */
  static loadLookups(
    success: () => void,
    failure: (exception: Exception) => void,
    scope?: unknown,
    queryConfig?: QueryConfig | null,
    config?: { cancellationId?: string | null; cancelled?: (() => void) | null } | null,
  ): void {
    const modelNames = this.getLookupsForModel({ model: this, queryConfig });
    // The same query serves the details: with it, an association contributes the columns listed
    // under its name; without it, those of its whole model.
    this.getAssociations().each((association) => {
      const model = association.getAssociatedModel() as BaseModelClass;
      modelNames.push(...this.getLookupsForModel({ model, queryConfig, associationName: association.getName() }));
    });
    const proxy = proxyChoice().getSimpleLookupProxy(queryConfig);
    const { cancellationId, cancelled } = config ?? {};
    lookupCacheService().load({ modelNames, proxy, cancellationId, success, failure, cancelled, scope });
  }
}
