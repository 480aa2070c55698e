import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { classNameOf } from "#toolkit/classes/registry";
import { BasePlatformClass } from "./basePlatformClass";
import { notSupported } from "./notSupported";

/** The object or class that does a facade's work on this platform; none before start-up and where nothing does it. */
export interface Managed<M> {
  Manager: M | null | undefined;
}

/** Names of operations that a facade hands to its manager as they are. */
interface Operations<M> {
  readonly calls?: readonly (keyof M & string)[];
  /** Operations that answer a promise, also where there is no manager. */
  readonly promises?: readonly (keyof M & string)[];
}

type StaticFacade<M> = Pick<typeof BasePlatformClass, Exclude<keyof typeof BasePlatformClass, "Manager">> &
  (new (
    // biome-ignore lint/suspicious/noExplicitAny: the form that TypeScript asks of a base class
    ...bare: any[]
  ) => BasePlatformClass) &
  Managed<M> &
  M;

/** Base of a facade whose operations are statics; start-up finds its manager by name. */
export function staticFacade<M extends object>(operations: Operations<M>): StaticFacade<M> {
  const Facade = class extends BasePlatformClass {};
  forward(Facade, operations);
  return Facade as unknown as StaticFacade<M>;
}

/** Base of a facade that is one object. */
export function objectFacade<M extends object>(
  operations: Operations<M>,
  // biome-ignore lint/suspicious/noExplicitAny: the form that TypeScript asks of a base class
): typeof Base & (new (...bare: any[]) => Managed<M> & M) {
  const Facade = class extends Base {
    Manager: M | null | undefined = null;
  };
  forward(Facade.prototype, operations);
  // biome-ignore lint/suspicious/noExplicitAny: its members are made from the table
  return Facade as any;
}

function forward<M>(target: object, { calls = [], promises = [] }: Operations<M>): void {
  const define = (name: string, answersPromise: boolean) => {
    const value = function (this: Managed<object>, ...args: unknown[]) {
      return callManager(this, name, args, answersPromise);
    };
    Object.defineProperty(target, name, { value, writable: true, configurable: true });
  };
  for (const name of calls) define(name, false);
  for (const name of promises) define(name, true);
}

/** Where the platform has no such service, the caller's `failure` hears it, and a promise is refused. */
function callManager(facade: Managed<object>, name: string, args: unknown[], answersPromise: boolean): unknown {
  const operation = (facade.Manager as Record<string, unknown> | null | undefined)?.[name];
  if (typeof operation === "function") return operation.apply(facade.Manager, args);
  const exception = notSupported(classNameOf(facade), name);
  const answers = args[0] as Answers | undefined;
  if (typeof answers === "object" && answers) run(answers.failure, answers.scope, [exception]);
  if (!answersPromise) return undefined;
  const refused = Promise.reject(exception);
  refused.catch(() => {});
  return refused;
}
