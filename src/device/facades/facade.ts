import { PluginException } from "#core/failures/exceptions";
import { type Answers, run } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { classNameOf } from "#toolkit/classes/registry";
import { BasePlatformClass } from "./basePlatformClass";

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

/** A group of operations within a facade. They reach its manager also when they are handed on as plain functions. */
export function groupFacade<M extends object>(
  className: string,
  operations: Operations<M>,
  managerOf: () => M | null | undefined,
): M {
  const group = {};
  forward(group, operations, () => [managerOf(), className]);
  return group as M;
}

type Found = [manager: object | null | undefined, className: string];

function forward<M>(
  target: object,
  { calls = [], promises = [] }: Operations<M>,
  find = (facade: Managed<object>): Found => [facade.Manager, classNameOf(facade)],
): void {
  const define = (name: string, answersPromise: boolean) => {
    const value = function (this: Managed<object>, ...args: unknown[]) {
      const [manager, className] = find(this);
      const operation = (manager as Record<string, unknown> | null | undefined)?.[name];
      if (typeof operation === "function") return operation.apply(manager, args);
      return refuse(className, name, args[0] as Answers | undefined, answersPromise);
    };
    Object.defineProperty(target, name, { value, writable: true, enumerable: true, configurable: true });
  };
  for (const name of calls) define(name, false);
  for (const name of promises) define(name, true);
}

/** Where the platform has no such service, the caller's `failure` hears it, and a promise is refused. */
function refuse(className: string, method: string, answers: Answers | undefined, answersPromise: boolean): unknown {
  const exception = PluginException.create({ className, method, message: "not available on this platform" });
  if (typeof answers === "object" && answers) run(answers.failure, answers.scope, [exception]);
  if (!answersPromise) return undefined;
  const refused = Promise.reject(exception);
  refused.catch(() => {});
  return refused;
}
