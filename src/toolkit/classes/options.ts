import { deepCopy, deepMerge, isPlainObject } from "../objects";
import type { AnyClass, Base } from "./base";

/**
 * Options of a class: a table of names and defaults. Each gets a property, `getX`, `setX`, and two hooks that a class may
 * have: `applyX(new, old)` answers the value to keep (undefined refuses), `updateX(new, old)` runs when it changed.
 */
export type OptionTable = Record<string, unknown>;

declare const taken: unique symbol;
/** An option that may be given in another type than it keeps; made by `option`. */
export interface Option<Kept, Given> {
  readonly [taken]: [Kept, Given];
}

/** Declares an option that keeps one type and takes another: `masked: option<Mask | null, boolean | Mask>(null)`. */
export function option<Kept, Given = Kept>(value: Kept | Given): Option<Kept, Given> {
  return value as unknown as Option<Kept, Given>;
}

type Kept<V> = V extends Option<infer Keeps, unknown> ? Keeps : V;
type Given<V> = V extends Option<unknown, infer Takes> ? Takes : Mergeable<V>;
/** Of a record only the keys that differ from the class's need to be given. */
type Mergeable<V> = V extends Base | AnyClass | readonly unknown[] | ((...args: never[]) => unknown)
  ? V
  : V extends object
    ? Partial<V>
    : V;

/** What the objects of a class can be made of. */
type OptionsOf<C> = C extends new (...args: never[]) => { readonly $options: infer O } ? O : never;

/** A plain value under an inherited name is another default for it; all else declares an option. */
type Declared<B, T> = {
  [K in keyof T as K extends keyof OptionsOf<B> ? (T[K] extends Option<unknown, unknown> ? K : never) : K]: T[K];
};

/** The table as it is written: what it says of inherited options has to fit them. */
type Table<B, T> = {
  [K in keyof T]: K extends keyof OptionsOf<B>
    ? T[K] extends Option<unknown, unknown>
      ? T[K]
      : OptionsOf<B>[K]
    : T[K];
};

export type OptionMembers<T> = { -readonly [K in keyof T]: Kept<T[K]> } & {
  /** Only a type: what `create` and `setConfig` take. */
  readonly $options: { readonly [K in keyof T]?: Given<T[K]> };
};

/** The members that belong to an option. */
interface Members {
  readonly slot: string;
  readonly getter: string;
  readonly setter: string;
  readonly apply: string;
  readonly update: string;
}

interface Entry extends Members {
  readonly name: string;
  readonly index: number;
  value: unknown;
}

interface Plan {
  readonly entries: ReadonlyMap<string, Entry>;
  /** Options whose default has to be set for each object: it meets a hook, or is a list or record of its own. */
  readonly initial: readonly Entry[];
  /** Options without hooks, whose value is simply kept. */
  readonly simple: ReadonlySet<Entry>;
  readonly generation: number;
}

// biome-ignore lint/suspicious/noExplicitAny: options are reached by computed names
type Dynamic = any;

/** What the table of each class declared, by prototype. */
const declared = new WeakMap<object, Map<string, unknown>>();
const plans = new WeakMap<object, Plan>();
const generatedSetters = new WeakSet<object>();
let generation = 0;

/** Makes a base class with further options: `class TitleBar extends options(Toolbar, { title: "" })`. */
export function options<B extends AnyClass, T>(
  base: B,
  table: Table<B, T>,
  // biome-ignore lint/suspicious/noExplicitAny: the form that TypeScript asks of a class to mix in
): B & (new (...bare: any[]) => OptionMembers<Declared<B, T>>) {
  const Layer = class extends (base as Dynamic) {};
  Object.defineProperty(Layer, "name", { value: base.name });
  declareOptions(Layer.prototype, table as OptionTable);
  return Layer as Dynamic;
}

/** Adds options to the class that owns the prototype. */
export function declareOptions(prototype: object, table: OptionTable): void {
  const own = declared.get(prototype) ?? new Map<string, unknown>();
  declared.set(prototype, own);
  for (const [name, value] of Object.entries(table)) {
    own.set(name, value);
    defineAccessors(prototype, entryOf(name, 0, undefined));
  }
}

/** The options that the class of this prototype declares itself. */
export function declaredOptions(prototype: object): OptionTable | undefined {
  const own = declared.get(prototype);
  return own && Object.fromEntries(own);
}

/** To be called when operations of a class change after objects were made, since they may be hooks. */
export function forgetPlans(): void {
  generation++;
}

/** By option: hundreds of classes have the same ones. */
const membersByName = new Map<string, Members>();

function entryOf(name: string, index: number, value: unknown): Entry {
  let members = membersByName.get(name);
  if (!members) {
    const stem = name.charAt(0).toUpperCase() + name.slice(1);
    const [getter, setter] = [`get${stem}`, `set${stem}`];
    members = { slot: `_${name}`, getter, setter, apply: `apply${stem}`, update: `update${stem}` };
    membersByName.set(name, members);
  }
  const { slot, getter, setter, apply, update } = members;
  return { name, index, slot, getter, setter, apply, update, value };
}

function defineAccessors(prototype: Dynamic, { name, slot, getter, setter }: Entry): void {
  if (!(getter in prototype)) {
    defineMember(prototype, getter, function (this: Dynamic) {
      if (this.$pending !== null) applyPending(this, name);
      return this[slot];
    });
  }
  if (!(setter in prototype)) {
    const set = function (this: Base, value: unknown) {
      keepOption(this, name, value);
      return this;
    };
    generatedSetters.add(set);
    defineMember(prototype, setter, set);
  }
  if (!(name in prototype)) {
    Object.defineProperty(prototype, name, {
      configurable: true,
      get(this: Dynamic) {
        return this[getter]();
      },
      set(this: Dynamic, value: unknown) {
        this[setter](value);
      },
    });
  }
}

/** Gives a class or object a member as if its class had written it: scripts may replace it, and it is no entry of data. */
export function defineMember(target: object, name: string, value: unknown): void {
  Object.defineProperty(target, name, { value, writable: true, configurable: true });
}

function planOf(object: Dynamic): Plan {
  const prototype = Object.getPrototypeOf(object);
  const known = plans.get(prototype);
  if (known?.generation === generation) return known;

  const chain: object[] = [];
  for (let at = prototype; at !== null; at = Object.getPrototypeOf(at)) chain.unshift(at);
  const entries = new Map<string, Entry>();
  for (const level of chain) {
    for (const [name, value] of declared.get(level) ?? []) {
      const base = entries.get(name);
      if (!base) entries.set(name, entryOf(name, entries.size, value));
      else if (isPlainObject(base.value) && isPlainObject(value)) base.value = deepMerge(deepCopy(base.value), value);
      else base.value = value;
    }
  }
  const initial: Entry[] = [];
  const simple = new Set<Entry>();
  for (const entry of entries.values()) {
    const hooked =
      typeof prototype[entry.apply] === "function" ||
      typeof prototype[entry.update] === "function" ||
      !generatedSetters.has(prototype[entry.setter]);
    const shared = Array.isArray(entry.value) || isPlainObject(entry.value);
    if (!hooked) simple.add(entry);
    if (shared || (hooked && entry.value !== null && entry.value !== undefined)) initial.push(entry);
    const value = shared ? undefined : entry.value;
    if (!(entry.slot in prototype) || prototype[entry.slot] !== value) defineMember(prototype, entry.slot, value);
  }
  const plan = { entries, initial, simple, generation };
  plans.set(prototype, plan);
  return plan;
}

/** Gives a new object its first values: the defaults, with the configuration over them, in order of declaration. */
export function applyConfig(object: Base, config: Record<string, unknown>): void {
  const target = object as Dynamic;
  const plan = planOf(object);
  if (plan.entries.size === 0) return;
  const values = new Map<Entry, unknown>();
  let last = -1;
  for (const entry of plan.initial) {
    const value = deepCopy(entry.value);
    if (plan.simple.has(entry)) target[entry.slot] = value;
    else {
      values.set(entry, value);
      last = entry.index;
    }
  }
  let ordered = true;
  for (const name of Object.keys(config)) {
    const entry = plan.entries.get(name);
    const given = config[name];
    if (!entry || given === undefined) continue;
    const value = isPlainObject(entry.value) && isPlainObject(given) ? deepMerge(deepCopy(entry.value), given) : given;
    if (plan.simple.has(entry)) target[entry.slot] = value;
    else {
      if (!values.has(entry)) {
        ordered &&= entry.index > last;
        last = entry.index;
      }
      values.set(entry, value);
    }
  }
  if (values.size === 0) return;
  const sorted = ordered ? values : [...values].sort(([a], [b]) => a.index - b.index);
  const pending = new Map<string, unknown>();
  for (const [entry, value] of sorted) pending.set(entry.name, value);
  target.$pending = pending;
  for (const name of [...pending.keys()]) applyPending(target, name);
  target.$pending = null;
}

/** The value that the configuration under way holds for an option is set as soon as somebody reads the option. */
function applyPending(object: Dynamic, name: string): void {
  const pending: Map<string, unknown> = object.$pending;
  if (!pending.has(name)) return;
  const value = pending.get(name);
  if (value === first) return;
  pending.set(name, first);
  object[entryFor(object, name).setter](value);
  pending.delete(name);
}

/** Stands in the pending values for an option whose first value is being set. */
const first = Symbol("first value");

function entryFor(object: object, name: string): Entry {
  const entry = planOf(object).entries.get(name);
  if (!entry) throw new TypeError(`${object.constructor.name} has no option "${name}"`);
  return entry;
}

/** What every `setX` does in the end: converts, keeps and announces a value. */
export function keepOption(object: Base, name: string, value: unknown): void {
  const target = object as Dynamic;
  const entry = entryFor(object, name);
  const isFirst = target.$pending?.delete(name);
  const old = isFirst ? undefined : target[entry.slot];
  const isHooked = typeof target[entry.apply] === "function";
  const kept = isHooked ? target[entry.apply](value, old) : value;
  // An option that is unset by default can be unset again.
  const mayBeUnset = !isHooked && entry.value === undefined;
  if (kept === old || (kept === undefined && !mayBeUnset)) return;
  target[entry.slot] = kept;
  if (typeof target[entry.update] === "function") target[entry.update](kept, old);
}

/** What every `getX` answers in the end. */
export function readOption(object: Base, name: string): unknown {
  const target = object as Dynamic;
  if (target.$pending !== null) applyPending(target, name);
  return target[entryFor(object, name).slot];
}

/** One entry for each declared option, own and inherited, in order of declaration. */
export function currentConfig(object: Base): Record<string, unknown> {
  const config: Record<string, unknown> = {};
  for (const { name, getter } of planOf(object).entries.values()) config[name] = (object as Dynamic)[getter]();
  return config;
}
