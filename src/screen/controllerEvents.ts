/*
 * Keeps a list of wanted handlers by component id and attaches them to components. A wish for a
 * component already registered takes effect at once; for others the arrival hook at the end
 * attaches it. Wishes stay listed after that, so a later component with the same id gets them too.
 */
import type { Handler, ListenerOptions } from "#toolkit/events";
import { componentRegistry, type Identified, idIn } from "./registry";

interface Wish {
  readonly id: string;
  readonly name: string;
  readonly handler: Handler;
  readonly scope: object;
  readonly options: ListenerOptions;
}

let wishes: Wish[] = [];

/** Brings the events of components to controllers by component id, from the moment a component is being made. */
export const controllerEvents = {
  add(selector: string, name: string, handler: Handler, scope: object, options: ListenerOptions = {}): void {
    const wish = { id: idIn(selector), name, handler, scope, options };
    // Options don't count in the comparison: adding the same handler again with other options
    // changes nothing, and the first ones stay.
    if (wishes.some((known) => isSame(known, wish))) return;
    wishes.push(wish);
    componentRegistry.get(wish.id)?.on(name, handler, scope, options);
  },

  remove(selector: string, name: string, handler: Handler, scope: object): void {
    const wish = { id: idIn(selector), name, handler, scope };
    // `filter` makes a new array, so the loop in `removeAll` goes on over the old one and skips no
    // wish.
    wishes = wishes.filter((known) => !isSame(known, wish));
    componentRegistry.get(wish.id)?.un(name, handler, scope);
  },

  /** Takes out all handlers of a controller, or those for one selector. */
  removeAll(scope: object, selector?: string): void {
    for (const wish of wishes) {
      if (wish.scope === scope && (!selector || wish.id === idIn(selector))) {
        this.remove(wish.id, wish.name, wish.handler, scope);
      }
    }
  },
};

function isSame(a: Omit<Wish, "options">, b: Omit<Wish, "options">): boolean {
  return a.id === b.id && a.name === b.name && a.handler === b.handler && a.scope === b.scope;
}

componentRegistry.onArrival((component: Identified, id: string) => {
  for (const { name, handler, scope, options } of wishes.filter((wish) => wish.id === id)) {
    component.on(name, handler, scope, options);
  }
});
