import { removeController } from "#core/application/pageOpening";
import { Exception } from "#core/failures/exceptions";
import { logger } from "#core/log/logger";
import type { BaseModel } from "#data/models/baseModel";
import type { OperationConfig } from "#data/utilities/recordUtils";
import type { Component } from "#screen/component";
import { Base } from "#toolkit/classes/base";
import { published, singleton } from "#toolkit/classes/publish";
import { find } from "#toolkit/classes/registry";
import type { Evented } from "#toolkit/events";

/** What the controller of a page does at each station of the page's life. */
export interface LivePage extends Evented {
  /** The opening that it serves now. */
  pageId: string | null;
  pageLoadComplete(isLaunch: boolean): void;
  launch(): unknown;
  pageUnloadComplete(isRemoved: boolean): void;
  /** Takes over a save of another page; without one, reads all anew. */
  refreshDirtyData(operationConfig?: OperationConfig | null): unknown;
  /** Another page has come up beside the page, which is a list. */
  markRecordBeside?(): void;
  /** Has a list follow what the page of one of its records has read: others may have changed it since the list was read. */
  followRecord?(record: BaseModel): void;
  /** Whether the user may have changed something that isn't saved. */
  holdsInput?(): boolean;
  /** Whether the page is saving what no other one knows of. */
  isSaving?(): boolean;
  /** Saves what can be saved of that; answers whether something is left. */
  saveInput?(): Promise<boolean>;
  /** Puts back what was emptied and mustn't be, where that holds up what was typed elsewhere; answers whether it did. */
  restoreEmptied?(): boolean;
  dropInput?(): void;
}

/** The classes of a page. */
export interface PageClasses {
  readonly pageSchemaName?: string | undefined;
  readonly controllerName?: string | undefined;
  readonly viewXClass?: string | undefined;
  readonly viewXType?: string | undefined;
}

/** A page that can be opened: its classes and, while it lives, the one controller and the one view of all its openings. */
@published("Quovane.core.PageCacheItem", { also: ["Quovane.PageCacheItem"] })
export class PageCacheItem extends Base {
  controller: LivePage | null = null;
  view: Component | null = null;
  pageSchemaName?: string;
  controllerName?: string;
  viewXClass?: string;
  viewXType?: string;

  override construct(config: PageClasses): void {
    super.construct({ ...config });
    const { pageSchemaName, controllerName, viewXClass, viewXType } = config;
    Object.assign(this, { pageSchemaName, controllerName, viewXClass, viewXType });
  }

  equals(other: PageCacheItem): boolean {
    const [own, others] = [this.initialConfig, other.initialConfig];
    const names = new Set([...Object.keys(own), ...Object.keys(others)]);
    return [...names].every((name) => name in own && name in others && own[name] === others[name]);
  }

  isEmpty(): boolean {
    return !this.view || !this.controller;
  }

  /** Whether controller and view may outlive the page's openings. */
  isCacheable(): boolean {
    const cls = find<{ isCacheable?(): boolean }>(this.controllerName ?? "");
    return cls?.isCacheable?.() === true;
  }
}

/** All pages that were opened so far, by their names. */
class PageCache extends Base {
  private readonly items = new Map<string, PageCacheItem>();

  addItem(pageSchemaName: string, config: PageClasses): PageCacheItem {
    const item = PageCacheItem.create(config);
    const present = this.items.get(pageSchemaName);
    if (present?.equals(item)) return present;
    if (present) logger.error(Exception.create({ message: "Page cache config was replaced", data: config }));
    this.items.set(pageSchemaName, item);
    return item;
  }

  getItem(pageSchemaName: string): PageCacheItem | undefined {
    return this.items.get(pageSchemaName);
  }

  hasItem(pageSchemaName: string): boolean {
    return this.items.has(pageSchemaName);
  }

  /** Ends the page's controller and view. */
  clearItem(pageSchemaName: string): void {
    const item = this.items.get(pageSchemaName);
    if (!item) return;
    const { view } = item;
    item.view = item.controller = null;
    view?.destroy();
    removeController(item.controllerName ?? "");
  }

  isEmpty(pageSchemaName: string): boolean {
    return this.items.get(pageSchemaName)?.isEmpty() ?? true;
  }

  clear(): void {
    this.items.clear();
  }
}

export const pageCache = singleton(PageCache, "Quovane.core.PageCache", { also: ["Quovane.PageCache"] });
