import type { Exception } from "#core/failures/exception";
import type { FolderType, ProxyType } from "#core/vocabulary/enums";
import type { BaseModelClass } from "#data/models/baseModel";
import type { AbstractFoldersStore } from "#data/stores/foldersStore";
import type { Answers } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import { abstractCall } from "#toolkit/classes/define";
import { published } from "#toolkit/classes/publish";
import { createByName } from "#toolkit/classes/registry";

export interface FolderFiltersConfig extends Answers<[filters: unknown]> {
  folderId: unknown;
  folderType: FolderType;
  cancellationId?: string;
  failure: (exception: Exception) => void;
}

/** One total over the records of a list. */
export interface SummaryItem {
  caption: string;
  value?: unknown;
}

export interface SummaryValuesConfig {
  /** Of the data service: the totals are those of the records that they select. */
  filters?: unknown;
  /** Asks for the captions alone. */
  useEmptyValues?: boolean;
  proxyType?: ProxyType;
}

/**
 * The two classes here say what a list page asks for. Configuration names the classes that answer, in the constants
 * `FoldersDataClassName` and `SummariesDataClassName`; each gets the name of the list's model.
 */
class ListProvider extends Base {
  modelName = "";

  override construct(modelName: unknown): void {
    super.construct({});
    this.modelName = String(modelName);
  }
}

/** Makes the provider that a constant names, for the records of a model. */
export function makeProvider<T extends ListProvider>(className: string, modelName: string): T {
  return createByName<T>(className, modelName as unknown as object);
}

/** The folders into which the records of a model are put. */
@published("Quovane.core.AbstractFoldersData")
export class AbstractFoldersData extends ListProvider {
  getFolderModel(): BaseModelClass | undefined {
    return abstractCall(this, "getFolderModel");
  }

  /** A new store for the folders in a folder, or for those of the top level. */
  getStore(_folderId?: unknown): AbstractFoldersStore | undefined {
    return abstractCall(this, "getStore");
  }

  /** Answers the data service's filter for a folder's records; fails with `ItemNotFoundException` when the folder is gone. */
  getFilters(_config: FolderFiltersConfig): void {
    abstractCall(this, "getFilters");
  }
}

/** Totals over the records of a model. */
@published("Quovane.core.AbstractSummariesData")
export class AbstractSummariesData extends ListProvider {
  configs: unknown = null;

  /** Under which the server keeps the user's choice of totals. */
  getProfileKey(): string | undefined {
    return abstractCall(this, "getProfileKey");
  }

  getConfigs(): Promise<readonly unknown[]> | undefined {
    return abstractCall(this, "getConfigs");
  }

  getValues(_config: SummaryValuesConfig): Promise<readonly SummaryItem[]> | undefined {
    return abstractCall(this, "getValues");
  }
}
