import type { AnyClass } from "#toolkit/classes/base";
import { declareOptions, options } from "#toolkit/classes/options";
import type { Handler, ListenerOptions } from "#toolkit/events";
import type { Component } from "./component";
import type { Controller } from "./controller";

declare const referred: unique symbol;
/** The selector of a component, which knows the component's type. */
export type Reference<T extends Component> = string & { readonly [referred]: T };

export function reference<T extends Component>(selector: `#${string}`): Reference<T> {
  return selector as unknown as Reference<T>;
}

type Getters<R> = {
  [K in keyof R & string as `get${Capitalize<K>}`]: () => (R[K] extends Reference<infer T> ? T : never) | undefined;
};

/**
 * Makes a base class for a controller that refers to components by name:
 * `class ContactsPage extends references(BasePage, { view: reference<ContactsView>("#ContactsPage") })` has `getView()`.
 */
export function references<B extends AnyClass, R extends Record<string, Reference<Component>>>(
  base: B,
  refs: R,
  // biome-ignore lint/suspicious/noExplicitAny: the form that TypeScript asks of a class to mix in
): (new (...bare: any[]) => Getters<R>) & B {
  // biome-ignore lint/suspicious/noExplicitAny: the getters are defined when the option is set
  return options(base as AnyClass, { refs }) as any;
}

type Needs<K extends string, N extends string> = Record<N, Handler> &
  Record<K extends `#${string}` ? never : `get${Capitalize<K>}`, () => Component | undefined>;

/**
 * Says which operations of a controller answer which events of the components that it refers to, by name or selector:
 * `@hears({ view: { initialize: "initializeView" } })`. Adds to what its base hears.
 */
export function hears<const K extends string, const N extends string>(
  control: Record<K, Record<string, N | ({ fn: N } & ListenerOptions)>>,
) {
  // biome-ignore lint/suspicious/noExplicitAny: any controller that has the operations
  return (cls: new (...args: any[]) => Controller & Needs<K, N>): void => declareOptions(cls.prototype, { control });
}
