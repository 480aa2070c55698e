import { Base } from "./classes/base";
import { published } from "./classes/publish";
import { classNameOf } from "./classes/registry";

// biome-ignore lint/suspicious/noExplicitAny: events carry any arguments
export type Handler = (...args: any[]) => unknown;

export interface ListenerOptions {
  /** Runs one time, then is dropped. */
  single?: boolean;
  /** Before the component's own handling, or after everybody else. */
  order?: "before" | "after";
}

/** A function, or the name of an operation that the scope has when the event comes. */
export type HandlerOf<S> = Handler | (keyof NoInfer<S> & string);

interface Listener {
  readonly handler: Handler | string;
  readonly scope: unknown;
  readonly options: ListenerOptions;
  removed: boolean;
}

/** Event names to handlers. Scripts also give operations' names, and the object that has them under `scope`. */
export type Listeners = Readonly<Record<string, Handler | ({ fn: Handler; scope?: unknown } & ListenerOptions)>>;

/** The function that a handler stands for. A name that nothing has when the event comes can only be a mistake. */
export function handlerIn<H extends Handler | null>(scope: object, handler: H | string, event: string): H | Handler {
  if (typeof handler !== "string") return handler;
  const operation = (scope as Record<string, unknown>)[handler];
  if (typeof operation === "function") return operation as Handler;
  throw new TypeError(`${classNameOf(scope) || "The scope"} has no operation "${handler}" to answer "${event}"`);
}

function isSame(listener: Listener, handler: Handler | string, scope: unknown): boolean {
  return listener.handler === handler && (listener.scope ?? null) === (scope ?? null);
}

function isGone({ scope }: Listener): boolean {
  return (scope as { isDestroyed?: boolean } | null | undefined)?.isDestroyed === true;
}

/** An object that raises events. */
@published("Quovane.Evented")
export class Evented extends Base {
  declare private $listeners: Map<string, Listener[]> | null;
  declare private $suspended: [name: string, args: unknown[]][] | null;
  declare private $suspensions: number;

  override initConfig(config: Record<string, unknown>): void {
    if (config.listeners) this.addListeners(config.listeners as Listeners);
    super.initConfig(config);
  }

  /** Subscribes: the handler gets the event's arguments and, last, the options given here. */
  on<S = this>(name: string, handler: HandlerOf<S>, scope?: S, options?: ListenerOptions | null): this {
    this.$listeners ??= new Map();
    // Those whose scope is gone go here: an event that is rarely raised would keep them.
    const listeners = this.$listeners.get(name)?.filter((known) => !isGone(known)) ?? [];
    if (!listeners.some((known) => isSame(known, handler, scope))) {
      listeners.push({ handler, scope, options: options ?? {}, removed: false });
    }
    this.$listeners.set(name, listeners);
    return this;
  }

  /** Subscribes the handlers of a record; an entry is a handler or a record of `fn`, `scope` and options. */
  addListeners(listeners: Listeners): this {
    const { scope, ...handlers } = listeners as Listeners & { scope?: unknown };
    for (const [name, entry] of Object.entries(handlers)) {
      if (typeof entry === "function" || typeof entry === "string") this.on(name, entry, scope);
      else if (entry) {
        const { fn, scope: own, ...options } = entry;
        this.on(name, fn, own ?? scope, options);
      }
    }
    return this;
  }

  un<S = this>(name: string, handler: HandlerOf<S>, scope?: S): this {
    const listeners = this.$listeners?.get(name) ?? [];
    for (const listener of listeners) {
      if (isSame(listener, handler, scope)) this.drop(name, listener);
    }
    return this;
  }

  clearListeners(): void {
    for (const listeners of this.$listeners?.values() ?? []) for (const listener of listeners) listener.removed = true;
    this.$listeners = null;
  }

  listenerCount(name: string): number {
    return this.$listeners?.get(name)?.length ?? 0;
  }

  /** Raises an event. Answers false when a listener answered exactly false, which forbids the step announced. */
  fire(name: string, ...args: unknown[]): boolean {
    return this.fireAround(name, args, null);
  }

  /** Raises an event around the object's own handling: "before" listeners, this handling, then the others. */
  fireAround(name: string, args: unknown[], own: (() => unknown) | null): boolean {
    if (this.$suspensions > 0) {
      this.$suspended?.push([name, args]);
      return true;
    }
    const listeners = this.$listeners?.get(name);
    if (!listeners) return own?.() !== false;
    const groups = [[], [], []] as [Listener[], Listener[], Listener[]];
    for (const listener of listeners) {
      const order = listener.options.order;
      groups[order === "before" ? 0 : order === "after" ? 2 : 1].push(listener);
    }
    return (
      this.callAll(name, groups[0], args) &&
      own?.() !== false &&
      this.callAll(name, groups[1], args) &&
      this.callAll(name, groups[2], args)
    );
  }

  private callAll(name: string, listeners: readonly Listener[], args: unknown[]): boolean {
    for (const listener of listeners) {
      if (listener.removed) continue;
      const scope = (listener.scope ?? this) as { isDestroyed?: boolean };
      if (listener.options.single || scope.isDestroyed) this.drop(name, listener);
      if (scope.isDestroyed && scope !== (this as unknown)) continue;
      const handler = handlerIn(scope, listener.handler, name);
      if (handler?.call(scope, ...args, listener.options) === false) return false;
    }
    return true;
  }

  private drop(name: string, listener: Listener): void {
    listener.removed = true;
    const left = this.$listeners?.get(name)?.filter((other) => other !== listener) ?? [];
    if (left.length > 0) this.$listeners?.set(name, left);
    else this.$listeners?.delete(name);
  }

  /** Holds events back until `resumeEvents`. */
  suspendEvents(): void {
    this.$suspensions = (this.$suspensions ?? 0) + 1;
    this.$suspended ??= [];
  }

  /** Raises the events held back, or drops them. */
  resumeEvents(discard = false): void {
    if (!this.$suspensions || --this.$suspensions > 0) return;
    const events = this.$suspended ?? [];
    this.$suspended = null;
    if (!discard) for (const [name, args] of events) this.fire(name, ...args);
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    super.destroy();
    this.clearListeners();
  }
}

Object.assign(Evented.prototype, { $listeners: null, $suspended: null, $suspensions: 0 });
