import { type AnyClass, type Bare, Base } from "./base";
import { madeForTaker, mix } from "./mixin";
import { declareOptions, defineMember, forgetPlans, type OptionTable } from "./options";
import { constructible, singleton } from "./publish";
import { createByName, find, register, root } from "./registry";

/** A class as a plain record: the keys below, and operations or fields under any other name. */
export interface Definition {
  /** The base class or its name. */
  extend?: string | AnyClass;
  also?: string | readonly string[];
  type?: string;
  mixins?: readonly (string | AnyClass)[];
  singleton?: boolean;
  /** Statics of this class alone, but for those that its base hands down. */
  statics?: Record<string, unknown>;
  /** Statics that subclasses read too, until they write their own. */
  inheritedStatics?: Record<string, unknown>;
  options?: OptionTable;
  /** Runs when the class stands under its names. */
  defined?: (cls: AnyClass) => void;
  // biome-ignore lint/suspicious/noExplicitAny: operations have any arguments
  construct?: (this: any, config: any) => void;
  // biome-ignore lint/suspicious/noExplicitAny: operations and fields
  [operation: string]: any;
}

const keys = new Set([
  "extend",
  "also",
  "type",
  "mixins",
  "singleton",
  "statics",
  "inheritedStatics",
  "options",
  "defined",
  "constructor",
]);

/** Defines a class from a record. An operation reaches the one it overrides with `this.callBase(…)`. */
export function define(name: string, definition: Definition): AnyClass {
  const mixins = (definition.mixins ?? []).map((mixin) => resolve(mixin, name));
  const base = mix(resolve(definition.extend ?? Base, name), ...mixins);
  const Plain = withOwnFields(
    base,
    Object.keys(definition).filter((key) => !keys.has(key)),
  );
  Object.defineProperty(Plain, "name", { value: name.slice(name.lastIndexOf(".") + 1) });
  if (definition.options) declareOptions(Plain.prototype, definition.options);
  addOperations(Plain.prototype, definition);
  for (const statics of [definition.inheritedStatics, definition.statics]) addOperations(Plain, statics ?? {}, false);

  const also = typeof definition.also === "string" ? [definition.also] : (definition.also ?? []);
  // A static that the base hands down stays one when it is given anew.
  const ownStatics = Object.keys(definition.statics ?? {}).filter((key) => !(key in base));
  const names = { also, type: definition.type, ownStatics };
  if (definition.singleton) {
    const object = singleton(Plain as unknown as typeof Base, name, names);
    definition.defined?.(object.constructor as AnyClass);
    return object as unknown as AnyClass;
  }
  const cls = constructible(Plain);
  register(cls, name, names);
  definition.defined?.(cls);
  return cls;
}

/** A subclass whose members of these names also take the place of fields that its bases set on each object. */
function withOwnFields(base: AnyClass, names: readonly string[]): AnyClass {
  // Records are made by the thousands: their classes, which have no members of their own, do without a constructor.
  if (names.length === 0) return class Plain extends base {};
  let hidden: readonly string[] | undefined;
  return class Plain extends base {
    constructor(bare: Bare) {
      super(bare);
      hidden ??= names.filter((name) => Object.hasOwn(this, name));
      for (const name of hidden) (this as Record<string, unknown>)[name] = Plain.prototype[name];
    }
  };
}

/** A class by its name or itself; the name of a singleton stands for its class. */
function resolve(cls: string | AnyClass, user: string): AnyClass {
  const published = typeof cls === "string" ? find<AnyClass | Base>(cls) : cls;
  const found = published instanceof Base ? published.self : published;
  if (typeof found !== "function") throw new TypeError(`${user} needs the class "${cls}", which doesn't exist`);
  return found;
}

const written = new WeakSet<object>();

/** Whether a script has written an operation, not a module. */
export function isScripted(operation: unknown): boolean {
  return typeof operation === "function" && written.has(operation);
}

/** Replaces or adds operations of a class or of a singleton's object, also after objects were made. */
export function addOperations(target: object, record: Record<string, unknown>, skipKeys = true): void {
  const construct = Object.hasOwn(record, "constructor") ? { construct: record.constructor } : {};
  for (const [key, value] of Object.entries({ ...construct, ...record })) {
    if (skipKeys && keys.has(key)) continue;
    const isOperation = typeof value === "function" && !isClass(value);
    const member = isOperation ? withBase(target, key, value as Operation) : value;
    if (isOperation) written.add(member as Operation);
    Object.defineProperty(target, key, {
      value: member,
      writable: true,
      enumerable: !isOperation,
      configurable: true,
    });
  }
  forgetPlans();
}

// biome-ignore lint/suspicious/noExplicitAny: operations have any arguments
type Operation = (this: any, ...args: any[]) => unknown;

function isClass(value: unknown): boolean {
  return typeof value === "function" && value.prototype instanceof Base;
}

/**
 * Replaces operations of a class or singleton that stands already, for all of its objects; each reaches the one it replaces
 * with `this.callBase(…)`. Statics are given under `statics`.
 */
export function override(name: string | AnyClass, { statics = {}, ...operations }: Definition): void {
  const found = typeof name === "string" ? find<AnyClass | Base>(name) : name;
  if (!found) throw new TypeError(`There is no class "${name}" whose operations could be replaced`);
  addOperations(typeof found === "function" ? found.prototype : found, operations);
  // A table of functions is to scripts a class that has nothing but statics.
  if (!(found instanceof Base)) addOperations(found, statics, false);
}

/** The body of operations that subclasses have to write: it is told which operation it stands for. */
export const abstractFn: Operation = () => undefined;
let reportAbstract: (object: object, operation: string) => void = () => undefined;

/** Says what a call of an operation without a body does; the log does that later. */
export function onAbstractCall(report: (object: object, operation: string) => void): void {
  reportAbstract = report;
}

/** A method without a body of its own, for classes written in modules: `load = …` is `abstractCall(this, "load")`. */
export function abstractCall(object: object, operation: string): undefined {
  reportAbstract(object, operation);
  return undefined;
}

function withBase(home: object, key: string, operation: Operation): Operation {
  if (operation === abstractFn) {
    return function (this: object) {
      return abstractCall(this, key);
    };
  }
  if (!/\bcallBase\b/.test(Function.prototype.toString.call(operation))) return operation;
  const replaced = Object.getOwnPropertyDescriptor(home, key)?.value;
  const make = (taker: object | null) => {
    const reaching: Operation = function (...args) {
      const outer = Object.getOwnPropertyDescriptor(this, "callBase");
      const callBase = (...given: unknown[]) => {
        const overridden = replaced ?? Object.getPrototypeOf(home)[key] ?? (taker && Object.getPrototypeOf(taker)[key]);
        return typeof overridden === "function" ? overridden.apply(this, given) : undefined;
      };
      defineMember(this, "callBase", callBase);
      try {
        return operation.apply(this, args);
      } finally {
        if (outer) Object.defineProperty(this, "callBase", outer);
        else delete this.callBase;
      }
    };
    madeForTaker.set(reaching, make);
    return reaching;
  };
  return make(null);
}

root.define = define;
(globalThis as { define?: typeof define }).define = define;
root.override = override;
root.create = createByName;
root.abstractFn = abstractFn;
