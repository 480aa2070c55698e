import { applyConfig, currentConfig, keepOption, readOption } from "./options";

declare const bare: unique symbol;
/** Marks the call of a constructor from within `create`: our code makes objects with `create`, never with `new`. */
export type Bare = typeof bare;
export const Bare: Bare = Symbol("bare") as Bare;

// biome-ignore lint/suspicious/noExplicitAny: any class of the system, whatever its operations
export type AnyClass = new (...args: any[]) => any;

/** A class whose objects are made with `create`. */
export interface ClassOf<T> {
  readonly prototype: T;
}

/** What an object may be made of: its options, what its `construct` names, and listeners where it raises events. */
export type ConfigOf<T extends Base> = T["$options"] & Named<Parameters<T["construct"]>[0]> & ListenersOf<T>;

/** The keys that are named, but those that only an index signature allows. */
type Named<C> = C extends object ? Some<{ [K in keyof C as string extends K ? never : K]: C[K] }> : never;
/** To the compiler `{}` is anything, also what can be no configuration. */
type Some<C> = [keyof C] extends [never] ? Base["$options"] : C;
type ListenersOf<T> = T extends { addListeners(listeners: infer L): unknown } ? { readonly listeners?: L } : unknown;

/**
 * Marks keys of a configuration that are no options of its class: somebody else reads them in `initialConfig`.
 * `Button.create({ text: "Save", ...further({ align: "left" }) })`
 */
export function further(keys: object): object {
  return keys;
}

let count = 0;

/** The root of all classes: made from one configuration, with options, and destroyed once. */
export class Base {
  declare readonly $options: { readonly $none?: never };
  /** Option values that the configuration under way has not reached yet. */
  declare protected readonly $pending: Map<string, unknown> | null;
  /** The configuration as it was given, undeclared keys included. */
  declare initialConfig: Readonly<Record<string, unknown>>;
  /** True while the first configuration is applied. */
  declare isConfiguring: boolean;
  declare isDestroyed: boolean;
  declare private $releases: (() => void)[] | null;
  declare private $instanceId: string | null;

  // biome-ignore lint/complexity/noUselessConstructor: its parameter keeps `new` for `create` alone
  constructor(_bare: Bare) {}

  static create<T extends Base>(this: ClassOf<T>, config?: ConfigOf<T>): T {
    const object = new (this as unknown as new (bare: Bare) => T)(Bare);
    object.construct(config ?? {});
    return object;
  }

  /** Makes the object ready for use. Fields and defaults stand already; the options get their first values here. */
  construct(config: Record<string, unknown>): void {
    this.initConfig(config);
  }

  /** Applies the first configuration; override it to change the configuration before. */
  initConfig(config: Record<string, unknown>): void {
    this.initialConfig = config;
    this.isConfiguring = true;
    try {
      applyConfig(this, config);
    } finally {
      this.isConfiguring = false;
    }
  }

  /** Sets several options at once; keys that are no options are passed over. */
  setConfig(config: this["$options"]): this {
    for (const [name, value] of Object.entries(config)) {
      const setter = `set${name.charAt(0).toUpperCase()}${name.slice(1)}`;
      const set = (this as unknown as Record<string, unknown>)[setter];
      if (typeof set === "function" && value !== undefined) set.call(this, value);
    }
    return this;
  }

  getCurrentConfig(): Record<string, unknown> {
    return currentConfig(this);
  }

  /** The end of every `setX`: hooks run and the value is kept. For a class that overrides `setX`. */
  protected keepOption(name: string, value: unknown): void {
    keepOption(this, name, value);
  }

  /** The end of every `getX`. For a class that overrides `getX`. */
  protected readOption(name: string): unknown {
    return readOption(this, name);
  }

  /** The object's class. */
  get self(): typeof Base {
    return this.constructor as typeof Base;
  }

  /** Unique among all objects of the script context. */
  get instanceId(): string {
    this.$instanceId ??= `object-${++count}`;
    return this.$instanceId;
  }

  /** Keeps what must be given back when the object is destroyed: a listener, a timer, a node. */
  protected own(release: () => void): void {
    if (this.isDestroyed) release();
    else {
      this.$releases ??= [];
      this.$releases.push(release);
    }
  }

  destroy(): void {
    if (this.isDestroyed) return;
    this.isDestroyed = true;
    const releases = this.$releases;
    this.$releases = null;
    for (const release of releases?.reverse() ?? []) release();
  }
}

// On the prototype, not on each object: what all classes share is slow to define, and most objects never change it.
Object.assign(Base.prototype, {
  $pending: null,
  initialConfig: Object.freeze({}),
  isConfiguring: false,
  isDestroyed: false,
  $releases: null,
  $instanceId: null,
});
