import { isPlainObject, ownValue } from "#toolkit/objects";

type Data = Record<string, unknown>;

/** Lists whose items are names, or records with a `Name`; `Remove` can take parts out of such a record. */
const describedLists = new Set(["ModelDataImportConfig", "ModelDataExportConfig"]);

/** The name of a list's item, which may be a record or the name alone. */
export function nameOf(item: unknown): unknown {
  return isPlainObject(item) ? item.Name : item;
}

/** The first item of that name; nothing has no name. */
export function findByName(items: readonly unknown[], name: unknown): { foundObject: unknown; foundIndex: number } {
  const foundIndex = name ? items.findIndex((item) => nameOf(item) === name) : -1;
  return { foundObject: items[foundIndex] ?? null, foundIndex };
}

/** Lays a value of a later package over an earlier one. Records merge key by key, lists item by item, others replace. */
export function mergeValues(earlier: unknown, later: unknown): unknown {
  if (Array.isArray(later)) return mergeLists(Array.isArray(earlier) ? earlier : [], later);
  return isPlainObject(later) ? mergeRecords(isPlainObject(earlier) ? earlier : {}, later) : later;
}

function mergeRecords(earlier: Data, { NoMergeProperties, ...later }: Data): Data {
  const replaced: unknown[] = Array.isArray(NoMergeProperties) ? NoMergeProperties : [];
  const result = new Map(Object.entries(earlier));
  for (const [key, value] of Object.entries(later)) {
    const present = result.get(key);
    result.set(key, present && !replaced.includes(key) ? mergeValues(present, value) : value);
  }
  return Object.fromEntries(result);
}

/**
 * Items are looked for among the earlier ones alone: a name that is new twice is added twice. Two records of one name merge;
 * a name alone replaces the record, since it stands for an item without settings.
 */
function mergeLists(earlier: readonly unknown[], later: readonly unknown[]): unknown[] {
  const result = [...earlier];
  for (const item of later) {
    const isNamed = typeof item === "string" || isPlainObject(item);
    const { foundObject, foundIndex } = findByName(earlier, isNamed ? nameOf(item) : null);
    if (foundIndex >= 0) result[foundIndex] = isPlainObject(foundObject) ? mergeValues(foundObject, item) : item;
    else if (isNamed || !earlier.includes(item)) result.push(item);
  }
  return result;
}

/**
 * Takes out of a part of the configuration, or of what stands there under a key, all that a `Remove` names. The part itself
 * is changed.
 */
export function removeFrom(part: unknown, removal: unknown, key?: string): void {
  const present = key === undefined ? part : ownValue(part as Data, key);
  if (isPlainObject(removal)) {
    if (isPlainObject(present)) for (const [name, value] of Object.entries(removal)) removeFrom(present, value, name);
  } else if (key !== undefined && present) {
    if (Array.isArray(removal)) removeItems(part as Data, removal, key);
    else delete (part as Data)[key];
  }
}

/** Takes items out of the list under a key. */
export function removeItems(part: Data, removed: readonly unknown[], key: string): void {
  const items = ownValue(part, key);
  if (!Array.isArray(items)) return;
  part[key] = describedLists.has(key)
    ? removeDescribed(items, removed)
    : items.filter((item) => !removed.includes(item));
}

/** A name removes the items of that name; a record takes what it names out of the first of them. */
function removeDescribed(items: readonly unknown[], removed: readonly unknown[]): unknown[] {
  const left = [...removed];
  return items.filter((item) => {
    const { foundObject, foundIndex } = findByName(left, nameOf(item));
    if (!isPlainObject(foundObject)) return foundIndex < 0;
    const { Name, ...parts } = foundObject;
    left[foundIndex] = null;
    removeFrom(item, parts);
    return true;
  });
}
