import type { BaseModel } from "#data/models/baseModel";
import { Component } from "#screen/component";

/** Stands in a detail for some items that are still to be made, and takes the room that they will probably need. */
export class AwaitedItems extends Component {
  readonly records: BaseModel[] = [];

  fit(): void {
    this.element.dom.style.height = `calc(${this.records.length} * var(--item-height))`;
  }
}
