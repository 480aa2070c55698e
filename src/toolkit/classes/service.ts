import type { AnyClass, ClassOf } from "./base";
import { find } from "./registry";

/**
 * The services that callers below reach by their published names, each with what it answers to. A contract stands in a
 * module of its own, in the lowest room that calls the service:
 *
 *     export interface MessageBoxService {
 *       showMessage(message: string): void;
 *     }
 *     declare module "#toolkit/classes/service" {
 *       interface Services {
 *         "Quovane.MessageBox": MessageBoxService;
 *       }
 *     }
 *     export const messageBoxService = service("Quovane.MessageBox", { showMessage: () => {} });
 *
 * Callers import that look-up. Its name ends in `Service`, so it never is the name of what provides it. Whoever publishes a
 * class or singleton under the published name is held to the contract.
 */
// biome-ignore lint/suspicious/noEmptyInterface: the contracts add themselves
export interface Services {}

/** Looks a service up at each call: scripts may replace it. While nobody has published it, the second argument answers. */
export function service<Name extends keyof Services>(name: Name, whileMissing: Services[Name]): () => Services[Name] {
  return () => find<Services[Name]>(name) ?? whileMissing;
}

/** Methods are compared like functions: by what callers really give and get. */
type Strict<S> = { [K in keyof S]: S[K] extends (...args: infer A) => infer R ? (...args: A) => R : S[K] };
/** What is asked of whoever has one of these names; of a name that is known only at run time, nothing. */
type Contract<Name extends string> = string extends Name
  ? unknown
  : [Name & keyof Services] extends [never]
    ? unknown
    : Strict<Services[Name & keyof Services]>;

/** A class whose statics are the service of that name, if there is one. */
export type Provider<Name extends string> = AnyClass & Contract<Name>;
/** A class whose one object is that service. */
export type ProviderOf<Name extends string, T> = ClassOf<T> & ClassOf<Contract<Name>>;
