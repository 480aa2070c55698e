import { text } from "#core/texts/texts";
import type { ColumnConfig } from "#data/models/columns";

/** A column by which a list can be filtered. */
export interface FilterColumn extends ColumnConfig {
  label?: string | null | undefined;
  placeHolder?: string | null | undefined;
  /** Whether the form shows it from the beginning. */
  isPrimary?: boolean;
}
export type FilterColumns = Readonly<Record<string, FilterColumn>>;

/** What the user has entered, by column. */
export type FilterValues = Readonly<Record<string, unknown>>;

/** Both ends belong to it; null where it is open. */
export interface Range<T = unknown> {
  readonly min: T | null;
  readonly max: T | null;
}

/** The name of a column's condition in the group of all. */
export const getFilterName = (columnName: string) => `ExtendedFilters${columnName}`;

/** Over another picker an arrow would promise the way back to a page. */
export function cancelByName() {
  return { cancelButton: { text: text("Sys.CancelButton.Caption"), iconCls: null } };
}
