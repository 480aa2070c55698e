import type { SearchField } from "#controls/filters/searchField";
import type { List } from "#controls/list/list";
import type { Picker } from "#controls/sheets/picker";
import type { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import type { ColumnConfig } from "#data/models/columns";
import type { AbstractFoldersStore } from "#data/stores/foldersStore";
import type { Component } from "#screen/component";

/** The columns of the filters' form, by name. */
export type FilterColumns = Record<string, ColumnConfig & FilterColumn>;
interface FilterColumn {
  label?: string | null | undefined;
  placeHolder?: string | null | undefined;
  /** Whether the form shows it from the beginning. */
  isPrimary: boolean;
}
/** What the user has entered there, by column. */
export type FilterValues = Readonly<Record<string, unknown>>;

export interface ExtendedFiltersForm extends Component {
  columnConfigs: FilterColumns;
  values: FilterValues | null;
  getFilters(): Filter;
  getItemValues(): FilterValues;
  clearSearchField(): void;
  getSearchField(): SearchField | null;
}

export interface ExtendedFiltersPicker extends Picker {
  readonly component: ExtendedFiltersForm;
}

/** Shows one level of folders after the other, each as a list. */
export interface FoldersPicker extends Picker {
  createList(store: AbstractFoldersStore): List;
  addList(list: List, parentRecord: BaseModel | null, shouldActivate?: boolean): void;
  clearListCollection(): void;
}
