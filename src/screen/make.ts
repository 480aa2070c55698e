import type { AnyClass, Base, ClassOf, ConfigOf } from "#toolkit/classes/base";
import { createByName, find, findType } from "#toolkit/classes/registry";
import { isPlainObject } from "#toolkit/objects";

/** What an object is to be made of; it may name another class than is expected, by type or by class name. */
export type Made<T extends Base> = ConfigOf<T> & { readonly xtype?: string | null; readonly xclass?: string };

/** What an option takes that holds an object: true stands for the class's own defaults. */
export type Setting<T extends Base> = T | Made<T> | boolean | null;

/** Makes an object from its configuration; an instance stands for itself. */
export function make<T extends Base>(given: T | Made<T> | string, defaultClass: ClassOf<T> | string): T {
  if (typeof given === "string") return createByName(given);
  if (!isPlainObject(given)) return given as T;
  const { xtype, xclass, ...config } = given as Made<Base>;
  const named = xclass ? find(xclass) : xtype ? findType(xtype) : defaultClass;
  const cls = typeof named === "string" ? (findType(named) ?? find(named)) : named;
  if (!cls) throw new TypeError(`There is no component "${xclass ?? xtype ?? defaultClass}"`);
  return (cls as AnyClass as unknown as typeof Base).create(config) as T;
}

/**
 * What an option that holds an object makes of true, a configuration, an instance or nothing. `complete` gets a copy of
 * the configuration, to add what that leaves out.
 */
export function makeGiven<T extends Base>(
  given: Setting<T> | undefined,
  defaultClass: ClassOf<T> | string,
  complete: (config: Made<T>) => Made<T> = (config) => config,
): T | null {
  if (!given) return null;
  if (given !== true && !isPlainObject(given)) return given as T;
  return make<T>(complete({ ...(given === true ? null : given) } as Made<T>), defaultClass);
}
