import { captions } from "../words";
import type { Column, Model } from "./model";
import type { Referring } from "./query";
import { Refusal } from "./refusal";

const contact = { type: "lookup", referenceSchemaName: "Contact" } as const;

const id: Column = { name: "Id", type: "guid", isRequired: true, caption: { "en-GB": "Id" } };
const stamps: readonly Column[] = [
  { name: "CreatedOn", type: "datetime", caption: captions("Created on") },
  { name: "CreatedBy", ...contact, caption: captions("Created by") },
  { name: "ModifiedOn", type: "datetime", caption: captions("Modified on") },
  { name: "ModifiedBy", ...contact, caption: captions("Modified by") },
];
const inactive: Column = { name: "RecordInactive", type: "bool", caption: captions("Inactive") };

/** The models of a server, each with the columns that it has without saying so. */
export class Models implements Iterable<Model> {
  private readonly models = new Map<string, Model>();
  private readonly columns = new Map<string, ReadonlyMap<string, Column>>();

  constructor(models: Iterable<Model>) {
    for (const model of models) {
      const columns = [id, ...model.columns, ...stamps, ...(model.useRecordDeactivation ? [inactive] : [])];
      for (const { name } of [model, ...columns]) if (!/^\w+$/.test(name)) throw new Error(`"${name}" is no name`);
      this.models.set(model.name, { ...model, columns });
      const named = new Map(columns.map((column) => [column.name, column]));
      this.columns.set(model.name, named.set(model.primaryColumnName ?? id.name, id));
    }
  }

  [Symbol.iterator](): Iterator<Model> {
    return this.models.values();
  }

  has(name: string): boolean {
    return this.models.has(name);
  }

  get(name: string): Model {
    const model = this.models.get(name);
    if (!model) throw new Refusal("unreadable", `There is no model "${name}"`);
    return model;
  }

  /** A model's own column. */
  column(model: string, name: string): Column {
    const column = this.columns.get(this.get(model).name)?.get(name);
    if (!column) throw new Refusal("unreadable", `"${model}" has no column "${name}"`);
    return column;
  }

  /** What clients know the identifiers of a model's records by. */
  keyOf(model = ""): string {
    return this.models.get(model)?.primaryColumnName ?? id.name;
  }

  /** What clients know a model's own column by. */
  nameOf(model: string, { name }: Column): string {
    return name === id.name ? this.keyOf(model) : name;
  }

  /** The column to which a path leads from a model, over the lookups before it. */
  columnAt(model: string, path: string): Column {
    const names = path.split(".");
    const last = names.pop() ?? "";
    for (const name of names) model = this.target(model, name);
    return this.column(model, last);
  }

  /** The model to which a step of a path leads. */
  target(model: string, step: string): string {
    const back = readStepBack(step);
    if (back) return this.get(back.model).name;
    const { referenceSchemaName } = this.column(model, step);
    if (!referenceSchemaName) throw new Refusal("unreadable", `"${step}" of "${model}" is no lookup`);
    return referenceSchemaName;
  }

  /** The lookups of all models that refer to records of this one. */
  *referring(name: string): Iterable<{ model: Model; column: Column }> {
    for (const model of this) {
      for (const column of model.columns) if (column.referenceSchemaName === name) yield { model, column };
    }
  }
}

const stepBack = /^([=<>*]*)\[(\w+):(\w+)(?::(\w+))?\]$/;

/** The step of a path that leads to rows which refer to this one, such as "[Activity:Account]"; undefined for a lookup. */
export function readStepBack(step: string): (Referring & { readonly join: string }) | undefined {
  const [, join = "", model, column, parentColumn] = stepBack.exec(step) ?? [];
  return model && column ? { join, model, column, ...(parentColumn && { parentColumn }) } : undefined;
}
