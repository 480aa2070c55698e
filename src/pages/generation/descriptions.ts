import type { CardViewMode } from "#core/vocabulary/enums";
import type { ColumnConfig } from "#data/models/columns";
import type { ColumnSettings } from "#structure/pageSettings";

/** What a component is to be made of: plain data, which whoever makes it may still change. */
// biome-ignore lint/suspicious/noExplicitAny: each component has options of its own
export type Description = Record<string, any> & { xtype?: string; xclass?: string };

/** A column as it is to be shown: what the modules say of it, and what its model does. */
export interface ShownColumn {
  /** A copy: changing it changes no configuration. */
  readonly columnConfig: ColumnSettings;
  readonly modelColumnConfig: ColumnConfig;
  /** The model that has the column; on edit pages of a path its last one. */
  readonly modelName: string;
  /** It belongs to a record to which this one refers, and can't be changed here. */
  readonly isLookupPath: boolean;
  readonly mode: CardViewMode;
}

/** What a page does when something happens to its components. */
// biome-ignore lint/suspicious/noExplicitAny: each event has its own arguments
type PageHandler = (...args: any[]) => unknown;
export interface EventListeners {
  scope?: unknown;
  fieldFocus?: PageHandler;
  fieldBlur?: PageHandler;
  fieldChange?: PageHandler;
  lookupStoreBeforeLoad?: PageHandler;
  viewFieldTap?: PageHandler;
  filePreview?: PageHandler;
  draggableActionsButtonTap?: PageHandler;
  draggableActionDragStart?: PageHandler;
  draggableActionDragEnd?: PageHandler;
  /** A list of related records was chosen. */
  detailSelected?: PageHandler;
  embeddedDetailItemApplied?: PageHandler;
  embeddedDetailAdd?: PageHandler;
  embeddedDetailExpandButtonTap?: PageHandler;
  embeddedDetailItemDeleted?: PageHandler;
  embeddedDetailItemBeforeDelete?: PageHandler;
}
export type HandlerName = Exclude<keyof EventListeners, "scope">;
