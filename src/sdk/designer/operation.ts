/** One change of a tree of settings. */
export interface Operation {
  /** "insert", "set", "merge", "move" or "remove". */
  operation?: string;
  name?: string;
  /** The item that holds it, in the property of that name; without one it stands at the root. */
  parentName?: string;
  /** An older name of `parentName`. */
  nameTo?: string;
  propertyName?: string;
  index?: number;
  values?: Record<string, unknown>;
  /** Removes these properties in place of the item. */
  properties?: readonly string[];
  alias?: Alias;
}

/** The older item whose place a new one takes: changes of the older one then mean the new one, but for what is excluded. */
export interface Alias {
  name: string;
  excludeProperties?: readonly string[];
  excludeOperations?: readonly string[];
}

/** What an operation can't do without, by its kind. */
export const requiredParameters = new Map<unknown, readonly (keyof Operation)[]>([
  ["set", ["name", "values"]],
  ["merge", ["name", "values"]],
  ["move", ["name"]],
  ["remove", ["name"]],
]);

export const nameOf = ({ name, values }: Operation) => name || (values?.name as string | undefined);
export const parentOf = ({ nameTo, parentName }: Operation) => nameTo || parentName;
export const indexOf = ({ index }: Operation) => Number(index) || 0;
