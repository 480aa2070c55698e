import type { Exception } from "#core/failures/exception";
import type { BaseStore } from "#data/stores/baseStore";
import { type Answers, answer, isSilence, promised } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import type { ListPage } from "./listPage";

/** While conditions are chosen, their numbers and that of the records found stand in the place of the search. */
export class FilterResults extends Base {
  async updateResultPanel(this: ListPage): Promise<void> {
    const update = ++this.newestPanelUpdate;
    const filters = this.hasExtendedFilters() ? (this.extendedFilters.filters?.subfilters?.length ?? 0) : 0;
    const folders = this.hasFolderFilters() ? 1 : 0;
    if (filters + folders === 0) {
      this.getView()?.hideResultPanel();
      return;
    }
    const summaries = await this.getSummariesCount();
    if (this.isDestroyed || update !== this.newestPanelUpdate) return;
    const panel = this.getView()?.showResultPanel(filters, folders, summaries);
    if (folders > 0) panel?.setConfig({ title: this.folder?.name ?? "" });
  }

  onResultPanelTitleTap(this: ListPage): void {
    if (this.folder) this.showFolders();
    else if (this.hasExtendedFilters()) this.showExtendedFilters();
  }

  onResultPanelClearButtonTap(this: ListPage): void {
    this.forgetFolder();
    this.setExtendedFilters(null, null);
    this.updateResultPanel();
    this.loadData();
    this.saveExtendedFiltersProfileData();
    this.saveFolderProfileData();
  }

  // The number of records found

  /** An answer for conditions that were changed meanwhile is passed over. */
  async updateTotalCount(this: ListPage): Promise<void> {
    const count = ++this.newestCount;
    let total: number | null = null;
    try {
      total = await promised<number>((answers) => this.getTotalCount(answers));
    } catch (error) {
      if (isSilence(error)) throw error;
    }
    if (!this.isDestroyed && count === this.newestCount && !this.folder) this.getView()?.setFoundResultCount(total);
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
    this.totalCountStore ??= this.getStore()?.clone() ?? null;
    this.totalCountStore?.setFilters(this.getFilters());
    this.totalCountStore?.setConfig({
      ...(this.isDataServiceSupported() && { queryFilters: this.getQueryFilters() ?? null }),
      proxyType: this.getProxyType() ?? null,
    });
    return this.totalCountStore;
  }
}
