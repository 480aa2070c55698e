import { declaredOptions } from "../classes/options";
import { isEmpty } from "../objects";
import type { ValueRecord } from "./valueRecord";

type RecordClass = typeof ValueRecord;

/** Turns a value written to a record into the one it keeps; undefined leaves the column unset. */
export type Converter = (value: unknown, record: ValueRecord) => unknown;

export interface Field {
  readonly name: string;
  readonly type?: keyof typeof converters;
  /** The value of a new record that is given none. */
  readonly defaultValue?: unknown;
  readonly convert?: Converter | undefined;
}

export interface Schema {
  readonly idProperty: string;
  readonly fields: readonly Field[];
  /** The fields that have a value in every new record. */
  readonly defaults: readonly Field[];
  readonly byName: ReadonlyMap<string, Field>;
}

const converters = {
  string: (value: unknown) => (isEmpty(value) ? "" : String(value)),
  boolean: (value: unknown) => value === true || value === "true" || value === 1 || value === "1",
  integer: (value: unknown) => (isEmpty(value) ? 0 : Number.parseInt(String(value), 10)),
  number: (value: unknown) => (isEmpty(value) ? 0 : Number.parseFloat(String(value))),
};

const schemas = new WeakMap<object, Schema>();

/** The columns of a model class, worked out once from its options `fields` and `idProperty`. */
export function schemaOf(cls: RecordClass): Schema {
  let schema = schemas.get(cls);
  if (!schema) {
    schema = makeSchema(cls);
    schemas.set(cls, schema);
  }
  return schema;
}

/** Works the columns out anew: their converters have changed. */
export function forgetSchema(cls: RecordClass): void {
  schemas.delete(cls);
}

function makeSchema(cls: RecordClass): Schema {
  const declared = cls.prototype.applyFields(modelOption(cls, "fields") as (string | Field)[] | undefined);
  const fields = declared.map((given): Field => {
    const field = typeof given === "string" ? { name: given } : given;
    const convert = field.convert ?? (field.type ? converters[field.type] : cls.getConverter(field.name));
    return { ...field, convert };
  });
  const idProperty = (modelOption(cls, "idProperty") as string | undefined) ?? "id";
  const defaults = fields.filter(({ defaultValue }) => defaultValue !== undefined);
  return { idProperty, fields, defaults, byName: new Map(fields.map((field) => [field.name, field])) };
}

/** What a model class, or the nearest of its bases, declares under an option's name. */
export function modelOption(cls: RecordClass, name: string): unknown {
  for (let at: object | null = cls.prototype; at; at = Object.getPrototypeOf(at)) {
    const options = declaredOptions(at);
    if (options && Object.hasOwn(options, name)) return options[name];
  }
  return undefined;
}
