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
 * What an option that holds an object does with true, a configuration, an instance or nothing: makes an object of the
 * default class, configures the one there is, or gives none.
 */
export function makeOrConfigure<T extends Base>(
  given: T | Made | boolean | null | undefined,
  defaultClass: ClassOf<T>,
  present?: T | null,
): T | null {
  if (!given) return null;
  const config = given === true ? {} : given;
  if (present && !present.isDestroyed && isPlainObject(config) && !config.xtype && !config.xclass) {
    return present.setConfig(config);
  }
  return make<T>(config as T | Made, defaultClass);
}
