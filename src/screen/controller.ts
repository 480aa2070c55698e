import { defineMember, option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import { Evented, type Handler, type HandlerOf, type ListenerOptions } from "#toolkit/events";
import type { Application } from "./application";
import type { Component } from "./component";
import { controllerEvents } from "./controllerEvents";
import { componentRegistry } from "./registry";

/** Events to handlers. */
type Handlers<H> = Readonly<Record<string, H | ({ fn: H } & ListenerOptions)>>;
/** Reference names, selectors or component ids, to events, to handlers: a method's name or a function. */
export type Control<H = Handler | string> = Readonly<Record<string, Handlers<H>>>;

/**
 * Answers the events of components, which it knows by id. `refs` names them, `{ view: "#ContactsPage" }`, which gives the
 * controller `getView()`; `control` says what it hears, from the moment a component is being made.
 */
@published("Quovane.app.Controller", { also: ["Quovane.Controller"] })
export class Controller extends options(Evented, {
  refs: {} as Record<string, string>,
  /** Modules name the controller's methods in `@hears` (see references.ts), scripts here. */
  control: option<Control, Control<Handler>>({}),
}) {
  application: Application | null = null;

  override construct(config: { application?: Application | null }): void {
    this.application = config.application ?? null;
    super.construct(config);
  }

  updateRefs(refs: Record<string, string>): void {
    for (const name of Object.keys(refs)) {
      const getter = `get${name.charAt(0).toUpperCase()}${name.slice(1)}`;
      if (!(getter in this)) defineMember(this, getter, () => this.getReference(name));
    }
  }

  updateControl(control: Control): void {
    for (const [key, handlers] of Object.entries(control)) this.listenTo(key, handlers as Control<Handler>[string]);
  }

  /** Adds handlers for the events of one component, named as in `control`. */
  listenTo(key: string, handlers: Handlers<HandlerOf<this>>): void {
    for (const [event, entry] of Object.entries(handlers)) {
      const { fn, ...settings } = typeof entry === "object" ? entry : { fn: entry };
      controllerEvents.add(this.getSelector(key), event, this.getHandler(fn), this, settings);
    }
  }

  /** A handler given by name is the method that the controller has by then, or the one that the event finds. */
  getHandler(handler: Handler | string): Handler {
    const present = typeof handler === "string" && (this as unknown as Record<string, Handler>)[handler];
    return present || (handler as Handler);
  }

  /** The selector of a reference; a selector or id stands for itself. */
  getSelector(key: string): string {
    return this.refs[key] ?? key;
  }

  /** The component that a reference names, once it is there. */
  getReference<T extends Component = Component>(name: string): T | undefined {
    return componentRegistry.get(this.getSelector(name)) as T | undefined;
  }

  /** Runs once, when the application has made the controller. */
  init(_application?: Application): void {}

  launch(..._args: unknown[]): unknown {
    return undefined;
  }

  getApplication(): Application | null {
    return this.application;
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    controllerEvents.removeAll(this);
    super.destroy();
  }
}
