import { logger } from "#core/log/logger";
import { featuresService } from "#core/services/features";
import { constants } from "#core/vocabulary/constants";
import { ProxyType } from "#core/vocabulary/enums";
import { type AbstractSummariesData, makeProvider, type SummaryItem } from "#data/application/listProviders";
import { dataUtils } from "#data/utilities/dataUtils";
import { SqlProxy } from "#database/proxy/sqlProxy";
import type { Button } from "#screen/button";
import { NativeSynchronization } from "#sync/nativeRun/nativeSynchronization";
import { isSilence } from "#toolkit/answer";
import { Base } from "#toolkit/classes/base";
import type { ListPage } from "./listPage";

/** Totals over the records of the list, above it. */
export class ListSummaries extends Base {
  shouldUseSummaries(this: ListPage): boolean {
    return featuresService().getIsEnabled("UseMobileSummaries") && this.filterPanelHasAnyModule();
  }

  getSummariesDataInstance(this: ListPage): AbstractSummariesData {
    this.summariesDataInstance ??= makeProvider<AbstractSummariesData>(
      constants.SummariesDataClassName,
      this.getModelName(),
    );
    return this.summariesDataInstance;
  }

  /** Has the device learn which totals the user has chosen at the server. */
  importProfileIfNeeded(this: ListPage): void {
    if (!this.shouldUseSummaries()) return;
    const key = this.getSummariesDataInstance().getProfileKey();
    if (key) NativeSynchronization.importProfile({ key }).catch(() => {});
  }

  async getSummariesConfigs(this: ListPage): Promise<readonly unknown[]> {
    return (await this.getSummariesDataInstance().getConfigs()) ?? [];
  }

  async getSummariesCount(this: ListPage): Promise<number | null> {
    return this.areSummariesEnabled ? (await this.getSummariesConfigs()).length : null;
  }

  /** The totals are over the same records as the list. */
  getSummariesQueryFilters(this: ListPage): unknown {
    return dataUtils.mergeToQueryFilters(this.getFilters(), this.getModelName(), this.getReadQueryFilters());
  }

  async getSummariesValues(this: ListPage): Promise<readonly SummaryItem[]> {
    const isOffline = this.getStore()?.getProxy() instanceof SqlProxy;
    const values = await this.getSummariesDataInstance().getValues({
      filters: this.getSummariesQueryFilters(),
      useEmptyValues: !this.shouldShowData(),
      proxyType: isOffline ? ProxyType.Offline : ProxyType.Online,
    });
    return values ?? [];
  }

  /** What was asked for other records than the list shows by now is passed over. */
  async updateSummaries(this: ListPage): Promise<void> {
    const update = ++this.newestSummaries;
    const panel = this.getView()?.getSummariesPanel();
    panel?.setMasked(true);
    let data: readonly SummaryItem[];
    try {
      data = await this.getSummariesValues();
    } catch (error) {
      if (isSilence(error)) throw error;
      logger.error(error);
      data = (await this.getSummariesDataInstance().getValues({ useEmptyValues: true })) ?? [];
    }
    if (panel?.isDestroyed || update !== this.newestSummaries) return;
    panel?.setConfig({ data });
    panel?.setMasked(false);
  }

  async showSummariesPanel(this: ListPage, button: Button | null | undefined, isVisible: boolean): Promise<void> {
    const count = isVisible ? await this.getSummariesCount() : null;
    // Switched off again meanwhile.
    if (this.isDestroyed || isVisible !== this.areSummariesEnabled) return;
    const text = count === null ? "" : String(count);
    for (const each of [button, ...(this.getView()?.getSummaryButtons() ?? [])]) each?.setConfig({ text });
    this.getView()?.getSummariesPanel().setConfig({ hidden: !count });
  }

  onSummaryButtonTap(this: ListPage, button: Button): void {
    this.areSummariesEnabled = !this.areSummariesEnabled;
    this.showSummariesPanel(button, this.areSummariesEnabled);
    if (this.areSummariesEnabled) this.updateSummaries();
    this.saveSummariesProfileData();
  }

  saveSummariesProfileData(this: ListPage): void {
    this.saveProfileData("AreSummariesEnabled", this.areSummariesEnabled);
  }
}
