/*
 * Works out the values with which the columns of a new record begin. `setDefaultValues` sets at
 * once what a constant, a setting, a macro or a lookup store in memory can give, and returns the
 * remaining lookups as a `LookupDefaults`. For these, `oneQueryForEachModel` shapes the read, and
 * `createMissingRecord` makes a record for an identifier that the read doesn't find. Values are
 * evaluated through methods of the model class rather than by calling the functions here directly.
 */
import { parseDateValue } from "#core/dates/isoDates";
import { text } from "#core/texts/texts";
import { evaluateMacrosValue, ValueMacros } from "#core/values/macros";
import { settingOf } from "#core/values/systemSettings";
import {
  byColumnType,
  type ColumnType,
  FilterLogicalOperations,
  ModelColumnDefaultValueTypes,
  valueNamed,
} from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { QueryConfig } from "#data/queries/queryConfig";
import type { BaseModel, BaseModelClass } from "./baseModel";
import type { DefaultValueConfig } from "./columns";
import { modelUtils } from "./modelUtils";

const { Const, Settings, SystemValue } = ModelColumnDefaultValueTypes;

/** The lookup records that the default values of a new record need, one for each column. */
export interface LookupDefaults {
  /**
   * The four lists run in parallel: the same index in each belongs to the same column, so they
   * must grow together. A model occurs once for each column that needs it.
   */
  models: BaseModelClass[];
  columnNames: string[];
  queryConfigs: QueryConfig[];
  filters: Filter[];
}

/** The text of a default, given as a constant or kept in a system setting. */
function textOf({ type, value }: DefaultValueConfig): string | undefined {
  const given = type === Settings ? settingOf(value ?? "") : value;
  // Only null and undefined count as no default. An empty text, 0 or false is kept and becomes
  // text, such as "false".
  return given === null || given === undefined ? undefined : String(given);
}

/**
 * Null means that the type provides no value, undefined that a constant or setting has no text.
 * With type `Settings`, value "Limit" and a setting of "12", a number column gets 12.
 */
export function getDefaultValue(model: BaseModelClass, config: DefaultValueConfig, columnType: ColumnType): unknown {
  if (config.type === SystemValue) return evaluateMacrosValue(valueNamed(ValueMacros, config.value));
  if (config.type !== Const && config.type !== Settings) return null;
  const given = textOf(config);
  return given === undefined ? undefined : model.evaluateDefaultValue(given, columnType);
}

const readDate = (value: string) => parseDateValue(value) ?? undefined;
/**
 * A type with null here keeps its text as it is, while `lookup` and `binary` have a reader that
 * answers null. Lookup constants are handled in `setDefaultValues` before they could get here.
 */
const readers = byColumnType<(value: string) => unknown>({
  ...{ string: null, guid: null, image: null },
  // Reads the leading whole number: "12.7" gives 12.
  number: (value) => Number.parseInt(value, 10),
  decimal: (value) => Number.parseFloat(value),
  bool: (value) => value.toLowerCase() === "true",
  ...{ date: readDate, datetime: readDate, time: readDate },
  ...{ lookup: () => null, binary: () => null },
});

export function evaluateDefaultValue(value: string, columnType: ColumnType): unknown {
  const read = readers.get(columnType);
  return read ? read(value) : value;
}

/** Sets the default values of a new record; answers the lookup records that have to be read for the others. */
export function setDefaultValues(record: BaseModel): LookupDefaults {
  const needed: LookupDefaults = { models: [], columnNames: [], queryConfigs: [], filters: [] };
  const model = record.self;
  model.ColumnConfigs.eachKey((key, column) => {
    const name = String(key);
    const { defValue } = column;
    // The primary column is passed over, so a configured default can't replace the record's own
    // identifier.
    if (name === model.PrimaryColumnName || !defValue) return;
    // A lookup with a system value goes this way too: the macro gives its value directly, with
    // nothing to read.
    if (!modelUtils.isLookupColumn(column) || (defValue.type !== Const && defValue.type !== Settings)) {
      record.set(name, model.getDefaultValue(defValue, column.columnType));
      return;
    }
    // Identifiers are compared in lower case, the form to which `convertLookup` brings them.
    // Without a text, or with an unknown model, the column stays unset.
    const id = textOf(defValue)?.toLowerCase();
    const lookup = id ? modelUtils.getClass(column.modelName ?? "") : undefined;
    if (!id || !lookup) return;
    // The store of a simple lookup holds all its records, so an identifier that isn't there is not
    // looked for by a query.
    if (lookup.isSimple() && lookup.Store) {
      record.set(name, lookup.getSimpleLookupRecord(id, lookup));
      return;
    }
    const columns = lookup.PrimaryDisplayColumnName ? [lookup.PrimaryDisplayColumnName] : [];
    needed.models.push(lookup);
    needed.columnNames.push(name);
    needed.queryConfigs.push(QueryConfig.create({ modelName: lookup.getName(), columns }));
    needed.filters.push(lookup.createPrimaryColumnFilter(id));
  });
  return needed;
}

/** A read of several models gives one store for each: columns that refer to the same model share a query. */
export function oneQueryForEachModel({ models, queryConfigs, filters }: LookupDefaults) {
  // The index of the first column for each distinct model: [Place, Type, Place] gives [0, 1], and
  // the filters at 0 and 2 are joined for Place. Taking the first query config is enough, since
  // `setDefaultValues` builds equal ones for the same model.
  const places = [...new Set(models)].map((model) => models.indexOf(model));
  const filtersOf = (model: unknown) => filters.filter((_, place) => models[place] === model);
  return {
    models: places.map((place) => models[place] as BaseModelClass),
    queryConfigs: places.map((place) => queryConfigs[place] as QueryConfig),
    filters: places.map((place) => {
      const own = filtersOf(models[place]);
      return own.length > 1 ? Filter.group(own, FilterLogicalOperations.Or) : (own[0] as Filter);
    }),
  };
}

/** Stands for a default record that isn't here. */
export function createMissingRecord(model: BaseModelClass, id: unknown): BaseModel {
  const record = model.createVirtual() as BaseModel;
  record.set(model.PrimaryColumnName ?? "Id", id);
  if (model.PrimaryDisplayColumnName) {
    record.set(model.PrimaryDisplayColumnName, text("Sys.Synchronization.NotSync.Label"));
  }
  return record;
}
