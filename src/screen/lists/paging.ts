import { options } from "#toolkit/classes/options";
import { published } from "#toolkit/classes/publish";
import type { Store } from "#toolkit/records/store";
import { Component } from "../component";
import { spinnerMarkup } from "../masks/spinner";
import { Plugin } from "../plugin";
import type { Scroller } from "../scroller";

/** What shows the records of a store and scrolls: a list, a data view. Raises "storechange" and "scrollablechange". */
export interface Paged extends Component {
  readonly store: Store | null;
  readonly scrollable: Scroller | null;
  addComponentToScroller(component: Component, first?: boolean): void;
}

/** How far below the part in view the next page is loaded already. */
const ahead = "600px";

/** Loads the store's next page when the end of a list comes near, or by a tap on the row below the others. */
@published("Quovane.ListPagingPlugin")
export class Paging extends options(Plugin, {
  /** Whether the next page comes by itself. */
  autoPaging: false,
  loadMoreText: "",
  /** Shown below the last record of all. */
  noMoreRecordsText: "",
  /** What is shown while a page is being loaded. */
  loadTpl: `<div class="x-loading-spinner-outer">${spinnerMarkup}</div>`,
}) {
  protected component: Paged | null = null;
  loadMore: Component | null = null;
  private store: Store | null = null;
  private sight: IntersectionObserver | null = null;
  private isLoading = false;
  /** The last page didn't come: the next attempt waits for a tap, or for the end to come near anew. */
  private hasFailed = false;

  override init(component: Paged): void {
    this.component = component;
    this.loadMore = Component.create({ baseCls: "x-list-paging", hidden: true });
    this.loadMore.on("destroy", () => this.destroy());
    this.loadMore.element.on("tap", () => this.loadNextPage());
    component.addComponentToScroller(this.loadMore);
    component.on("storechange", this.onStoreChange, this);
    component.on("scrollablechange", this.watchEnd, this);
    this.onStoreChange();
  }

  private onStoreChange(): void {
    for (const event of pageEvents) this.store?.un(event, this.onAnswer, this);
    this.store = this.component?.store ?? null;
    for (const event of pageEvents) this.store?.on(event, this.onAnswer, this);
    this.onAnswer();
  }

  /** Other records than those waited for may have come. */
  private onAnswer(_store?: Store, _records?: unknown, successful?: boolean): void {
    this.isLoading = false;
    this.hasFailed = successful === false;
    this.update();
  }

  /** Whether the store promises records beyond the pages read; some of these may have been added or removed since. */
  hasMore(): boolean {
    const { store } = this;
    return store !== null && store.pageSize > 0 && store.getTotalCount() > store.currentPage * store.pageSize;
  }

  /** Shows how things stand below the last row; nothing while there are no rows. */
  update(): void {
    if (!this.loadMore || this.loadMore.isDestroyed) return;
    const markup = this.isLoading ? this.loadTpl : this.hasMore() ? this.loadMoreText : this.noMoreRecordsText;
    this.loadMore.setConfig({ html: markup, hidden: !markup || !(this.isLoading || this.store?.getCount()) });
    this.watchEnd();
  }

  /** Waits for the end to come near; a new watch answers at once where it is near already. */
  private watchEnd(): void {
    this.sight?.disconnect();
    const scroller = this.component?.scrollable;
    if (!this.autoPaging || !this.loadMore || !scroller || this.isLoading || !this.hasMore()) return;
    this.sight = new IntersectionObserver(
      (entries) => {
        const end = entries.at(-1);
        // A list that is covered by another page hasn't been scrolled away from its end.
        if (!end?.isIntersecting) this.hasFailed &&= !end?.boundingClientRect.height;
        else if (!this.hasFailed) this.loadNextPage();
      },
      { root: scroller.element.dom, rootMargin: `0px 0px ${ahead} 0px` },
    );
    this.sight.observe(this.loadMore.element.dom);
  }

  loadNextPage(): void {
    const { store } = this;
    // A next page asked for while the first is read anew would belong to the old records, and might cancel that read.
    if (!store || store.isLoading() || !this.hasMore()) return;
    this.isLoading = true;
    this.update();
    // Records deleted since they were read no longer stand before the next page.
    const start = store.currentPage * store.pageSize - store.getRemovedRecords().length;
    store.nextPage({ addRecords: true, start, cancelled: () => this.onAnswer(store, [], false) });
  }

  override destroy(): void {
    if (this.isDestroyed) return;
    super.destroy();
    this.sight?.disconnect();
    for (const event of pageEvents) this.store?.un(event, this.onAnswer, this);
    this.component?.un("storechange", this.onStoreChange, this);
    this.component?.un("scrollablechange", this.watchEnd, this);
    this.loadMore?.destroy();
  }
}

const pageEvents = ["load", "clear"];
