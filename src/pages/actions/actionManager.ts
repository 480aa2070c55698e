import { logger } from "#core/log/logger";
import { OrderedCollection, type OrderedItem } from "#structure/orderedCollection";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";
import { Evented } from "#toolkit/events";
import { ActionBase, type ActionSettings } from "./action";

interface Entry extends OrderedItem {
  value: ActionBase;
}

export type ActionConfig = Partial<ActionSettings> & { actionClassName?: string };

/** The actions of a page, by name. Raises again what its actions raise. */
@published("Quovane.core.action.ActionManager", { also: ["Quovane.ActionManager"] })
export class ActionManager extends Evented {
  readonly items = OrderedCollection.create() as OrderedCollection<Entry>;

  /** Makes an action, without adding it. */
  create(config: ActionConfig): ActionBase {
    const action = createByName<ActionBase>(config.actionClassName || "Quovane.ActionBase", config);
    for (const event of ["executionstart", "executionend"]) {
      // The action's own arguments, without the listener's options that come last.
      action.on(event, (...args) => void this.fire(event, ...args.slice(0, -1)), this);
    }
    action.manager = this;
    return action;
  }

  add(item: ActionBase | ActionConfig): void {
    const value = item instanceof ActionBase ? item : this.create(item);
    this.items.add({ name: value.name ?? "", position: value.settings.position, value });
  }

  execute(name: string, record?: unknown, actionConfig?: object | null): void {
    const action = this.items.get(name)?.value;
    if (action) action.execute(record, actionConfig);
    else logger.warn(`The page has no action "${name}"`);
  }

  /** What is known of the actions, in their order. */
  getItems(): ActionSettings[] {
    return this.items
      .getCollection()
      .getRange()
      .map(({ value }) => value.settings);
  }
}
