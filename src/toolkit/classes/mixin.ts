import { type AnyClass, Base } from "./base";
import { declaredOptions, declareOptions } from "./options";

type Instance<C> = C extends { prototype: infer T } ? T : never;
type Both<M extends readonly AnyClass[]> = M extends readonly [infer First, ...infer Rest extends readonly AnyClass[]]
  ? Instance<First> & Both<Rest>
  : unknown;

/** What each class hands on to its base, which a mixin's operation of that name wouldn't reach. */
const handedOn = ["construct", "initConfig", "destroy"] as const;

/**
 * Makes a base class that also has the operations of the mixins: `class Filter extends mix(Base, Cloneable)`. Their fields
 * aren't set: a mixin declares them, and its operations make them when they are needed.
 */
export function mix<B extends AnyClass, M extends readonly AnyClass[]>(
  base: B,
  ...mixins: M
  // biome-ignore lint/suspicious/noExplicitAny: the form that TypeScript asks of a class to mix in
): B & (new (...bare: any[]) => Both<M>) {
  const Layer = class extends base {};
  Object.defineProperty(Layer, "name", { value: base.name });
  for (const mixin of mixins) if (!(base.prototype instanceof mixin) && base !== mixin) mixInto(Layer.prototype, mixin);
  // biome-ignore lint/suspicious/noExplicitAny: the mixed type is built above
  return Layer as any;
}

/** Operations that call what they override: each is made anew for the class that takes it from a mixin. */
export const madeForTaker = new WeakMap<object, (taker: object) => unknown>();

/** Copies the operations and options of a mixin, its bases' included, to a prototype; what that has of its own stays. */
function mixInto(prototype: Base, mixin: AnyClass): void {
  const lost = handedOn.find(
    (key) => mixin.prototype[key] !== Base.prototype[key] && prototype[key] !== Base.prototype[key],
  );
  if (lost)
    throw new TypeError(`${mixin.name} can't be mixed in: its "${lost}" would hide that of the class; extend it`);
  for (let from = mixin.prototype; from && from !== Base.prototype && from !== Object.prototype; ) {
    for (const key of Reflect.ownKeys(from)) {
      if (key === "constructor" || Object.hasOwn(prototype, key)) continue;
      const member = Object.getOwnPropertyDescriptor(from, key) as PropertyDescriptor;
      const make = madeForTaker.get(member.value);
      Object.defineProperty(prototype, key, make ? { ...member, value: make(prototype) } : member);
    }
    // Last, since options bring the getters and setters that a mixin doesn't have itself.
    const table = declaredOptions(from);
    if (table) declareOptions(prototype, table);
    from = Object.getPrototypeOf(from);
  }
}
