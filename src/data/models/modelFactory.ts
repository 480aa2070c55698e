import type { AnyClass } from "#toolkit/classes/base";
import { define } from "#toolkit/classes/define";
import { root } from "#toolkit/classes/registry";
import { KeyedCollection } from "#toolkit/collections/keyedCollection";
import type { Field } from "#toolkit/records/fields";
import { BaseModel, type BaseModelClass } from "./baseModel";
import type { ColumnConfig } from "./columns";

/** All there is to say about a model: what its class is made from. */
export interface ModelDescription {
  name: string;
  also?: string | readonly string[];
  primaryColumnName?: string | null;
  primaryDisplayColumnName?: string | null;
  primaryImageColumnName?: string | null;
  isVirtual?: boolean;
  isSystem?: boolean;
  useRecordDeactivation?: boolean | null;
  caption?: string | null;
  columns: readonly ({ name: string } & ColumnConfig)[];
  /** The columns as records list them, where their order or kind differs from the table's. */
  fields?: readonly (string | Field)[];
  /** The column that identifies records in stores; else the primary one. */
  idProperty?: string;
  /** Further options, such as the default `proxy`. */
  options?: Record<string, unknown>;
  statics?: Record<string, unknown>;
  // biome-ignore lint/suspicious/noExplicitAny: operations of the model's records
  operations?: Record<string, (this: any, ...args: any[]) => unknown>;
}

/** Makes the class of a model: of the client's own and of those that the server describes. */
export function defineModel(model: ModelDescription): BaseModelClass {
  const {
    primaryColumnName = "Id",
    useRecordDeactivation = false,
    columns,
    fields = columns.map((column) => column.name),
  } = model;
  const configs: KeyedCollection = KeyedCollection.create();
  for (const { name, ...config } of columns) configs.add(name, config);
  const cls = define(model.name, {
    ...model.operations,
    extend: BaseModel as unknown as AnyClass,
    also: model.also,
    statics: {
      ColumnConfigs: configs,
      PrimaryColumnName: primaryColumnName,
      PrimaryDisplayColumnName: model.primaryDisplayColumnName ?? null,
      PrimaryImageColumnName: model.primaryImageColumnName ?? null,
      IsVirtual: model.isVirtual ?? false,
      Caption: model.caption,
      ...model.statics,
    },
    inheritedStatics: {
      IsSystem: model.isSystem ?? false,
      UseRecordDeactivation: useRecordDeactivation,
    },
    options: { idProperty: model.idProperty ?? primaryColumnName, fields, ...model.options },
  }) as unknown as BaseModelClass;
  cls.initFields();
  if (!model.name.includes(".")) nameGlobally(cls, model.name);
  return cls;
}

const globallyNamed = new WeakSet<object>();

/**
 * Scripts also say "Contact.load(…)". What the page itself calls so, such as "Event", stays; and a script may use the name for
 * something else.
 */
function nameGlobally(cls: BaseModelClass, name: string): void {
  const present = Object.getOwnPropertyDescriptor(globalThis, name);
  if (present && !globallyNamed.has(present.value)) return;
  globallyNamed.add(cls);
  Object.defineProperty(globalThis, name, { value: cls, writable: true, configurable: true });
}

/** For the modules made from the server's descriptions. */
root.defineModel = defineModel;
