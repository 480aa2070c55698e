import { type Values, valuesOf } from "./values";

interface Changing {
  readonly data: Readonly<Values>;
  isEqual(first: unknown, second: unknown): boolean;
}

/** The columns of a record that changed since some moment, in order of their first change, each with its value then. */
export class Changes {
  readonly values: Values = valuesOf();
  private marked: Set<string> | null = null;

  constructor(private readonly record: Changing) {}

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

  forget(column: string): void {
    delete this.values[column];
    this.marked?.delete(column);
  }

  /** Makes a column count as changed whatever its value. */
  mark(column: string): void {
    if (!(column in this.values)) this.values[column] = this.record.data[column];
    this.marked ??= new Set();
    this.marked.add(column);
  }
}

/**
 * A write of records, from its sending on: what changes in them later isn't part of it. Thousands of records are written at
 * once, so they share it, and it keeps changes of those alone that have any.
 */
export class RecordsWrite {
  /** "unanswered": nobody waits for it any more, but it may have arrived. */
  state: "sent" | "unanswered" | "arrived" | "failed" = "sent";
  /** The list that most records need: of this write alone. */
  readonly alone: readonly RecordsWrite[] = [this];
  private readonly later = new Map<Changing, Changes>();

  /** What changed in a record since. */
  changesOf(record: Changing): Changes | null {
    return this.later.get(record) ?? null;
  }

  track(record: Changing, column: string, old: unknown, value: unknown): void {
    this.begin(record).track(column, old, value);
  }

  mark(record: Changing, column: string): void {
    this.begin(record).mark(column);
  }

  private begin(record: Changing): Changes {
    const changes = this.later.get(record) ?? new Changes(record);
    this.later.set(record, changes);
    return changes;
  }
}
