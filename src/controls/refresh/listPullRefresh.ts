/*
 * Ties a list's scroller to a pull spinner and turns a finished pull into a load of the store's
 * first page. The spinner's "startrefresh" begins the load, and the load's end or cancellation
 * stops the spinner. When the list reports another scroller, the spinner is destroyed and made
 * again for the new one.
 */
import type { Exception } from "#core/failures/exception";
import type { DataLoadConfig } from "#data/stores/baseStore";
import { Plugin } from "#screen/plugin";
import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Operation } from "#toolkit/records/operation";
import type { RecordModel } from "#toolkit/records/record";
import type { List } from "../list/list";
import { messageBox } from "../messages/messageBox";
import { PullRefresh } from "./pullRefresh";

/** Reads a list anew when the user pulls it down. */
@published("Quovane.controls.plugin.ListPullRefresh", { also: ["Quovane.ListPullRefresh"] })
export class ListPullRefresh extends options(Plugin, { list: null as List | null }) {
  spinner: PullRefresh | null = null;

  override init(list: List): void {
    this.setConfig({ list });
    // Setting the list only subscribes to later scroller changes, so a scroller that is already
    // there gets its spinner here.
    this.initPullRefresh();
  }

  updateList(list: List | null, old?: List | null): void {
    old?.un("scrollablechange", "initPullRefresh", this);
    list?.on("scrollablechange", "initPullRefresh", this, { order: "after" });
  }

  /** A list that doesn't scroll can't be pulled. */
  initPullRefresh(): void {
    const scrollable = this.list?.scrollable;
    this.spinner?.destroy();
    this.spinner = null;
    if (!scrollable) return;
    this.spinner = PullRefresh.create({ scrollable }).on("startrefresh", "onStartRefresh", this);
    this.list?.insert(0, this.spinner);
  }

  onStartRefresh(): void {
    const config: DataLoadConfig = {
      isCancelable: true,
      callback: this.onStoreLoaded,
      cancelled: () => this.stop(),
      scope: this,
    };
    this.list?.store?.loadPage(1, config);
  }

  onStoreLoaded(_records: RecordModel[], operation: Operation, success: boolean): void {
    // A load may end after the list is gone; then there is nothing left to stop or report.
    if (this.list?.isDestroyed) return;
    // A failure out of sight stays silent, but the spinner stops all the same.
    if (success !== true && this.list?.isInSight()) messageBox.showException(operation.getError() as Exception);
    this.stop();
  }

  private stop(): void {
    if (!this.spinner?.isDestroyed) this.spinner?.stop();
  }
}
