/** A save of the settings row. */
export interface SettingsSave {
  /** The columns to write where the row is there; where it is missing, all that the save was given are. */
  readonly columns: readonly string[];
  end(isSaved: boolean): void;
}

/**
 * The columns of the settings row in memory, and which of them were changed here: other pages hold the same row, and what
 * they change is theirs.
 */
export class SettingsImage {
  private readonly values = new Map<string, unknown>();
  private readonly changed = new Set<string>();
  /** What saves wrote of columns that had another value here. */
  private readonly written = new Map<string, unknown>();

  constructor(private readonly columns: readonly string[]) {}

  get(column: string): unknown {
    return this.values.get(column);
  }

  /** Changes a column, unless it only takes over what a save has just written. */
  set(column: string, value: unknown): void {
    this.values.set(column, value);
    if (this.written.has(column) && this.written.get(column) === value) this.changed.delete(column);
    else this.changed.add(column);
    this.written.delete(column);
  }

  /** Takes what the row holds. */
  load(column: string, value: unknown): void {
    this.values.set(column, value);
    this.changed.delete(column);
    this.written.delete(column);
  }

  /** Another row has taken the place of the one that was read: what is here has to be written to it. */
  loseRow(): void {
    this.written.clear();
    for (const name of this.columns) this.changed.add(name);
  }

  /** Begins a save of columns, given by name: of the whole row those are written that were changed here, else all. */
  beginSave(data: Readonly<Record<string, unknown>>): SettingsSave {
    const isWhole = this.columns.every((name) => name in data);
    const columns = Object.keys(data).filter((name) => !isWhole || this.changed.has(name));
    const isHere = (name: string) => this.values.get(name) === data[name];
    const own = columns.filter(isHere);
    for (const name of own) this.changed.delete(name);
    const end = (isSaved: boolean) => {
      if (!isSaved) for (const name of own.filter(isHere)) this.changed.add(name);
      else for (const name of columns) if (!own.includes(name)) this.written.set(name, data[name]);
    };
    return { columns, end };
  }
}
