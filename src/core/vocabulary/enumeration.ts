import { enter, root } from "#toolkit/classes/registry";
import { isPlainObject } from "#toolkit/objects";

export type Members = Readonly<Record<string, unknown>>;

/** One of the values of an enumeration: `type PageType = OneOf<typeof PageTypes>`. */
export type OneOf<T extends Members> = T[keyof T];

/** Publishes a fixed table of named values. Its members keep their order, and their values their literal types. */
export function enumeration<const T extends Members>(names: readonly string[], members: T): Readonly<T> {
  enter(members, names);
  return Object.freeze(members);
}

/** A table whose values are the names of its members. */
export function named<const Name extends string>(...names: Name[]): { readonly [K in Name]: K } {
  return Object.fromEntries(names.map((name) => [name, name])) as { [K in Name]: K };
}

/** The value of the member that a text names; nothing where no member has that name. */
export function valueNamed<T extends Members>(table: T, name: unknown): OneOf<T> | undefined {
  return hasMember(table, name) ? table[name] : undefined;
}

/** The name of a value: of the first member that has it. */
export function nameOf<T extends Members>(table: T, value: unknown): (keyof T & string) | undefined {
  return Object.keys(table).find((name) => table[name] === value);
}

export function hasMember<T extends Members>(table: T, name: unknown): name is keyof T & string {
  return typeof name === "string" && Object.hasOwn(table, name);
}

/** The value that configurations write as a text of three parts: "Quovane.FilterFunctions.StartsWith". */
export function valueAt(path: string): unknown {
  const [, short = "", name, ...more] = path.split(".");
  const table = Object.hasOwn(root, short) ? root[short] : undefined;
  return more.length === 0 && isPlainObject(table) ? valueNamed(table, name) : undefined;
}
