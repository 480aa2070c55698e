/*
 * Connects a list page with its totals: it supplies the configurations, count, filters and values,
 * and hands showing, updating and toggling to `this.totals`. Totals calls back into these page
 * methods instead of its own, so that a replacement made on the page takes effect. The data comes
 * from one provider that is kept in summariesDataInstance.
 */
import { constants } from "#core/vocabulary/constants";
import { ProxyType } from "#core/vocabulary/enums";
import { type AbstractSummariesData, makeProvider, type SummaryItem } from "#data/application/listProviders";
import { dataUtils } from "#data/utilities/dataUtils";
import { SqlProxy } from "#database/proxy/sqlProxy";
import type { Button } from "#screen/button";
import { features } from "#structure/features";
import { NativeSynchronization } from "#sync/nativeRun/nativeSynchronization";
import { Base } from "#toolkit/classes/base";
import type { ListPage } from "./listPage";

/** The totals above a list: over which records they are, and what scripts call and replace of them. */
export class ListSummaries extends Base {
  shouldUseSummaries(this: ListPage): boolean {
    return features.getIsEnabled("UseMobileSummaries") && this.filterPanelHasAnyModule();
  }

  getSummariesDataInstance(this: ListPage): AbstractSummariesData {
    // Made on first use for the model name of that moment, and reused by later calls.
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
    // Nobody waits for the import, and its failure is dropped, so the list goes on without it.
    // Without a key nothing is imported.
    if (key) NativeSynchronization.importProfile({ key }).catch(() => {});
  }

  async getSummariesConfigs(this: ListPage): Promise<readonly unknown[]> {
    return (await this.getSummariesDataInstance().getConfigs()) ?? [];
  }

  async getSummariesCount(this: ListPage): Promise<number | null> {
    // Null means switched off and 0 means switched on with no totals. Totals.show writes an empty
    // text for the first and "0" for the second.
    return this.areSummariesEnabled ? (await this.getSummariesConfigs()).length : null;
  }

  /** The totals are over the same records as the list. */
  getSummariesQueryFilters(this: ListPage): unknown {
    return dataUtils.mergeToQueryFilters(this.getFilters(), this.getModelName(), this.getReadQueryFilters());
  }

  async getSummariesValues(this: ListPage): Promise<readonly SummaryItem[]> {
    // Values are worked out where the list reads its records: on the device for a SqlProxy,
    // otherwise online, also when there is no store yet.
    const isOffline = this.getStore()?.getProxy() instanceof SqlProxy;
    const values = await this.getSummariesDataInstance().getValues({
      filters: this.getSummariesQueryFilters(),
      useEmptyValues: !this.shouldShowData(),
      proxyType: isOffline ? ProxyType.Offline : ProxyType.Online,
    });
    return values ?? [];
  }

  updateSummaries(this: ListPage): Promise<void> {
    // The promise rejects when a newer update has overtaken this one.
    return this.totals.update();
  }

  showSummariesPanel(this: ListPage, button: Button | null | undefined, isVisible: boolean): Promise<void> {
    return this.totals.show(button, isVisible);
  }

  onSummaryButtonTap(this: ListPage, button: Button): void {
    this.totals.toggle(button);
  }

  saveSummariesProfileData(this: ListPage): void {
    // Totals.toggle calls this after it has flipped the switch, so the new state is what gets
    // stored.
    this.saveProfileData("AreSummariesEnabled", this.areSummariesEnabled);
  }
}
