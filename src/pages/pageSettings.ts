import type { DetailConfig } from "#core/application/pageOpening";
import type { PageConfig } from "#core/services/screenApplication";
import type { Filter } from "#data/filters/filter";
import type { BaseModel } from "#data/models/baseModel";
import type { OperationConfig } from "#data/utilities/recordUtils";
import type { Listeners } from "#toolkit/events";

/** Set where a page shows the records that belong to one record. */
export interface PageDetail extends DetailConfig {
  parentRecord?: BaseModel;
  /** The records' column that refers to it, by its identifier or by another column of it. */
  parentColumnName?: string;
  masterColumnName?: string;
  /** Leaves the records that belong to it: each list puts in whose they are. */
  parentFilter?: Filter | null;
  /** Further conditions, which always hold. */
  filters?: Filter;
  /** A mask of `ChangeModes`. */
  changeMode?: number;
}

/** How a page was opened: what its opener gave, and what the navigator notes there. */
export interface PageSettings extends PageConfig {
  viewXType?: string;
  detailConfig?: PageDetail;
  /** Values of the record that the page begins. */
  defaultRecordData?: Readonly<Record<string, unknown>>;
  /** A new record that is made already. */
  newRecord?: BaseModel;
  /** A record with what the user has typed, which couldn't be saved: it is shown without reading it. */
  unsavedRecord?: BaseModel;
  /** Runs on an edit page's controller with the record that it has saved. */
  onDataSaved?: (record: BaseModel) => void;
  /** False leads from a new record back to the page before, not to its preview. */
  openPreviewPageOnSave?: boolean;
  /** False keeps the page's records out of those that the device keeps. */
  shouldPutToCache?: boolean;
  /** The page was opened by a save. */
  operationConfig?: OperationConfig;
  /** Hear the events of the page's controller, if it is made for this opening. */
  listeners?: Listeners;
  /** Runs on the controller each time that the page has come. */
  onPageLoaded?: (isLaunch: boolean) => void;
  /** Runs when something else was opened, or nothing came, while the page's script was being loaded. */
  onPageGivenUp?: () => void;
  /** The stopwatch that was started when the user went to the page. */
  counterKey?: string;
  /** Whether the page was opened, rather than gone back to. */
  isForward?: boolean;
  asyncQueueId?: string;
}
