import { Base } from "#toolkit/classes/base";
import { singleton } from "#toolkit/classes/publish";
import type { Evented } from "#toolkit/events";

/** A component as the registry knows it. */
export interface Identified extends Evented {
  id: string | null;
}

/** Hears of every component under its id, from the moment it is being made. */
type Arrival = (component: Identified, id: string) => void;

/** The id in a selector such as "#ContactsPage"; an id stands for itself. */
export function idIn(selector: string): string {
  return selector.replace(/^#/, "");
}

/** All components that have an id. */
class ComponentRegistry extends Base {
  private readonly components = new Map<string, Identified>();
  private readonly arrivals = new Set<Arrival>();

  get<T extends Identified = Identified>(selector: string): T | undefined {
    return this.components.get(idIn(selector)) as T | undefined;
  }

  add(id: string, component: Identified): void {
    this.components.set(id, component);
    for (const arrival of this.arrivals) arrival(component, id);
  }

  /** A later component under the same id stays. */
  remove(id: string, component: Identified): void {
    if (this.components.get(id) === component) this.components.delete(id);
  }

  onArrival(arrival: Arrival): void {
    this.arrivals.add(arrival);
  }
}

export const componentRegistry = singleton(ComponentRegistry, "Quovane.ComponentRegistry");
