/*
 * Holds one component as a container item: a given item is made into a component first, then takes
 * the place of the old one.
 */
import { option, options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Component } from "./component";
import { Container } from "./container";
import type { Item } from "./containers/itemContainer";

/** A container around one component, which outlives being taken out of it. */
@published("Quovane.Decorator", { type: "decorator" })
export class Decorator extends options(Container, { component: option<Component | null, Item | null>(null) }) {
  readonly isDecorator: boolean = true;

  applyComponent(given: Item | null): Component | null {
    return given ? this.makeItem(given) : null;
  }

  updateComponent(component: Component | null, old?: Component | null): void {
    // The old component may have moved to another parent by now, and must then stay there.
    if (old?.parent === this) this.remove(old, false);
    if (component) this.add(component);
  }
}
