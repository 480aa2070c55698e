import { type AnyClass, Bare, type Base } from "./base";
import { describe, enter, type Names, register } from "./registry";
import type { Provider, ProviderOf } from "./service";

interface NamesOf<Also extends string> extends Names {
  readonly also?: readonly Also[];
}

/**
 * Publishes a class under its full name: `@published("Quovane.controls.TitleBar", { also: ["Quovane.TitleBar"] })`.
 * Scripts may then write `new Quovane.TitleBar({ … })`, extend it, and replace its operations by name.
 */
export function published<Name extends string, Also extends string = never>(name: Name, names: NamesOf<Also> = {}) {
  return <C extends Provider<Name | Also>>(cls: C): C => {
    const open = constructible(cls);
    register(open, name, names);
    return open;
  };
}

/** Makes the one object of a class and publishes it: `export const router = singleton(Router, "Quovane.core.Router")`. */
export function singleton<T extends Base, Name extends string, Also extends string = never>(
  cls: ProviderOf<Name | Also, T>,
  name: Name,
  names: NamesOf<Also> = {},
): T {
  const open = constructible(cls as unknown as AnyClass);
  describe(open, name, names);
  const object = (open as unknown as typeof Base).create() as T;
  enter(object, [name, ...(names.also ?? [])]);
  return object;
}

/** A class whose `new` takes a configuration, as scripts write it; our own code writes `create`. */
export function constructible<C extends AnyClass>(cls: C): C {
  const Open = class extends cls {
    // biome-ignore lint/suspicious/noExplicitAny: the form that TypeScript asks of a class to mix in
    constructor(...args: any[]) {
      super(Bare);
      if (args[0] === Bare) return;
      const [config = {}, ...further] = args;
      (this as unknown as { construct(...args: unknown[]): void }).construct(config ?? {}, ...further);
    }
  };
  Object.defineProperty(Open, "name", { value: cls.name });
  return Open;
}
