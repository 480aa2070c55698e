import type { Listeners } from "#toolkit/events";
import type { PageHistoryItem } from "./pageHistoryItem";

/** What the way to a page depends on, besides the history. */
export interface LivePages {
  /** Whether the page has a controller and a view. */
  isPageCached(pageSchemaName: string): boolean;
  /** Whether they are kept when the page closes. */
  isPageCacheable(pageSchemaName: string): boolean;
  /** Whether they serve this opening. */
  isPageHistoryItemPageCached(item: PageHistoryItem): boolean;
}

type Items = readonly PageHistoryItem[];

export interface ShownPage {
  readonly navigateForward: boolean;
  readonly pagePosition?: number | undefined;
  /** Another page of the same way back follows. */
  readonly hasSplitPage?: boolean;
}

export type Direction = "left" | "right" | null;

/** What can happen on the way to another page. */
export interface PageOperations {
  closePage(pageSchemaName: string, isRemoved: boolean): void;
  closePages(items: Items, removeFromHistory: boolean): void;
  removePagesFromCache(pageSchemaNames: readonly string[]): void;
  initializeCacheItem(item: PageHistoryItem, pageSchemaName: string, listeners?: Listeners): unknown;
  restoreCacheItem(item: PageHistoryItem): unknown;
  openPage(item: PageHistoryItem, shouldLaunch?: boolean): void;
  cancelAsyncOperationQueue(item: PageHistoryItem): void;
  /** Notes that the user goes back to a page. */
  returnTo(item: PageHistoryItem): void;
  refreshPageDirtyData(item: PageHistoryItem): void;
  /** Brings a page on the screen, a base page by its type. What follows has to wait until it is there. */
  show(page: PageHistoryItem | string, direction: Direction, options: ShownPage): void;
}

/** An operation by its name, with its arguments. */
export type Step = {
  [K in keyof PageOperations]: readonly [K, ...Parameters<PageOperations[K]>];
}[keyof PageOperations];

/** The pages opened after the list to which the present page belongs; none when the present page is a list itself. */
export function childrenIn(items: Items): PageHistoryItem[] {
  const current = items.at(-1);
  if (!current || current.isPrimary) return [];
  return items.slice(current.parent ? items.indexOf(current.parent) + 1 : 0);
}

/** The way to a page that is being opened after these. */
export function stepsForward(pages: LivePages, items: Items, opened: PageHistoryItem): Step[] {
  const { pageSchemaName: name, rawConfig } = opened;
  const removed = rawConfig.isStartRecord ? childrenIn(items) : rawConfig.isStartPage ? items : [];
  const current = items.at(-1);
  const isSamePage = current?.pageSchemaName === name;
  const isLive = pages.isPageCached(name);
  const isKept = isLive && pages.isPageCacheable(name);
  const steps: Step[] = [];

  if (current && isSamePage) steps.push(["cancelAsyncOperationQueue", current]);
  if (isLive && !isKept) steps.push(["closePage", name, false], ["removePagesFromCache", [name]]);
  if (removed.length > 0) steps.push(["closePages", removed, true]);
  else if (current && (isKept || !isSamePage)) steps.push(["closePages", [current], false]);

  if (isKept) steps.push(["restoreCacheItem", opened]);
  else steps.push(["initializeCacheItem", opened, name, rawConfig.listeners]);
  steps.push(["openPage", opened, true]);
  const { direction = "left", pagePosition } = rawConfig;
  steps.push(["show", opened, isSamePage ? null : direction, { navigateForward: true, pagePosition }]);
  const left = namesOf(removed).filter((other) => other !== name);
  if (left.length > 0) steps.push(["removePagesFromCache", left]);
  return steps;
}

/** The way back from the present page to the one before, and to the list beside that. */
export function stepsBack(pages: LivePages, items: Items, isDualPage: boolean): Step[] {
  const [previous, current] = items.slice(-2);
  if (!previous || !current) return [];
  const opened = [previous];
  if (!previous.isPrimary && previous.parent && isDualPage) opened.push(previous.parent);
  const name = current.pageSchemaName;
  const close: Step[] = [
    ["closePages", [current], true],
    ["cancelAsyncOperationQueue", current],
  ];
  const steps: Step[] = [];

  // Pages that served another opening meanwhile, or ended, have to load their data again.
  const launched = new Set<PageHistoryItem>();
  let isClosed = false;
  for (const item of opened) {
    const isSamePage = item.pageSchemaName === name;
    if (isSamePage) steps.push(...close, ["removePagesFromCache", [name]]);
    isClosed ||= isSamePage;
    const isLive = pages.isPageCached(item.pageSchemaName) && (!isSamePage || pages.isPageCacheable(name));
    if (isLive && pages.isPageHistoryItemPageCached(item)) continue;
    steps.push(isLive ? ["restoreCacheItem", item] : ["initializeCacheItem", item, item.pageSchemaName]);
    launched.add(item);
  }

  // The list comes first, and the record after it.
  let direction: Direction = opened.at(-1)?.pageSchemaName === name ? null : "right";
  for (const item of opened.reverse()) {
    const options = {
      navigateForward: false,
      hasSplitPage: item !== previous,
      pagePosition: item.rawConfig.pagePosition,
    };
    steps.push(["returnTo", item], ["show", item, direction, options]);
    if (!isClosed) steps.push(...close);
    steps.push(["openPage", item, launched.has(item)], ["refreshPageDirtyData", item]);
    if (!isClosed) steps.push(["removePagesFromCache", [name]]);
    isClosed = true;
    direction = null;
  }
  return steps;
}

/** The way to a base page, which ends all others. */
export function stepsToBasePage(items: Items, type: string, direction: Direction): Step[] {
  return [["show", type, direction, { navigateForward: true }], ...stepsToNone(items)];
}

/** Ends all pages. */
export function stepsToNone(items: Items): Step[] {
  return [
    ["closePages", items, true],
    ["removePagesFromCache", namesOf(items)],
  ];
}

function namesOf(items: Items): string[] {
  return [...new Set(items.map(({ pageSchemaName }) => pageSchemaName))];
}
