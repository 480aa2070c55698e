/*
 * Turns touches on the result panel into changes of the list's filters, and counts the records
 * they find. Showing and renewing the count is left to `foundCount`. The number itself comes from
 * a clone of the list's store, which the page keeps and which takes on the current filters before
 * each count.
 */
import type { Exception } from "#core/failures/exception";
import type { BaseStore } from "#data/stores/baseStore";
import { type Answers, answer, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import type { ListPage } from "./listPage";

/** The panel that says what was chosen and found: touches on it, and what scripts call and replace of it. */
export class FilterResults extends Base {
  updateResultPanel(this: ListPage): Promise<void> {
    return this.foundCount.show();
  }

  onResultPanelTitleTap(this: ListPage): void {
    // With both kinds of filters set, the folders open; with neither, nothing happens.
    if (this.hasFolderFilters()) this.showFolders();
    else if (this.hasExtendedFilters()) this.showExtendedFilters();
  }

  onResultPanelClearButtonTap(this: ListPage): void {
    // Both choices go first, because the read that follows takes its filters from the page.
    this.folderChoice.forget();
    this.setExtendedFilters(null, null);
    this.updateResultPanel();
    this.loadData();
    this.saveExtendedFiltersProfileData();
    this.saveFolderProfileData();
  }

  // The number of records found

  updateTotalCount(this: ListPage): Promise<void> {
    return this.foundCount.update();
  }

  getTotalCount(this: ListPage, config: Answers<[total: number]> & { failure: (exception: Exception) => void }): void {
    const cancellationId = this.getCancellationId("total");
    const queryConfig = this.getQueryConfig();
    answer(config, async () => [
      await promised<number>((answers) =>
        this.getTotalCountStore()?.getActualTotalCount({ cancellationId, isCancelable: true, queryConfig, ...answers }),
      ),
    ]);
  }

  /** Counts by itself, so that the list isn't disturbed. */
  getTotalCountStore(this: ListPage): BaseStore | null {
    // As long as the list has no store, null comes back and the next call tries again.
    this.totalCountStore ??= this.getStore()?.clone() ?? null;
    // The clone outlives a change of filters, so each call sets them anew. Null replaces the query
    // filters of an earlier call.
    this.totalCountStore?.setFilters(this.getFilters());
    this.totalCountStore?.setConfig({
      ...(this.isDataServiceSupported() && { queryFilters: this.getQueryFilters() ?? null }),
      proxyType: this.getProxyType() ?? null,
    });
    return this.totalCountStore;
  }
}
