import type { RecordModel } from "#toolkit/records/record";
import { detailsOf, removedDetailsOf } from "./associatedRecords";

/** Counts what the user changes: a clock may fall back. */
export type InputMoment = number & { readonly counts?: "input" };

/** The columns that the user has changed, each with its latest moment. Default values, rules and scripts change records, too. */
const typed = new WeakMap<RecordModel, Map<string, InputMoment>>();
let moment: InputMoment = 0;

/** Notes that a change of a column is the user's. */
export function noteInput(record: RecordModel, column: string): void {
  const columns = typed.get(record) ?? new Map<string, InputMoment>();
  typed.set(record, columns.set(column, ++moment));
}

export const readInputMoment = (): InputMoment => moment;

/** When the user has last changed a column; undefined where somebody else has. */
export const inputMomentOf = (record: RecordModel, column: string): InputMoment | undefined =>
  typed.get(record)?.get(column);

export const isChangedSince = (record: RecordModel, column: string, since: InputMoment): boolean =>
  (inputMomentOf(record, column) ?? 0) > since;

/** Whether the user has changed something of this very record that no save has taken yet. */
export function hasOwnInput(record: RecordModel): boolean {
  return [...(typed.get(record)?.keys() ?? [])].some((column) => record.isUnsent(column));
}

/** The same of a record and its details, of which the user may also have deleted some. */
export function hasInput(record: RecordModel): boolean {
  if ([record, ...detailsOf(record)].some(hasOwnInput)) return true;
  return removedDetailsOf(record).length > 0 && !record.isAwaited();
}

/** Whether the user's input isn't saved yet. It may be on its way. */
export const isUnsaved = (record: RecordModel): boolean =>
  hasInput(record) || (record.isAwaited() && !record.isWritten());

/**
 * Whether reading a record anew would take something from the user: input that isn't saved yet, or what exists only here. Rules
 * and default values set theirs again.
 */
export function hasWork(record: RecordModel): boolean {
  const isNew = (one: RecordModel) => one.phantom && !one.isWritten();
  return isUnsaved(record) || [record, ...detailsOf(record)].some(isNew);
}
