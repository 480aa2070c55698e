import type { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import type { FieldChange, RulesPage } from "../page";

/** What each column's field is told, as a page keeps it. */
export class PlainPage implements RulesPage {
  readonly fields: Record<string, FieldChange> = {};
  readonly filters = new Map<string, Filter>();

  recordColumnPropertyChange(_record: BaseModel, column: string, { addFilter, removeFilter, ...change }: FieldChange) {
    if (addFilter) this.filters.set(`${column} ${addFilter.name}`, addFilter);
    else if (removeFilter) this.filters.delete(`${column} ${removeFilter}`);
    else this.fields[column] = { ...this.fields[column], ...change };
  }

  /** The filters of the fields: column, property and value. */
  get filtered() {
    return [...this.filters].map(([key, { property, value }]) => [key.split(" ")[0], property, value]).sort();
  }
}
