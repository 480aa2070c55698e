/*
 * Loads folders, on request with the favourites read before them. With shouldLoadFavorites set,
 * load calls loadFavorites, which a subclass supplies, adds what it brings and only then runs the
 * ordinary load, which is told to add its records to those. New records get the store's
 * parentRecord as their Parent.
 */
import type { Exception } from "#core/failures/exception";
import { logger } from "#core/log/logger";
import type { BaseModel, BaseModelClass } from "#data/models/baseModel";
import { run } from "#toolkit/answer";
import { abstractCall } from "#toolkit/classes/define";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { LoadCallback } from "#toolkit/records/store";
import { BaseStore, type DataLoadConfig } from "./baseStore";

export interface FoldersLoadConfig extends DataLoadConfig {
  shouldLoadFavorites?: boolean;
}

export interface FavoritesConfig {
  cancellationId?: string | null | undefined;
  callback(records?: BaseModel[] | null, exception?: Exception): void;
  cancelled(toldFailure?: unknown): void;
}

/** The folders of one level, favourite ones first. A subclass for each source of folders reads the favourites. */
@published("Quovane.store.AbstractFoldersStore")
export class AbstractFoldersStore extends options(BaseStore, {
  model: "Quovane.model.FoldersModel",
  grouper: { property: "Group", sortProperty: "Group" },
  sorters: ["Name"],
  /** The model of the folders themselves. */
  folderModel: null as BaseModelClass | null,
  /** The folder whose own folders the store shows. */
  parentRecord: null as BaseModel | null,
}) {
  override createRecord(values: Record<string, unknown>): BaseModel {
    // Parent comes last, so it replaces one given in the values.
    return super.createRecord({ ...values, Parent: this.parentRecord }) as BaseModel;
  }

  override load(config?: FoldersLoadConfig | LoadCallback | null, scope?: unknown): void {
    if (typeof config === "function" || !config?.shouldLoadFavorites) {
      super.load(config, scope);
      return;
    }
    config.addRecords = true;
    const cancelled = (toldFailure?: unknown) => run(config.cancelled, scope ?? config.scope ?? this, [toldFailure]);
    const callback = (records?: BaseModel[] | null, exception?: Exception) => {
      // The store may be destroyed while the favourites are read; then the caller is told of a
      // cancellation and no folders are loaded.
      if (this.isDestroyed) {
        cancelled();
        return;
      }
      // A failure to read favourites is only logged; the folders are loaded all the same.
      if (exception) logger.error(exception);
      else if (records) this.add(records);
      super.load(config, scope);
    };
    this.loadFavorites({ cancellationId: config.cancellationId, callback, cancelled }, this);
  }

  /**
   * An override has to call callback or cancelled in the end, since the folders are loaded from
   * callback alone.
   */
  loadFavorites(_config: FavoritesConfig, _scope: unknown): void {
    abstractCall(this, "loadFavorites");
  }
}
