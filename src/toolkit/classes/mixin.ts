import { type AnyClass, Base } from "./base";
import { declaredOptions, declareOptions } from "./options";

type Instance<C> = C extends { prototype: infer T } ? T : never;
type Both<M extends readonly AnyClass[]> = M extends readonly [infer First, ...infer Rest extends readonly AnyClass[]]
  ? Instance<First> & Both<Rest>
  : unknown;

/** Makes a base class that also has the operations of the mixins: `class Filter extends mix(Base, Cloneable)`. */
export function mix<B extends AnyClass, M extends readonly AnyClass[]>(
  base: B,
  ...mixins: M
  // biome-ignore lint/suspicious/noExplicitAny: the form that TypeScript asks of a class to mix in
): B & (new (...bare: any[]) => Both<M>) {
  const Layer = class extends base {};
  Object.defineProperty(Layer, "name", { value: base.name });
  for (const mixin of mixins) mixInto(Layer.prototype, mixin);
  // biome-ignore lint/suspicious/noExplicitAny: the mixed type is built above
  return Layer as any;
}

/** Copies the operations and options of a mixin, its bases' included, to a prototype; what that has of its own stays. */
export function mixInto(prototype: object, mixin: AnyClass): void {
  for (let from = mixin.prototype; from && from !== Base.prototype && from !== Object.prototype; ) {
    const table = declaredOptions(from);
    if (table) declareOptions(prototype, table);
    for (const key of Reflect.ownKeys(from)) {
      if (key === "constructor" || Object.hasOwn(prototype, key)) continue;
      Object.defineProperty(prototype, key, Object.getOwnPropertyDescriptor(from, key) as PropertyDescriptor);
    }
    from = Object.getPrototypeOf(from);
  }
}
