import type { ViewType } from "#core/vocabulary/enums";
import type { Filter } from "#data/filters/filter";
import type { OrderColumn } from "#data/queries/queryConfig";
import type { OrderedCollection, OrderedItem } from "./orderedCollection";

/** How a column is shown on a record page. Texts that users see are given by their keys. */
export interface ColumnSettings extends OrderedItem {
  /** Read with the record, but not shown. */
  hidden?: boolean;
  /** A column that is read with the value and shown in its place. */
  displayColumn?: string;
  label?: string | { label?: string; pickerTitle?: string; emptyText?: string };
  placeHolder?: string | null;
  useAsLabel?: boolean;
  hideLabel?: boolean;
  /** A record names the column that decides, in rows of different kinds. */
  viewType?: ViewType | { typeColumn: string };
  typeConfig?: object;
  isMultiline?: boolean;
  isMultiLine?: boolean;
  readOnly?: boolean;
  isInPlaceEditingMode?: boolean;
  customPreviewConfig?: object;
  customEditConfig?: object;
}

export interface ColumnItem extends OrderedItem {
  columnConfig: ColumnSettings;
  /** The model to which the column belongs: the page's, or that of the detail. */
  model: string;
}

/** Where the picture of a record comes from. */
export interface ImageSettings {
  /** The lookup column that refers to the picture's record. */
  column: string;
  imageDataColumnName: string;
  imageDisplayColumnName?: string;
  /** An icon, for records without a picture. */
  defaultImageId?: string;
}

/** What the groups of columns, the details in the page and those in lists of their own have in common. */
export interface ColumnSetSettings extends OrderedItem {
  /** The group that begins the page. */
  isPrimary?: boolean;
  title?: string;
  alwaysShowTitle?: boolean;
  collapsible?: boolean;
  isCollapsed?: boolean;
  hidden?: boolean;
  /** A component in place of fields, with its options. */
  xtype?: string;
  componentConfig?: object;
  customPreviewConfig?: object;
  customEditConfig?: object;
}

/** Rows of another model that a record page shows among its columns. */
export interface EmbeddedDetailSettings extends ColumnSetSettings {
  modelName?: string;
  /** The record's column to which the rows refer by their `foreignKey`. */
  primaryKey?: string;
  foreignKey?: string;
  orderByColumns?: readonly (string | OrderColumn)[];
  filters?: Filter;
  /** What makes the detail's view. */
  generator?: { xclass: string };
  pagingConfig?: { top?: number };
  /** Shows each row as one link. */
  previewConfig?: { valueColumn?: string; displayColumn?: string; label?: string | { column: string } };
  imageConfig?: ImageSettings;
  isInPlaceEditingMode?: boolean;
  displaySeparator?: boolean;
  /** Of the record whose rows are shown in a list of their own. */
  parentFilter?: Filter;
  parentRecord?: object;
}

/** Rows of another model that a button on the record page opens in a list. */
export interface StandardDetailSettings extends OrderedItem {
  /** Given as a key, kept as its text. */
  title?: string;
  model?: string;
  /** The rows' column that refers to the record, by its `masterColumnName` or else its identifier. */
  parentColumnName?: string;
  masterColumnName?: string;
  /** The record's columns, and by place those of a new row that take their values. */
  sourceModelColumnNames?: readonly string[];
  destinationModelColumnNames?: readonly string[];
  parentFilter?: Filter;
  filters?: Filter;
  /** A mask of `ChangeModes`: what may be done in the list. */
  changeMode?: number;
  /** Shows the button only while the rows' model has a section that is not hidden. */
  showForVisibleModule?: boolean;
  isStandardDetail?: boolean;
  parentRecord?: object;
}

/** A part of a record page: a group of columns, or a detail of either kind. */
export type ColumnSet = EmbeddedDetailSettings & StandardDetailSettings & { columns: OrderedCollection<ColumnItem> };

/** What can be done with a record, as the options of the class that does it. */
export interface ActionSettings extends OrderedItem {
  actionClassName?: string;
  title?: string;
  icon?: string | { ImageId?: string };
  iconCls?: string;
  isVisibleInGrid?: boolean;
  isVisibleInPreview?: boolean;
  isVisibleInEdit?: boolean;
  isDisplayTitle?: boolean;
  changeMode?: number;
  useMask?: boolean;
  [option: string]: unknown;
}

export interface ModuleSettings {
  /** Holds for the section's own list, not for details. */
  filter?: Filter;
  /** A mask of `ChangeModes`: what may be done with the section's records. */
  changeMode?: number;
}

// biome-ignore lint/suspicious/noExplicitAny: rows are whatever the list makes of records
export type ShownAs = (row: any) => unknown;

/** A column of a list's rows, alone or with what is to be made of its value. */
export type RowColumn = string | { name: string; label?: string; convertFunction?: ShownAs; isMultiline?: boolean };

/** What stands in a list's row, and by what it is searched. */
export interface GridSettings {
  primaryColumn?: string | RowColumn[] | ShownAs;
  secondaryColumn?: string | RowColumn[] | ShownAs;
  secondaryColumnLabel?: string;
  subtitleColumns?: string | RowColumn[] | ShownAs;
  groupColumns?: string | RowColumn[] | ShownAs;
  imageColumn?: string | RowColumn[] | ShownAs;
  /** The address of the picture of rows without one. */
  defaultImage?: string;
  searchColumns?: string[];
  searchPlaceholder?: string;
  additionalFilterModules?: OrderedCollection<FilterModuleSettings>;
  gridTitle?: string;
}

export interface FilterModuleSettings extends OrderedItem {
  /** The type of the component. */
  type?: string;
  isVisibleInDetail?: boolean;
  [option: string]: unknown;
}

/** What a model's configuration asks of its business rules. */
export interface BusinessRule {
  getPosition(): number;
  /** The columns whose change makes it run. */
  getTriggeredByColumns(): readonly string[];
  /** The columns that a record needs for it. */
  getRequiredColumns(): readonly string[];
  /** When it runs. */
  readonly events?: readonly string[];
  /** The name of its class. */
  readonly ruleType?: string | null;
}
