import { ComparisonTypes, ProxyType, SystemColumnName } from "#core/vocabulary/enums";
import { Filter } from "#data/filters/filter";
import { builtInModels } from "#data/models/systemModels";
import { QueryConfig } from "#data/queries/queryConfig";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { LoadCallback } from "#toolkit/records/store";
import { BaseStore, type DataLoadConfig } from "./baseStore";
import { AllRecords } from "./paging";

const { DuplicatesHistory } = builtInModels;

/** The records that the server has merged into others. */
@published("Quovane.store.DuplicatesHistoryStore", { also: ["Quovane.DuplicatesHistoryStore"] })
export class DuplicatesHistoryStore extends options(BaseStore, {
  model: DuplicatesHistory,
  pageSize: AllRecords,
  proxyType: ProxyType.Online,
  /** The server's time from which on they count; without it all of them do. */
  since: null as Date | null,
}) {
  getLastSyncDateFilter(): Filter | null {
    const { since: value } = this;
    const compareType = ComparisonTypes.GreaterOrEqual;
    return value ? Filter.create({ property: SystemColumnName.ModifiedOn, value, compareType }) : null;
  }

  /** The store loaded last is the one in which others look records up. */
  override load(given?: DataLoadConfig | LoadCallback | null, scope?: unknown): void {
    const config = typeof given === "function" ? { callback: given } : given;
    const queryConfig = QueryConfig.create({
      modelName: DuplicatesHistory.getName(),
      autoSetProxy: false,
      // A record that was made anew can be merged again: of equal identifiers a store keeps the last.
      orderByColumns: [SystemColumnName.ModifiedOn],
    });
    DuplicatesHistory.Store = this;
    super.load({ ...config, isCancelable: false, queryConfig, filters: this.getLastSyncDateFilter() }, scope);
  }
}
