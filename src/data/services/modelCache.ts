import type { LogAction } from "#core/vocabulary/enums";
import type { BaseModel } from "#data/models/baseModel";
import type { QueryConfig } from "#data/queries/queryConfig";
import { service } from "#toolkit/classes/service";

/** Knows which records of one model are kept; the pages that show them ask it. */
export interface ModelCacheManager {
  getIsCached(): Promise<boolean>;
  getIsRecordCached(recordId: unknown): Promise<boolean>;
  /** Whether all that these filters would find is kept. Takes filters of either kind. */
  getIsCachedWithFilters(filters: unknown): Promise<boolean>;
  /** Brings the copy of a record up to date; answers whether others have changed it. */
  synchronizeRecord(recordId: unknown): Promise<boolean>;
  /** Whether records that a page shows are to be kept, too. */
  shouldPutToCache(): boolean;
  putRecord(record: BaseModel): Promise<void>;
  /** Waits until a record that is on its way to the device can be changed there. */
  whenStored?(recordId: unknown): Promise<void>;
  /** What to read of the kept records in place of a query. */
  getReadQueryConfig(queryConfig?: QueryConfig | null): QueryConfig;
  /** Which of them, as a filter of the data service. */
  getReadQueryFilters(): unknown;
  /** Sends the changes made to them. Only for managers that keep them in step with the server. */
  synchronizeFromCache?(): Promise<void>;
  synchronizeToCache?(config: {
    cancellationId: string;
    mainModelSynchronized: (hasChanges: boolean) => void;
    scope?: unknown;
  }): Promise<void>;
}

/** A record of which the server was told at once. */
export interface SavedAtServer {
  modelName: string;
  id: unknown;
  action: LogAction;
}

/** Keeps records of an online application on the device, too. */
export interface ModelCacheService {
  isEnabled(): boolean;
  isEnabledForModel(modelName: string): boolean;
  /** None for a model that isn't kept. The details of a record have a manager for each record. */
  getManager(modelName: string, parent?: { modelName: string; recordId: unknown }): ModelCacheManager | null;
  /**
   * The columns that are known of kept records: of a model, or of the details whose column refers to a record. None where these
   * aren't kept whole with it.
   */
  getKeptColumns(modelName: string, owner?: { modelName: string; column: string }): readonly string[] | null;
  /** Whoever has asked the server for these records before mustn't bring them as they were. */
  noteSaved(records: readonly SavedAtServer[]): Promise<void>;
  /** Whether it keeps what the user has opened lately. */
  isRecentManager(manager: ModelCacheManager): boolean;
}

declare module "#toolkit/classes/service" {
  interface Services {
    "Quovane.core.ModelCache": ModelCacheService;
  }
}

export const modelCacheService = service("Quovane.core.ModelCache", {
  isEnabled: () => false,
  isEnabledForModel: () => false,
  getManager: () => null,
  getKeptColumns: () => null,
  noteSaved: async () => {},
  isRecentManager: () => false,
});
