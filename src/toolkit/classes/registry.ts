import { type AnyClass, Base, type ClassOf } from "./base";

/** A class, or the one object of a singleton, as it stands in the registry. */
export type Published = AnyClass | object;

interface ClassRecord {
  readonly name: string;
  readonly also: readonly string[];
  /** Statics that a subclass doesn't take over, each with what makes its first value. */
  readonly ownStatics: ReadonlyMap<string, (() => unknown) | undefined>;
}

const byName = new Map<string, Published>();
const byType = new Map<string, AnyClass>();
const records = new WeakMap<object, ClassRecord>();
const subclasses = new WeakMap<object, Set<AnyClass>>();
/** All that stands in the tree of names: namespaces, classes, singletons. */
const nodes = new WeakSet<object>();

const globals = globalThis as { Quovane?: Record<string, unknown> };

/** The root namespace: every name that begins with "Quovane." is found along its path. A page may have begun it. */
export const root: Record<string, unknown> = globals.Quovane ?? {};
globals.Quovane = root;

export interface Names {
  /** Further names that answer the same class or object. */
  readonly also?: readonly string[];
  /** The component, proxy or other type name under which configurations ask for it. */
  readonly type?: string;
  /** Statics that subclasses don't take over: their names, or a record that makes each class's first values. */
  readonly ownStatics?: readonly string[] | Readonly<Record<string, () => unknown>>;
}

/** Enters a class under its names; a taken name goes to the new class. */
export function register(cls: AnyClass, name: string, names: Names): void {
  const replaced = byName.get(name) as AnyClass | undefined;
  if (replaced && records.get(replaced)?.name === name)
    subclasses.get(publishedBase(replaced) ?? root)?.delete(replaced);
  describe(cls, name, names);
  if (names.type) byType.set(names.type, cls);
  enter(cls, [name, ...(names.also ?? [])]);
}

/** Tells a class its names and gives it the statics that it doesn't inherit. */
export function describe(cls: AnyClass, name: string, { also = [], ownStatics = [] }: Names): void {
  const parent = publishedBase(cls);
  const own = new Map(parent && records.get(parent)?.ownStatics);
  if (Array.isArray(ownStatics)) for (const key of ownStatics) own.set(key, own.get(key));
  else for (const [key, make] of Object.entries(ownStatics)) own.set(key, make);
  records.set(cls, { name, also, ownStatics: own });
  for (const [key, make] of own)
    if (!Object.hasOwn(cls, key) && !declaresStatic(cls, parent, key)) setStatic(cls, key, make?.());
  if (parent) {
    const known = subclasses.get(parent) ?? new Set();
    subclasses.set(parent, known.add(cls));
  }
}

/** Whether a class between this one and its published base, such as the one written in the module, has the static. */
function declaresStatic(cls: AnyClass, parent: AnyClass | undefined, key: string): boolean {
  for (let at = Object.getPrototypeOf(cls); at && at !== parent; at = Object.getPrototypeOf(at)) {
    if (Object.hasOwn(at, key)) return true;
  }
  return false;
}

function setStatic(cls: AnyClass, key: string, value: unknown): void {
  Object.defineProperty(cls, key, { value, writable: true, enumerable: true, configurable: true });
}

/** Enters anything under its names, in the table and along the path of the root namespace. */
export function enter(value: Published, names: readonly string[]): void {
  nodes.add(value);
  for (const name of names) {
    byName.set(name, value);
    if (name.startsWith("Quovane.")) place(name.slice("Quovane.".length).split("."), value);
  }
}

function place(path: string[], value: Published): void {
  const last = path.pop() as string;
  const node = nodeAt(path);
  const present = Object.hasOwn(node, last) ? node[last] : undefined;
  if (isNode(present) && present !== value) keepNodesBelow(present, value as Record<string, unknown>);
  Object.defineProperty(node, last, { value, writable: true, enumerable: true, configurable: true });
}

/** A class or singleton takes the place of a namespace: what was published below it stays below it. */
function keepNodesBelow(present: Record<string, unknown>, value: Record<string, unknown>): void {
  for (const [key, below] of Object.entries(present)) {
    const taken = value[key];
    const isInherited = isNode(taken) && nodes.has(taken) && !Object.hasOwn(value, key);
    if (isNode(below) && nodes.has(below) && (taken === undefined || isInherited)) value[key] = below;
  }
}

function isNode(value: unknown): value is Record<string, unknown> {
  return typeof value === "function" || (typeof value === "object" && value !== null);
}

/** The node of the root namespace at a path such as "Quovane.sdk", made where it is missing. */
export function namespace(name: string): Record<string, unknown> {
  return nodeAt(name.split(".").slice(1));
}

function nodeAt(path: readonly string[]): Record<string, unknown> {
  let node = root;
  for (const part of path) {
    if (!Object.hasOwn(node, part) || !isNode(node[part])) {
      const made = {};
      nodes.add(made);
      node[part] = made;
    }
    node = node[part] as Record<string, unknown>;
  }
  return node;
}

/** The class or singleton of that name; none where nothing was published under it. */
export function find<T = AnyClass>(name: string): T | undefined {
  return byName.get(name) as T | undefined;
}

/** The class that configurations name by type. */
export function findType<T = AnyClass>(type: string): T | undefined {
  return byType.get(type) as T | undefined;
}

/** Makes an object by the name of its class; an unknown name is an error. */
export function createByName<T = Base>(name: string, config?: object): T {
  return make(find(name), `There is no class "${name}"`, config);
}

/** Makes an object by its type name; an unknown type is an error. */
export function createByType<T = Base>(type: string, config?: object): T {
  return make(findType(type), `There is no class of type "${type}"`, config);
}

function make<T>(cls: unknown, complaint: string, config: object | undefined): T {
  if (typeof cls !== "function" || !(cls.prototype instanceof Base)) throw new TypeError(complaint);
  // A class may have a `create` of another meaning, as files have.
  return Base.create.call(cls as unknown as ClassOf<Base>, config as Record<string, unknown>) as T;
}

/** The full name of an object's class or of a class; for an unpublished class that of its nearest published base. */
export function classNameOf(value: object): string {
  return recordOf(value)?.name ?? "";
}

export function alternateNamesOf(value: object): readonly string[] {
  return recordOf(value)?.also ?? [];
}

function recordOf(value: object): ClassRecord | undefined {
  for (let at = typeof value === "function" ? value : value.constructor; at; at = Object.getPrototypeOf(at)) {
    const record = records.get(at);
    if (record) return record;
  }
  return undefined;
}

/** The nearest published class that a class derives from. */
export function publishedBase(cls: AnyClass): AnyClass | undefined {
  for (let at = Object.getPrototypeOf(cls); at; at = Object.getPrototypeOf(at)) if (records.has(at)) return at;
  return undefined;
}

/** All published classes whose direct published base this is, in order of definition. */
export function publishedSubclasses(cls: AnyClass): AnyClass[] {
  return [...(subclasses.get(cls) ?? [])];
}

/** Whether a class, or an object's class, is the other class or derives from it. */
export function isOrDerives(value: object, base: AnyClass): boolean {
  const cls = typeof value === "function" ? value : value.constructor;
  return cls === base || cls.prototype instanceof base;
}
