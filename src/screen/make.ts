import type { AnyClass, Base, ClassOf } from "#toolkit/classes/base";
import { createByName, find, findType } from "#toolkit/classes/registry";
import { isPlainObject } from "#toolkit/objects";

/** A configuration that may name its class: by type under `xtype`, by class name under `xclass`. */
export interface Made {
  xtype?: string;
  xclass?: string;
  [key: string]: unknown;
}

/** Makes an object from its configuration; an instance stands for itself. */
export function make<T extends Base>(given: T | Made | string, defaultClass: ClassOf<T> | string): T {
  if (typeof given === "string") return createByName(given);
  if (!isPlainObject(given)) return given as T;
  const { xtype, xclass, ...config } = given as Made;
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
  given: T | Made | boolean | null | undefined,
  defaultClass: ClassOf<T> | string,
  complete: (config: Made) => Made = (config) => config,
): T | null {
  if (!given) return null;
  if (given !== true && !isPlainObject(given)) return given as T;
  return make<T>(complete(given === true ? {} : { ...given }), defaultClass);
}
