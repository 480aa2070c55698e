import type { BaseModel } from "#data/models/baseModel";

/** The columns of each record that a rule has hidden: whatever value they get, they stay so until a rule shows them. */
const hiddenColumns = new WeakMap<BaseModel, Set<string>>();

export function keepHidden(record: BaseModel, column: string, isHidden: boolean): void {
  const columns = hiddenColumns.get(record) ?? new Set();
  hiddenColumns.set(record, columns);
  if (isHidden) columns.add(column);
  else columns.delete(column);
}

export function isKeptHidden(record: BaseModel | null, column: string | null): boolean {
  return Boolean(record && column && hiddenColumns.get(record)?.has(column));
}
