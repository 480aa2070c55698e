import type { BaseModel } from "#data/models/baseModel";
import { isEmpty } from "#toolkit/objects";

/**
 * The columns of each record that a rule has hidden (true) or shown: whatever value they get, they stay so until a rule says
 * something else.
 */
const decisions = new WeakMap<BaseModel, Map<string, boolean>>();

export function keepHidden(record: BaseModel, column: string, isHidden: boolean): void {
  const columns = decisions.get(record) ?? new Map<string, boolean>();
  decisions.set(record, columns.set(column, isHidden));
}

/** A record that is shown anew shows what it has, until its rules have looked at it again. */
export function forgetShown(record: BaseModel): void {
  const columns = decisions.get(record) ?? new Map<string, boolean>();
  for (const [column, isHidden] of columns) if (!isHidden) columns.delete(column);
}

export function isKeptHidden(record: BaseModel | null, column: string | null): boolean {
  return Boolean(record && column && decisions.get(record)?.get(column));
}

/** Whether there is nothing to be seen of a column: a rule decides, or else its value. */
export function isLeftOut(record: BaseModel, column: string): boolean {
  return decisions.get(record)?.get(column) ?? isEmpty(record.get(column));
}
