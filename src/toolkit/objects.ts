/** Plain data: what JSON gives, as against instances of a class. True for records of another script context too. */
export function isPlainObject(value: unknown): value is Record<string, unknown> {
  if (typeof value !== "object" || value === null) return false;
  const prototype = Object.getPrototypeOf(value);
  return prototype === null || Object.getPrototypeOf(prototype) === null;
}

/** True for dates of another script context too. */
export function isDate(value: unknown): value is Date {
  if (typeof value !== "object" || value === null) return false;
  return value instanceof Date || Object.prototype.toString.call(value) === "[object Date]";
}

/** True for nothing, an empty text and an empty list. */
export function isEmpty(value: unknown): boolean {
  return value === null || value === undefined || value === "" || (Array.isArray(value) && value.length === 0);
}

/** Plain objects and lists are copied to any depth; class instances are kept as they are. */
export function deepCopy<T>(value: T): T {
  if (Array.isArray(value)) return value.map((item) => deepCopy(item)) as T;
  if (!isPlainObject(value)) return value;
  const copy: Record<string, unknown> = {};
  for (const key of Object.keys(value)) setKey(copy, key, deepCopy(value[key]));
  return copy as T;
}

/** Merges the sources into the target, plain objects key by key; anything else replaces, null and instances included. */
export function deepMerge<T extends object>(target: T, ...sources: readonly (object | null | undefined)[]): T {
  const result = target as Record<string, unknown>;
  for (const source of sources) {
    for (const [key, value] of Object.entries(source ?? {})) {
      const present = ownValue(result, key);
      if (isPlainObject(present) && isPlainObject(value)) deepMerge(present, value);
      else setKey(result, key, deepCopy(value));
    }
  }
  return target;
}

/** Takes only those keys from the sources that the target lacks; one that holds undefined was never given. */
export function fillUp<T extends object>(target: T, ...sources: readonly (object | null | undefined)[]): T {
  for (const source of sources) {
    for (const [key, value] of Object.entries(source ?? {})) {
      if (ownValue(target, key) === undefined) setKey(target, key, value);
    }
  }
  return target;
}

/** The value under a key that others chose: a name such as "constructor" finds nothing that isn't there. */
export function ownValue(target: object, key: string): unknown {
  return Object.hasOwn(target, key) ? (target as Record<string, unknown>)[key] : undefined;
}

/** Writes an own entry, also for names such as "__proto__" that an assignment would treat specially. */
function setKey(target: object, key: string, value: unknown): void {
  if (key === "__proto__") {
    Object.defineProperty(target, key, { value, writable: true, enumerable: true, configurable: true });
  } else {
    (target as Record<string, unknown>)[key] = value;
  }
}

/**
 * Deep equality of plain data: lists and records by their keys, everything else by identity. Two dates are never equal,
 * and a list equals a record that holds the same indices.
 */
export function deepEquals(origin: unknown, target: unknown): boolean {
  if (origin === target) return true;
  if (!isData(origin) || typeof target !== "object" || target === null) return false;
  const keys = Object.keys(origin);
  const known = target as Record<string, unknown>;
  return (
    keys.every((key) => Object.hasOwn(known, key) && deepEquals(origin[key], known[key])) &&
    Object.keys(target).every((key) => Object.hasOwn(origin, key))
  );
}

function isData(value: unknown): value is Record<string, unknown> {
  return Array.isArray(value) || isPlainObject(value);
}
