import { type Values, valuesOf } from "./values";

interface Changing {
  readonly data: Readonly<Values>;
  isEqual(first: unknown, second: unknown): boolean;
}

/** The columns of a record that changed since some moment, in order of their first change, each with its value then. */
export class Changes {
  readonly values: Values = valuesOf();
  private marked: Set<string> | null = null;

  constructor(protected readonly record: Changing) {}

  track(column: string, old: unknown, value: unknown): void {
    const { record, values } = this;
    if (!(column in values)) {
      values[column] = old;
      return;
    }
    // A column that counts as changed while it still has its first value was marked by hand.
    if (record.isEqual(old, values[column])) this.mark(column);
    if (!this.marked?.has(column) && record.isEqual(value, values[column])) delete values[column];
  }

  /** Makes a column count as changed whatever its value. */
  mark(column: string): void {
    if (!(column in this.values)) this.values[column] = this.record.data[column];
    this.marked ??= new Set();
    this.marked.add(column);
  }
}

/** A write of a record, from its sending to the commit that follows its answer: what changed since isn't part of it. */
export class RecordWrite extends Changes {
  hasArrived = false;
}
