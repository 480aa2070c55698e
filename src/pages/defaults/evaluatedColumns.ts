/*
 * Settles the column values of a new record from what is configured. evaluateColumns first handles
 * what it can at once: it evaluates macros, takes plain values as they are and looks identifiers
 * up among simple lookups. What remains goes to readRecords, which loads the records in one
 * request and pairs each with its column again. The caller therefore gets plain values when
 * nothing has to be read, and a promise otherwise.
 */
import { evaluateMacrosValue } from "#core/values/macros";
import { BaseModel, type BaseModelClass } from "#data/models/baseModel";
import { isRecord } from "#data/models/converters";
import { createMissingRecord, oneQueryForEachModel } from "#data/models/defaultValues";
import { modelUtils } from "#data/models/modelUtils";
import { ModelCollection } from "#data/queries/modelCollection";
import { QueryConfig } from "#data/queries/queryConfig";
import { promised } from "#toolkit/answer";
import type { KeyedCollection } from "#toolkit/collections/keyedCollection";
import { isEmpty, isPlainObject } from "#toolkit/objects";
import type { Store } from "#toolkit/records/store";

/** What the configuration gives a column of a new record: a value, a record or its identifier, or a macro. */
export interface EvaluatedColumn {
  column: string;
  value: unknown;
}

interface Macro {
  isMacros: true;
  value: unknown;
  param?: unknown;
}

const isMacro = (value: unknown): value is Macro => isPlainObject(value) && value.isMacros === true;

interface Wanted {
  column: string;
  lookup: BaseModelClass;
  id: unknown;
}

export type Values = Record<string, unknown>;

/** The values of a new record's columns. Records that are known by their identifiers are read, all at once. */
export function evaluateColumns(
  model: BaseModelClass,
  columns: readonly EvaluatedColumn[],
  cancellationId?: string | null,
): Values | Promise<Values> {
  const values: Values = {};
  const wanted: Wanted[] = [];
  for (const { column, value: given } of columns) {
    const value = isMacro(given) ? evaluateMacrosValue(given.value, given.param) : given;
    const config = model.ColumnConfigs.get(column);
    const lookup = modelUtils.isLookupColumn(config) ? modelUtils.getClass(config?.modelName ?? "") : undefined;
    const isKnown = !lookup || isRecord(value) || isEmpty(value);
    const known = isKnown ? value : lookup.isSimple() && BaseModel.getSimpleLookupRecord(value, lookup);
    // Testing isKnown as well as known lets falsy values through: a column that is no lookup and
    // is given 0 or false keeps it.
    if (isKnown || known) values[column] = known;
    else wanted.push({ column, lookup, id: lookup.convertGuid(value) });
  }
  if (wanted.length === 0) return values;
  // Read records are laid over the values settled before, so if a column is listed once with a
  // record and once with an identifier to be read, the read one counts.
  return readRecords(wanted, cancellationId).then((read) => ({ ...values, ...read }));
}

async function readRecords(wanted: readonly Wanted[], cancellationId?: string | null): Promise<Values> {
  // The four lists run in step: the same position in each belongs to the same wanted column.
  const query = oneQueryForEachModel({
    models: wanted.map(({ lookup }) => lookup),
    columnNames: wanted.map(({ column }) => column),
    queryConfigs: wanted.map(({ lookup }) => queryOfNames(lookup)),
    filters: wanted.map(({ lookup, id }) => lookup.createPrimaryColumnFilter(id)),
  });
  const found = await promised<KeyedCollection<Store>>((answers) =>
    ModelCollection.load({
      ...query,
      purpose: "offer",
      isCancelable: true,
      cancellationId: cancellationId ?? null,
      ...answers,
    }),
  );
  // A record that the load did not bring is made by createMissingRecord from the same identifier,
  // so each wanted column gets an entry.
  const recordOf = ({ lookup, id }: Wanted) =>
    found.get(lookup.getName())?.getById(id) ?? createMissingRecord(lookup, id);
  return Object.fromEntries(wanted.map((one) => [one.column, recordOf(one)]));
}

function queryOfNames(model: BaseModelClass): QueryConfig {
  const { PrimaryDisplayColumnName: name } = model;
  return QueryConfig.create({ modelName: model.getName(), columns: name ? [name] : [] });
}
