import { namespace, root } from "#toolkit/classes/registry";
import { service } from "#toolkit/classes/service";

// biome-ignore lint/suspicious/noExplicitAny: each operation has its own arguments and answer
type Operations = Record<string, (...args: any[]) => any>;

const models = service<Operations>("Quovane.util.Model", {});

/** Short names of the operations on models and on the paths that name their columns. */
const names = [
  "isLookupSubColumn",
  "getLookupPathColumns",
  "getSubColumnPath",
  "convertColumnsToLookupPath",
  "isLookupColumn",
  "isLookupModelColumn",
  "isBinaryColumnConfig",
  "isBinaryColumn",
  "isBinaryColumnPath",
  "getLookupPathConfig",
];
const util = namespace("Quovane.util");
for (const name of names) util[name] = (...args: unknown[]) => models()[name]?.(...args);

/** A model class, as far as this room makes records. */
export interface RecordClass {
  create(values: Record<string, unknown>): object;
}

/** The model class of that name; a missing one is logged. */
export function getModelClass(name: string): RecordClass | undefined {
  return models().getClass?.(name);
}

root.getModelClass = getModelClass;
