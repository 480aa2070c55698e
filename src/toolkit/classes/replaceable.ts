import { namespace } from "./registry";

// biome-ignore lint/suspicious/noExplicitAny: functions of any kind
type Functions = Record<string, (...args: any[]) => any>;

/** The tables that scripts know; some have a shorter name, too. */
type TableName = "Quovane" | "Quovane.util" | `Quovane.util.${"Date" | "JSON" | "Number" | "String" | "Sync"}`;

/** The full names of all functions: one that came twice would change what the callers of the first get. */
const taken = new Set<string>();

/** Where the functions stand that modules got from here: in which table, under which name. */
const places = new WeakMap<object, [table: Functions, name: string]>();

/**
 * Publishes functions that scripts may replace in a table such as "Quovane.util", and answers them for modules: each calls
 * what stands in the table by then. A function that came from here gets a further name: what replaces it under one of its
 * names has them all.
 */
export function replaceable<T extends object>(tableName: TableName, functions: T): T {
  const table = namespace(tableName) as Functions;
  const callers = Object.entries(functions).map(([name, given]) => {
    const fullName = `${tableName}.${name}`;
    if (taken.has(fullName)) throw new Error(`There is a function "${fullName}" already`);
    taken.add(fullName);
    const place = places.get(given);
    if (place) {
      addName(table, name, place);
      return [name, given];
    }
    table[name] = given;
    return [name, callerOf(table, name)];
  });
  return Object.fromEntries(callers) as T;
}

/** Operations of an object as functions that go to it, to be given further names. */
export function functionsOf<T extends object, Name extends keyof T & string>(
  object: T,
  ...names: readonly Name[]
): Pick<T, Name> {
  return Object.fromEntries(names.map((name) => [name, callerOf(object as Functions, name)])) as Pick<T, Name>;
}

function callerOf(table: Functions, name: string) {
  const call = (...args: unknown[]) => (table[name] as Functions[string])(...args);
  places.set(call, [table, name]);
  return call;
}

function addName(table: Functions, name: string, [home, own]: [Functions, string]): void {
  Object.defineProperty(table, name, {
    configurable: true,
    enumerable: true,
    // Whoever replaces it may call the one that was there.
    get: () => home[own]?.bind(home),
    set: (replacement) => {
      home[own] = replacement;
    },
  });
}
