import { addController, getCurrentViewMode } from "#core/application/pageOpening";
import { asyncOperationsQueueManager as queues } from "#core/operations/asyncOperation";
import { cancellableOperationManager } from "#core/operations/cancellableOperationManager";
import { performanceCounter } from "#core/usage/performanceCounter";
import { ViewModes } from "#core/vocabulary/pages";
import type { OperationConfig } from "#data/utilities/recordUtils";
import type { Component } from "#screen/component";
import { features } from "#structure/features";
import { isSilence, run } from "#toolkit/answer";
import { singleton } from "#toolkit/classes/publish";
import { createByName, createByType, find, isOrDerives } from "#toolkit/classes/registry";
import { environment } from "#toolkit/environment";
import { Evented, type Listeners } from "#toolkit/events";
import type { PageSettings } from "../pageSettings";
import {
  childrenIn,
  type Direction,
  type LivePages,
  type PageOperations,
  type ShownPage,
  type Step,
  stepsBack,
  stepsForward,
  stepsToBasePage,
  stepsToNone,
} from "./moves";
import { type LivePage, type PageCacheItem, pageCache } from "./pageCache";
import { PagePositions, pageHistory } from "./pageHistory";
import { PageHistoryItem } from "./pageHistoryItem";

/** Without these a page can't be shown. */
const openings: readonly Step[0][] = ["initializeCacheItem", "restoreCacheItem", "openPage", "show"];

/** While work has no cancellation keys, each open page has a queue for it. */
const hasQueues = () => !cancellableOperationManager.isEnabled();

/**
 * Moves the user between pages. Raises "navigate" (page, direction, callback, scope, options) for the main page's view, which
 * shows the page and then calls back, and "pagefailed" (opening, error) for its controller, which leaves the page.
 */
class PageNavigator extends Evented implements LivePages, PageOperations {
  /** What is left of the way to a page until that page is on the screen. */
  private rest: readonly Step[] = [];
  private isMoving = false;
  private readonly wishes: (() => void)[] = [];
  /** Openings that can't be shown. */
  private readonly failed = new WeakSet<PageHistoryItem>();

  forward(config: PageSettings): void {
    this.move(() => {
      this.finish();
      config.counterKey = performanceCounter.start();
      config.isForward = true;
      if (hasQueues()) {
        if (config.isStartPage && !config.isStartRecord) queues.clear();
        config.asyncQueueId = queues.startQueue();
      }
      const items = pageHistory.getAllItems();
      this.take(stepsForward(this, items, pageHistory.add(config)));
    });
  }

  backward(): void {
    this.move(() => {
      this.finish();
      const items = pageHistory.getAllItems();
      if (items.length > 1) this.take(stepsBack(this, items, getCurrentViewMode() === ViewModes.DualPage));
    });
  }

  /** Shows a page that stands outside the history, by its component type, and closes all others. */
  setActiveBasePage(type: string, options?: { direction?: "left" | "right" } | null): void {
    this.move(() => {
      this.finish();
      if (hasQueues()) queues.clear();
      this.take(stepsToBasePage(pageHistory.getAllItems(), type, options?.direction ?? "right"));
    });
  }

  /** Closes all pages; the user is where the application starts. */
  leaveAll(): void {
    this.move(() => {
      this.finish();
      if (hasQueues()) queues.clear();
      this.take(stepsToNone(pageHistory.getAllItems()));
    });
  }

  /** What pages ask for while they are opened or closed comes after that. */
  private move(work: () => void): void {
    if (this.isMoving) {
      this.wishes.push(work);
      return;
    }
    this.isMoving = true;
    try {
      work();
    } finally {
      this.isMoving = false;
      const next = this.wishes.shift();
      if (next) this.move(next);
    }
  }

  private take(steps: readonly Step[]): void {
    this.rest = [];
    for (const [index, [operation, ...args]] of steps.entries()) {
      const [page] = args;
      if (this.failed.has(page as PageHistoryItem)) continue;
      if (operation === "show") this.rest = steps.slice(index + 1);
      try {
        (this[operation] as (...args: unknown[]) => unknown)(...args);
      } catch (error) {
        // One that was there before can still be used.
        const isNeeded = openings.includes(operation) && args[1] !== false;
        if (isNeeded && page instanceof PageHistoryItem) this.giveUp(page, error);
        else environment.reportUncaught(error);
      }
      if (operation === "show") return;
    }
  }

  /** A page that fails as it opens is left as soon as the others have done their part. */
  private giveUp(page: PageHistoryItem, error: unknown): void {
    this.failed.add(page);
    this.wishes.unshift(() => this.fire("pagefailed", page, error));
  }

  /** A page that is still sliding when the user goes on has arrived. */
  private finish(): void {
    while (this.rest.length > 0) this.take(this.rest);
  }

  /** The open pages without those that only wait for the end of an animation to close. */
  private getStayingItems(): PageHistoryItem[] {
    const leaving = this.rest.flatMap((step) => (step[0] === "closePages" && step[2] ? step[1] : []));
    return pageHistory.getAllItems().filter((item) => !leaving.includes(item));
  }

  show(page: PageHistoryItem | string, direction: Direction, options: ShownPage): void {
    const { rest } = this;
    const goOn = () =>
      this.move(() => {
        if (this.rest === rest) this.take(rest);
      });
    const target = typeof page === "string" ? page : this.getCacheItem(page)?.view;
    this.fire("navigate", target, direction, goOn, this, options);
    if (typeof page === "string" || !page.isDirty || !this.isPageHistoryItemVisible(page)) return;
    // What others have saved is read while the page slides in. It hears that it has come as one that had to be refreshed.
    this.refreshPageDirtyData(page);
    page.isDirty = page.isReadAhead = true;
  }

  returnTo({ rawConfig }: PageHistoryItem): void {
    rawConfig.counterKey = performanceCounter.start();
    rawConfig.isForward = false;
    if (!hasQueues()) return;
    // What the page reads while it slides in would end with the one that it takes the place of.
    if (queues.contains(rawConfig.asyncQueueId)) queues.setCurrentQueueId(rawConfig.asyncQueueId ?? null);
    else rawConfig.asyncQueueId = queues.startQueue();
  }

  // The life of pages

  closePage(pageSchemaName: string, isRemoved: boolean): void {
    if (!this.isPageCached(pageSchemaName)) return;
    const controller = pageCache.getItem(pageSchemaName)?.controller;
    // A page that fails at this is left all the same.
    run(controller?.pageUnloadComplete, controller, [Boolean(isRemoved)]);
  }

  closePages(items: readonly PageHistoryItem[], removeFromHistory: boolean): void {
    for (const item of items) {
      this.closePage(item.pageSchemaName, removeFromHistory);
      if (removeFromHistory) pageHistory.remove(item);
    }
  }

  /** Ends controllers and views, but those that are kept for the next opening. */
  removePagesFromCache(pageSchemaNames: readonly string[]): void {
    for (const name of pageSchemaNames) {
      if (!this.isPageCacheable(name) && this.isPageCached(name)) pageCache.clearItem(name);
    }
  }

  /** Makes a page's controller and view. The page will read all its data. */
  initializeCacheItem(item: PageHistoryItem, pageSchemaName: string, listeners?: Listeners | null): Component {
    const cacheItem = pageCache.getItem(pageSchemaName);
    if (!cacheItem) throw new TypeError(`There is no page "${pageSchemaName}"`);
    const { controllerName = "", viewXType, viewXClass = "" } = cacheItem;
    try {
      const controller = addController(controllerName) as LivePage;
      controller.pageId = item.id;
      item.isDirty = false;
      if (listeners) controller.addListeners(listeners);
      const view = viewXType ? createByType<Component>(viewXType) : createByName<Component>(viewXClass);
      Object.assign(cacheItem, { controller, view });
      return view;
    } catch (error) {
      // The next try needs a controller that has seen nothing of this one.
      pageCache.clearItem(pageSchemaName);
      throw error;
    }
  }

  /** Has a page that lives serve another opening, for which it reads all its data. */
  restoreCacheItem(item: PageHistoryItem): Component | null | undefined {
    const { controller, view } = this.getCacheItem(item) ?? {};
    if (controller) controller.pageId = item.id;
    item.isDirty = false;
    return view;
  }

  openPage(item: PageHistoryItem, shouldLaunch?: boolean): void {
    const controller = this.getCacheItem(item)?.controller;
    const isLaunch = shouldLaunch !== false;
    controller?.pageLoadComplete(isLaunch);
    if (isLaunch) void this.leaveIfFailed(item, controller?.launch());
    if (item.parent) this.getControllerOf(item.parent)?.markRecordBeside?.();
  }

  /** Leaves a page that fails before it has shown anything. The user may be elsewhere by then, and come back to another try. */
  async leaveIfFailed(item: PageHistoryItem | undefined, work: unknown): Promise<void> {
    try {
      await work;
    } catch (error) {
      if (isSilence(error)) return;
      if (item && this.isPresent(item)) this.move(() => this.giveUp(item, error));
      else {
        if (item) item.isDirty = true;
        environment.reportUncaught(error);
      }
    }
  }

  cancelAsyncOperationQueue({ rawConfig }: PageHistoryItem): void {
    if (hasQueues() && rawConfig.asyncQueueId) queues.cancelQueue(rawConfig.asyncQueueId);
  }

  // After a record was saved or erased

  /** Has all pages but the present one refresh themselves when they are next shown. */
  markPreviousPagesAsDirty(operationConfig?: OperationConfig | null): void {
    for (const item of pageHistory.getAllItems().slice(0, -1)) this.markAsDirty(item, operationConfig);
  }

  markAsDirty(item: PageHistoryItem, operationConfig?: OperationConfig | null): void {
    item.isDirty = true;
    item.isReadAhead = false;
    item.refreshOperationConfig = operationConfig;
  }

  /** Refreshes the pages before the given one, or before the present one. */
  refreshPreviousPages(operationConfig?: OperationConfig | false | null, before?: PageHistoryItem | null): void {
    const first = before ?? pageHistory.getItemByPosition(PagePositions.Current);
    if (!first) return;
    const config = typeof operationConfig === "object" ? operationConfig : null;
    this.refreshAllPages(config, [first, ...pageHistory.getNextItems(first)]);
  }

  refreshAllPages(
    operationConfig?: OperationConfig | null,
    excluded?: PageHistoryItem | readonly PageHistoryItem[] | null,
  ): void {
    const passedOver = [excluded ?? []].flat();
    for (const item of pageHistory.getAllItems()) {
      if (passedOver.includes(item)) continue;
      item.refreshOperationConfig = operationConfig;
      this.refreshPageDirtyData(item, true);
    }
  }

  refreshLastPage(operationConfig?: OperationConfig | null): void {
    this.getLastPageController()?.refreshDirtyData(operationConfig);
  }

  /** A page that serves another opening now loads its data anyway when the user goes back to this one. */
  refreshPageDirtyData(item: PageHistoryItem, forceRefresh?: boolean): void {
    const isDue = forceRefresh === true || (item.isDirty && !item.isReadAhead && this.isPageHistoryItemVisible(item));
    item.isDirty = item.isReadAhead = false;
    if (!isDue || !this.isPageHistoryItemPageCached(item)) return;
    const controller = this.getCacheItem(item)?.controller;
    const pages = find("Quovane.controller.BasePage");
    if (controller && pages && isOrDerives(controller, pages)) controller.refreshDirtyData(item.refreshOperationConfig);
  }

  /** On tablets the list to which a page belongs stands beside it. */
  refreshListBeside(page: PageHistoryItem | undefined): void {
    const list = page?.parent;
    if (list && this.isPageHistoryItemVisible(list)) this.refreshPageDirtyData(list);
  }

  // Questions

  getAllHistoryItems(): PageHistoryItem[] {
    return pageHistory.getAllItems();
  }

  getPageHistoryItemById(id: string | null | undefined): PageHistoryItem | undefined {
    return pageHistory.getItemByKey(id);
  }

  getLastPageController(): LivePage | null | undefined {
    const current = pageHistory.getItemByPosition(PagePositions.Current);
    return current && this.getCacheItem(current)?.controller;
  }

  /** Where the user is, and not on the way from. */
  getPresentItem(): PageHistoryItem | undefined {
    return this.getStayingItems().at(-1);
  }

  /** Says which record is shown beside a list, or over it; undefined where none is. */
  getRecordIdBeside(list: PageHistoryItem | undefined): unknown {
    const present = this.getPresentItem();
    return list && present?.parent === list ? (present.record?.getId() ?? present.recordId) : undefined;
  }

  isPresent(item: PageHistoryItem | undefined): boolean {
    return item !== undefined && this.getPresentItem() === item;
  }

  isStaying(item: PageHistoryItem): boolean {
    return this.getStayingItems().includes(item);
  }

  getIsPageLoaded(pageSchemaName: string): boolean {
    return this.getStayingItems().some((item) => item.pageSchemaName === pageSchemaName);
  }

  /** The pages opened after the list of the present page: those that a record opened from there replaces. */
  getChildrenHistoryItems(): PageHistoryItem[] {
    return childrenIn(this.getStayingItems());
  }

  isPageCacheEnabled(): boolean {
    return features.getIsEnabled("UseMobilePageCache");
  }

  isPageCacheable(pageSchemaName: string): boolean {
    return this.isPageCacheEnabled() && pageCache.getItem(pageSchemaName)?.isCacheable() === true;
  }

  isPageCached(pageSchemaName: string): boolean {
    return !pageCache.isEmpty(pageSchemaName);
  }

  isPageHistoryItemPageCached(item: PageHistoryItem): boolean {
    return this.getCacheItem(item)?.controller?.pageId === item.id;
  }

  isPageHistoryItemVisible(item: PageHistoryItem): boolean {
    return this.getCacheItem(item)?.view?.isPainted() === true;
  }

  /** The controller of an opening, unless it serves another one by now. */
  getControllerOf(item: PageHistoryItem): LivePage | null {
    return this.isPageHistoryItemPageCached(item) ? (this.getCacheItem(item)?.controller ?? null) : null;
  }

  private getCacheItem({ pageSchemaName }: PageHistoryItem): PageCacheItem | undefined {
    return pageCache.getItem(pageSchemaName);
  }
}

export const pageNavigator = singleton(PageNavigator, "Quovane.PageNavigator");
